// "&copy;", "&#169;" and "&#xA9;" stand for one character; HTML names them.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

namespace folvane::import::markdown {

struct CharacterReference {
    std::string text;
    std::size_t length; // of the reference, in bytes
};
std::optional<CharacterReference> character_reference(std::string_view text); // at the start of the text

}
