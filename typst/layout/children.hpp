// What realising content gives: the things that stand one below the other in a column, as one flat list. A container
// opens, holds what follows, and closes again. Nothing here has a height on a page yet; column.hpp works that out.
#pragma once

#include "typst/document.hpp"
#include "typst/text/paragraph.hpp"

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <variant>
#include <vector>

namespace folvane::typst {

// Space that merges with that of the neighbour: the stronger kind wins, and among equals the larger.
struct SoftSpace {
    enum class Kind : std::uint8_t {
        Leading, // between lines
        Paragraph, // around paragraphs and whatever states no space of its own
        Own
    } kind
        = Kind::Paragraph;
    double size = 0;
};
SoftSpace stronger(SoftSpace first, SoftSpace second);

struct Note;

// Things without a size that go along with a line, a picture or a space.
struct LinkStart {
    std::variant<std::string, Location> target;
};
struct LinkEnd { };
struct NoteCall {
    std::shared_ptr<Note> note; // broken into lines together with the text that calls it
};
struct PageNumber { // counter(page).update(n): the page on which it lands has this number
    std::uint64_t number = 1;
};
struct FrameBeside { // the bullet or number of a list's item
    std::shared_ptr<Frame const> frame;
    double x = 0; // from the left edge of the container in which it stands
};
using Rider = std::variant<std::shared_ptr<Mark const>, LinkStart, LinkEnd, NoteCall, PageNumber, FrameBeside>;

struct PlacedRider { // a rider and its place in what carries it
    Rider rider;
    Point at = {};
};

struct AnchoredRider { // and the anchor among the paragraph's pieces at which it stands
    std::size_t piece = 0;
    Rider rider;
};

// Text to be broken into lines.
struct TextChild {
    std::shared_ptr<Paragraph> paragraph; // doesn't change any more once its lines are there
    double width = 0; // infinite: no line ends by itself
    double leading = 0;
    bool keep_first_two = false, keep_last_two = false; // no orphans, no widows
    bool sticky = false;
    SoftSpace above = {}, below = {};
    std::vector<AnchoredRider> riders = {}; // in the order of the pieces
    std::shared_ptr<TextLines const> lines = {}; // filled in by the workers …
    Variants const* variants = nullptr; // … as are these, which live as long
};

// A picture, a shape, a row of a table: one frame that stands on one page.
struct FrameChild {
    std::shared_ptr<Frame const> frame;
    double share = 0; // of the room beside it that lies on its left: 0.5 is the middle
    SoftSpace above = {}, below = {};
    std::vector<PlacedRider> riders = {}; // notes called inside; marks and links lie in the frame itself
    bool sticky = false;
    double empty_head = 0; // above its words: at the head of a page it stands so much higher …
    std::shared_ptr<Frame const> page_head = {}; // … or below this, which is shown there once more
};

struct SpaceChild { // v(…)
    double height = 0;
};
struct ShareChild { // v(1fr)
    double share = 1;
};
struct RiderChild { // a mark, or what else has no size, between paragraphs
    Rider rider;
};
struct PlacedChild { // out of the flow; it stands at the flow's height or at an edge of its container
    std::shared_ptr<Frame const> frame;
    double share = 0; // from left to right, as above
    std::optional<double> vertical_share = {}; // of the container's height; none: where the flow has come to
    Point move = {};
    std::vector<PlacedRider> riders = {};
};
struct AlignChild { // what follows stands at this share of the room that its container has left: align(horizon, …)
    double vertical_share = 0;
};

struct Border { // the strokes round a block and what fills it
    std::optional<Color> fill = {};
    std::optional<Stroke> left = {}, top = {}, right = {}, bottom = {};
};

struct OpenChild {
    std::optional<double> width = {}; // none: all the room there is, less the sides
    double left = 0, right = 0, top = 0, bottom = 0; // room between the container's edges and what it holds
    double share = 0; // where a narrow container stands in a wide one
    std::optional<double> height = {};
    SoftSpace above = {}, below = {};
    bool breakable = true, sticky = false;
    double line = 0; // from one baseline to the next in the text around it
    std::optional<double> whole_lines = {}; // it takes up so many and this much, the size of that text
    std::shared_ptr<Border const> border = {}; // null: none
};
struct CloseChild { };

struct Child {
    std::variant<TextChild, FrameChild, SpaceChild, ShareChild, RiderChild, PlacedChild, AlignChild, OpenChild, CloseChild> kind;
    std::uint64_t after = 0; // the number of the last element met up to its end
};
using Children = std::vector<Child>;

struct Note { // an entry at the foot of a page, as wide as the text
    Children children;
};

}
