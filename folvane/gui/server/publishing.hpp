// Requests about the look of the book and what is made of it: previews, design, print, ebooks, covers, costs.
#pragma once

#include "base/json.hpp"
#include "base/result.hpp"
#include "folvane/gui/server/answers.hpp"

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::gui::server {

struct BookContext;
using Path = std::filesystem::path;

struct PreviewQuestion {
    std::optional<std::string> theme = {}, device = {}, source = {};
    std::optional<std::string> at = {}; // the passage that the author is in
    bool alone = false;
    std::optional<std::string> fit = {};
    std::optional<std::string> round = {}; // as the page counts it in the addresses of its pictures
};
Result<std::string> get_preview(BookContext& context, PreviewQuestion const& question); // a page
Result<Json> preview_ready(BookContext& context, std::optional<std::string> const& theme);

// The design.
Result<Json> get_design(BookContext& context);
Result<Json> get_design_changes(BookContext& context);
Result<Json> set_design(BookContext& context, Json const& body);
Result<Json> design_action(BookContext& context, Json const& body);
Result<Json> set_settings(BookContext& context, Json const& body);
Result<Json> get_gallery(BookContext& context, std::vector<std::string> const& only);
Result<Json> get_spreads(BookContext& context);
Result<Json> carry_font(BookContext& context, Json const& body);

// Publishing.
Result<Json> get_publish(BookContext& context);
Result<Json> get_check(BookContext& context);
Result<Json> get_built(BookContext& context);
Result<Json> build_book(BookContext& context, std::vector<std::string> const& formats, std::optional<std::string> const& store);
Result<BuiltFile> download_built(BookContext& context, std::string_view path);
Result<Json> set_production(BookContext& context, Json const& body);
Result<Json> get_cost(BookContext& context, std::vector<std::string> const& trims, std::vector<std::string> const& sizes, bool colour);

enum class CoverWrap {
    Show,
    Build
};
Result<Json> cover_wrap(BookContext& context, CoverWrap what);
Result<Json> declare_cover(BookContext& context, std::string_view front, std::string_view paper);
Result<Picture> get_cover(BookContext& context);

}
