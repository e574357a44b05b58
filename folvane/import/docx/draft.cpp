#include "folvane/import/docx/draft.hpp"

#include <algorithm>
#include <map>

namespace folvane::import::docx {

Draft::Draft(ir::Blocks document, std::span<Line const> lines)
    : blocks(std::move(document))
    , standings(blocks.size())
{
    for (auto const& [position, standing] : lines)
        standings[position] = standing;
    if (std::ranges::all_of(lines, [](Line const& line) { return line.standing.is_in_group; })) // a text: all that it has are signs for bold words
        for (std::size_t i = 0; i < blocks.size(); ++i) {
            auto const* paragraph = std::get_if<ir::Para>(&blocks[i].kind);
            standings[i].is_bold = paragraph && paragraph->c.size() == 1 && std::holds_alternative<ir::Strong>(paragraph->c.front().kind);
        }
}

std::uint32_t Draft::size_of_text() const
{
    std::map<std::uint32_t, std::uint64_t> sizes;
    for (std::size_t i = 0; i < blocks.size(); ++i)
        sizes[standings[i].size] += ir::count_words(blocks[i]);
    return sizes.empty() ? 0 : std::ranges::max_element(sizes, {}, [](auto const& entry) { return entry.second; })->first;
}

void Draft::add(ir::Block block, Standing standing)
{
    blocks.push_back(std::move(block));
    standings.push_back(std::move(standing));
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

}
