/*
 * Finds the styles a book can be set in, describes them, and tells how one theme differs from
 * another. theme_names gathers names from the built-in styles, the designs folder and the book's
 * themes folder; theme_summary loads the named styles for a project and makes their cards.
 * key_changes compares two themes setting by setting in the order of GROUPS, and changed_keys uses
 * it to hold a book's copy against the built-in text.
 */
#include "folvane/design.hpp"

#include "base/files.hpp"
#include "base/unicode.hpp"
#include "folvane/project.hpp"
#include "folvane/tomledit.hpp"

#include <algorithm>

namespace folvane::design {

namespace {

void add_theme_files(std::filesystem::path const& folder, std::vector<std::string>& names)
{
    // A folder that can't be read counts as an empty one, so a book needs no themes folder.
    for (auto const& file : files::read_dir(folder).value_or(std::vector<std::filesystem::path> {})) {
        auto name = valid_utf8(file.stem().string());
        // A book's copy of a built-in style has the same name as the style, and the two must give
        // one entry.
        if (file.extension() == ".toml" && std::ranges::find(names, name) == names.end())
            names.push_back(name);
    }
}

// Two missing values are equal, and a missing one differs from whatever is stated. With a null
// among them, the last comparison is between the pointers.
bool equal(TomlValue const* left, TomlValue const* right) { return left && right ? *left == *right : left == right; }

}

std::string_view theme_category_label(std::string_view id)
{
    auto const* found = std::ranges::find(theme::CATEGORIES, id, &theme::Category::id);
    return found == theme::CATEGORIES.end() ? "Other" : found->label;
}

std::size_t theme_category_position(std::string_view id)
{
    // For an unknown id this is the number of categories, so it sorts behind the known ones.
    return std::size_t(std::ranges::find(theme::CATEGORIES, id, &theme::Category::id) - theme::CATEGORIES.begin());
}

std::vector<std::string> theme_names(std::filesystem::path const& book_folder)
{
    auto names = theme::builtin_names();
    if (auto designs = theme::designs_dir())
        add_theme_files(*designs, names);
    add_theme_files(book_folder / "themes", names);
    std::ranges::sort(names);
    return names;
}

std::vector<StyleCard> theme_summary(project::Project const& project, std::string_view current, std::vector<std::string> const& names)
{
    std::vector<StyleCard> cards;
    for (auto const& name : names) {
        auto design = project::load_design(project, name);
        if (!design)
            continue;
        auto category = theme::text(*design, "category");
        // Asked before the built-in styles, so the book's copy of one counts as “book”.
        auto in_book = files::exists(project.root / "themes" / (name + ".toml"));
        cards.push_back({
            .name = name,
            .display = std::string(theme::text(*design, "name")),
            .description = std::string(theme::text(*design, "description")),
            .category = std::string(category),
            .category_label = std::string(theme_category_label(category)),
            .whose = in_book ? "book" : theme::builtin_text(name) ? "built_in"
                                                                  : "mine",
            .current = name == current,
        });
    }
    return cards;
}

std::vector<std::string> typst_families(TomlValue const& role)
{
    auto const* families = theme::value_at_path(role, "typst");
    if (auto const* name = families ? std::get_if<std::string>(&families->kind) : nullptr)
        return { *name };
    auto const* names = families ? std::get_if<TomlArray>(&families->kind) : nullptr;
    return names ? string_list(*names) : std::vector<std::string> {};
}

std::vector<std::string> changed_keys(TomlValue const& file, std::string_view builtin_name)
{
    // An unknown name gives an empty table, and then each setting in GROUPS that the file states
    // counts as changed.
    auto text = theme::builtin_text(builtin_name);
    auto shipped = parse_toml(text.value_or("")).value_or(TomlTable {});
    std::vector<std::string> keys;
    for (auto& change : key_changes({ std::move(shipped) }, file))
        keys.push_back(std::move(change.key));
    return keys;
}

std::vector<KeyChange> key_changes(TomlValue const& was, TomlValue const& now)
{
    std::vector<KeyChange> changes;
    for (auto const& group : GROUPS)
        for (auto const& row : group.keys) {
            auto const* before = theme::value_at_path(was, row.key);
            auto const* after = theme::value_at_path(now, row.key);
            // With 11pt before and nothing after, the change reads “11pt” and “—”. Keys outside
            // GROUPS are not looked at.
            if (!equal(before, after))
                changes.push_back({ std::string(row.key), value_text(before), value_text(after) });
        }
    return changes;
}

std::string value_text(TomlValue const* value)
{
    if (!value)
        return "—";
    auto const* text = std::get_if<std::string>(&value->kind);
    // A string goes out without the quotes that TOML needs.
    return text ? *text : toml_text(*value);
}

void sort_family_names(std::vector<std::string>& names)
{
    std::ranges::stable_sort(names, {}, [](std::string const& name) { return lower_case(name); });
}

}
