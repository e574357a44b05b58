// The list of the author's other books, and their links to the shops.
#include "base/unicode.hpp"
#include "folvane/project/details.hpp"
#include "folvane/release/check/areas.hpp"
#include "folvane/release/check/words.hpp"

#include <algorithm>
#include <set>

namespace folvane::check {

namespace {

using project::AlsoByEntry;
using project::StoreEntry;

// Compares the two lists in both directions: links whose store the book doesn't have, then stores
// the entry has no link for. The first is a warning, because the link was written in vain; the
// second is only a note.
void check_links(AlsoByEntry const& entry, std::span<StoreEntry const> stores, Findings& found)
{
    auto const title = quoted(entry.title);
    for (auto const& [key, address] : entry.links) // a book without stores takes any link
        if (!stores.empty() && std::ranges::find(stores, key, &StoreEntry::key) == stores.end())
            found.push_back({ Level::Warn, "also_by",
                filled("{} has a link for {}, which is not a store this book is built for.", title, folvane::quoted(key)),
                "Check the name against [stores] — nothing will use this link." });
    // With no stores this loop does nothing. Both halves of the hint are literals, so one has to
    // be made a std::string before they can be joined.
    for (auto const& store : stores)
        if (!entry.links.contains(store.key))
            found.push_back({ Level::Note, "also_by", filled("{} has no link for {}.", title, store.name),
                (entry.url ? "The book's own address stands there instead. " : "It will be listed without one. ")
                    + std::string("Folvane never sends a reader to a different shop than the one they bought from.") });
    // Only for a book without stores. With stores, each missing link has been noted above.
    if (stores.empty() && !entry.url && entry.links.empty())
        found.push_back({ Level::Note, "also_by", title + " has no address at all.",
            "It will be listed as a title with no link. Add `url`, or a [stores] table and per-store links." });
}

void check_places_in_series(std::span<AlsoByEntry const> entries, Findings& found)
{
    // Counts the entries for each pair of series and number; a new pair starts at zero. Two
    // entries that are both book 2 of one series bring the count to 2, and one warning is given
    // for the pair. Entries that lack either value claim no place.
    std::map<std::pair<std::string, std::uint32_t>, std::size_t> claims;
    for (auto const& entry : entries)
        if (entry.series && entry.series_index)
            ++claims[{ *entry.series, *entry.series_index }];
    for (auto const& [place, count] : claims)
        if (count > 1)
            found.push_back({ Level::Warn, "also_by", filled("{} books are book {} of {}.", count, place.second, quoted(place.first)),
                "The list is meant to be in reading order, and this part of it has none." });
}

}

void check_other_titles(Project const& project, Findings& found)
{
    auto const entries = project::also_by(project);
    auto const stores = project::stores(project);
    std::set<std::string> seen;
    for (auto const& entry : entries) {
        if (trim(entry.title).empty()) {
            found.push_back({ Level::Error, "also_by", "A book in [[also_by]] has no title.", "It is left out of the list." });
            continue;
        }
        // insert reports whether the title was new. Titles are compared in lower case, so "The
        // Tide" and "THE TIDE" are the same book, and a third listing warns again.
        if (!seen.insert(lower_case(entry.title)).second)
            found.push_back({ Level::Warn, "also_by", quoted(entry.title) + " is listed twice.", "A reader would see the same book in the list twice." });
        // The entry for this very book needs no links to shops. It still takes part in the checks
        // for double titles and for places in a series.
        if (!entry.this_one)
            check_links(entry, stores, found);
    }
    check_places_in_series(entries, found);
}

}
