#include "base/match.hpp"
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
    auto const [width, height] = rect.size;
    auto const box = geom::Rect::from_edges(0, 0, std::abs(width), std::abs(height));
    if (!box)
        return std::nullopt;
    auto const path = geom::PathBuilder().rect(*box).finish();
    return path ? path->mapped(geom::scale(std::copysign(1, width), std::copysign(1, height))) : std::nullopt;
}

std::optional<geom::Path> path_of(typst::Line const& line) { return geom::PathBuilder().move_to({}).line_to(line.to).finish(); }

}

void draw_shape(FrameContext& frame_context, typst::ShapeItem const& shape)
{
    auto const path = std::visit([](auto const& geometry) { return path_of(geometry); }, shape.shape);
    auto const has_stroke = shape.stroke && shape.stroke->thickness > 0;
    if (!path || (!shape.fill && !has_stroke))
        return;

    auto& surface = frame_context.page.surface();
    surface.push_transform(frame_context.transforms.back());
    PopGuard const pop(surface);
    // Both are set each time: what the shape before has left must not show on this one.
    surface.set_fill(shape.fill ? std::optional(convert_fill(*shape.fill, shape.rule)) : std::nullopt);
    surface.set_stroke(has_stroke ? std::optional(convert_stroke(*shape.stroke)) : std::nullopt);
    surface.draw_path(*path);
}

Drawn draw_clipped_group(FrameContext& frame_context, typst::Group const& group, ExportContext& context)
{
    auto clip = group.clip ? path_of(*group.clip) : std::nullopt;
    if (clip)
        clip = clip->mapped(frame_context.transforms.back());
    if (!clip)
        return draw_frame(frame_context, *group.frame, context);

    auto& surface = frame_context.page.surface();
    surface.push_clip_path(*clip, pdf_builder::graphics::paint::FillRule::NonZero);
    PopGuard const pop(surface);
    return draw_frame(frame_context, *group.frame, context);
}

}
