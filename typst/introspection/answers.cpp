/*
 * Answers queries by walking the records in order, and questions about values from their ledgers.
 * Records keep paragraphs only as numbers, so query merges these with the elements and adds a
 * paragraph for each page listed as having none.
 */
#include "typst/introspection/answers.hpp"

#include <algorithm>

namespace folvane::typst {

std::vector<Content> Answers::query(Selector const& selector) const
{
    static auto const paragraph = make_content(element::Par {});
    // One sample paragraph decides for all of them.
    auto const wants_paragraphs = selector.matches(paragraph);
    auto const& extra_pages = places_.pages_without_paragraph();
    auto next_page = extra_pages.begin();
    std::vector<Content> found;

    auto add_pages_before = [&](std::int64_t page) {
        for (; next_page != extra_pages.end() && static_cast<std::int64_t>(*next_page) < page; ++next_page)
            found.push_back(with_location(paragraph, { source_, first_number_of_page(*next_page) }));
    };
    auto add_paragraph = [&](std::uint64_t number) {
        auto const location = Location { source_, number };
        // Pages without a paragraph that come before this one go first, which keeps the result in
        // order.
        add_pages_before(places_.position(location).page);
        found.push_back(with_location(paragraph, location));
    };

    for (auto const* record : records_) {
        auto paragraph_number = record->paragraphs.begin();
        auto add_paragraphs_before = [&](std::uint64_t number) {
            // Relies on ascending numbers: paragraphs 3 and 7 with matching elements 5 and 9 come
            // out as 3, 5, 7, 9.
            for (; wants_paragraphs && paragraph_number != record->paragraphs.end() && *paragraph_number < number; ++paragraph_number)
                add_paragraph(*paragraph_number);
        };
        for (auto const& element : record->elements) {
            if (!selector.matches(element.content))
                continue;
            add_paragraphs_before(element.number);
            found.push_back(element.content);
        }
        add_paragraphs_before(page_bit);
    }
    // Adds the pages after the last paragraph; one past the last page makes the strict comparison
    // include it.
    if (wants_paragraphs && !extra_pages.empty())
        add_pages_before(static_cast<std::int64_t>(extra_pages.back()) + 1);
    return found;
}

Value const* Answers::final_value(std::string_view key) const
{
    return records_.empty() ? nullptr : records_.back()->ledger.now(key);
}

std::uint64_t Answers::number_of(Location location) const
{
    for (auto const* record : records_)
        for (auto const& element : record->elements)
            if (element.content->location == location)
                return element.number;
    return location.number;
}

std::optional<Value> Answers::value_before(std::string_view key, Location location) const
{
    auto const number = number_of(location);
    // The upper 32 bits of a number are the index of its record.
    auto const index = number / numbers_of_record;
    return index < records_.size() ? records_[index]->ledger.before(key, number) : std::nullopt;
}

}
