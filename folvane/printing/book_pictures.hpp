// The pictures of a book, taken together: which they are, which file is printed for each, and how a book comes to show
// prepared copies in their place. The author's own files are never changed.
#pragma once

#include "base/result.hpp"
#include "folvane/ir.hpp"
#include "folvane/theme.hpp"

#include <cstddef>
#include <filesystem>
#include <functional>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::book_pictures {

using Path = std::filesystem::path;

// As the book writes them, each once, in the order of reading. The picture above a section counts.
std::vector<std::string> sources_of(std::span<ir::Section const> sections);

inline constexpr std::string_view design_keys[] = { "chapter.image", "part.image", "book.image" }; // of the pictures above openings
std::vector<std::string> printed_sources(ir::Book const& book, Design const& design); // of the sections in print, then of the design

// A file prepared for one output lies beside the original: "map.pdf.png" for print, "map.epub.png" for the ebook.
// Nobody named it, so it counts only when no link leads it out of the book, or away from an original that lies outside.
Path picture_variant(Path const& picture, std::string_view variant, Path const& book_folder = {});

Path printed_file(Path const& book_folder, std::string_view source); // the picture, or its variant for print
Path file_for_screens(Path const& picture, Path const& book_folder); // likewise; and a PDF gives way to a drawing or PNG beside it
bool is_drawing(Path const& picture); // by its extension
bool is_pdf(Path const& picture);
bool is_made_of_lines(Path const& picture); // either of them

// The text of a drawing, with the pictures of the book that it links to inside it, and its words in the book's language. A
// lighter copy of a picture may stand for it.
using LightCopy = std::function<std::optional<std::string>(Path const& picture)>;
Result<std::string> self_contained(std::string drawing, Path const& file, Path const& book_folder, std::string_view language = {}, LightCopy const& light_copy = {});

// A decoded photograph takes a hundred megabytes, so no more than four are worked on at a time.
void side_by_side(std::size_t count, std::function<void(std::size_t)> const& work);

using Copy = std::optional<Path>; // none: the picture prints as it is
using MakeCopy = std::function<Result<Copy>(Path const& picture, Path const& folder)>;
using NewSources = std::map<std::string, std::string>;

// Each picture gets a numbered folder of its own below `folder`, since two may bear one name. Of several failures that
// of the first picture counts.
Result<NewSources> make_copies(std::span<std::string const> sources, Path const& book_folder, Path const& folder, MakeCopy const& make_copy);
void point_at_copies(ir::Book& book, NewSources const& copies);

// Writes a copy that is named after its picture: "map" and the ending "-grey.png".
Result<Copy> store_copy(Path const& picture, Path const& folder, std::string_view ending, std::string_view bytes);

// Of a drawing that links to photographs or has several languages.
Result<Copy> self_contained_copy(Path const& picture, Path const& folder, Path const& book_folder, std::string_view language);

}
