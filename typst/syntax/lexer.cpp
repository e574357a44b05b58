/*
 * Finds the next token from a given byte of the source and keeps no state between calls.
 * next_token() first passes white space and comments, noting in the token whether a line ended
 * there, then tries number, string, name, label and sign in this order. What fits none becomes
 * Unknown, so a call before the end still moves on. Tokens only view the source, which must
 * outlive them.
 */
#include "typst/syntax/lexer.hpp"

#include "base/unicode.hpp"

#include <algorithm>

namespace folvane::typst::syntax {

namespace {

constexpr std::string_view keywords[] = { "none", "auto", "true", "false", "not", "and", "or", "in", "let", "set", "show", "if", "else", "for", "while", "break",
    "continue", "return", "import", "include", "as", "context" };

// The first match wins, so a longer sign must stand before its own beginning: "==" before "=",
// ".." before ".".
constexpr std::string_view signs[] = { "==", "!=", "<=", ">=", "=>", "+=", "-=", "*=", "/=", "..", "(", ")", "[", "]", "{", "}", ",", ";", ":", ".", "+", "-",
    "*", "/", "=", "<", ">" };

bool is_digit(char character) { return character >= '0' && character <= '9'; }
bool is_ascii_letter(char character) { return (character >= 'a' && character <= 'z') || (character >= 'A' && character <= 'Z'); }

// Passes over one character that may stand in a name; other scripts than ours may, too.
bool pass_name_character(std::string_view source, std::size_t& at, bool first)
{
    if (at >= source.size())
        return false;
    auto const byte = source[at];
    // A hyphen belongs to a name that has begun: "a-b" is one name, not a subtraction.
    if (is_ascii_letter(byte) || byte == '_' || (!first && (is_digit(byte) || byte == '-')))
        return ++at, true;
    if (static_cast<unsigned char>(byte) < 0x80)
        return false;
    // Tried on a copy, so that "at" moves only when the character belongs to the name.
    auto after = at;
    auto const character = next_character(source, after);
    if (!(first ? is_letter(character) : is_letter_or_digit(character)))
        return false;
    at = after;
    return true;
}

std::size_t number_end(std::string_view source, std::size_t at)
{
    auto const digits = [&] {
        while (at < source.size() && is_digit(source[at]))
            ++at;
    };
    digits();
    // A point counts only before a digit: of "1.max" the number is "1".
    if (at + 1 < source.size() && source[at] == '.' && is_digit(source[at + 1]))
        ++at, digits();
    // "1e3" has an exponent, "1em" a unit.
    if (at + 1 < source.size() && (source[at] == 'e' || source[at] == 'E') && is_digit(source[at + 1]))
        ++at, digits();
    if (at < source.size() && source[at] == '%')
        return at + 1;
    // Any letters and digits pass as a unit here; the parser finds out whether it exists.
    while (at < source.size() && (is_ascii_letter(source[at]) || is_digit(source[at])))
        ++at;
    return at;
}

// A string without its closing mark reaches to the end.
std::size_t string_end(std::string_view source, std::size_t at)
{
    for (++at; at < source.size(); ++at) {
        if (source[at] == '"')
            return at + 1;
        // Skips the escaped character, so that an escaped quotation mark doesn't end the string.
        // This may step past the end, hence the plain size below.
        if (source[at] == '\\')
            ++at;
    }
    return source.size();
}

// Passes over white space and comments.
void pass_gap(std::string_view source, Token& token)
{
    auto& at = token.begin;
    while (at < source.size()) {
        auto const byte = source[at];
        if (byte == ' ' || byte == '\t' || byte == '\r' || byte == '\n') {
            token.after_line_end |= byte == '\n';
            ++at;
        } else if (source.substr(at).starts_with("//")) {
            // Stops before the line end, so that the next round notes it. Line ends within a block
            // comment aren't noted.
            at = std::min(source.find('\n', at), source.size());
        } else if (source.substr(at).starts_with("/*")) {
            auto const end = source.find("*/", at + 2);
            at = end == std::string_view::npos ? source.size() : end + 2;
        } else {
            return;
        }
        token.after_space = true;
    }
}

}

std::size_t name_end(std::string_view source, std::size_t at)
{
    if (!pass_name_character(source, at, true))
        return at;
    while (pass_name_character(source, at, false)) { }
    return at;
}

std::size_t label_end(std::string_view source, std::size_t at)
{
    auto end = at;
    if (end >= source.size() || source[end++] != '<')
        return at;
    // Points and colons may stand inside, as in "<fig:one>". An empty pair "<>" or a missing ">"
    // makes no label and gives back "at".
    while (pass_name_character(source, end, false) || (end < source.size() && (source[end] == ':' || source[end] == '.') && ++end)) { }
    return end > at + 1 && end < source.size() && source[end] == '>' ? end + 1 : at;
}

Token next_token(std::string_view source, std::size_t at)
{
    Token token { .begin = at };
    pass_gap(source, token);
    at = token.begin;
    auto const make = [&](Token::Kind kind, std::size_t end) {
        token.kind = kind;
        token.text = source.substr(at, end - at);
        return token;
    };
    if (at == source.size())
        return token;
    if (is_digit(source[at]))
        return make(Token::Kind::Number, number_end(source, at));
    if (source[at] == '"')
        return make(Token::Kind::String, string_end(source, at));
    // The whole name is compared, so "format" doesn't begin with the keyword "for".
    if (auto const end = name_end(source, at); end > at)
        return make(std::ranges::find(keywords, source.substr(at, end - at)) != std::end(keywords) ? Token::Kind::Keyword : Token::Kind::Name, end);
    // Tried before the signs, or "<" would be taken for a comparison first.
    if (auto const end = label_end(source, at); end > at)
        return make(Token::Kind::Label, end);
    for (auto sign : signs)
        if (source.substr(at).starts_with(sign))
            return make(Token::Kind::Sign, at + sign.size());
    auto end = at;
    next_character(source, end);
    return make(Token::Kind::Unknown, end);
}

}
