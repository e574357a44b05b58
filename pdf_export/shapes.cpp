/*
 * Draws shapes and clipped groups onto the surface of the frame context. Each geometry is turned
 * into a path by its own overload of path_of, which gives none when no path comes of it. A shape
 * is then marked for the tags, given its paints and drawn, in that order; a clip path is pushed
 * around the drawing of the whole inner frame.
 */
#include "pdf_builder/geom.hpp"
#include "pdf_export/items.hpp"
#include "pdf_export/paint.hpp"

#include <cmath>

namespace folvane::pdf_export {

namespace {

namespace geom = pdf_builder::geom;

std::optional<geom::Path> path_of(typst::Curve const& curve)
{
    geom::PathBuilder path;
    for (auto const& [kind, points] : curve) {
        switch (kind) {
        case typst::Segment::Kind::Move:
            path.move_to(points[0]);
            break;
        case typst::Segment::Kind::Line:
            path.line_to(points[0]);
            break;
        case typst::Segment::Kind::Cubic:
            path.cubic_to(points[0], points[1], points[2]);
            break;
        case typst::Segment::Kind::Close:
            path.close();
            break;
        }
    }
    return path.finish();
}

// A negative side runs to the left, or upwards.
std::optional<geom::Path> path_of(typst::Rect const& rect)
{
    // The box is built from the absolute sizes and then mirrored about the origin: a size of (-30,
    // 20) becomes a box of 30 by 20, scaled by (-1, 1), and so spans -30 to 0.
    auto const [width, height] = rect.size;
    auto const box = geom::Rect::from_edges(0, 0, std::abs(width), std::abs(height));
    if (!box)
        return std::nullopt;
    auto const path = geom::PathBuilder().rect(*box).finish();
    return path ? path->mapped(geom::scale(std::copysign(1, width), std::copysign(1, height))) : std::nullopt;
}

std::optional<geom::Path> path_of(typst::Line const& line) { return geom::PathBuilder().move_to({}).line_to(line.to).finish(); }

}

Drawn draw_shape(FrameContext& frame_context, typst::ShapeItem const& shape, ExportContext& context, tags::ArtifactType artifact)
{
    // Held by name until the function returns, because the mark has to stay open while the path is
    // drawn.
    auto const marked = context.tags.mark_shape(frame_context, shape, artifact);
    auto const path = std::visit([](auto const& geometry) { return path_of(geometry); }, shape.shape);
    if (!path)
        return {};
    auto const* fill = shape.fill ? &*shape.fill : nullptr;
    auto const* stroke = shape.stroke ? &*shape.stroke : nullptr;
    auto const shows = TRY(set_paints({ frame_context, &shape }, fill, stroke, context));
    if (shows) {
        ItemGuard const item(frame_context, shape.span);
        frame_context.surface.draw_path(*path);
    }
    return {};
}

Drawn draw_clipped_group(FrameContext& frame_context, typst::Group const& group, ExportContext& context)
{
    auto clip = group.clip ? path_of(*group.clip) : std::nullopt;
    // The clip is pushed with the transform of the current state already applied to its points. If
    // no path is left, the frame is drawn without a clip.
    if (clip)
        clip = clip->mapped(frame_context.state().transform);
    if (!clip)
        return draw_frame(frame_context, *group.frame, context);

    auto& surface = frame_context.surface;
    surface.push_clip_path(*clip, pdf_builder::graphics::paint::FillRule::NonZero);
    // Declared after the push and before the drawing, so it lives until draw_frame has returned,
    // also when that returns an error.
    PopGuard const pop(surface);
    return draw_frame(frame_context, *group.frame, context);
}

}
