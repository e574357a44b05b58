#include "typst/text/line_parts.hpp"

#include <algorithm>

namespace folvane::typst {

LineParts::LineParts(SetParagraph const& from, BreakPlace const* previous, BreakPlace const& end)
    : from_(from)
    , end_(end)
    , begin_(previous ? previous->begin : 0)
    , next_placed_(std::ranges::lower_bound(from.text.placed, begin_, {}, &PlacedPiece::at))
{
    auto const& runs = from_.shaped.runs;
    if (previous && previous->kind == LineEnd::RepeatedHyphen)
        add_anew(*std::ranges::lower_bound(runs, begin_, {}, &ShapedRun::end), begin_ - (from_.text.text[begin_ - 1] == '-' ? 1 : 3), begin_);
    for (auto run = std::ranges::upper_bound(runs, begin_, {}, &ShapedRun::end); run != runs.end() && run->begin < end_.end; ++run) {
        add_placed_before(run->begin);
        add_run(*run);
    }
    // Anchors among the spaces at the line's end belong to it; the last line takes all that are left.
    add_placed_before(end_.begin == from_.text.text.size() ? UINT32_MAX : end_.begin);
    for (std::size_t i = 0; i < parts_.size(); ++i)
        if (!parts_[i].run)
            parts_[i].level = level_beside(i);
}

void LineParts::add_placed_before(std::uint32_t byte)
{
    auto const& placed = from_.text.placed;
    for (; next_placed_ != placed.end() && next_placed_->at < byte; ++next_placed_) {
        auto const& piece = from_.paragraph.pieces[next_placed_->piece];
        if (std::holds_alternative<Anchor>(piece))
            anchors_.push_back(*next_placed_);
        else if (!std::holds_alternative<Break>(piece) && next_placed_->at < end_.end)
            parts_.push_back({ .placed = static_cast<std::size_t>(next_placed_ - placed.begin()) });
    }
}

void LineParts::add_run(ShapedRun const& run)
{
    auto const& glyphs = from_.shaped.glyphs;
    auto const begin = std::max(begin_, run.begin), end = std::min(end_.end, run.end);
    auto const glyph_at = [&](std::uint32_t byte) {
        auto const [first, last] = std::pair(glyphs.begin() + static_cast<std::ptrdiff_t>(run.first_glyph), glyphs.begin() + static_cast<std::ptrdiff_t>(run.last_glyph));
        return static_cast<std::size_t>(std::ranges::lower_bound(first, last, byte, {}, &ShapedGlyph::begin) - glyphs.begin());
    };
    auto first = glyph_at(begin), last = glyph_at(end);
    auto const is_calm = [&](std::size_t glyph) { return !glyphs[glyph].cut_changes_it && (glyph == run.first_glyph || glyphs[glyph].begin != glyphs[glyph - 1].begin); };
    auto const changes = [&](std::size_t glyph, std::uint32_t byte) {
        return byte != run.begin && byte != run.end && (glyph == run.last_glyph || glyphs[glyph].begin != byte || !is_calm(glyph));
    };
    auto const begin_changes = changes(first, begin);
    auto const end_changes = changes(last, end) || (end_.kind == LineEnd::Hyphen && end == end_.end);
    if (!begin_changes && !end_changes)
        return add_glyphs(run, first, last, end);

    // Only as far as to the next place where a cut changes nothing.
    if (begin_changes)
        while (first < last && !is_calm(first))
            ++first;
    if (end_changes && last > first)
        while (--last > first && !is_calm(last)) { }
    if (first >= last || run.right_to_left())
        return add_anew(run, begin, end);
    if (begin_changes)
        add_anew(run, begin, glyphs[first].begin);
    add_glyphs(run, first, last, end_changes ? glyphs[last].begin : end);
    if (end_changes)
        add_anew(run, glyphs[last].begin, end);
}

void LineParts::add_glyphs(ShapedRun const& run, std::size_t first, std::size_t last, std::uint32_t end)
{
    if (first < last)
        parts_.push_back({ .run = &run, .text = from_.text.text, .glyphs = &from_.shaped.glyphs, .first = first, .last = last, .end = end, .level = run.level });
}

void LineParts::add_anew(ShapedRun const& run, std::uint32_t begin, std::uint32_t end)
{
    auto& anew = anew_.emplace_back();
    anew.text = from_.text.text.substr(begin, end - begin);
    if (end_.kind == LineEnd::Hyphen && end == end_.end)
        anew.text += '-';
    anew.glyphs = shape_part(run, anew.text);
    if (!anew.glyphs.empty())
        parts_.push_back({ .run = &run, .text = anew.text, .glyphs = &anew.glyphs, .last = anew.glyphs.size(), .end = static_cast<std::uint32_t>(anew.text.size()), .offset = begin, .level = run.level });
}

bool LineParts::takes_what_is_left(LinePart const& part) const
{
    auto const* gap = part.run ? nullptr : std::get_if<Gap>(&from_.paragraph.pieces[from_.text.placed[part.placed].piece]);
    return gap && gap->share > 0;
}

// What stands between the letters goes with its neighbours where they agree. A gap that takes what the line has left parts
// it: a page's number stands behind its title, whichever way the title runs.
std::uint8_t LineParts::level_beside(std::size_t part) const
{
    std::uint8_t const outer = from_.paragraph.right_to_left ? 1 : 0;
    auto const before = part > 0 ? parts_[part - 1].level : outer;
    auto const next = std::find_if(parts_.begin() + static_cast<std::ptrdiff_t>(part), parts_.end(), [&](LinePart const& other) { return other.run || takes_what_is_left(other); });
    return std::min(before, next != parts_.end() && next->run ? next->level : outer);
}

}
