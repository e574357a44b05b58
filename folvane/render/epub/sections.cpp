/*
 * Writes a section of the book as one element: a header where there is something to show, then the
 * blocks, then the notes that were met on the way. The half title, the title page and the contents
 * are handed to functions of their own. The writer is shared state: writing inlines can add notes
 * to it and move its count on, so the pieces must be written in reading order and the notes taken
 * out last.
 */
#include "folvane/render/epub/markup.hpp"

#include "base/fill.hpp"
#include "base/xml.hpp"
#include "folvane/lead_ins.hpp"
#include "folvane/opener.hpp"
#include "folvane/typed_poems.hpp"

#include <utility>

namespace folvane::render::epub {

namespace {

// A subtitle is read by itself where the title isn't shown.
bool has_header(ir::Section const& section)
{
    // Where shows_its_blocks says no there is no header, whatever number or title the section has.
    // opening_picture relies on the same answer, so a picture isn't asked for without a header to
    // hold it.
    return shows_its_blocks(section) && (section.number || section.show_title || section.subtitle || section.author);
}

std::string_view structural_type(ir::SectionKind const& kind)
{
    // The exact type wins over the broad ones. What is neither a chapter nor front or back matter
    // counts as body matter.
    if (auto const type = epub_type(kind))
        return *type;
    if (kind == ir::SectionKind::Chapter)
        return "chapter";
    if (ir::is_front_matter_kind(kind))
        return "frontmatter";
    return ir::is_back_matter(kind) ? "backmatter" : "bodymatter";
}

std::string rule_below_title(XhtmlWriter const& writer)
{
    auto const& design = writer.design;
    auto const rule = theme::text(design, "chapter.rule");
    if (auto const drawn = typst_gen::drawn_ornament(rule))
        return filled(R"(<p class="chapter-ornament drawn">{}</p>)", drawn_ornament(writer, *drawn));
    if (rule == "thin")
        return R"(<hr class="chapter-rule"/>)";
    // Needed only for the rule "ornament", which takes the scene break's ornament when the chapter
    // has none. If both are empty, or the rule is some other word, nothing is drawn.
    auto ornament = theme::text(design, "chapter.ornament");
    if (ornament.empty())
        ornament = theme::text(design, "scene_break.ornament");
    return rule == "ornament" && !ornament.empty() ? filled(R"(<p class="chapter-ornament">{}</p>)", xml_escape(ornament)) : "";
}

std::string write_header(XhtmlWriter const& writer, ir::Section const& section)
{
    auto const kind = ir::opening_word(section.kind); // begins the classes and the settings
    auto const number = typst_gen::section_number_label(writer.book.meta.language, writer.design, section);
    // A title that only repeats the number isn't shown twice: where the title and with_title are
    // both "Chapter 3", shows_title is false, the number line takes its stand-alone form and the
    // heading is left out.
    auto const shows_title = section.show_title && section.title && *section.title != number.with_title;

    std::string out;
    Pieces lines(out, "\n");
    auto const add_line = [&](std::string_view tag, std::string_view what, std::string const& text) {
        if (!is_blank(text))
            lines.add(filled(R"(<{} class="{}-{}">{}</{}>)", tag, kind, what, xml_escape(text), tag));
    };
    lines.add(filled(R"(<header class="{}-header">)", kind));
    // Only an ebook has the picture in its header; the one page leaves it out even when the writer
    // knows it.
    if (auto const* picture = writer.picture(opening_picture(writer.design, section)); picture && writer.output == Output::Ebook)
        lines.add(filled(R"(<p class="{}-image"><img src="{}" alt="" role="presentation"/></p>)", kind, picture->address));
    add_line("p", "number", shows_title ? number.with_title : number.alone);
    add_line("h1", "title", shows_title ? *section.title : "");
    add_line("p", "subtitle", section.subtitle.value_or(""));
    add_line("p", "author", section.author.value_or(""));
    if (!ir::is_part_or_book(section.kind))
        lines.add(rule_below_title(writer));
    lines.add("</header>");
    return out;
}

// A style that isn't named here is treated as a drop cap.
std::string_view capital_class(std::string_view opener_style)
{
    if (opener_style == "smallcaps")
        return "leadcap";
    return opener_style == "raised" ? "raisedcap" : "dropcap";
}

std::string_view lead_class(std::string_view lead_case)
{
    if (lead_case == "smallcaps")
        return "lead-smallcaps";
    return lead_case == "uppercase" ? "lead-upper" : "lead-plain";
}

std::string write_opening(XhtmlWriter& writer, opener::Opening const& opening, std::string_view style, std::string_view direction)
{
    // The paragraph and the capital share a name: a drop cap gives "dropcap-para" here and
    // "dropcap" on the span, so a style sheet can address either.
    auto out = filled(R"(<p class="first {}-para"{}>)", capital_class(style), direction);
    if (!opening.capital.empty())
        fill(out, R"(<span class="{}">{}</span>)", capital_class(style), xml_escape(opening.capital));
    // Written before the rest, because notes are numbered as they are met. The capital is plain
    // text, while lead and rest keep their inlines.
    if (!opening.lead.empty()) {
        auto const lead_case = theme::text(writer.design, "chapter.lead_case");
        fill(out, R"(<span class="{}">{}</span>)", lead_class(lead_case), write_inlines(writer, opening.lead));
    }
    return out + write_inlines(writer, opening.rest) + "</p>";
}

std::string write_after_scene_break(XhtmlWriter& writer, ir::Block const& block)
{
    // Only a paragraph without rows of pictures gets a lead, and only if the design asks for small
    // capitals; the rest is written as usual.
    auto const* paragraph = std::get_if<ir::Para>(&block.kind);
    if (!paragraph || !picture_rows::rows_of(paragraph->c).empty() || theme::text(writer.design, "scene_break.after") != "smallcaps")
        return write_block(writer, block);
    // A setting of 0 is raised to 1, so that at least one word is asked for.
    auto const words = opener::lead_words(paragraph->c, std::max<std::uint64_t>(theme::count(writer.design, "scene_break.after_words"), 1));
    if (words.lead.empty())
        return write_block(writer, block);
    // Kept in a variable because C++ leaves open which argument of a call is evaluated first.
    // Within the call below, a note in the rest could be numbered before one in the lead.
    auto const lead = write_inlines(writer, words.lead);
    return filled(R"(<p class="noindent"{}><span class="after-break-lead">{}</span>{}</p>)", direction_of_paragraph(writer.book.meta, paragraph->c), lead, write_inlines(writer, words.rest));
}

std::string_view class_of(lead_ins::Part part) // of a paragraph
{
    switch (part) {
    case lead_ins::Part::Name:
        return "speaker";
    case lead_ins::Part::Prose:
        return "speech";
    case lead_ins::Part::Direction:
        return "direction";
    case lead_ins::Part::None:
    case lead_ins::Part::Verse:
        break;
    }
    // None and verse have no class, which write_text takes as a sign to write the block in the
    // ordinary way.
    return {};
}

void write_text(XhtmlWriter& writer, ir::Blocks const& typed, Pieces& lines)
{
    // Holds the changed blocks, if there are any, and must outlive the reference below. From here
    // on only that reference is used, since the parts are matched to the blocks by position.
    auto const with_poems = typed_poems::with_verse(typed);
    auto const& blocks = with_poems ? *with_poems : typed;
    auto const style = theme::text(writer.design, "chapter.opener");
    auto const opening = opener::opening(blocks, style, theme::count(writer.design, "chapter.lead_words"));
    auto const first_paragraph = std::ranges::find_if(blocks, [](ir::Block const& block) { return std::holds_alternative<ir::Para>(block.kind); });
    auto const parts = lead_ins::parts_of_play(blocks, lead_ins::LeadIns(blocks));
    for (auto block = blocks.begin(); block != blocks.end(); ++block) {
        auto const part_class = class_of(parts[static_cast<std::size_t>(block - blocks.begin())]);
        auto const* paragraph = std::get_if<ir::Para>(&block->kind);
        // The order of the tests decides: the opening wins over a part of a play, so a first
        // paragraph that is a speech gets no "speech" class, and a part wins over the lead after a
        // scene break.
        if (opening && block == first_paragraph)
            lines.add(write_opening(writer, *opening, style, direction_of_paragraph(writer.book.meta, paragraph->c)));
        else if (!part_class.empty())
            lines.add(filled(R"(<p class="{}"{}>{}</p>)", part_class, direction_of_paragraph(writer.book.meta, paragraph->c), write_inlines(writer, paragraph->c)));
        else if (block != blocks.begin() && std::holds_alternative<ir::SceneBreak>(std::prev(block)->kind))
            lines.add(write_after_scene_break(writer, *block));
        else
            lines.add(write_block(writer, *block));
    }
}

std::string write_notes(std::vector<WrittenNote> const& notes)
{
    if (notes.empty())
        return {};
    std::string out = "<section class=\"notes\" epub:type=\"endnotes\">\n";
    for (auto const& note : notes) {
        // The link back goes to the id of the note's mark in the text, and the mark's own link can
        // reach the note by the id on the aside.
        auto const way_back = filled(R"(<p class="note-number"><a href="#{}">{}</a></p>)", note.mark_id, note.number);
        fill(out, "<aside epub:type=\"footnote\" id=\"{}\" class=\"footnote\">{}{}</aside>\n", note.id, way_back, note.markup);
    }
    return out + "</section>";
}

}

std::string write_section(XhtmlWriter& writer, ir::Section const& section)
{
    if (section.kind == ir::SectionKind::HalfTitle)
        return half_title_page(writer, section);
    if (section.kind == ir::SectionKind::TitlePage)
        return title_page(writer, section);
    if (section.kind == ir::SectionKind::Contents)
        return contents_page(writer, section);

    // With any setting but "end" the count starts afresh in each section; with "end" it carries on
    // from the one before. The special pages above return earlier and leave it alone.
    if (theme::text(writer.design, "page.notes") != "end")
        writer.note_count = 0;
    std::string out;
    Pieces lines(out, "\n");
    lines.add(filled(R"(<section epub:type="{}" class="{}"{}>)",
        structural_type(section.kind), xml_escape(section.kind.name()), writer.id_attribute(section.id)));
    if (has_header(section))
        lines.add(write_header(writer, section));
    write_text(writer, section.blocks, lines);
    // Must follow write_text, which fills the list. The exchange leaves the writer's list empty,
    // so the next section doesn't repeat these notes.
    lines.add(write_notes(std::exchange(writer.notes, {})));
    lines.add("</section>");
    return out;
}

std::optional<std::string_view> epub_type(ir::SectionKind const& kind)
{
    auto const type = kind.name() == "cover" ? kind.name() : ir::row_of(kind).ebook_type; // only an ebook has its cover among the sections
    return type.empty() ? std::nullopt : std::optional(type);
}

std::string_view opening_picture(Design const& design, ir::Section const& section)
{
    // Decided before the header is asked about, because a title page shows its picture whether or
    // not it would have one.
    if (section.kind == ir::SectionKind::TitlePage)
        return section.image ? std::string_view(*section.image) : std::string_view(); // the publisher's device
    if (!has_header(section))
        return {};
    // The section's own picture wins over the design's, whose setting is named after the opening
    // word: "chapter" asks for "chapter.image".
    return section.image ? std::string_view(*section.image) : theme::text(design, std::string(ir::opening_word(section.kind)) + ".image");
}

}
