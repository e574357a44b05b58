// Gives the parser one token after the other and keeps the mistakes. After a mistake it is lost: no token follows until it
// has found its way behind the statement that holds the mistake, so each statement is complained of once.
#pragma once

#include "typst/compile.hpp"
#include "typst/syntax/lexer.hpp"
#include "typst/syntax/tree.hpp"

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::typst::syntax {

class TokenReader {
public:
    TokenReader(std::string_view source, Places places)
        : source_(source)
        , places_(places)
    {
    }

    Token const& peek(); // an end while lost
    Token take();
    bool take(std::string_view sign); // only if it comes next
    void expect(std::string_view sign, Token const& opening = {}); // the bracket that it closes
    Token const& last() const { return last_; } // the one taken last
    bool touches(char sign) const; // comes directly behind the last token: `f(x)` is a call, `f (x)` none
    bool at_end() { return peek().kind == Token::Kind::End; }

    // Markup goes through the characters itself.
    std::string_view rest() const { return source_.substr(at_); }
    std::size_t at() const { return at_; }
    void go_to(std::size_t at) { at_ = at; }

    Span span(std::size_t begin, std::size_t end) const;
    Span span_from(std::size_t begin) const { return span(begin, at_); }

    void complain(Token const& at, std::string message); // of something that doesn't lead astray
    void get_lost(Token const& at, std::string message);
    bool lost() const { return lost_; }
    int open_brackets() const { return open_; }
    // Goes to the end of the line on which all brackets since then are closed, or to the next line of markup. False when the
    // way was never lost.
    bool find_the_way(int open_brackets);
    void stay_lost() { lost_ = true; }

    std::vector<Diagnostic> take_mistakes() { return std::move(mistakes_); }

    // Whoever reads one thing inside another holds one of these. Too many in one another end the reading.
    class Nesting {
    public:
        explicit Nesting(TokenReader& reader);
        ~Nesting() { --reader_.depth_; }
        Nesting(Nesting const&) = delete;
        Nesting& operator=(Nesting const&) = delete;

    private:
        TokenReader& reader_;
    };

private:
    std::string_view source_;
    Places places_;
    std::size_t at_ = 0; // behind the last token
    Token last_;
    std::optional<Token> next_; // once somebody has looked at it …
    std::size_t next_from_ = 0; // … from here

    std::vector<Diagnostic> mistakes_;
    bool lost_ = false, gave_up_ = false; // the latter for good
    int open_ = 0, depth_ = 0;
};

std::string before(Token const& token); // “before “)”” or “at the end of the text”, for messages

}
