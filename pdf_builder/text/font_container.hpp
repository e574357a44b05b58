// The fonts of one PDF file. One face may become several: its plain glyphs stand in one font, the others in pieces of 256.
#pragma once

#include "pdf_builder/graphics/color.hpp"
#include "pdf_builder/text/cid_font.hpp"
#include "pdf_builder/text/type3.hpp"

#include <array>
#include <deque>
#include <map>
#include <optional>
#include <utility>

namespace folvane::pdf_builder::text {

class FontContainer {
public:
    explicit FontContainer(Font font)
        : font_(std::move(font))
    {
    }

    Font const& font() const { return font_; }
    std::optional<type3::ColorDrawing> color_drawing(serialize::SerializeContext& context, std::uint32_t glyph, graphics::color::Rgb text_color);
    UsedGlyph& use(serialize::SerializeContext& context, std::uint32_t glyph, graphics::color::Rgb text_color);
    void write(serialize::SerializeContext& context, std::set<std::string>& taken_tags) const;

private:
    Font font_;
    std::optional<cid_font::CidFont> cid_font_;
    std::deque<type3::Type3Font> pieces_;
    std::map<std::array<std::uint32_t, 4>, std::optional<type3::ColorDrawing>> drawings_; // by glyph and text colour
    std::map<std::pair<std::uint32_t, object::Ref>, UsedGlyph*> drawn_glyphs_; // by glyph and form
};

class FontMap {
public:
    FontContainer& container(Font const& font);
    void write(serialize::SerializeContext& context) const; // all of them, in the order of first use

private:
    std::deque<FontContainer> containers_;
};

}
