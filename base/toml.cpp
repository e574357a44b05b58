#include "base/toml.hpp"

#include "base/internal_fault.hpp"
#include "base/merge_marks.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"

#define TOML_HEADER_ONLY 1
#define TOML_EXCEPTIONS 0
#define TOML_MAX_NESTED_VALUES 32
#include <toml++/toml.h>

#include <algorithm>
#include <sstream>

namespace folvane {

namespace {

// Each part of a key is a table in a table, and both the parser and we go down them on the stack.
constexpr std::size_t most_key_parts = 32;

std::size_t end_of_string(std::string_view text, std::size_t at)
{
    auto const quote = text[at];
    auto const is_long = text.substr(at).starts_with(std::string(3, quote));
    std::string const closing(is_long ? 3 : 1, quote);
    for (at += closing.size(); at < text.size() && !text.substr(at).starts_with(closing);)
        at += quote == '"' && text[at] == '\\' ? 2 : 1;
    return is_long ? text.find_first_not_of(quote, at) : at + 1;
}

Result<void> check_keys(std::string_view text)
{
    std::size_t parts = 1;
    for (std::size_t at = 0; at < text.size();) {
        auto const byte = text[at];
        if (byte == '\n' || byte == '=' || byte == ',')
            parts = 1;
        if (byte == '.' && ++parts > most_key_parts)
            return fail("line " + std::to_string(1 + std::ranges::count(text.substr(0, at), '\n')) + ": a key has more than " + std::to_string(most_key_parts) + " parts");
        if (byte == '"' || byte == '\'')
            at = end_of_string(text, at);
        else
            at = byte == '#' ? text.find('\n', at) : at + 1;
    }
    return {};
}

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
    TRY(check_keys(text));
    auto parsed = toml::parse(text);
    if (parsed)
        return table_of(parsed.table());
    if (auto choice = choice_left_by_git(text))
        return fail(*std::move(choice));
    auto const& fault = parsed.error();
    auto const& place = fault.source().begin;
    return fail("line " + std::to_string(place.line) + ", column " + std::to_string(place.column) + ": " + std::string(fault.description()));
}

std::vector<std::string> string_list(TomlArray const& items)
{
    std::vector<std::string> texts;
    for (auto const& item : items)
        if (auto const* text = std::get_if<std::string>(&item.kind))
            texts.push_back(*text);
    return texts;
}

}
