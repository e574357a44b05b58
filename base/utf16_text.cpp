#include "base/utf16_text.hpp"

#include <unicode/utf16.h>
#include <unicode/utf8.h>

namespace folvane {

Utf16Text::Utf16Text(std::string_view text)
{
    units.resize(text.size());
    bytes.resize(text.size() + 1);
    auto const length = static_cast<std::int32_t>(text.size());
    std::size_t count = 0;
    for (std::int32_t at = 0; at < length;) {
        auto const start = static_cast<std::uint32_t>(at);
        UChar32 character;
        U8_NEXT_OR_FFFD(text.data(), at, length, character);
        auto const first = count;
        U16_APPEND_UNSAFE(units, count, character);
        for (auto i = first; i < count; ++i)
            bytes[i] = start;
    }
    bytes[count] = static_cast<std::uint32_t>(length);
    units.resize(count);
    bytes.resize(count + 1);
}

}
