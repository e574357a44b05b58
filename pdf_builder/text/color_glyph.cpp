/*
 * Draws one glyph in its own colours, trying the colour layers of the face first, then its SVG,
 * and its bitmap last. The first two report whether they took the glyph on, and the next source is
 * tried only if they did not. Layers are painted as plain paths and leave the surface's fill and
 * stroke changed, so a caller sets its own again afterwards. The other two work inside one pushed
 * transform, which they pop.
 */
#include "pdf_builder/text/color_glyph.hpp"

#include "pdf_builder/graphics/image.hpp"
#include "pdf_builder/text/face.hpp"

#include <hb-ot.h>

namespace folvane::pdf_builder::text::color_glyph {

namespace {

using graphics::color::Color;
using graphics::color::DeviceColor;
using graphics::color::grey_of;
using graphics::color::Luma;
using graphics::color::on_white;
using graphics::color::Rgb;
using graphics::image::ColorKind;

// A press that takes device colour alone refuses RGB.
DeviceColor printable(Rgb color, configure::SerializeSettings const& settings)
{
    return settings.avoid_device_color ? DeviceColor(color) : DeviceColor(Luma { grey_of(color) });
}

bool draw_layers(surface::Surface& surface, configure::SerializeSettings const& settings, Font::Face const& face, std::uint32_t glyph, float size, Rgb text_color)
{
    // The first call only counts; the second fills the list. Zero layers hand the glyph on to the
    // SVG.
    auto count = hb_ot_color_glyph_get_layers(face.face.get(), glyph, 0, nullptr, nullptr);
    if (count == 0)
        return false;
    std::vector<hb_ot_color_layer_t> layers(count);
    hb_ot_color_glyph_get_layers(face.face.get(), glyph, 0, &count, layers.data());
    auto color_count = hb_ot_color_palette_get_colors(face.face.get(), 0, 0, nullptr, nullptr);
    std::vector<hb_color_t> colors(color_count);
    hb_ot_color_palette_get_colors(face.face.get(), 0, 0, &color_count, colors.data());

    // Outlines have y upwards and the surface has it downwards, hence the negative sign. At size
    // 12 with 2,048 units, a point 1,024 units up lands at y = -6.
    auto scale = size / face.units_per_em;
    // A stroke left over from the text would otherwise outline every layer.
    surface.set_stroke(std::nullopt);
    for (auto const& layer : layers) {
        geom::PathBuilder outline;
        face.add_outline(layer.glyph, { .sx = scale, .sy = -scale }, outline);
        auto path = outline.finish();
        if (!path)
            continue;
        auto color = text_color;
        if (layer.color_index < colors.size()) { // beyond them lies the colour of the text
            auto own = colors[layer.color_index];
            // The fill below is given a colour and nothing else, so the alpha has to be worked
            // into the three channels first.
            int alpha = hb_color_get_alpha(own);
            color = { on_white(hb_color_get_red(own), alpha), on_white(hb_color_get_green(own), alpha), on_white(hb_color_get_blue(own), alpha) };
        }
        surface.set_fill(graphics::paint::Fill { .paint = Color(printable(color, settings)) });
        surface.draw_path(*path);
    }
    return true;
}

bool draw_svg(surface::Surface& surface, configure::SerializeSettings const& settings, Font::Face const& face, std::uint32_t glyph, float size, Rgb text_color)
{
    Blob svg(hb_ot_color_glyph_reference_svg(face.face.get(), glyph));
    if (!settings.svg_glyph_renderer || bytes_of(svg).empty())
        return false;
    // The renderer draws in units of the face. No axis is flipped, since SVG counts y downwards as
    // the surface does.
    surface.push_transform(geom::scale(size / face.units_per_em, size / face.units_per_em));
    // The glyph number goes along because one SVG document may hold several glyphs. The renderer
    // has to pop whatever it pushes, or the pop below ends the wrong push.
    settings.svg_glyph_renderer({ bytes_of(svg), glyph, face.units_per_em, text_color }, surface);
    surface.pop();
    return true;
}

void draw_picture(surface::Surface& surface, configure::SerializeSettings const& settings, Font::Face const& face, std::uint32_t glyph, float size)
{
    Blob png(hb_ot_color_glyph_reference_png(face.font.get(), glyph)); // the largest there is
    auto pixels = read_pixels(bytes_of(png));
    auto box = face.box(glyph);
    if (!pixels || !box)
        return;
    auto image = graphics::image::Image::cut_out(*pixels, settings.avoid_device_color ? ColorKind::Rgb : ColorKind::Luma);
    // An image starts at (0, 0), so the origin moves to the top left corner of the box. A left of
    // 0.1 and a top of -0.8 at size 20 give (2, -16), above the baseline.
    surface.push_transform(geom::translation(box->left * size, box->top * size));
    surface.draw_image(image, { box->width() * size, box->height() * size });
    surface.pop();
}

}

void draw(surface::Surface& surface, configure::SerializeSettings const& settings, Font const& font, std::uint32_t glyph, float size, Rgb text_color)
{
    auto const& face = font.face();
    if (!draw_layers(surface, settings, face, glyph, size, text_color) && !draw_svg(surface, settings, face, glyph, size, text_color))
        draw_picture(surface, settings, face, glyph, size);
}

}
