// Values of the book file. One of another kind than it should be counts as absent.
#pragma once

#include "folvane/project.hpp"

namespace folvane::project {

template <typename T> T const* setting(Project const& project, std::string_view table_name, std::string_view key)
{
    auto const* table = toml_member<TomlTable>(project.config, table_name);
    return table ? toml_member<T>(*table, key) : nullptr;
}

inline std::optional<std::string> optional_text(TomlTable const& table, std::string_view key)
{
    auto const* text = toml_member<std::string>(table, key);
    return text ? std::optional(*text) : std::nullopt;
}

}
