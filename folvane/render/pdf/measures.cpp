#include "folvane/render/pdf/page_measures.hpp"

#include "folvane/render/page_marks.hpp"

#include <algorithm>
#include <cmath>

namespace folvane::render::pdf {

namespace {

constexpr double one_line = 0.2; // baselines nearer than this are one line

void gather_runs(typst::Frame const& frame, Point offset, std::vector<TextRun>& runs)
{
    for (auto const& item : frame.items) {
        Point const at { offset.x + item.at.x, offset.y + item.at.y };
        if (auto const* group = std::get_if<typst::Group>(&item.kind))
            gather_runs(*group->frame, at, runs);
        else if (auto const* text = std::get_if<typst::TextItem>(&item.kind))
            runs.push_back({ text->text, at.y, at.x, text->size });
    }
}

double height_of_pictures(typst::Frame const& frame)
{
    double height = 0;
    for (auto const& item : frame.items) {
        if (auto const* group = std::get_if<typst::Group>(&item.kind))
            height += height_of_pictures(*group->frame);
        else if (auto const* picture = std::get_if<typst::ImageItem>(&item.kind))
            height += picture->size.height;
    }
    return height;
}

// Each line once, of runs that are sorted by their baselines.
std::vector<double> distinct_baselines(std::span<TextRun const> runs, auto counts)
{
    std::vector<double> baselines;
    for (auto const& run : runs) {
        if (counts(run) && (baselines.empty() || run.baseline - baselines.back() > one_line))
            baselines.push_back(run.baseline);
    }
    return baselines;
}

PageLines within(PageLines const& all, Band band)
{
    PageLines lines;
    std::ranges::copy_if(all.runs, std::back_inserter(lines.runs), [&](TextRun const& run) { return run.baseline >= band.top && run.baseline <= band.bottom; });
    lines.baselines = distinct_baselines(lines.runs, [](TextRun const&) { return true; });
    return lines;
}

std::map<std::size_t, double> highest_marks(Marks marks, std::string_view label) // of each page that has some
{
    std::map<std::size_t, double> tops;
    for (auto const& [mark, page, at] : marks) {
        if (mark->label != label)
            continue;
        auto [top, is_first] = tops.try_emplace(page, at.y);
        top->second = std::min(top->second, at.y);
    }
    return tops;
}

double deepest_baseline(PageLines const& runs, double limit)
{
    double deepest = 0;
    for (auto const& run : runs.runs) {
        if (run.baseline <= limit)
            deepest = std::max(deepest, run.baseline);
    }
    return deepest;
}

}

double body_size(Design const& design) { return theme::length(design, "type.size").points(); }

double line_step(Design const& design) { return body_size(design) * theme::number(design, "type.leading"); }

Band page_margins(Design const& design, double page_height)
{
    constexpr double overhang = 6;
    auto const points = [&](std::string_view key) { return theme::length(design, key).points(); };
    auto const bleed = points("page.bleed");
    return { points("page.margin_top") + bleed - overhang, page_height - points("page.margin_bottom") - bleed + overhang };
}

std::vector<TextRun> frame_text_runs(typst::Frame const& frame, Point offset)
{
    std::vector<TextRun> runs;
    gather_runs(frame, offset, runs);
    return runs;
}

std::vector<PageLines> page_baselines(std::span<typst::Page const> pages, Band band)
{
    std::vector<PageLines> lines;
    lines.reserve(pages.size());
    for (auto const& page : pages) {
        PageLines all { frame_text_runs(*page.frame), {} };
        std::ranges::stable_sort(all.runs, [](TextRun const& left, TextRun const& right) {
            return std::pair(left.baseline, left.x) < std::pair(right.baseline, right.x);
        });
        lines.push_back(within(all, band));
    }
    return lines;
}

std::vector<PageMark> query_marks(Marks marks, std::string_view label)
{
    std::vector<PageMark> found;
    for (auto const& [mark, page, at] : marks) {
        if (mark->label == label)
            found.push_back({ page, mark->value });
    }
    std::ranges::stable_sort(found, {}, &PageMark::page);
    return found;
}

std::map<std::size_t, double> query_foot_marks(Marks marks) { return highest_marks(marks, page_marks::foot); }

static void sort_down_the_pages(std::vector<ParagraphStart>& starts)
{
    std::ranges::stable_sort(starts, [](auto const& left, auto const& right) { return std::pair(left.page, left.y) < std::pair(right.page, right.y); });
}

std::vector<ParagraphStart> paragraph_positions(Marks marks)
{
    std::vector<ParagraphStart> starts;
    std::size_t number = 0;
    for (auto const& [mark, page, at] : marks) {
        if (mark->kind == typst::MarkKind::Paragraph || mark->kind == typst::MarkKind::NextParagraph)
            starts.push_back({ page, at.y, ++number, mark->kind == typst::MarkKind::NextParagraph });
        else if (mark->label == page_marks::ink)
            starts.push_back({ page, at.y });
    }
    sort_down_the_pages(starts);
    return starts;
}

std::vector<OpenerEntry> query_openers(std::span<ir::Section const> sections, Marks all_marks, std::span<PageLines const> lines)
{
    std::set<std::string_view> ids;
    for (auto const& section : sections)
        ids.insert(section.id);

    // The last page up to this one that holds any line; 0 when there is none.
    auto last_with_text = [&](std::size_t page) {
        page = std::min(page, lines.size());
        while (page > 0 && lines[page - 1].baselines.empty())
            --page;
        return page;
    };

    auto const marks = query_marks(all_marks, page_marks::opener);
    std::vector<OpenerEntry> openers;
    for (std::size_t i = 0; i < marks.size(); ++i) {
        auto const& [page, id] = marks[i];
        if (id.empty() || !ids.contains(id))
            continue;
        auto const last_page = last_with_text(i + 1 < marks.size() ? marks[i + 1].page - 1 : lines.size());
        if (last_page != 0 && last_page >= page)
            openers.push_back({ id, page, last_page, lines[last_page - 1].baselines.size() });
    }
    return openers;
}

std::set<std::size_t> front_matter_pages(std::span<ir::Section const> sections, Marks all_marks, std::size_t page_count)
{
    std::map<std::string_view, ir::SectionKind> kind_of;
    for (auto const& section : sections)
        kind_of[section.id] = section.kind;

    auto const marks = query_marks(all_marks, page_marks::starts);
    std::set<std::size_t> pages;
    for (std::size_t i = 0; i < marks.size(); ++i) {
        auto const kind = kind_of.find(marks[i].value);
        if (kind == kind_of.end() || !ir::is_front_matter_kind(kind->second))
            continue;
        auto const end = i + 1 < marks.size() ? marks[i + 1].page : page_count + 1;
        for (auto page = marks[i].page; page < std::max(end, marks[i].page + 1); ++page)
            pages.insert(page);
    }
    return pages;
}

TextDepths text_depths(std::span<PageLines const> runs, std::map<std::size_t, double> const& foot_marks, double band_bottom)
{
    TextDepths depths;
    for (std::size_t i = 0; i < runs.size(); ++i) {
        depths.all.push_back(deepest_baseline(runs[i], band_bottom));
        auto const notes = foot_marks.find(i + 1);
        depths.body.push_back(notes == foot_marks.end() ? depths.all.back() : deepest_baseline(runs[i], notes->second - 1));
    }
    return depths;
}

double notes_depth_difference(std::span<double const> all, std::map<std::size_t, double> const& foot_marks)
{
    std::vector<double> with_notes, without;
    for (std::size_t i = 0; i < all.size(); ++i)
        (foot_marks.contains(i + 1) ? with_notes : without).push_back(all[i]);
    if (with_notes.empty() || without.empty())
        return 0;
    return spreads::usual_depth(with_notes) - spreads::usual_depth(without);
}

BalanceWeights balance_weights(Design const& design)
{
    return {
        .widow = theme::number(design, "type.widow_weight"),
        .orphan = theme::number(design, "type.orphan_weight"),
        .uneven = theme::number(design, "type.uneven_weight"),
    };
}

double score(SpreadCounts const& counts, BalanceWeights const& weights)
{
    return static_cast<double>(counts.widows) * weights.widow + static_cast<double>(counts.orphans) * weights.orphan
        + static_cast<double>(counts.uneven) * weights.uneven;
}

namespace {

// Text in quotations and the like begins anew too, though nobody counts it. Heads, folios and notes lie outside the text.
std::vector<ParagraphStart> with_other_text(Measures const& measures)
{
    auto starts = measures.paragraphs;
    for (auto const& [mark, page, at] : measures.marks) {
        auto const notes = measures.foot_marks.find(page);
        auto const end = notes == measures.foot_marks.end() ? measures.band.bottom : notes->second;
        if (mark->kind == typst::MarkKind::OtherText && at.y >= measures.band.top && at.y < end)
            starts.push_back({ page, at.y });
    }
    sort_down_the_pages(starts);
    return starts;
}

// Counts the stretches, from one paragraph's start to the next, that leave a line alone on a page.
class LonelyLines {
public:
    LonelyLines(std::span<PageLines const> lines, std::map<std::size_t, double> openings, double body_size)
        : openings_(std::move(openings))
    {
        // Headings, folios and notes are set in other sizes. Quotations stand exactly on the limit, and rounding must never count them.
        auto const limit = 0.06 * body_size - 1e-6;
        for (auto const& page : lines)
            body_lines_.push_back(distinct_baselines(page.runs, [&](TextRun const& run) { return std::abs(run.size - body_size) < limit; }));
    }

    void count(std::span<ParagraphStart const> starts, SpreadCounts& counts) const
    {
        for (std::size_t i = 0; i < starts.size(); ++i) {
            auto const& [page, y, number, follows] = starts[i];
            auto const above = lines_above(page, y);
            if (above == lines_on(page))
                continue;
            auto const end = end_of(page, i + 1 < starts.size() ? &starts[i + 1] : nullptr);
            if (!end || end->page <= page)
                continue;
            if (lines_on(page) == above + 1)
                ++counts.orphans;
            if (end->lines == 1)
                ++counts.widows;
        }
    }

private:
    struct End {
        std::size_t page, lines; // the lines of the stretch on its last page
    };

    std::size_t lines_on(std::size_t page) const { return page <= body_lines_.size() ? body_lines_[page - 1].size() : 0; }

    std::size_t lines_above(std::size_t page, double y) const
    {
        if (page > body_lines_.size())
            return 0;
        auto const& lines = body_lines_[page - 1];
        return static_cast<std::size_t>(std::ranges::lower_bound(lines, y) - lines.begin());
    }

    // Where a section begins, what came before it has ended: its number and title alone on a page are no last line.
    std::size_t lines_before_opening(std::size_t page) const
    {
        auto const opening = openings_.find(page);
        return opening == openings_.end() ? lines_on(page) : lines_above(page, opening->second);
    }

    // No stretch runs on into the blank page before an opening.
    std::optional<End> last_text_up_to(std::size_t page) const
    {
        while (page > 0 && lines_before_opening(page) == 0)
            --page;
        return page > 0 ? std::optional(End { page, lines_before_opening(page) }) : std::nullopt;
    }

    std::optional<End> end_of(std::size_t page, ParagraphStart const* next) const
    {
        if (!next)
            return last_text_up_to(body_lines_.size());
        if (next->page == page)
            return std::nullopt;
        auto const opening = openings_.find(next->page);
        auto const above_next = lines_above(next->page, opening == openings_.end() ? next->y : std::min(opening->second, next->y));
        if (above_next > 0 && above_next < lines_on(next->page))
            return End { next->page, above_next };
        return last_text_up_to(next->page - 1);
    }

    std::vector<std::vector<double>> body_lines_; // of each page
    std::map<std::size_t, double> openings_; // where a section begins: its number may be as large as the text, and is no line of it
};

}

namespace {

// Looks for titles by their sizes: those of chapters and of the first level below them are larger than the text.
TitleFaults faults_of_titles(Measures const& measures, std::span<typst::Page const> pages, Design const& design)
{
    auto const size = body_size(design), step = line_step(design);
    auto const is_text = [&](TextRun const& run) { return std::abs(run.size - size) < 0.01 * size; };
    TitleFaults faults;
    std::vector<double> distances; // from the last line of each title to the first of the text
    for (auto const& opener : measures.openers) {
        auto const& [runs, baselines] = measures.lines[opener.opener_page - 1];
        if (height_of_pictures(*pages[opener.opener_page - 1].frame) > 0)
            continue;
        auto const text = std::ranges::find_if(runs, is_text);
        if (text == runs.end())
            faults.bare += opener.last_page > opener.opener_page;
        else if (auto const line = std::ranges::lower_bound(baselines, text->baseline - one_line); line != baselines.begin())
            distances.push_back(text->baseline - *std::prev(line));
    }
    auto const usual = spreads::usual_depth(distances);
    faults.low_texts = static_cast<std::size_t>(std::ranges::count_if(distances, [&](double distance) { return distance > usual + 1.1 * step; }));

    for (auto const& opener : measures.openers) {
        for (auto page = opener.opener_page + 1; page < opener.last_page; ++page) {
            auto const& [runs, baselines] = measures.lines[page - 1];
            auto const foot = measures.depths.body[page - 1];
            faults.at_foot += std::ranges::any_of(runs, [&](TextRun const& run) {
                return run.size > 1.05 * size && run.baseline <= foot && foot - run.baseline < 3.5 * step
                    && std::ranges::count_if(baselines, [&](double line) { return line > run.baseline + one_line && line <= foot; }) < 2;
            });
        }
    }
    return faults;
}

}

Measures measure(typst::Document const& document, std::span<ir::Section const> sections, Design const& design)
{
    Measures measures;
    auto const& pages = document.pages;
    measures.band = page_margins(design, pages.empty() ? 0 : pages.front().frame->size.height);
    auto const runs = page_baselines(pages);
    for (auto const& page : runs)
        measures.lines.push_back(within(page, measures.band));

    measures.marks = typst::find_marks(pages);
    measures.foot_marks = query_foot_marks(measures.marks);
    measures.paragraphs = paragraph_positions(measures.marks);
    measures.openers = query_openers(sections, measures.marks, measures.lines);
    for (auto& opener : measures.openers) // a picture fills a page as well as lines do
        opener.lines += static_cast<std::size_t>(height_of_pictures(*pages[opener.last_page - 1].frame) / line_step(design));
    measures.front_matter = front_matter_pages(sections, measures.marks, pages.size());

    measures.depths = text_depths(runs, measures.foot_marks, measures.band.bottom);
    measures.spreads = spreads::uneven_spreads(measures.depths.all, measures.depths.body, measures.front_matter, line_step(design));
    LonelyLines(measures.lines, highest_marks(measures.marks, page_marks::starts), body_size(design)).count(with_other_text(measures), measures.counts);
    measures.counts.uneven = measures.spreads.uneven.size();
    measures.counts.pages = pages.size();
    measures.titles = faults_of_titles(measures, pages, design);
    return measures;
}

}
