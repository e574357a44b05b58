// What an author can do about the look of a book: check what was typed into a setting, choose among the few that matter
// most, and among the styles a book can be set in. Changes go into a theme file of the book's own, never into a built-in style.
#pragma once

#include "folvane/design_keys.hpp"
#include "folvane/theme.hpp"

#include <cstdint>
#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

namespace folvane::ir {
struct Book;
}

namespace folvane::project {
struct Project;
}

namespace folvane::design {

using design_keys::Affects, design_keys::Control, design_keys::Offered, design_keys::Offers, design_keys::Words;
using design_keys::Character, design_keys::Choice, design_keys::Colour, design_keys::Face, design_keys::File, design_keys::Format,
    design_keys::Length, design_keys::Number, design_keys::Trim, design_keys::WholeNumber, design_keys::YesNo;
using design_keys::GROUPS, design_keys::DesignGroup, design_keys::DesignKey, design_keys::design_key;

// ---- Checking what was typed ----

// The value to store for a text that was typed into the control of a key; a refusal is one sentence for the author.
Result<TomlValue> check_value(DesignKey const& row, std::string_view text);

// The same for what the page sends: "=" is what the built-in style states, "+1" and "-0.75" move that value.
Result<TomlValue> read_setting_input(std::string_view style, std::string_view key, std::string_view input);

std::string number_text(double number); // at most four decimals
Result<void> check_bounds(double number, double min, double max, DesignKey const& row);
double clamp_to_control(DesignKey const& row, double number);

// ---- The essentials: the decisions an author makes first ----

struct EssentialOption {
    std::string_view id, label;
    std::span<std::pair<std::string_view, std::string_view> const> settings; // key and input, applied in order
};
struct DesignEssential {
    std::string_view id, label, help;
    std::span<EssentialOption const> options; // empty when it stands for a key
    std::string_view key; // empty when it has options
};
extern std::span<DesignEssential const> const ESSENTIALS;

using KeyValues = std::vector<std::pair<std::string, TomlValue>>;

Result<DesignEssential const*> find_essential(std::string_view id);
Result<EssentialOption const*> find_option(DesignEssential const& essential, std::string_view id);
Result<KeyValues> option_values(std::string_view style, EssentialOption const& option); // all of them, or the first refusal
std::vector<std::string> describe_option(std::string_view style, EssentialOption const& option); // "size: 11.5pt"
EssentialOption const* current_option(DesignEssential const& essential, std::string_view style, Design const& design); // null when adjusted

// ---- Theme files of a book ----

struct EditableTheme {
    std::filesystem::path file;
    bool copied = false; // this call made it
};

// The book's own file for its style. The first call copies the built-in one; a copy that is there stays as it is.
Result<EditableTheme> editable_theme_file(std::filesystem::path const& book_folder, std::string_view name);

// Sets "page.trim" and the like, or removes it. Everything else in the file stays.
Result<void> write_theme_key(std::filesystem::path const& file, std::string_view key, std::optional<TomlValue> value);

// What a built-in style states itself: neither the defaults nor a style that it extends count.
std::optional<TomlValue> builtin_theme_value(std::string_view name, std::string_view key);

Result<std::string> style_slug(std::string_view name); // the file name of a new design
std::string save_theme_as(std::string_view text, std::string_view name); // the design's text under another name

// ---- The list of styles ----

std::string_view theme_category_label(std::string_view id);
std::size_t theme_category_position(std::string_view id); // 8 for one that no one knows

std::vector<std::string> theme_names(std::filesystem::path const& book_folder); // every style the book can be set in

struct StyleCard {
    std::string name, display, description, category, category_label;
    std::string whose; // "book", "built_in" or "mine": a file for all books
    bool current = false; // the book is set in it
};
// A card for each style as it would look in this book. One that doesn't load has none.
std::vector<StyleCard> theme_summary(project::Project const& project, std::string_view current, std::vector<std::string> const& names);

std::vector<std::string> typst_families(TomlValue const& role); // of a table below [fonts]

// The settings at which a book's copy departs from what the built-in style states itself.
std::vector<std::string> changed_keys(TomlValue const& file, std::string_view builtin_name);

struct KeyChange {
    std::string key, was, now;
};
std::vector<KeyChange> key_changes(TomlValue const& was, TomlValue const& now);

std::string value_text(TomlValue const* value); // as the author reads it; a dash for none
void sort_family_names(std::vector<std::string>& names);

// ---- The gallery: one page of the author's own writing in each style ----

struct GallerySample {
    std::string theme, display, description, category;
    std::string svg; // the page; empty when there is none …
    std::string trouble; // … and this says why
};

// Every name gives a sample, in the order of the names; a style that can't be set says so in its own place.
// Pictures lie below the root folder, which is the book's unless one is named.
enum class Writing {
    HasChapter,
    NoChapter
};
std::vector<GallerySample> theme_gallery(std::vector<std::string> const& names, ir::Book const& sample, std::filesystem::path const& book_folder,
    Writing writing, std::optional<std::filesystem::path> const& root_folder = {});
void sort_gallery(std::vector<GallerySample>& samples); // by category, then by name

}
