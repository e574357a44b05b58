/*
 * Makes a copy of blocks without their empty paragraphs and without blanks at the ends of their
 * texts. drop_empty_paragraphs and clean call each other, and so get down to lists, quotations,
 * asides and table cells. The blocks that come in are not changed.
 */
#include "folvane/render/markdown.hpp"

#include "base/match.hpp"
#include "base/text.hpp"
#include "folvane/styled_text.hpp"

#include <algorithm>

namespace folvane::render::markdown {

namespace {

bool is_paragraph(ir::Block const& block) { return std::holds_alternative<ir::Para>(block.kind); }

// Empty means that it holds nothing at all; one with blanks in it doesn't count.
bool is_empty_paragraph(ir::Block const& block)
{
    auto para = std::get_if<ir::Para>(&block.kind);
    return para && para->c.empty();
}

// Goes from the end until a text keeps some of its characters. A text of blanks alone is taken
// out, and the one before it has its turn. Anything else, such as a styled run, stops it, so
// blanks inside that stay.
void trim_end_of(ir::Inlines& inlines)
{
    while (!inlines.empty()) {
        auto text = std::get_if<ir::Str>(&inlines.back().kind);
        if (!text)
            return;
        text->v.resize(trim_end(text->v).size());
        if (!text->v.empty())
            return;
        inlines.pop_back();
    }
}

void trim_start_of(ir::Inlines& inlines)
{
    while (!inlines.empty()) {
        auto text = std::get_if<ir::Str>(&inlines.front().kind);
        if (!text)
            return;
        text->v.erase(0, text->v.size() - trim_start(text->v).size());
        if (!text->v.empty())
            return;
        inlines.erase(inlines.begin());
    }
}

void clean(ir::Cell& cell)
{
    // A cell whose paragraphs are all empty keeps them, so that it isn't left without any block.
    auto cleaned = drop_empty_paragraphs(cell);
    if (!cleaned.empty())
        cell = std::move(cleaned);
}

// An editor makes breaks of the empty paragraphs between two others, but not in an aside.
ir::Blocks with_blank_breaks(ir::Blocks const& blocks)
{
    // Has to run before the empty paragraphs are dropped, as nothing would show their place
    // afterwards. However many stand between two paragraphs, they become one break: A, empty,
    // empty, B gives A, break, B. At the start, at the end or next to another kind of block they
    // vanish.
    auto is_blank = [](ir::Block const& block) { return is_paragraph(block) && !styled_text::is_visible(std::get<ir::Para>(block.kind).c); };
    ir::Blocks marked;
    for (auto at = blocks.begin(); at != blocks.end();) {
        auto next = std::find_if_not(at, blocks.end(), is_blank);
        if (next != at && at != blocks.begin() && is_paragraph(*std::prev(at)) && next != blocks.end() && is_paragraph(*next))
            marked.push_back({ ir::SceneBreak { "blank" } });
        if (next != blocks.end())
            marked.push_back(*next++);
        at = next;
    }
    return marked;
}

// Works on its own copy of the block, which it changes in place and gives back.
ir::Block clean(ir::Block block)
{
    auto clean_kind = Match {
        [](ir::Para& para) {
            trim_start_of(para.c);
            trim_end_of(para.c);
        },
        [](ir::Heading& heading) {
            trim_start_of(heading.c);
            trim_end_of(heading.c);
        },
        [](ir::Verse& verse) { std::ranges::for_each(verse.lines, trim_end_of); }, // its indentation is the poem's
        [](ir::List& list) {
            for (auto& item : list.items)
                item = drop_empty_paragraphs(item);
        },
        [](ir::BlockQuote& quote) { quote.blocks = drop_empty_paragraphs(quote.blocks); },
        [](ir::Written& written) { written.blocks = drop_empty_paragraphs(written.blocks); },
        [](ir::Aligned& aligned) { aligned.blocks = drop_empty_paragraphs(aligned.blocks); },
        [](ir::Aside& aside) { aside.blocks = drop_empty_paragraphs(with_blank_breaks(aside.blocks)); },
        [](ir::Table& table) {
            std::ranges::for_each(table.header, [](ir::Cell& cell) { clean(cell); });
            for (auto& row : table.rows)
                std::ranges::for_each(row, [](ir::Cell& cell) { clean(cell); });
        },
        [](ir::SceneBreak&) {},
        [](ir::Image&) {},
        [](ir::Plate&) {},
        [](ir::Code&) {},
        [](ir::Messages&) {},
        [](ir::PageBreak&) {},
    };
    std::visit(clean_kind, block.kind);
    return block;
}

}

ir::Blocks drop_empty_paragraphs(ir::Blocks const& blocks)
{
    ir::Blocks kept;
    for (auto const& block : blocks) {
        if (!is_empty_paragraph(block))
            kept.push_back(clean(block));
    }
    return kept;
}

}
