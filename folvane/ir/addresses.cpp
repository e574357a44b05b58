#include "folvane/ir.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"

#include <algorithm>

namespace folvane::ir {

bool link_allowed(std::string_view target)
{
    std::string address;
    for (std::size_t at = 0; at < target.size();) {
        auto const character = next_character(target, at);
        if (!is_white_space(character) && !is_control(character))
            append_character(address, character);
    }

    auto const colon = address.find(':');
    if (colon == address.npos || colon == 0)
        return true;
    auto const scheme = ascii_lower_case(address.substr(0, colon));
    auto is_letter = [](char character) { return character >= 'a' && character <= 'z'; };
    auto may_follow = [&](char character) { return is_letter(character) || std::string_view("0123456789+-.").contains(character); };
    if (!is_letter(scheme.front()) || !std::ranges::all_of(scheme, may_follow))
        return true; // no scheme: a path or a fragment with a colon in it
    return scheme == "http" || scheme == "https" || scheme == "mailto" || scheme == "tel";
}

bool names_a_file(std::string_view source)
{
    return !source.empty() && !source.starts_with("http://") && !source.starts_with("https://") && !source.starts_with("data:");
}

}
