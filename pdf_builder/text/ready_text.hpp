// The text of a content stream, gathered while that is drawn. Its strings are written afterwards, since they take longest:
// those of a page beside the drawing of the next ones.
#pragma once

#include "base/geometry.hpp"
#include "pdf_builder/text/used_glyph.hpp"

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::pdf_builder::content {
class Operators;
}

namespace folvane::pdf_builder::text {

struct GlyphPlace { // on the baseline, in thousandths of the font size, y upwards
    double x = 0, y = 0;
};

// Calls `each(index, place)` for every glyph of a run.
void for_each_place(auto const& glyphs, auto each)
{
    GlyphPlace pen;
    for (std::size_t index = 0; index < glyphs.size(); ++index) {
        auto const& glyph = glyphs[index];
        each(index, GlyphPlace { pen.x + 1000.0 * glyph.x_offset, pen.y + 1000.0 * glyph.y_offset });
        pen.x += 1000.0 * glyph.x_advance;
        pen.y += 1000.0 * glyph.y_advance;
    }
}

struct ReadyGlyph {
    UsedGlyph* used; // its font lives as long as the document
    float x_advance, x_offset, y_advance, y_offset; // in font sizes, y upwards
};

struct ReadyText {
    struct FontChange {
        std::size_t at; // the first glyph in it
        std::string name;
    };
    struct Bracket { // glyphs that stand for another text than their own
        std::size_t begin, end;
        std::string text;
    };
    struct Run {
        std::size_t place; // the bytes of the stream that stand before it
        Point start;
        float size;
        std::size_t begin, end;
    };
    std::vector<ReadyGlyph> glyphs = {}; // in all else counted from the first of the stream
    std::vector<FontChange> fonts = {};
    std::vector<Bracket> brackets = {};
    std::vector<Run> runs = {};

    content::Operators joined_with(std::string_view drawn) const; // all runs in their places
};

}
