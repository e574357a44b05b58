// Words and pictures within a paragraph.
#include "base/files.hpp"
#include "base/match.hpp"
#include "base/picture_head.hpp"
#include "base/text.hpp"
#include "base/xml.hpp"
#include "folvane/printing/book_pictures.hpp"
#include "folvane/render/docx/writer.hpp"

#include <algorithm>
#include <cmath>

namespace folvane::render::docx {

namespace {

std::string run_properties(RunStyle const& style)
{
    std::string properties;
    auto const add = [&](bool is_on, std::string_view element) { properties += is_on ? element : ""; };
    add(style.mono, R"(<w:rFonts w:ascii="Consolas" w:hAnsi="Consolas"/>)");
    add(style.bold, "<w:b/><w:bCs/>"); // the second for scripts such as Hebrew and Arabic, which have marks of their own
    add(style.italic, "<w:i/><w:iCs/>");
    add(style.small_caps, "<w:smallCaps/>");
    add(style.underline || style.link, R"(<w:u w:val="single"/>)");
    add(style.strike, "<w:strike/>");
    if (!style.vert_align.empty())
        properties += "<w:vertAlign w:val=\"" + std::string(style.vert_align) + "\"/>";
    add(style.link, R"(<w:color w:val="0563C1"/>)");
    return properties;
}

template <typename T> RunStyle with(RunStyle style, T RunStyle::*field, std::type_identity_t<T> value)
{
    style.*field = value;
    return style;
}

std::string link_runs(DocxWriter& writer, ir::Link const& link, RunStyle const& style)
{
    if (!ir::link_allowed(link.href))
        return write_runs(writer, link.c, style);
    auto const id = writer.take_relationship();
    writer.hyperlinks.push_back({ id, link.href });
    auto const linked = with(style, &RunStyle::link, true);
    auto const words = link.c.empty() ? text_run(shown_words(link, writer.reference_words), linked) : write_runs(writer, link.c, linked);
    return "<w:hyperlink r:id=\"" + id + "\">" + words + "</w:hyperlink>";
}

std::string note_runs(DocxWriter& writer, ir::Note const& note, RunStyle const& style)
{
    auto runs = text_run(note_opens, style);
    for (auto const* paragraph : paragraphs_of(note))
        runs += write_runs(writer, *paragraph, with(style, &RunStyle::italic, true));
    return runs + text_run(note_closes, style);
}

// It becomes part of a member's name, and of an attribute.
std::string extension_of(std::filesystem::path const& file, std::string const* copy)
{
    if (copy)
        return picture_format(*copy) == PictureFormat::Png ? "png" : "jpg";
    auto const dotted = ascii_lower_case(file.extension().string());
    auto const is_plain = dotted.size() > 1 && dotted.find_first_not_of("abcdefghijklmnopqrstuvwxyz0123456789", 1) == dotted.npos;
    return is_plain ? dotted.substr(1) : "png";
}

DocxMedia const* embedded(DocxWriter& writer, std::string const& source)
{
    auto const file = files::inside(writer.book_folder, source); // the document goes to somebody else
    if (!file || !files::is_file(*file))
        return nullptr;
    if (auto const known = std::ranges::find(writer.media, *file, &DocxMedia::source); known != writer.media.end())
        return &*known;

    constexpr std::int64_t six_inches = 5'486'400;
    auto const found = writer.small_copies.find(*file);
    auto const* copy = found == writer.small_copies.end() ? nullptr : &found->second;
    if (!copy && book_pictures::is_made_of_lines(*file)) // it can't be drawn, and word processors would not know it
        return nullptr;
    auto const info = copy ? picture_info(*copy) : fail("");
    auto const size = info ? std::optional(info->size) : upright_size(*file);
    auto const shape = size && size->width > 0 ? static_cast<double>(size->height) / size->width : 0.75;
    auto const name = "media/image" + std::to_string(writer.media.size() + 1) + "." + extension_of(*file, copy);
    return &writer.media.emplace_back(*file, name, writer.take_relationship(), six_inches, static_cast<std::int64_t>(shape * six_inches));
}

}

Directions::Directions(std::string_view paragraph, bool book_runs_from_right)
    : paragraph_runs_from_right_(runs_from_right(paragraph, book_runs_from_right))
    , parts_(parts_by_direction(Utf16Text(paragraph), paragraph_runs_from_right_))
{
}

std::vector<Directions::Part> Directions::take(std::string_view words)
{
    std::vector<Part> taken;
    auto part = std::ranges::upper_bound(parts_, taken_, {}, &PartByDirection::end);
    for (; !words.empty() && part != parts_.end(); ++part) {
        auto const piece = words.substr(0, part->end - taken_);
        taken.push_back({ piece, part->level % 2 == 1 });
        taken_ += piece.size();
        words.remove_prefix(piece.size());
    }
    if (!words.empty())
        taken.push_back({ words, paragraph_runs_from_right_ });
    return taken;
}

std::string text_run(std::string_view text, RunStyle const& style)
{
    auto const parts = style.directions && !text.empty() ? style.directions->take(text) : std::vector { Directions::Part { text, false } };
    std::string runs;
    for (auto const& part : parts) {
        auto const properties = run_properties(style) + (part.runs_from_right ? "<w:rtl/>" : "");
        runs += properties.empty() ? "<w:r>" : "<w:r><w:rPr>" + properties + "</w:rPr>";
        runs += "<w:t xml:space=\"preserve\">" + xml_escape(part.text) + "</w:t></w:r>";
    }
    return runs;
}

std::string write_runs(DocxWriter& writer, ir::Inlines const& inlines, RunStyle const& style)
{
    auto const runs_of = Match {
        [&](ir::Str const& text) { return text_run(text.v, style); },
        [&](ir::Break const&) {
            if (style.directions)
                style.directions->take(" ");
            return std::string("<w:r><w:br/></w:r>");
        },
        [&](ir::Emph const& run) { return write_runs(writer, run.c, with(style, &RunStyle::italic, true)); },
        [&](ir::Strong const& run) { return write_runs(writer, run.c, with(style, &RunStyle::bold, true)); },
        [&](ir::SmallCaps const& run) { return write_runs(writer, run.c, with(style, &RunStyle::small_caps, true)); },
        [&](ir::Underline const& run) { return write_runs(writer, run.c, with(style, &RunStyle::underline, true)); },
        [&](ir::Strike const& run) { return write_runs(writer, run.c, with(style, &RunStyle::strike, true)); },
        [&](ir::Sup const& run) { return write_runs(writer, run.c, with(style, &RunStyle::vert_align, "superscript")); },
        [&](ir::Sub const& run) { return write_runs(writer, run.c, with(style, &RunStyle::vert_align, "subscript")); },
        [&](ir::Mono const& run) { return write_runs(writer, run.c, with(style, &RunStyle::mono, true)); },
        [&](ir::Link const& link) { return link_runs(writer, link, style); },
        [&](ir::InlineImage const& picture) {
            constexpr PictureExtent line { .height = 1.0 / 6 };
            auto const stands_alone = style.pictures && style.pictures->contains(&picture);
            return picture_run(writer, picture.src, picture.alt, stands_alone ? style.pictures->at(&picture) : line);
        },
        [&](ir::Note const& note) { return note_runs(writer, note, style); },
    };
    std::string runs;
    for (auto const& run : inlines)
        runs += std::visit(runs_of, run.kind);
    return runs;
}

std::string picture_run(DocxWriter& writer, std::string const& source, std::string const& description, PictureExtent extent)
{
    auto const* media = embedded(writer, source);
    if (!media)
        return {};
    constexpr double inch = 914'400;
    auto const width = static_cast<double>(media->width), height = std::max(1.0, static_cast<double>(media->height));
    auto const scale = std::min(extent.width * inch / width, extent.height * inch / height);
    auto const length = [&](double side) { return std::to_string(std::llround(side * scale)); };
    auto const size = "cx=\"" + length(width) + "\" cy=\"" + length(height) + "\"";
    auto const number = std::to_string(++writer.shown_pictures);
    auto const names = "id=\"" + number + "\" name=\"Picture " + number + "\" descr=\"" + xml_escape(description) + "\"";
    return R"(<w:r><w:drawing><wp:inline distT="0" distB="0" distL="0" distR="0"><wp:extent )" + size + "/><wp:docPr " + names + "/>"
        + R"(<a:graphic><a:graphicData uri="http://schemas.openxmlformats.org/drawingml/2006/picture"><pic:pic>)"
        + "<pic:nvPicPr><pic:cNvPr " + names + "/><pic:cNvPicPr/></pic:nvPicPr>"
        + "<pic:blipFill><a:blip r:embed=\"" + media->relationship + "\"/><a:stretch><a:fillRect/></a:stretch></pic:blipFill>"
        + R"(<pic:spPr><a:xfrm><a:off x="0" y="0"/><a:ext )" + size + R"(/></a:xfrm><a:prstGeom prst="rect"><a:avLst/></a:prstGeom></pic:spPr>)"
        + "</pic:pic></a:graphicData></a:graphic></wp:inline></w:drawing></w:r>";
}

}
