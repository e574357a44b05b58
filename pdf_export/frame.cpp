#include "base/match.hpp"
#include "pdf_builder/geom.hpp"
#include "pdf_export/items.hpp"

namespace folvane::pdf_export {

namespace geom = pdf_builder::geom;

Drawn draw_frame(FrameContext& frame_context, typst::Frame const& frame, ExportContext& context)
{
    auto const draw = Match {
        [&](typst::Group const& group) -> Drawn {
            frame_context.transforms.back() = geom::combined(group.transform, frame_context.transforms.back());
            return draw_clipped_group(frame_context, group, context);
        },
        [&](typst::ShapeItem const& shape) -> Drawn { return draw_shape(frame_context, shape), Drawn {}; },
        [&](typst::TextItem const& text) { return draw_text(frame_context, text, context); },
        [&](typst::ImageItem const& picture) { return draw_picture(frame_context, picture, context); },
        [&](typst::LinkItem const& link) -> Drawn { return add_link(frame_context, link, context), Drawn {}; },
        [](typst::MarkItem const&) { return Drawn {}; },
        [](typst::TagItem const&) { return Drawn {}; },
    };
    for (auto const& item : frame.items) {
        frame_context.transforms.push_back(geom::combined(geom::translation(item.at.x, item.at.y), frame_context.transforms.back()));
        auto const drawn = std::visit(draw, item.kind);
        frame_context.transforms.pop_back();
        if (!drawn)
            return drawn;
    }
    return {};
}

std::uint64_t builder_location(typst::Span span) { return std::uint64_t { span.begin } << 32 | span.end; }
typst::Span source_span(std::uint64_t location) { return { static_cast<std::uint32_t>(location >> 32), static_cast<std::uint32_t>(location) }; }

}
