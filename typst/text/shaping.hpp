// From characters to glyphs: each stretch of one style, direction, script and face is shaped whole, spaces included, so
// that kerning and ligatures hold all through it. Breaking into lines later cuts the result.
#pragma once

#include "typst/text/paragraph_text.hpp"
#include "typst/world.hpp"

#include <cstdint>
#include <hb.h>
#include <memory>
#include <string_view>
#include <vector>

namespace folvane::typst {

struct ShapedGlyph { // lengths in font sizes, y upwards
    std::uint32_t id, begin; // the first byte of the characters it shows
    float x_advance, x_offset, y_offset;
    bool cut_changes_it; // a line that ends or begins before this glyph looks otherwise than the two parts
};

struct ShapedRun { // bytes of the text, and glyphs in the order of the text, also from right to left
    std::uint32_t begin, end;
    std::size_t first_glyph, last_glyph; // the last is one too far
    TextStyle const* style;
    std::shared_ptr<Font const> font;
    double size; // smaller than the style's when the face has no raised or lowered glyphs of its own
    float raise; // of the baseline, in font sizes
    bool own_script_glyphs; // the face itself raises or lowers them
    bool spaced; // letters may move apart: not where they join
    hb_script_t script;
    std::uint8_t level; // odd: from right to left
    bool right_to_left() const { return level % 2 == 1; }
    double tracking() const { return spaced ? style->tracking.at(style->size) : 0; }
};

struct ShapedText {
    std::vector<ShapedRun> runs; // in order; signs and line ends lie between them
    std::vector<ShapedGlyph> glyphs;
};

ShapedText shape(ParagraphText const& text, bool right_to_left, World const& world);

// Part of a run by itself, as it looks when a line begins or ends there. The text may be another than the run's:
// a hyphen comes behind the last letter of a line.
std::vector<ShapedGlyph> shape_part(ShapedRun const& run, std::string_view text);

struct Cluster { // glyphs that show the same characters, and the bytes of these; both last ones are one too far
    std::size_t first, last;
    std::uint32_t begin, end;
};

// The characters of the last glyph end at `end`.
template <typename Visit> void for_each_cluster(std::vector<ShapedGlyph> const& glyphs, std::size_t first, std::size_t last, std::uint32_t end, Visit visit)
{
    while (first < last) {
        auto next = first + 1;
        while (next < last && glyphs[next].begin == glyphs[first].begin)
            ++next;
        visit(Cluster { first, next, glyphs[first].begin, next < last ? glyphs[next].begin : end });
        first = next;
    }
}

}
