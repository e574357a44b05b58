// One function for each kind of thing on a page. The last transform of the frame context maps it to the page.
#pragma once

#include "pdf_export/context.hpp"

namespace folvane::pdf_export {

void draw_shape(FrameContext& frame_context, typst::ShapeItem const& shape);
Drawn draw_clipped_group(FrameContext& frame_context, typst::Group const& group, ExportContext& context);
Drawn draw_text(FrameContext& frame_context, typst::TextItem const& text, ExportContext& context);
Drawn draw_picture(FrameContext& frame_context, typst::ImageItem const& picture, ExportContext& context);
void add_link(FrameContext& frame_context, typst::LinkItem const& link, ExportContext const& context);

}
