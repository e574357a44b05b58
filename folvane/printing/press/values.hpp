// Values of catalogues and book files, read leniently: one of the wrong kind is absent.
#pragma once

#include "base/toml.hpp"

#include <optional>

namespace folvane::press {

// Reads single values out of TOML tables so that a missing key and a value of the wrong kind look
// alike: an empty optional for plain values, a reference to an empty table or array for the rest.
template <typename T> std::optional<T> member(TomlTable const& table, std::string_view key)
{
    auto const* found = toml_member<T>(table, key);
    return found ? std::optional(*found) : std::nullopt;
}

inline std::optional<std::string> text(TomlTable const& table, std::string_view key) { return member<std::string>(table, key); }

inline std::optional<double> number(TomlTable const& table, std::string_view key)
{
    // TOML keeps 10 and 10.0 apart, so a whole number is tried first and widened.
    auto const* whole = toml_member<std::int64_t>(table, key);
    return whole ? static_cast<double>(*whole) : member<double>(table, key);
}

// The empty value is static, so a reference to it outlives the call; a found one lives only as
// long as its table.
template <typename T> T const& or_empty(T const* found)
{
    static T const empty;
    return found ? *found : empty;
}

inline TomlTable const& table_at(TomlTable const& table, std::string_view key) { return or_empty(toml_member<TomlTable>(table, key)); }
inline TomlArray const& array_at(TomlTable const& table, std::string_view key) { return or_empty(toml_member<TomlArray>(table, key)); }

}
