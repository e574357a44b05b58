#include "folvane/render/epub/markup.hpp"

#include "base/fill.hpp"
#include "base/match.hpp"
#include "base/number.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "base/xml.hpp"
#include "folvane/locale_words.hpp"
#include "folvane/styled_text.hpp"
#include "folvane/typed_poems.hpp"

#include <cmath>
#include <numeric>

namespace folvane::render::epub {

namespace {

std::string write_paragraph(XhtmlWriter& writer, ir::Para const& paragraph)
{
    if (auto const rows = picture_rows::rows_of(paragraph.c); !rows.empty())
        return filled(R"(<p class="pictures">{}</p>)", write_picture_rows(writer, paragraph.c, rows));
    auto const has_class = paragraph.role == "noindent" || paragraph.role == "first";
    return filled("<p{}{}>{}</p>", has_class ? filled(R"( class="{}")", paragraph.role) : "", direction_of_paragraph(writer.book.meta, paragraph.c), write_inlines(writer, paragraph.c));
}

std::string write_heading(XhtmlWriter& writer, ir::Heading const& heading)
{
    auto const level = std::clamp<int>(heading.level, 2, 6); // the first is the section's title
    return filled("<h{}{}>{}</h{}>", level, direction_of_paragraph(writer.book.meta, heading.c), write_inlines(writer, heading.c), level);
}

std::string write_scene_break(XhtmlWriter const& writer, ir::SceneBreak const& scene_break)
{
    auto const& design = writer.design;
    auto const style = scene_break.style ? std::string_view(*scene_break.style) : theme::text(design, "scene_break.style");
    if (auto const drawn = typst_gen::drawn_ornament(style))
        return filled(R"(<p class="scene-break drawn">{}</p>)", drawn_ornament(writer, *drawn));
    if (style == "blank")
        return R"(<p class="scene-break blank">&#160;</p>)";
    if (style == "rule")
        return R"(<hr class="scene-break rule"/>)";
    auto const ornament = theme::text(design, "scene_break.ornament");
    auto const takes_stars = style == "asterism" && (ornament.empty() || ornament == "❦");
    return filled(R"(<p class="scene-break">{}</p>)", takes_stars ? "* * *" : xml_escape(ornament));
}

std::string write_quotation(XhtmlWriter& writer, ir::BlockQuote const& quotation)
{
    auto const with_poems = typed_poems::with_verse(quotation.blocks);
    auto out = "<blockquote>\n" + write_blocks(writer, with_poems ? *with_poems : quotation.blocks);
    if (quotation.attribution)
        fill(out, "\n<p class=\"attribution\"{}>{}</p>", direction_of_paragraph(writer.book.meta, *quotation.attribution), write_inlines(writer, *quotation.attribution));
    return out + "\n</blockquote>";
}

// Words in a line whose indent or look follows the book's direction.
std::string in_own_direction(XhtmlWriter const& writer, ir::Inlines const& words, std::string const& markup)
{
    auto const direction = direction_of_paragraph(writer.book.meta, words);
    return direction.empty() ? markup : filled("<span{}>{}</span>", direction, markup);
}

std::string write_verse(XhtmlWriter& writer, ir::Verse const& verse)
{
    std::vector<std::string> lines;
    for (auto const& line : verse.lines) {
        auto const markup = write_inlines(writer, line);
        auto const indent = std::min(markup.find_first_not_of(' '), markup.size());
        auto const text = replace_all(markup.substr(0, indent), " ", "\u00A0") + markup.substr(indent); // plain blanks would collapse
        auto const end = &line == &verse.lines.back() ? "" : "<br/>"; // for readers that leave the book's styles out
        lines.push_back(filled(R"(<span class="verse-line">{}{}</span>)", in_own_direction(writer, line, text.empty() ? "\u00A0" : text), end));
    }
    return filled(R"(<p class="verse">{}</p>)", join(lines, "\n"));
}

std::string write_list(XhtmlWriter& writer, ir::List const& list)
{
    auto const* tag = list.ordered ? "ol" : "ul";
    auto out = filled("<{}{}>\n", tag, list.ordered && list.start != 1 ? filled(R"( start="{}")", list.start) : "");
    for (auto const& item : list.items)
        fill(out, "<li>{}</li>\n", write_blocks(writer, item));
    return out + filled("</{}>", tag);
}

std::string write_figure(XhtmlWriter& writer, ir::Image const& image)
{
    auto const* picture = writer.picture(image.src);
    if (!picture)
        return {};
    auto const width = image.width ? filled(R"( style="width: {}%")", *image.width) : "";
    auto out = filled(R"(<figure class="{}"{}><img src="{}" alt="{}"{}{}/>)", image.full_page ? "figure full-page" : "figure",
        writer.id_attribute(image.label.value_or("")), picture->address, xml_escape(image.alt), picture->width_attribute, width);
    if (image.caption) {
        auto const number = ++writer.figures;
        fill(out, "\n<figcaption class=\"caption\">{} {}: {}</figcaption>", locale_words(writer.book.meta.language).figure, number, write_inlines(writer, *image.caption));
    }
    return out + "</figure>";
}

// As high as the screen, less the room for its caption. Reading systems differ too much for a style sheet to do that.
std::string plate_size_attribute(PixelSize size, std::string_view caption)
{
    auto const lines = std::max(std::ceil(static_cast<double>(character_count(caption)) / 65), 1.0);
    auto const caption_room = std::clamp(1.3 * lines + 1.4, 5.0, 14.0);
    auto const share_of_width = std::clamp(std::lround(90.0 * size.width / size.height), 10L, 100L);
    return filled(R"( style="height: calc(95vh - {}em); width: auto; max-width: {}%")", fixed_decimals(caption_room, 1), share_of_width);
}

std::string write_plate(XhtmlWriter& writer, ir::Plate const& plate)
{
    auto const* picture = writer.picture(plate.src);
    if (!picture)
        return {};
    auto const caption = plate.caption ? write_inlines(writer, *plate.caption) : "";
    auto out = filled(R"(<figure class="plate"{}><img src="{}" alt="{}"{}/>)", writer.id_attribute(plate.label.value_or("")), picture->address, xml_escape(plate.alt),
        picture->size ? plate_size_attribute(*picture->size, caption) : "");
    if (plate.caption)
        fill(out, "\n<figcaption class=\"plate-caption\">{}</figcaption>", caption);
    return out + "</figure>";
}

std::string write_row(XhtmlWriter& writer, ir::Table const& table, ir::Row const& row, std::string_view cell_tag)
{
    std::string out = "<tr>";
    for (std::size_t column = 0; column < row.size(); ++column) {
        auto const alignment = table.align && column < table.align->size() ? xml_escape((*table.align)[column]) : "left";
        fill(out, R"(<{} class="align-{}">{}</{}>)", cell_tag, alignment, write_blocks(writer, row[column]), cell_tag);
    }
    return out + "</tr>";
}

std::size_t letters_of_longest_word(ir::Block const& block)
{
    constexpr std::size_t usual = 8, most = 12; // what isn't text has the usual room
    auto const* paragraph = std::get_if<ir::Para>(&block.kind);
    auto const text = paragraph ? ir::plain_text(paragraph->c) : "";
    std::size_t letters = text.empty() ? usual : 0;
    for (auto const word : words_of(text))
        letters = std::max(letters, character_count(word));
    return std::min(letters, most);
}

// Equal columns would break words beside empty space.
std::string write_column_widths(ir::Table const& table)
{
    constexpr std::size_t space = 2;
    std::vector<std::size_t> widths;
    auto const make_room = [&](ir::Row const& row) {
        widths.resize(std::max(widths.size(), row.size()), space);
        for (std::size_t column = 0; column < row.size(); ++column)
            for (auto const& block : row[column])
                widths[column] = std::max(widths[column], letters_of_longest_word(block) + space);
    };
    make_room(table.header);
    std::ranges::for_each(table.rows, make_room);

    std::string out = "<colgroup>";
    for (auto const width : widths)
        fill(out, R"(<col style="width: {}%"/>)", 100 * width / std::accumulate(widths.begin(), widths.end(), std::size_t { 0 }));
    return out + "</colgroup>\n";
}

std::string write_table(XhtmlWriter& writer, ir::Table const& table)
{
    auto const id = writer.id_attribute(table.id.value_or(""));
    auto const number = table.caption ? ++writer.tables : 0;

    auto const has_many_cells = [](ir::Row const& row) { return row.size() >= 4; };
    auto const is_wide = writer.output == Output::Ebook && (has_many_cells(table.header) || std::ranges::any_of(table.rows, has_many_cells));
    auto out = is_wide ? "<table class=\"wide\">\n" + write_column_widths(table) : "<table>\n";
    if (styled_text::has_head(table))
        fill(out, "<thead>{}</thead>\n", write_row(writer, table, table.header, "th"));
    out += "<tbody>\n";
    for (auto const& row : table.rows)
        fill(out, "{}\n", write_row(writer, table, row, "td"));
    out += "</tbody>\n</table>";

    if (table.caption)
        fill(out, "\n<figcaption class=\"caption\">{} {}: {}</figcaption>", locale_words(writer.book.meta.language).table, number, write_inlines(writer, *table.caption));
    return table.caption || table.id ? filled("<figure class=\"table\"{}>\n{}\n</figure>", id, out) : out;
}

// Whoever is named first has one side, everybody else the other.
std::string write_messages(XhtmlWriter& writer, ir::Messages const& messages)
{
    std::string out = "<div class=\"messages\">\n";
    std::string_view first_speaker, speaker;
    for (auto const& message : messages.items) {
        if (!message.from.empty())
            speaker = message.from;
        if (first_speaker.empty())
            first_speaker = speaker;
        auto const* side = !speaker.empty() && speaker == first_speaker ? "one" : "two";
        auto const name = message.from.empty() ? "" : filled(R"(<span class="from">{}</span>)", xml_escape(message.from));
        auto const rows = picture_rows::rows_of(message.c);
        auto const said = rows.empty() ? in_own_direction(writer, message.c, write_inlines(writer, message.c)) : write_picture_rows(writer, message.c, rows);
        fill(out, "<p class=\"message message-{}\">{}{}</p>\n", side, name, said);
    }
    return out + "</div>";
}

std::string write_aside(XhtmlWriter& writer, ir::Aside const& aside)
{
    auto out = filled("<aside class=\"aside aside-{}\">\n", xml_escape(aside.kind));
    if (aside.title)
        fill(out, "<p class=\"aside-title\">{}</p>\n", write_inlines(writer, *aside.title));
    return out + write_blocks(writer, aside.blocks) + "\n</aside>";
}

}

std::string write_block(XhtmlWriter& writer, ir::Block const& block)
{
    auto const division = [&](std::string const& classes, ir::Blocks const& blocks) {
        return filled("<div class=\"{}\">\n{}\n</div>", xml_escape(classes), write_blocks(writer, blocks));
    };
    auto markup = Match {
        [&](ir::Para const& paragraph) { return write_paragraph(writer, paragraph); },
        [&](ir::Heading const& heading) { return write_heading(writer, heading); },
        [&](ir::SceneBreak const& scene_break) { return write_scene_break(writer, scene_break); },
        [&](ir::BlockQuote const& quotation) { return write_quotation(writer, quotation); },
        [&](ir::Verse const& verse) { return write_verse(writer, verse); },
        [&](ir::List const& list) { return write_list(writer, list); },
        [&](ir::Image const& image) { return write_figure(writer, image); },
        [&](ir::Plate const& plate) { return write_plate(writer, plate); },
        [&](ir::Code const& code) { return filled("<pre{}><code>{}</code></pre>", direction_of_code(writer.book.meta), xml_escape(code.text)); },
        [&](ir::Table const& table) { return write_table(writer, table); },
        [&](ir::Messages const& messages) { return write_messages(writer, messages); },
        [&](ir::Written const& written) { return division("written", written.blocks); },
        [&](ir::Aligned const& aligned) { return division("aligned align-" + aligned.how, aligned.blocks); },
        [&](ir::Aside const& aside) { return write_aside(writer, aside); },
        [&](ir::PageBreak const&) { return std::string(R"(<div class="page-break"></div>)"); },
    };
    return std::visit(markup, block.kind);
}

std::string write_blocks(XhtmlWriter& writer, ir::Blocks const& blocks)
{
    std::string out;
    Pieces lines(out, "\n");
    for (auto const& block : blocks)
        lines.add(write_block(writer, block));
    return out;
}

}
