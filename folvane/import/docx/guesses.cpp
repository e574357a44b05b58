#include "folvane/import/docx/guesses.hpp"

#include "folvane/import/docx/attachments.hpp"
#include "folvane/import/docx/lines.hpp"
#include "folvane/import/sections.hpp"

#include <algorithm>

namespace folvane::import::docx {

namespace {

bool follows_a_heading(Draft const& draft, std::size_t position)
{
    return position > 0 && std::holds_alternative<ir::Heading>(draft.blocks[position - 1].kind);
}

// Where chapters were found on new pages or behind gaps, a line in the middle of the text is none.
bool most_titles_are_set_off(Draft const& draft)
{
    std::size_t titles = 0, set_off = 0;
    for (std::size_t i = 1; i < draft.blocks.size(); ++i) {
        if (std::holds_alternative<ir::Heading>(draft.blocks[i].kind) && !follows_a_heading(draft, i)) {
            ++titles;
            set_off += is_set_off(draft, i);
        }
    }
    return 2 * set_off > titles;
}

bool is_between_chapters(Draft const& draft, std::size_t position)
{
    auto const has_heading = [](auto const& blocks) {
        return std::ranges::any_of(blocks, [](ir::Block const& block) { return std::holds_alternative<ir::Heading>(block.kind); });
    };
    std::span const blocks(draft.blocks);
    return has_heading(blocks.first(position)) && has_heading(blocks.subspan(position + 1));
}

std::vector<std::string> guess_named_sections(Draft& draft, MayBegin may_begin)
{
    constexpr std::size_t most_words = 4;
    auto const must_be_set_off = most_titles_are_set_off(draft);
    std::vector<std::size_t> places;
    for (std::size_t i = 0; i < draft.blocks.size(); ++i) {
        auto const text = paragraph_text(draft.blocks[i]);
        if (!text || !has_at_most_words(*text, most_words) || ends_with_any(*text, U".,;:!?…\"”’"))
            continue;
        auto const kind = sections::canonical_kind(*text);
        auto const stands_where_it_may = may_begin == MayBegin::OnNewPages ? draft.standings[i].opens_page : !must_be_set_off || is_set_off(draft, i);
        if (kind != ir::SectionKind::Chapter && stands_where_it_may && (ir::is_body_matter(kind) || !is_between_chapters(draft, i)))
            places.push_back(i);
    }
    std::vector<std::string> names;
    for (auto const place : places) {
        names.push_back(*paragraph_text(draft.blocks[place]));
        make_heading(draft.blocks[place], ir::slugify(names.back(), "section"));
    }
    return names;
}

// One heading over all the others names the book. As a chapter it would hold the whole of it.
std::optional<std::string> guess_lone_title(ir::Blocks& blocks)
{
    std::vector<ir::Block*> headings;
    for (auto& block : blocks)
        if (std::holds_alternative<ir::Heading>(block.kind))
            headings.push_back(&block);
    if (headings.size() < 2)
        return std::nullopt;

    auto const level_of = [](ir::Block* block) -> std::uint8_t& { return std::get<ir::Heading>(block->kind).level; };
    auto& title = *headings.front();
    auto const others = std::span(headings).subspan(1);
    auto const chapter_level = level_of(std::ranges::min(others, {}, level_of));
    if (chapter_level <= level_of(&title) || std::ranges::count(others, chapter_level, level_of) < 2)
        return std::nullopt;

    for (auto* heading : others)
        level_of(heading) -= chapter_level - level_of(&title);
    auto inlines = std::move(std::get<ir::Heading>(title.kind).c);
    title.kind = ir::Para { .c = std::move(inlines) };
    return paragraph_text(title);
}

std::optional<std::size_t> short_line_above(ir::Blocks const& blocks, std::size_t position)
{
    constexpr std::size_t most_words = 8;
    while (position-- > 0) {
        auto const text = paragraph_text(blocks[position]);
        if (text != "" && !std::holds_alternative<ir::PageBreak>(blocks[position].kind))
            return text && has_at_most_words(*text, most_words) ? std::optional(position) : std::nullopt;
    }
    return std::nullopt;
}

// The book's title, or an ornament, typed above most chapters.
std::vector<ImportReport::RepeatedLine> guess_lines_above_chapters(ir::Blocks& blocks)
{
    std::size_t chapters = 0;
    std::map<std::string, std::vector<std::size_t>> places;
    for (std::size_t position = 0; position < blocks.size(); ++position) {
        auto const* heading = std::get_if<ir::Heading>(&blocks[position].kind);
        if (!heading || heading->level != 1)
            continue;
        ++chapters;
        if (auto const above = short_line_above(blocks, position))
            places[*paragraph_text(blocks[*above])].push_back(*above);
    }

    std::vector<ImportReport::RepeatedLine> lines;
    std::set<std::size_t> taken_out;
    for (auto const& [text, positions] : places) {
        if (positions.size() >= 3 && 2 * positions.size() > chapters) {
            lines.push_back({ text, positions.size() });
            taken_out.insert(positions.begin(), positions.end());
        }
    }
    if (lines.empty())
        return lines;

    ir::Blocks kept;
    for (std::size_t position = 0; position < blocks.size(); ++position) {
        if (taken_out.contains(position))
            keep_attachments(std::move(std::get<ir::Para>(blocks[position].kind).c), kept);
        else
            kept.push_back(std::move(blocks[position]));
    }
    blocks = std::move(kept);
    return lines;
}

// Pages before the first chapter may be parted by a property of their paragraphs, or by a new section of the document. Between
// chapters that says nothing: each begins on a new page.
void part_pages_in_front(Draft& draft)
{
    for (std::size_t i = 1; i < draft.blocks.size() && !std::holds_alternative<ir::Heading>(draft.blocks[i].kind); ++i)
        if (draft.standings[i].opens_page && !std::holds_alternative<ir::PageBreak>(draft.blocks[i - 1].kind))
            draft.insert(i++, { ir::PageBreak {} });
}

// The guesses run from the surest to the boldest, until the chapters are found.
void guess_titles(Draft& draft, Guesses const& guesses, ImportReport& report)
{
    auto const has_styled_headings = count_headings(draft.blocks) > 0;
    auto const contents = guesses.titles_in_contents ? take_contents_list(draft) : std::nullopt;
    report.has_typed_contents = contents.has_value();
    report.has_styled_headings = has_styled_headings;
    report.has_prominent_lines = has_styled_headings || has_prominent_lines(draft);
    if (has_styled_headings && part_the_text(draft))
        return; // then nothing else begins a chapter

    auto const may_begin = has_styled_headings ? MayBegin::OnNewPages : MayBegin::Anywhere;
    if (guesses.headings)
        report.headings = guess_prominent_titles(draft, may_begin);
    if (guesses.chapter_numbers)
        report.chapter_numbers = guess_chapter_numbers(draft);
    if (guesses.named_sections)
        report.named_sections = guess_named_sections(draft, may_begin);
    if (guesses.numbers_alone && !part_the_text(draft))
        report.numbers_alone = guess_numbers_alone(draft);
    if (contents && !part_the_text(draft))
        report.titles_in_contents = guess_titles_in_contents(draft, *contents);
    if (guesses.lines_alone && !has_styled_headings && !part_the_text(draft))
        report.lines_alone = guess_lines_alone(draft);
}

}

void guess_structure(ir::Blocks& blocks, Guesses const& guesses, ImportReport& report) { guess_structure(blocks, guesses, {}, report); }

void guess_structure(ir::Blocks& blocks, Guesses const& guesses, std::span<Line const> lines, ImportReport& report)
{
    Draft draft(std::move(blocks), lines);
    part_pages_in_front(draft);
    guess_titles(draft, guesses, report);
    if (guesses.lone_title)
        report.lone_title = guess_lone_title(draft.blocks);
    if (guesses.chapter_numbers) {
        lift_chapters_out_of_parts(draft);
        report.numbers_above_titles = join_numbers_and_titles(draft);
    }
    if (guesses.headings)
        report.closing_line = take_closing_line(draft);
    if (guesses.lines_above_chapters)
        report.lines_above_chapters = guess_lines_above_chapters(draft.blocks);
    if (guesses.typed_lists)
        report.typed_lists = guess_typed_lists(draft.blocks);
    blocks = std::move(draft.blocks);
}

}
