/*
 * Puts values in the place of marks in one pass from left to right, stopping only at characters
 * that could begin a mark.
 */
#include "base/fill.hpp"

#include <algorithm>

namespace folvane {

std::string replace_marks(std::string_view text, std::span<Mark const> marks)
{
    std::string first_characters;
    auto length = text.size();
    for (auto const& mark : marks) {
        first_characters += mark.mark.front();
        length += mark.value.size();
    }

    std::string out;
    out.reserve(length); // a value may be a whole book
    for (auto at = text.find_first_of(first_characters); at != text.npos; at = text.find_first_of(first_characters)) {
        out += text.substr(0, at);
        text.remove_prefix(at);
        auto const found = std::ranges::find_if(marks, [&](Mark const& mark) { return text.starts_with(mark.mark); });
        // A character that merely could begin a mark is copied alone: in "{{title}" the first
        // brace stays, and the search goes on at the second.
        out += found == marks.end() ? text.substr(0, 1) : std::string_view(found->value);
        text.remove_prefix(found == marks.end() ? 1 : found->mark.size());
    }
    out += text;
    return out;
}

}
