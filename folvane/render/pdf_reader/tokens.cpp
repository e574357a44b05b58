#include "folvane/render/pdf_reader/tokens.hpp"

#include "base/number.hpp"
#include "base/text.hpp"

#include <algorithm>

namespace folvane::render::pdf_reader {

std::string_view take_token(std::string_view& text)
{
    auto const is_space = [](char byte) { return byte == ' ' || (byte >= '\t' && byte <= '\r'); };
    auto const begin = std::ranges::find_if_not(text, is_space), end = std::find_if(begin, text.end(), is_space);
    text = { end, text.end() };
    return { begin, end };
}

std::string_view without_brackets(std::string_view value)
{
    value = trim(value);
    value.remove_prefix(std::min(value.find_first_not_of("[]"), value.size()));
    return value.substr(0, value.find_last_not_of("[]") + 1);
}

std::optional<std::uint64_t> whole_number(std::string_view token) { return read_unsigned(token.starts_with('+') ? token.substr(1) : token); }

std::optional<ObjectNumber> object_number(std::string_view token)
{
    auto const number = whole_number(token);
    return number && *number <= UINT32_MAX ? std::optional(static_cast<ObjectNumber>(*number)) : std::nullopt;
}

}
