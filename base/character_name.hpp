// What Unicode calls a character, for messages about one that nobody may be able to see.
#pragma once

#include <string>

namespace folvane {

std::string character_name(char32_t character); // "grinning face", or "U+E000" of one without a name

}
