/*
 * Walks through the items of a frame in order and sends each to the function for its kind. While
 * an item is drawn, a state of its own lies on top of the stack in the frame context, and a group
 * changes that state before its content is drawn. Marks draw nothing, and tags go to the tagger.
 */
#include "base/match.hpp"
#include "pdf_builder/geom.hpp"
#include "pdf_export/items.hpp"

namespace folvane::pdf_export {

namespace {

namespace geom = pdf_builder::geom;

Drawn draw_group(FrameContext& frame_context, typst::Group const& group, ExportContext& context)
{
    // This is the copy that draw_frame pushed for the group, so the changes end with its pop.
    auto& state = frame_context.states.back();
    state.transform = geom::combined(group.transform, state.transform);
    // Comes after the transforms are combined, so that the container's place includes the group's
    // own transform.
    if (group.is_container)
        state = { state.transform, state.transform, group.frame->size };
    if (!group.logical_parent)
        return draw_clipped_group(frame_context, group, context);

    context.tags.enter_logical_child(frame_context);
    TRY(draw_clipped_group(frame_context, group, context));
    context.tags.leave_logical_child(frame_context);
    return {};
}

}

Drawn draw_frame(FrameContext& frame_context, typst::Frame const& frame, ExportContext& context)
{
    auto const draw = Match {
        [&](typst::Group const& group) { return draw_group(frame_context, group, context); },
        [&](typst::ShapeItem const& shape) { return draw_shape(frame_context, shape, context, tags::ArtifactType::Layout); },
        [&](typst::TextItem const& text) { return draw_text(frame_context, text, context); },
        [&](typst::ImageItem const& picture) { return draw_picture(frame_context, picture, context); },
        [&](typst::LinkItem const& link) { return add_link(frame_context, link, context); },
        [](typst::MarkItem const&) { return Drawn {}; },
        [&](typst::TagItem const&) { return context.tags.pass_tag(frame_context), Drawn {}; },
    };
    for (auto const& item : frame.items) {
        auto state = frame_context.state();
        // The item's offset applies first: at (10, 20) in a frame moved by (100, 50), it lands at
        // (110, 70).
        state.transform = geom::combined(geom::translation(item.at.x, item.at.y), state.transform);
        frame_context.states.push_back(state);
        auto const drawn = std::visit(draw, item.kind);
        // Popped before the result is looked at, so that a failure leaves the stack balanced.
        frame_context.states.pop_back();
        if (!drawn)
            return drawn;
    }
    return {};
}

}
