/*
 * Turns the finished groups into the tag tree that the builder writes. resolve_tree first
 * completes figures, tables and grids, then a Resolver walks depth first from the root. A group
 * with a tag gathers its content in a Children of its own and is pushed to its holder as one
 * element; a group without one pours its nodes straight into the holder. Languages and boxes
 * travel upwards on the same walk through the references in Holder. Problems collect in the tree's
 * diagnostics, and a single one makes the whole result a failure.
 */
#include "pdf_export/tags/resolve.hpp"

#include "base/match.hpp"
#include "pdf_export/tags/nesting.hpp"

namespace folvane::pdf_export::tags {

namespace {

namespace attribute = tagging::attribute;
using tagging::Node;
using tagging::TagGroup;

// The children of one element, while they are gathered. An element that only groups others holds nothing inline.
class Children {
public:
    explicit Children(ElementCategory category)
        : takes_inline_(category != ElementCategory::Grouping)
    {
    }

    void push(tagging::Identifier leaf, TextAttributes const& attributes = {})
    {
        // The old run must be closed before its attributes are overwritten, since close_inline_run
        // builds the wrapping elements from them. On an empty run the call does nothing.
        if (attributes != run_attributes_)
            close_inline_run();
        run_attributes_ = attributes;
        run_.emplace_back(leaf);
    }

    void push(TagGroup element)
    {
        // Text gathered so far stands before this element, so it has to be appended first to keep
        // the reading order.
        close_inline_run();
        append(std::move(element));
    }

    // Neighbours with equal styles share their elements.
    void close_inline_run()
    {
        if (run_.empty())
            return;
        auto around = run_attributes_.tags();
        // Unstyled text would end up bare in an element that only groups, so it gets a Span.
        if (around.empty() && !takes_inline_)
            around.push_back({ TagKind::Span });
        auto nodes = std::exchange(run_, {});
        // Each round wraps all that the round before left. For emphasized strong text with leaves
        // a and b, the first round gives Em(a, b) and the second Strong(Em(a, b)). Without tags
        // the leaves stay as they are.
        for (auto& tag : around) {
            TagGroup element { std::move(tag), std::exchange(nodes, {}) };
            nodes.emplace_back(std::move(element));
        }
        for (auto& node : nodes)
            append(std::move(node));
    }

    std::vector<Node> finish()
    {
        close_inline_run();
        return std::move(nodes_);
    }

private:
    void append(Node node)
    {
        // Only the outermost wrapper of a run arrives here, so only that one is marked as a block.
        // The pointer looks into node, hence the change before the move.
        if (auto* element = std::get_if<TagGroup>(&node); element && !takes_inline_ && category_of(element->tag.kind) == ElementCategory::Inline)
            element->tag.attributes.insert(attribute::placement, tagging::Placement::Block);
        nodes_.push_back(std::move(node));
    }

    bool takes_inline_;
    std::vector<Node> nodes_, run_;
    TextAttributes run_attributes_;
};

struct Holder { // the element that nodes go into
    Children& children;
    std::string& language; // empty: it takes that of its first child
    GroupBox& box;
    bool inside_alt = false; // its alt text speaks for all below it
};

std::string validators_of(convert::PdfExportOptions const& options)
{
    // PDF/UA-1 can be named unconditionally because both uses, the heading messages and
    // check_children, are reached only when that standard was asked for.
    return (options.pdf_a ? std::string(pdf_builder::configure::display_name(*options.pdf_a)) + ", " : "") + "PDF/UA-1";
}

class Resolver {
public:
    explicit Resolver(Tree& tree)
        : tree_(tree)
        , validators_(validators_of(tree.options))
    {
    }

    void resolve_nodes(Group const& group, Holder const& holder)
    {
        auto const resolve_node = Match {
            [&](GroupId id) { resolve_child(tree_.groups[id], holder); },
            [&](tagging::Identifier const& leaf) { holder.children.push(leaf); },
            [&](TextNode const& text) { holder.children.push(text.content, holder.inside_alt ? TextAttributes {} : text.attributes); },
        };
        for (auto const& node : group.nodes)
            std::visit(resolve_node, node);
    }

private:
    void resolve_child(Group const& group, Holder const& holder)
    {
        // An artifact leaves no element and no leaves, and a heading inside it does not count for
        // the order of levels. Only its room is added to the holder.
        if (group.kind == GroupKind::Artifact)
            return artifact_bbox(group, holder.box);
        // A copy that the nodes below enlarge while they are resolved. It goes to the holder's box
        // afterwards, when it covers them all, and even if the element itself was dropped as
        // empty.
        auto box = group.box;
        if (auto tag = resolve_group(group, holder.inside_alt))
            resolve_element(group, *std::move(tag), { holder.children, holder.language, box, holder.inside_alt });
        else
            resolve_nodes(group, { holder.children, holder.language, box, holder.inside_alt });
        holder.box.add(box);
    }

    // What is not read still takes room.
    void artifact_bbox(Group const& group, GroupBox& box) const
    {
        box.add(group.box);
        for (auto const& node : group.nodes)
            if (auto const* id = std::get_if<GroupId>(&node))
                artifact_bbox(tree_.groups[*id], box);
    }

    std::optional<tagging::Tag> resolve_group(Group const& group, bool inside_alt)
    {
        // Under an alt text only links keep an element of their own; the nodes of other groups
        // move up to the holder.
        if (!group.tag || (inside_alt && group.kind != GroupKind::LinkGroup))
            return std::nullopt;
        auto tag = *group.tag;
        tag.location = builder_location(group.span());
        if (tag.kind == TagKind::Hn)
            check_heading(tagging::heading_level(tag), group.span());
        return tag;
    }

    void check_heading(std::uint32_t level, typst::Span span)
    {
        // The level is remembered even when it is reported, so 1, 3, 4 gives one message, for the
        // 3. Going back from 4 to 1 is fine. With 0 as the start, a first heading of level 2 fails
        // the same test.
        auto const last = std::exchange(last_heading_level_, level);
        if (!tree_.options.pdf_ua || level <= last + 1)
            return;
        if (last == 0)
            tree_.diagnostics.push_back({ span, validators_ + " error: the first heading must be of level 1" });
        else
            tree_.diagnostics.push_back({ span,
                validators_ + " error: skipped from heading level " + std::to_string(last) + " to " + std::to_string(level),
                { "heading levels must be consecutive" } });
    }

    void resolve_element(Group const& group, tagging::Tag tag, Holder const& holder)
    {
        // Done here and not left to push, so that an element dropped below for being empty still
        // parts the text before it from the text after it.
        holder.children.close_inline_run();
        Children children(category_of(tag.kind));
        auto language = group.language;
        resolve_nodes(group, { children, language, holder.box, holder.inside_alt || tag.attributes.get(attribute::alt_text) });
        TagGroup element { std::move(tag), children.finish() };
        if (group.omit_when_empty && element.children.empty())
            return;

        // Comes after the children, as they may have filled in the language. If the root has none
        // and its first paragraph is "de", the root becomes "de" and that paragraph needs no
        // attribute, while a later "en" paragraph gets one.
        if (holder.language.empty())
            holder.language = language;
        if (!language.empty() && language != holder.language)
            element.tag.attributes.insert(attribute::lang, language);
        // The box is complete only now, after resolve_nodes has added the room of all that lies
        // below.
        if (auto const kind = element.tag.kind; kind == TagKind::Figure || kind == TagKind::Formula || kind == TagKind::Table)
            element.tag.attributes.set(attribute::bbox, holder.box.box);
        if (tree_.options.pdf_ua)
            check_children(element, validators_, tree_.diagnostics);
        holder.children.push(std::move(element));
    }

    Tree& tree_;
    std::string validators_;
    std::uint32_t last_heading_level_ = 0;
};

}

Outcome<tagging::TagTree> resolve_tree(Tree& tree)
{
    // Must come before the walk: until then the cells of tables and grids and the captions of
    // figures are not among the nodes of any group.
    tree.finish_tables();
    auto& root = tree.groups[root_group];
    Children children(ElementCategory::Grouping);
    Resolver(tree).resolve_nodes(root, { children, root.language, root.box });
    // Tested after the whole walk, so that all problems are told at once. Entries from before the
    // walk count as well.
    if (!tree.diagnostics.empty())
        return std::unexpected(std::move(tree.diagnostics));
    return tagging::TagTree { children.finish(), root.language.empty() ? std::nullopt : std::optional(root.language) };
}

}
