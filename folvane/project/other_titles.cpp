#include "folvane/project/details.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/project/book_file.hpp"

#include <algorithm>
#include <limits>

namespace folvane::project {

namespace {

constexpr auto largest_index = std::numeric_limits<std::uint32_t>::max();

std::optional<AlsoByEntry> read_title(TomlValue const& value)
{
    auto const* table = std::get_if<TomlTable>(&value.kind);
    auto const* title = table ? toml_member<std::string>(*table, "title") : nullptr;
    if (!title)
        return std::nullopt;

    AlsoByEntry entry {
        .title = *title,
        .subtitle = optional_text(*table, "subtitle"),
        .series = optional_text(*table, "series"),
        .url = optional_text(*table, "url"),
    };
    if (auto const* index = toml_member<std::int64_t>(*table, "series_index"); index && *index >= 0 && *index <= largest_index)
        entry.series_index = static_cast<std::uint32_t>(*index);
    if (auto const* links = toml_member<TomlTable>(*table, "links"))
        for (auto const& [store, address] : *links)
            if (auto const* text = std::get_if<std::string>(&address.kind))
                entry.links.emplace(store, *text);
    auto const* this_one = toml_member<bool>(*table, "this_one");
    entry.this_one = this_one && *this_one;
    return entry;
}

std::string store_name(std::string_view key)
{
    auto const hyphens_only = replace_all(key, "_", "-");
    std::vector<std::string> words;
    for (auto word : split(hyphens_only, "-")) {
        std::size_t behind_first = 0;
        if (!word.empty())
            next_character(word, behind_first);
        words.push_back(upper_case(word.substr(0, behind_first)) + std::string(word.substr(behind_first)));
    }
    return join(words, " ");
}

}

std::vector<AlsoByEntry> also_by(Project const& project)
{
    std::vector<AlsoByEntry> titles;
    std::vector<std::optional<std::string>> series; // in the order in which the book file first names them
    if (auto const* entries = toml_member<TomlArray>(project.config, "also_by"))
        for (auto const& entry : *entries)
            if (auto title = read_title(entry)) {
                if (std::ranges::find(series, title->series) == series.end())
                    series.push_back(title->series);
                titles.push_back(std::move(*title));
            }

    std::ranges::stable_sort(titles, {}, [&](AlsoByEntry const& title) {
        return std::pair(std::ranges::find(series, title.series) - series.begin(), title.series_index.value_or(largest_index));
    });
    return titles;
}

std::vector<StoreEntry> stores(Project const& project)
{
    std::vector<StoreEntry> all;
    if (auto const* table = toml_member<TomlTable>(project.config, "stores"))
        for (auto const& [key, value] : *table)
            if (auto const* store = std::get_if<TomlTable>(&value.kind))
                all.push_back({
                    .key = key,
                    .name = optional_text(*store, "name").value_or(store_name(key)),
                    .review_url = optional_text(*store, "review_url"),
                    .buy_url = optional_text(*store, "buy_url"),
                });
    return all;
}

std::vector<StoreEntry> known_stores(Project const& project)
{
    auto known = stores(project);
    for (auto const& title : also_by(project)) {
        for (auto const& [key, address] : title.links) {
            if (std::ranges::find(known, key, &StoreEntry::key) == known.end())
                known.push_back({ .key = key, .name = store_name(key) });
        }
    }
    std::ranges::sort(known, {}, &StoreEntry::key);
    return known;
}

}
