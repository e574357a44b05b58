// A font whose glyphs are small drawings. It holds what no font program in a PDF can: glyphs in colours of their own, and
// outlines of a newer kind. To searching and copying they are text like any other.
#pragma once

#include "pdf_builder/object.hpp"
#include "pdf_builder/text/font.hpp"
#include "pdf_builder/text/used_glyph.hpp"

#include <cstdint>
#include <optional>
#include <vector>

namespace folvane::pdf_builder::serialize {
class SerializeContext;
}

namespace folvane::pdf_builder::text::type3 {

constexpr float glyph_size = 1000; // glyphs are drawn at this size, y upwards

// A font has one list of resources, but each drawing counts its own names. So a drawing is a form that the glyph calls.
struct ColorDrawing {
    object::Ref form;
    geom::Rect bounds;
};

class Type3Font {
public:
    Type3Font(Font font, object::Ref ref);

    object::Ref ref() const { return ref_; }
    bool is_full() const { return glyphs_.size() == capacity; }
    UsedGlyph& add(std::uint32_t glyph, std::optional<ColorDrawing> const& drawing); // without one: its outline
    void serialize(serialize::SerializeContext& context) const;

private:
    static constexpr std::size_t capacity = 256;
    Font font_;
    object::Ref ref_;
    std::vector<UsedGlyph> glyphs_; // by code; they never move
    std::vector<std::optional<ColorDrawing>> drawings_; // by code
};

}
