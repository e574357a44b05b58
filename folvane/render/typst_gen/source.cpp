/*
 * Turns plain text into Typst source: quoted strings, bare words of a design, and labels. What
 * cannot stand bare goes in as a quoted string, and all quoting runs through one escaping loop.
 */
#include "folvane/render/typst_gen/source.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/render/typst_gen.hpp"

#include <algorithm>

namespace folvane::render::typst_gen {

static void append_string(std::string& out, std::string_view text, std::string_view line_feed)
{
    out += '"';
    while (true) {
        // Everything up to the next quote, backslash or line feed is copied in one stretch; say
        // "hi" thus becomes "say \"hi\"".
        auto const special = text.find_first_of("\"\\\n");
        out += text.substr(0, special);
        if (special == text.npos)
            break;
        if (text[special] == '\n') {
            out += line_feed;
        } else {
            out += '\\';
            out += text[special];
        }
        text.remove_prefix(special + 1);
    }
    out += '"';
}

void append_string(std::string& out, std::string_view text) { append_string(out, text, " "); }

std::string typst_string(std::string_view text)
{
    std::string literal;
    append_string(literal, text);
    return literal;
}

std::string typst_lines(std::string_view text)
{
    std::string literal;
    append_string(literal, text, "\\n");
    return literal;
}

static bool is_ascii_letter_or_digit(char character)
{
    return (character >= '0' && character <= '9') || (character >= 'a' && character <= 'z') || (character >= 'A' && character <= 'Z');
}

std::string design_code(std::string_view text)
{
    auto is_plain = [](char character) { return is_ascii_letter_or_digit(character) || std::string_view(" .%+-*").contains(character); };
    // "1.5em + 2pt" passes bare, while "f(1)" is quoted for its brackets. Blank text is quoted
    // too, since bare it would leave a gap where code needs a value.
    if (std::ranges::all_of(text, is_plain) && !trim(text).empty())
        return std::string(text);
    return typst_string(text);
}

static bool is_bare_label(std::string_view id)
{
    // There is no step in the loop head because next_character moves `at` on past the character it
    // reads.
    for (std::size_t at = 0; at < id.size();) {
        auto const character = next_character(id, at);
        if (!is_letter_or_digit(character) && !std::u32string_view(U"-_.:").contains(character))
            return false;
    }
    return !id.empty();
}

std::string label_code(std::string_view id)
{
    // The program's own marks begin with "vn-". A chapter or picture of that name must not pass for one.
    auto const name = (id.starts_with("vn-") ? "book." : "") + std::string(id);
    // "ch-2" gives <ch-2>, "vn-map" gives <book.vn-map>, and "my map" needs label("my map") for
    // its space.
    return is_bare_label(name) ? filled("<{}>", name) : filled("label({})", typst_string(name));
}

std::string label_markup(std::string_view id)
{
    if (id.empty())
        return {};
    auto const label = label_code(id);
    // In markup a label in angle brackets stands by itself, but a call to label is code and needs
    // the "#".
    return (label.starts_with('<') ? " " : " #") + label;
}

}
