/*
 * Writes the contents page as Typst markup. contents_page walks the printed sections of the whole
 * book, turns each listed one into an Entry and has emit_entries join them below the heading. Page
 * numbers are either looked up by Typst during layout, through vn-folio, or taken from
 * context.fixes.contents_pages once that map holds something.
 */
#include "folvane/render/typst_gen/contents.hpp"
#include "folvane/render/page_marks.hpp"

#include "folvane/locale_words.hpp"
#include "folvane/render/typst_gen/letter_case.hpp"
#include "folvane/render/typst_gen/printed_sections.hpp"
#include "folvane/render/typst_gen/source.hpp"

#include <algorithm>

namespace folvane::render::typst_gen {

namespace {

struct Entry {
    bool is_part;
    std::string text;
};

}

static Entry part_entry(TypstContext const& context, ir::Section const& section)
{
    auto const [label, title] = number_and_title(context.book.meta.language, context.design, section);
    std::string lines;
    // A part may have only a label or only a title. The empty one is left out, so no stray line
    // break stands beside the other.
    Pieces joined(lines, "#linebreak()");
    for (auto const& line : { label, title }) {
        if (!line.empty())
            joined.add("#" + cased_text(context, "body", "smallcaps", typst_string(line)));
    }
    return { true, filled("#block(width: 100%, above: 1.95em, below: 0em)[{}]", lines) };
}

// The page is found while the book is set. In a book set in pieces the contents know only what typesetting tells them.
static std::string page_number(TypstContext const& context, ir::Section const& section)
{
    if (theme::text(context.design, "page.folio") == "none")
        return {};
    // A single known folio switches the whole list to the given ones. A section that is missing
    // from them gets a line without a number.
    auto const& known = context.fixes.contents_pages;
    if (known.empty())
        return filled("#h(1em)#h(1fr)#vn-folio({})", typst_string(section.id));
    auto const folio = known.find(section.id);
    return folio == known.end() ? "" : filled("#h(1em)#h(1fr)#text({})", typst_string(folio->second));
}

static Entry chapter_entry(TypstContext const& context, ir::Section const& section)
{
    auto const label = contents_label(context.book.meta.language, context.design, section);
    return { false, filled("#block(width: 100%, above: 0.55em, below: 0em)[#text({}){}]", typst_string(label), page_number(context, section)) };
}

// A part never stands alone at the foot of a page: it is kept with the line after it.
static void emit_entries(std::vector<Entry> const& entries, std::string& out)
{
    Pieces joined(out, "\n");
    for (auto entry = entries.begin(); entry != entries.end(); ++entry) {
        if (entry->is_part && std::next(entry) != entries.end()) {
            auto const& part = entry->text;
            // Steps over the entry that now shares the part's block, or the loop would write it
            // twice. Part, chapter, chapter comes out as one block of two and then a single line.
            // A part at the very end has no partner and is written like a chapter.
            auto const& next = (++entry)->text;
            joined.add(filled("#block(above: 1.95em, below: 0em, breakable: false)[\n{}\n{}\n]", part, next));
        } else {
            joined.add(entry->text);
        }
    }
}

void contents_page(TypstContext const& context, std::string& out)
{
    std::vector<Entry> entries;
    for (auto const* section : printed_sections(context, Extent::Book))
        if (section->in_toc)
            entries.push_back(ir::is_part_or_book(section->kind) ? part_entry(context, *section) : chapter_entry(context, *section));

    auto const& sections = context.book.sections;
    // A title given to the book's own contents section wins over the usual word of its language.
    auto const contents = std::ranges::find(sections, ir::SectionKind::Contents, &ir::Section::kind);
    auto const usual_heading = std::string(locale_words(context.book.meta.language).contents);
    auto const heading = contents == sections.end() ? usual_heading : contents->title.value_or(usual_heading);
    // The opener mark lets the page show a folio without a head, and the ink mark keeps it from
    // counting as blank. Both stand behind the break, so they land on the new page.
    fill(out, "#vn-recto-break()\n#metadata(\"contents\") <{}>\n#metadata(none) <{}>\n#v(12%)\n"
              "#align(center, text(font: display-font, size: 1.5em, tracking: {}, {}))\n#v(2em)\n"
              "#block(width: 100%)[\n#set par(justify: false, first-line-indent: 0pt)\n{}\n]\n#pagebreak(weak: true)",
        page_marks::opener, page_marks::ink, context.left_to_right ? "0.1em" : "0em", cased_text(context, "display", "smallcaps", typst_string(heading)),
        [&](std::string& out) { emit_entries(entries, out); });
}

}
