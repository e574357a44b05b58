// What a font knows of its glyphs. HarfBuzz answers for all threads, as long as nobody changes its faces.
#pragma once

#include "base/hash.hpp"
#include "pdf_builder/geom.hpp"
#include "pdf_builder/text/font.hpp"

#include <cstdint>
#include <hb.h>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace folvane::pdf_builder::text {

template <auto destroy> struct Destroy {
    void operator()(auto* object) const { destroy(object); }
};
using Blob = std::unique_ptr<hb_blob_t, Destroy<hb_blob_destroy>>;
using HarfBuzzFace = std::unique_ptr<hb_face_t, Destroy<hb_face_destroy>>;
using HarfBuzzFont = std::unique_ptr<hb_font_t, Destroy<hb_font_destroy>>;

std::string_view bytes_of(Blob const& blob);

enum class Outlines : std::uint8_t {
    TrueType,
    Cff,
    OfAnotherKind
}; // which no PDF can hold: such text is drawn in a Type 3 font

struct Font::Face {
    std::shared_ptr<std::string const> file;
    std::vector<AxisValue> axes;
    Hash128 identity; // of the file, the index and the axis values
    std::string name;
    HarfBuzzFace face;
    HarfBuzzFont font; // in units of the face
    double units_per_em = 1000;
    std::uint32_t glyph_count = 0;
    Outlines outlines = Outlines::OfAnotherKind;
    bool has_color_glyphs = false;
    std::vector<std::uint16_t> cids = {}; // by glyph; empty when text names the glyphs themselves

    std::uint32_t number_at(hb_tag_t table, std::size_t at, std::size_t size) const; // 0 where there is none
    double advance(std::uint32_t glyph) const; // in font sizes
    std::optional<geom::Rect> box(std::uint32_t glyph) const; // of the outline, in font sizes, y downwards; nothing for a blank
    void add_outline(std::uint32_t glyph, Transform const& transform, geom::PathBuilder& path) const; // in units of the face, y upwards
};

}
