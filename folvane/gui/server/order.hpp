// Where the manuscript's files stand in the book. Whoever calls these holds the book's `editing` lock.
#pragma once

#include "base/json.hpp"
#include "base/result.hpp"
#include "folvane/chapter_files.hpp"

#include <cstddef>
#include <filesystem>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::gui::server {

struct BookContext;

// Paths below the book folder, in reading order.
Result<std::vector<std::string>> manuscript_names(BookContext const& context);
Result<std::vector<std::string>> manuscript_names_with(BookContext const& context, std::string const& new_file); // refuses when the book does not find it
using chapter_files::below;

Result<Json> write_order(BookContext& context, std::vector<std::string> const& files);

// What a reader calls the parts of a book, in its order.
enum class BookPart {
    FrontMatter,
    Writing,
    BackMatter,
    End, // new files come from there
};
BookPart part_of(ir::SectionKind const& kind);

using BookParts = std::map<std::string, BookPart, std::less<>>; // of the manuscript's files, by their paths below the book folder
Result<BookParts> parts_of_files(BookContext& context);

// Brings a file to the edge of a part that is nearest to where it comes from. The book file gets an order only when the
// file does not stand there by itself. The book ends before a teaser, whose own files stay where they are.
Result<void> bring_to(BookContext& context, BookParts const& parts, std::string const& file, BookPart from, BookPart to);

}
