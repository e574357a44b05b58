#include "folvane/import/markdown.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"

#include <algorithm>

namespace folvane::import::markdown {

namespace {

constexpr std::string_view byte_order_mark = "\xEF\xBB\xBF";

struct Entry {
    std::string_view key, value;
    std::vector<std::string_view> items = {}; // of a list, each on a line of its own
};

// "date created: today". What somebody says may have a colon too, but not so soon.
std::optional<Entry> entry_in(std::string_view line)
{
    constexpr std::size_t most_words = 3;
    auto const colon = line.find(':');
    if (colon == line.npos || colon == 0 || line.front() == ' ' || line.front() == '\t' || (colon + 1 < line.size() && line[colon + 1] != ' '))
        return std::nullopt;
    auto const key = line.substr(0, colon);
    auto const fits = [](char32_t character) { return is_letter_or_digit(character) || character == U' ' || character == U'_' || character == U'-' || character == U'.'; };
    if (words_of(key).size() > most_words || !std::ranges::all_of(characters_of(key), fits))
        return std::nullopt;
    return Entry { key, trim(line.substr(colon + 1)) };
}

struct Metadata {
    std::vector<Entry> entries;
    std::size_t length = 0;
};

Metadata read_metadata(std::string_view text)
{
    Metadata found;
    auto at = text.starts_with(byte_order_mark) ? byte_order_mark.size() : 0;
    auto const next_line = [&] {
        auto const end = std::min(text.find_first_of("\r\n", at), text.size());
        auto const line = text.substr(at, end - at);
        at = std::min(end + (text.substr(end, 2) == "\r\n" ? 2 : 1), text.size());
        return line;
    };
    if (trim_end(next_line()) != "---")
        return {};
    while (at < text.size()) {
        auto const line = next_line();
        if (auto const end = trim_end(line); end == "---" || end == "...") {
            found.length = found.entries.empty() ? 0 : at;
            return found;
        }
        auto const entry = entry_in(line);
        if (entry)
            found.entries.push_back(*entry);
        else if (auto const item = trim(line); item.starts_with("- ") && !found.entries.empty())
            found.entries.back().items.push_back(trim(item.substr(1)));
        // Lists, long texts and remarks belong to an entry before them.
        auto const goes_on = trim(line).empty() || std::string_view(" \t-#").contains(line.front());
        if (!entry && (found.entries.empty() || !goes_on))
            return {};
    }
    return {};
}

std::string_view without_quotes(std::string_view value)
{
    auto const is_quoted = value.size() > 1 && (value.front() == '"' || value.front() == '\'') && value.back() == value.front();
    return is_quoted ? value.substr(1, value.size() - 2) : value;
}

// Several authors are a list: "[Anna Lee, Bo Ek]", or one on each line.
std::string text_of(Entry const& entry)
{
    auto const is_list = entry.value.starts_with('[') && entry.value.ends_with(']');
    auto const items = !is_list ? entry.items : split(entry.value.substr(1, entry.value.size() - 2), ",");
    std::vector<std::string> texts;
    for (auto const item : items)
        texts.emplace_back(without_quotes(trim(item)));
    return texts.empty() || (!is_list && !entry.value.empty()) ? std::string(without_quotes(entry.value)) : join(texts, ", ");
}

}

std::map<std::string, std::string, std::less<>> metadata_block(std::string_view text)
{
    std::map<std::string, std::string, std::less<>> texts;
    auto const metadata = read_metadata(text);
    if (metadata.length > 0)
        for (auto const& entry : metadata.entries)
            texts.emplace(entry.key, text_of(entry));
    return texts;
}

std::size_t length_of_metadata(std::string_view text) { return read_metadata(text).length; }

}
