#include "folvane/theme.hpp"

#include "base/internal_fault.hpp"
#include "base/number.hpp"
#include "base/text.hpp"

#include <algorithm>
#include <charconv>

namespace folvane::theme {

namespace {

[[noreturn]] void refuse(std::string_view key) { throw InternalFault("the design has no value of the right kind for " + std::string(key)); }

template <typename T> T const& stated(Design const& design, std::string_view key)
{
    auto const* value = lookup(design, key);
    auto const* of_this_kind = value ? std::get_if<T>(&value->kind) : nullptr;
    if (!of_this_kind)
        refuse(key);
    return *of_this_kind;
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

TomlValue const* lookup(Design const& design, std::string_view key)
{
    constexpr std::string_view member_book = "book.";
    auto const* found = value_at_path(design, key);
    if (!found && key.starts_with(member_book))
        return value_at_path(design, "part." + std::string(key.substr(member_book.size())));
    return found;
}

std::string_view text(Design const& design, std::string_view key) { return stated<std::string>(design, key); }

double number(Design const& design, std::string_view key)
{
    auto const* value = lookup(design, key);
    if (auto const* whole = value ? std::get_if<std::int64_t>(&value->kind) : nullptr)
        return static_cast<double>(*whole);
    return stated<double>(design, key);
}

std::uint64_t count(Design const& design, std::string_view key)
{
    auto const value = number(design, key);
    return value > 0 ? static_cast<std::uint64_t>(std::min(value, 0x1p63)) : 0;
}

bool flag(Design const& design, std::string_view key) { return stated<bool>(design, key); }

Length length(Design const& design, std::string_view key)
{
    auto const length = read_length(text(design, key));
    if (!length)
        refuse(key);
    return *length;
}

double ems(Design const& design, std::string_view key)
{
    auto const length = theme::length(design, key);
    return length.is_on_paper() ? length.points() / theme::length(design, "type.size").points() : length.number;
}

TrimSize trim(Design const& design)
{
    auto const trim = read_trim(text(design, "page.trim"));
    if (!trim)
        refuse("page.trim");
    return *trim;
}

std::optional<std::string_view> unreadable_trim(Design const& design)
{
    auto const* written = value_at_path(design, "page.unreadable_trim");
    auto const* trim = written ? std::get_if<std::string>(&written->kind) : nullptr;
    return trim && !trim->empty() ? std::optional<std::string_view>(*trim) : std::nullopt;
}

std::string colour(Design const& design, std::string_view name) { return std::string(text(design, "colors." + std::string(name))); }

bool is_ink_colour(std::string_view text)
{
    auto const is_grey = text.starts_with("luma("), is_ink = text.starts_with("cmyk(");
    if ((!is_grey && !is_ink) || !text.ends_with(')'))
        return false;
    auto const shares = split(text.substr(5, text.size() - 6), ",");
    return shares.size() == (is_grey ? 1u : 4u) && std::ranges::all_of(shares, [](std::string_view share) {
        share = folvane::trim(share);
        return read_decimal(share.substr(0, share.size() - share.ends_with('%'))).has_value();
    });
}

std::optional<std::array<std::uint8_t, 3>> parse_hex_colour(std::string_view text)
{
    text = folvane::trim(text);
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

void set_at_path(Design& design, std::string_view key, TomlValue value)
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
