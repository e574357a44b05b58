#include "folvane/render/typst_gen/tables.hpp"

#include "folvane/render/typst_gen/blocks.hpp"
#include "folvane/render/typst_gen/grid.hpp"
#include "folvane/render/typst_gen/inlines.hpp"
#include "folvane/render/typst_gen/letter_case.hpp"
#include "folvane/render/typst_gen/source.hpp"

#include <algorithm>

namespace folvane::render::typst_gen {

static std::size_t column_count(ir::Table const& table)
{
    auto columns = std::max(table.header.size(), std::size_t { 1 });
    for (auto const& row : table.rows)
        columns = std::max(columns, row.size());
    return columns;
}

static std::string alignments(ir::Table const& table, std::size_t columns)
{
    std::string out;
    Pieces joined(out, ", ");
    for (std::size_t column = 0; column < columns; ++column) {
        auto const stated = table.align && column < table.align->size() ? std::string_view((*table.align)[column]) : "left";
        joined.add(stated == "center" || stated == "right" ? stated : "left");
    }
    return out;
}

// Cells are listed one after the other, so short rows are filled up: otherwise every later cell would move.
static void emit_cells(TypstContext const& context, ir::Table const& table, std::size_t columns, std::string& out)
{
    static ir::Cell const no_cell;
    Pieces joined(out, ",\n");
    auto emit_row = [&](ir::Row const& row, std::string_view before, std::string_view behind) {
        for (std::size_t column = 0; column < columns; ++column) {
            auto const& cell = column < row.size() ? row[column] : no_cell;
            joined.add([&](std::string& out) { fill(out, "{}[{}]{}", before, markup_of(context, cell), behind); });
        }
    };
    if (!table.header.empty())
        emit_row(table.header, "table.cell(", ")");
    for (auto const& row : table.rows)
        emit_row(row, "", "");
}

// Figures of one width stand under one another, whatever the running text has.
static std::string figure_settings(Theme const& theme)
{
    std::string settings;
    Pieces joined(settings, ", ");
    if (body_has_feature(theme, "tnum"))
        joined.add(R"(number-width: "tabular")");
    if (theme::string_or(theme, "type.figures", "") == "old-style" && body_has_feature(theme, "lnum"))
        joined.add(R"(number-type: "lining")");
    return settings.empty() ? "" : filled("#set text({})\n", settings);
}

// On the grid rows stand on its lines. Where cells may run to several lines, an empty one tells the rows apart.
static std::string cell_inset(TypstContext const& context, ir::Table const& table)
{
    if (context.grid_leading <= 0)
        return "y: 0.4em";
    auto const is_long = [](ir::Row const& row) {
        constexpr std::size_t short_row = 40, between_cells = 3; // in letters
        std::size_t length = 0;
        for (auto const& cell : row) {
            auto const* paragraph = cell.size() == 1 ? std::get_if<ir::Para>(&cell.front().kind) : nullptr;
            length += between_cells + (paragraph ? ir::plain_text(paragraph->c).size() : cell.size() * short_row);
        }
        return length > short_row + between_cells;
    };
    return filled("top: {}, bottom: {}", is_long(table.header) || std::ranges::any_of(table.rows, is_long) ? "vn-line" : "0pt", empty_lines(0));
}

void emit_table(TypstContext const& context, ir::Table const& table, std::string& out)
{
    auto const space = snap_em(context, "1.4em");
    auto const below = context.grid_leading > 0 ? "vn-line" : space; // the last row brings the leading along
    auto const columns = column_count(table);
    auto const cells = [&](std::string& out) { emit_cells(context, table, columns, out); };
    auto const rule_below_header = table.header.empty() ? "" : ",\n  table.hline(stroke: 0.6pt + rule-color, y: 1)";
    auto const block = [&](std::string& out) {
        fill(out, "#block(above: {}, below: {})[\n#set par(first-line-indent: 0pt, justify: false)\n{}#table(columns: {}, align: ({}), stroke: none,\n"
                  "  inset: (x: 0.6em, {}),\n  table.hline(stroke: 0.6pt + rule-color),\n{}{}\n)\n]",
            space, below, figure_settings(context.theme), columns, alignments(table, columns), cell_inset(context, table), cells, rule_below_header);
    };
    if (table.caption)
        fill(out, "#figure([{}], caption: [#({})], kind: table){}", block, code_of(context, *table.caption), label_markup(table.id.value_or("")));
    else
        block(out);
}

}
