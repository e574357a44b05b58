/*
 * Writes the pages that are made from the book's data and not from a section's own text: half
 * title, title page and contents. Each function returns one section element as a string, with the
 * id of the section it stands for. The contents page goes through the writer's list of sections
 * and turns those marked for it into links by way of contents_entry.
 */
#include "folvane/render/epub/markup.hpp"

#include "base/fill.hpp"
#include "base/number.hpp"
#include "base/xml.hpp"
#include "folvane/contributors.hpp"
#include "folvane/locale_words.hpp"

namespace folvane::render::epub {

namespace {

// Takes a position and not a section, because the writer finds a section's address by its place in
// the list.
std::string contents_entry(XhtmlWriter const& writer, std::size_t position)
{
    auto const& section = *writer.sections[position];
    auto const& language = writer.book.meta.language;
    // The text goes in as markup, so callers have to escape it first.
    auto const entry = [&](std::string_view kind, std::string const& text) {
        return filled(R"(<li class="toc-{}"><a href="{}">{}</a></li>)", xml_escape(kind), writer.section_address(position), text);
    };
    if (!ir::is_part_or_book(section.kind))
        return entry(section.kind.name(), xml_escape(typst_gen::contents_label(language, writer.design, section)));

    // Parts show number and title in spans of their own for the style sheet to set apart. An empty
    // one leaves no span, so a part without a number gets its title alone.
    auto const line = [](std::string_view what, std::string const& text) {
        return text.empty() ? "" : filled(R"(<span class="toc-part-{}">{}</span>)", what, xml_escape(text));
    };
    auto const name = typst_gen::number_and_title(language, writer.design, section);
    return entry("part", line("number", name.label) + line("title", name.title));
}

std::string series_paragraph(ir::Metadata const& meta)
{
    // A blank line gives an empty string, which lets both title pages add the result unasked.
    auto const series = ir::series_line(meta);
    return is_blank(series) ? "" : filled("<p class=\"book-series\">{}</p>\n", xml_escape(series));
}

}

std::string half_title_page(XhtmlWriter& writer, ir::Section const& section)
{
    auto const& meta = writer.book.meta;
    return filled("<section epub:type=\"halftitlepage\" class=\"halftitle\"{}>\n<h1 class=\"halftitle-title\">{}</h1>\n{}</section>",
        writer.id_attribute(section.id), xml_escape(title_of(meta)), series_paragraph(meta));
}

std::string title_page(XhtmlWriter& writer, ir::Section const& section)
{
    auto const& meta = writer.book.meta;
    auto out = filled("<section epub:type=\"titlepage\" class=\"titlepage\"{}>\n<h1 class=\"book-title\">{}</h1>\n",
        writer.id_attribute(section.id), xml_escape(title_of(meta)));
    auto const add_line = [&](std::string_view what, std::string const& text) { fill(out, "<p class=\"book-{}\">{}</p>\n", what, xml_escape(text)); };
    if (!is_blank(meta.subtitle.value_or("")))
        add_line("subtitle", *meta.subtitle);
    out += series_paragraph(meta);
    add_line("author", ir::author_line(meta));
    for (auto const& line : contributors::title_page_lines(meta))
        add_line("contributor", line);
    // No paragraph is written when the section names no picture or the writer does not know it.
    if (auto const* logo = writer.picture(section.image.value_or(""))) {
        // A leading of 1.3 makes the logo 2.6 em high.
        auto const height = fixed_decimals(2 * theme::number(writer.design, "type.leading"), 2); // two lines
        fill(out, "<p class=\"book-imprint\" style=\"margin-top: 3em\"><img src=\"{}\" alt=\"\" role=\"presentation\" style=\"height: {}em; width: auto\"/></p>\n",
            logo->address, height);
    }
    if (!is_blank(meta.publisher.value_or("")))
        add_line("publisher", *meta.publisher);
    return out + "</section>";
}

std::string contents_page(XhtmlWriter& writer, ir::Section const& section)
{
    auto out = filled("<section epub:type=\"toc\" class=\"contents-page\"{}>\n<h1 class=\"contents-title\">{}</h1>\n<ol class=\"contents\">\n",
        writer.id_attribute(section.id), xml_escape(contents_heading(writer.book)));
    // Links may lead to sections that come later and are not written yet, so an entry is built
    // from the section's data and position alone.
    for (std::size_t position = 0; position < writer.sections.size(); ++position)
        if (writer.sections[position]->in_toc)
            fill(out, "{}\n", contents_entry(writer, position));
    return out + "</ol>\n</section>";
}

std::string contents_heading(ir::Book const& book)
{
    // This searches the whole book and takes the first contents section. If there is none, or its
    // title is blank, the word of the book's language serves as the heading.
    auto const contents = std::ranges::find(book.sections, ir::SectionKind::Contents, &ir::Section::kind);
    auto const title = contents == book.sections.end() ? "" : contents->title.value_or("");
    return is_blank(title) ? std::string(locale_words(book.meta.language).contents) : title;
}

}
