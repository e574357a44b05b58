/*
 * Has the hyphenation patterns of a language read; for "en-GB" the second argument is "GB".
 */
#include "typst/patterns.hpp"

#include "base/language.hpp"
#include "typst/text/hyphenation.hpp"

namespace folvane::typst {

void read_patterns(std::string_view language)
{
    auto const end = language.find_first_of("-_");
    Hyphenation::of(primary_subtag(language), end == language.npos ? "" : language.substr(end + 1));
}

}
