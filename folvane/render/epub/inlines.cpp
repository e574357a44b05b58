/*
 * Turns runs of text, with their styles, links, pictures and notes, into XHTML. InlineWriter calls
 * itself for nested runs, and its two optional pointers carry what the surroundings ask for: a
 * place to put note marks inside a link, and styles for pictures set in rows. Notes and their
 * count gather in the shared XhtmlWriter, so the order of the calls decides the numbers.
 * write_inlines serves ordinary text, write_picture_rows pictures that stand in rows.
 */
#include "folvane/render/epub/markup.hpp"

#include "base/fill.hpp"
#include "base/match.hpp"
#include "base/number.hpp"
#include "base/xml.hpp"
#include "folvane/render/epub/addresses.hpp"
#include "folvane/render/note_marks.hpp"

namespace folvane::render::epub {

namespace {

constexpr std::string_view comma_between_marks = R"(<span class="noteref"><sup>,</sup></span>)";

// A link can hold no other, and a note's mark is one: inside a link's words the marks are put aside, to follow it.
struct InlineWriter {
    // The methods are const, yet through this reference they count notes, claim ids and add to the
    // list of notes.
    XhtmlWriter& writer;
    // Null outside a link. Inside one it points to the string that collects the marks.
    std::string* marks_behind_link = nullptr;
    std::map<ir::InlineImage const*, std::string> const* styles = nullptr; // of pictures that are no part of a line of text

    std::string write(ir::Inlines const& inlines) const
    {
        std::string out;
        for (std::size_t at = 0; at < inlines.size(); ++at) {
            // Notes 3 and 4 side by side would otherwise read as 34. Inside a link the marks are
            // collected elsewhere, and write_note sets the commas there.
            if (at > 0 && !marks_behind_link && note_marks_meet(inlines[at - 1], inlines[at]))
                out += comma_between_marks;
            out += write(inlines[at]);
        }
        return out;
    }

    std::string write(ir::Inline const& run) const
    {
        // Each kind of run needs a case here, as std::visit accepts only a visitor that handles
        // them all.
        auto markup = Match {
            [&](ir::Str const& text) { return xml_escape(text.v); },
            [&](ir::Break const&) { return std::string("<br/>"); },
            [&](ir::Emph const& styled) { return filled("<em>{}</em>", write(styled.c)); },
            [&](ir::Strong const& styled) { return filled("<strong>{}</strong>", write(styled.c)); },
            [&](ir::SmallCaps const& styled) { return filled(R"(<span class="smallcaps">{}</span>)", write(styled.c)); },
            [&](ir::Underline const& styled) { return filled(R"(<span class="underline">{}</span>)", write(styled.c)); },
            [&](ir::Strike const& styled) { return filled("<del>{}</del>", write(styled.c)); },
            [&](ir::Sup const& styled) { return filled("<sup>{}</sup>", write(styled.c)); },
            [&](ir::Sub const& styled) { return filled("<sub>{}</sub>", write(styled.c)); },
            [&](ir::Mono const& styled) { return filled("<code{}>{}</code>", direction_of_code(writer.book.meta), write(styled.c)); },
            [&](ir::Link const& link) { return write_link(link); },
            [&](ir::InlineImage const& image) { return write_picture(image); },
            [&](ir::Note const& note) { return write_note(note); },
        };
        return std::visit(markup, run.kind);
    }

    std::string write_link(ir::Link const& link) const
    {
        auto const address = link.href.starts_with('#') ? writer.anchor_address(link.href.substr(1)) : outside_address(link.href);
        // Only the words remain if the target has no address or if this link lies within another.
        if (!address || marks_behind_link)
            return words_of_link(link);
        std::string marks;
        // The inner writer fills the marks while it writes the words. It is handed the styles too,
        // so that a linked picture in a row keeps its size.
        auto const words = InlineWriter { writer, &marks, styles }.words_of_link(link);
        return filled(R"(<a href="{}">{}</a>{})", xml_escape(*address), words, marks);
    }

    std::string words_of_link(ir::Link const& link) const
    {
        if (!link.c.empty())
            return write(link.c);
        auto const& texts = writer.reference_texts;
        // A link without words shows the text known for its anchor, or failing that the bare
        // target.
        auto const text = link.href.starts_with('#') ? texts.find(link.href.substr(1)) : texts.end();
        return xml_escape(text == texts.end() ? link.href : text->second);
    }

    std::string write_picture(ir::InlineImage const& image) const
    {
        auto const* picture = writer.picture(image.src);
        // A picture the writer does not know leaves nothing behind, not even its description.
        if (!picture)
            return {};
        // The styles are keyed by the address of the image, and at() throws for one that is
        // missing: the rows have to point at the very images in the inlines and cover them all.
        auto const look = styles ? filled(R"(style="{}")", styles->at(&image)) : R"(class="inline-image")";
        return filled(R"(<img {} src="{}" alt="{}"{}/>)", look, picture->address, xml_escape(image.alt), picture->width_attribute);
    }

    // Its text is written here and listed later: so a figure in it has the number that references give it.
    std::string write_note(ir::Note const& note) const
    {
        // The number is taken before the note's blocks are written, so a note within this one gets
        // a higher number.
        auto const number = ++writer.note_count;
        auto const id = writer.own_id(filled("note-{}", number));
        auto const mark_id = writer.own_id(id + "-ref");
        // An index and not a reference, because writing the blocks may add further notes and so
        // move the list in memory.
        auto const place = writer.notes.size();
        writer.notes.push_back({ number, id, mark_id });
        auto text = write_blocks(writer, note.blocks);
        writer.notes[place].markup = std::move(text);

        auto mark = filled(R"(<a class="noteref" epub:type="noteref" href="#{}" id="{}"><sup>{}</sup></a>)", id, mark_id, number);
        if (!marks_behind_link)
            return mark;
        marks_behind_link->append(marks_behind_link->empty() ? "" : comma_between_marks).append(mark);
        // The mark now waits behind the link, so nothing stands at this spot.
        return {};
    }
};

}

std::string write_inlines(XhtmlWriter& writer, ir::Inlines const& inlines) { return InlineWriter { writer }.write(inlines); }

std::string write_picture_rows(XhtmlWriter& writer, ir::Inlines const& inlines, std::span<picture_rows::Row const> rows)
{
    constexpr double gap = 2; // in percent
    constexpr double text_size = 12;
    std::map<ir::InlineImage const*, std::string> styles;
    for (auto const& row : rows) {
        std::vector<std::optional<Size>> sizes;
        for (auto const* image : row) {
            auto const* picture = writer.picture(image->src);
            // An unknown picture keeps its place in the list without a size, so that sizes and
            // shares line up with the row.
            sizes.push_back(picture ? picture->seen : std::nullopt);
        }
        auto const shares = picture_rows::shares_of_width(sizes);
        for (std::size_t at = 0; at < row.size(); ++at) {
            // A picture that counts as an icon is sized by the text: a height of 18 gives 1.5em.
            // The others divide what the gaps leave of the width: in a row of two, a share of 0.5
            // gives 0.5 * (100 - 2), or 49%.
            if (auto const height = picture_rows::icon_height(sizes[at]))
                styles[row[at]] = filled("height: {}em", fixed_decimals(*height / text_size, 1));
            else
                styles[row[at]] = filled("max-width: {}%", fixed_decimals(shares[at] * (100 - gap * static_cast<double>(row.size() - 1)), 1));
        }
    }
    // The null pointer says that the rows are not inside a link. The styles are local and only
    // need to last for this call.
    return InlineWriter { writer, nullptr, &styles }.write(inlines);
}

}
