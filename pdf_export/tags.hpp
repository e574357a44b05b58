// The structure of a tagged export. A first pass over the tags of all pages makes a group for each element. While the
// pages are drawn, the groups gather what is marked on them and are hung into each other. At the end they are resolved
// into the tree that the builder writes. Without tagging, and inside a tile, nothing is marked.
#pragma once

#include "pdf_builder/interchange/tagging.hpp"
#include "pdf_export/convert.hpp"
#include "pdf_export/frame_context.hpp"

#include <memory>
#include <optional>

namespace folvane::pdf_export::tags {

using pdf_builder::interchange::tagging::ArtifactType;
class Walk;

class Tagger {
public:
    Tagger() = default; // tags nothing
    Tagger(typst::Document const& document, convert::PdfExportOptions const& options); // both outlive it

    // The drawing tells of every tag, and of every frame with a logical parent, in the order of the pages.
    void pass_tag(FrameContext& frame_context);
    void enter_logical_child(FrameContext& frame_context);
    void leave_logical_child(FrameContext& frame_context);

    // Marked content can't reach from one page to the next.
    void suspend_artifact(FrameContext& frame_context);
    void resume_artifact(FrameContext& frame_context);

    using Marked = std::optional<MarkedContentGuard>; // the item is drawn while this lives
    [[nodiscard]] Marked mark_text(FrameContext& frame_context, typst::TextItem const& text);
    [[nodiscard]] Marked mark_picture(FrameContext& frame_context, typst::ImageItem const& picture);
    [[nodiscard]] Marked mark_shape(FrameContext& frame_context, typst::ShapeItem const& shape, ArtifactType type);
    void add_annotation(FrameContext& frame_context, pdf_builder::interactive::LinkAnnotation link);

    Outcome<pdf_builder::interchange::tagging::TagTree> finish(); // or all that is wrong with the structure

private:
    Walk* walk_on(FrameContext const& frame_context) const { return frame_context.in_tiling() ? nullptr : walk_.get(); }
    std::shared_ptr<Walk> walk_;
};

}
