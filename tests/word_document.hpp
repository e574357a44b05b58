// Word documents from a few lines of XML.
#pragma once

#include "base/zip.hpp"

#include <map>
#include <string>
#include <vector>

namespace folvane::word {

using Members = std::map<std::string, std::string>;

// The closing tag ends at the first space, so a tag may bring attributes: "w:t a='1'" is closed by
// </w:t>. Nothing is escaped here or in the functions built on it, so a text with & or < has to
// come escaped.
inline std::string element(std::string const& tag, std::string const& content) { return "<" + tag + ">" + content + "</" + tag.substr(0, tag.find(' ')) + ">"; }
inline std::string run(std::string const& text, std::string const& properties = "") { return element("w:r", element("w:rPr", properties) + element("w:t", text)); }
inline std::string paragraph(std::string const& runs, std::string const& properties = "") { return element("w:p", element("w:pPr", properties) + runs); }
inline std::string style(std::string const& id) { return "<w:pStyle w:val='" + id + "'/>"; }
inline std::string line(std::string const& text, std::string const& properties = "") { return paragraph(run(text), properties); }
// The level becomes part of the style's id: level 2 gives Heading2.
inline std::string heading(std::string const& text, int level = 1) { return line(text, style("Heading" + std::to_string(level))); }
inline std::string bold_line(std::string const& text) { return paragraph(run(text, "<w:b/>")); }
// The id must be a key of the map given to relationships(), which leads from it to the picture's
// file.
inline std::string picture(std::string const& id, std::string const& properties = "") { return element("w:r", element("w:rPr", properties) + "<a:blip r:embed='" + id + "'/>"); }
// Only the mark in the text; the note's own words belong in another member, under the same id.
inline std::string note(std::string const& id) { return "<w:r><w:footnoteReference w:id='" + id + "'/></w:r>"; }

inline std::string relationships(Members const& targets)
{
    std::string all;
    for (auto const& [id, target] : targets)
        all += "<Relationship Id='" + id + "' Target='" + target + "'/>";
    return element("Relationships", all);
}

inline std::string archive(Members const& members)
{
    std::vector<zip::Member> listed;
    for (auto const& [name, bytes] : members)
        listed.push_back({ name, bytes });
    return zip::write(listed).value();
}

inline std::string main_part(std::string const& body) { return R"(<?xml version="1.0" encoding="UTF-8" standalone="yes"?>)" + element("w:document", element("w:body", body)); }

// emplace does not replace: if others already holds word/document.xml, that one stays and body is
// not used.
inline std::string document(std::string const& body, Members others = {})
{
    others.emplace("word/document.xml", main_part(body));
    return archive(others);
}

}
