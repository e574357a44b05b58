#include "folvane/import/docx/draft.hpp"

#include <algorithm>

namespace folvane::import::docx {

Draft::Draft(ir::Blocks document, std::span<Line const> lines)
    : blocks(std::move(document))
    , standings(blocks.size())
{
    for (auto const& [position, standing] : lines)
        standings[position] = standing;
}

void Draft::take_out(std::size_t first, std::size_t end)
{
    auto const erase = [&](auto& list) { list.erase(list.begin() + static_cast<std::ptrdiff_t>(first), list.begin() + static_cast<std::ptrdiff_t>(end)); };
    erase(blocks);
    erase(standings);
}

void Draft::insert(std::size_t position, ir::Block block)
{
    blocks.insert(blocks.begin() + static_cast<std::ptrdiff_t>(position), std::move(block));
    standings.insert(standings.begin() + static_cast<std::ptrdiff_t>(position), Standing {});
}

bool part_the_text(Draft const& draft, std::span<std::size_t const> titles)
{
    std::uint64_t all = 0, longest = 0, section = 0, sections = 0;
    auto title = titles.begin();
    for (std::size_t i = 0; i < draft.blocks.size(); ++i) {
        auto const is_title = title != titles.end() && *title == i;
        title += is_title;
        if (is_title || std::holds_alternative<ir::Heading>(draft.blocks[i].kind)) {
            ++sections;
            section = 0;
        } else {
            auto const words = ir::count_words(draft.blocks[i]);
            all += words;
            section += words;
            longest = std::max(longest, section);
        }
    }
    return sections > 1 && longest * 10 <= all * 9;
}

bool is_set_off(Draft const& draft, std::size_t position)
{
    auto const& standing = draft.standings[position];
    auto const follows_break = position > 0 && std::holds_alternative<ir::PageBreak>(draft.blocks[position - 1].kind);
    return position == 0 || standing.opens_page || follows_break || standing.blank_lines > 0;
}

}
