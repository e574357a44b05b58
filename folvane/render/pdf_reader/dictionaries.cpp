#include "base/number.hpp"
#include "base/text.hpp"
#include "folvane/render/pdf_reader/tokens.hpp"

#include <algorithm>
#include <utility>

namespace folvane::render::pdf_reader {

namespace {

bool goes_on_with_a_name(std::string_view rest)
{
    constexpr std::string_view name_characters = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789-._";
    return !rest.empty() && name_characters.contains(rest.front());
}

// A value ends with its closing bracket, before the next key, or with the dictionary around it.
std::size_t length_of_value(std::string_view text)
{
    auto const begin = text.find_first_not_of("\t\n\f\r ");
    int strings = 0, nesting = 0;
    for (auto at = begin; at < text.size(); ++at) {
        auto const byte = text[at];
        if (byte == '(') {
            ++strings;
        } else if (strings > 0) {
            if (byte == ')')
                --strings;
            else if (byte == '\\') // what follows is no bracket
                ++at;
        } else if (byte == '<' || byte == '[') {
            ++nesting;
        } else if (byte == '>' || byte == ']') {
            if (nesting <= 1)
                return at + static_cast<std::size_t>(nesting);
            --nesting;
        } else if (byte == '/' && nesting == 0 && at != begin) {
            return at;
        }
    }
    return text.size();
}

}

std::optional<std::string_view> first_dictionary(std::string_view text)
{
    auto const opening = text.find("<<");
    if (opening == text.npos)
        return std::nullopt;
    auto const body = text.substr(opening + 2);
    int depth = 1;
    for (std::size_t at = 0; at + 1 < body.size(); ++at) {
        if (body[at] != body[at + 1] || (body[at] != '<' && body[at] != '>'))
            continue;
        depth += body[at] == '<' ? 1 : -1;
        if (depth == 0)
            return body.substr(0, at);
        ++at;
    }
    return body;
}

std::optional<std::size_t> find_key(std::string_view text, std::string_view key)
{
    for (auto at = text.find(key); at != text.npos; at = text.find(key, at + key.size())) {
        if (!goes_on_with_a_name(text.substr(at + key.size())))
            return at;
    }
    return std::nullopt;
}

std::optional<std::string_view> key_value(std::string_view text, std::string_view key)
{
    auto const at = find_key(text, key);
    if (!at)
        return std::nullopt;
    auto const rest = text.substr(*at + key.size());
    return rest.substr(0, length_of_value(rest));
}

std::string strip_keys(std::string_view text, std::initializer_list<std::string_view> keys)
{
    std::string kept(text);
    for (auto const key : keys) {
        while (auto const at = find_key(kept, key))
            kept.erase(*at, key.size() + key_value(kept, key)->size());
    }
    return kept;
}

bool key_is(std::string_view text, std::string_view key, std::string_view name)
{
    while (auto const at = find_key(text, key)) {
        text = trim_start(text.substr(*at + key.size()));
        if (text.starts_with(name) && !goes_on_with_a_name(text.substr(name.size())))
            return true;
    }
    return false;
}

std::optional<std::uint64_t> key_number(std::string_view text, std::string_view key) { return whole_number(trim(key_value(text, key).value_or(""))); }

std::optional<ObjectNumber> key_reference(std::string_view text, std::string_view key)
{
    auto value = key_value(text, key).value_or("");
    return object_number(take_token(value));
}

std::optional<std::array<double, 4>> key_box(std::string_view text, std::string_view key)
{
    std::vector<double> numbers;
    for (auto rest = without_brackets(key_value(text, key).value_or("")); !rest.empty();) {
        if (auto const number = read_decimal(take_token(rest)))
            numbers.push_back(*number);
    }
    if (numbers.size() != 4)
        return std::nullopt;
    return std::array { numbers[0], numbers[1], numbers[2], numbers[3] };
}

std::vector<ObjectNumber> references(std::string_view text)
{
    std::string spaced(text);
    std::ranges::replace_if(
        spaced, [](char byte) { return byte == '[' || byte == ']'; }, ' ');
    std::vector<ObjectNumber> found;
    std::string_view number, generation;
    for (std::string_view rest = spaced; !rest.empty();) {
        auto const token = take_token(rest);
        if (token == "R" && object_number(number) && object_number(generation))
            found.push_back(*object_number(number));
        number = std::exchange(generation, token);
    }
    return found;
}

std::optional<ObjectNumber> first_reference(std::string_view text)
{
    auto const found = references(text);
    return found.empty() ? std::nullopt : std::optional(found.front());
}

}
