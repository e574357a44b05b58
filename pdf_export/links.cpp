#include "pdf_builder/geom.hpp"
#include "pdf_export/items.hpp"

namespace folvane::pdf_export {

namespace {

namespace interactive = pdf_builder::interactive;

std::optional<interactive::Target> target_of(typst::LinkItem const& link, ExportContext const& context)
{
    if (auto const* address = std::get_if<std::string>(&link.target))
        return interactive::Action { interactive::Action::Uri { *address } };
    auto const place = context.places.find(std::get<typst::Location>(link.target));
    if (place == context.places.end()) // a part of the book that these pages don't hold
        return std::nullopt;
    return interactive::Destination { interactive::XyzDestination { place->second.page_index, place->second.at } };
}

}

void add_link(FrameContext& frame_context, typst::LinkItem const& link, ExportContext const& context)
{
    namespace geom = pdf_builder::geom;
    auto const box = geom::Rect::from_edges(0, 0, link.size.width, link.size.height);
    auto const target = target_of(link, context);
    if (!box || !target)
        return;
    auto const [left, top, right, bottom] = geom::mapped(*box, frame_context.transforms.back());
    if (auto const rect = geom::Rect::from_edges(left, top, right, bottom))
        frame_context.page.add_annotation({ .rect = *rect, .target = *target });
}

}
