// Cuts code into tokens, one at a time, since markup may begin behind any of them.
#pragma once

#include <cstddef>
#include <string_view>

namespace folvane::typst::syntax {

struct Token {
    enum class Kind {
        End,
        Name,
        Keyword,
        Number, // with its unit
        String, // with its quotation marks
        Label, // <name>
        Sign,
        Unknown
    } kind
        = Kind::End;
    std::string_view text = {};
    std::size_t begin = 0;
    bool after_space = false, after_line_end = false;

    std::size_t end() const { return begin + text.size(); }
    bool is(std::string_view sign) const { return (kind == Kind::Sign || kind == Kind::Keyword) && text == sign; }
};

// The token at or after this byte. White space and comments are passed over.
Token next_token(std::string_view source, std::size_t at);

std::size_t name_end(std::string_view source, std::size_t at); // `at` itself when no name begins there
std::size_t label_end(std::string_view source, std::size_t at); // the same for <label>

}
