#include "typst/layout/pages.hpp"

#include "typst/layout/frames.hpp"

#include <utility>

namespace folvane::typst {

namespace {

// The spine is on the left of an odd page, or on its right when the book reads from right to left.
double left_margin(PageStyle const& style, std::size_t page)
{
    return style.margin((page % 2 == 1) != style.bound_on_right ? style.inside : style.outside);
}

}

std::vector<PlannedPage> plan_pages(std::vector<std::unique_ptr<Section>> const& sections)
{
    std::vector<PlannedPage> planned;
    auto number = std::uint64_t { 0 };
    for (auto const& section : sections)
        for (auto const& run : section->runs) {
            if (run->empty) {
                if (!planned.empty())
                    planned.back().left_over = run.get();
                continue;
            }
            for (auto const& parity : run->breaks) {
                auto const next_is_odd = planned.size() % 2 == 0;
                if (next_is_odd != (parity.to == element::Parity::Odd))
                    planned.push_back({ parity.style, parity.styles, nullptr, section.get(), run->begins_after, ++number });
            }
            for (auto const& page : run->pages_from(planned.size() % 2 == 0 ? Hand::Right : Hand::Left)) {
                number = page.number.value_or(number + 1);
                planned.push_back({ run->style, run->styles, &page, section.get(), page.begins_after, number });
            }
        }
    return planned;
}

Page text_page(PlannedPage const& planned, std::size_t page)
{
    auto const& style = *planned.style;
    auto const left = left_margin(style, page);
    auto frame = Frame { style.size };
    if (planned.dealt)
        frame.items.push_back({ { left, style.margin(style.top) }, Group { planned.dealt->frame } });
    if (planned.left_over)
        for (auto const& child : planned.left_over->children)
            if (auto const* rider = std::get_if<RiderChild>(&child.kind))
                if (auto const* mark = std::get_if<std::shared_ptr<Mark const>>(&rider->rider))
                    frame.items.push_back({ { left, style.size.height - style.margin(style.bottom) }, MarkItem { *mark } });
    return { std::make_shared<Frame const>(std::move(frame)), style.fill, style.numbering, planned.number };
}

void add_heads(Page& page, PlannedPage const& planned, std::size_t number, Workshop& workshop, Answers const& answers)
{
    auto const& style = *planned.style;
    if (style.header->empty() && style.footer->empty())
        return;
    // The head stands before all that its page holds.
    auto record = Record { .last_element = first_number_of_page(number), .ledger = Ledger(planned.section->record.ledger.values_up_to(planned.begins_after)) };
    auto const area = style.text_area();
    auto stage = Stage { .workshop = workshop, .answers = answers, .record = record, .text_area = { area.width, area.height }, .page_styles = planned.styles };
    auto const x = left_margin(style, number);
    auto const top = style.margin(style.top), bottom = style.margin(style.bottom);

    auto set = [&](Content const& content) {
        auto children = Composer(stage, { area.width, endless }).compose(content, planned.styles);
        break_lines(children, workshop);
        return stacked(children, area.width).frame;
    };
    auto const head = set(style.header);
    record.last_element = first_number_of_page(number);
    auto const folio = set(style.footer);
    if (blank(*head) && blank(*folio))
        return;
    auto frame = *page.frame;
    if (!blank(*head))
        frame.items.insert(frame.items.begin(), Item { { x, 0.7 * top - head->size.height }, Group { head } });
    if (!blank(*folio))
        frame.items.push_back({ { x, style.size.height - 0.7 * bottom }, Group { folio } });
    page.frame = std::make_shared<Frame const>(std::move(frame));
}

}
