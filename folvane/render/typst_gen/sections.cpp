#include "folvane/render/typst_gen/sections.hpp"
#include "folvane/render/page_marks.hpp"

#include "folvane/render/typst_gen/contents.hpp"
#include "folvane/render/typst_gen/front_pages.hpp"
#include "folvane/render/typst_gen/grid.hpp"
#include "folvane/render/typst_gen/letter_case.hpp"
#include "folvane/render/typst_gen/opening_words.hpp"
#include "folvane/render/typst_gen/ornaments.hpp"
#include "folvane/render/typst_gen/pictures.hpp"
#include "folvane/render/typst_gen/printed_sections.hpp"
#include "folvane/render/typst_gen/source.hpp"

#include <algorithm>

namespace folvane::render::typst_gen {

// An opening reads the design under the word for its kind: "chapter", "part" or "book".
namespace {

class OpeningDesign {
public:
    OpeningDesign(Design const& design, ir::SectionKind const& kind)
        : design_(design)
        , prefix_(std::string(ir::opening_word(kind)) + ".")
    {
    }

    std::string_view text(std::string_view key) const { return theme::text(design_, prefix_ + std::string(key)); }
    std::string code(std::string_view key) const { return design_code(text(key)); }
    double number(std::string_view key) const { return theme::number(design_, prefix_ + std::string(key)); }

    std::string_view one_of(std::string_view key, std::initializer_list<std::string_view> choices) const // else the first
    {
        auto const found = std::ranges::find(choices, text(key));
        return found == choices.end() ? *choices.begin() : *found;
    }

private:
    Design const& design_;
    std::string prefix_;
};

}

static void emit_picture(TypstContext const& context, ir::Section const& section, OpeningDesign const& design, Pieces& lines)
{
    auto const source = section.image ? std::string_view(*section.image) : design.text("image");
    if (auto const path = picture_path(context, source))
        lines.add(filled("#image({}, width: {})\n#v(0.6em)", typst_string(*path), design.code("image_width")));
}

// The device below the title of a chapter.
static void emit_rule(TypstContext const& context, std::string_view side, Pieces& lines)
{
    auto const rule = theme::text(context.design, "chapter.rule");
    if (auto const ornament = drawn_ornament(rule))
        return lines.add(filled("#v(0.7em)\n#align({}, {})", side, draw_ornament(*ornament, "18%")));
    if (rule == "thin")
        return lines.add("#v(0.7em)\n#line(length: 22%, stroke: 0.5pt + rule-color)");
    auto character = theme::text(context.design, "chapter.ornament");
    if (character.empty())
        character = theme::text(context.design, "scene_break.ornament");
    if (rule == "ornament" && !character.empty())
        lines.add(filled("#v(0.6em)\n#text(font: ornament-font, size: 1.5em, fill: accent, {})", typst_string(character)));
}

static void opener_heading(TypstContext const& context, ir::Section const& section, std::string& out)
{
    OpeningDesign const design(context.design, section.kind);
    auto const is_chapter = !ir::is_part_or_book(section.kind);
    auto cased = [&](std::string_view text, std::string_view letter_case) { return cased_text(context, "display", letter_case, typst_string(text)); };
    auto const number = section_number_label(context.book.meta.language, context.design, section);
    auto const shows_title = section.title && section.show_title && *section.title != number.with_title;
    auto const side = side_in(context.book.meta.language, design.one_of("title_align", { "center", "left", "right" }));

    Pieces lines(out, "\n");
    lines.add(filled("#align({}, block(width: 100%)[\n#set par(justify: false{})\n#set text(hyphenate: false)",
        side, side == "center" ? "" : ", first-line-indent: 0pt"));
    emit_picture(context, section, design, lines);

    auto const label = shows_title ? number.with_title : number.alone;
    if (!label.empty()) {
        // The number of a part without a title takes the title's place.
        auto const stands_as_title = !shows_title && !is_chapter;
        auto const size = stands_as_title ? design.code("title_size") : design.code("number_size");
        auto const letter_case = design.text(stands_as_title ? "title_case" : "number_case");
        lines.add(filled("#text(font: display-font, size: {}, fill: accent, tracking: {}, {})\n#v(0.45em)",
            size, context.left_to_right ? "0.06em" : "0em", cased(label, letter_case)));
    }
    if (shows_title) {
        auto const tracking = context.left_to_right ? design_code(theme::text(context.design, "chapter.title_tracking")) : "0em";
        auto const weight = OpeningDesign(context.design, ir::SectionKind::Chapter).one_of("title_weight", { "regular", "medium", "bold" });
        lines.add(filled("#text(font: display-font, size: {}, tracking: {}, {}{})", design.code("title_size"), tracking,
            weight == "regular" ? "" : filled("weight: {}, ", typst_string(weight)), cased(*section.title, design.text("title_case"))));
    }
    if (section.subtitle)
        lines.add(filled("#v(0.4em)\n#text(font: display-font, size: 1em, style: \"italic\", fill: muted, {})", typst_string(*section.subtitle)));
    if (section.author) {
        auto const name = filled("#text({})", typst_string(*section.author));
        lines.add(filled("#v(0.5em)\n#text(font: display-font, size: 0.9em, fill: muted)[{}]", context.left_to_right ? filled("#smallcaps[{}]", name) : name));
    }
    if (is_chapter && (shows_title || !label.empty()))
        emit_rule(context, side, lines);
    lines.add("])\n#v(1.6em)");
}

// What openings of chapters and parts differ in, besides their headings.
namespace {

struct Opening {
    std::string_view page_break;
    std::string running_head, sink;
};

}

static void emit_opening(TypstContext const& context, ir::Section const& section, Opening const& opening, std::string& out)
{
    auto const heading = [&](std::string& out) { opener_heading(context, section, out); };
    Pieces pieces(out, "\n");
    pieces.add(opening.page_break);
    pieces.add(filled("#metadata({}) <{}>", typst_string(section.id), page_marks::opener));
    if (section.kind == ir::SectionKind::Epigraph) // like a dedication it has no page number
        pieces.add("#metadata(none) <vn-blind>");
    pieces.add(filled("#chapter-head.update({})", typst_string(opening.running_head)));
    pieces.add(opening.sink);
    if (context.grid_leading > 0)
        pieces.add([&](std::string& out) { fill(out, "#vn-open[\n{}\n]", heading); });
    else
        pieces.add(heading);
    pieces.add([&](std::string& out) { section_blocks(context, section.blocks, out); });
}

static void chapter_opener(TypstContext const& context, ir::Section const& section, std::string& out)
{
    auto const on_right_hand_page = theme::text(context.design, "chapter.starts_on") == "recto";
    auto sink = "#" + sink_space(context, theme::number(context.design, "chapter.sink"));
    auto const lines = context.fixes.chapter_lines.find(section.id);
    if (context.grid_leading > 0 && lines != context.fixes.chapter_lines.end() && lines->second != 0)
        fill(sink, "\n#v({} * vn-line)", lines->second);
    emit_opening(context, section,
        {
            .page_break = on_right_hand_page ? "#vn-recto-break()" : "#pagebreak(weak: true)",
            .running_head = section.title.value_or(context.book.meta.title),
            .sink = std::move(sink),
        },
        out);
}

static void part_opener(TypstContext const& context, ir::Section const& section, std::string& out)
{
    emit_opening(context, section,
        {
            .page_break = "#vn-recto-break()",
            .running_head = section.title.value_or(""),
            .sink = "#" + sink_space(context, OpeningDesign(context.design, section.kind).number("sink")),
        },
        out);
}

void section_typst(TypstContext const& context, ir::Section const& section, std::string& out)
{
    if (section.kind == ir::SectionKind::Contents)
        contents_page(context, out);
    else if (ir::is_part_or_book(section.kind))
        part_opener(context, section, out);
    else if (section.kind == ir::SectionKind::HalfTitle)
        half_title_page(context, out);
    else if (section.kind == ir::SectionKind::TitlePage)
        title_page(context, section, out);
    else if (section.kind == ir::SectionKind::Copyright)
        copyright_page(context, section, out);
    else if (section.kind == ir::SectionKind::Dedication)
        dedication_page(context, section, out);
    else
        chapter_opener(context, section, out);
}

}
