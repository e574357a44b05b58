/*
 * Breaks a chapter, and any block that has blocks in it, into nodes that can be compared and
 * changed one at a time. Nodes are made from the common form of the blocks; where there is a
 * source text, each also gets its lines and the labels of its notes. differ_only_in_parts tells
 * whether two nodes can be compared part by part, and parts_of then goes one level deeper. A node
 * without lines counts as new.
 */
#include "folvane/chapter/node.hpp"

#include "base/match.hpp"
#include "folvane/render/markdown.hpp"
#include "folvane/styled_text.hpp"

#include <algorithm>
#include <iterator>

namespace folvane::chapter {

namespace {

using import::markdown::Source;

// Hands out the labels of a whole to its parts, in the order of the text.
class Labels {
public:
    explicit Labels(std::vector<std::string> labels)
        : labels_(std::move(labels))
    {
    }
    std::vector<std::string> take(std::size_t count)
    {
        auto first = labels_.begin() + static_cast<std::ptrdiff_t>(next_);
        // When the labels run out fewer come back, and none at all for blocks without a source.
        next_ = std::min(next_ + count, labels_.size());
        return { first, labels_.begin() + static_cast<std::ptrdiff_t>(next_) };
    }

private:
    std::vector<std::string> labels_;
    std::size_t next_ = 0;
};

// A node may be made of several blocks. It then reaches from the first line to the furthest end
// and gives up its parts, which belonged to the single blocks.
Source joined(std::vector<Source> const& sources, std::size_t first, std::size_t end)
{
    auto source = sources[first];
    for (auto at = first + 1; at < end; ++at) {
        source.lines.end = std::max(source.lines.end, sources[at].lines.end);
        source.parts.clear();
    }
    return source;
}

// sources is empty or has an entry for each block. The labels are one row for all of them, since a
// node may span several blocks.
Nodes nodes_of(ir::Blocks const& blocks, Level level, std::vector<Source> const& sources, Labels labels)
{
    Nodes nodes;
    for (auto& common : common_form(blocks, level)) {
        if (is_blank_break(common))
            continue;
        auto first = blocks.begin() + static_cast<std::ptrdiff_t>(common.first);
        Node node { {}, { first, blocks.begin() + static_cast<std::ptrdiff_t>(common.end) }, level };
        if (!sources.empty())
            node.source = joined(sources, common.first, common.end);
        // The notes are counted before common is moved into the node.
        node.labels = labels.take(common.notes.size());
        node.common.push_back(std::move(common));
        nodes.push_back(std::move(node));
    }
    return nodes;
}

Nodes items_of(ir::List const& list, std::vector<Source> const& sources, Labels labels)
{
    Nodes items;
    for (std::size_t at = 0; at < list.items.size(); ++at) {
        Node item { common_form(list.items[at], Level::Inside), list.items[at], Level::Inside, true };
        if (!sources.empty())
            item.source = sources[at];
        item.labels = labels.take(item.notes().size());
        items.push_back(std::move(item));
    }
    return items;
}

// The blocks in a block, as its text has them. Messages and the source of a quotation are paragraphs there.
std::optional<ir::Blocks> blocks_in(ir::Block const& block)
{
    using Blocks = std::optional<ir::Blocks>;
    auto inner = Match {
        [](ir::BlockQuote const& quote) -> Blocks {
            auto blocks = quote.blocks;
            // The source counts as one more paragraph at the end: a quotation of two paragraphs
            // with a source has three parts, and an old text must tell where all three are.
            if (quote.attribution) {
                ir::Inlines source { { ir::Str { "— " } } };
                std::ranges::copy(*quote.attribution, std::back_inserter(source));
                blocks.push_back({ ir::Para { .c = std::move(source) } });
            }
            return blocks;
        },
        [](ir::Messages const& messages) -> Blocks {
            ir::Blocks blocks;
            for (auto const& message : messages.items)
                blocks.push_back({ ir::Para { .c = render::markdown::message_line(message) } });
            return blocks;
        },
        [](ir::Written const& written) -> Blocks { return written.blocks; },
        [](ir::Aligned const& aligned) -> Blocks { return aligned.blocks; },
        [](ir::Aside const& aside) -> Blocks { return aside.blocks; },
        [](auto const&) -> Blocks { return {}; }, // all others are changed whole
    };
    return std::visit(inner, block.kind);
}

// Parts take their labels from the front of the row. A note in the title belongs to no part and
// would bring them out of step, so such a block is changed whole.
bool has_note_in_title(ir::Block const& block)
{
    auto aside = std::get_if<ir::Aside>(&block.kind);
    return aside && aside->title && std::ranges::any_of(styled_text::flatten(*aside->title), [](auto const& piece) { return piece.note; });
}

// What a block is apart from its parts.
std::string frame_of(ir::Block const& block)
{
    // An ordered list that starts at 3 has "3" behind its index, an unordered one nothing, so
    // going from one to the other is more than a change of parts.
    auto name = std::to_string(block.kind.index()) + " ";
    if (auto list = std::get_if<ir::List>(&block.kind))
        return name + (list->ordered ? std::to_string(list->start) : "");
    if (auto aligned = std::get_if<ir::Aligned>(&block.kind))
        return name + aligned->how;
    if (auto aside = std::get_if<ir::Aside>(&block.kind))
        return name + aside->kind + " " + styled_text::common_form(styled_text::flatten(aside->title.value_or(ir::Inlines {})));
    return name;
}

}

// The pointers lead into common and hold only as long as that is left alone.
std::vector<CommonNote const*> Node::notes() const
{
    std::vector<CommonNote const*> notes;
    for (auto const& block : common)
        std::ranges::transform(block.notes, std::back_inserter(notes), [](CommonNote const& note) { return &note; });
    return notes;
}

Nodes nodes_of(ir::Blocks const& blocks, Level level) { return nodes_of(blocks, level, {}, Labels({})); }

Nodes nodes_of(import::markdown::SourcedChapter const& chapter)
{
    ir::Blocks blocks;
    std::vector<Source> sources;
    std::vector<std::string> labels;
    for (auto const& [block, source, notes] : chapter.blocks) {
        blocks.push_back(block);
        sources.push_back(source);
        std::ranges::copy(notes, std::back_inserter(labels));
    }
    return nodes_of(blocks, Level::Chapter, sources, Labels(std::move(labels)));
}

bool says_the_same_but_for_notes(Node const& left, Node const& right)
{
    return std::ranges::equal(left.common, right.common, [](CommonBlock const& left, CommonBlock const& right) { return says_the_same_but_for_notes(left, right); });
}

bool differ_only_in_parts(Node const& left, Node const& right)
{
    if (left.is_item || right.is_item)
        return left.is_item && right.is_item;
    if (left.blocks.size() != 1 || right.blocks.size() != 1)
        return false;
    auto const& block = left.blocks.front();
    // Looking at the left block is enough, as equal frames begin with the same kind.
    auto has_parts = blocks_in(block) || std::holds_alternative<ir::List>(block.kind);
    return has_parts && !has_note_in_title(block) && frame_of(block) == frame_of(right.blocks.front());
}

std::optional<Nodes> parts_of(Node const& node)
{
    auto const& sources = node.source.parts;
    // Only a node from a text has an end above zero. If such a text tells fewer places than there
    // are parts, nothing is returned, as a change could not be put in its place.
    auto is_old = node.source.lines.end > 0;
    Labels labels(node.labels);
    if (node.is_item)
        return is_old && sources.size() < node.blocks.size() ? std::nullopt : std::optional(nodes_of(node.blocks, Level::Inside, sources, std::move(labels)));

    // Outside items there must be a block, and only the first is looked at. differ_only_in_parts
    // turns away nodes made of several.
    auto const& block = node.blocks.front();
    if (auto list = std::get_if<ir::List>(&block.kind))
        return is_old && sources.size() < list->items.size() ? std::nullopt : std::optional(items_of(*list, sources, std::move(labels)));
    auto blocks = blocks_in(block);
    if (!blocks || (is_old && sources.size() < blocks->size()))
        return {};
    auto is_division = !std::holds_alternative<ir::BlockQuote>(block.kind) && !std::holds_alternative<ir::Messages>(block.kind);
    // Division is given only right below a chapter. A division within another one gets Inside for
    // its parts, like a quotation.
    return nodes_of(*blocks, is_division && node.level == Level::Chapter ? Level::Division : Level::Inside, sources, std::move(labels));
}

}
