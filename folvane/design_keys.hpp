// The settings of a design as one table: what each is called, what it takes, and which outputs it concerns. Designs are
// read by it, the design screen is drawn from it, and what an author types is checked against it.
#pragma once

#include "base/length.hpp"

#include <cstdint>
#include <span>
#include <string_view>
#include <variant>

namespace folvane::design_keys {

struct Offered {
    std::string_view value, label;
};
using Offers = std::span<Offered const>;
using Words = std::span<std::string_view const>;

// What kind of value a key takes, and within which bounds.
struct Choice {
    Offers of;
};
struct YesNo { };
struct Length {
    double min, max, step;
    Words units; // the bounds are in the first one, which a bare number gets too
};
struct Number {
    int decimals;
    double min, max, step;
};
struct WholeNumber {
    std::int64_t min, max;
};
struct Colour { };
struct Face { };
struct Character {
    Offers of; // any other text is welcome too
};
struct Format {
    Offers of; // a format and what it prints
};
struct File {
    Words accepts; // extensions in lower case, without the point
};
enum class Measures {
    Page, // "5.5x8.5in"
    Width, // "38em", or "none"
};
struct Trim {
    Offers of;
    std::string_view custom; // what the entry for a value of one's own is called
    Measures measures = Measures::Page;
};
using Control = std::variant<Choice, YesNo, Length, Number, WholeNumber, Colour, Face, Character, Format, File, Trim>;

enum class Affects {
    Both,
    Print,
    Ebook,
};

struct DesignKey {
    Control control;
    std::string_view key, label, hint;
    Affects affects;
};

struct DesignGroup {
    std::string_view title, blurb;
    std::span<DesignKey const> keys;
};

// All settings, in the order in which they are shown. A walk over them goes through the groups and the keys of each.
extern std::span<DesignGroup const> const GROUPS;

DesignKey const* design_key(std::string_view key); // null when it is no setting
Control const* control_of(std::string_view key); // also of one that only files state; null when nothing heeds the key
bool is_table(std::string_view name); // "type" and the others that hold such keys

folvane::LengthUnit bare_unit(Length const& length); // the unit that a number without one gets

}
