// The design of a book: one merged table of values, read by dotted keys such as "type.size".
#pragma once

#include "base/toml.hpp"

#include <algorithm>
#include <array>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace folvane {

using Theme = TomlValue; // always a table

namespace theme {

// The design of a name: a built-in style, or the path of a .toml file. Above the program's defaults lie the styles that it
// extends, then the style itself, then the overlay: the [theme] table of a book. Relative paths count from the book folder.
Result<Theme> load(std::string_view name, TomlValue const* overlay = nullptr, std::filesystem::path const& book_folder = {});

// Tables merge key by key at any depth; every other value replaces the lower one whole.
void merge(TomlValue& base, TomlValue const& upper);

std::vector<std::string> builtin_names(); // sorted
std::optional<std::string_view> builtin_text(std::string_view name);
std::string_view defaults_text();

// Where the author keeps designs for all books: $FOLVANE_DESIGNS, else .config/folvane/designs in the home folder.
std::optional<std::filesystem::path> designs_dir();

// What kinds of books styles are made for, in the order in which they are shown.
struct Category {
    std::string_view id, label;
};
inline constexpr std::array<Category, 8> CATEGORIES { {
    { "literary", "Literary fiction" },
    { "contemporary", "Contemporary fiction" },
    { "traditional", "Traditional press" },
    { "genre", "Genre fiction" },
    { "nonfiction", "Nonfiction" },
    { "poetry", "Poetry" },
    { "accessible", "Made to be readable" },
    { "other", "Other" },
} };

TomlValue const* value_at_path(TomlValue const& value, std::string_view path); // null when there is none

// A member book of a box set takes from the part opener what it does not state itself: "book.sink" falls back to "part.sink".
TomlValue const* lookup(Theme const& design, std::string_view key);

std::string_view string_or(Theme const& design, std::string_view key, std::string_view fallback);

inline double number_or(Theme const& design, std::string_view key, double fallback) // a whole number counts too
{
    auto const* value = lookup(design, key);
    if (auto const* whole = value ? std::get_if<std::int64_t>(&value->kind) : nullptr)
        return static_cast<double>(*whole);
    auto const* real = value ? std::get_if<double>(&value->kind) : nullptr;
    return real ? *real : fallback;
}

// Cuts a real to a whole number; a negative one counts as absent.
inline std::uint64_t count_or(Theme const& design, std::string_view key, std::uint64_t fallback)
{
    auto const number = number_or(design, key, -1);
    return number >= 0 ? static_cast<std::uint64_t>(std::min(number, 0x1p63)) : fallback;
}

inline bool flag_or(Theme const& design, std::string_view key, bool fallback)
{
    auto const* value = lookup(design, key);
    auto const* flag = value ? std::get_if<bool>(&value->kind) : nullptr;
    return flag ? *flag : fallback;
}

std::string colour(Theme const& design, std::string_view name, std::string_view fallback);
std::optional<std::array<std::uint8_t, 3>> parse_hex_colour(std::string_view text);

// Makes the tables on the way. A key that runs into a text or a number changes nothing.
void set_at_path(Theme& design, std::string_view key, TomlValue value);

}

}
