/*
 * Turns finished pages into lookup tables that are filled once in the constructor and only read
 * afterwards. Questions about a page's numbering or number first go through position(), so an
 * element that was never met gets the facts of the page in a default PagePosition.
 */
#include "typst/introspection/places.hpp"

namespace folvane::typst {

Places::Places(std::span<Page const> pages, std::vector<bool> const& inked)
{
    for (auto const& page : pages)
        pages_.push_back({ page.numbering, page.number });

    auto has_paragraph = std::vector<bool>(pages.size());
    for (auto const& found : find_marks(pages)) {
        if (found.mark->kind == MarkKind::OtherText)
            continue;
        // The first mark of a number wins: when it turns up again further on, its position stays
        // as it was.
        positions_.try_emplace(found.mark->location.number, PagePosition { static_cast<std::int64_t>(found.page), found.at });
        if (found.mark->kind != MarkKind::Element)
            has_paragraph[found.page - 1] = true;
    }
    for (std::size_t i = 0; i < pages.size(); ++i)
        if (inked[i] && !has_paragraph[i])
            without_paragraph_.push_back(i + 1);
}

PagePosition Places::position(Location location) const
{
    // Such a number needs no lookup: page_bit | 3 << 20 | 5 gives page 3, with no point on it.
    if (location.number & page_bit)
        return { static_cast<std::int64_t>((location.number & ~page_bit) >> bits_in_page), {} };
    auto const found = positions_.find(location.number);
    return found == positions_.end() ? PagePosition {} : found->second;
}

std::optional<std::string> Places::numbering(Location location) const
{
    auto const page = static_cast<std::size_t>(position(location).page);
    // Page 0 must be caught before pages_[page - 1], where the unsigned index would wrap around.
    if (page == 0 || page > pages_.size() || pages_[page - 1].numbering.empty())
        return std::nullopt;
    return pages_[page - 1].numbering;
}

std::int64_t Places::page_number(Location location) const
{
    auto const page = static_cast<std::size_t>(position(location).page);
    return page == 0 || page > pages_.size() ? 1 : static_cast<std::int64_t>(pages_[page - 1].number);
}

}
