#include "pdf_export/items.hpp"
#include "pdf_export/paint.hpp"

namespace folvane::pdf_export {

namespace {

std::expected<pdf_builder::text::Font, Diagnostics> font_of(typst::Font const& face, ExportContext& context)
{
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

    std::vector<pdf_builder::text::Glyph> glyphs;
    glyphs.reserve(text.glyphs.size());
    for (auto const& glyph : text.glyphs)
        glyphs.push_back({ .id = glyph.id, .begin = glyph.begin, .end = glyph.end, .x_advance = glyph.x_advance, .x_offset = glyph.x_offset, .y_offset = glyph.y_offset });

    auto& surface = frame_context.page.surface();
    surface.push_transform(frame_context.transforms.back());
    PopGuard const pop(surface);
    surface.set_fill(convert_fill(text.fill, typst::FillRule::NonZero));
    surface.set_stroke(std::nullopt);
    surface.draw_glyph_run({}, glyphs, *font, text.text, static_cast<float>(text.size));
    return {};
}

}
