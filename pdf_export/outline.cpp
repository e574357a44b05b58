#include "pdf_export/outline.hpp"

#include "typst/structure.hpp"

#include <map>

namespace folvane::pdf_export {

namespace {

using pdf_builder::interchange::outline::Outline;

// Takes headings off the front for as long as they belong under one of that level.
void take_bookmarks(std::span<PlacedHeading const>& rest, std::optional<std::uint64_t> level, Outline& siblings)
{
    while (!rest.empty() && (!rest.front().heading->is_bookmarked || rest.front().heading->level > level)) {
        auto const& [location, heading, place] = rest.front();
        rest = rest.subspan(1);
        if (!heading->is_bookmarked)
            continue;
        if (place)
            siblings.push_back({ .text = heading->title, .destination = *place, .open = true });
        take_bookmarks(rest, heading->level, place ? siblings.back().children : siblings);
    }
}

}

Outline bookmarks(std::span<PlacedHeading const> headings)
{
    Outline outline;
    take_bookmarks(headings, std::nullopt, outline);
    return outline;
}

std::vector<pdf_builder::interactive::NamedDestination> named_destinations(std::span<PlacedHeading const> headings)
{
    std::map<std::string_view, int> uses;
    for (auto const& placed : headings)
        ++uses[placed.heading->label];
    std::vector<pdf_builder::interactive::NamedDestination> names;
    for (auto const& [location, heading, place] : headings)
        if (place && !heading->label.empty() && uses[heading->label] == 1)
            names.push_back({ heading->label, *place });
    return names;
}

}
