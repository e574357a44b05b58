#include "folvane/render/pdf/gaps.hpp"

#include <algorithm>
#include <cmath>
#include <set>

namespace folvane::render::pdf {

double paragraph_gap(Design const& design)
{
    auto const size = body_size(design);
    auto const leading = line_step(design) / size;
    auto const extra = theme::ems(design, "type.paragraph_spacing");
    if (!(leading > 0) || !theme::flag(design, "type.grid"))
        return (std::max(leading - 1, 0.1) + extra) * size;
    // On the grid the way from one paragraph to the next is a whole number of lines.
    auto const lines = extra > 0 ? std::ceil((extra + leading) / leading) : 1;
    return (leading * lines - 1) * size;
}

// Where the first paragraph of a chapter ends beside its large letter, the next one goes on there.
static bool is_beside_capital(ParagraphStart const& start, PageLines const& lines, double body_size)
{
    return std::ranges::any_of(lines.runs, [&](TextRun const& run) {
        return run.size > 1.5 * body_size && run.baseline - 0.75 * run.size < start.y && start.y < run.baseline - body_size / 2;
    });
}

Gaps choose_gaps(Measures const& measures, Design const& design, Gaps const& known)
{
    Gaps gaps;
    auto const line = line_step(design), largest = 1.25 * line;
    auto const on_grid = theme::flag(design, "type.grid");
    auto const& all = measures.depths.all;
    auto const usual = spreads::usual_depth(measures.depths.body);
    for (auto const& spread : measures.spreads.uneven) {
        auto const page = spread.shorter, partner = spread.left + spread.right - page;
        if (measures.front_matter.contains(page))
            continue;
        // Level with its partner, but never below the usual foot of the text.
        auto const shortfall = std::min(all[partner - 1], usual) - all[page - 1];
        if (!(shortfall > 0 && shortfall <= largest))
            continue;
        // A table ends between two lines of the grid. To be level with it, the text of a whole page would leave the grid.
        if (on_grid && std::abs(shortfall - line) > 0.1 * line)
            continue;
        // A gap at the very top of a page would be no gap, and one in a heading, a list or a quotation would tear it apart.
        auto const place = std::ranges::find_if(measures.paragraphs, [&](ParagraphStart const& start) {
            return start.page == page && start.follows_paragraph && start.y > measures.band.top + line / 2 && !is_beside_capital(start, measures.lines[page - 1], body_size(design));
        });
        if (place == measures.paragraphs.end())
            continue;
        auto const gap = known.find(place->number);
        if (gap == known.end() || gap->second - paragraph_gap(design) + shortfall <= largest)
            gaps[place->number] = shortfall;
    }
    return gaps;
}

Gaps with_gaps(Gaps gaps, Gaps const& chosen, double paragraph_gap)
{
    for (auto const& [paragraph, shortfall] : chosen)
        gaps.try_emplace(paragraph, paragraph_gap).first->second += shortfall;
    return gaps;
}

Gaps without_idle_gaps(Gaps gaps, Measures const& measures)
{
    std::set<std::size_t> short_pages;
    for (auto const& spread : measures.spreads.uneven)
        short_pages.insert(spread.shorter);
    for (auto const& start : measures.paragraphs) {
        if (start.number != 0 && short_pages.contains(start.page))
            gaps.erase(start.number);
    }
    return gaps;
}

}
