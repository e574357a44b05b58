// One function for each kind of thing on a page. The last state of the frame context maps it to the page.
#pragma once

#include "pdf_export/context.hpp"

namespace folvane::pdf_export {

Drawn draw_shape(FrameContext& frame_context, typst::ShapeItem const& shape, ExportContext& context, tags::ArtifactType artifact);
Drawn draw_clipped_group(FrameContext& frame_context, typst::Group const& group, ExportContext& context);
Drawn draw_text(FrameContext& frame_context, typst::TextItem const& text, ExportContext& context);
Drawn draw_picture(FrameContext& frame_context, typst::ImageItem const& picture, ExportContext& context);
Drawn add_link(FrameContext& frame_context, typst::LinkItem const& link, ExportContext& context);

pdf_builder::configure::SvgGlyphRenderer svg_glyph_renderer(bool in_color); // else in grey

}
