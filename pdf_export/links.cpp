/*
 * Turns a link on a page into an annotation that leads to a web address or to a place in the same
 * file. The annotation goes through the tagger. A link without a usable target or area is left out
 * without an error.
 */
#include "pdf_builder/geom.hpp"
#include "pdf_export/items.hpp"

namespace folvane::pdf_export {

namespace {

namespace interactive = pdf_builder::interactive;

std::optional<interactive::Target> target_of(typst::LinkItem const& link, ExportContext const& context)
{
    if (auto const* address = std::get_if<std::string>(&link.target))
        return interactive::Action { interactive::Action::Uri { *address } };
    auto const place = context.places.of_locations.find(std::get<typst::Location>(link.target));
    if (place == context.places.of_locations.end() || !place->second) // a part of the book that these pages don't hold
        return std::nullopt;
    return interactive::Destination { *place->second };
}

}

Drawn add_link(FrameContext& frame_context, typst::LinkItem const& link, ExportContext& context)
{
    namespace geom = pdf_builder::geom;
    // Stands before the look at the target, so that under PDF/UA even a link that leads nowhere is
    // refused in a tile. Otherwise such a link is dropped below, as a tile has no page to hold it.
    if (frame_context.in_tiling() && context.options.pdf_ua)
        return std::unexpected(Diagnostics { { {}, "PDF/UA-1 error: a link was used within a tiling" } });
    auto const box = geom::Rect::from_edges(0, 0, link.size.width, link.size.height);
    auto const target = target_of(link, context);
    if (!box || !target || frame_context.in_tiling())
        return {};
    // An annotation lies on the page, outside the surface's transforms, so its corners are mapped
    // here.
    auto const [left, top, right, bottom] = geom::mapped(*box, frame_context.state().transform);
    if (auto const rect = geom::Rect::from_edges(left, top, right, bottom))
        context.tags.add_annotation(frame_context, { .rect = *rect, .target = *target });
    return {};
}

}
