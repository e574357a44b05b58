/*
 * Cuts a tag down to its first part in lower case and looks that up, so "he-IL" and "HE" get one
 * answer.
 */
#include "base/language.hpp"

#include "base/unicode.hpp"

#include <algorithm>

namespace folvane {

std::string primary_subtag(std::string_view tag) { return lower_case(tag.substr(0, tag.find_first_of("-_"))); }

bool is_right_to_left(std::string_view tag)
{
    constexpr std::string_view languages[] = { "he", "iw", "ar", "fa", "ur", "yi", "ji", "dv", "ps", "sd", "ug", "ckb" };
    return std::ranges::find(languages, primary_subtag(tag)) != std::end(languages);
}

}
