// Texts with values put into them: source code, markup, style sheets. All is appended to one text, and nothing that was
// put in is looked into again.
#pragma once

#include <charconv>
#include <concepts>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>

namespace folvane {

// A text with "{}" for each value. A wrong number of them doesn't compile.
template <typename... Values> struct Template {
    std::string_view text;
    consteval Template(char const* literal)
        : text(literal)
    {
        std::size_t slots = 0;
        for (auto at = text.find("{}"); at != text.npos; at = text.find("{}", at + 2))
            ++slots;
        if (slots != sizeof...(Values))
            throw "the template has another number of slots than there are values";
    }
};

template <typename Value> void append(std::string& out, Value const& value)
{
    if constexpr (std::invocable<Value const&, std::string&>) {
        value(out);
    } else if constexpr (std::integral<Value>) {
        char digits[24];
        out.append(digits, std::to_chars(digits, std::end(digits), value).ptr);
    } else {
        out += std::string_view(value);
    }
}

// Puts texts, whole numbers and functions that write on their own into the slots. It goes through the template once
// and never looks into what it has put in: a book may hold "{}" itself.
template <typename... Values>
void fill(std::string& out, Template<std::type_identity_t<Values>...> const& text, Values const&... values)
{
    auto rest = text.text;
    auto fill_next = [&](auto const& value) {
        auto const slot = rest.find("{}");
        out += rest.substr(0, slot);
        append(out, value);
        rest.remove_prefix(slot + 2);
    };
    (fill_next(values), ...);
    out += rest;
}

template <typename... Values>
std::string filled(Template<std::type_identity_t<Values>...> const& text, Values const&... values)
{
    std::string out;
    fill(out, text, values...);
    return out;
}

// Texts that follow one another with something between them. One that stays empty leaves no gap.
class Pieces {
public:
    Pieces(std::string& out, std::string_view separator)
        : out_(out)
        , separator_(separator)
    {
    }

    template <typename Piece> void add(Piece const& piece)
    {
        auto const before = out_.size();
        if (!first_)
            out_ += separator_;
        auto const begin = out_.size();
        append(out_, piece);
        if (out_.size() == begin)
            out_.resize(before);
        else
            first_ = false;
    }

private:
    std::string& out_;
    std::string_view separator_;
    bool first_ = true;
};

// For long texts that are kept in files, and name the places of their values.
struct Mark {
    std::string mark, value; // "{title}" and what takes its place
};
std::string replace_marks(std::string_view text, std::span<Mark const> marks);

}
