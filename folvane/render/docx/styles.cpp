// How the document looks: plain, with room between the lines for an editor's marks.
#include "base/language.hpp"
#include "base/xml.hpp"
#include "folvane/render/docx/writer.hpp"

#include <algorithm>

namespace folvane::render::docx {

namespace {

struct Style {
    std::string_view id, name, paragraph, run = {};
};
constexpr std::string_view set_off = R"(<w:ind w:left="720" w:right="720" w:firstLine="0"/>)", flush = R"(<w:ind w:firstLine="0"/>)";
constexpr Style styles[] = {
    { "Normal", "Normal", R"(<w:ind w:firstLine="432"/>)" },
    { "Heading1", "heading 1", R"(<w:spacing w:before="480" w:after="240"/><w:ind w:firstLine="0"/><w:outlineLvl w:val="0"/>)",
        R"(<w:b/><w:bCs/><w:sz w:val="36"/><w:szCs w:val="36"/>)" },
    { "Heading2", "heading 2", R"(<w:spacing w:before="240" w:after="120"/><w:ind w:firstLine="0"/><w:outlineLvl w:val="1"/>)",
        R"(<w:i/><w:iCs/><w:sz w:val="28"/><w:szCs w:val="28"/>)" },
    { "Heading3", "heading 3", R"(<w:ind w:firstLine="0"/><w:outlineLvl w:val="2"/>)", "<w:b/><w:bCs/>" },
    { "Quote", "Quote", set_off, "<w:i/><w:iCs/>" },
    { "FolvaneMessage", "Folvane Message", R"(<w:spacing w:after="60"/><w:ind w:left="360" w:firstLine="0"/>)" },
    { "FolvaneWritten", "Folvane Written Note", set_off, "<w:i/><w:iCs/>" },
    { "ListParagraph", "List Paragraph", R"(<w:ind w:left="720" w:firstLine="0"/>)" },
    { "Caption", "caption", flush, R"(<w:i/><w:iCs/><w:sz w:val="20"/><w:szCs w:val="20"/>)" },
    { "Code", "HTML Preformatted", flush, R"(<w:rFonts w:ascii="Consolas" w:hAnsi="Consolas"/><w:sz w:val="20"/><w:szCs w:val="20"/>)" },
};

std::string style_xml(Style const& style, bool runs_from_right)
{
    auto const is_normal = style.id == "Normal";
    std::string xml = is_normal ? R"(<w:style w:type="paragraph" w:default="1")" : R"(<w:style w:type="paragraph")";
    xml.append(" w:styleId=\"").append(style.id).append("\"><w:name w:val=\"").append(style.name).append("\"/>");
    xml.append(is_normal ? "" : R"(<w:basedOn w:val="Normal"/>)").append("<w:pPr>").append(is_normal && runs_from_right ? "<w:bidi/>" : "").append(style.paragraph).append("</w:pPr>");
    if (!style.run.empty())
        xml.append("<w:rPr>").append(style.run).append("</w:rPr>");
    return xml + "</w:style>\n";
}

std::string kind_of_list(std::string const& id, std::string const& format, std::string const& mark)
{
    return "<w:abstractNum w:abstractNumId=\"" + id + R"("><w:lvl w:ilvl="0"><w:start w:val="1"/><w:numFmt w:val=")" + format
        + "\"/><w:lvlText w:val=\"" + mark + R"("/><w:pPr><w:ind w:left="720" w:hanging="360"/></w:pPr></w:lvl></w:abstractNum>)" + "\n";
}

}

std::string write_docx_styles(std::string const& language)
{
    auto const runs_from_right = is_right_to_left(language);
    auto xml = std::string(declaration) + "<w:styles" + std::string(main_namespace) + ">\n";
    xml += R"(<w:docDefaults><w:rPrDefault><w:rPr><w:rFonts w:ascii="Georgia" w:hAnsi="Georgia" w:cs="Times New Roman"/><w:sz w:val="24"/><w:szCs w:val="24"/>)";
    xml += std::string("<w:lang ") + (runs_from_right ? "w:bidi" : "w:val") + "=\"" + xml_escape(language) + "\"/></w:rPr></w:rPrDefault>\n";
    xml += R"(<w:pPrDefault><w:pPr><w:spacing w:line="360" w:lineRule="auto"/></w:pPr></w:pPrDefault></w:docDefaults>)"
           "\n";
    for (auto const& style : styles)
        xml += style_xml(style, runs_from_right);
    return xml + "</w:styles>\n";
}

std::string write_docx_numbering(std::vector<ir::List const*> const& numbered_lists)
{
    auto xml = std::string(declaration) + "<w:numbering" + std::string(main_namespace) + ">\n";
    xml += kind_of_list("1", "bullet", "•") + kind_of_list("2", "decimal", "%1.");
    xml += "<w:num w:numId=\"" + std::to_string(bullet_numbering) + "\"><w:abstractNumId w:val=\"1\"/></w:num>\n";
    auto id = first_list_numbering;
    for (auto const* list : numbered_lists) {
        auto const start = std::to_string(std::max<std::int64_t>(list->start, 1));
        xml += "<w:num w:numId=\"" + std::to_string(id++) + R"("><w:abstractNumId w:val="2"/><w:lvlOverride w:ilvl="0">)";
        xml += "<w:startOverride w:val=\"" + start + "\"/></w:lvlOverride></w:num>\n";
    }
    return xml + "</w:numbering>\n";
}

// Word takes a document without them for one of 2007, when comments had no answers.
std::string write_docx_settings()
{
    return std::string(declaration) + "<w:settings" + std::string(main_namespace)
        + R"(><w:compat><w:compatSetting w:name="compatibilityMode" w:uri="http://schemas.microsoft.com/office/word" w:val="15"/></w:compat></w:settings>)"
          "\n";
}

}
