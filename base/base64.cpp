/*
 * Turns bytes into Base64 text and back, three bytes to four characters, by way of a 24-bit group.
 * Both directions count what is missing at the end as zero bits. Encoding then writes = over the
 * surplus characters, and decoding takes the surplus bytes off.
 */
#include "base/base64.hpp"

#include <array>
#include <cstdint>

namespace folvane {

namespace {

constexpr std::string_view alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

constexpr std::uint32_t no_digit = 64;
constexpr auto values = [] {
    std::array<std::uint8_t, 256> values;
    values.fill(no_digit);
    for (std::size_t i = 0; i < alphabet.size(); ++i)
        values[static_cast<unsigned char>(alphabet[i])] = static_cast<std::uint8_t>(i);
    return values;
}();

// The cast keeps a byte above 127 from becoming negative and filling the upper bits of the group.
std::uint32_t byte_at(std::string_view bytes, std::size_t at) { return at < bytes.size() ? static_cast<unsigned char>(bytes[at]) : 0; }

}

std::string encode_base64(std::string_view bytes)
{
    std::string text;
    text.reserve((bytes.size() + 2) / 3 * 4);
    for (std::size_t at = 0; at < bytes.size(); at += 3) {
        auto group = byte_at(bytes, at) << 16 | byte_at(bytes, at + 1) << 8 | byte_at(bytes, at + 2);
        for (int shift = 18; shift >= 0; shift -= 6)
            text += alphabet[group >> shift & 63];
    }
    // "M" gives the group 0x4D0000 and the text "TQAA". Two bytes were missing, so it becomes
    // "TQ==".
    for (auto missing = (3 - bytes.size() % 3) % 3; missing > 0; --missing)
        text[text.size() - missing] = '=';
    return text;
}

std::optional<std::string> decode_base64(std::string_view text)
{
    if (text.size() % 4 != 0)
        return std::nullopt;
    std::size_t padding = text.ends_with("==") ? 2 : text.ends_with('=') ? 1
                                                                         : 0;
    std::string bytes;
    bytes.reserve(text.size() / 4 * 3);
    for (std::size_t at = 0; at < text.size(); at += 4) {
        std::uint32_t group = 0;
        for (auto place = at; place < at + 4; ++place) {
            // An = before the padding has no digit and is refused, so "====" gives nothing.
            auto value = place < text.size() - padding ? values[static_cast<unsigned char>(text[place])] : 0u;
            if (value == no_digit)
                return std::nullopt;
            group = group << 6 | value;
        }
        for (int shift = 16; shift >= 0; shift -= 8)
            bytes += static_cast<char>(group >> shift & 255);
    }
    // The bits that the padding leaves over must be zero, or two texts would stand for the same bytes.
    for (; padding > 0; --padding) {
        // "TQ==" leaves the bytes 4D 00 00 and gives "M". "TR==" leaves 4D 10 00, and the 10 makes
        // it invalid.
        if (bytes.back() != 0)
            return std::nullopt;
        bytes.pop_back();
    }
    return bytes;
}

}
