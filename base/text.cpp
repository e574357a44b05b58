#include "base/text.hpp"

#include "base/unicode.hpp"

#include <unicode/uchar.h>

#include <algorithm>
#include <charconv>
#include <cstdint>

namespace folvane {

namespace {

constexpr char ascii_lower(char byte) { return byte >= 'A' && byte <= 'Z' ? static_cast<char>(byte + 32) : byte; }

// Controls, formatting marks, line ends and every blank but the plain one: nobody sees them in a message.
bool is_printable(char32_t character)
{
    constexpr auto unseen = U_GC_C_MASK | U_GC_Z_MASK;
    return character == U' ' || !(U_MASK(u_charType(static_cast<UChar32>(character))) & unseen);
}

void append_escaped(std::string& out, char32_t character)
{
    switch (character) {
    case U'\0':
        out += "\\0";
        return;
    case U'\t':
        out += "\\t";
        return;
    case U'\n':
        out += "\\n";
        return;
    case U'\r':
        out += "\\r";
        return;
    case U'"':
        out += "\\\"";
        return;
    case U'\\':
        out += "\\\\";
        return;
    }
    if (is_printable(character))
        return append_character(out, character);
    char digits[8];
    auto end = std::to_chars(std::begin(digits), std::end(digits), static_cast<std::uint32_t>(character), 16).ptr;
    out.append("\\u{").append(digits, end).append("}");
}

}

std::string_view trim(std::string_view text) { return trim_end(trim_start(text)); }

std::string_view trim_start(std::string_view text)
{
    for (std::size_t at = 0; at < text.size();) {
        auto before = at;
        if (!is_white_space(next_character(text, at)))
            return text.substr(before);
    }
    return text.substr(text.size());
}

std::string_view trim_end(std::string_view text)
{
    for (auto at = text.size(); at > 0;) {
        auto behind = at;
        if (!is_white_space(previous_character(text, at)))
            return text.substr(0, behind);
    }
    return text.substr(0, 0);
}

std::vector<std::string_view> words_of(std::string_view text)
{
    std::vector<std::string_view> words;
    std::size_t start = 0;
    for (std::size_t at = 0; at < text.size();) {
        auto before = at;
        if (!is_white_space(next_character(text, at)))
            continue;
        if (before > start)
            words.push_back(text.substr(start, before - start));
        start = at;
    }
    if (start < text.size())
        words.push_back(text.substr(start));
    return words;
}

std::string collapse_whitespace(std::string_view text)
{
    // Whole books go through here, and nearly all their bytes are plain letters and spaces.
    std::string collapsed(text.size(), ' ');
    auto* const start = collapsed.data();
    auto* end = start;
    for (std::size_t at = 0; at < text.size();) {
        if (text[at] > ' ' && text[at] < '\x7F') {
            *end++ = text[at++];
            continue;
        }
        auto const first = at;
        if (auto const character = next_character(text, at); character == U' ' || is_white_space(character))
            end += end > start && end[-1] != ' ';
        else
            end = std::ranges::copy(text.substr(first, at - first), end).out;
    }
    collapsed.resize(static_cast<std::size_t>(end - start) - (end > start && end[-1] == ' '));
    return collapsed;
}

std::string letters_and_digits(std::string_view text)
{
    std::string kept;
    kept.reserve(text.size());
    for (std::size_t at = 0; at < text.size();) {
        auto character = next_character(text, at);
        if (is_letter_or_digit(character))
            append_character(kept, character);
    }
    return lower_case(kept);
}

std::vector<std::string_view> split(std::string_view text, std::string_view separator)
{
    std::vector<std::string_view> pieces;
    for (;;) {
        auto end = separator.empty() ? std::string_view::npos : text.find(separator);
        pieces.push_back(text.substr(0, end));
        if (end == std::string_view::npos)
            return pieces;
        text.remove_prefix(end + separator.size());
    }
}

std::vector<std::string_view> lines_of(std::string_view text)
{
    if (text.empty())
        return {};
    auto lines = split(text, "\n");
    for (auto& line : lines)
        if (&line != &lines.back() && line.ends_with('\r'))
            line.remove_suffix(1);
    if (lines.back().empty())
        lines.pop_back();
    return lines;
}

std::string join(std::vector<std::string> const& texts, std::string_view separator)
{
    std::string joined;
    for (auto const& text : texts) {
        if (&text != &texts.front())
            joined += separator;
        joined += text;
    }
    return joined;
}

std::string replace_all(std::string_view text, std::string_view old_part, std::string_view new_part)
{
    std::string replaced;
    for (auto const& piece : split(text, old_part)) {
        if (piece.data() != text.data())
            replaced += new_part;
        replaced += piece;
    }
    return replaced;
}

bool equals_ignoring_ascii_case(std::string_view left, std::string_view right)
{
    return std::ranges::equal(left, right, {}, ascii_lower, ascii_lower);
}

std::string ascii_lower_case(std::string_view text)
{
    std::string lowered(text);
    std::ranges::transform(lowered, lowered.begin(), ascii_lower);
    return lowered;
}

std::string Quoted::operator()(std::string_view text) const
{
    std::string out = "\"";
    for (std::size_t at = 0; at < text.size();)
        append_escaped(out, next_character(text, at));
    return out + "\"";
}

}
