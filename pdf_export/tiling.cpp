// A tile is a frame like any other. It is drawn into a stream of its own, which belongs to no page.
#include "pdf_export/paint.hpp"

namespace folvane::pdf_export {

Outcome<ConvertedPaint> tiling_paint(typst::Tiling const& tiling, PaintTarget const& target, ExportContext& context)
{
    namespace geom = pdf_builder::geom;
    using pdf_builder::graphics::paint::TilingPattern;
    auto const base = base_transform(tiling.relative, target);
    Size const step { tiling.size.width + tiling.spacing.width, tiling.size.height + tiling.spacing.height };
    if (!base || !can_be_drawn(step))
        return std::nullopt;

    auto surface = target.frame_context.surface.stream_builder();
    FrameContext tile { surface, { { .container_size = tiling.frame->size } } };
    TRY(draw_frame(tile, *tiling.frame, context));
    return std::make_shared<TilingPattern const>(TilingPattern {
        .stream = std::move(surface).finish(),
        .transform = geom::combined(geom::translation(tiling.offset.x, tiling.offset.y), *base),
        .width = static_cast<float>(step.width),
        .height = static_cast<float>(step.height),
    });
}

}
