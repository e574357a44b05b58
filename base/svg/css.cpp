/*
 * Walks the text once, counting open brackets and jumping over quoted strings.
 */
#include "base/svg/css.hpp"

#include <algorithm>

namespace folvane::svg {

std::size_t find_outside_brackets(std::string_view css, std::string_view wanted, std::size_t at)
{
    std::size_t depth = 0;
    for (; at < css.size(); ++at) {
        auto const character = css[at];
        // Tested before the depth changes, so a wanted "{" is itself found.
        if (depth == 0 && wanted.contains(character))
            return at;
        // A quotation mark without its partner runs to the end.
        if (character == '"' || character == '\'')
            at = std::min(css.find(character, at + 1), css.size());
        else if (character == '(' || character == '{')
            ++depth;
        else if ((character == ')' || character == '}') && depth > 0)
            --depth;
    }
    return css.size();
}

}
