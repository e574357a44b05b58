#include "base/random.hpp"

#include "base/internal_fault.hpp"

#include <algorithm>
#include <sys/random.h>

namespace folvane {

std::string random_text(std::size_t length)
{
    constexpr char characters[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_";
    std::string text(length, '\0');
    // The system hands out up to 256 bytes at once, and always all of them.
    for (std::size_t at = 0; at < length; at += 256) {
        auto part = std::min<std::size_t>(length - at, 256);
        if (getrandom(text.data() + at, part, 0) != static_cast<ssize_t>(part))
            throw InternalFault("the system gave no random bytes");
    }
    for (auto& character : text)
        character = characters[static_cast<unsigned char>(character) % 64];
    return text;
}

}
