/*
 * Writes a table as a Typst table in a block of its own, and wraps that block in a figure if there
 * is a caption. emit_table settles the number of columns first, because the alignments and the
 * cells must both agree with it. The parts are then nested as callables that append to the text
 * they are handed.
 */
#include "folvane/render/typst_gen/tables.hpp"

#include "folvane/locale_words.hpp"
#include "folvane/render/typst_gen/blocks.hpp"
#include "folvane/render/typst_gen/grid.hpp"
#include "folvane/render/typst_gen/inlines.hpp"
#include "folvane/render/typst_gen/letter_case.hpp"
#include "folvane/render/typst_gen/references.hpp"
#include "folvane/render/typst_gen/source.hpp"
#include "folvane/styled_text.hpp"

#include <algorithm>

namespace folvane::render::typst_gen {

static std::size_t column_count(ir::Table const& table)
{
    // The widest row decides: a header of two cells above a row of three gives three columns. An
    // empty table still gets one.
    auto columns = std::max(table.header.size(), std::size_t { 1 });
    for (auto const& row : table.rows)
        columns = std::max(columns, row.size());
    return columns;
}

static std::string alignments(TypstContext const& context, ir::Table const& table, std::size_t columns)
{
    // Markdown says “left” of a column that says nothing, and means the side where reading begins.
    auto const usual = std::string_view(context.left_to_right ? "left" : "right");
    std::string out;
    Pieces joined(out, ", ");
    for (std::size_t column = 0; column < columns; ++column) {
        // The list of alignments may be missing or shorter than the table. A stated "left" also
        // ends as the usual side, so in a right-to-left book it becomes "right".
        auto const stated = table.align && column < table.align->size() ? std::string_view((*table.align)[column]) : usual;
        joined.add(stated == "center" || stated == "right" ? stated : usual);
    }
    return out;
}

// Cells are listed one after the other, so short rows are filled up: otherwise every later cell would move.
static void emit_cells(TypstContext const& context, ir::Table const& table, std::size_t columns, std::string& out)
{
    static ir::Cell const no_cell;
    Pieces joined(out, ",\n");
    auto emit_row = [&](ir::Row const& row, Pieces& cells) {
        for (std::size_t column = 0; column < columns; ++column) {
            auto const& cell = column < row.size() ? row[column] : no_cell;
            cells.add([&](std::string& out) { fill(out, "[{}]", markup_of(context, cell)); });
        }
    };
    if (styled_text::has_head(table))
        joined.add([&](std::string& out) {
            // The header is one argument of the table, so its cells get a list of their own inside
            // the brackets and count as a single piece of the outer list.
            out += "table.header(";
            Pieces cells(out, ", ");
            emit_row(table.header, cells);
            out += ")";
        });
    for (auto const& row : table.rows)
        emit_row(row, joined);
}

// Figures of one width stand under one another, whatever the running text has.
static std::string figure_settings(Design const& design)
{
    // Each setting is asked for only where the body font has the feature. With neither, no #set
    // line is written at all.
    std::string settings;
    Pieces joined(settings, ", ");
    if (body_has_feature(design, "tnum"))
        joined.add(R"(number-width: "tabular")");
    if (theme::text(design, "type.figures") == "old-style" && body_has_feature(design, "lnum"))
        joined.add(R"(number-type: "lining")");
    return settings.empty() ? "" : filled("#set text({})\n", settings);
}

void emit_table(TypstContext const& context, ir::Table const& table, std::string& out)
{
    auto const space = snap_em(context, "1.4em");
    auto const whole_lines = context.grid_leading > 0 && !table.caption ? ", whole-lines: true" : ""; // a figure does so by itself
    auto const columns = column_count(table);
    // The changes are made to a copy because they hold for the cells alone; alignments and caption
    // still use the context as given.
    auto inside = context;
    inside.pictures_as_they_are = true;
    inside.grid_leading = 0; // the table as a whole takes up whole lines
    auto const cells = [&](std::string& out) { emit_cells(inside, table, columns, out); };
    // Lines are counted from 0 at the top edge, so y: 1 is the one below the header row. The text
    // opens with a comma because it follows the last cell.
    auto const rule_below_header = !styled_text::has_head(table) ? "" : ",\n  table.hline(stroke: 0.6pt + rule-color, y: 1)";
    auto const block = [&](std::string& out) {
        // The high cost of hyphenation makes a divided word in a narrow cell a last resort. With
        // one column the brackets around the alignment make no array, but Typst takes a single
        // alignment for all columns just as well. The arguments must keep the order of the gaps in
        // both string parts.
        fill(out, "#block(above: {}, below: {}{})[\n#set par(first-line-indent: 0pt, justify: false)\n#set text(costs: (hyphenation: 1000%))\n#set align(center)\n{}#table(columns: {}, align: ({}), stroke: none,\n"
                  "  inset: (x: 0.6em, y: 0.4em),\n  table.hline(stroke: 0.6pt + rule-color),\n{}{}\n)\n]",
            space, space, whole_lines, figure_settings(context.design), columns, alignments(context, table, columns), cells, rule_below_header);
    };
    // The block opens with "#", so the same text serves inside the figure's square brackets and on
    // its own. The label must come right behind the figure to belong to it.
    if (table.caption)
        fill(out, "#figure([{}], caption: [#({})], kind: table{}){}", block, code_of(context, *table.caption), supplement(locale_words(context.book.meta.language).table), label_markup(table.id.value_or("")));
    else
        block(out);
}

}
