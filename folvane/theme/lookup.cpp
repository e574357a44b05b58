#include "folvane/theme.hpp"

#include "base/text.hpp"

#include <charconv>

namespace folvane::theme {

namespace {

std::string const* text_at(Theme const& design, std::string_view key)
{
    auto const* value = lookup(design, key);
    return value ? std::get_if<std::string>(&value->kind) : nullptr;
}

std::optional<std::uint8_t> read_hex(std::string_view digits)
{
    std::uint8_t value = 0;
    auto [end, fault] = std::from_chars(digits.data(), digits.data() + digits.size(), value, 16);
    if (fault != std::errc() || end != digits.data() + digits.size())
        return std::nullopt;
    return value;
}

}

TomlValue const* value_at_path(TomlValue const& value, std::string_view path)
{
    auto const* found = &value;
    for (auto piece : split(path, ".")) {
        auto const* table = std::get_if<TomlTable>(&found->kind);
        if (!table)
            return nullptr;
        auto member = table->find(piece);
        if (member == table->end())
            return nullptr;
        found = &member->second;
    }
    return found;
}

TomlValue const* lookup(Theme const& design, std::string_view key)
{
    constexpr std::string_view member_book = "book.";
    auto const* found = value_at_path(design, key);
    if (!found && key.starts_with(member_book))
        return value_at_path(design, "part." + std::string(key.substr(member_book.size())));
    return found;
}

std::string_view string_or(Theme const& design, std::string_view key, std::string_view fallback)
{
    auto const* text = text_at(design, key);
    return text ? std::string_view(*text) : fallback;
}

std::string colour(Theme const& design, std::string_view name, std::string_view fallback)
{
    return std::string(string_or(design, "colors." + std::string(name), fallback));
}

std::optional<std::array<std::uint8_t, 3>> parse_hex_colour(std::string_view text)
{
    text = trim(text);
    if (!text.starts_with('#'))
        return std::nullopt;
    auto digits = text.substr(1);
    auto is_short = digits.size() == 3 || digits.size() == 4;
    if (!is_short && digits.size() != 6 && digits.size() != 8)
        return std::nullopt;

    std::array<std::uint8_t, 3> channels;
    auto width = is_short ? 1u : 2u;
    for (std::size_t i = 0; i < channels.size(); ++i) {
        auto channel = read_hex(digits.substr(i * width, width));
        if (!channel)
            return std::nullopt;
        channels[i] = is_short ? static_cast<std::uint8_t>(*channel * 17) : *channel;
    }
    return channels;
}

void set_at_path(Theme& design, std::string_view key, TomlValue value)
{
    auto* place = &design;
    for (auto piece : split(key, ".")) {
        auto* table = std::get_if<TomlTable>(&place->kind);
        if (!table)
            return;
        place = &table->try_emplace(std::string(piece), TomlValue { TomlTable {} }).first->second;
    }
    *place = std::move(value);
}

}
