/*
 * Copies a text and turns each "%" with two hexadecimal digits behind it into one byte.
 */
#include "base/percent.hpp"

#include <charconv>

namespace folvane {

std::string percent_decoded(std::string_view text)
{
    std::string decoded;
    for (std::size_t i = 0; i < text.size(); ++i) {
        unsigned byte = 0;
        auto const* digits = text.data() + i + 1;
        // Both digits must be read: "%2" at the end and "%2G" stay as written.
        if (text[i] == '%' && i + 2 < text.size() && std::from_chars(digits, digits + 2, byte, 16).ptr == digits + 2) {
            decoded += static_cast<char>(byte);
            i += 2;
        } else {
            decoded += text[i];
        }
    }
    return decoded;
}

}
