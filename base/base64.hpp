// Base64 with the ordinary alphabet and its padding.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace folvane {

std::string encode_base64(std::string_view bytes);
std::optional<std::string> decode_base64(std::string_view text); // strict: anything out of place gives nothing

}
