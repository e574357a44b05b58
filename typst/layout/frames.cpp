/*
 * Walks the items of a finished frame, entering its groups, to find whether and where it has ink,
 * to cut it at a height, to copy it without certain items or to print it. The recursive helpers
 * carry the place of the current frame and a result to fill. To divide a frame, its items are
 * first sorted into two flat lists, then the lower one is closed up. Frames passed in stay
 * unchanged.
 */
#include "typst/layout/frames.hpp"

#include "base/match.hpp"
#include "base/number.hpp"

#include <algorithm>
#include <cmath>
#include <limits>

namespace folvane::typst {

// Text counts by its glyphs, not by its string, while a shape or picture is ink whatever its size.
// A frame without items is blank, since all_of holds for an empty range.
bool blank(Frame const& frame)
{
    auto without_ink = Match {
        [](Group const& group) { return blank(*group.frame); },
        [](TextItem const& text) { return text.glyphs.empty(); },
        [](ShapeItem const&) { return false; },
        [](ImageItem const&) { return false; },
        [](LinkItem const&) { return true; },
        [](MarkItem const&) { return true; },
        [](TagItem const&) { return true; },
    };
    return std::ranges::all_of(frame.items, [&](Item const& item) { return std::visit(without_ink, item.kind); });
}

// Advances are in parts of the font size, hence the multiplication at the end: 0.5 and 0.25 at
// size 12 give 9.
double text_width(TextItem const& text)
{
    auto width = 0.0;
    for (auto const& glyph : text.glyphs)
        width += static_cast<double>(glyph.x_advance);
    return width * text.size;
}

namespace {

// Both ends go into both comparisons, so a line drawn leftwards from 50 to 20 has the same extent
// as one from 20 to 50.
void extend(std::pair<double, double>& extent, double from, double to)
{
    extent.first = std::min({ extent.first, from, to });
    extent.second = std::max({ extent.second, from, to });
}

// A line gives its end relative to its start, so either number can be negative. A curve gives how
// far its points reach right and down from its origin.
Size size_of(ShapeItem const& shape)
{
    auto size = Match {
        [](Line const& line) { return Size { line.to.x, line.to.y }; },
        [](Rect const& rect) { return rect.size; },
        [](Curve const& curve) {
            auto reach = Size {};
            for (auto const& segment : curve)
                for (auto const& point : segment.points)
                    reach = { std::max(reach.width, point.x), std::max(reach.height, point.y) };
            return reach;
        },
    };
    return std::visit(size, shape.shape);
}

double height_of(Item const& item)
{
    auto height = Match {
        [](Group const& group) { return group.frame->size.height; },
        [](TextItem const&) { return 0.0; },
        [](ShapeItem const& shape) { return size_of(shape).height; },
        [](ImageItem const& image) { return image.size.height; },
        [](LinkItem const& link) { return link.size.height; },
        [](MarkItem const&) { return 0.0; },
        [](TagItem const&) { return 0.0; },
    };
    return std::visit(height, item.kind);
}

// x is where this frame begins, so offsets add up: an item at 5 in a group at 20 starts at 25.
void collect_extent(Frame const& frame, double x, std::pair<double, double>& extent)
{
    for (auto const& item : frame.items) {
        auto const left = x + item.at.x;
        if (auto const* text = std::get_if<TextItem>(&item.kind))
            extend(extent, left, left + text_width(*text));
        else if (auto const* group = std::get_if<Group>(&item.kind))
            collect_extent(*group->frame, left, extent);
        else if (auto const* image = std::get_if<ImageItem>(&item.kind))
            extend(extent, left, left + image->size.width);
        else if (auto const* shape = std::get_if<ShapeItem>(&item.kind))
            extend(extent, left, left + size_of(*shape).width);
    }
}

// A group that can be taken apart: it neither turns nor clips, and is no line of text.
bool divisible(Group const& group)
{
    return !group.clip && group.transform == Transform {}
    && std::ranges::none_of(group.frame->items, [](Item const& item) { return std::holds_alternative<TextItem>(item.kind); });
}

struct Division {
    Frame upper = {}, lower = {};
    std::vector<std::size_t> cut = {}; // items of the lower frame that are the rest of a shape
};

// The cases are tried in order: whole above, opened as a group, cut as a rectangle, whole below.
// At a height of 700, a rectangle from 650 to 760 leaves 50 above and 60 below. What can't be
// opened or cut moves on whole, even when it starts above the height.
void divide(Frame const& frame, Point at, double height, Division& parts)
{
    for (auto const& item : frame.items) {
        auto const place = Point { at.x + item.at.x, at.y + item.at.y };
        auto const bottom = place.y + height_of(item);
        auto const* group = std::get_if<Group>(&item.kind);
        auto const* shape = std::get_if<ShapeItem>(&item.kind);
        auto const* rect = shape ? std::get_if<Rect>(&shape->shape) : nullptr;
        // The tenth absorbs rounding: an item that ends at 700.05 still stands above a height of
        // 700.
        if (bottom <= height + 0.1) {
            parts.upper.items.push_back({ place, item.kind });
        } else if (group && divisible(*group)) {
            divide(*group->frame, place, height, parts);
        } else if (rect && place.y < height) {
            auto upper = *shape, lower = *shape;
            upper.shape = Rect { { rect->size.width, height - place.y } };
            lower.shape = Rect { { rect->size.width, bottom - height } };
            parts.upper.items.push_back({ place, std::move(upper) });
            parts.cut.push_back(parts.lower.items.size());
            parts.lower.items.push_back({ { place.x, height }, std::move(lower) });
        } else {
            parts.lower.items.push_back({ place, item.kind });
        }
    }
}

void print(Frame const& frame, Point at, std::string& out)
{
    auto number = [](double value) {
        // The point stops the loop: 12.50 becomes 12.5, and 100.00 becomes 100 rather than 1. A
        // tiny negative value would end as -0 and is shown as 0.
        auto text = fixed_decimals(value, 2);
        while (text.ends_with('0'))
            text.pop_back();
        if (text.ends_with('.'))
            text.pop_back();
        return text == "-0" ? std::string("0") : text;
    };
    for (auto const& item : frame.items) {
        auto const place = Point { at.x + item.at.x, at.y + item.at.y };
        auto sized = [&](std::string_view what, Size size) { return std::string(what) + " " + number(size.width) + " × " + number(size.height); };
        auto words = Match {
            [&](Group const& group) {
                print(*group.frame, place, out);
                return std::string();
            },
            [&](TextItem const& text) { return number(text.size) + " “" + text.text + "”"; },
            [&](ShapeItem const& shape) {
                // The order must be that of the alternatives in the shape's variant, whose index
                // picks the word.
                constexpr std::string_view kinds[] = { "line", "rect", "curve" };
                return sized(kinds[shape.shape.index()], size_of(shape));
            },
            [&](ImageItem const& image) { return sized("image", image.size); },
            [&](LinkItem const& link) { return sized("link", link.size); },
            [&](MarkItem const& mark) {
                constexpr std::string_view kinds[] = { "mark", "paragraph", "next paragraph", "inner paragraph" };
                auto text = std::string(kinds[static_cast<std::size_t>(mark.mark->kind)]);
                if (!mark.mark->label.empty())
                    text += " <" + mark.mark->label + ">";
                if (!mark.mark->value.empty())
                    text += " “" + mark.mark->value + "”";
                return text;
            },
            [](TagItem const&) { return std::string(); },
        };
        if (auto const text = std::visit(words, item.kind); !text.empty())
            out += number(place.x) + " " + number(place.y) + " " + text + "\n";
    }
}

}

std::pair<double, double> ink_extent(Frame const& frame)
{
    // An inverted range, which the first real extent replaces at both ends. If it is still there
    // after the walk, nothing had an extent.
    auto const none = std::pair { std::numeric_limits<double>::infinity(), -std::numeric_limits<double>::infinity() };
    auto extent = none;
    collect_extent(frame, 0, extent);
    return extent == none ? std::pair { 0.0, 0.0 } : extent;
}

std::pair<Frame, Frame> divided(Frame const& frame, double height)
{
    Division parts;
    divide(frame, {}, height, parts);
    // What moves on begins at the head of its frame, and so does the rest of a border round it.
    auto top = height;
    // An item that starts above the height but moves on whole pulls the head up to its own start.
    for (auto const& item : parts.lower.items)
        top = std::min(top, item.at.y);
    // This needs the final top and must come before the shift below. At a height of 700, with an
    // item moved on from 690, the rest of a border from 700 to 760 grows from 60 to 70 and starts
    // at 690, so that it encloses that item again.
    for (auto const index : parts.cut) {
        auto& item = parts.lower.items[index];
        std::get<Rect>(std::get<ShapeItem>(item.kind).shape).size.height += item.at.y - top;
        item.at.y = top;
    }
    for (auto& item : parts.lower.items)
        item.at.y -= top;
    parts.upper.size = { frame.size.width, height };
    parts.lower.size = { frame.size.width, parts.lower.items.empty() ? 0 : frame.size.height - top };
    return { std::move(parts.upper), std::move(parts.lower) };
}

// The frame without such items; itself when there are none.
template <typename Test> static std::shared_ptr<Frame const> without(std::shared_ptr<Frame const> const& frame, Test const& is_gone)
{
    // Stays null until something changes, so an untouched frame comes back as the same shared
    // object. The recursion relies on this: an inner frame with the same pointer is unchanged.
    auto changed = std::shared_ptr<Frame>();
    for (std::size_t i = 0; i < frame->items.size(); ++i) {
        auto const* group = std::get_if<Group>(&frame->items[i].kind);
        auto inner = group ? without(group->frame, is_gone) : nullptr;
        if (!is_gone(frame->items[i]) && (!group || inner == group->frame))
            continue;
        if (!changed)
            changed = std::make_shared<Frame>(*frame);
        if (group)
            std::get<Group>(changed->items[i].kind).frame = std::move(inner);
    }
    if (!changed)
        return frame;
    // Erased last, because the loop writes to the copy by the indices of the original.
    std::erase_if(changed->items, is_gone);
    return changed;
}

std::shared_ptr<Frame const> without_links(std::shared_ptr<Frame const> const& frame, std::span<Location const> targets)
{
    return without(frame, [&](Item const& item) {
        auto const* link = std::get_if<LinkItem>(&item.kind);
        auto const* target = link ? std::get_if<Location>(&link->target) : nullptr;
        return target && std::ranges::any_of(targets, [&](Location const& gone) { return gone == *target; });
    });
}

std::shared_ptr<Frame const> without_marks(std::shared_ptr<Frame const> const& frame)
{
    // The rows of a table head pass through here before later pages repeat them, so the repeated
    // head doesn't bring its marks a second time.
    return without(frame, [](Item const& item) { return std::holds_alternative<MarkItem>(item.kind); });
}

std::string printed(Frame const& frame)
{
    std::string text;
    print(frame, {}, text);
    return text;
}

}
