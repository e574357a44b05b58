// The design of a book: one merged table of values, read by dotted keys such as "type.size". Files are read once, here: each
// setting is brought into its own kind, and what can't be read is kept out.
#pragma once

#include "base/length.hpp"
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

using Design = TomlValue; // always a table

namespace theme {

// The design of a name: a built-in style, or the path of a .toml file. Above the program's defaults lie the styles that it
// extends, then the style itself, then the overlay: the [theme] table of a book. Relative paths count from the book folder.
Result<Design> load(std::string_view name, TomlValue const* overlay = nullptr, std::filesystem::path const& book_folder = {});

// The program's defaults alone, with a layer above them when there is one.
Design defaults(TomlValue const* overlay = nullptr);

// A value in the kind that its key takes: a bare number gets the unit of a length, "yes" becomes true. None when it can't be
// read; then the layer below counts. Values outside the usual bounds do read.
std::optional<TomlValue> in_its_kind(std::string_view key, TomlValue const& value);
std::optional<std::string> typed_text(TomlValue const& value); // as one would type it; lists, tables and dates can't be typed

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
TomlValue const* lookup(Design const& design, std::string_view key);

// ---- Reading a design that was loaded ----
// It holds a value of the right kind for every setting, so readers pass no default of their own. Asking for a key that
// no design has is a fault of ours.

std::string_view text(Design const& design, std::string_view key); // of a length too: "0.75in" is written alike in every output
double number(Design const& design, std::string_view key);
std::uint64_t count(Design const& design, std::string_view key); // of a whole number that isn't negative
bool flag(Design const& design, std::string_view key);
Length length(Design const& design, std::string_view key);
double ems(Design const& design, std::string_view key); // a length in sizes of the running text
TrimSize trim(Design const& design); // the finished page

// What the author asked for when no trim could be read in it. Nobody wants a book of another size, so exports refuse it.
std::optional<std::string_view> unreadable_trim(Design const& design);

std::string colour(Design const& design, std::string_view name); // "accent"
std::optional<std::array<std::uint8_t, 3>> parse_hex_colour(std::string_view text);
bool is_ink_colour(std::string_view text); // "cmyk(0%, 0%, 0%, 80%)" or "luma(40)", as only print takes it

// Makes the tables on the way. A key that runs into a text or a number changes nothing. The value must be of the key's kind.
void set_at_path(Design& design, std::string_view key, TomlValue value);

}

}
