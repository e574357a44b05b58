/*
 * Asks ICU for the character's name and puts it in lower case; if that fails or the name is empty,
 * the number stands in, with at least four hexadecimal digits.
 */
#include "base/character_name.hpp"

#include "base/text.hpp"

#include <cstdio>
#include <iterator>
#include <unicode/uchar.h>

namespace folvane {

std::string character_name(char32_t character)
{
    char name[200] = {};
    auto status = U_ZERO_ERROR;
    u_charName(static_cast<UChar32>(character), U_UNICODE_CHAR_NAME, name, std::size(name), &status);
    if (U_SUCCESS(status) && *name)
        return ascii_lower_case(name);
    std::snprintf(name, std::size(name), "U+%04X", static_cast<unsigned>(character));
    return name;
}

}
