#include "base/xml.hpp"

#include "base/unicode.hpp"

namespace folvane {

namespace {

void append_ascii(std::string& out, char character)
{
    switch (character) {
    case '&':
        out += "&amp;";
        break;
    case '<':
        out += "&lt;";
        break;
    case '>':
        out += "&gt;";
        break;
    case '"':
        out += "&quot;";
        break;
    case '\'':
        out += "&#x27;";
        break;
    default:
        if (character >= ' ' || character == '\t' || character == '\n' || character == '\r')
            out += character;
    }
}

}

std::string xml_escape(std::string_view text)
{
    std::string out;
    out.reserve(text.size());
    for (std::size_t at = 0; at < text.size();) {
        if (static_cast<unsigned char>(text[at]) < 0x80)
            append_ascii(out, text[at++]);
        else if (auto const character = next_character(text, at); character != 0xFFFE && character != 0xFFFF)
            append_character(out, character);
    }
    return out;
}

}
