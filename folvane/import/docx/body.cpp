#include "folvane/import/docx/body.hpp"

#include "base/text.hpp"
#include "folvane/import/docx/attachments.hpp"
#include "folvane/styled_text.hpp"

#include <algorithm>
#include <iterator>
#include <utility>

namespace folvane::import::docx {

namespace {

// A drop capital takes the properties of its paragraph. A paragraph that was joined to the one before takes that one's.
MarkedParagraph joined(MarkedParagraph beginning, MarkedParagraph rest)
{
    auto& whole = beginning.standing;
    if (beginning.is_drop_capital) {
        whole.style = std::move(rest.standing.style);
        whole.numbering = std::move(rest.standing.numbering);
        whole.prominence = rest.standing.prominence;
        for (auto& group : whole.groups)
            group.format.size.reset();
    }
    whole.break_after = rest.standing.break_after;
    for (auto& group : rest.standing.groups)
        for (auto& run : group.inlines)
            push_inline(whole.groups, group.format, std::move(run));
    std::ranges::move(rest.standing.pictures_beside, std::back_inserter(whole.pictures_beside));
    std::ranges::move(rest.pieces, std::back_inserter(beginning.pieces));
    beginning.comments.merge(rest.comments);
    beginning.changes_of_mark = std::move(rest.changes_of_mark);
    beginning.is_drop_capital = false;
    return beginning;
}

std::string text_of(WordParagraph const& paragraph)
{
    std::string text;
    for (auto const& group : paragraph.groups)
        ir::plain_text(group.inlines, text);
    return text;
}

bool is_bold(ir::Row const& row)
{
    styled_text::Pieces visible;
    for (auto const& cell : row)
        for (auto const& block : cell)
            if (auto const* paragraph = std::get_if<ir::Para>(&block.kind))
                std::ranges::copy_if(styled_text::flatten(paragraph->c), std::back_inserter(visible), &styled_text::Piece::is_visible);
    return !visible.empty() && std::ranges::all_of(visible, [](styled_text::Piece const& piece) {
        return std::ranges::find(piece.marks, styled_text::Mark { styled_text::Mark::Style::Strong }) != piece.marks.end();
    });
}

ir::Heading const* as_chapter_heading(ir::Block const& block)
{
    auto const* heading = std::get_if<ir::Heading>(&block.kind);
    return heading && heading->level == 1 ? heading : nullptr;
}

}

ir::Blocks BodyBuilder::finish() &&
{
    end_lone_beginning(body_);
    return std::move(body_.converter).finish();
}

void BodyBuilder::add(Item item, Flow& flow)
{
    if (auto* paragraph = std::get_if<MarkedParagraph>(&item.kind))
        return add_paragraph(std::move(*paragraph), flow);
    end_lone_beginning(flow);
    flow.converter.flush();
    auto& table = std::get<WordTable>(item.kind);
    if (&flow == &body_)
        return add_table(std::move(table), flow);
    // The book has no tables in tables.
    for (auto& row : table.rows)
        for (auto& cell : row.cells)
            fill_cell(std::move(cell), flow);
}

void BodyBuilder::add_table(WordTable table, Flow& flow)
{
    ir::Table made;
    for (auto& row : table.rows) {
        ir::Row cells;
        for (auto& items : row.cells) {
            Flow cell { Converter(context_, Structure::Flat, records_) };
            fill_cell(std::move(items), cell);
            cells.push_back(std::move(cell.converter).finish());
        }
        if (lets_stand(row.changes, context_.decided_changes) || !std::ranges::all_of(cells, &ir::Cell::empty))
            (row.is_head && made.header.empty() && made.rows.empty() ? made.header : made.rows.emplace_back()) = std::move(cells);
    }
    // To Word a head is what stands on each page again. Most authors only make it bold.
    if (made.header.empty() && made.rows.size() > 1 && is_bold(made.rows[0]) && !is_bold(made.rows[1])) {
        made.header = std::move(made.rows.front());
        made.rows.erase(made.rows.begin());
    }
    if (!made.header.empty() || !made.rows.empty())
        flow.converter.add({ std::move(made) });
}

void BodyBuilder::fill_cell(Items items, Flow& cell)
{
    for (auto& item : items)
        add(std::move(item), cell);
    end_lone_beginning(cell);
    cell.converter.flush();
}

void BodyBuilder::add_paragraph(MarkedParagraph paragraph, Flow& flow)
{
    if (flow.beginning)
        paragraph = joined(*std::exchange(flow.beginning, {}), std::move(paragraph));
    if (joins_the_next(paragraph)) {
        // A review shows the two as the editor left them.
        if (auto* first_half = record(std::exchange(paragraph.pieces, {})))
            first_half->kind = "pending";
    } else if (!paragraph.is_drop_capital)
        return end_paragraph(std::move(paragraph), flow);
    flow.beginning = std::move(paragraph);
}

bool BodyBuilder::joins_the_next(MarkedParagraph const& paragraph) const
{
    auto const stands = [&](ChangeMark const& mark) { return paragraph_mark_stands(mark, paragraph.pieces, context_.decided_changes); };
    return context_.decided_changes && !paragraph.standing.groups.empty() && !std::ranges::all_of(paragraph.changes_of_mark, stands);
}

void BodyBuilder::end_lone_beginning(Flow& flow)
{
    if (flow.beginning)
        end_paragraph(*std::exchange(flow.beginning, {}), flow);
}

void BodyBuilder::end_paragraph(MarkedParagraph paragraph, Flow& flow)
{
    auto* written = record(std::move(paragraph.pieces));
    auto const passage = paragraph.comments.empty() ? "" : text_of(paragraph.standing);
    if (&flow == &body_)
        convert_in_body(std::move(paragraph.standing), written);
    else
        flow.converter.convert_paragraph(std::move(paragraph.standing));
    records_.comment_anchors.place(paragraph.comments, passage, chapter_, allowance_);
}

// A paragraph without words gets no record.
ReviewParagraph* BodyBuilder::record(std::vector<TextPiece> pieces)
{
    auto const has_words = std::ranges::any_of(pieces, [](auto const& piece) { return !trim_start(piece.text).empty(); });
    if (!has_words || !allowance_.spend(sizeof(ReviewParagraph) + chapter_.size()))
        return nullptr;
    std::ranges::move(suggestions_of(pieces, chapter_, context_.decided_changes, allowance_), std::back_inserter(records_.suggestions));
    return &records_.paragraphs.emplace_back(ReviewParagraph { .chapter = chapter_, .runs = review_runs(std::move(pieces)) });
}

void BodyBuilder::convert_in_body(WordParagraph paragraph, ReviewParagraph* record)
{
    auto const& blocks = body_.converter.blocks();
    auto const count_before = blocks.size();
    for (auto& piece : cut_at_blank_lines(std::move(paragraph)))
        body_.converter.convert_paragraph(std::move(piece));

    auto const added = std::span(blocks).subspan(count_before);
    auto const* heading = added.empty() ? nullptr : as_chapter_heading(added.back());
    if (heading)
        chapter_ = ir::plain_text(heading->c);
    if (!record)
        return;
    record->chapter = chapter_;
    record->heading = heading != nullptr;
    if (added.empty())
        record->kind = "pending";
    else if (added.size() > 1 || !(heading || std::holds_alternative<ir::Para>(added.front().kind))) {
        record->kind = "other";
        record->blocks.assign(added.begin(), added.end());
        allowance_.spend(memory_of(record->blocks));
    }
}

}
