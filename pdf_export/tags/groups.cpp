/*
 * Stores the groups of the tag tree and answers questions about their kinds. Groups refer to each
 * other by id, which is the index in a deque that only grows, so ids rise in the order of
 * creation. A group knows its parent from the time the tags are read, but becomes content of that
 * parent only when it is put among its nodes.
 */
#include "pdf_export/tags/groups.hpp"

#include "base/internal_fault.hpp"

#include <algorithm>

namespace folvane::pdf_export::tags {

namespace {

using enum GroupKind;

template <typename Kind> bool is_among(Kind kind, std::initializer_list<Kind> kinds) { return std::ranges::count(kinds, kind) != 0; }

}

void GroupBox::add(GroupBox const& other)
{
    // Once spread, a box stays spread: a box on page 1 and one on page 2 leave none, and a later
    // one on page 1 doesn't bring it back.
    is_spread = is_spread || other.is_spread || (box && other.box && box->page_index != other.box->page_index);
    if (is_spread)
        box.reset();
    else if (other.box)
        box = { other.box->page_index, geom::united(box.value_or(*other.box).rect, other.box->rect) };
}

bool carries_box(GroupKind kind) { return is_among(kind, { TableGroup, FigureBody, FigureCaption, ImageGroup, EquationGroup }); }
bool carries_language(GroupKind kind) { return !is_among(kind, { Artifact, LogicalParent, LogicalChild, FigureOuter, TextStyle, Passthrough }); }
bool is_transparent(GroupKind kind) { return is_among(kind, { LogicalParent, LogicalChild, ParagraphGroup, TextStyle, Passthrough }); }

SplitClass split_class(Group const& group)
{
    // A higher rank wins before the level is compared, so {2, 1} is split sooner than {1, 1}, and
    // that sooner than {1, 0}. What falls through gets rank 0 and can't be continued.
    auto const has_tag = [&](std::initializer_list<TagKind> kinds) { return group.kind == PrebuiltTag && is_among(group.tag->kind, kinds); };
    if (group.kind == TextStyle)
        return { 2, 2 };
    if (group.kind == Artifact || has_tag({ TagKind::Span, TagKind::Strong, TagKind::Em }))
        return { 2, 1 };
    if (group.kind == LinkGroup || has_tag({ TagKind::Link, TagKind::Reference, TagKind::Code }))
        return { 1, 1 };
    if (group.kind == ParagraphGroup || has_tag({ TagKind::P }))
        return { 1, 0 };
    return {};
}

GroupId Groups::add(Group group)
{
    groups_.push_back(std::move(group));
    return size() - 1;
}

GroupId Groups::continue_group(GroupId id, GroupId parent)
{
    auto const& group = (*this)[id];
    if (!split_class(group).can_be_continued())
        throw InternalFault("An element that can't be split was continued.");
    // The piece starts without nodes, box or language, since those belong to what is drawn in it.
    // It may end up with nothing inside, hence omit_when_empty.
    return add({ .kind = group.kind, .element = group.element, .tag = group.tag, .artifact_type = group.artifact_type, .parent = parent, .omit_when_empty = true });
}

GroupId Groups::generate(TagKind kind, GroupId parent)
{
    auto const id = add({ .kind = PrebuiltTag, .tag = tagging::Tag { kind } });
    push_child(parent, id);
    return id;
}

void Groups::push_child(GroupId parent, GroupId child)
{
    (*this)[parent].nodes.emplace_back(child);
    (*this)[child].parent = parent;
}

void Groups::prepend_group_nodes(GroupId parent, std::span<GroupId const> children)
{
    // Puts the children first in their given order. Their parent is not changed here, unlike in
    // push_child.
    auto& nodes = (*this)[parent].nodes;
    nodes.insert(nodes.begin(), children.begin(), children.end());
}

std::vector<GroupId> Groups::ancestors(GroupId id) const
{
    std::vector<GroupId> chain;
    for (std::optional next = id; next; next = (*this)[*next].parent)
        chain.push_back(*next);
    return chain;
}

GroupId Groups::effective_parent(GroupId id) const
{
    // The root has no parent, so value() throws for it. It isn't transparent either, which ends
    // the climb at the latest there.
    auto const parent = (*this)[id].parent.value();
    return is_transparent((*this)[parent].kind) ? effective_parent(parent) : parent;
}

}
