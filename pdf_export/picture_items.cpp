#include "base/drawing.hpp"
#include "pdf_builder/geom.hpp"
#include "pdf_export/items.hpp"

namespace folvane::pdf_export {

namespace {

namespace geom = pdf_builder::geom;

struct Upright {
    Transform turn; // from the picture as it is stored to its box on the page
    Size stored; // the box before the turn
};

Upright upright(int orientation, Size box)
{
    auto const [w, h] = box;
    switch (orientation) {
    case 2:
        return { { .sx = -1, .tx = w }, box };
    case 3:
        return { { .sx = -1, .sy = -1, .tx = w, .ty = h }, box };
    case 4:
        return { { .sy = -1, .ty = h }, box };
    case 5:
        return { { .sx = 0, .kx = 1, .ky = 1, .sy = 0 }, { h, w } };
    case 6:
        return { { .sx = 0, .kx = -1, .ky = 1, .sy = 0, .tx = w }, { h, w } };
    case 7:
        return { { .sx = 0, .kx = -1, .ky = -1, .sy = 0, .tx = w, .ty = h }, { h, w } };
    case 8:
        return { { .sx = 0, .kx = 1, .ky = -1, .sy = 0, .ty = h }, { h, w } };
    default:
        return { {}, box };
    }
}

Drawn fail_at(typst::ImageItem const& picture, Error const& error)
{
    return std::unexpected(Diagnostics { { picture.span, "failed to process image (" + full_text(error) + ")" } });
}

}

Drawn draw_picture(FrameContext& frame_context, typst::ImageItem const& picture, ExportContext& context)
{
    if (!can_be_drawn(picture.size))
        return {};
    auto& surface = frame_context.surface;
    ItemGuard const item(frame_context, picture.span);
    context.picture_spans.insert(builder_location(picture.span));
    auto const marked = context.tags.mark_picture(frame_context, picture);

    if (context.pictures.goes_in_as_page(*picture.image)) {
        auto const page = context.pictures.drawing(*picture.image, picture.size);
        if (!page)
            return fail_at(picture, page.error());
        surface.draw_pdf_page(*page, picture.size, drawing::is_svg(*picture.image->drawing) ? 0 : picture.page_index);
        return {};
    }
    auto const raster = context.pictures.raster(picture);
    if (!raster)
        return fail_at(picture, raster.error());
    auto const [turn, stored] = upright(raster->orientation, picture.size);
    surface.push_transform(turn);
    PopGuard const pop(surface);
    surface.draw_image(raster->image, stored);
    return {};
}

}
