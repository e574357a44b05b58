/*
 * Turns the flat list of children into strips one below the other, each with the gap above it and
 * how firmly it holds to what went before, and into the containers around them. Builder walks the
 * children once, with a stack of levels for the open containers; gaps, ties and riders wait in
 * members until push() hands them to a strip. Closing a container settles its free height;
 * finish() settles the widths last. Strips and containers point into the children and their lines,
 * which must outlive the column.
 */
#include "typst/layout/column.hpp"

#include "base/match.hpp"

#include <algorithm>
#include <cmath>
#include <limits>

namespace folvane::typst {

SoftSpace stronger(SoftSpace first, SoftSpace second)
{
    // Kinds compare in the order of the enum: an Own of 0 beats a Paragraph of 12 and so takes the
    // space away.
    if (first.kind != second.kind)
        return first.kind > second.kind ? first : second;
    return first.size > second.size ? first : second;
}

namespace {

// Which line of a poem each of these belongs to: one that is too long turns over. None for prose, where a forced end between
// long stretches says nothing about the lines.
std::vector<std::size_t> lines_of_verse(TextLines const& lines, bool hangs)
{
    std::size_t const most_turns = hangs ? 7 : 2; // prose may have a line that was ended by hand, but its lines don't hang
    std::vector<std::size_t> verse;
    std::size_t turns = 0;
    for (auto const& line : lines) {
        // Four lines of which those at 2 and 3 begin anew give 0, 0, 1, 2: the line at 1 is the
        // first one turned over.
        turns = verse.empty() || line.begins_anew ? 0 : turns + 1;
        if (turns > most_turns)
            return {};
        verse.push_back(verse.empty() ? 0 : verse.back() + line.begins_anew);
    }
    return verse.empty() || verse.back() == 0 ? std::vector<std::size_t>() : verse;
}

// A page tears no line of a poem, and leaves no single one of a stanza alone.
bool holds_to_verse_above(std::vector<std::size_t> const& verse, std::size_t line)
{
    // For 0, 0, 1, 2, 3 this is true of the turned line at 1, the second verse at 2 and the last
    // at 4; a page may end only before index 3.
    return line > 0 && (verse[line] == verse[line - 1] || verse[line] == 1 || verse[line] == verse.back());
}

// One open container while its children come in.
struct Level {
    std::uint32_t container = 0;
    std::uint32_t first = 0; // its first strip
    std::optional<SoftSpace> below = {}; // of the last child that can be seen; none: there was no such child
    bool beside_share = false; // a v(1fr) came after that child
    bool sticky = false; // that child holds to the next
    bool holds_ink = false;
    bool aligned = false, shares = false; // it holds an Align or a Share that no container inside has used up
};

// What natural_height() hands to its Pen: entering and leaving do nothing, and the lead is the one
// an inner container got when it closed.
struct Silent {
    Column const& column;
    void enter(std::uint32_t, double) { }
    void leave(std::uint32_t, double) { }
    double lead(std::uint32_t container) { return column.containers[container].lead; }
    double empty_head(std::size_t) { return 0; }
};

class Builder {
public:
    Builder(Children const& children, double page_height, OtherLines const& other_lines)
        : page_height_(page_height)
        , other_lines_(other_lines)
    {
        column_.strips.reserve(children.size() * 4);
        // The root, container 0, has no OpenChild and no child closes it, so shares and alignments
        // that stand directly in it stay in the column unresolved.
        column_.containers.push_back({});
        levels_.push_back({});
        for (auto const& child : children) {
            child_ = &child;
            std::visit([&](auto const& kind) { add(kind); }, child.kind);
        }
        // Riders that come after the last strip would be lost without one to carry them.
        if (!waiting_riders_.empty())
            push({ .kind = Strip::Kind::End });
    }

    // Settles how wide everything is. In an endless width the column is as wide as its widest strip.
    Column finish(double width)
    {
        if (std::isinf(width))
            width = natural_width();
        column_.containers[0].width = width;
        // A parent has a lower index than what it holds, so its x and width are settled by now. In
        // an outer width of 300, an open width of 200 with share 0.5 and sides of 10 gives x = 50
        // + 10 from the outer edge and a width of 180.
        for (std::size_t i = 1; i < column_.containers.size(); ++i) {
            auto& container = column_.containers[i];
            auto const& outer = column_.containers[container.parent];
            auto const& open = *container.open;
            auto const own = open.width.value_or(outer.width);
            container.x = outer.x + (outer.width - own) * open.share + open.left;
            container.width = std::max(0.0, own - open.left - open.right);
        }
        return std::move(column_);
    }

private:
    Level& level() { return levels_.back(); }

    void add(TextChild const& text)
    {
        // Leaves before next_to(), so that text without lines has no part in the spacing between
        // its neighbours.
        if (!text.lines || text.lines->empty())
            return;
        next_to(text.above, text.below, text.sticky);
        if (text.paragraph->notch.goes_on)
            tie_ = std::max(tie_, Tie::Block);
        auto const other = other_lines_.find(child_);
        auto const& lines = other == other_lines_.end() ? *text.lines : *other->second;
        auto const count = static_cast<std::uint32_t>(lines.size());
        // Has to come before the first push(), which clears right_below_title_. The count goes
        // from 2 to 3: this line and the next two strips with ink hold to the title.
        if (right_below_title_ && count == 1) // such as “For six persons” above what they need
            ++lines_of_title_;
        auto const verse = lines_of_verse(lines, text.paragraph->hanging_indent > 0);
        // Read before the loop, because the first push() sets tie_ back to Loose.
        auto const below_heading = tie_ == Tie::Sticky;
        for (std::uint32_t i = 0; i < count; ++i) {
            auto const& line = lines[i];
            if (i > 0)
                gap_ = text.leading;
            if (holds_to_line_above(text, i, count) || (!verse.empty() && holds_to_verse_above(verse, i)) || (i == 1 && below_heading))
                tie_ = std::max(tie_, Tie::Paragraph);
            push({ .kind = Strip::Kind::Line, .line = i, .height = line.above + line.below, .text_line = &line });
        }
    }

    void add(FrameChild const& frame)
    {
        next_to(frame.above, frame.below, frame.sticky);
        push({ .kind = Strip::Kind::Frame, .height = frame.frame->size.height });
    }

    void add(SpaceChild const& space) { push({ .kind = Strip::Kind::Space, .height = space.height }); }

    void add(ShareChild const& share)
    {
        // The height of a Share strip is its share, not a length, until share_out() makes it a
        // Space; align() does the same for an Align.
        push({ .kind = Strip::Kind::Share, .height = share.share });
        level().beside_share = level().shares = true;
    }

    void add(AlignChild const& align)
    {
        if (align.vertical_share == 0 && !level().aligned)
            return;
        push({ .kind = Strip::Kind::Align, .height = align.vertical_share });
        level().aligned = true;
    }

    void add(RiderChild const& rider) { waiting_riders_.push_back({ &rider.rider, level().container }); }

    void add(PlacedChild const&) { push({ .kind = Strip::Kind::Placed }); }

    void add(OpenChild const& open)
    {
        // The gap and the tie settled here wait for the first strip inside. Whether the container
        // holds to what follows also depends on its last child, so the closing sets that.
        next_to(open.above, open.below, false);
        if (is_title(open))
            lines_of_title_ = 0;
        auto const parent = level().container;
        auto const& outer = column_.containers[parent];
        auto const id = static_cast<std::uint32_t>(column_.containers.size());
        // outer refers into the vector that grows here: it is read before push_back() can move the
        // entries, and mustn't be used after that.
        column_.containers.push_back({
            .open = &open,
            .parent = parent,
            .depth = outer.depth + 1,
            .first = next_strip(),
            .top = open.top,
            .bottom = open.bottom,
            .bottoms = outer.bottoms + open.bottom,
        });
        levels_.push_back({ .container = id, .first = next_strip() });
    }

    void add(CloseChild const&)
    {
        auto const closed = level();
        auto& container = column_.containers[closed.container];
        auto const& open = *container.open;
        auto sticky = open.sticky || closed.sticky;
        // Without a height of its own a container has no room to align in, so its Align strips
        // shrink to nothing, while Share strips stay for an outer container to fill. An empty one
        // gets a Rest, so that it has a strip at all.
        if (open.height)
            fill_up(closed, container, *open.height - open.top - open.bottom);
        else if (open.whole_lines)
            fill_up(closed, container, height_on_grid(open, natural_height(closed)));
        else if (next_strip() == closed.first)
            push({ .kind = Strip::Kind::Rest });
        else if (closed.aligned)
            align(closed.first, 0);
        // A block taller than a page can't be kept whole, so its strips stay untied.
        if (!open.breakable && natural_height(closed) <= page_height_)
            tie_together(closed.first);
        levels_.pop_back();
        level().sticky = sticky;
        if (is_title(open))
            right_below_title_ = true, lines_of_title_ = 2;
        level().shares |= closed.shares && !open.height;
    }

    // What is free in a container of fixed height: shares and alignment have the first say. Else a heading stands at the
    // foot, beside the text it belongs to, the opening of a chapter at the head, and all else in the middle.
    void fill_up(Level const& closed, Container& container, double height)
    {
        // With 100 to fill and 70 of content, free is 30: a heading gets a lead of 30, an opening
        // none, other ink 15 above and 15 below. With 120 of content, free is -20, and a Rest of
        // -20 takes the excess back, so that the stated height holds.
        auto const free = height - natural_height(closed);
        auto lead = 0.0;
        auto rest = free;
        if (closed.shares) {
            share_out(closed.first, free);
            rest = std::min(free, 0.0);
        } else if (closed.aligned) {
            rest = free - align(closed.first, std::max(free, 0.0));
        } else if (closed.holds_ink && free > 0 && height <= page_height_) {
            if (closed.sticky)
                lead = free;
            else if (!is_opening(*container.open))
                lead = free / 2;
            rest = free - lead;
        }
        container.lead = lead;
        if (auto const line = container.open->line; closed.sticky && lead > line / 2)
            container.less_at_head = line;
        container.free = free;
        container.last = next_strip();
        push({ .kind = Strip::Kind::Rest, .height = rest });
    }

    double natural_height(Level const& closed) const
    {
        // Replays the strips from the container's first to the newest, so it is right only while
        // nothing that follows the container has been pushed.
        Silent silent { column_ };
        Pen pen(column_, silent);
        pen.start_inside(closed.container);
        for (auto i = closed.first; i < column_.strips.size(); ++i) {
            auto const& strip = column_.strips[i];
            pen.reach(i);
            pen.pass(strip, strip.height);
        }
        pen.leave_to(closed.container);
        return pen.y;
    }

    void tie_together(std::size_t first)
    {
        // The first strip with ink keeps its tie, so a page may still end above the block.
        auto is_first = true;
        for (auto i = first; i < column_.strips.size(); ++i)
            if (auto& strip = column_.strips[i]; strip.ink() && !std::exchange(is_first, false))
                strip.tie = std::max(strip.tie, Tie::Block);
    }

    void share_out(std::size_t first, double free)
    {
        // The sum needs a pass of its own, since the second one overwrites the shares. Shares of 1
        // and 2 in 90 become spaces of 30 and 60, and as Space they aren't shared out again by an
        // outer container.
        auto total = 0.0;
        for (auto i = first; i < column_.strips.size(); ++i)
            if (column_.strips[i].kind == Strip::Kind::Share)
                total += column_.strips[i].height;
        for (auto i = first; i < column_.strips.size(); ++i) {
            auto& strip = column_.strips[i];
            if (strip.kind != Strip::Kind::Share)
                continue;
            strip.kind = Strip::Kind::Space;
            strip.height = total > 0 ? std::max(free, 0.0) * strip.height / total : 0;
        }
    }

    // Gives how much of the free height stands above the last child.
    double align(std::size_t first, double free)
    {
        auto used = 0.0;
        for (auto i = first; i < column_.strips.size(); ++i) {
            auto& strip = column_.strips[i];
            if (strip.kind != Strip::Kind::Align)
                continue;
            strip.kind = Strip::Kind::Space;
            // A share counts from the top of the free height, less what earlier ones took: in 100,
            // 0.5 and then 1 give 50 and 50, but 1 and then 0.5 give 100 and 0.
            strip.height = std::max(0.0, strip.height * free - used);
            used += strip.height;
        }
        return used;
    }

    // Settles the space between the child that now comes and the one before it in the same container.
    void next_to(SoftSpace above, SoftSpace below, bool sticky)
    {
        auto& here = level();
        if (here.below) {
            // The first child of a container gets no gap. Next to a v(1fr) the soft spaces vanish,
            // so that the share alone fills the room.
            gap_ += here.beside_share ? 0 : stronger(*here.below, above).size;
            if (here.sticky)
                tie_ = std::max(tie_, Tie::Sticky);
        }
        here.below = below;
        here.beside_share = false;
        here.sticky = sticky;
    }

    static double ink_width(Strip const& strip)
    {
        return strip.text_line ? strip.text_line->width : ink_frame(strip)->size.width;
    }

    double natural_width() const
    {
        std::vector<double> widths(column_.containers.size());
        for (auto const& strip : column_.strips)
            if (strip.ink())
                widths[strip.container] = std::max(widths[strip.container], ink_width(strip));
        // Counting down, a container's width is complete before it goes to its parent. The loop
        // ends before the root, which has no OpenChild.
        for (auto i = widths.size(); i-- > 1;) {
            auto const& open = *column_.containers[i].open;
            auto& outer = widths[column_.containers[i].parent];
            outer = std::max(outer, open.width.value_or(widths[i] + open.left + open.right));
        }
        return widths[0];
    }

    std::uint32_t next_strip() const { return static_cast<std::uint32_t>(column_.strips.size()); }

    void push(Strip strip)
    {
        strip.container = level().container;
        strip.child = child_;
        // The very next strip takes the gap, but a tie waits for the next strip with ink, past any
        // spaces between.
        strip.gap = std::exchange(gap_, 0);
        if (strip.ink()) {
            right_below_title_ = false;
            if (lines_of_title_ > 0) {
                --lines_of_title_;
                tie_ = std::max(tie_, Tie::Paragraph);
            }
            strip.tie = std::exchange(tie_, Tie::Loose);
            for (auto& level : levels_)
                level.holds_ink = true;
        }
        // An empty block may end up at the foot of one page, and what follows it on the next. A mark goes with the latter.
        if (strip.kind != Strip::Kind::Rest && strip.kind != Strip::Kind::Align) {
            strip.first_rider = static_cast<std::uint32_t>(column_.riders.size());
            strip.riders = static_cast<std::uint32_t>(waiting_riders_.size());
            column_.riders.insert(column_.riders.end(), waiting_riders_.begin(), waiting_riders_.end());
            waiting_riders_.clear();
        }
        if (strip.ink() || strip.kind == Strip::Kind::Placed)
            for_each_rider(strip, [&](Rider const& rider, Point) { strip.calls_notes |= std::holds_alternative<NoteCall>(rider); });
        column_.strips.push_back(strip);
    }

    double page_height_;
    OtherLines const& other_lines_;
    Column column_ = {};
    std::vector<Level> levels_ = {};
    std::vector<WaitingRider> waiting_riders_ = {};
    Child const* child_ = nullptr;
    int lines_of_title_ = 0; // so many that are still to come stay with it
    bool right_below_title_ = false;
    double gap_ = 0;
    Tie tie_ = Tie::Loose;
};

}

bool is_title(OpenChild const& open) { return open.sticky && !open.breakable; }
bool is_opening(OpenChild const& open) { return open.height && open.above.kind == SoftSpace::Kind::Own && open.above.size == 0; }

std::shared_ptr<Frame const> const& ink_frame(Strip const& strip)
{
    return strip.text_line ? strip.text_line->frame : std::get<FrameChild>(strip.child->kind).frame;
}

double height_on_grid(OpenChild const& open, double height)
{
    constexpr double empty_foot = 0.25; // the room below its last words needs no line of its own
    return *open.whole_lines + std::max(0.0, std::ceil((height - *open.whole_lines) / open.line - empty_foot)) * open.line;
}

std::size_t with_space_above(Column const& column, std::size_t page_begin, std::size_t end)
{
    // end is the strip that would begin the next page. When only spaces lie between it and the
    // head of a filled container around it, the break moves above them: if that container's first
    // strip is 10, a Space, and end is 11, the result is 10. The walk stops short of the page's
    // first strip, so the break never moves back to page_begin.
    auto head = end;
    while (head > page_begin + 1 && column.strips[head - 1].kind == Strip::Kind::Space)
        --head;
    for (auto id = column.strips[end].container; id != 0; id = column.containers[id].parent)
        if (auto const& container = column.containers[id]; container.last > 0 && container.first >= head && container.first < end)
            end = container.first;
    return end;
}

bool holds_to_line_above(TextChild const& text, std::size_t line, std::size_t lines)
{
    auto const beside_letter = line < text.paragraph->notch.lines;
    // With both flags and no letter beside it, a paragraph of three lines stays whole, and one of
    // four can be torn only in the middle.
    return line > 0 && (beside_letter || (line == 1 && text.keep_first_two) || (line + 1 == lines && text.keep_last_two));
}

Column make_column(Children const& children, double width, double page_height, OtherLines const& other_lines)
{
    return Builder(children, page_height, other_lines).finish(width);
}

}
