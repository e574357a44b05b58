// Running text as a flat list of pieces, each with the styles and the link that it has. The tree of the book model can
// say one thing in many ways: bold inside italics or italics inside bold, in one run or in two. Here all of them are one.
#pragma once

#include "folvane/ir.hpp"

#include <string>
#include <vector>

namespace folvane::styled_text {

struct Mark {
    enum class Style {
        Emph,
        Strong,
        Strike,
        Link,
        Mono,
        SmallCaps,
        Underline,
        Sup,
        Sub,
    };
    Style style;
    std::string href = {}; // of a link
    auto operator<=>(Mark const&) const = default;
};

struct Piece {
    enum class Kind {
        Text,
        Break,
        Picture,
        Note,
        Reference, // a link into the book without words of its own
    };
    Kind kind = Kind::Text;
    std::string text = {}; // of a picture: its description
    std::string src = {}; // of a reference: where it leads
    ir::Note const* note = nullptr; // lives as long as the tree
    std::vector<Mark> marks = {}; // the outermost first

    bool is_code() const;
    bool is_blank() const; // text of nothing but white space, and no code
    bool is_visible() const; // words, a picture, a note or a reference
    bool operator==(Piece const&) const = default;
};
using Pieces = std::vector<Piece>;

Pieces flatten(ir::Inlines const& inlines); // one piece for each leaf of the tree
bool is_visible(ir::Inlines const& inlines); // any of it
bool has_head(ir::Table const& table); // Markdown has no table without one, so an empty head says that there is none
ir::Inlines inlines_of(Pieces const& pieces); // the tree again, with one branch for each piece

// White space between two pieces keeps the styles that both have, and the blanks around a line end go. So no styled run
// begins or ends with a blank.
void settle_white_space(Pieces& pieces);

enum class Indent {
    Drop,
    Keep, // of a line of verse
};
// Drops white space at both ends and beside breaks, and the breaks at the end. Wants settled white space.
void trim(Pieces& pieces, Indent indent = Indent::Drop);
void breaks_to_spaces(Pieces& pieces);
std::vector<Pieces> lines_of(Pieces pieces); // of verse, where each break ends a line
void join_neighbours(Pieces& pieces); // texts with the same marks

// The same for all pieces that say the same, but for the words of notes. A no-break space that only ties an abbreviation counts
// as a space.
std::string common_form(Pieces pieces, Indent indent = Indent::Drop);

}
