/*
 * Finds each closed group its place in the tree. hang_in takes a group whose content is complete
 * and hands it to the list, outline, table, grid or figure that holds it, or else to its direct
 * parent. Lists and outlines are arranged at once, with ListCtx and OutlineCtx remembering the
 * open item or sections between calls. Tables, grids and figures only collect their cells and
 * captions at first; finish_tables builds them when everything is known. It must run once, before
 * the tree is resolved, as a second run would add the rows again.
 */
#include "pdf_export/tags/tree.hpp"

#include "base/internal_fault.hpp"

#include <algorithm>

namespace folvane::pdf_export::tags {

namespace {

using enum GroupKind;

void hang_in_description(Tree& tree, GroupId description, GroupId holder)
{
    auto& groups = tree.groups;
    // Takes the label out of the map, so that it is used once. The handle is empty if the
    // description has no label.
    auto const label = tree.term_labels.extract(description);
    // Outside a list there is no item to fill, so the label goes to the front of the description
    // itself.
    if (groups[holder].kind != ListGroup) {
        if (label)
            groups.prepend_group_nodes(description, { &label.mapped(), 1 });
        return groups.push_child(*groups[description].parent, description);
    }
    // The label goes first because it opens the item that push_body then takes.
    if (label)
        tree.lists[holder].push_label(groups, holder, label.mapped());
    tree.lists[holder].push_body(groups, holder, description);
}

// Some groups have a place of their own in what holds them. False for all others.
bool hang_in_holder(Tree& tree, GroupId id, GroupId holder)
{
    // The holder is the effective parent, which may lie further out than the direct one; a link's
    // Reference goes into the direct parent. A term's label only waits in term_labels until its
    // description closes. A second label for the same description is refused there and so ends up
    // in its direct parent.
    auto& groups = tree.groups;
    auto const is = [&](GroupKind kind, GroupKind within) { return groups[id].kind == kind && groups[holder].kind == within; };
    if (is(OutlineEntry, Outline))
        tree.outlines[holder].insert_entry(groups, holder, id);
    else if (is(LinkGroup, OutlineEntry))
        groups.push_child(groups.generate(TagKind::Reference, *groups[id].parent), id);
    else if (is(TableCellGroup, TableGroup))
        tree.grids.at(holder).insert(groups[id].as<structure::TableCell>().place, id);
    else if (is(GridCellGroup, GridGroup))
        tree.grids.at(holder).insert(groups[id].as<structure::GridCell>().place, id);
    else if (is(ListItemLabel, ListGroup))
        tree.lists[holder].push_label(groups, holder, id);
    else if (is(ListItemBody, ListGroup))
        tree.lists[holder].push_body(groups, holder, id);
    else if (is(BibEntryGroup, ListGroup))
        tree.lists[holder].push_bib_entry(groups, holder, id);
    else if (is(FigureCaption, FigureBody))
        tree.figures[holder].captions.push_back(id);
    else
        return is(TermsItemLabel, TermsItemBody) && tree.term_labels.try_emplace(holder, id).second;
    return true;
}

// The one thing that a group holds, however it is wrapped.
std::optional<GroupId> single_child(Groups const& groups, GroupId id)
{
    // Empty for no node, for several, and for a lone leaf. Transparent groups are looked through,
    // however deep they are nested.
    auto const& nodes = groups[id].nodes;
    auto const* child = nodes.size() == 1 ? std::get_if<GroupId>(&nodes.front()) : nullptr;
    if (!child)
        return std::nullopt;
    return is_transparent(groups[*child].kind) ? single_child(groups, *child) : *child;
}

// A figure that only wraps a picture or a table adds nothing to it.
void finish_figure(Groups& groups, GroupId id, FigureCtx const& figure)
{
    auto& body = groups[id];
    auto const& alt = body.as<structure::Figure>().alt;
    // An alt text needs an element to sit on, so such a figure gets its own tag even around a
    // single picture.
    auto const content = alt ? std::nullopt : single_child(groups, id);
    if (!content) {
        auto const holds_groups = std::ranges::any_of(body.nodes, [](TagNode const& node) { return std::holds_alternative<GroupId>(node); });
        body.tag = tagging::Tag { alt || !holds_groups ? TagKind::Figure : TagKind::Div };
        body.tag->attributes.set(tagging::attribute::alt_text, alt);
        body.tag->attributes.insert(tagging::attribute::placement, tagging::Placement::Block);
    }
    auto const is_table = content && groups[*content].kind == TableGroup;
    // Captions of a table go into the table itself, before its rows. Others go into the outer
    // group, which gets a Div only if there are captions to hold together with the content.
    groups.prepend_group_nodes(is_table ? *content : figure.outer, figure.captions);
    if (!is_table && !figure.captions.empty())
        groups[figure.outer].tag = tagging::Tag { TagKind::Div };
}

}

void ListCtx::push_label(Groups& groups, GroupId list, GroupId label)
{
    // An item still open here has a label but no body, so it gets an empty one before the next
    // item starts.
    if (open_item_)
        groups.generate(TagKind::LBody, *open_item_);
    open_item_ = groups.generate(TagKind::LI, list);
    groups.push_child(*open_item_, label);
}

void ListCtx::push_body(Groups& groups, GroupId list, GroupId body)
{
    groups.push_child(take_item(groups, list), body);
    // A list at the very end of an item is the next level of the outer list.
    auto& nodes = groups[body].nodes;
    // From an item with text and then a list, the text stays in the LBody and the inner list
    // follows the LI in the outer list. The id is read through a pointer into nodes, so pop_back
    // has to come last.
    if (auto const* last = nodes.empty() ? nullptr : std::get_if<GroupId>(&nodes.back()); last && groups[*last].kind == ListGroup) {
        groups.push_child(list, *last);
        nodes.pop_back();
    }
}

void ListCtx::push_bib_entry(Groups& groups, GroupId list, GroupId entry)
{
    groups.push_child(groups.generate(TagKind::LBody, take_item(groups, list)), entry);
}

GroupId ListCtx::take_item(Groups& groups, GroupId list)
{
    // Emptying open_item_ closes the item, so that the next body can't land in it. A body without
    // a label gets a new item with an empty Lbl.
    if (open_item_)
        return *std::exchange(open_item_, std::nullopt);
    auto const item = groups.generate(TagKind::LI, list);
    groups.generate(TagKind::Lbl, item);
    return item;
}

void OutlineCtx::insert_entry(Groups& groups, GroupId outline, GroupId entry)
{
    // Level 0 counts as 1, which also keeps the unsigned subtraction from wrapping. A first entry
    // of level 3 opens two nested TOCs and goes into the inner one; a following entry of level 2
    // closes that one and goes into the outer.
    auto const depth = std::max<std::uint64_t>(groups[entry].as<structure::OutlineEntry>().level, 1) - 1;
    auto const innermost = [&] { return sections_.empty() ? outline : sections_.back(); };
    while (sections_.size() < depth)
        sections_.push_back(groups.generate(TagKind::TOC, innermost()));
    // Only ever shrinks, as the loop above has already made the list at least this long.
    sections_.resize(depth);
    groups.push_child(innermost(), entry);
}

void Tree::hang_in(GroupId id)
{
    auto& group = groups[id];
    if (!group.parent)
        throw InternalFault("The root of the tag tree was closed.");
    if (group.logical_parent && groups[*group.logical_parent].kind == LogicalParent)
        return; // its note or float collects it, sooner or later
    // Children assigned to this group from elsewhere are added behind its own nodes before it is
    // placed.
    if (auto const children = logical_children.find(id); children != logical_children.end())
        group.nodes.insert(group.nodes.end(), children->second.begin(), children->second.end());

    if (group.kind == FigureBody) {
        // The entry may already exist, as captions that closed before the body were recorded in
        // it; only outer is set.
        auto const outer = figures[id].outer = groups.add({ .kind = FigureOuter, .element = group.element });
        groups.push_child(*group.parent, outer);
        groups.push_child(outer, id);
    } else if (group.kind == TermsItemBody) {
        hang_in_description(*this, id, groups.effective_parent(id));
    } else if (!hang_in_holder(*this, id, groups.effective_parent(id))) {
        groups.push_child(*group.parent, id);
    }
}

void Tree::finish_tables()
{
    for (auto const& [id, figure] : figures)
        finish_figure(groups, id, figure);
    // Counts tables but not grids, from 1 on, and becomes part of the ids of header cells, so it
    // must differ for each table.
    std::size_t tables = 0;
    for (auto const& [id, slots] : grids) {
        if (groups[id].kind == TableGroup)
            finish_table(groups, id, slots, ++tables);
        else
            for (auto const cell : slots.cells())
                groups.push_child(id, cell);
    }
}

}
