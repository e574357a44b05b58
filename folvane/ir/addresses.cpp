/*
 * Judges addresses by their text alone, opening nothing: where a link may lead, and whether a
 * picture's source stands for a file.
 */
#include "folvane/ir.hpp"

#include "base/text.hpp"

namespace folvane::ir {

bool link_allowed(std::string_view target)
{
    if (target.starts_with('#')) // a place in the book
        return true;
    auto const address = trim(target);
    auto const colon = address.find(':');
    if (colon == address.npos)
        return false;
    auto const scheme = ascii_lower_case(address.substr(0, colon));
    auto const rest = address.substr(colon + 1);
    // The first character that is no separator must come right after the two slashes: "//host"
    // gives 2 and passes, "///host" gives 3, and a bare "//" gives npos.
    if (scheme == "http" || scheme == "https")
        return rest.starts_with("//") && rest.find_first_not_of("/?#\\") == 2; // a host follows
    return (scheme == "mailto" || scheme == "tel") && !rest.empty();
}

bool names_a_file(std::string_view source)
{
    return !source.empty() && !source.starts_with("http://") && !source.starts_with("https://") && !source.starts_with("data:");
}

}
