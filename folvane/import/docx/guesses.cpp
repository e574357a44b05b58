#include "folvane/import/docx/guesses.hpp"

#include "base/unicode.hpp"
#include "folvane/import/docx/attachments.hpp"
#include "folvane/import/docx/lines.hpp"
#include "folvane/import/sections.hpp"

#include <algorithm>

namespace folvane::import::docx {

namespace {

// The size that most characters have; of two, the larger.
std::optional<std::uint32_t> body_size(ir::Blocks const& blocks, std::span<HeadingEntry const> entries)
{
    std::map<std::uint32_t, std::size_t, std::greater<>> characters;
    for (auto const& [position, prominence] : entries)
        if (prominence.size)
            characters[*prominence.size] += character_count(ir::plain_text(std::get<ir::Para>(blocks[position].kind).c));
    auto const most = std::ranges::max_element(characters, {}, [](auto const& entry) { return entry.second; });
    return most == characters.end() ? std::nullopt : std::optional(most->first);
}

std::uint64_t guess_headings(ir::Blocks& blocks, std::span<HeadingEntry const> entries)
{
    constexpr std::size_t most_words = 12, most_characters = 80;
    auto const usual_size = body_size(blocks, entries);
    std::uint64_t made = 0;
    for (auto const& [position, prominence] : entries) {
        auto const is_larger = usual_size && prominence.size && std::uint64_t { *prominence.size } * 100 >= std::uint64_t { *usual_size } * 115;
        if (!is_larger && !prominence.all_bold)
            continue;
        auto const text = *paragraph_text(blocks[position]);
        if (!has_at_most_words(text, most_words) || character_count(text) > most_characters || ends_with_any(text, is_larger ? U",:;" : U",:;.!?"))
            continue;
        make_heading(blocks[position], ir::slugify(text, "section"));
        ++made;
    }
    return made;
}

std::vector<std::string> guess_named_sections(ir::Blocks& blocks)
{
    constexpr std::size_t most_words = 4;
    std::vector<std::string> names;
    for (auto& block : blocks) {
        auto const text = paragraph_text(block);
        if (!text || !has_at_most_words(*text, most_words) || sections::canonical_kind(*text) == ir::SectionKind::Chapter)
            continue;
        make_heading(block, ir::slugify(*text, "section"));
        names.push_back(*text);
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

}

// The order matters: the headings that one guess makes keep later ones from running.
void guess_structure(ir::Blocks& blocks, Guesses const& guesses, std::span<HeadingEntry const> entries, ImportReport& report)
{
    if (guesses.headings && count_headings(blocks) == 0)
        report.headings = guess_headings(blocks, entries);
    if (guesses.named_sections)
        report.named_sections = guess_named_sections(blocks);
    if (guesses.chapter_numbers)
        report.chapter_numbers = guess_chapter_numbers(blocks);
    if (guesses.numbers_alone && count_headings(blocks) <= 1)
        report.numbers_alone = guess_numbers_alone(blocks);
    if (guesses.titles_in_contents && count_headings(blocks) <= 1)
        report.titles_in_contents = guess_titles_in_contents(blocks);
    if (guesses.lines_alone && count_headings(blocks) == 0)
        report.lines_alone = guess_lines_alone(blocks);
    if (guesses.lone_title)
        report.lone_title = guess_lone_title(blocks);
    if (guesses.lines_above_chapters)
        report.lines_above_chapters = guess_lines_above_chapters(blocks);
    if (guesses.typed_lists)
        report.typed_lists = guess_typed_lists(blocks);
}

}
