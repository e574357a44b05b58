// What stands right above chapters: the book's title or an ornament, which go, and text, which stays.
#include "folvane/import/docx/guesses.hpp"

#include "folvane/import/docx/attachments.hpp"
#include "folvane/import/docx/lines.hpp"

#include <algorithm>
#include <map>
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

}

// The book's title, or an ornament, typed above most chapters.
std::vector<ImportReport::RepeatedLine> guess_lines_above_chapters(Draft& draft)
{
    auto& blocks = draft.blocks;
    std::size_t chapters = 0, first_chapter = blocks.size();
    std::map<std::string, std::vector<std::size_t>> places;
    for (std::size_t position = 0; position < blocks.size(); ++position) {
        auto const* heading = std::get_if<ir::Heading>(&blocks[position].kind);
        if (!heading || heading->level != 1)
            continue;
        first_chapter = std::min(first_chapter, position);
        ++chapters;
        if (auto const above = short_line_above(draft, position))
            places[*paragraph_text(blocks[*above])].push_back(*above);
    }

    std::vector<ImportReport::RepeatedLine> lines;
    std::set<std::size_t> taken_out;
    for (auto const& [text, positions] : places) {
        // Above the first chapter nothing can have ended.
        if (positions.size() >= 3 && 2 * positions.size() > chapters && positions.front() < first_chapter) {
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
