// TOML files as plain values. Nothing else parses TOML.
#pragma once

#include "base/result.hpp"

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

namespace folvane {

struct TomlValue;
using TomlArray = std::vector<TomlValue>;
using TomlTable = std::map<std::string, TomlValue, std::less<>>;

struct TomlDate {
    std::string text; // as TOML writes it
    bool operator==(TomlDate const&) const = default;
};

struct TomlValue {
    std::variant<std::string, std::int64_t, double, bool, TomlDate, TomlArray, TomlTable> kind;
    bool operator==(TomlValue const&) const = default;
};

// A byte-order mark at the start is skipped. A refusal names line and column.
Result<TomlTable> parse_toml(std::string_view text);

// The member of a table when it is there and of this kind; null otherwise.
template <typename T> T const* toml_member(TomlTable const& table, std::string_view key)
{
    auto found = table.find(key);
    return found == table.end() ? nullptr : std::get_if<T>(&found->second.kind);
}

std::vector<std::string> string_list(TomlArray const& items); // the texts among them

}
