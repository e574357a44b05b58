/*
 * Writes the front pages as Typst markup, each appended to out by a function of its own. They
 * share a frame: a break to an odd or even page, a vn-blind mark that takes away head and folio,
 * the text in a block that isn't justified, and a weak page break. The mark stands behind the
 * first break, so that it lands on the new page and not on the one before.
 */
#include "folvane/render/typst_gen/front_pages.hpp"

#include "base/number.hpp"
#include "base/text.hpp"
#include "folvane/contributors.hpp"
#include "folvane/render/typst_gen/blocks.hpp"
#include "folvane/render/typst_gen/pictures.hpp"
#include "folvane/render/typst_gen/source.hpp"

namespace folvane::render::typst_gen {

void half_title_page(TypstContext const& context, std::string& out)
{
    auto const& meta = context.book.meta;
    // A series of nothing but white space counts as none, and its slot in the markup stays empty.
    auto const series = meta.series && !trim(*meta.series).empty()
        ? filled("#v(1.1em)\n#text(size: 0.9em, tracking: 0.14em, fill: muted, smallcaps({}))\n", typst_string(ir::series_line(meta)))
        : "";
    // A long title takes two lines; justified, the first of them would be pulled apart.
    fill(out, "#vn-recto-break()\n#metadata(none) <vn-blind>\n#v(32%)\n#align(center, block[\n#set par(justify: false)\n#set text(hyphenate: false)\n"
              "#text(font: display-font, size: 1.6em, tracking: 0.12em, smallcaps({}))\n{}])\n#pagebreak(weak: true)",
        typst_string(meta.title), series);
}

// The publisher's device, as high as two lines, and below it the name.
static void imprint(TypstContext const& context, ir::Section const& section, std::string& out)
{
    auto const logo = picture_path(context, section.image.value_or(""));
    auto const& publisher = context.book.meta.publisher;
    if (!logo && !publisher)
        return;
    // The fraction takes up the height that is left, which pushes the imprint to the foot of the
    // page.
    out += "#v(1fr)\n";
    // The height is in em of the text around it: a leading of 1.35 makes the picture 2.7em high.
    if (logo)
        fill(out, "#image({}, height: {}em)\n", typst_string(*logo), fixed_decimals(2 * theme::number(context.design, "type.leading"), 2));
    // The gap belongs between the two, so a picture or a name alone goes without it.
    if (logo && publisher)
        out += "#v(0.6em)\n";
    if (publisher)
        fill(out, "#text(size: 0.8em, tracking: 0.14em, fill: muted, smallcaps({}))\n", typst_string(*publisher));
    out += "#v(2em)\n";
}

void title_page(TypstContext const& context, ir::Section const& section, std::string& out)
{
    auto const& meta = context.book.meta;
    fill(out, "#vn-recto-break()\n#metadata(none) <vn-blind>\n#v(20%)\n#align(center, block(width: 100%)[\n"
              "#set par(justify: false)\n#set text(hyphenate: false)\n"
              "#text(font: display-font, size: 2.3em, tracking: 0.02em, {})\n",
        typst_string(meta.title));
    if (meta.subtitle)
        fill(out, "#v(0.7em)\n#text(font: display-font, size: 1.15em, style: \"italic\", fill: muted, {})\n", typst_string(*meta.subtitle));
    if (meta.series)
        fill(out, "#v(1.1em)\n#text(size: 0.9em, tracking: 0.14em, fill: muted, smallcaps({}))\n", typst_string(ir::series_line(meta)));
    fill(out, "#v(3.2em)\n#text(font: display-font, size: 1.15em, tracking: 0.08em, smallcaps({}))\n", typst_string(ir::author_line(meta)));
    for (auto const& line : contributors::title_page_lines(meta))
        fill(out, "#v(0.9em)\n#text(size: 0.9em, {})\n", typst_string(line));
    // This writes into the block that the first fill opened, so it has to come before the closing
    // brackets below.
    imprint(context, section, out);
    out += "])\n#pagebreak(weak: true)";
}

void copyright_page(TypstContext const& context, ir::Section const& section, std::string& out)
{
    auto const lines = [&](std::string& out) {
        if (section.source) // the author's own
            return fill(out, "#set par(spacing: 1em)\n{}", markup_of(context, section.blocks));
        // Each paragraph is reduced to one line of plain text. The backslash and space behind it
        // are a forced line break in Typst. Blocks of other kinds are passed over.
        Pieces joined(out, "\n");
        for (auto const& block : section.blocks) {
            if (auto const* paragraph = std::get_if<ir::Para>(&block.kind))
                joined.add(filled("#text({})\\ ", typst_string(ir::plain_text(paragraph->c))));
        }
    };
    // The fraction stands above the block here, so the lines sit at the foot of the page.
    fill(out, "#vn-verso-break()\n#metadata(none) <vn-blind>\n#v(1fr)\n#block(width: 100%)[\n"
              "#set par(justify: false, leading: 0.5em, first-line-indent: 0pt)\n"
              "#set text(size: 0.78em, fill: muted, hyphenate: false)\n{}\n]\n#pagebreak(weak: true)",
        lines);
}

void dedication_page(TypstContext const& context, ir::Section const& section, std::string& out)
{
    // The block is centred, so its 74% leave 13% of the width free on either side.
    fill(out, "#vn-recto-break()\n#metadata(none) <vn-blind>\n#v(30%)\n#align(center, block(width: 74%)[\n"
              "#set par(justify: false, first-line-indent: 0pt)\n#set text(style: \"italic\")\n{}\n])\n#pagebreak(weak: true)",
        markup_of(context, section.blocks));
}

}
