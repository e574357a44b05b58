/*
 * Sets one stretch of a column's strips into a frame, from its top down, and measures how high
 * strips stack. Setter::set takes the strips in order: the pen reaches a strip, telling of
 * containers through enter and leave, then the riders waiting there are placed, then the strip is
 * set and the pen moves on. Borders and some placed things get their items early, but their final
 * places only when their container is left. Links still open at the end stay in Progress.
 * stacked_height moves a pen in the same way without drawing.
 */
#include "typst/layout/setter.hpp"

#include "base/match.hpp"
#include "typst/layout/frames.hpp"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

namespace folvane::typst {

namespace {

class Setter {
public:
    Setter(Column const& column, Stretch const& stretch, Progress& progress, Frame& frame)
        : column_(column)
        , stretch_(stretch)
        , progress_(progress)
        , frame_(frame)
        , pen_(column, *this)
    {
        pen_.y = stretch.top;
        // Container 0 gets its top here, and set() settles its placed things itself at the end.
        tops_.resize(1, stretch.top);
    }

    SetStretch set()
    {
        auto const shares = count_shares();
        auto used = 0.0;
        for (auto i = stretch_.begin; i < stretch_.end; ++i) {
            auto const& strip = column_.strips[i];
            reach(i);
            place_riders(strip);
            switch (strip.kind) {
            case Strip::Kind::Line:
                set_line(strip);
                break;
            case Strip::Kind::Frame:
                set_frame(i);
                break;
            case Strip::Kind::Space:
                pen_.y += strip.height;
                break;
            case Strip::Kind::Rest:
                set_rest(i);
                break;
            case Strip::Kind::Share:
                // With 60 free and shares of 1 and 2, the first gets 20 and the second 40.
                pen_.y += stretch_.free * strip.height / shares;
                break;
            case Strip::Kind::Align:
                // Shares use up the free space, so alignment counts only where there are none. The
                // height of such a strip is the part of all free space that should lie above, so
                // what earlier ones used is taken off: with 100 free, 0.5 and then 1 add 50 each.
                // A smaller part after a larger one adds nothing.
                if (shares == 0) {
                    auto const more = std::max(0.0, stretch_.free * strip.height - used);
                    used += more;
                    pen_.y += more;
                }
                break;
            case Strip::Kind::Placed:
                set_placed(strip);
                break;
            case Strip::Kind::End:
                break;
            }
        }
        // Comes before the height is taken, so that the ends of containers still open count. In an
        // endless height, things placed in container 0 are settled against the place where the pen
        // then stands.
        pen_.leave_to(0);
        settle_placed(0, std::isfinite(stretch_.height) ? stretch_.top + stretch_.height : pen_.y);
        result_.height = pen_.y - stretch_.top;
        return std::move(result_);
    }

    // What the pen tells about containers.
    void enter(std::uint32_t id, double y)
    {
        if (tops_.size() <= id)
            tops_.resize(id + 1);
        // Set even without a border, since things placed in the container are measured from its
        // top.
        tops_[id] = y;
        auto const* border = column_.containers[id].open->border.get();
        if (!border)
            return;
        result_.inked = true;
        // The items of the border go in ahead of the contents, so that a fill lies beneath them.
        // How far the container reaches is not known yet, so the shapes stay empty until leave,
        // and only the index of the first is kept.
        borders_.push_back({ id, frame_.items.size() });
        if (border->fill)
            frame_.items.push_back({ {}, ShapeItem { .shape = Rect {}, .fill = border->fill } });
        for (auto const* stroke : { &border->left, &border->top, &border->right, &border->bottom })
            if (*stroke)
                frame_.items.push_back({ {}, ShapeItem { .shape = Line {}, .stroke = *stroke } });
    }
    void leave(std::uint32_t id, double y)
    {
        // Containers nest, so only the border entered last can belong to the one being left. If it
        // has another number, this container has no border.
        if (!borders_.empty() && borders_.back().container == id) {
            draw_border(id, borders_.back().item, y);
            borders_.pop_back();
        }
        settle_placed(id, y);
    }
    double lead(std::uint32_t container) const { return lead_of(column_, container, progress_); }
    double empty_head(std::size_t strip) const { return empty_head_of(column_, strip, progress_); }

private:
    Container const& container_of(Strip const& strip) const { return column_.containers[strip.container]; }

    double count_shares() const
    {
        auto total = 0.0;
        for (auto i = stretch_.begin; i < stretch_.end; ++i)
            if (column_.strips[i].kind == Strip::Kind::Share)
                total += column_.strips[i].height;
        return total;
    }

    // The space between two paragraphs lies right under the first, before any v(…) that stands between them. Below a box it
    // lies outside, whatever the box ends with.
    void reach(std::size_t index)
    {
        auto const& strip = column_.strips[index];
        auto const seen = strip.ink() || strip.kind == Strip::Kind::Rest || strip.gap != 0;
        // A gap that was taken early must not be added again. Take a line, a space of 20 and a
        // line with a gap of 6: at the space the pen moves by 6, and then by 20 in set(). At the
        // second line the pen is told that the gap is taken, and the flag is cleared for the next
        // one.
        pen_.reach(index, !gap_taken_);
        if (seen) {
            gap_taken_ = false;
        } else if (auto const gap = gap_ahead(index); gap && pen_.below_ink && !gap_taken_) {
            pen_.y += *gap;
            gap_taken_ = true;
        }
        // Comes last, so that the test above asks about the strips before this one.
        pen_.below_ink |= strip.ink() || strip.kind == Strip::Kind::Rest;
    }

    std::optional<double> gap_ahead(std::size_t index) const
    {
        // Looks from this strip on for the first one that is seen. Its gap counts only if it
        // stands in the same container or in one nested there; if it lies outside, or the stretch
        // ends first, there is none.
        auto const here = column_.strips[index].container;
        for (; index < stretch_.end; ++index) {
            auto const& strip = column_.strips[index];
            if (strip.ink() || strip.kind == Strip::Kind::Rest || strip.gap != 0)
                return stands_inside(strip, here) ? std::optional(strip.gap) : std::nullopt;
        }
        return std::nullopt;
    }

    bool stands_inside(Strip const& strip, std::uint32_t container) const
    {
        auto id = strip.container;
        // Climbs from the strip until it is no deeper than the container. A strip at depth 3 and a
        // container at depth 1 take two steps to the parent, and then the numbers must agree. A
        // strip that is less deep fails at once.
        while (column_.containers[id].depth > column_.containers[container].depth)
            id = column_.containers[id].parent;
        return id == container;
    }

    void place_riders(Strip const& strip)
    {
        for (auto i = strip.first_rider; i < strip.first_rider + strip.riders; ++i) {
            auto const& waiting = column_.riders[i];
            // A rider stands at the left of its own container, which may be another than the
            // strip's, and at the height where the strip begins.
            place_rider(*waiting.rider, { column_.containers[waiting.container].x, pen_.y });
        }
    }

    void place_rider(Rider const& rider, Point at)
    {
        // Note calls and page numbers are not drawn but handed on in the result with their places.
        // The end of a link that isn't open is passed over. Open links are kept as pointers to the
        // riders themselves, so these must stay in place as long as Progress refers to them.
        auto place = Match {
            [&](std::shared_ptr<Mark const> const& mark) { frame_.items.push_back({ at, MarkItem { mark } }); },
            [&](LinkStart const& link) { progress_.open_links.push_back(&link); },
            [&](LinkEnd const&) {
                if (!progress_.open_links.empty())
                    progress_.open_links.pop_back();
            },
            [&](NoteCall const&) { result_.riders.push_back({ rider, at }); },
            [&](PageNumber const&) { result_.riders.push_back({ rider, at }); },
            [&](FrameBeside const& beside) {
                frame_.items.push_back({ { at.x + beside.x, at.y }, Group { beside.frame } });
                result_.inked = true;
            },
        };
        std::visit(place, rider);
    }

    void set_line(Strip const& strip)
    {
        auto const& text = std::get<TextChild>(strip.child->kind);
        auto const& line = *strip.text_line;
        auto const& container = container_of(strip);
        auto const at = Point { container.x + (container.width - line.frame->size.width) * share_of(*text.paragraph), pen_.y };
        // A line without items draws nothing and doesn't count as ink, but takes its height all
        // the same.
        if (!line.frame->items.empty()) {
            frame_.items.push_back({ at, Group { line.frame } });
            result_.inked = true;
        }
        if (!text.riders.empty())
            set_line_riders(strip, *text.paragraph, line, at);
        pen_.y += strip.height;
    }

    // In an endless width a line is as wide as its text, and its paragraph's side is settled here.
    static double share_of(Paragraph const& paragraph)
    {
        switch (paragraph.alignment) {
        case Side::Start:
            return paragraph.right_to_left ? 1 : 0;
        case Side::End:
            return paragraph.right_to_left ? 0 : 1;
        case Side::Left:
            return 0;
        case Side::Center:
            return 0.5;
        case Side::Right:
            return 1;
        }
        return 0;
    }

    void set_line_riders(Strip const& strip, Paragraph const& paragraph, TextLine const& line, Point at)
    {
        auto& open = progress_.open_links;
        auto const height = line.above + line.below;
        auto const [left, right] = ink_extent(*line.frame);
        auto const line_start = paragraph.right_to_left ? right : left;
        auto const line_end = paragraph.right_to_left ? left : right;
        // Runs parallel to `open`, so both are pushed and popped together. A link that is open
        // from before begins at the start of this line.
        auto starts = std::vector<double>(open.size(), line_start);
        auto link_up_to = [&](double x) {
            // In right-to-left text a link ends left of its start, so the two are put in order.
            // One without width gets no item.
            auto const from = std::min(starts.back(), x), to = std::max(starts.back(), x);
            if (to > from)
                frame_.items.push_back({ { at.x + from, at.y }, LinkItem { open.back()->target, { to - from, height } } });
        };
        for_each_rider(strip, [&](Rider const& rider, Point place) {
            if (auto const* start = std::get_if<LinkStart>(&rider)) {
                open.push_back(start);
                starts.push_back(place.x);
            } else if (std::holds_alternative<LinkEnd>(rider)) {
                if (open.empty())
                    return;
                // An outer link keeps its own start while an inner one ends, so its area later
                // spans the inner one too.
                link_up_to(place.x);
                open.pop_back();
                starts.pop_back();
            } else {
                place_rider(rider, { at.x + place.x, at.y });
            }
        });
        // A link that goes on beyond the line is covered up to the line's end and stays open. If
        // it starts at 30 and the line ends at 200, it gets a width of 170 here, and begins at the
        // line's start in the next line of the paragraph.
        if (!open.empty())
            link_up_to(line_end);
    }

    void set_frame(std::size_t index)
    {
        auto const& strip = column_.strips[index];
        auto const& child = std::get<FrameChild>(strip.child->kind);
        auto const& container = container_of(strip);
        auto const at = Point { container.x + (container.width - child.frame->size.width) * child.share, pen_.y };
        // The head stands above the frame, and only where this strip begins the page. For the same
        // strip empty_head_of gives the head's height as a negative number.
        if (child.page_head && index == progress_.page_begin)
            frame_.items.push_back({ { at.x, at.y - child.page_head->size.height }, Group { child.page_head } });
        put(child.frame, at, child.riders);
        pen_.y += strip.height;
    }

    void put(std::shared_ptr<Frame const> const& frame, Point at, std::vector<PlacedRider> const& riders)
    {
        // The frame must be the first item added here: set_placed notes its index before the call.
        frame_.items.push_back({ at, Group { frame } });
        result_.inked |= !blank(*frame);
        for (auto const& rider : riders)
            place_rider(rider.rider, { at.x + rider.at.x, at.y + rider.at.y });
    }

    void set_rest(std::size_t index)
    {
        auto const height = rest_height(column_, index, progress_, pen_.y - stretch_.top);
        // The rest never reaches below the stretch: of a height of 300 with 200 left, 200 is used.
        // With no room left the pen stays where it is.
        auto const room = std::max(0.0, stretch_.top + stretch_.height - pen_.y);
        pen_.y += std::min(height, room);
    }

    void set_placed(Strip const& strip)
    {
        auto const& child = std::get<PlacedChild>(strip.child->kind);
        auto const& container = container_of(strip);
        auto const x = container.x + (container.width - child.frame->size.width) * child.share + child.move.x;
        // The index is that of the frame which put adds next. Its height on the page is only for
        // now, and settle_placed replaces it. The pen doesn't move, so a placed thing takes no
        // room from the strips after it.
        if (child.vertical_share)
            placed_.push_back({ strip.container, frame_.items.size(), &child });
        put(child.frame, { x, pen_.y + child.move.y }, child.riders);
    }

    // Placed things that stand at an edge of their container wait until its size on this page is known.
    void settle_placed(std::uint32_t container, double bottom)
    {
        std::erase_if(placed_, [&](Waiting const& waiting) {
            if (waiting.container != container)
                return false;
            auto const top = tops_[container];
            // In a container from 100 to 500, a frame 40 high has 360 free: a share of 0 puts it
            // at 100, 0.5 at 280 and 1 at 460, before its own move is added. Each one settled
            // leaves the list.
            auto const free = bottom - top - waiting.child->frame->size.height;
            frame_.items[waiting.item].at.y = top + free * *waiting.child->vertical_share + waiting.child->move.y;
            return true;
        });
    }

    void draw_border(std::uint32_t id, std::size_t item, double bottom)
    {
        auto const& container = column_.containers[id];
        auto const& open = *container.open;
        auto const left = container.x - open.left, top = tops_[id];
        auto const right = container.x + container.width + open.right;
        auto const size = Size { right - left, bottom - top };
        // Fills in the items that enter has added, so the order must be the same: fill, left, top,
        // right, bottom. Only parts that exist have an item, and `item` moves on only past those.
        if (open.border->fill) {
            frame_.items[item].at = { left, top };
            std::get<ShapeItem>(frame_.items[item++].kind).shape = Rect { size };
        }
        auto draw = [&](std::optional<Stroke> const& stroke, Point from, Point along) {
            if (!stroke)
                return;
            frame_.items[item].at = from;
            std::get<ShapeItem>(frame_.items[item++].kind).shape = Line { along };
        };
        draw(open.border->left, { left, top }, { 0, size.height });
        draw(open.border->top, { left, top }, { size.width, 0 });
        draw(open.border->right, { right, top }, { 0, size.height });
        draw(open.border->bottom, { left, bottom }, { size.width, 0 });
    }

    struct BorderPlace {
        std::uint32_t container;
        std::size_t item;
    };
    struct Waiting {
        std::uint32_t container;
        // An index and not a pointer, since the items can move in memory as more are added.
        std::size_t item;
        PlacedChild const* child;
    };

    Column const& column_;
    Stretch const& stretch_;
    Progress& progress_;
    Frame& frame_;
    Pen<Setter> pen_;
    SetStretch result_ = {};
    std::vector<double> tops_ = {}; // of the containers that are open, by their number
    std::vector<BorderPlace> borders_ = {};
    std::vector<Waiting> placed_ = {};
    // The gap of the next strip that is seen has already been added above the spaces before it.
    bool gap_taken_ = false;
};

}

// Adds to what the frame already holds, and leaves in `progress` the links that are open
// afterwards.
SetStretch set_strips(Column const& column, Stretch const& stretch, Progress& progress, Frame& frame)
{
    return Setter(column, stretch, progress, frame).set();
}

double stacked_height(Column const& column, std::size_t begin, std::size_t end, Progress const& progress)
{
    // Stands in for Setter as the one that the pen reports to, so the strips are measured and
    // nothing is drawn.
    Measuring measuring { column, progress };
    Pen pen(column, measuring);
    for (auto i = begin; i < end; ++i) {
        pen.reach(i);
        // The rest is worked out after the pen has reached the strip, as it can depend on the
        // height there.
        pen.pass(column.strips[i], rest_height(column, i, progress, pen.y));
    }
    pen.leave_to(0);
    return pen.y;
}

// A heading that begins a page stands in its first line: the empty line above it stays away.
double lead_of(Column const& column, std::uint32_t id, Progress const& progress)
{
    auto const& container = column.containers[id];
    // A container marked as broken gets no lead. Otherwise, with a lead of 24 and 10 less at the
    // head, it gets 14 if its first strip begins the page, and 24 elsewhere.
    if (progress.broken[id])
        return 0;
    return container.first == progress.page_begin ? container.lead - container.less_at_head : container.lead;
}

double empty_head_of(Column const& column, std::size_t strip, Progress const& progress)
{
    if (progress.page_begin != strip)
        return 0;
    auto const* frame = std::get_if<FrameChild>(&column.strips[strip].child->kind);
    if (!frame)
        return 0;
    // Negative for a page head, as this needs room above the frame, where an empty head is room to
    // be left out.
    return frame->page_head ? -frame->page_head->size.height : frame->empty_head;
}

double rest_height(Column const& column, std::size_t strip, Progress const& progress, double y)
{
    auto const id = column.strips[strip].container;
    auto const& container = column.containers[id];
    if (!progress.broken[id])
        return column.strips[strip].height;
    // `y` counts from the top of the stretch. In a container of whole lines the rest is what is
    // missing up to the height on the grid: at 95, with 108 on the grid, it is 13.
    return container.open->whole_lines ? height_on_grid(*container.open, y) - y : container.free;
}

}
