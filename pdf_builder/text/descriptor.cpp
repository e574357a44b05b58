/*
 * Describes a face for a PDF from its tables, style values and metrics, and reduces font names to
 * plain characters. Lengths are scaled from units of the face to thousandths; fallbacks are in
 * thousandths already. The caller adds the entry for the font program.
 */
#include "pdf_builder/text/descriptor.hpp"

#include "pdf_builder/text/face.hpp"

#include <cmath>
#include <hb-ot.h>

namespace folvane::pdf_builder::text {

namespace {

using object::Array;
using object::Dictionary;
using object::Name;

// Everything the descriptor says is in thousandths of the font size.
class Descriptor {
public:
    explicit Descriptor(Font::Face const& face)
        : face_(face)
    {
    }

    Dictionary written(std::string const& base_font) const
    {
        constexpr int symbolic = 4, fixed_pitch = 1, italic = 64;
        auto slant = hb_style_get_value(face_.font.get(), HB_STYLE_TAG_SLANT_ANGLE);
        // A missing table reads as 0, so such a face counts as proportional.
        bool is_fixed = face_.number_at(HB_TAG('p', 'o', 's', 't'), 12, 4) != 0;
        bool is_italic = slant != 0 || hb_style_get_value(face_.font.get(), HB_STYLE_TAG_ITALIC) != 0;

        auto ascent = metric(HB_OT_METRICS_TAG_HORIZONTAL_ASCENDER, 800);
        auto weight = hb_style_get_value(face_.font.get(), HB_STYLE_TAG_WEIGHT);
        // The flags add up: a fixed-pitch italic gives 4 + 1 + 64 = 69. The stem width is
        // estimated from the weight: 400 gives 96 and 700 gives 169.
        return {
            { "Type", Name { "FontDescriptor" } },
            { "FontName", Name { base_font } },
            { "Flags", symbolic + (is_fixed ? fixed_pitch : 0) + (is_italic ? italic : 0) },
            { "FontBBox", Array { head_number(36), head_number(38), head_number(40), head_number(42) } },
            { "ItalicAngle", slant },
            { "Ascent", ascent },
            { "Descent", metric(HB_OT_METRICS_TAG_HORIZONTAL_DESCENDER, -200) },
            { "CapHeight", metric(HB_OT_METRICS_TAG_CAP_HEIGHT, ascent) },
            { "StemV", std::round(10 + 220 * (weight - 50) / 900) }, // no face states it
        };
    }

private:
    double thousandths(double units) const { return std::round(units * 1000 / face_.units_per_em); }

    double head_number(std::size_t at) const
    {
        // The table holds signed numbers. Without the cast, -200 would be read as 65,336.
        return thousandths(static_cast<std::int16_t>(face_.number_at(HB_TAG('h', 'e', 'a', 'd'), at, 2)));
    }

    double metric(hb_ot_metrics_tag_t tag, double otherwise) const
    {
        hb_position_t units = 0;
        return hb_ot_metrics_get_position(face_.font.get(), tag, &units) ? thousandths(units) : otherwise;
    }

    Font::Face const& face_;
};

}

std::string plain_name(std::string_view name)
{
    constexpr std::size_t longest = 100; // with what stands before and behind it, no name passes 127 bytes
    std::string plain;
    for (char letter : name)
        if ((letter >= 'a' && letter <= 'z') || (letter >= 'A' && letter <= 'Z') || (letter >= '0' && letter <= '9') || letter == '-')
            plain += letter;
    // "My Font 2" becomes "MyFont2". Bytes of letters beyond ASCII are dropped, so a name made
    // only of these ends up as "Font".
    return plain.empty() ? "Font" : plain.substr(0, longest);
}

Dictionary font_descriptor(Font::Face const& face, std::string const& name) { return Descriptor(face).written(name); }

}
