// Slips in the book file: settings that nothing reads. [book] refuses them, and [import] and [theme] are looked at elsewhere.
#include "base/text.hpp"
#include "folvane/release/check/areas.hpp"
#include "folvane/release/check/words.hpp"

#include <algorithm>
#include <set>

namespace folvane::check {

namespace {

// The settings are one string with spaces between the names, taken apart by words_of at each look.
struct Table {
    std::string_view name, settings; // none: its settings have names of the author's own, or somebody else checks them
    bool is_repeated = false; // [[also_by]]
};
// A setting that is read elsewhere must be listed here as well, or check_table reports it as
// unread. A table with an empty list is known by name only, and what it holds isn't looked at.
constexpr Table tables[] = {
    { "also_by", "title subtitle series series_index url links this_one", true },
    { "book", "" },
    { "books", "path title", true },
    { "build", "theme manuscript order numbering split_level formats output" },
    { "contributors", "name role", true },
    { "cover", "front back wrap jacket fit flap hinge square board bleed printer paper caliper background ink spine_text barcode" },
    { "frontmatter", "enabled half_title title_page copyright dedication contents also_by order rights_statement notice disclaimer colophon" },
    { "import", "" },
    { "production", "provider market binding trim ink paper" },
    { "stores", "" },
    { "theme", "" },
    { "typography", "quotes spaces dashes ellipses typewriter_dashes guess_loose_hyphens" },
};

// Compares whole names, so "spine" isn't found in "spine_text".
bool has_setting(Table const& table, std::string_view key) { return std::ranges::count(words_of(table.settings), key) > 0; }

std::string hint_for(Table const& table, std::string_view key)
{
    // The first table that knows the key is named, in the order above: "binding" under [build] is
    // sent to [production]. Repeated tables are passed over, so "role" under [build] gets the list
    // of what [build] takes.
    auto const other = std::ranges::find_if(tables, [&](Table const& each) { return !each.is_repeated && has_setting(each, key); });
    if (other != std::end(tables))
        return filled("Nothing reads it there. It belongs under [{}].", other->name);
    return filled("Nothing reads it. The settings there are {}.", replace_all(table.settings, " ", ", "));
}

// Of [[also_by]], those of all its entries: a habit is told once.
std::set<std::string> settings_in(TomlValue const& value)
{
    // An array is gone through entry by entry, a table gives its keys, and any other value gives
    // nothing. Tables inside a table aren't entered; only their key counts. A slip made in three
    // entries comes out once, as this is a set.
    std::set<std::string> keys;
    if (auto const* entries = std::get_if<TomlArray>(&value.kind))
        for (auto const& entry : *entries)
            keys.merge(settings_in(entry));
    if (auto const* settings = std::get_if<TomlTable>(&value.kind))
        for (auto const& [key, setting] : *settings)
            keys.insert(key);
    return keys;
}

void check_table(Table const& table, TomlValue const& value, Findings& found)
{
    if (table.settings.empty())
        return;
    auto const heading = table.is_repeated ? filled("[[{}]]", table.name) : filled("[{}]", table.name);
    // The keys come in alphabetical order, from the set, and not as they stand in the file. Each
    // slip has a finding of its own.
    for (auto const& key : settings_in(value))
        if (!has_setting(table, key))
            found.push_back({ Level::Warn, "manuscript", filled("{} has no setting called {}.", heading, folvane::quoted(key)), hint_for(table, key) });
}

}

void check_unread_settings(Project const& project, Findings& found)
{
    for (auto const& [key, value] : project.config) {
        // Names at the top of the file must match a table exactly. One that is unknown is shown in
        // brackets if it holds a table, as "[biuld]", and bare if it is anything else.
        if (auto const* table = std::ranges::find(tables, key, &Table::name); table != std::end(tables))
            check_table(*table, value, found);
        else
            found.push_back({ Level::Warn, "manuscript", filled("The book file has {}, which nothing reads.", std::holds_alternative<TomlTable>(value.kind) ? "[" + key + "]" : key),
                "Check the spelling, and under which table it stands." });
    }
}

}
