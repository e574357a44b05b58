// The text of the document: "word/document.xml".
#include "base/language.hpp"
#include "base/match.hpp"
#include "base/picture_head.hpp"
#include "base/text.hpp"
#include "folvane/picture_rows.hpp"
#include "folvane/render/docx/writer.hpp"

#include <algorithm>

namespace folvane::render::docx {

namespace {

using Role = Paragraph::Role;

constexpr std::string_view other_namespaces = R"( xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships")"
                                              R"( xmlns:wp="http://schemas.openxmlformats.org/drawingml/2006/wordprocessingDrawing")"
                                              R"( xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main")"
                                              R"( xmlns:pic="http://schemas.openxmlformats.org/drawingml/2006/picture")";
constexpr std::string_view letter_page = R"(<w:sectPr><w:pgSz w:w="12240" w:h="15840"/>)"
                                         R"(<w:pgMar w:top="1440" w:right="1440" w:bottom="1440" w:left="1440")"
                                         R"( w:header="720" w:footer="720" w:gutter="0"/></w:sectPr>)";
constexpr char const* new_page = "<w:pageBreakBefore/>";

std::string style(std::string const& id) { return "<w:pStyle w:val=\"" + id + "\"/>"; }
std::string aligned(std::string const& how) { return "<w:jc w:val=\"" + how + "\"/>"; }
std::string indent(int twips) { return "<w:ind w:left=\"" + std::to_string(twips) + "\"/>"; }

std::string paragraph_xml(std::string const& properties, std::string const& runs)
{
    return "<w:p>" + (properties.empty() ? "" : "<w:pPr>" + properties + "</w:pPr>") + runs + "</w:p>\n";
}

std::string numbering(DocxWriter& writer, ir::List const& list)
{
    auto& lists = writer.numbered_lists;
    auto const place = static_cast<std::size_t>(std::ranges::find(lists, &list) - lists.begin());
    if (list.ordered && place == lists.size())
        lists.push_back(&list);
    auto const id = list.ordered ? first_list_numbering + place : bullet_numbering;
    return R"(<w:numPr><w:ilvl w:val="0"/><w:numId w:val=")" + std::to_string(id) + "\"/></w:numPr>";
}

std::string properties_of(DocxWriter& writer, Paragraph const& paragraph, bool from_right)
{
    auto const& kind = paragraph.block->kind;
    switch (paragraph.role) {
    case Role::Heading:
        return style("Heading" + std::to_string(std::clamp<int>(std::get<ir::Heading>(kind).level, 1, 6)));
    case Role::SceneBreak:
    case Role::Picture:
        return aligned("center");
    case Role::Plate:
        return new_page + aligned("center");
    case Role::Quote:
        return style("Quote");
    case Role::Attribution:
        return style("Quote") + aligned("right");
    case Role::VerseLine:
        return indent(720);
    case Role::Item:
        return style("ListParagraph") + numbering(writer, std::get<ir::List>(kind));
    case Role::Caption:
        return style("Caption") + aligned("center");
    case Role::TableCaption:
        return paragraph.words ? style("Caption") : "";
    case Role::CodeLine:
        return style("Code");
    case Role::Message:
        return style("FolvaneMessage");
    case Role::Written:
        return style("FolvaneWritten");
    case Role::Aligned: {
        auto const& how = std::get<ir::Aligned>(kind).how;
        return aligned(how == "center" ? how : (how == "right") == from_right ? "left"
                                                                              : "right"); // where a paragraph begins is called its left
    }
    case Role::AsideTitle:
        return style("Heading3") + indent(360);
    case Role::Aside:
        return indent(360);
    case Role::HeaderCell:
    case Role::Cell:
        return R"(<w:ind w:firstLine="0"/>)"; // its other lines stand flush
    case Role::Body:
    case Role::PageBreak:
        break;
    }
    return {};
}

template <typename Picture> std::string picture_of(DocxWriter& writer, ir::Block const& block)
{
    auto const& picture = std::get<Picture>(block.kind);
    return picture_run(writer, picture.src, picture.alt);
}

std::size_t columns_of(ir::Table const& table)
{
    auto columns = std::max<std::size_t>(table.header.size(), 1);
    for (auto const& row : table.rows)
        columns = std::max(columns, row.size());
    return columns;
}

double width_of(Paragraph const& paragraph)
{
    constexpr double text_width = 6, cell_margins = 0.15;
    auto const* table = std::get_if<ir::Table>(&paragraph.block->kind);
    if (!table || (paragraph.role != Role::Cell && paragraph.role != Role::HeaderCell))
        return text_width;
    return text_width / static_cast<double>(columns_of(*table)) - cell_margins;
}

// Also those beside lines of text, and those with notes behind them.
std::vector<picture_rows::Row> rows_of_pictures(ir::Inlines const& words)
{
    auto rows = picture_rows::rows_of(words);
    if (!rows.empty())
        return rows;
    auto has_words = false;
    picture_rows::Row row;
    auto const end_line = [&] {
        if (!std::exchange(has_words, false) && !row.empty())
            rows.push_back(row);
        row.clear();
    };
    auto const take = Match {
        [&](ir::InlineImage const& picture) { row.push_back(&picture); },
        [](ir::Note const&) {},
        [&](ir::Break const&) { end_line(); },
        [&](ir::Str const& text) {
            auto const lines = split(std::string_view(text.v), "\n");
            for (std::size_t at = 0; at < lines.size(); ++at) {
                if (at > 0)
                    end_line();
                has_words = has_words || !trim(lines[at]).empty();
            }
        },
        [&](auto const&) { has_words = true; },
    };
    for (auto const& run : words)
        std::visit(take, run.kind);
    end_line();
    return rows;
}

PictureExtents extents_of_pictures(DocxWriter const& writer, Paragraph const& paragraph)
{
    constexpr double points_per_inch = 72;
    PictureExtents extents;
    for (auto const& row : rows_of_pictures(*paragraph.words)) {
        std::vector<std::optional<Size>> sizes;
        for (auto const* picture : row)
            sizes.push_back(size_on_screen(writer.book_folder / picture->src));
        auto const shares = picture_rows::shares_of_width(sizes);
        for (std::size_t at = 0; at < row.size(); ++at) {
            auto& extent = extents[row[at]];
            extent.width = width_of(paragraph) * shares[at];
            if (auto const height = picture_rows::icon_height(sizes[at]))
                extent.height = *height / points_per_inch;
        }
    }
    return extents;
}

// Paragraphs run as the book does, unless they say otherwise. Word wants that said before how they stand.
std::string with_direction(std::string properties, DocxWriter const& writer, Directions const& directions)
{
    auto const from_right = directions.paragraph_runs_from_right();
    if (is_right_to_left(writer.language) != from_right)
        properties.insert(std::min({ properties.size(), properties.find("<w:ind"), properties.find("<w:jc") }), from_right ? "<w:bidi/>" : "<w:bidi w:val=\"0\"/>");
    return properties;
}

std::string write_paragraph(DocxWriter& writer, Paragraph const& paragraph)
{
    auto const role = paragraph.role;
    auto const words = paragraph.words ? written_text(*paragraph.words, writer.reference_words) : "";
    Directions directions(paragraph.lead + words, is_right_to_left(writer.language));
    auto const properties = with_direction(properties_of(writer, paragraph, directions.paragraph_runs_from_right()), writer, directions);
    if (role == Role::Picture || role == Role::Plate) {
        auto const run = role == Role::Plate ? picture_of<ir::Plate>(writer, *paragraph.block) : picture_of<ir::Image>(writer, *paragraph.block);
        return run.empty() ? run : paragraph_xml(properties, run);
    }
    std::string runs = role == Role::PageBreak ? R"(<w:r><w:br w:type="page"/></w:r>)" : "";
    if (!paragraph.lead.empty())
        runs += text_run(paragraph.lead, { .bold = role == Role::Message, .mono = role == Role::CodeLine, .directions = &directions });
    if (paragraph.words) {
        auto const pictures = extents_of_pictures(writer, paragraph);
        runs += write_runs(writer, *paragraph.words, { .bold = role == Role::HeaderCell, .pictures = &pictures, .directions = &directions });
    }
    return paragraph_xml(properties, runs);
}

std::string table_start(DocxWriter const& writer, ir::Table const& table)
{
    auto xml = std::string("<w:tbl><w:tblPr>") + (is_right_to_left(writer.language) ? "<w:bidiVisual/>" : "");
    xml += R"(<w:tblBorders><w:top w:val="single" w:sz="4" w:color="auto"/><w:bottom w:val="single" w:sz="4" w:color="auto"/></w:tblBorders></w:tblPr>)"
           "\n<w:tblGrid>";
    // Word fits the columns to their words. Other programs may take these widths as they are; left out, they would be zero.
    constexpr std::size_t text_width = 9360; // in twentieths of a point
    auto const columns = columns_of(table);
    for (std::size_t column = 0; column < columns; ++column)
        xml += "<w:gridCol w:w=\"" + std::to_string(text_width / columns) + "\"/>";
    return xml + "</w:tblGrid>\n";
}

std::string table_xml(DocxWriter const& writer, TableMark mark, ir::Block const& table, std::string_view so_far)
{
    switch (mark) {
    case TableMark::TableStart:
        return table_start(writer, std::get<ir::Table>(table.kind));
    case TableMark::HeadStart:
        return "<w:tr><w:trPr><w:tblHeader/></w:trPr>";
    case TableMark::RowStart:
        return "<w:tr>";
    case TableMark::CellStart:
        return "<w:tc><w:tcPr/>";
    case TableMark::CellEnd: // Word opens no document with a cell that ends otherwise
        return so_far.ends_with("</w:p>\n") ? "</w:tc>" : "<w:p/></w:tc>";
    case TableMark::RowEnd:
        return "</w:tr>\n";
    case TableMark::TableEnd:
        break;
    }
    return "</w:tbl>\n";
}

std::string write_docx_blocks(DocxWriter& writer, ir::Block const& block)
{
    std::string xml;
    auto const add_paragraph = [&](Paragraph const& paragraph) { xml += write_paragraph(writer, paragraph); };
    walk(block, add_paragraph, [&](TableMark mark, ir::Block const& table) { xml += table_xml(writer, mark, table, xml); });
    return xml;
}

std::string write_title(DocxWriter const& writer, ir::Section const& section, bool is_first)
{
    if (!section.title)
        return {};
    auto const line = [&](std::string properties, std::string const& words) {
        Directions directions(words, is_right_to_left(writer.language));
        return paragraph_xml(with_direction(std::move(properties), writer, directions), text_run(words, { .directions = &directions }));
    };
    auto const title = line(style("Heading1") + (is_first ? "" : new_page), *section.title);
    return section.subtitle ? title + line(style("Heading2"), *section.subtitle) : title;
}

}

std::string write_docx_body(DocxWriter& writer, std::span<ir::Section const> sections, std::span<DocxQuery const> queries)
{
    std::map<Anchor, std::vector<DocxQuery const*>> anchored;
    auto const anchors = anchors_of(sections, queries);
    for (std::size_t query = 0; query < queries.size(); ++query)
        anchored[anchors[query]].push_back(&queries[query]);
    auto const with_comments = [&](std::string xml, Anchor const& anchor) {
        std::vector<std::size_t> ids;
        if (auto const here = anchored.extract(anchor)) {
            for (auto const* query : here.mapped())
                std::ranges::copy(comments_for_query(writer, *query), std::back_inserter(ids));
        }
        anchor_comments(xml, ids);
        return xml;
    };

    auto document = std::string(declaration) + "<w:document" + std::string(main_namespace) + std::string(other_namespaces) + ">\n<w:body>\n";
    for (std::size_t section = 0; section < sections.size(); ++section) {
        auto xml = write_title(writer, sections[section], section == 0);
        for (std::size_t block = 0; block < sections[section].blocks.size(); ++block)
            xml += with_comments(write_docx_blocks(writer, sections[section].blocks[block]), { section, block });
        document += with_comments(std::move(xml), { section });
    }
    return document + std::string(letter_page) + "\n</w:body>\n</w:document>\n";
}

}
