#include "pdf_builder/text/color_glyph.hpp"

#include "pdf_builder/graphics/image.hpp"
#include "pdf_builder/text/face.hpp"

#include <cmath>
#include <hb-ot.h>

namespace folvane::pdf_builder::text::color_glyph {

namespace {

using graphics::color::Color;
using graphics::color::DeviceColor;
using graphics::color::Luma;
using graphics::color::Rgb;
using graphics::image::ColorKind;

std::uint8_t on_white(int part, int alpha) { return static_cast<std::uint8_t>((part * alpha + 255 * (255 - alpha) + 127) / 255); }
std::uint8_t grey_of(Rgb color) { return static_cast<std::uint8_t>(std::lround(0.2126 * color.red + 0.7152 * color.green + 0.0722 * color.blue)); }

// A press that takes device colour alone refuses RGB.
DeviceColor printable(Rgb color, configure::SerializeSettings const& settings)
{
    return settings.avoid_device_color ? DeviceColor(color) : DeviceColor(Luma { grey_of(color) });
}

// The picture of one glyph, as its face carries it.
class GlyphPicture : public graphics::image::CustomImageSource {
public:
    GlyphPicture(std::string png, PixelSize size, bool grey)
        : png_(std::move(png))
        , size_(size)
        , grey_(grey)
    {
    }

    PixelSize size() const override { return size_; }
    ColorKind color_kind() const override { return grey_ ? ColorKind::Luma : ColorKind::Rgb; }
    bool may_have_alpha() const override { return true; }
    Hash128 hash() const override { return siphash_128_with_length(png_ + (grey_ ? 'g' : 'c')); }

    Result<Samples> samples() const override
    {
        auto pixels = TRY(read_pixels(png_));
        Samples samples;
        auto const* sample = pixels.samples.data();
        auto width = static_cast<std::size_t>(pixels.bits / 8); // of one sample; the higher byte says enough
        for (std::size_t count = pixels.samples.size() / (pixels.channels * width); count > 0; --count) {
            auto part = [&](int channel) { return sample[channel * width]; };
            bool is_grey = pixels.channels <= 2, has_alpha = pixels.channels % 2 == 0;
            auto alpha = has_alpha ? part(pixels.channels - 1) : std::uint8_t { 255 };
            Rgb color { on_white(part(0), alpha), on_white(part(is_grey ? 0 : 1), alpha), on_white(part(is_grey ? 0 : 2), alpha) };
            if (grey_)
                samples.color.push_back(grey_of(color));
            else
                samples.color.insert(samples.color.end(), { color.red, color.green, color.blue });
            samples.alpha.push_back(alpha);
            sample += pixels.channels * width;
        }
        return samples;
    }

private:
    std::string png_;
    PixelSize size_;
    bool grey_;
};

bool draw_layers(surface::Surface& surface, configure::SerializeSettings const& settings, Font::Face const& face, std::uint32_t glyph, float size, Rgb text_color)
{
    auto count = hb_ot_color_glyph_get_layers(face.face.get(), glyph, 0, nullptr, nullptr);
    if (count == 0)
        return false;
    std::vector<hb_ot_color_layer_t> layers(count);
    hb_ot_color_glyph_get_layers(face.face.get(), glyph, 0, &count, layers.data());
    auto color_count = hb_ot_color_palette_get_colors(face.face.get(), 0, 0, nullptr, nullptr);
    std::vector<hb_color_t> colors(color_count);
    hb_ot_color_palette_get_colors(face.face.get(), 0, 0, &color_count, colors.data());

    auto scale = size / face.units_per_em;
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
    surface.push_transform(geom::scale(size / face.units_per_em, size / face.units_per_em));
    settings.svg_glyph_renderer({ bytes_of(svg), glyph, face.units_per_em, text_color }, surface);
    surface.pop();
    return true;
}

bool draw_picture(surface::Surface& surface, configure::SerializeSettings const& settings, Font::Face const& face, std::uint32_t glyph, float size)
{
    Blob png(hb_ot_color_glyph_reference_png(face.font.get(), glyph)); // the largest there is
    auto info = picture_info(bytes_of(png));
    auto box = face.box(glyph);
    if (!info || !box)
        return false;
    auto source = std::make_shared<GlyphPicture>(std::string(bytes_of(png)), info->size, !settings.avoid_device_color);
    surface.push_transform(geom::translation(box->left * size, box->top * size));
    surface.draw_image(graphics::image::Image::from_custom(std::move(source), graphics::image::AlphaUse::CutOut), { box->width() * size, box->height() * size });
    surface.pop();
    return true;
}

}

bool draw(surface::Surface& surface, configure::SerializeSettings const& settings, Font const& font, std::uint32_t glyph, float size, Rgb text_color)
{
    auto const& face = font.face();
    return draw_layers(surface, settings, face, glyph, size, text_color)
        || draw_svg(surface, settings, face, glyph, size, text_color)
        || draw_picture(surface, settings, face, glyph, size);
}

}
