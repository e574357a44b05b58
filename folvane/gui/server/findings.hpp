// Findings as the page lists them, each with the way to the place where it is mended, and what the publish view says of a
// book that its printer won't take.
#pragma once

#include "base/json.hpp"
#include "folvane/printing/press.hpp"
#include "folvane/release/check.hpp"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace folvane::gui::server {

// The finding with `fix` and `fix_label`, when there is a way. Its own fix counts before its words.
Json finding_setting_name(check::Finding const& finding);

// A kind, a colon and a key: "design:page.trim", "book:isbn", "picture:map.png", "cover:", "publish:". Empty for none.
std::string fix_by_words(std::string_view where, std::string_view words);

// Why the book's product can't be printed with so many pages. None when it can, or when the press doesn't load.
std::optional<std::string> production_line(press::Production const& production, std::uint64_t pages, bool has_colour);

// How many pages that product may have: "Amazon KDP paperback, black ink: between 24 and 828 pages".
std::string print_cost_line(press::Production const& production, bool has_colour);

}
