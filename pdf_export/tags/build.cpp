/*
 * Turns the tags of all pages into a tree of groups before drawing begins. TreeBuilder goes
 * through the frames in order, keeps a stack of open elements in level_, and notes in steps which
 * group is current after each tag and at both edges of a logical child. Tags may cross; then one
 * of the groups involved is continued by a second group, or a diagnostic is noted if none may be
 * split. Logical children are only collected on the way, since their parent may come later, and
 * are linked in finish, which has to run after the last page.
 */
#include "pdf_export/tags/build.hpp"

#include "base/internal_fault.hpp"
#include "pdf_export/tags/opening.hpp"

#include <algorithm>
#include <ranges>
#include <set>

namespace folvane::pdf_export::tags {

namespace {

using enum GroupKind;

struct OpenElement {
    typst::Location location;
    GroupId group;
    std::size_t step; // at which that group was entered
};

struct Level { // the pages, or one frame with a logical parent: the tags within each are balanced
    GroupId base = root_group;
    std::vector<OpenElement> open = {};
    // A multiset, because a location that is opened twice has to be closed twice.
    std::multiset<typst::Location> open_without_group = {};
};

bool can_be_logical_parent(Group const& group)
{
    // The kind is tested first, so the element is looked at only for the other groups.
    return group.kind == LogicalParent || std::holds_alternative<structure::TableCell>(group.element->kind)
        || std::holds_alternative<structure::GridCell>(group.element->kind);
}

typst::Diagnostic untitled(structure::Heading const& heading, typst::Span span)
{
    if (!heading.holds_context)
        return { span, "PDF/UA-1 error: heading title is empty" };
    return { span, "PDF/UA-1 error: heading title could not be determined",
        { "this seems to be caused by a context expression within the heading",
            "consider wrapping the entire heading in a context expression instead" } };
}

typst::Diagnostic split_up(typst::Span span, bool by_paragraph)
{
    typst::Diagnostic diagnostic { span, "invalid document structure, this element's PDF tag would be split up", { "please report this as a bug" } };
    if (by_paragraph)
        diagnostic.hints = { "this is probably caused by paragraph grouping", "maybe you've used a `parbreak`, `colbreak`, or `pagebreak`" };
    return diagnostic;
}

class TreeBuilder {
public:
    explicit TreeBuilder(Tree& tree)
        : tree_(tree)
        , groups_(tree.groups)
    {
    }

    // One step is noted for each tag, even for one that makes no group, and two for each logical
    // child. The order and the number of steps have to match what the drawing reports later. A
    // group without a logical parent adds no step, only those of the items within it.
    void visit(typst::Frame const& frame)
    {
        for (auto const& item : frame.items) {
            if (auto const* tag = std::get_if<typst::TagItem>(&item.kind)) {
                tag->element ? start_elem(tag->location, *tag->element) : end_elem(tag->location);
                tree_.steps.push_back(current());
            } else if (auto const* group = std::get_if<typst::Group>(&item.kind)) {
                group->logical_parent ? visit_logical_child(*group) : visit(*group->frame);
            }
        }
    }

    void finish()
    {
        check_that_all_is_closed();
        // Those that stay in place come last: whether their parent lies in an artifact shows only when the others have moved.
        for (auto const stays : { false, true })
            for (auto const& [child, parent] : logical_children_)
                if (auto const found = located_.find(parent.location); found != located_.end()) {
                    // A parent that is a cell takes its frames in the first round, whatever
                    // stays_in_place says.
                    if (stays == (parent.stays_in_place && groups_[found->second].kind == LogicalParent))
                        link(child, found->second, stays);
                }
        // The two rounds append out of order. Ids rise as groups are made, so sorting by id brings
        // back the order of the document.
        for (auto& [parent, children] : tree_.logical_children)
            std::ranges::sort(children);
    }

private:
    GroupId below(std::size_t index) const { return index == 0 ? level_.base : level_.open[index - 1].group; }
    GroupId current() const { return below(level_.open.size()); }

    void check_that_all_is_closed() const
    {
        if (!level_.open.empty() || !level_.open_without_group.empty())
            throw InternalFault("A tag was left open.");
    }

    void visit_logical_child(typst::Group const& frame)
    {
        auto const id = groups_.add({ .kind = LogicalChild, .parent = current() });
        logical_children_.emplace_back(id, *frame.logical_parent);
        // The frame gets a stack of its own, so a tag within it can't end an element that was
        // opened outside. The outer stack comes back only after the inner one was found empty.
        auto outer = std::exchange(level_, { id });
        tree_.steps.push_back(id);
        visit(*frame.frame);
        check_that_all_is_closed();
        level_ = std::move(outer);
        tree_.steps.push_back(current());
    }

    bool lies_within(GroupId id, GroupId outer) const
    {
        // Follows the parent and, where it differs, the logical parent too, since a child that
        // stays in place hangs below both. This ends at the root because link refuses whatever
        // would close a circle.
        auto const& group = groups_[id];
        auto const moved_only_in_reading = group.logical_parent && group.logical_parent != group.parent;
        return id == outer || (group.parent && lies_within(*group.parent, outer))
            || (moved_only_in_reading && lies_within(*group.logical_parent, outer));
    }

    // A frame that can't be read at its parent is read where it stands.
    void link(GroupId child, GroupId parent, bool stays_in_place)
    {
        auto const is_artifact = [&](GroupId id) { return groups_[id].kind == Artifact; };
        // A parent that lies within the child would make a circle. A parent in an artifact isn't
        // read, so a child that stays in place would be lost with it. In both cases the child
        // keeps the parent it got in visit_logical_child.
        if (lies_within(parent, child) || (stays_in_place && std::ranges::any_of(groups_.ancestors(parent), is_artifact)))
            return;
        groups_[child].logical_parent = parent;
        if (!stays_in_place)
            groups_[child].parent = parent;
        if (groups_[parent].kind == LogicalParent)
            tree_.logical_children[parent].push_back(child);
    }

    void start_elem(typst::Location location, typst::Element const& element)
    {
        auto group = group_for(element, groups_[current()].kind);
        if (!group) {
            level_.open_without_group.insert(location);
            return;
        }
        group->parent = current();
        auto const id = groups_.add(*std::move(group));
        // The step for this tag is pushed only after start_elem returns, so the size of steps is
        // the index it will get. end_misnested_reparent relies on that.
        level_.open.push_back({ location, id, tree_.steps.size() });

        if (can_be_logical_parent(groups_[id]))
            located_.try_emplace(location, id);
        if (auto const* table = std::get_if<structure::Table>(&element.kind))
            tree_.grids.try_emplace(id, table->columns, table->rows);
        if (auto const* grid = std::get_if<structure::Grid>(&element.kind))
            tree_.grids.try_emplace(id, grid->columns, grid->rows);
        if (auto const* heading = std::get_if<structure::Heading>(&element.kind); heading && heading->title.empty() && tree_.options.pdf_ua)
            tree_.diagnostics.push_back(untitled(*heading, element.span));
    }

    void end_elem(typst::Location location)
    {
        // Elements without a group take no part in the nesting, so they may cross others freely.
        if (level_.open_without_group.extract(location))
            return;
        auto& open = level_.open;
        // The search runs backwards to find the innermost opening of the location. base() points
        // one past the match, so it equals begin() only when nothing was found.
        auto const found = std::ranges::find(open | std::views::reverse, location, &OpenElement::location).base();
        if (found == open.begin())
            throw InternalFault("A tag ends an element that has not begun.");
        auto const index = static_cast<std::size_t>(found - open.begin()) - 1;
        auto const ended = open[index].group;
        open.erase(found - 1);

        auto const later = open | std::views::drop(index)
            | std::views::transform([&](OpenElement const& it) -> Group const& { return groups_[it.group]; });
        // What was opened after the ended element and is still open crosses it. If all of that
        // splits at least as readily, it is cut: when a link {1, 1} ends around an open strong {2,
        // 1}, the strong is continued. The other way round the link doesn't give way, so the
        // strong is cut instead. With nothing left open behind it, all_of holds and end_misnested
        // has nothing to do.
        auto const own = split_class(groups_[ended]);
        auto const gives_way = [&](Group const& group) { return split_class(group).can_be_continued() && split_class(group) >= own; };
        if (std::ranges::all_of(later, gives_way))
            end_misnested(index);
        else if (own.can_be_continued())
            end_misnested_reparent(ended, index);
        else
            tree_.diagnostics.push_back(split_up(groups_[ended].span(), std::ranges::count(later, ParagraphGroup, &Group::kind) != 0));
    }

    // The elements from `index` on end here too, and are continued behind the one that has ended.
    void end_misnested(std::size_t index)
    {
        for (; index < level_.open.size(); ++index) {
            // below(index) already gives the new piece of the element before, so the continued
            // groups are nested in each other as the old ones were.
            level_.open[index].group = groups_.continue_group(level_.open[index].group, below(index));
            level_.open[index].step = tree_.steps.size();
        }
    }

    // The elements from `index` on stay whole. The one that has ended is taken to have ended before them, and to have
    // been continued inside each of them.
    void end_misnested_reparent(GroupId ended, std::size_t index)
    {
        auto const& open = level_.open;
        // Say strong is 1, a link in it 2 and a closed group in the link 3, with the steps 1, 2,
        // 3, 2. When strong ends, 2 moves up to the root, 4 continues strong inside 2, 3 moves
        // into 4, and the steps become 1, 4, 3, 4. The step for the end tag is then 2 again.
        groups_[open[index].group].parent = below(index);
        for (; index < open.size(); ++index) {
            auto const whole = open[index].group;
            auto const piece = groups_.continue_group(ended, whole);
            auto const next = index + 1 < open.size() ? open[index + 1].group : root_group;
            // Children have higher ids than their parent, so those of the whole group lie between
            // it and the piece. The next open element stays directly below the whole one, as it
            // gets a piece of its own; root_group stands for no next one, since no id here is 0.
            for (auto id = whole + 1; id < piece; ++id)
                if (groups_[id].parent == whole && id != next)
                    groups_[id].parent = piece;
            std::ranges::replace(tree_.steps | std::views::drop(open[index].step), whole, piece);
        }
    }

    Tree& tree_;
    Groups& groups_;
    Level level_;
    std::map<typst::Location, GroupId> located_; // the first group of each element that frames can belong to
    std::vector<std::pair<GroupId, typst::LogicalParent>> logical_children_;
};

}

Tree build_tree(typst::Document const& document, convert::PdfExportOptions const& options)
{
    Tree tree { options };
    tree.groups[root_group].language = document.info.language;
    TreeBuilder builder(tree);
    // One builder serves all pages, so an element may begin on one page and end on another.
    for (auto const& page : document.pages)
        builder.visit(*page.frame);
    builder.finish();
    return tree;
}

}
