// A project is the folder of one book: a book file that says what the book is, a manuscript, pictures and designs. This
// module opens such a folder, reads it into the book model, and starts new ones. Nothing is kept between two calls:
// each one sees the folder as it is at that moment.
#pragma once

#include "base/result.hpp"
#include "base/toml.hpp"
#include "folvane/ir.hpp"
#include "folvane/theme.hpp"

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::project {

using Path = std::filesystem::path;

// A picture beside its chapter is found and named by its full path, unless the book is only read to be compared.
enum class PictureSources {
    Found,
    AsWritten,
    FoundInLines // and each is part of the paragraph that it was written in: an editor's copy will be compared with that
};

struct Project {
    Path root; // the book folder, without links
    TomlTable config; // the whole book file
    Path book_file = {}; // in the root; it may be a link
    PictureSources picture_sources = PictureSources::Found;
};

Result<Project> open(Path const& path); // a book folder or a book file
Result<Project> open(Path const& folder, Path const& book_file); // by that file of the folder, as long as it is there
std::optional<Path> find_book_file(Path const& folder); // a .folvane file, else book.toml

// ---- The whole book ----

// Metadata, generated pages and chapters, numbered. A box set holds its member books one after the other.
Result<ir::Book> load_book(Project const& project);

std::string theme_name(Project const& project);
Result<Design> load_design(Project const& project, std::optional<std::string_view> name = {}); // the book's own unless one is named

// Changes whenever something would look different. Typesets, previews and checks are found by it.
std::uint64_t fingerprint(ir::Book const& book, std::string_view theme_name, Design const& design);

// The files of all pictures that the book or its design names, there or not, with those prepared for print beside them.
std::vector<Path> picture_files(Path const& book_folder, ir::Book const& book, Design const& design);

struct BoxSetEntry {
    Path path; // of the member's folder or book file
    std::optional<std::string> title = {};
};
std::vector<BoxSetEntry> box_set_books(Project const& project);
bool is_box_set(Project const& project);
bool chapter_number_restart_at_part(Project const& project);
void absolute_picture_source(Path const& folder, std::string& source); // files become full paths, addresses stay

}
