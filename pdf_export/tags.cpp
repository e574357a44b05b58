/*
 * Connects the drawing of pages with the walk over the tag tree. The constructor builds the tree
 * up front and wraps it in a Walk; the calls made while drawing are passed on to it, and finish
 * resolves what it has gathered. Each of the calls made while drawing first asks walk_on, so a
 * default Tagger and a tile leave the walk untouched. The mark functions return a guard that has
 * to live as long as the item is being drawn.
 */
#include "pdf_export/tags.hpp"

#include "pdf_export/shape_bounds.hpp"
#include "pdf_export/tags/build.hpp"
#include "pdf_export/tags/resolve.hpp"
#include "pdf_export/tags/walk.hpp"

namespace folvane::pdf_export::tags {

namespace {

// From the usual descender to the usual ascender.
geom::Rect text_bounds(typst::TextItem const& text)
{
    double width = 0;
    for (auto const& glyph : text.glyphs)
        width += glyph.x_advance;
    // Advances are in units of the text size, and y runs downwards from the baseline. At size 10,
    // glyphs with advances of 0.5 and 0.6 give the box 0, -8, 11, 2.
    return { 0, -0.8 * text.size, width * text.size, 0.2 * text.size };
}

Tagger::Marked until_it_ends(FrameContext& frame_context) { return Tagger::Marked(std::in_place, frame_context.surface); }

}

Tagger::Tagger(typst::Document const& document, convert::PdfExportOptions const& options)
    : walk_(std::make_shared<Walk>(build_tree(document, options)))
{
}

void Tagger::pass_tag(FrameContext& frame_context)
{
    if (auto* walk = walk_on(frame_context))
        walk->step(frame_context);
}

void Tagger::enter_logical_child(FrameContext& frame_context)
{
    if (auto* walk = walk_on(frame_context))
        walk->enter_logical_child(frame_context);
}

void Tagger::leave_logical_child(FrameContext& frame_context)
{
    if (auto* walk = walk_on(frame_context))
        walk->leave_logical_child(frame_context);
}

void Tagger::suspend_artifact(FrameContext& frame_context)
{
    if (auto* walk = walk_on(frame_context))
        walk->suspend_artifact(frame_context);
}

void Tagger::resume_artifact(FrameContext& frame_context)
{
    if (auto* walk = walk_on(frame_context))
        walk->resume_artifact(frame_context);
}

Tagger::Marked Tagger::mark_text(FrameContext& frame_context, typst::TextItem const& text)
{
    auto* walk = walk_on(frame_context);
    if (!walk)
        return {};
    // The box grows before the test for an artifact, so text inside one is still reported to the
    // walk although it gets no mark of its own.
    walk->grow_box(frame_context, text_bounds(text));
    if (walk->is_in_artifact())
        return {};
    walk->start_text(frame_context, text);
    return until_it_ends(frame_context);
}

Tagger::Marked Tagger::mark_picture(FrameContext& frame_context, typst::ImageItem const& picture)
{
    auto* walk = walk_on(frame_context);
    if (!walk)
        return {};
    walk->grow_box(frame_context, { 0, 0, picture.size.width, picture.size.height });
    if (walk->is_in_artifact())
        return {};
    // The identifier of the marked content becomes a leaf of the current group, which is how the
    // tree finds the picture again.
    walk->add_leaf(frame_context.surface.start_tagged({ tagging::SpanTag { .alt_text = picture.alt } }));
    return until_it_ends(frame_context);
}

Tagger::Marked Tagger::mark_shape(FrameContext& frame_context, typst::ShapeItem const& shape, ArtifactType type)
{
    auto* walk = walk_on(frame_context);
    if (!walk)
        return {};
    walk->grow_box(frame_context, shape_bounds(shape, Extent::WithStroke));
    if (walk->is_in_artifact())
        return {};
    // Shapes are marked as artifacts, so no leaf is added to the tree. A type for which the walk
    // says that a box is needed is written as OtherArtifact instead.
    frame_context.surface.start_tagged({ tagging::Artifact { walk->needs_box(type) ? ArtifactType::OtherArtifact : type } });
    return until_it_ends(frame_context);
}

void Tagger::add_annotation(FrameContext& frame_context, pdf_builder::interactive::LinkAnnotation link)
{
    // Without a walk the link still has to work, so it goes straight to the page.
    if (auto* walk = walk_on(frame_context))
        walk->add_annotation(*frame_context.page, std::move(link));
    else
        frame_context.page->add_annotation(std::move(link));
}

// Needs the walk that the constructor with a document makes. It comes after the last page, when
// the groups have gathered all their content.
Outcome<tagging::TagTree> Tagger::finish() { return resolve_tree(walk_->tree()); }

}
