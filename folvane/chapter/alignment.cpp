/*
 * Pairs the places of two sequences by number alone and leaves every look at what stands there to
 * is_same. Equal places at the start and the end are taken off first, and a table over what is
 * left between them steers one walk that tells kept, gone, new and replaced places apart. The
 * matches come out in rising order of both sequences.
 */
#include "folvane/chapter/alignment.hpp"

#include <algorithm>
#include <cstdint>

namespace folvane::chapter {

namespace {

// Beyond this the table of common lengths takes too long. What has changed then counts as replaced, one by one.
constexpr std::size_t largest_table = 25'000'000;

}

std::vector<Match> align(std::size_t before, std::size_t now, std::function<bool(std::size_t, std::size_t)> const& is_same)
{
    // Nearly always the two differ in one place only.
    std::size_t start = 0, rest = 0;
    while (start < std::min(before, now) && is_same(start, start))
        ++start;
    // Less start, so that no place is paired twice: with two before and one now, all the same,
    // start is 1 and rest stays 0.
    while (rest < std::min(before, now) - start && is_same(before - rest - 1, now - rest - 1))
        ++rest;

    std::vector<Match> matches;
    for (std::size_t at = 0; at < start; ++at)
        matches.push_back({ at, at, true });

    auto const rows = now - start - rest, columns = before - start - rest;
    auto const width = columns + 1;
    auto const is_small = (rows + 1) * width <= largest_table;
    std::vector<std::uint32_t> common(is_small ? (rows + 1) * width : 0); // from each place to the ends
    for (auto row = is_small ? rows : 0; row-- > 0;) {
        for (auto column = columns; column-- > 0;) {
            auto at = row * width + column;
            common[at] = is_same(start + column, start + row) ? common[at + width + 1] + 1 : std::max(common[at + width], common[at + 1]);
        }
    }
    std::size_t row = 0, column = 0;
    // On a tie neither side goes alone: between A B C and A X C the neighbours in the table are
    // both 0, so B and X become one pair that is not the same.
    while (row < rows && column < columns) {
        auto at = row * width + column;
        if (is_small && is_same(start + column, start + row))
            matches.push_back({ start + column++, start + row++, true });
        else if (is_small && common[at + width] < common[at + 1])
            matches.push_back({ .before = start + column++ });
        else if (is_small && common[at + width] > common[at + 1])
            matches.push_back({ .now = start + row++ });
        else
            matches.push_back({ start + column++, start + row++ });
    }
    for (; column < columns; ++column)
        matches.push_back({ .before = start + column });
    for (; row < rows; ++row)
        matches.push_back({ .now = start + row });

    for (auto left = rest; left > 0; --left)
        matches.push_back({ before - left, now - left, true });
    return matches;
}

}
