/*
 * Moves through the groups in time with the drawing. A step closes the groups that were left and
 * enters the new ones, while the topmost scope keeps the boxes, text styles and artifact that
 * apply to what is drawn next. Leaves, texts and annotations then go to the current group or one
 * around it. The position only moves forward by one, so the calls must come in the same order as
 * the steps were recorded in the tree.
 */
#include "pdf_export/tags/walk.hpp"

#include <algorithm>
#include <ranges>

namespace folvane::pdf_export::tags {

// The language is read from tree_, which is declared first and so is already built. The copy keeps
// the document's own language even if a text later fills in that of the root.
Walk::Walk(Tree tree)
    : tree_(std::move(tree))
    , document_language_(tree_.groups[root_group].language)
{
}

void Walk::step(FrameContext& frame_context)
{
    auto const from = current();
    ++position_;
    compound_step(frame_context, from, current());
}

// Up to the nearest group that both share, and down from there. Mostly that is one group; where tags cross, several.
void Walk::compound_step(FrameContext& frame_context, GroupId from, GroupId to)
{
    // The list runs from the group itself out to the root. Say D lies in B, B and C lie in A: from
    // D to C, D and B are closed, [C, A, root] is cut at A, and only C is entered.
    auto entered = tree_.groups.ancestors(to);
    while (std::ranges::count(entered, from) == 0)
        from = close_group(frame_context, from);
    entered.erase(std::ranges::find(entered, from), entered.end());
    for (auto const id : entered | std::views::reverse)
        enter_group(frame_context, id);
}

void Walk::enter_group(FrameContext& frame_context, GroupId id)
{
    auto& scope = scopes_.back();
    auto const kind = tree_.groups[id].kind;
    if (carries_box(kind))
        scope.boxes.push_back(id);
    if (kind == GroupKind::TextStyle)
        scope.text_styles.push_back(id);
    // An artifact inside another opens nothing, as marked content is already open for the outer
    // one.
    if (kind == GroupKind::Artifact && !scope.artifact) {
        scope.artifact = id;
        resume_artifact(frame_context);
    }
}

GroupId Walk::close_group(FrameContext& frame_context, GroupId id)
{
    auto& scope = scopes_.back();
    if (scope.artifact == id) {
        suspend_artifact(frame_context);
        scope.artifact.reset();
    }
    std::erase(scope.boxes, id);
    std::erase(scope.text_styles, id);
    // Read before the group is hung in, which may change its parent.
    auto const parent = tree_.groups[id].parent;
    tree_.hang_in(id);
    return *parent;
}

// The content belongs to another place in the tree than the frame around it. So the outer artifact
// is paused, and an empty scope is filled from the root down with the groups of the new place.
void Walk::enter_logical_child(FrameContext& frame_context)
{
    suspend_artifact(frame_context);
    scopes_.emplace_back();
    ++position_;
    auto const around = tree_.groups.ancestors(current());
    for (auto const id : around | std::views::reverse)
        enter_group(frame_context, id);
}

// Closing the current group ends its artifact if it opened one and clears it from the scope. The
// suspend after it therefore only ends an artifact from further out, and nothing is ended twice.
// The outer artifact can resume only once the inner scope is gone.
void Walk::leave_logical_child(FrameContext& frame_context)
{
    close_group(frame_context, current());
    suspend_artifact(frame_context);
    scopes_.pop_back();
    ++position_;
    resume_artifact(frame_context);
}

void Walk::suspend_artifact(FrameContext& frame_context)
{
    if (is_in_artifact())
        frame_context.surface.end_tagged();
}

void Walk::resume_artifact(FrameContext& frame_context)
{
    if (!is_in_artifact())
        return;
    auto const& group = tree_.groups[*scopes_.back().artifact];
    tagging::Artifact artifact { group.artifact_type };
    // The box is the size of the outermost frame, not the bounds of the artifact itself.
    if (auto const page = frame_context.states.front().container_size; needs_box(artifact.type))
        artifact.bbox = { 0, 0, page.width, page.height };
    frame_context.surface.set_location(builder_location(group.span()));
    frame_context.surface.start_tagged({ artifact });
    frame_context.surface.reset_location();
}

bool Walk::needs_box(tagging::ArtifactType type) const
{
    return type == tagging::ArtifactType::Background && tree_.options.pdf_version == pdf_builder::configure::PdfVersion::Pdf17;
}

void Walk::grow_box(FrameContext const& frame_context, geom::Rect const& bounds)
{
    auto const& boxes = scopes_.back().boxes;
    if (!tree_.options.pdf_ua || boxes.empty())
        return;
    auto const [left, top, right, bottom] = geom::mapped(bounds, frame_context.state().transform);
    // Only the innermost group with a box grows here. Edges that make no rectangle leave it as it
    // was.
    if (auto const rect = geom::Rect::from_edges(left, top, right, bottom))
        tree_.groups[boxes.back()].box.add({ tagging::BBox { frame_context.page_index, *rect } });
}

void Walk::add_leaf(tagging::Identifier content) { tree_.groups[current()].nodes.emplace_back(content); }

// A group has the language of its first text. A run in another one says so itself.
std::optional<std::string> Walk::language_to_name(typst::TextItem const& text)
{
    auto const& language = text.language.empty() ? document_language_ : text.language;
    auto* group = &tree_.groups[current()];
    // Goes up by the logical parent where there is one, so a note takes its language from where it
    // belongs. If a paragraph's first text is “de”, the paragraph becomes “de” and nothing is
    // named; a later “en” run in it returns “en”.
    while (!carries_language(group->kind))
        group = &tree_.groups[group->logical_parent.value_or(*group->parent)];
    if (group->language.empty())
        group->language = language;
    return language.empty() || language == group->language ? std::nullopt : std::optional(language);
}

void Walk::start_text(FrameContext& frame_context, typst::TextItem const& text)
{
    TextAttributes attributes;
    bool tells_all = true;
    // With &= each style is still added after one has failed to fit. The list runs from the
    // outside in, so inner styles come last.
    for (auto const style : scopes_.back().text_styles)
        tells_all &= attributes.add(*tree_.groups[style].element, text.size);
    if (!tells_all && tree_.options.pdf_ua)
        tree_.diagnostics.push_back({ text.span, "PDF/UA-1 error: cannot combine underline, overline, or strike" });
    auto const content = frame_context.surface.start_tagged({ tagging::SpanTag { .lang = language_to_name(text) } });
    tree_.groups[current()].nodes.emplace_back(TextNode { content, attributes });
}

void Walk::add_annotation(pdf_builder::page::Page& page, pdf_builder::interactive::LinkAnnotation link)
{
    auto const around = tree_.groups.ancestors(current());
    auto const nearest = std::ranges::find(around, GroupKind::LinkGroup, [&](GroupId id) { return tree_.groups[id].kind; });
    if (nearest == around.end())
        return page.add_annotation(std::move(link));
    auto& group = tree_.groups[*nearest];
    link.location = builder_location(group.span());
    // Content in an artifact stays out of the structure, so its link goes on the page without a
    // tag. Otherwise the identifier that the page returns becomes a node of the link group.
    if (is_in_artifact())
        return page.add_annotation(std::move(link));
    link.alt = group.as<structure::Link>().alt;
    group.nodes.emplace_back(tagging::Identifier(page.add_tagged_annotation(std::move(link))));
}

}
