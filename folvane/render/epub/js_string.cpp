/*
 * Turns text into a double-quoted script literal in one pass; line breaks become spaces, since
 * such a literal can't span lines.
 */
#include "folvane/render/epub.hpp"

namespace folvane::render::epub {

std::string js_string(std::string_view text)
{
    std::string literal = "\"";
    for (char character : text) {
        switch (character) {
        case '"':
        case '\\':
            literal += '\\';
            literal += character;
            break;
        case '<':
            // Written as its code, so the text can't form the tag that ends the script around it.
            literal += "\\u003c";
            break;
        case '\n':
        case '\r':
            literal += ' ';
            break;
        default:
            literal += character;
        }
    }
    return literal + '"';
}

}
