// What stands right above chapters: the book's title or an ornament, which go, and text, which stays.
#include "folvane/import/docx/guesses.hpp"

#include "base/text.hpp"
#include "folvane/import/docx/attachments.hpp"
#include "folvane/import/docx/lines.hpp"
#include "folvane/import/sections.hpp"

#include <algorithm>
#include <map>
#include <ranges>
#include <set>

namespace folvane::import::docx {

namespace {

// What is before a new page belongs to the chapter that ends there.
std::optional<std::size_t> short_line_above(Draft const& draft, std::size_t position)
{
    constexpr std::size_t most_words = 8;
    if (position > 0 && draft.standings[position].opens_page)
        return std::nullopt;
    while (position-- > 0) {
        auto const text = paragraph_text(draft.blocks[position]);
        if (text != "")
            return text && has_at_most_words(*text, most_words) ? std::optional(position) : std::nullopt;
    }
    return std::nullopt;
}

bool has_words(std::string_view line) { return !letters_and_digits(line).empty(); }

struct LineAbove { // a chapter
    std::size_t position;
    bool is_above_named_page; // "About the Author"
};
using LinesAbove = std::map<std::string, std::vector<LineAbove>>; // by their text

// Who tells a chapter, or where, is text: others have another line there, or none.
bool differ(std::string const& text, LinesAbove const& places, std::size_t chapters)
{
    auto const count = [&](std::string const& line) { return static_cast<std::size_t>(std::ranges::count(places.at(line), false, &LineAbove::is_above_named_page)); };
    auto const is_other = [&](std::string const& line) { return line != text && has_words(line) && !ends_with_any(line, U".,;:!?…”’\"'«»–—-") && count(line) > 0; };
    return 4 * count(text) < 3 * chapters || std::ranges::any_of(places | std::views::keys, is_other);
}

// The name below each letter may stand on the title page, too. The book's title begins it, or a page of its own.
bool is_signature(Draft const& draft, std::size_t first_place)
{
    auto const& blocks = draft.blocks;
    auto const text = paragraph_text(blocks[first_place]);
    auto const is_written = [](ir::Block const& block) { return ir::count_words(block) > 0; };
    auto const begins_page = draft.standings[first_place].opens_page || (first_place > 0 && std::holds_alternative<ir::PageBreak>(blocks[first_place - 1].kind));
    return paragraph_text(*std::ranges::find_if(blocks | std::views::reverse, is_written)) == text || (!begins_page && paragraph_text(*std::ranges::find_if(blocks, is_written)) != text);
}

}

// The book's title, or an ornament, typed above most chapters.
std::vector<ImportReport::RepeatedLine> guess_lines_above_chapters(Draft& draft)
{
    auto& blocks = draft.blocks;
    std::size_t headings = 0, chapters = 0, first_chapter = blocks.size();
    LinesAbove places;
    for (std::size_t position = 0; position < blocks.size(); ++position) {
        auto const* heading = std::get_if<ir::Heading>(&blocks[position].kind);
        if (!heading || heading->level != 1)
            continue;
        auto const names_page = sections::canonical_kind(trim(ir::plain_text(heading->c))) != ir::SectionKind::Chapter;
        first_chapter = std::min(first_chapter, position);
        ++headings;
        chapters += !names_page;
        if (auto const above = short_line_above(draft, position))
            places[*paragraph_text(blocks[*above])].push_back({ *above, names_page });
    }

    std::vector<ImportReport::RepeatedLine> lines;
    std::set<std::size_t> taken_out;
    for (auto const& [text, above] : places) {
        // Above the first chapter nothing can have ended.
        auto const are_above_most = above.size() >= 3 && 2 * above.size() > headings && above.front().position < first_chapter;
        if (are_above_most && (!has_words(text) || (!differ(text, places, chapters) && !is_signature(draft, above.front().position)))) {
            lines.push_back({ text, above.size() });
            for (auto const& line : above)
                taken_out.insert(line.position);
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
