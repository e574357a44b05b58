/*
 * Draws runs of glyphs into a frame, and supplies the function that draws glyphs given as SVG. For
 * a run, the font comes first, then the paints, then the glyphs inside the guards of the item and
 * its marked content. Fonts and the glyph buffer live in the export context and are shared by the
 * texts of the export.
 */
#include "base/drawing.hpp"
#include "pdf_export/items.hpp"
#include "pdf_export/paint.hpp"

namespace folvane::pdf_export {

namespace {

std::expected<pdf_builder::text::Font, Diagnostics> font_of(typst::Font const& face, ExportContext& context)
{
    // Known by the address of the face, so a face is read once. A failure is not kept: the next
    // text in that font tries again.
    if (auto const known = context.fonts.find(&face); known != context.fonts.end())
        return known->second;
    auto font = pdf_builder::text::Font::read(face.file, face.face);
    if (!font)
        return std::unexpected(Diagnostics { { {}, "The font “" + face.info.family + "” cannot be put into the PDF: its file can't be read." } });
    return context.fonts.emplace(&face, *std::move(font)).first->second;
}

}

Drawn draw_text(FrameContext& frame_context, typst::TextItem const& text, ExportContext& context)
{
    auto const font = font_of(*text.font, context);
    if (!font)
        return std::unexpected(font.error());

    auto const shows = TRY(set_paints({ frame_context }, &text.fill, text.stroke.get(), context));
    if (!shows || text.glyphs.empty())
        return {};
    // Filled only after the paints are set, because a tile is drawn with the same context and its
    // texts may use this buffer too.
    auto& glyphs = context.glyphs;
    glyphs.clear();
    for (auto const& glyph : text.glyphs)
        glyphs.push_back({ .id = glyph.id, .begin = glyph.begin, .end = glyph.end, .x_advance = glyph.x_advance, .x_offset = glyph.x_offset, .y_offset = glyph.y_offset });
    ItemGuard const item(frame_context, text.span);
    auto const marked = context.tags.mark_text(frame_context, text);
    frame_context.surface.draw_glyph_run({}, glyphs, *font, text.text, static_cast<float>(text.size));
    return {};
}

// The returned function holds its own copy of the flag, so it may outlive this call. A glyph
// without a picture draws nothing.
pdf_builder::configure::SvgGlyphRenderer svg_glyph_renderer(bool in_color)
{
    namespace image = pdf_builder::graphics::image;
    return [in_color](pdf_builder::configure::SvgGlyph const& glyph, pdf_builder::surface::Surface& surface) {
        auto const [red, green, blue] = glyph.text_color;
        auto const picture = drawing::glyph_to_pixels(glyph.svg, glyph.id, glyph.units_per_em, { red, green, blue });
        if (!picture)
            return;
        surface.push_transform(pdf_builder::geom::translation(picture->at.x, picture->at.y));
        PopGuard const pop(surface);
        surface.draw_image(image::Image::cut_out(picture->pixels, in_color ? image::ColorKind::Rgb : image::ColorKind::Luma), picture->size);
    };
}

}
