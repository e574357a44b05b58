/*
 * Lexes on demand from at_, the one position that token reading and reading by characters share.
 * peek looks ahead without moving, take moves on and counts brackets. After get_lost the callers
 * see only an end, until find_the_way skips ahead and restores the bracket count they noted
 * beforehand.
 */
#include "typst/syntax/token_reader.hpp"

#include <algorithm>
#include <utility>

namespace folvane::typst::syntax {

namespace {

constexpr int deepest_nesting = 200; // of brackets and the like

bool opens(Token const& token) { return token.is("(") || token.is("[") || token.is("{"); }
bool closes(Token const& token) { return token.is(")") || token.is("]") || token.is("}"); }

}

Token const& TokenReader::peek()
{
    static constexpr Token end;
    if (lost_)
        return end;
    // Keyed by position, so go_to needs no reset of its own.
    if (!next_ || next_from_ != at_) {
        next_ = next_token(source_, at_);
        next_from_ = at_;
    }
    return *next_;
}

Token TokenReader::take()
{
    auto const token = peek();
    // The end given while lost has no real place; max keeps it from moving at_ backwards.
    at_ = std::max(at_, token.end());
    open_ += opens(token) ? 1 : 0;
    open_ -= closes(token) ? 1 : 0;
    return last_ = token;
}

bool TokenReader::take(std::string_view sign)
{
    auto const found = peek().is(sign);
    if (found)
        take();
    return found;
}

void TokenReader::expect(std::string_view sign, Token const& opening)
{
    if (take(sign))
        return;
    auto const& token = peek();
    // A "#" here means the next piece of markup has begun, so the opening bracket is blamed.
    if ((token.kind == Token::Kind::End || token.text == "#") && !opening.text.empty())
        get_lost(opening, "This “" + std::string(opening.text) + "” is never closed.");
    else if (sign == ")")
        get_lost(token, "A comma or “)” is missing " + before(token) + ".");
    else
        get_lost(token, "“" + std::string(sign) + "” is missing " + before(token) + ".");
}

bool TokenReader::touches(char sign) const { return !lost_ && rest().starts_with(sign); }

Span TokenReader::span(std::size_t begin, std::size_t end) const
{
    return places_ == Places::Kept ? Span { static_cast<std::uint32_t>(begin), static_cast<std::uint32_t>(end) } : Span {};
}

void TokenReader::complain(Token const& at, std::string message) { mistakes_.push_back({ span(at.begin, at.end()), std::move(message) }); }

void TokenReader::get_lost(Token const& at, std::string message)
{
    if (!std::exchange(lost_, true))
        complain(at, std::move(message));
}

bool TokenReader::find_the_way(int open_brackets)
{
    // lost_ must be cleared first, or peek below would show only ends.
    if (gave_up_ || !std::exchange(lost_, false))
        return false;
    auto const is_there = [&](Token const& token) {
        auto const all_closed = open_ <= open_brackets;
        // With `{ let x = 1 2 }` and open_brackets 1, this stops in front of "}", leaving it to
        // whoever reads the block.
        return token.kind == Token::Kind::End || (token.after_line_end && (all_closed || token.text == "#")) || (all_closed && closes(token));
    };
    while (!is_there(peek()))
        take();
    // Stopping at "#" may leave brackets open.
    open_ = open_brackets;
    return true;
}

TokenReader::Nesting::Nesting(TokenReader& reader)
    : reader_(reader)
{
    // Counts even when too deep, as the destructor always takes one off.
    if (++reader.depth_ <= deepest_nesting || reader.lost_)
        return;
    reader.get_lost(reader.peek(), "Too much is nested one in another here.");
    // Empties rest() too, which ignores lost_.
    reader.at_ = reader.source_.size();
    reader.gave_up_ = true;
}

std::string before(Token const& token)
{
    if (token.kind == Token::Kind::End)
        return "at the end of the text";
    return "before “" + std::string(token.text.substr(0, token.text.find('\n'))) + "”";
}

}
