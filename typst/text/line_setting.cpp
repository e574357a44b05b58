#include "typst/text/line_setting.hpp"

#include "typst/text/directions.hpp"
#include "typst/text/line_choice.hpp"

#include <algorithm>
#include <cmath>
#include <hb-ot.h>
#include <ranges>

namespace folvane::typst {

namespace {

constexpr double unlimited = std::numeric_limits<double>::infinity();

struct Edges { // counted from the baseline; the edge of a lone quotation mark's ink may lie above it
    double above = -unlimited, below = -unlimited;
    void include(Edges const& other) { above = std::max(above, other.above), below = std::max(below, other.below); }
};

double metric(Font const& font, hb_ot_metrics_tag_t tag)
{
    hb_position_t position = 0;
    hb_ot_metrics_get_position_with_fallback(font.shaper.get(), tag, &position);
    return position / font.units_per_em;
}

class LineSetter {
public:
    LineSetter(SetParagraph const& from, std::size_t number, BreakPlace const* previous, BreakPlace const& end)
        : from_(from)
        , previous_(previous)
        , end_(end)
        , indent_(line_indent(from.paragraph, number, previous))
        , line_(from, previous, end)
        , parts_(line_.parts())
    {
    }

    TextLine set()
    {
        measure();
        stretch();
        place();
        return finish();
    }

private:
    Paragraph const& paragraph() const { return from_.paragraph; }
    auto const& piece_of(LinePart const& part) const { return paragraph().pieces[from_.text.placed[part.placed].piece]; }

    // The distance that tracking puts behind a part's last character: none at the end of what is tracked.
    double tracking_behind(std::size_t part) const
    {
        auto const tracking = tracking_of(part);
        return part + 1 < parts_.size() && parts_[part + 1].run && tracking_of(part + 1) == tracking ? tracking : 0;
    }
    double tracking_of(std::size_t part) const { return parts_[part].run->tracking(); }

    void measure()
    {
        for (std::size_t i = 0; i < parts_.size(); ++i) {
            auto const& part = parts_[i];
            if (!part.run) {
                measure_piece(part);
                continue;
            }
            auto const tracking = tracking_of(i);
            part.for_each_cluster([&](Cluster const& cluster) {
                last_extent_ = extent_of(*part.run, *part.glyphs, cluster, part.characters(cluster));
                extent_ += last_extent_;
                extent_.width += cluster.last == part.last ? tracking_behind(i) : tracking;
            });
            edges_.include(edges_of(part));
        }
        if (!parts_.empty() && parts_.back().run) {
            extent_.letters -= last_extent_.letters;
            if (parts_.back().run->style->top_edge == TextEdge(Edge::Bounds))
                ink_behind_ = ink_behind(parts_.back());
        }
    }

    // How far the ink reaches beyond the letters' own widths. Where a text counts by its ink, so does the tail of a large Q:
    // else the words beside it would stand on it.
    static double ink_behind(LinePart const& part)
    {
        double x = 0, furthest = 0;
        for (auto i = part.first; i < part.last; ++i) {
            auto const& glyph = (*part.glyphs)[i];
            hb_glyph_extents_t extents;
            if (hb_font_get_glyph_extents(part.run->font->shaper.get(), glyph.id, &extents))
                furthest = std::max(furthest, x + glyph.x_offset + (extents.x_bearing + extents.width) / part.run->font->units_per_em);
            x += glyph.x_advance;
        }
        return std::max(0.0, furthest - x) * part.run->size;
    }

    void measure_piece(LinePart const& part)
    {
        auto const& piece = piece_of(part);
        if (auto const* inset = std::get_if<Inset>(&piece)) {
            extent_.width += inset->frame->size.width;
            edges_.include({ inset->above, inset->below });
        } else if (auto const* gap = std::get_if<Gap>(&piece)) {
            extent_ += { .width = gap->width, .shares = gap->share };
        }
    }

    // An empty line is as high as the text before it, or else behind it.
    Edges edges_without_text() const
    {
        auto const& runs = from_.shaped.runs;
        if (runs.empty())
            return { 0, 0 };
        auto const behind = std::ranges::upper_bound(runs, end_.end, {}, &ShapedRun::begin);
        return edges_of({ .run = &*(behind == runs.begin() ? behind : std::prev(behind)) });
    }

    Edges edges_of(LinePart const& part) const
    {
        auto const& style = *part.run->style;
        return { edge(style.top_edge, part, 1), edge(style.bottom_edge, part, -1) };
    }

    // How far an edge lies from the baseline, upwards or downwards.
    double edge(TextEdge const& edge, LinePart const& part, int direction) const
    {
        auto const size = part.run->style->size;
        if (auto const* length = std::get_if<Length>(&edge))
            return direction * length->at(size);
        auto const& font = *part.run->font;
        switch (std::get<Edge>(edge)) {
        case Edge::Ascender:
            return direction * size * metric(font, HB_OT_METRICS_TAG_HORIZONTAL_ASCENDER);
        case Edge::CapHeight:
            return direction * size * metric(font, HB_OT_METRICS_TAG_CAP_HEIGHT);
        case Edge::XHeight:
            return direction * size * metric(font, HB_OT_METRICS_TAG_X_HEIGHT);
        case Edge::Descender:
            return direction * size * metric(font, HB_OT_METRICS_TAG_HORIZONTAL_DESCENDER);
        case Edge::Baseline:
            return 0;
        case Edge::Bounds:
            return ink_edge(part, direction);
        }
        return 0;
    }

    static double ink_edge(LinePart const& part, int direction)
    {
        auto const& font = *part.run->font;
        auto furthest = -unlimited;
        for (auto i = part.first; i < part.last; ++i) {
            auto const& glyph = (*part.glyphs)[i];
            hb_glyph_extents_t extents;
            if (!hb_font_get_glyph_extents(font.shaper.get(), glyph.id, &extents) || extents.height == 0)
                continue;
            auto const y = direction > 0 ? extents.y_bearing : extents.y_bearing + extents.height;
            furthest = std::max(furthest, direction * (y / font.units_per_em + glyph.y_offset + part.run->raise));
        }
        return std::isinf(furthest) ? 0 : furthest * part.run->size;
    }

    void stretch()
    {
        auto const justify = paragraph().justify && !std::isinf(from_.width);
        if (justify) {
            hangs_at_begin_ = hanging_at_begin();
            hangs_at_end_ = hanging_at_end();
        } else if (!paragraph().begins_at_start() && paragraph().alignment != Side::Center) {
            hangs_at_end_ = note_mark_at_end(); // figures stand under one another, with a mark or without
        }
        room_ = std::isinf(from_.width) ? 0 : from_.width - indent_ - extent_.width + hangs_at_begin_ + hangs_at_end_;
        if (extent_.shares > 0) {
            share_ = std::max(room_, 0.0) / extent_.shares;
            room_ = std::min(room_, 0.0);
        }
        if (!justify || (room_ > 0 && end_.kind == LineEnd::Forced) || extent_.spaces == 0)
            return;
        auto const growing = room_ > 0;
        auto const letters = letter_stretch * extent_.letters;
        auto const part = std::min(1.0, std::abs(room_) / ((growing ? space_stretch * extent_.spaces : extent_.excess) + letters));
        per_letter_ = (growing ? part : -part) * letter_stretch;
        if (auto const excess = room_ - widest_space * extent_.spaces; excess > letters && extent_.letters > 0)
            per_letter_ = std::min(excess / extent_.letters, utmost_letter_stretch);
        if (auto const lack = room_ + extent_.excess; lack < -letters && extent_.letters > 0)
            per_letter_ = std::max(lack / extent_.letters, -utmost_letter_shrink);
        auto const rest = room_ - per_letter_ * extent_.letters;
        if (growing)
            per_space_ = rest / extent_.spaces;
        else if (extent_.excess > 0)
            per_excess_ = std::max(rest / extent_.excess, -1.0);
        room_ -= per_letter_ * extent_.letters + change_of_spaces(extent_);
    }

    double change_of_spaces(Extent const& extent) const { return per_space_ * extent.spaces + per_excess_ * extent.excess; }

    double hanging_at_begin() const
    {
        if (parts_.empty() || !parts_.front().run)
            return 0;
        auto const& part = parts_.front();
        auto const& glyph = (*part.glyphs)[part.first];
        auto const end = part.first + 1 < part.last ? (*part.glyphs)[part.first + 1].begin : part.end;
        return hanging_part(part.text.substr(glyph.begin, end - glyph.begin)) * glyph.x_advance * part.run->size;
    }

    double hanging_at_end() const
    {
        if (parts_.empty() || !parts_.back().run)
            return 0;
        auto const& part = parts_.back();
        auto const& glyph = (*part.glyphs)[part.last - 1];
        return hanging_part(part.text.substr(glyph.begin, part.end - glyph.begin)) * glyph.x_advance * part.run->size;
    }

    double note_mark_at_end() const
    {
        auto const is_mark = [](LinePart const& part) { return part.run && part.run->style->script == Script::Super; };
        if (parts_.size() < 2 || !is_mark(parts_.back()) || is_mark(parts_[parts_.size() - 2]))
            return 0;
        auto width = 0.0;
        auto const& mark = parts_.back();
        for (auto i = mark.first; i < mark.last; ++i)
            width += (*mark.glyphs)[i].x_advance * mark.run->size;
        return width;
    }

    void place()
    {
        auto const right_to_left = paragraph().right_to_left;
        auto side = paragraph().alignment;
        if (side == Side::Start)
            side = right_to_left ? Side::Right : Side::Left;
        else if (side == Side::End)
            side = right_to_left ? Side::Left : Side::Right;
        // What is too wide stands out on the far side.
        if (room_ < 0)
            side = right_to_left ? Side::Right : Side::Left;
        x_ = (right_to_left ? -hangs_at_end_ : indent_ - hangs_at_begin_) + (side == Side::Left ? 0 : side == Side::Center ? room_ / 2
                                                                                                                           : room_);

        std::vector<std::uint8_t> levels;
        auto const turned = std::ranges::any_of(parts_, [](LinePart const& part) { return part.level > 0; });
        if (turned)
            for (auto const& part : parts_)
                levels.push_back(part.level);
        auto const order = order_on_line(levels);
        for (std::size_t i = 0; i < parts_.size(); ++i)
            place(turned ? order[i] : i);
    }

    void place(std::size_t index)
    {
        auto const& part = parts_[index];
        if (!part.run)
            return place_piece(part);
        auto const& run = *part.run;
        auto& item = item_for(index);
        auto const start = x_;
        // The glyphs of an item name the bytes of its own text.
        auto const first_byte = (*part.glyphs)[part.first].begin;
        auto const at = [&, added_at = static_cast<std::uint32_t>(item.text.size())](std::uint32_t byte) { return added_at + byte - first_byte; };
        item.text += part.text.substr(first_byte, part.end - first_byte);
        if (end_.kind == LineEnd::RepeatedHyphen && index + 1 == parts_.size()) // shown twice, it is text only on the next line
            item.text.resize(item.text.size() - (item.text.ends_with('-') ? 1 : 3));
        if (run.right_to_left()) {
            // The text keeps its order, its glyphs stand the other way round.
            std::vector<Cluster> clusters;
            part.for_each_cluster([&](Cluster const& cluster) { clusters.push_back(cluster); });
            for (auto const& cluster : std::views::reverse(clusters))
                place_cluster(index, item, cluster, at(cluster.begin));
        } else {
            part.for_each_cluster([&](Cluster const& cluster) { place_cluster(index, item, cluster, at(cluster.begin)); });
        }
        if (run.style->underline || run.style->strike)
            draw_lines(run, start);
    }

    void place_cluster(std::size_t index, TextItem& item, Cluster const& cluster, std::uint32_t at)
    {
        auto const& part = parts_[index];
        auto const& run = *part.run;
        auto const extent = extent_of(run, *part.glyphs, cluster, part.characters(cluster));
        auto const is_last = cluster.last == part.last;
        auto extra = (is_last ? tracking_behind(index) : tracking_of(index)) + change_of_spaces(extent);
        if (!is_last || index + 1 < parts_.size())
            extra += per_letter_ * extent.letters;
        auto const widened = static_cast<float>(extra / run.size);
        if (run.right_to_left()) { // what stands behind a letter is on its left
            if (item.glyphs.empty())
                items_.back().at.x += extra;
            else
                item.glyphs.back().x_advance += widened;
        }
        for (auto i = cluster.first; i < cluster.last; ++i) {
            auto const& glyph = (*part.glyphs)[i];
            item.glyphs.push_back({
                .id = glyph.id,
                .begin = at,
                .end = std::min(at + (cluster.end - cluster.begin), static_cast<std::uint32_t>(item.text.size())),
                .x_advance = glyph.x_advance,
                .x_offset = glyph.x_offset,
                .y_offset = glyph.y_offset + run.raise,
            });
        }
        // Behind the cluster's last glyph, so that accents stay on their letter.
        if (!run.right_to_left())
            item.glyphs.back().x_advance += widened;
        auto const start = x_;
        x_ += extent.width + extra;
        note_stop(part.offset + cluster.begin, start, x_, run.right_to_left());
    }

    void note_stop(std::uint32_t byte, double left, double right, bool right_to_left)
    {
        if (!line_.anchors().empty())
            stops_.push_back({ byte, right_to_left ? right : left, right_to_left ? left : right });
    }

    // One item goes on as long as face, size and colour do.
    TextItem& item_for(std::size_t index)
    {
        auto const& run = *parts_[index].run;
        auto* const last = items_.empty() ? nullptr : std::get_if<TextItem>(&items_.back().kind);
        if (last && last_part_ + 1 == index && parts_[last_part_].level == run.level && !run.right_to_left() && last->font == run.font && last->size == run.size
            && std::get<Color>(last->fill) == run.style->fill) {
            last_part_ = index;
            return *last;
        }
        last_part_ = index;
        auto& item = std::get<TextItem>(items_.emplace_back(Item { { x_, 0 }, TextItem { {}, run.font, run.size, run.style->fill, {} } }).kind);
        item.text.reserve(end_.end - (previous_ ? previous_->begin : 0) + 1);
        item.glyphs.reserve(parts_[index].last - parts_[index].first + 1);
        return item;
    }

    void place_piece(LinePart const& part)
    {
        auto const start = x_;
        auto const& piece = piece_of(part);
        if (auto const* inset = std::get_if<Inset>(&piece)) {
            items_.push_back({ { x_, -inset->above }, Group { inset->frame } });
            x_ += inset->frame->size.width;
        } else if (auto const* gap = std::get_if<Gap>(&piece)) {
            x_ += gap->width + gap->share * share_;
        }
        note_stop(from_.text.placed[part.placed].at, start, x_, part.level % 2 == 1);
        last_part_ = parts_.size();
    }

    // An anchor takes the place of what follows it, at the end of a line that of the line's end.
    std::vector<AnchorPlace> anchor_places()
    {
        std::vector<AnchorPlace> places;
        std::ranges::sort(stops_, {}, &Stop::byte);
        for (auto const& anchor : line_.anchors()) {
            auto const next = std::ranges::lower_bound(stops_, anchor.at, {}, &Stop::byte);
            places.push_back({ anchor.piece, stops_.empty() ? x_ : next == stops_.end() ? stops_.back().end
                                                                                        : next->begin });
        }
        return places;
    }

    void draw_lines(ShapedRun const& run, double start)
    {
        auto const draw = [&](hb_ot_metrics_tag_t offset, hb_ot_metrics_tag_t thickness) {
            auto const thick = metric(*run.font, thickness) * run.size;
            auto const y = -metric(*run.font, offset) * run.size + thick / 2; // the face names the upper edge
            Stroke const stroke { .paint = run.style->fill, .thickness = thick };
            for (auto& drawn : drawn_lines_)
                if (drawn.to == start && drawn.y == y && drawn.stroke == stroke) {
                    drawn.to = x_; // one line without a seam
                    return;
                }
            drawn_lines_.push_back({ start, x_, y, stroke });
        };
        if (run.style->underline)
            draw(HB_OT_METRICS_TAG_UNDERLINE_OFFSET, HB_OT_METRICS_TAG_UNDERLINE_SIZE);
        if (run.style->strike)
            draw(HB_OT_METRICS_TAG_STRIKEOUT_OFFSET, HB_OT_METRICS_TAG_STRIKEOUT_SIZE);
    }

    TextLine finish()
    {
        if (std::isinf(edges_.above))
            edges_ = edges_without_text();
        for (auto const& drawn : drawn_lines_) {
            ShapeItem line { Line { { drawn.to - drawn.from, 0 } } };
            line.stroke = drawn.stroke;
            items_.push_back({ { drawn.from, drawn.y }, std::move(line) });
        }
        for (auto& item : items_)
            item.at.y += edges_.above;
        auto const width = std::isinf(from_.width) ? x_ + ink_behind_ : from_.width;
        return {
            .frame = std::make_shared<Frame const>(Frame { { width, edges_.above + edges_.below }, std::move(items_) }),
            .above = edges_.above,
            .below = edges_.below,
            .width = indent_ + extent_.width + ink_behind_,
            .anchors = anchor_places(),
            .divided = has_hyphen(end_.kind),
            .begins_anew = previous_ && is_forced(previous_->kind),
        };
    }

    SetParagraph const& from_;
    BreakPlace const* previous_;
    BreakPlace const& end_;
    double indent_;
    LineParts line_;
    std::vector<LinePart> const& parts_;

    Extent extent_, last_extent_;
    Edges edges_;
    double ink_behind_ = 0;
    double room_ = 0, share_ = 0; // what is left, and what each share of it comes to
    double hangs_at_begin_ = 0, hangs_at_end_ = 0;
    double per_space_ = 0, per_excess_ = 0, per_letter_ = 0; // what each gives, in widths of the space, of what it can do without, and in font sizes
    double x_ = 0;
    std::vector<Item> items_;
    struct DrawnLine { // under text or through it
        double from, to, y;
        Stroke stroke;
    };
    std::vector<DrawnLine> drawn_lines_;
    struct Stop { // where the characters from a byte on stand, in their direction
        std::uint32_t byte;
        double begin, end;
    };
    std::vector<Stop> stops_; // kept only for anchors
    std::size_t last_part_ = 0; // the one that the last item came from
};

}

TextLine set_line(SetParagraph const& from, std::size_t number, BreakPlace const* previous, BreakPlace const& end)
{
    return LineSetter(from, number, previous, end).set();
}

}
