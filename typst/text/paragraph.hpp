// One paragraph as it goes to be broken, and the lines that come back. Lines know no element, page or compile, so equal
// paragraphs share them, also from one compile to the next.
#pragma once

#include "typst/document.hpp"
#include "typst/model/text_style.hpp"
#include "typst/world.hpp"

#include <cstddef>
#include <memory>
#include <optional>
#include <string>
#include <variant>
#include <vector>

namespace folvane::typst {

struct Caches;

struct TextPiece {
    std::shared_ptr<std::string const> text; // shared with the content it came from
    TextStyle const* style; // one that the caches gave out (text_styles): equal styles, equal pointers
    bool operator==(TextPiece const& other) const { return style == other.style && (text == other.text || *text == *other.text); }
};
struct Inset { // a box or a small picture; it stands on the baseline
    std::shared_ptr<Frame const> frame;
    double above = 0, below = 0; // its edges, counted from the baseline; the frame's top lies at `above`
    bool operator==(Inset const&) const = default;
};
struct Gap { // h(…): points, or a share of what the line has left
    double width = 0, share = 0;
    bool operator==(Gap const&) const = default;
};
struct Break { // a forced line end
    bool justify = false;
    bool operator==(Break const&) const = default;
};
struct Anchor { // a mark, a note or an end of a link; it has no width
    bool operator==(Anchor const&) const = default;
};

enum class Side {
    Start,
    End,
    Left,
    Center,
    Right
}; // start and end follow the direction of the text

struct Notch { // so many lines at the head of a paragraph begin further in, beside a large letter
    std::size_t lines = 0;
    double width = 0;
    bool goes_on = false; // the letter stands at an earlier paragraph, which has ended beside it
    bool operator==(Notch const&) const = default;
};

struct Paragraph {
    std::vector<std::variant<TextPiece, Inset, Gap, Break, Anchor>> pieces = {};
    bool justify = false;
    Side alignment = Side::Start;
    bool right_to_left = false;
    double first_line_indent = 0, hanging_indent = 0;
    Notch notch = {};
    double hyphenation_cost = 1, runt_cost = 1;
    int more_lines = 0; // -1 or 1 asks for that variant; a paragraph without it has its best lines
    bool begins_at_start() const { return alignment == Side::Start || alignment == (right_to_left ? Side::Right : Side::Left); }
    bool operator==(Paragraph const&) const = default;
};

struct AnchorPlace { // it stands where the next character does, or at the line's end
    std::size_t piece; // its place among the paragraph's pieces
    double x; // from the left edge of the paragraph
};

struct TextLine { // the frame is as wide as the paragraph and holds ink only, its baseline at y = above
    std::shared_ptr<Frame const> frame;
    double above = 0, below = 0; // from the baseline to the line's edges
    double width = 0; // what indent, text, boxes and gaps take up, without the spaces at the line's end
    std::vector<AnchorPlace> anchors = {};
    bool divided = false; // it ends in the middle of a word
    bool begins_anew = false; // a forced end lies between it and the line above
};

using TextLines = std::vector<TextLine>;

struct Variant { // a setting with a line less or more, none of them tight or loose
    double surcharge = 0; // how much worse than the best it is: 0 not at all, 1 as much as anybody would put up with, more only in need
    std::vector<std::size_t> divided_lines = {}; // in order
};
struct Variants {
    std::optional<Variant> shorter = {}, longer = {};
    std::optional<Variant> const& with(int more_lines) const { return more_lines < 0 ? shorter : longer; }
};

struct BrokenParagraph {
    TextLines lines = {};
    Variants variants = {};
};

// The width may be infinite: then lines end only at forced breaks, and each frame is as wide as its line.
// Without any text, inset, gap or break there are no lines.
std::shared_ptr<BrokenParagraph const> break_paragraph(Paragraph const& paragraph, double width, World const& world, Caches& caches);

// The width of the widest piece that breaking would never cut: a table's column wants at least this much.
double widest_word(Paragraph const& paragraph, World const& world);

}
