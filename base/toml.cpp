#include "base/toml.hpp"

#include "base/internal_fault.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"

#define TOML_HEADER_ONLY 1
#define TOML_EXCEPTIONS 0
#include <toml++/toml.h>

#include <sstream>

namespace folvane {

namespace {

TomlValue value_of(toml::node const& node);

TomlTable table_of(toml::table const& table)
{
    TomlTable values;
    for (auto const& [key, value] : table)
        values.emplace(std::string(key.str()), value_of(value));
    return values;
}

TomlArray array_of(toml::array const& array)
{
    TomlArray values;
    values.reserve(array.size());
    for (auto const& value : array)
        values.push_back(value_of(value));
    return values;
}

TomlValue value_of(toml::node const& node)
{
    return node.visit([](auto const& value) -> TomlValue {
        using Value = std::remove_cvref_t<decltype(value)>;
        if constexpr (std::is_same_v<Value, toml::table>)
            return { table_of(value) };
        else if constexpr (std::is_same_v<Value, toml::array>)
            return { array_of(value) };
        else if constexpr (toml::is_date<Value> || toml::is_time<Value> || toml::is_date_time<Value>) {
            std::ostringstream text;
            text.imbue(std::locale::classic());
            text << value.get();
            return { TomlDate { std::move(text).str() } };
        } else
            return { value.get() };
    });
}

}

Result<TomlTable> parse_toml(std::string_view text)
{
    if (text.starts_with("\uFEFF"))
        text.remove_prefix(3);
    auto parsed = toml::parse(text);
    if (parsed)
        return table_of(parsed.table());
    auto const& fault = parsed.error();
    auto const& place = fault.source().begin;
    return fail("line " + std::to_string(place.line) + ", column " + std::to_string(place.column) + ": " + std::string(fault.description()));
}

}
