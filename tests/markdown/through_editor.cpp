/*
 * Imitates what an editor does to blocks on a plain pass, so that tests can compare against it.
 * Blocks and inlines call each other: edit changes a block by its kind, the text in it is
 * flattened and rebuilt, and a note in that text leads back to blocks. Blank scene breaks turn
 * into empty paragraphs on the way, and the last step over a list of blocks turns runs of these
 * into breaks again where it may.
 */
#include "tests/markdown/through_editor.hpp"

#include "base/match.hpp"
#include "folvane/styled_text.hpp"

#include <algorithm>

namespace folvane::chapter {

namespace {

enum class BlankRuns {
    AreBreaks,
    Stay, // in an aside
};
// Declared early because the text of a note holds blocks again.
ir::Blocks through_editor(ir::Blocks const& blocks, BlankRuns blank_runs);

// Text has its styles in one order. Nothing else in a line has any, but a picture can lead somewhere.
ir::Inlines through_editor(ir::Inlines const& inlines)
{
    using Style = styled_text::Mark::Style;
    constexpr Style outermost_first[] = { Style::Link, Style::Sub, Style::Sup, Style::Underline, Style::SmallCaps, Style::Mono, Style::Strike, Style::Strong, Style::Emph };
    auto pieces = styled_text::flatten(inlines);
    for (auto& piece : pieces) {
        // A picture keeps its link, and other pieces that are not text lose every mark.
        if (piece.kind != styled_text::Piece::Kind::Text)
            std::erase_if(piece.marks, [&](auto const& mark) { return piece.kind != styled_text::Piece::Kind::Picture || mark.style != Style::Link; });
        // The place in the list above is the sort key, so bold within italics and italics within
        // bold both end as Strong around Emph.
        std::ranges::sort(piece.marks, {}, [&](auto const& mark) { return std::ranges::find(outermost_first, mark.style); });
    }
    // This must follow the sort: neighbours with the same marks in another order look alike only
    // now.
    styled_text::join_neighbours(pieces);
    auto edited = styled_text::inlines_of(pieces);
    for (auto& run : edited) {
        if (auto note = std::get_if<ir::Note>(&run.kind))
            note->blocks = through_editor(note->blocks, BlankRuns::AreBreaks);
    }
    return edited;
}

std::optional<ir::Inlines> through_editor(std::optional<ir::Inlines> const& inlines)
{
    // A title or caption that ends up empty counts as none.
    auto edited = inlines ? through_editor(*inlines) : ir::Inlines {};
    return edited.empty() ? std::nullopt : std::optional(std::move(edited));
}

void edit(std::vector<ir::Blocks>& parts)
{
    for (auto& blocks : parts) {
        blocks = through_editor(blocks, BlankRuns::AreBreaks);
        // An item or cell is never left without a block; it gets an empty paragraph.
        if (blocks.empty())
            blocks.push_back({ ir::Para {} });
    }
}

void edit(ir::Block& block)
{
    // std::visit needs an answer for every kind, so a new kind of block needs its own function
    // here, even an empty one. An image without a caption takes its alternative text, if it has
    // some.
    auto edit_kind = Match {
        [](ir::Para& para) { para.c = through_editor(para.c); },
        [](ir::Heading& heading) { heading.c = through_editor(heading.c); },
        [&](ir::SceneBreak& scene_break) {
            // Assigning block.kind destroys the break that scene_break refers to, so nothing may
            // use it afterwards. Breaks of another style stay but lose that style.
            if (scene_break.style == "blank")
                block.kind = ir::Para {};
            else
                scene_break.style.reset();
        },
        // Its source is shown as the last paragraph.
        [](ir::BlockQuote& quote) {
            if (quote.attribution) {
                quote.attribution->insert(quote.attribution->begin(), { ir::Str { "— " } });
                quote.blocks.push_back({ ir::Para { .c = std::move(*quote.attribution) } });
            }
            // The new value has blocks alone, which also clears the source that was moved into
            // them.
            quote = { through_editor(quote.blocks, BlankRuns::AreBreaks) };
        },
        [](ir::Verse& verse) { std::ranges::transform(verse.lines, verse.lines.begin(), [](auto const& line) { return through_editor(line); }); },
        [](ir::List& list) { edit(list.items); },
        [](ir::Image& image) { image.caption = image.caption ? image.caption : image.alt.empty() ? std::nullopt
                                                                                                 : std::optional(ir::Inlines { { ir::Str { image.alt } } }); },
        [](ir::Table& table) {
            edit(table.header);
            std::ranges::for_each(table.rows, [](auto& row) { edit(row); });
            table.caption = through_editor(table.caption);
        },
        [](ir::Messages& messages) {
            for (auto& message : messages.items)
                message.c = through_editor(message.c);
        },
        [](ir::Written& written) { written.blocks = through_editor(written.blocks, BlankRuns::AreBreaks); },
        [](ir::Aligned& aligned) { aligned.blocks = through_editor(aligned.blocks, BlankRuns::AreBreaks); },
        [](ir::Aside& aside) {
            aside.title = through_editor(aside.title);
            aside.blocks = through_editor(aside.blocks, BlankRuns::Stay);
        },
        [](ir::Plate&) {},
        [](ir::Code&) {},
        [](ir::PageBreak&) {},
    };
    std::visit(edit_kind, block.kind);
}

ir::Blocks through_editor(ir::Blocks const& blocks, BlankRuns blank_runs)
{
    auto edited = blocks;
    // Comes before the runs are looked for, since it makes the empty paragraphs out of blank
    // breaks.
    std::ranges::for_each(edited, [](ir::Block& block) { edit(block); });
    if (blank_runs == BlankRuns::Stay)
        return edited;
    auto is_empty = [](ir::Block const& block) { return block == ir::Block { ir::Para {} }; };
    auto is_paragraph = [](ir::Block const& block) { return std::holds_alternative<ir::Para>(block.kind); };
    ir::Blocks joined;
    for (auto at = edited.begin(); at != edited.end();) {
        auto end = std::find_if_not(at, edited.end(), is_empty);
        // A run becomes one break only between two paragraphs: a, two empty ones, b gives a,
        // break, b. At either end, or beside a heading, the empty paragraphs stay as they are. The
        // tests for begin and end stand first because at[-1] and *end are read after them.
        auto is_break = at != end && at != edited.begin() && end != edited.end() && is_paragraph(at[-1]) && is_paragraph(*end);
        if (is_break)
            joined.push_back({ ir::SceneBreak { "blank" } });
        else
            joined.insert(joined.end(), at, end);
        // Takes the block that ended the run, so the loop moves on even where the run was empty.
        if (end != edited.end())
            joined.push_back(*end++);
        at = end;
    }
    return joined;
}

}

ir::Blocks through_editor(ir::Blocks const& blocks) { return through_editor(blocks, BlankRuns::AreBreaks); }

}
