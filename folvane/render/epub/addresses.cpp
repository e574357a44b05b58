#include "folvane/render/epub/addresses.hpp"

#include "base/folded_name.hpp"
#include "base/number.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/ir.hpp"

#include <algorithm>

namespace folvane::render::epub {

namespace {

bool is_ascii_letter(char byte) { return (byte >= 'a' && byte <= 'z') || (byte >= 'A' && byte <= 'Z'); }
bool is_hex_digit(char byte) { return std::string_view("0123456789abcdefABCDEF").contains(byte); }

void append_encoded(std::string& out, char byte, std::string_view also_kept)
{
    constexpr std::string_view digits = "0123456789ABCDEF";
    auto const value = static_cast<unsigned char>(byte);
    if (is_ascii_letter(byte) || std::string_view("0123456789-./_~").contains(byte) || also_kept.contains(byte))
        out += byte;
    else
        out += { '%', digits[value / 16], digits[value % 16] };
}

// Its delimiters stay, and what its author has encoded already.
std::string encoded_address(std::string_view address)
{
    auto const fragment = address.find('#');
    auto const host_in_brackets = address.contains("://[") ? address.find(']') : address.npos;
    std::string out;
    for (std::size_t at = 0; at < address.size(); ++at) {
        auto const is_encoded = address[at] == '%' && at + 2 < address.size() && is_hex_digit(address[at + 1]) && is_hex_digit(address[at + 2]);
        if (is_encoded || at == fragment)
            out += address[at];
        else
            append_encoded(out, address[at], host_in_brackets != address.npos && at <= host_in_brackets ? ":[]" : ":?@!$&'()*+,;=");
    }
    return out;
}

}

std::string three_digits(std::size_t number) { return zero_padded(number, 3); }

std::string member_name(std::string_view text)
{
    constexpr std::size_t longest = 200; // with room for an extension
    std::string name;
    for (char byte : decomposed_name(text)) {
        if (is_ascii_letter(byte) || (byte >= '0' && byte <= '9'))
            name += byte;
        else if (static_cast<unsigned char>(byte) < 0x80 && !name.empty() && name.back() != '-')
            name += '-';
    }
    name.resize(std::min(name.size(), longest));
    name.resize(name.find_last_not_of('-') + 1);
    return name;
}

std::string element_id(std::string_view id)
{
    std::string fit;
    for (auto const character : characters_of(id))
        append_character(fit, is_white_space(character) || is_control(character) ? '-' : character);
    return fit;
}

std::string anchor_of(std::string_view element_id)
{
    std::string out = "#";
    for (char byte : element_id) {
        if (static_cast<unsigned char>(byte) < 0x80)
            append_encoded(out, byte, ":");
        else
            out += byte;
    }
    return out;
}

std::string percent_encoded(std::string_view path)
{
    std::string out;
    for (char byte : path)
        append_encoded(out, byte, "");
    return out;
}

std::optional<std::string> outside_address(std::string_view target)
{
    return ir::link_allowed(target) ? std::optional(encoded_address(trim(target))) : std::nullopt;
}

}
