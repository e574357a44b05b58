// A line of text as glyphs, for those who try the builder without the typesetting engine.
#pragma once

#include "base/carried.hpp"
#include "pdf_builder/text/font.hpp"

#include <hb.h>
#include <memory>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::pdf_builder {

// The clusters of the glyphs are byte positions in text, so the two belong together and must not
// be changed apart.
struct ShapedLine {
    std::string text;
    std::vector<text::Glyph> glyphs;

    // Multiply by the font size to get the width on the page.
    float width() const // in font sizes
    {
        float width = 0;
        for (auto const& glyph : glyphs)
            width += glyph.x_advance;
        return width;
    }
};

// A face with what HarfBuzz needs to shape its text.
struct Typeface {
    // HarfBuzz reads from these bytes without a copy of its own, so they have to live as long as
    // the shaper. Copies of a Typeface share both.
    std::shared_ptr<std::string const> file;
    text::Font font;
    std::shared_ptr<hb_font_t> shaper;

    // The index picks a face from a collection. Throws if the bytes cannot be read as a font,
    // before HarfBuzz gets to see them.
    static Typeface of(std::string bytes, unsigned index = 0)
    {
        auto file = std::make_shared<std::string const>(std::move(bytes));
        auto font = text::Font::read(file, index);
        if (!font)
            throw std::runtime_error("This is no font.");
        // Read-only mode with no destroy callback: the blob merely points into file and never
        // frees it.
        auto* blob = hb_blob_create(file->data(), static_cast<unsigned>(file->size()), HB_MEMORY_MODE_READONLY, nullptr, nullptr);
        auto* face = hb_face_create(blob, index);
        std::shared_ptr<hb_font_t> shaper(hb_font_create(face), hb_font_destroy);
        // The font holds its own reference to the face, and the face to the blob. Giving up these
        // two leaves the shared pointer to release everything.
        hb_face_destroy(face);
        hb_blob_destroy(blob);
        return { file, *font, shaper };
    }

    static Typeface carried(std::string_view name) { return of(std::string(carried_file("fonts/" + std::string(name)).value())); }

    // Features as HarfBuzz reads them: "smcp", "-liga".
    ShapedLine shape(std::string text, std::vector<std::string> const& features = {}) const
    {
        std::vector<hb_feature_t> chosen;
        for (auto const& feature : features)
            hb_feature_from_string(feature.data(), static_cast<int>(feature.size()), &chosen.emplace_back());
        std::unique_ptr<hb_buffer_t, decltype(&hb_buffer_destroy)> buffer(hb_buffer_create(), hb_buffer_destroy);
        // From offset 0 to the end (-1). Clusters come back as byte offsets into the UTF-8 text.
        hb_buffer_add_utf8(buffer.get(), text.data(), static_cast<int>(text.size()), 0, -1);
        // Sets script, direction and language from the text; shaping needs the direction to be
        // known.
        hb_buffer_guess_segment_properties(buffer.get());
        hb_shape(shaper.get(), buffer.get(), chosen.data(), static_cast<unsigned>(chosen.size()));

        unsigned count = 0;
        auto const* infos = hb_buffer_get_glyph_infos(buffer.get(), &count);
        auto const* places = hb_buffer_get_glyph_positions(buffer.get(), &count);
        // The font keeps its default scale of units per em, so dividing by that gives sizes
        // relative to the font size: 500 units of 1000 become 0.5.
        auto size = static_cast<float>(hb_face_get_upem(hb_font_get_face(shaper.get())));
        // The text moves into the line here, so its size is read from line.text from now on.
        ShapedLine line { std::move(text), {} };
        for (unsigned i = 0; i < count; ++i) {
            // A glyph covers the text up to the next larger cluster, or to the end if there is
            // none. Clusters 0, 2 and 3 in five bytes end at 2, 3 and 5, also when they arrive as
            // 3, 2, 0 from right to left. Glyphs of one cluster get the same range.
            auto end = static_cast<std::uint32_t>(line.text.size());
            for (unsigned other = 0; other < count; ++other) // the next cluster, in either direction
                if (infos[other].cluster > infos[i].cluster)
                    end = std::min(end, infos[other].cluster);
            auto part = [&](hb_position_t units) { return static_cast<float>(units) / size; };
            line.glyphs.push_back({ infos[i].codepoint, infos[i].cluster, end, part(places[i].x_advance), part(places[i].x_offset), part(places[i].y_advance), part(places[i].y_offset) });
        }
        return line;
    }
};

}
