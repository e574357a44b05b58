// A column is what stands below one another, cut into strips: a line of text, a picture, a space. All spaces between them
// are settled, and so is which of them must stay together. flow.hpp deals the strips out to pages; stacked() puts them
// into one frame.
#pragma once

#include "typst/layout/children.hpp"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <limits>
#include <map>
#include <variant>
#include <vector>

namespace folvane::typst {

// How firmly a strip holds to the ink above it. A page that can't keep all ties gives up the weaker ones first.
enum class Tie : std::uint8_t {
    Loose,
    Paragraph, // no single line at the head or foot of a page
    Sticky, // a heading and its text
    Block, // blocks that don't break
    Firm
}; // a page never ends here

struct Strip {
    enum class Kind : std::uint8_t {
        Line,
        Frame,
        Space, // always kept, also at the head of a page
        Rest, // the empty end of a block: the foot of a page cuts it off
        Share, // a part of what the page has left; `height` counts the parts
        Align, // what follows stands at this share of the page's free height
        Placed,
        End
    } kind // no more than the riders that nothing has followed
        = Kind::Space;
    Tie tie = Tie::Firm;
    std::uint32_t container = 0;
    std::uint32_t line = 0; // of the child's lines
    double gap = 0; // space between this strip and the ink above it, when both stand on one page
    double height = 0;
    Child const* child = nullptr;
    TextLine const* text_line = nullptr;
    std::uint32_t first_rider = 0, riders = 0; // marks and the like that stood before it
    bool calls_notes = false;
    bool ink() const { return kind == Kind::Line || kind == Kind::Frame; }
};

struct Container {
    OpenChild const* open = nullptr; // null: the column itself
    std::uint32_t parent = 0, depth = 0;
    std::uint32_t first = 0; // its first strip
    double x = 0, width = 0;
    double top = 0, bottom = 0; // the room inside its edges
    double bottoms = 0; // that of all containers around it, its own included
    double lead = 0; // free height above what it holds …
    double free = 0; // … out of this much. When it goes on overleaf, all of it comes at the end
    std::uint32_t last = 0; // the strip that holds the rest of the free height; 0: none
    double less_at_head = 0; // so much of the lead stays away at the head of a page
};

struct WaitingRider { // until a strip follows
    Rider const* rider = nullptr;
    std::uint32_t container = 0;
};

struct Column {
    std::vector<Strip> strips = {};
    std::vector<Container> containers = {};
    std::vector<WaitingRider> riders = {};
};

// Paragraphs that are set otherwise than their children say. The children stand in one list, so these are in their order.
using OtherLines = std::map<Child const*, std::shared_ptr<TextLines const>>;

// The children and other lines must live as long as the column. An infinite width shrinks to the widest strip. A block
// that shall not break does so after all when it is higher than a page.
Column make_column(Children const& children, double width, double page_height = std::numeric_limits<double>::infinity(), OtherLines const& other_lines = {});

double height_on_grid(OpenChild const& open, double height); // of a block that takes up whole lines

bool is_title(OpenChild const& open); // inside a chapter
bool is_opening(OpenChild const& open); // of a chapter: a block of fixed height without space above it

bool holds_to_line_above(TextChild const& text, std::size_t line, std::size_t lines); // lest one of the two stand alone on its page

// Where the next page begins when one ends before this strip. A block of fixed height that shows nothing yet moves on whole:
// the space at its head is part of that height.
std::size_t with_space_above(Column const& column, std::size_t page_begin, std::size_t end);

std::shared_ptr<Frame const> const& ink_frame(Strip const& strip); // of a line or a frame

// What stands within a line or a frame, each with its place there.
template <typename Visitor> void for_each_rider(Strip const& strip, Visitor const& visit)
{
    if (auto const* text = std::get_if<TextChild>(&strip.child->kind)) {
        if (text->riders.empty())
            return;
        for (auto const& anchor : strip.text_line->anchors) {
            auto const found = std::ranges::lower_bound(text->riders, anchor.piece, {}, &AnchoredRider::piece);
            if (found != text->riders.end() && found->piece == anchor.piece)
                visit(found->rider, Point { anchor.x, 0 });
        }
    } else if (auto const* frame = std::get_if<FrameChild>(&strip.child->kind)) {
        for (auto const& rider : frame->riders)
            visit(rider.rider, rider.at);
    } else if (auto const* placed = std::get_if<PlacedChild>(&strip.child->kind)) {
        for (auto const& rider : placed->riders)
            visit(rider.rider, rider.at);
    }
}

// Follows a column down from strip to strip and knows at which height each begins. It is told to the listener when a
// container begins and ends, and asks it what a strip at the head of a page does without.
template <typename Listener> class Pen {
public:
    Pen(Column const& column, Listener& listener)
        : column_(column)
        , listener_(listener)
    {
    }
    double y = 0;
    bool below_ink = false;

    // Goes to the strip's upper edge: out of the containers that end before it and into those that begin.
    void reach(std::size_t index, bool with_gap = true)
    {
        auto const& strip = column_.strips[index];
        if (strip.container != inside_)
            cross(index, with_gap);
        else if (with_gap && below_ink)
            y += strip.gap;
        y -= listener_.empty_head(index);
    }
    // Goes on to its lower edge; shares and alignment take nothing. `rest` is the height that it has if it is one.
    void pass(Strip const& strip, double rest)
    {
        if (strip.kind == Strip::Kind::Rest)
            y += rest;
        else if (strip.ink() || strip.kind == Strip::Kind::Space)
            y += strip.height;
        below_ink |= strip.ink() || strip.kind == Strip::Kind::Rest;
    }
    void start_inside(std::uint32_t container) { inside_ = container; }
    void leave_to(std::uint32_t outer) // which stays open
    {
        for (; inside_ != outer; inside_ = column_.containers[inside_].parent) {
            y += column_.containers[inside_].bottom;
            listener_.leave(inside_, y);
        }
    }

private:
    void cross(std::size_t index, bool with_gap)
    {
        auto const& strip = column_.strips[index];
        auto const& containers = column_.containers;
        path_.clear();
        auto common = inside_;
        for (auto target = strip.container; target != common;) {
            if (containers[target].depth >= containers[common].depth) {
                path_.push_back(target);
                target = containers[target].parent;
            } else {
                common = containers[common].parent;
            }
        }
        leave_to(common);
        if (with_gap && below_ink)
            y += strip.gap;
        for (auto i = path_.size(); i-- > 0;) {
            auto const& container = containers[path_[i]];
            listener_.enter(path_[i], y);
            y += container.top;
            if (container.first == index)
                y += listener_.lead(path_[i]);
        }
        inside_ = strip.container;
    }

    Column const& column_;
    Listener& listener_;
    std::uint32_t inside_ = 0;
    std::vector<std::uint32_t> path_ = {};
};

}
