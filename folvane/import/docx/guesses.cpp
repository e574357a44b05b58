#include "folvane/import/docx/guesses.hpp"

#include "folvane/import/docx/lines.hpp"

#include <algorithm>

namespace folvane::import::docx {

namespace {

// Pages before the first chapter may be parted by a property of their paragraphs, or by a new section of the document. Between
// chapters that says nothing: each begins on a new page.
void part_pages_in_front(Draft& draft)
{
    for (std::size_t i = 1; i < draft.blocks.size() && !std::holds_alternative<ir::Heading>(draft.blocks[i].kind); ++i)
        if (draft.standings[i].opens_page && !std::holds_alternative<ir::PageBreak>(draft.blocks[i - 1].kind))
            draft.insert(i++, { ir::PageBreak {} });
}

void guess_titles(Draft& draft, Guesses const& guesses, Holds holds, ImportReport& report)
{
    correct_titles(draft);
    auto const contents = guesses.titles_in_contents ? take_contents_list(draft) : std::nullopt;
    report.has_typed_contents = contents.has_value();
    report.has_styled_headings = count_headings(draft.blocks) > 0;
    guess_chapter_titles(draft, guesses, holds, contents ? contents->titles : std::vector<std::size_t> {}, report);
}

}

void guess_structure(ir::Blocks& blocks, Guesses const& guesses, std::span<std::size_t const> in_groups, std::span<std::size_t const> items, ImportReport& report)
{
    std::vector<Line> lines;
    for (auto const position : in_groups)
        lines.push_back({ position, { .is_in_group = true } });
    for (auto const position : items)
        lines.push_back({ position, { .is_item = true, .is_in_group = true } });
    guess_structure(blocks, guesses, lines, report, Holds::WholeBook);
}

void guess_structure(ir::Blocks& blocks, Guesses const& guesses, std::span<Line const> lines, ImportReport& report, Holds holds)
{
    Draft draft(std::move(blocks), lines);
    part_pages_in_front(draft);
    part_speech_from_lists(draft);
    if (guesses == no_guesses) { // the copy of an editor, say: all of it is as the program wrote it
        blocks = std::move(draft.blocks);
        return;
    }
    guess_titles(draft, guesses, holds, report);
    if (guesses.chapter_numbers)
        report.numbers_above_titles = join_numbers_and_titles(draft, holds);
    if (guesses.headings)
        report.closing_line = take_closing_line(draft);
    if (guesses.lines_above_chapters)
        report.lines_above_chapters = guess_lines_above_chapters(draft);
    mark_scenes(draft);
    if (guesses.typed_lists)
        report.typed_lists = guess_typed_lists(draft.blocks);
    blocks = std::move(draft.blocks);
}

}
