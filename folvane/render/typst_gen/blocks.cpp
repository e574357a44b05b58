#include "folvane/render/typst_gen/blocks.hpp"

#include "base/match.hpp"
#include "base/number.hpp"
#include "base/text.hpp"
#include "folvane/render/typst_gen/grid.hpp"
#include "folvane/render/typst_gen/inlines.hpp"
#include "folvane/render/typst_gen/letter_case.hpp"
#include "folvane/render/typst_gen/ornaments.hpp"
#include "folvane/render/typst_gen/pictures.hpp"
#include "folvane/render/typst_gen/source.hpp"
#include "folvane/render/typst_gen/tables.hpp"
#include "folvane/typed_poems.hpp"

#include <algorithm>
#include <array>
#include <span>

namespace folvane::render::typst_gen {

// Inside a block of another text size the lines keep the height that they have in running text.
static std::string_view line_edges(TypstContext const& context)
{
    return context.grid_leading > 0 ? "#set text(top-edge: 0.75 * vn-em, bottom-edge: -0.25 * vn-em)\n" : "";
}

static void emit_paragraph(TypstContext const& context, ir::Para const& paragraph, std::string& out)
{
    if (auto const rows = picture_rows::rows_of(paragraph.c); !rows.empty()) {
        Pieces joined(out, "\n\n");
        for (auto const& row : rows)
            joined.add([&](std::string& out) { emit_picture_row(context, row, out); });
        return;
    }
    if (paragraph.role == "noindent")
        fill(out, "#par(first-line-indent: 0pt)[#({})]", code_of(context, paragraph.c));
    else
        fill(out, "#({})", code_of(context, paragraph.c));
}

static void emit_heading(TypstContext const& context, ir::Heading const& heading, std::string& out)
{
    auto const space = space_and_snap(context, "1.6em");
    auto const size = std::max(0.95, 1.35 - 0.12 * heading.level);
    auto const below = context.grid_leading > 0 ? empty_lines(0) : "0.7em"; // a heading stands close to its text
    auto const block = [&](std::string& out) {
        // On the grid a heading no larger than the text would fill exactly one line, and stand among the others like one.
        if (context.grid_leading > 0 && size <= 1)
            fill(out, "#v({})\n", below);
        fill(out, R"(#block(above: {}, below: {}, breakable: false, sticky: true)[#set par(justify: false)
#set text(hyphenate: false)
#text(font: display-font, size: {}em, weight: "medium", {})])",
            space.own, below, fixed_decimals(size, 2), code_of(context, heading.c));
    };
    snap_block(context, block, space.snapped, out);
}

static void emit_scene_break(TypstContext const& context, ir::SceneBreak const& scene_break, std::string& out)
{
    auto design = [&](std::string_view key) { return theme::text(context.design, key); };
    auto const style = scene_break.style ? std::string_view(*scene_break.style) : design("scene_break.style");
    auto const length = design("scene_break.space");
    auto const size = design_code(design("scene_break.size"));
    auto const space = space_and_snap(context, length);

    auto const drawn = drawn_ornament(style);
    if (drawn || style == "rule") {
        auto const drawing = drawn ? draw_ornament(*drawn, "14%") : "line(length: 14%, stroke: 0.5pt + rule-color)";
        auto const block = filled("#block(width: 100%, above: {}, below: {}, align(center, {}))", space.own, space.own, drawing);
        return set_off_block(context, block, length, out);
    }
    if (style == "blank") {
        auto const gap = grid_lines(context, length, space.own);
        auto const edge_mark = design("scene_break.edge_mark");
        if (context.grid_leading > 0 && !edge_mark.empty())
            return fill(out, "#vn-edge-scene({}, {}, {})", gap, typst_string(edge_mark), size);
        return fill(out, "#v({})", gap);
    }
    auto ornament = design("scene_break.ornament");
    if (style == "asterism" && ornament == "❦")
        ornament = "* * *";
    set_off_block(context, filled("#vn-scene({}, {}, {})", typst_string(ornament), space.own, size), length, out);
}

constexpr std::string_view verse_indent = "2em";

// The side where lines begin.
static std::string_view start_side(TypstContext const& context) { return context.left_to_right ? "left" : "right"; }

// Each stanza is a paragraph, so that the space between two of them goes where a page ends there.
static void emit_verse(TypstContext const& context, ir::Verse const& verse, std::string_view above, std::string_view indent, std::string& out)
{
    if (std::ranges::all_of(verse.lines, &ir::Inlines::empty))
        return;
    auto const stanzas = [&](std::string& out) {
        Pieces joined(out, "\n\n");
        for (auto rest = std::span(verse.lines); !rest.empty();) {
            auto const end = std::ranges::find_if(rest, &ir::Inlines::empty);
            auto const stanza = rest.first(static_cast<std::size_t>(end - rest.begin()));
            rest = rest.subspan(std::min(stanza.size() + 1, rest.size()));
            auto const lines = [&](std::string& out) {
                Pieces joined(out, " + linebreak() + ");
                for (auto const& line : stanza)
                    joined.add(code_of(context, line));
            };
            if (!stanza.empty())
                joined.add([&](std::string& out) { fill(out, "#({})", lines); });
        }
    };
    fill(out, "#block(above: {}, below: {}, inset: ({}: {}))[\n{}#set text(hyphenate: false)\n"
              "#set par(justify: false, first-line-indent: 0pt, hanging-indent: 1em, spacing: {})\n{}\n]",
        above, snap_em(context, "1.2em"), start_side(context), indent, line_edges(context), snap_em(context, "1em"), stanzas);
}

static void emit_inner_block(TypstContext const& context, ir::Block const& block, std::string& out);

// A poem that is quoted by itself stands as far in as the quotation does.
static void emit_quoted(TypstContext const& context, ir::Blocks const& typed, std::string& out)
{
    auto const with_poems = typed_poems::with_verse(typed);
    auto const& blocks = with_poems ? *with_poems : typed;
    auto const is_verse = [](ir::Block const& block) { return std::holds_alternative<ir::Verse>(block.kind); };
    auto const indent = std::ranges::all_of(blocks, is_verse) ? "0pt" : verse_indent;
    Pieces joined(out, "\n\n");
    for (auto const& block : blocks) {
        auto const* verse = std::get_if<ir::Verse>(&block.kind);
        joined.add([&](std::string& out) { verse ? emit_verse(context, *verse, snap_em(context, "1.2em"), indent, out) : emit_inner_block(context, block, out); });
    }
}

static void emit_attribution(TypstContext const& context, ir::Inlines const& attribution, std::string& out)
{
    // "*— Anna*" brings a dash of its own.
    auto const text = ir::plain_text(attribution);
    auto const has_dash = std::ranges::any_of(std::array { "—", "–", "-" }, [&](auto const* dash) { return trim_start(text).starts_with(dash); });
    auto const words = [&](std::string& out) {
        fill(out, R"(text(style: "italic", fill: muted, text({}) + {}))", typst_string(has_dash ? "" : "—\u00A0"), code_of(context, attribution));
    };
    auto const side = design_code(side_in(context.book.meta.language, theme::text(context.design, "quote.attribution_align")));
    fill(out, "\n{}#align({}, {})", context.grid_leading > 0 ? "" : "#v(0.4em)\n", side, words);
}

static void emit_quotation(TypstContext const& context, ir::BlockQuote const& quotation, std::string& out)
{
    if (quotation.blocks.empty() && !quotation.attribution)
        return;
    auto const space = snap_em(context, "1.2em");
    auto const indent = design_code(theme::text(context.design, "quote.indent"));
    auto const size = design_code(theme::text(context.design, "quote.size"));
    auto const style = theme::flag(context.design, "quote.italic") ? R"(style: "italic", )" : "";
    auto const words = [&](std::string& out) {
        auto const quoted = [&](std::string& out) { emit_quoted(context, quotation.blocks, out); };
        if (!quotation.attribution)
            return quoted(out);
        // The attribution never stands alone at the head of a page, and close to the words even where paragraphs are parted.
        auto const parts_paragraphs = theme::ems(context.design, "type.paragraph_spacing") > 0;
        auto const close = context.grid_leading > 0 ? empty_lines(0) : "0.4em";
        fill(out, "#block({}sticky: true)[{}]", parts_paragraphs ? filled("below: {}, ", close) : "", quoted);
        emit_attribution(context, *quotation.attribution, out);
    };
    fill(out, "#block(width: 100%, above: {}, below: {}, inset: (left: {}, right: {}))[\n#set text(size: {}, {})\n{}{}\n]",
        space, space, indent, indent, size, style, line_edges(context), words);
}

static std::string below_speaker(TypstContext const& context) { return context.grid_leading > 0 ? empty_lines(0) : "0.4em"; }

void emit_speaker(TypstContext const& context, ir::Para const& name, bool follows_prose, std::string& out)
{
    auto const below = below_speaker(context);
    fill(out, "#block(above: {}, below: {}, sticky: true)[#par(first-line-indent: 0pt)[#({})]]",
        follows_prose ? snap_em(context, "1.2em") : below, below, code_of(context, name.c));
}

void emit_direction(TypstContext const& context, ir::Para const& direction, std::string& out)
{
    auto const space = snap_em(context, "1.2em");
    fill(out, "#block(above: {}, below: {})[#par(first-line-indent: 0pt)[#({})]]", space, space, code_of(context, direction.c));
}

void emit_prose_speech(TypstContext const& context, ir::Para const& speech, std::string_view indent, std::string& out)
{
    fill(out, "#pad({}: {})[#par(first-line-indent: (amount: {}, all: true))[#({})]]", start_side(context), verse_indent, indent, code_of(context, speech.c));
}

void emit_speech(TypstContext const& context, ir::Verse const& verse, std::string& out)
{
    emit_verse(context, verse, below_speaker(context), verse_indent, out);
}

static void emit_list(TypstContext const& context, ir::List const& list, std::string_view space, std::string& out);

// A list inside an item goes on in the next line, like the items around it.
static void emit_item(TypstContext const& context, ir::Blocks const& blocks, std::string& out)
{
    Pieces joined(out, "\n\n");
    for (auto const& block : blocks) {
        joined.add([&](std::string& out) {
            auto const* list = context.grid_leading > 0 ? std::get_if<ir::List>(&block.kind) : nullptr;
            list ? emit_list(context, *list, empty_lines(0), out) : emit_inner_block(context, block, out);
        });
    }
}

static void emit_list(TypstContext const& context, ir::List const& list, std::string_view space, std::string& out)
{
    auto const items = [&](std::string& out) {
        Pieces joined(out, ",\n");
        for (auto const& item : list.items)
            joined.add([&](std::string& out) { fill(out, "[{}]", [&](std::string& out) { emit_item(context, item, out); }); });
    };
    fill(out, "#block(above: {}, below: {})[\n#{}\n{}\n)\n]", space, space, list.ordered ? filled("enum(start: {},", list.start) : "list(", items);
}

static void emit_code(TypstContext const& context, ir::Code const& code, std::string& out)
{
    auto text = std::string_view(code.text);
    if (text.ends_with('\n'))
        text.remove_suffix(1);
    auto const space = snap_em(context, "1.2em");
    fill(out, "#block(above: {}, below: {})[\n{}#raw({}, block: true)\n]", space, space, line_edges(context), typst_lines(text));
}

// Whoever speaks first stands at the margin, everybody else is set in. A message without a name is by the last speaker.
static void emit_messages(TypstContext const& context, ir::Messages const& messages, std::string& out)
{
    auto with_own_pictures = context;
    with_own_pictures.pictures_as_they_are = true;
    auto const conversation = [&](std::string& out) {
        std::string_view first_speaker, speaker;
        if (context.grid_leading > 0)
            fill(out, "#set par(spacing: {})\n", snap_em(context, "0.25em"));
        Pieces joined(out, context.grid_leading > 0 ? "\n" : "\n#v(0.25em)\n");
        for (auto const& message : messages.items) {
            if (!message.from.empty())
                speaker = message.from;
            if (first_speaker.empty())
                first_speaker = speaker;
            auto const indent = !speaker.empty() && speaker == first_speaker ? "0em" : "1.6em";
            auto const from = message.from + (context.left_to_right ? "" : ":"); // small capitals are set off well enough
            auto const name = message.from.empty() ? "" : filled("#{}#h(0.5em)", cased_text(context, "body", "smallcaps", typst_string(from)));
            auto const words = [&](std::string& out) {
                if (picture_rows::rows_of(message.c).empty())
                    return fill(out, "#par(first-line-indent: 0pt)[{}#({})]", name, code_of(context, message.c));
                if (!name.empty())
                    fill(out, "#block(sticky: true, breakable: false)[#par(first-line-indent: 0pt)[{}]]\n", name);
                emit_paragraph(with_own_pictures, { .c = message.c }, out);
            };
            joined.add([&](std::string& out) { fill(out, "#pad({}: {})[{}]", start_side(context), indent, words); });
        }
    };
    auto const block = [&](std::string& out) { fill(out, "#block(spacing: {})[{}]", snap_em(context, "0.6em"), conversation); };
    set_off_block(context, block, "1.2em", out);
}

static void emit_written(TypstContext const& context, ir::Written const& written, std::string& out)
{
    auto const block = [&](std::string& out) {
        fill(out, "#pad(x: 1.4em)[#block(spacing: {})[{}]]", snap_em(context, "0.9em"), markup_of(context, written.blocks));
    };
    set_off_block(context, block, "1.2em", out);
}

static void emit_aligned(TypstContext const& context, ir::Aligned const& aligned, std::string& out)
{
    auto const space = snap_em(context, "1.2em");
    auto const side = aligned.how == "right" || aligned.how == "center" ? std::string_view(aligned.how) : "left";
    fill(out, "#block(above: {}, below: {}, width: 100%)[\n#set par(first-line-indent: 0pt, justify: false)\n#align({}, [{}])\n]",
        space, space, side, markup_of(context, aligned.blocks));
}

static void emit_aside(TypstContext const& context, ir::Aside const& aside, std::string& out)
{
    auto const space = snap_em(context, "1.4em");
    auto const on_grid = context.grid_leading > 0; // then so are the lines in the box
    auto const title = [&](std::string& out) {
        if (aside.title)
            fill(out, "#block(sticky: true)[#text(font: display-font, weight: \"medium\")[#({})]]\n{}",
                code_of(context, *aside.title), on_grid ? "" : "#v(0.4em)\n");
    };
    fill(out, "#block(above: {}, below: {}, breakable: true, width: 100%, inset: (x: 1em, y: {}), "
              "fill: luma(96%), stroke: ({}: 2pt + accent))[\n#set text(size: 0.94em)\n{}{}{}\n]",
        space, space, on_grid ? "vn-line" : "0.9em", start_side(context), line_edges(context), title, markup_of(context, aside.blocks));
}

void emit_block(TypstContext const& context, ir::Block const& block, std::string& out)
{
    auto emit = Match {
        [&](ir::Para const& paragraph) { emit_paragraph(context, paragraph, out); },
        [&](ir::Heading const& heading) { emit_heading(context, heading, out); },
        [&](ir::SceneBreak const& scene_break) { emit_scene_break(context, scene_break, out); },
        [&](ir::BlockQuote const& quotation) { emit_quotation(context, quotation, out); },
        [&](ir::Verse const& verse) { emit_verse(context, verse, snap_em(context, "1.2em"), verse_indent, out); },
        [&](ir::List const& list) { emit_list(context, list, snap_em(context, "1em"), out); },
        [&](ir::Image const& image) { emit_image(context, image, Stays::Anywhere, out); },
        [&](ir::Plate const& plate) { emit_plate(context, plate, out); },
        [&](ir::Code const& code) { emit_code(context, code, out); },
        [&](ir::Table const& table) { emit_table(context, table, out); },
        [&](ir::Messages const& messages) { emit_messages(context, messages, out); },
        [&](ir::Written const& written) { emit_written(context, written, out); },
        [&](ir::Aligned const& aligned) { emit_aligned(context, aligned, out); },
        [&](ir::Aside const& aside) { emit_aside(context, aside, out); },
        [&](ir::PageBreak const&) { out += "#pagebreak(weak: true)"; },
    };
    std::visit(emit, block.kind);
}

// No page can end on purpose inside a block, so a page break has no place there and a plate takes the next whole page.
static void emit_inner_block(TypstContext const& context, ir::Block const& block, std::string& out)
{
    if (auto const* plate = std::get_if<ir::Plate>(&block.kind))
        emit_plate_page(context, *plate, out);
    else if (!std::holds_alternative<ir::PageBreak>(block.kind))
        emit_block(context, block, out);
}

void emit_blocks(TypstContext const& context, ir::Blocks const& blocks, std::string& out)
{
    Pieces joined(out, "\n\n");
    for (auto const& block : blocks)
        joined.add([&](std::string& out) { emit_inner_block(context, block, out); });
}

}
