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
        auto const* gap = std::get_if<ir::SceneBreak>(&draft.blocks[position].kind);
        auto const text = gap && gap->style == "blank" ? "" : paragraph_text(draft.blocks[position]);
        if (text != "")
            return text && has_at_most_words(*text, most_words) ? std::optional(position) : std::nullopt;
    }
    return std::nullopt;
}

bool has_words(std::string_view line) { return !letters_and_digits(line).empty(); }

bool reads_like_title(std::string_view line) { return has_words(line) && !ends_with_any(line, U".,;:!?…”’\"'«»–—-"); }

struct LineAbove {
    std::size_t position, heading;
    bool is_above_named_page; // "About the Author"
};
using LinesAbove = std::map<std::string, std::vector<LineAbove>>; // by their text

// Who tells a chapter, or where, is text: others have another line there, or none.
bool differ(std::string const& text, LinesAbove const& places, std::size_t chapters)
{
    auto const count = [&](std::string const& line) { return static_cast<std::size_t>(std::ranges::count(places.at(line), false, &LineAbove::is_above_named_page)); };
    auto const is_other = [&](std::string const& line) { return line != text && reads_like_title(line) && count(line) > 0; };
    return 4 * count(text) < 3 * chapters || std::ranges::any_of(places | std::views::keys, is_other);
}

bool begins_page(Draft const& draft, std::size_t position) { return position == 0 || draft.standings[position].opens_page || std::holds_alternative<ir::PageBreak>(draft.blocks[position - 1].kind); }

bool is_written(ir::Block const& block) { return ir::count_words(block) > 0; }

std::string last_line(Draft const& draft) { return paragraph_text(*std::ranges::find_if(draft.blocks | std::views::reverse, is_written)).value_or(""); }

// The name below each letter may stand on the title page, too. The book's title ("THE LONG WAY", "The Long Way: A Novel") begins it, or a page of its own.
bool is_signature(Draft const& draft, std::size_t first_place)
{
    auto const text = *paragraph_text(draft.blocks[first_place]);
    auto const first_line = paragraph_text(*std::ranges::find_if(draft.blocks, is_written)).value_or("");
    auto const is_title = letters_and_digits(first_line.substr(0, first_line.find(':'))) == letters_and_digits(text);
    return last_line(draft) == text || (!begins_page(draft, first_place) && !is_title);
}

// "Anna", and below it "Chapter 2": on top of a page, or nearer to its chapter than to the one that ends there.
bool begins_chapter(Draft const& draft, LineAbove const& line, bool may_stand_behind_gap)
{
    auto const has_gap = [&](std::size_t position) {
        auto const* gap = position > 0 ? std::get_if<ir::SceneBreak>(&draft.blocks[position - 1].kind) : nullptr;
        return draft.standings[position].blank_lines > 0 || (gap && gap->style == "blank");
    };
    return reads_like_title(*paragraph_text(draft.blocks[line.position])) && (begins_page(draft, line.position) || (may_stand_behind_gap && has_gap(line.position) && !has_gap(line.heading)));
}

// Most chapters have one, the first too, and some come back. Below a letter there may be names as well, but then the book's title stands above
// the first, or the last one has its own.
void put_below_titles(Draft& draft, LinesAbove const& places, std::size_t headings)
{
    auto const all = places | std::views::values;
    auto const first = std::ranges::min_element(all, {}, [](auto const& same) { return same.front().position; });
    auto const first_comes_back = first != all.end() && (*first).size() > 1;
    std::map<std::size_t, std::size_t> lines; // with their chapters
    auto come_back = false;
    for (auto const& same : all) {
        auto const known = lines.size();
        for (auto const& line : same)
            if (begins_chapter(draft, line, first_comes_back))
                lines.emplace(line.position, line.heading);
        come_back = come_back || lines.size() > known + 1;
    }
    if (!come_back || 2 * lines.size() < headings || !begins_page(draft, lines.begin()->first) || reads_like_title(last_line(draft)))
        return;
    for (auto const& [position, heading] : lines | std::views::reverse) {
        draft.insert(heading + 1, std::move(draft.blocks[position]));
        draft.take_out(position, position + 1);
    }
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
            places[*paragraph_text(blocks[*above])].push_back({ *above, position, names_page });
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
    if (taken_out.empty())
        put_below_titles(draft, places, headings);
    for (auto const position : taken_out | std::views::reverse) {
        ir::Blocks kept;
        keep_attachments(std::move(std::get<ir::Para>(draft.blocks[position].kind).c), kept);
        draft.take_out(position, position + 1);
        for (auto& block : kept | std::views::reverse)
            draft.insert(position, std::move(block));
    }
    return lines;
}

}
