// Conversations as Word's comments: their marks in the text, and the three parts that hold words and threads.
#include "base/hash.hpp"
#include "base/language.hpp"
#include "base/text.hpp"
#include "base/time.hpp"
#include "base/unicode.hpp"
#include "base/xml.hpp"
#include "folvane/render/docx/writer.hpp"

#include <ranges>

namespace folvane::render::docx {

namespace {

std::string hex_8(std::size_t value) { return upper_case(hex_16(value).substr(8)); }
std::string para_id(std::size_t comment) { return hex_8(0x10000000 + comment); }
std::string durable_id(std::size_t comment) { return hex_8(0x20000000 + comment); }

std::string initials(std::string_view name)
{
    std::string letters;
    auto const words = words_of(name);
    for (auto const word : words | std::views::take(3)) {
        std::size_t at = 0;
        append_character(letters, next_character(word, at));
    }
    return letters.empty() ? "AU" : letters;
}

}

std::vector<std::size_t> comments_for_query(DocxWriter& writer, DocxQuery const& query)
{
    std::vector<std::size_t> ids;
    for (auto const& turn : query.turns) {
        writer.comments.push_back({ turn, writer.comments.size() + 1, ids.empty() ? std::nullopt : std::optional(ids.front()) });
        ids.push_back(writer.comments.back().id);
    }
    return ids;
}

void anchor_comments(std::string& xml, std::vector<std::size_t> const& ids)
{
    constexpr std::string_view opening = "<w:p>", properties_end = "</w:pPr>";
    auto const start = ids.empty() ? xml.npos : xml.find(opening);
    if (start == xml.npos)
        return;
    std::string starts, ends;
    for (auto const id : ids) {
        auto const rest = " w:id=\"" + std::to_string(id) + "\"/>";
        starts += "<w:commentRangeStart" + rest;
        ends += "<w:commentRangeEnd" + rest + "<w:r><w:commentReference" + rest + "</w:r>";
    }
    auto const end = xml.find("</w:p>", start), properties = xml.find(properties_end, start);
    xml.insert(end, ends);
    xml.insert(properties < end ? properties + properties_end.size() : start + opening.size(), starts);
}

std::string write_comments(DocxWriter const& writer)
{
    auto const date = utc_time_text(now());
    auto xml = std::string(declaration) + "<w:comments" + std::string(main_namespace)
        + R"( xmlns:w14="http://schemas.microsoft.com/office/word/2010/wordml")"
        + R"( xmlns:mc="http://schemas.openxmlformats.org/markup-compatibility/2006" mc:Ignorable="w14">)";
    for (auto const& [turn, id, parent] : writer.comments) {
        xml += "<w:comment w:id=\"" + std::to_string(id) + "\" w:author=\"" + xml_escape(turn.who) + "\"";
        xml += " w:initials=\"" + xml_escape(initials(turn.who)) + "\" w:date=\"" + date + "\">";
        Directions directions(turn.text, is_right_to_left(writer.language));
        xml += "<w:p w14:paraId=\"" + para_id(id) + "\" w14:textId=\"" + para_id(id) + "\">" + text_run(turn.text, { .directions = &directions }) + "</w:p></w:comment>";
    }
    return xml + "</w:comments>\n";
}

std::string write_comments_extended(DocxWriter const& writer)
{
    auto xml = std::string(declaration) + R"(<w15:commentsEx xmlns:w15="http://schemas.microsoft.com/office/word/2012/wordml")";
    xml += std::string(main_namespace) + ">";
    for (auto const& [turn, id, parent] : writer.comments) {
        auto const reply = parent ? " w15:paraIdParent=\"" + para_id(*parent) + "\"" : "";
        xml += "<w15:commentEx w15:paraId=\"" + para_id(id) + "\"" + reply + " w15:done=\"0\"/>";
    }
    return xml + "</w15:commentsEx>\n";
}

std::string write_comment_ids(DocxWriter const& writer)
{
    auto xml = std::string(declaration) + R"(<w16cid:commentsIds xmlns:w16cid="http://schemas.microsoft.com/office/word/2016/wordml/cid")";
    xml += std::string(main_namespace) + ">";
    for (auto const& comment : writer.comments)
        xml += "<w16cid:commentId w16cid:paraId=\"" + para_id(comment.id) + "\" w16cid:durableId=\"" + durable_id(comment.id) + "\"/>";
    return xml + "</w16cid:commentsIds>\n";
}

}
