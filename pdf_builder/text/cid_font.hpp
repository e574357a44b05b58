// The fonts of one PDF file. Each holds the glyphs that its text uses and nothing else, with the widths that place the
// next glyph and the characters that searching and copying give back.
#pragma once

#include "base/hash.hpp"
#include "pdf_builder/geom.hpp"
#include "pdf_builder/object.hpp"
#include "pdf_builder/text/font.hpp"

#include <cstdint>
#include <deque>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::pdf_builder::serialize {
class SerializeContext;
}

namespace folvane::pdf_builder::text::cid_font {

struct UsedGlyph {
    std::uint16_t id = 0;
    std::uint16_t code = 0; // its name in the text of a PDF
    float width = 0; // in thousandths of the font size, as the file states it
    std::optional<geom::Rect> box = {}; // in font sizes, y downwards; nothing for a blank
    std::string text = {}; // what it stands for; empty as long as nobody said
};

class CidFont {
public:
    CidFont(Font font, object::Ref ref);

    Font const& font() const { return font_; }
    object::Ref ref() const { return ref_; }
    std::vector<UsedGlyph> const& glyphs() const { return glyphs_; } // in the order of first use

    // The reference lasts until the next new glyph.
    UsedGlyph& use(std::uint32_t glyph);

private:
    Font font_;
    object::Ref ref_;
    std::vector<std::uint16_t> places_; // by glyph: one more than its place in the list
    std::vector<UsedGlyph> glyphs_;
    std::vector<std::pair<std::uint32_t, char>> ascii_; // the glyphs of the plain characters, sorted
};

class FontMap {
public:
    CidFont& font(serialize::SerializeContext& context, Font const& font);
    void write(serialize::SerializeContext& context); // all of them, in the order of first use

private:
    std::deque<CidFont> fonts_;
};

}
