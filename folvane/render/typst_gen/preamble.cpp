#include "folvane/render/typst_gen/preamble.hpp"

#include "base/number.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/locale_words.hpp"
#include "folvane/render/typst_gen/definitions.hpp"
#include "folvane/render/typst_gen/grid.hpp"
#include "folvane/render/typst_gen/letter_case.hpp"
#include "folvane/render/typst_gen/notes.hpp"
#include "folvane/render/typst_gen/source.hpp"

#include <algorithm>
#include <cmath>

namespace folvane::render::typst_gen {

static std::string design_length(TypstContext const& context, std::string_view key)
{
    return design_code(theme::text(context.design, key));
}

static std::string design_colour(TypstContext const& context, std::string_view name)
{
    return typst_colour(printed_colour(context.design, name), context.colours);
}

// It goes into a comment, and whatever stood behind a line break would run as code.
static std::string name_on_one_line(Design const& design)
{
    auto characters = characters_of(theme::text(design, "name"));
    std::ranges::replace_if(
        characters, [](char32_t character) { return std::u32string_view(U"\n\v\f\r\u0085\u2028\u2029").contains(character); }, U' ');
    return text_of(characters);
}

static void set_faces_and_colours(TypstContext const& context, std::string& out)
{
    auto const fonts = [&](std::string_view role) { return font_list(context.book.meta.language, context.design, role); };
    fill(out, R"typst(
#let body-font = {}
#let display-font = {}
#let mono-font = {}
// Book faces have no ornaments, so faces that have them follow. The program carries the first one.
#let ornament-font = display-font + ("EB Garamond", "Zapf Dingbats",
  "Apple Symbols", "Segoe UI Symbol", "Noto Sans Symbols 2",
  "Arial Unicode MS", "DejaVu Sans",)
#let accent = {})typst",
        fonts("body"), fonts("display"), fonts("mono"),
        design_colour(context, "accent"));
    define_raised_capitals(context, out);
    fill(out, R"typst(
#let muted = {}
#let rule-color = {}
#let chapter-head = state("vn-chapter", {}))typst",
        design_colour(context, "muted"), design_colour(context, "rule"), typst_string(context.book.meta.title));
}

// Away from the spine, which is on the right of an odd page in a book that reads from right to left.
static std::string_view outer_side(TypstContext const& context)
{
    return context.left_to_right ? "if calc.even(p) { left } else { right }" : "if calc.even(p) { right } else { left }";
}

static std::string running_head(TypstContext const& context)
{
    auto const style = theme::text(context.design, "page.running_head");
    if (style == "none")
        return "none";
    auto const title = typst_string(context.book.meta.title);
    std::string even = "chapter-head.get()", odd = even;
    if (style == "title-chapter") {
        even = title;
    } else if (style != "chapter") {
        even = typst_string(ir::author_line(context.book.meta));
        odd = title;
    }
    return filled(R"typst(
    let p = here().page()
    if vn-blank-page(p) { return none }
    if vn-on("blind", p) { return none }
    if vn-on("opener", p) { return none }
    let label = if calc.even(p) { {} } else { {} }
    let aligned = {}
    align(aligned, vn-one-line(label, label => text(font: display-font, size: {}, fill: muted,
      tracking: 0.08em, {})))
)typst",
        even, odd, outer_side(context), design_length(context, "page.running_head_size"),
        case_wrap(theme::text(context.design, "page.running_head_case"), "label"));
}

static std::string folio(TypstContext const& context)
{
    auto const place = theme::text(context.design, "page.folio");
    if (place == "none")
        return "none";
    return filled(R"typst(
    let p = here().page()
    if vn-blank-page(p) or vn-on("blind", p) { return none }
    let pattern = here().page-numbering()
    if pattern == none { return none }
    let n = counter(page).at(here())
    align({}, text(font: display-font, size: {}, fill: muted,
      numbering(pattern, ..n)))
)typst",
        place == "bottom-center" ? "center" : filled("({})", outer_side(context)), design_length(context, "page.folio_size"));
}

// The paper grows by the bleed and the margins with it, so the text keeps its place on the cut page.
static void set_page(TypstContext const& context, std::string& out)
{
    auto const& design = context.design;
    auto const grown = [](Length length, double inches) { return inches == 0 ? length_text(length) : fixed_decimals(length.inches() + inches, 3) + "in"; };
    auto const margin = [&](std::string_view side) { return theme::length(design, "page.margin_" + std::string(side)); };
    auto const bleed = theme::length(design, "page.bleed").inches();
    // Width and margin grow by one and the same text, so the lines are exactly as long as without it.
    auto const spine_bleed = theme::text(design, "page.bleed_edges") == "all" && bleed > 0 ? " + " + fixed_decimals(bleed, 3) + "in" : "";
    auto const [width, height] = theme::trim(design);
    auto const lift = std::abs(context.fixes.notes_lift) >= 0.001 ? context.fixes.notes_lift / 72 : 0;

    auto const paper = theme::text(design, "colors.page");
    auto const is_white = paper == "#fff" || paper == "#ffffff";
    fill(out, R"typst(
#set page(
  width: {}, height: {},
  margin: (top: {}, bottom: {},
           inside: {}, outside: {}),
  binding: {},
  header: context { {} },
  footer: context { {} },
  numbering: none,{}
))typst",
        grown(width, bleed) + spine_bleed, grown(height, 2 * bleed), grown(margin("top"), bleed), grown(margin("bottom"), lift + bleed),
        length_text(margin("inner")) + spine_bleed, grown(margin("outer"), bleed), context.left_to_right ? "left" : "right",
        running_head(context), folio(context), is_white ? "" : filled("\n  fill: {},", design_colour(context, "page")));

    fill(out, "\n#show figure.caption: set text(size: {})", design_length(context, "figure.caption_size"));
    if (auto const side = theme::text(design, "figure.caption_align"); side != "center")
        fill(out, "\n#show figure.caption: set align({})", design_code(side_in(context.book.meta.language, side)));
}

static std::string_view figure_style(Design const& design)
{
    auto const figures = theme::text(design, "type.figures");
    if (figures == "lining" && body_has_feature(design, "lnum"))
        return ",\n  number-type: \"lining\"";
    if (figures == "old-style" && body_has_feature(design, "onum"))
        return ",\n  number-type: \"old-style\"";
    return "";
}

// Line boxes have fixed edges, whatever the face claims. With them, equal leading and paragraph spacing keep one rhythm.
static void set_text(TypstContext const& context, std::string& out)
{
    fill(out, R"typst(

#set text(font: body-font, size: {},
  lang: {}, hyphenate: {}, top-edge: 0.75em,
  bottom-edge: -0.25em, fill: {}{}))typst",
        design_length(context, "type.size"), typst_string(context.book.meta.language),
        theme::flag(context.design, "type.hyphenate") ? "true" : "false", design_colour(context, "text"),
        figure_style(context.design));
}

// What widows, orphans and hyphens cost. Nothing is written for the engine's own charges.
static void set_costs(TypstContext const& context, std::string& out)
{
    auto const& design = context.design;
    auto const control = theme::flag(design, "type.widow_control");
    auto const designed_widow = control ? theme::count(design, "type.widow_cost") : 0;
    auto const widow = std::min<std::uint64_t>(context.fixes.widow_cost.value_or(designed_widow), 100);
    auto const states_orphans = theme::lookup(design, "type.orphan_cost"); // else they cost as much as widows
    auto const designed_orphan = !control ? 0 : states_orphans ? theme::count(design, "type.orphan_cost")
                                                               : widow;
    auto const orphan = std::min<std::uint64_t>(context.fixes.orphan_cost.value_or(designed_orphan), 100);
    auto const runt = theme::flag(design, "type.runt_control") ? 100 : 0;
    auto const hyphenation = theme::count(design, "type.hyphenation_cost");
    if (widow != 100 || orphan != 100 || runt != 100 || hyphenation != 100)
        fill(out, "\n#set text(costs: (widow: {}%, orphan: {}%, runt: {}%, hyphenation: {}%))", widow, orphan, runt, hyphenation);
}

// With this line the engine chooses the page ends of each chapter together, so that facing pages end level.
static void choose_page_ends(TypstContext const& context, std::string& out)
{
    if (context.grid_leading <= 0 || theme::text(context.design, "type.balance") != "spreads")
        return;
    auto const last_lines = std::min<std::uint64_t>(theme::count(context.design, "type.last_page_lines"), 1000);
    auto const level_notes = theme::flag(context.design, "type.lift_notes");
    fill(out, "\n#set page(grid: vn-line, last-lines: {}, level-notes: {})", last_lines, level_notes ? "true" : "false");
}

// On the grid a space between paragraphs is made of whole lines, so that facing pages still end together.
static std::string paragraph_spacing_on_grid(double ems, double leading)
{
    auto const lines = ems > 0 ? std::ceil((ems + leading) / leading) : 1;
    return empty_lines(lines - 1);
}

static void set_paragraph(TypstContext const& context, std::string& out)
{
    std::string leading = "vn-line - vn-em";
    auto spacing = paragraph_spacing_on_grid(theme::ems(context.design, "type.paragraph_spacing"), context.grid_leading);
    if (context.grid_leading <= 0) {
        leading = fixed_decimals(std::max(theme::number(context.design, "type.leading") - 1, 0.1), 3) + "em";
        spacing = leading + " + " + design_length(context, "type.paragraph_spacing");
    }
    fill(out, R"typst(
#set par(justify: {}, leading: {},
  first-line-indent: (amount: {}, all: false),
  spacing: {})
#set smartquote(enabled: false)   // punctuation is already resolved on import
#show raw: set text(font: mono-font, size: 0.85em))typst",
        theme::flag(context.design, "type.justify") ? "true" : "false", leading, design_length(context, "type.indent"), spacing);
}

void preamble(TypstContext const& context, std::string& out)
{
    fill(out, "// {} — generated by Folvane. Edit the theme, not this file.", name_on_one_line(context.design));
    if (context.drop_capitals) {
        fill(out, "\n#import {}: dropcap", typst_string(drop_capital_package));
        define_drop_capitals(context, out);
    }
    out += '\n';
    set_faces_and_colours(context, out);
    define_capitals(context.book.meta.language, out);
    define_breaks(out);
    define_paragraph_gaps(context.fixes, out);
    define_marks(context, out);
    fill(out, "\n\n#set document(title: {}, author: {})\n", typst_string(context.book.meta.title), typst_string(ir::author_line(context.book.meta)));
    set_page(context, out);
    set_text(context, out);
    if (notes_at_end(context.design))
        define_end_notes(out);
    if (context.grid_leading > 0)
        define_grid(context, out);
    choose_page_ends(context, out);
    set_costs(context, out);
    set_paragraph(context, out);
    define_scene_ornament(out);
    gather_marks(out);
}

}
