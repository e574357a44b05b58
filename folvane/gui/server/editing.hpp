// Requests that read and change what the book says: its chapters and their order, its details, the pages that the
// program writes, its pictures. Each gives what the page is shown, or a sentence.
#pragma once

#include "base/json.hpp"
#include "base/result.hpp"
#include "folvane/gui/server/answers.hpp"
#include "folvane/ir.hpp"

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::gui::server {

struct BookContext;
using Path = std::filesystem::path;

// Chapters.
Result<Json> get_blocks(BookContext& context, std::string_view path);
enum class NewWords {
    Typed,
    SomePasted, // from another chapter, maybe: what stood around them there comes along
};
Result<Json> save_blocks(BookContext& context, std::string_view path, Json const& blocks, std::optional<std::string> const& revision, NewWords words);
Result<Json> keep_mine(BookContext& context, std::string_view path, Json const& blocks);
Result<Json> get_file(BookContext& context, std::string_view path);
Result<Json> save_file(BookContext& context, std::string_view path, std::optional<std::string> const& content);

// Growing the book.
Result<Json> new_chapter(BookContext& context, ir::SectionKind const& kind, std::string_view title);
Result<Json> new_element(BookContext& context, std::string_view kind, std::string_view title);
Result<Json> set_element_kind(BookContext& context, std::string_view path, std::string_view kind);
Result<Json> split_chapter(BookContext& context, std::string_view path, std::uint64_t at, std::string_view title);
Result<Json> join_chapter(BookContext& context, std::string_view path);
Result<Json> remove_chapter(BookContext& context, std::string_view path);
Result<Json> set_front_order(BookContext& context, std::vector<std::string> const& front);
Result<Json> set_order(BookContext& context, std::vector<std::string> const& files, bool reset);

// Details and generated pages.
Result<Json> set_meta(BookContext& context, Json const& body);
Result<Json> get_page(BookContext& context, std::string_view kind);
Result<Json> set_page(BookContext& context, Json const& body);

// Pictures and other files of the book.
Result<Picture> get_media(BookContext& context, std::string_view path);
Result<Json> add_media(BookContext& context, Json const& body);
Result<Json> list_media(BookContext& context);
Result<Json> get_project_files(BookContext& context, std::string_view accepts);
Result<Json> reveal_path(BookContext& context, std::string_view what);

// Documents that the book was started from.
Result<Json> get_import(BookContext& context);
Result<Json> import_guess(BookContext& context, Json const& body);
Result<Json> import_about(Json const& body);
Result<Json> new_book(BookContext& context, Json const& body);

// The whole book.
Result<Json> search_book(BookContext& context, std::string_view words);
Result<Json> get_stats(BookContext& context);

// Manuscript files as the page names them.
Result<Path> manuscript_path(BookContext const& context, std::string_view path);
bool is_text_manuscript(Path const& path);
std::string dotted_extension(Path const& path); // ".docx", in lower case

}
