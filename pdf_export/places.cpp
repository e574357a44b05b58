#include "pdf_export/places.hpp"

#include "pdf_builder/geom.hpp"
#include "typst/structure.hpp"

#include <algorithm>

namespace folvane::pdf_export {

namespace {

namespace geom = pdf_builder::geom;

void find_in(typst::Frame const& frame, Transform const& transform, std::optional<std::size_t> page_index, Places& places)
{
    for (auto const& item : frame.items) {
        auto const place = [&] { return page_index ? Place({ *page_index, geom::mapped(item.at, transform) }) : std::nullopt; };
        if (auto const* group = std::get_if<typst::Group>(&item.kind)) {
            auto const moved = geom::combined(geom::translation(item.at.x, item.at.y), transform);
            find_in(*group->frame, geom::combined(group->transform, moved), page_index, places);
        } else if (auto const* mark = std::get_if<typst::MarkItem>(&item.kind)) {
            places.of_locations.try_emplace(mark->mark->location, place());
        } else if (auto const* tag = std::get_if<typst::TagItem>(&item.kind); tag && tag->element) {
            places.of_locations.try_emplace(tag->location, place());
            auto const* heading = std::get_if<typst::structure::Heading>(&tag->element->kind);
            if (heading && std::ranges::count(places.headings, tag->location, &PlacedHeading::location) == 0)
                places.headings.push_back({ tag->location, heading, place() });
        }
    }
}

}

Places find_places(typst::Document const& document, std::optional<std::vector<convert::PageRange>> const& ranges)
{
    Places places;
    for (std::size_t number = 1; auto const& page : document.pages) {
        auto const holds_it = [&](convert::PageRange const& range) { return range.first <= number && number <= range.last; };
        auto const is_kept = !ranges || std::ranges::any_of(*ranges, holds_it);
        find_in(*page.frame, {}, is_kept ? std::optional(places.pages.size()) : std::nullopt, places);
        if (is_kept)
            places.pages.push_back(page);
        ++number;
    }
    return places;
}

}
