/*
 * Cuts a line of a pipe table into cells and reads the alignment of the columns from the row of
 * hyphens. That row goes through the same cutting as the others, so bars at its ends and blanks
 * count alike in both.
 */
#include "folvane/import/markdown/table_rows.hpp"

#include "folvane/import/markdown/references.hpp"

#include <algorithm>

namespace folvane::import::markdown {

namespace {

std::string_view without_blanks(std::string_view text)
{
    while (!text.empty() && is_blank(text.front()))
        text.remove_prefix(1);
    while (!text.empty() && is_blank(text.back()))
        text.remove_suffix(1);
    return text;
}

std::optional<Alignment> read_alignment(std::string_view cell)
{
    // Each colon is taken off before the next test, so a lone ":" counts as left, leaves nothing
    // and is refused: a hyphen has to remain.
    auto left = cell.starts_with(':');
    cell.remove_prefix(left);
    auto right = cell.ends_with(':');
    cell.remove_suffix(right);
    if (cell.empty() || cell.find_first_not_of('-') != cell.npos)
        return {};
    return left && right ? Alignment::Center : left ? Alignment::Left
        : right                                     ? Alignment::Right
                                                    : Alignment::None;
}

}

std::vector<std::string> cells_of(std::string_view line)
{
    line = without_blanks(line);
    if (line.starts_with('|'))
        line.remove_prefix(1);

    std::vector<std::string> cells;
    std::string cell;
    for (std::size_t at = 0; at < line.size(); ++at) {
        if (line[at] == '|') {
            cells.emplace_back(without_blanks(cell));
            cell.clear();
            // A bar at the end closes the last cell and opens none: "a|" is one cell, "a||" two,
            // the second empty.
            if (at + 1 == line.size())
                return cells;
        } else if (line[at] == '\\' && at + 1 < line.size()) {
            // The bar alone loses its backslash here. Other escapes stay whole for the inline
            // parser, and in "\\|" the pair is used up, so the bar divides.
            if (line[++at] != '|')
                cell += '\\';
            cell += line[at];
        } else
            cell += line[at];
    }
    if (!line.empty())
        cells.emplace_back(without_blanks(cell));
    return cells;
}

std::optional<std::vector<Alignment>> read_delimiter_row(std::string_view line)
{
    // Bare hyphens underline a heading.
    if (line.find_first_not_of("|:- \t") != line.npos || line.find_first_of("|:") == line.npos)
        return {};
    std::vector<Alignment> columns;
    // One cell without hyphens spoils the row, even an empty one as in "| -- | |".
    for (auto const& cell : cells_of(line)) {
        auto alignment = read_alignment(cell);
        if (!alignment)
            return {};
        columns.push_back(*alignment);
    }
    return columns.empty() ? std::nullopt : std::optional(std::move(columns));
}

}
