// Faces whose letter O has colours of its own.
#pragma once

#include "tests/pdf_builder/shaped_line.hpp"

#include <algorithm>
#include <span>

namespace folvane::pdf_builder {

// Jost with further tables.
inline Typeface jost_with(std::vector<std::pair<hb_tag_t, std::string_view>> const& tables)
{
    auto jost = Typeface::carried("jost/Jost-Regular.ttf");
    auto* plain = hb_font_get_face(jost.shaper.get());
    auto* face = hb_face_builder_create();
    // The builder takes a reference of its own to the table, so the one held here is given back at
    // once, for copied and added tables alike.
    auto add = [&](hb_tag_t tag, hb_blob_t* table) {
        hb_face_builder_add_table(face, tag, table);
        hb_blob_destroy(table);
    };
    // count goes in as the room in tags and comes back as the number written, so at most 32 tables
    // of the plain face are carried over.
    hb_tag_t tags[32];
    unsigned count = std::size(tags);
    hb_face_get_table_tags(plain, 0, &count, tags);
    for (auto tag : std::span(tags).first(count))
        add(tag, hb_face_reference_table(plain, tag));
    // These blobs point into the caller's bytes without a copy, so the bytes must last until the
    // face has been put together below.
    for (auto const& [tag, bytes] : tables)
        add(tag, hb_blob_create(bytes.data(), static_cast<unsigned>(bytes.size()), HB_MEMORY_MODE_READONLY, nullptr, nullptr));

    // data points into this blob, which is therefore released after the typeface has been made.
    auto* blob = hb_face_reference_blob(face);
    unsigned length = 0;
    auto const* data = hb_blob_get_data(blob, &length);
    auto typeface = Typeface::of({ data, length });
    hb_blob_destroy(blob);
    hb_face_destroy(face);
    return typeface;
}

// The id is cut to one byte, so it must be below 256.
inline char glyph_of_o() { return static_cast<char>(Typeface::carried("jost/Jost-Regular.ttf").shape("O").glyphs[0].id); }

// Two layers: the letter in the first colour of the palette, a half see-through red, and in that of the text.
inline Typeface jost_with_layers()
{
    using namespace std::literals;
    // The suffix s keeps the zero bytes, at which a plain literal would end. G marks the places
    // for the glyph, so no other byte of the table may have that value.
    auto layers = "\0\0\0\1\0\0\0\x0E\0\0\0\x14\0\2\0G\0\0\0\2\0G\0\0\0G\xFF\xFF"s;
    std::ranges::replace(layers, 'G', glyph_of_o());
    auto palette = "\0\0\0\1\0\1\0\1\0\0\0\x0E\0\0\x00\x00\xFF\x80"sv;
    return jost_with({ { HB_TAG('C', 'O', 'L', 'R'), layers }, { HB_TAG('C', 'P', 'A', 'L'), palette } });
}

inline Typeface jost_with_svg(std::string const& svg) // of at most 255 bytes
{
    using namespace std::literals;
    auto table = "\0\0\0\0\0\x0A\0\0\0\0\0\1\0G\0G\0\0\0\x0E\0\0\0"s;
    std::ranges::replace(table, 'G', glyph_of_o());
    // The length takes a single byte right before the text, hence the limit of 255.
    return jost_with({ { HB_TAG('S', 'V', 'G', ' '), table + static_cast<char>(svg.size()) + svg } });
}

}
