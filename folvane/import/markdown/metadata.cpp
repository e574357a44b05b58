/*
 * Reads the "key: value" lines between an opening "---" and a closing "---" or "..." at the head
 * of a text. read_metadata does the work for both public functions, so the values and the length
 * follow one set of rules. Its entries are views into the text, and text_of makes strings of them
 * once the whole block has been accepted. A block that is not closed, or that reads like a
 * conversation or a letter, has length 0 and gives no values.
 */
#include "folvane/import/markdown.hpp"

#include "base/json.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"

#include <algorithm>
#include <nlohmann/json.hpp>
#include <span>

namespace folvane::import::markdown {

namespace {

constexpr std::string_view byte_order_mark = "\xEF\xBB\xBF";

struct Entry {
    std::string_view key, value;
    std::vector<std::string_view> below = {}; // more lines of the value
};

// "date created: today". What somebody says may have a colon too, but not so soon.
std::optional<Entry> entry_in(std::string_view line)
{
    constexpr std::size_t most_words = 3;
    auto const colon = line.find(':');
    // A colon needs a blank or the line's end behind it: "10:30" opens no entry, while "authors:"
    // does, with an empty value.
    if (colon == line.npos || colon == 0 || line.front() == ' ' || line.front() == '\t' || (colon + 1 < line.size() && line[colon + 1] != ' '))
        return std::nullopt;
    auto const key = line.substr(0, colon);
    auto const fits = [](char32_t character) { return is_letter_or_digit(character) || character == U' ' || character == U'_' || character == U'-' || character == U'.'; };
    if (words_of(key).size() > most_words || !std::ranges::all_of(characters_of(key), fits))
        return std::nullopt;
    return Entry { key, trim(line.substr(colon + 1)) };
}

// "Q: Where were you born?", "A: By the sea.", or the head of a letter: "From: Anna"
bool is_text(std::span<Entry const> entries)
{
    constexpr std::string_view of_letters[] = { "From", "Von", "De", "To", "An", "Para" };
    auto const is_capital = [](Entry const& entry) { return is_upper_case(characters_of(entry.key).front()); };
    auto const is_said = [&](Entry const& entry) {
        return character_count(entry.key) == 1 || std::ranges::count(entries, entry.key, &Entry::key) > 1 || std::ranges::find(of_letters, entry.key) != std::end(of_letters);
    };
    // One key in small letters, as in "title: Storm", is enough to make the block metadata.
    return std::ranges::all_of(entries, is_capital) && std::ranges::any_of(entries, is_said);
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
            // The entries stay filled even where the length is 0, so callers must look at the
            // length first.
            found.length = is_text(found.entries) || found.entries.empty() ? 0 : at;
            return found;
        }
        auto const entry = entry_in(line);
        if (entry)
            found.entries.push_back(*entry);
        else if (!found.entries.empty() && !line.starts_with('#'))
            found.entries.back().below.push_back(trim(line));
        // Lists, long texts and remarks belong to an entry before them.
        auto const goes_on = trim(line).empty() || std::string_view(" \t-#").contains(line.front());
        // A blank line or a remark may follow an entry, but before the first one it ends the
        // attempt.
        if (!entry && (found.entries.empty() || !goes_on))
            return {};
    }
    return {};
}

// 'Mum''s House', "The \"Big\" Storm". A remark may follow.
std::string without_quotes(std::string_view value)
{
    auto const mark = value.empty() ? '\0' : value.front();
    if (mark != '"' && mark != '\'')
        return std::string(value);
    auto const is_escaped = [&](std::size_t at) { return mark == '"' ? value[at] == '\\' : value.substr(at).starts_with("''"); };
    // Escaped pairs are stepped over by two. A backslash at the very end carries this past the
    // size, so the test below needs >= and not ==.
    std::size_t end = 1;
    while (end < value.size() && (value[end] != mark || is_escaped(end)))
        end += is_escaped(end) ? 2 : 1;
    // In '"Sea" and "Land"' words follow the closing mark, so the marks belong to the value and it
    // stays whole.
    if (end >= value.size() || (end + 1 < value.size() && !value.substr(end + 1).starts_with(" #")))
        return std::string(value);
    auto const quoted = value.substr(0, end + 1), text = value.substr(1, end - 1);
    if (mark == '\'')
        return replace_all(text, "''", "'");
    // JSON resolves the escapes; where it refuses them, the words between the marks are taken as
    // written.
    auto const read = parse_json(quoted);
    return read ? read->get<std::string>() : std::string(text);
}

// Several authors are a list: "[Anna Lee, Bo Ek]", or one on each line. Long texts go on below, some of them behind a sign: "title: >-".
std::string text_of(Entry const& entry)
{
    auto const [key, value, below] = entry;
    auto const is_list = value.starts_with('[') && value.ends_with(']');
    // Below an empty value just the lines with "- " count: "- Anna Lee" and "- Bo Ek" give "Anna
    // Lee, Bo Ek".
    if (is_list || value.empty()) {
        std::vector<std::string> texts;
        for (auto const item : is_list ? split(value.substr(1, value.size() - 2), ",") : below)
            if (is_list || item.starts_with("- "))
                texts.push_back(without_quotes(trim(item.substr(is_list ? 0 : 1))));
        return join(texts, ", ");
    }
    auto const stands_below = value.starts_with('>') || value.starts_with('|');
    std::string text(stands_below ? "" : value);
    for (auto const line : below)
        text += " " + std::string(line);
    // Quotes come off after the lines are joined, so a quoted text may run over several lines.
    return stands_below ? collapse_whitespace(text) : without_quotes(collapse_whitespace(text));
}

}

std::map<std::string, std::string, std::less<>> metadata_block(std::string_view text)
{
    std::map<std::string, std::string, std::less<>> texts;
    auto const metadata = read_metadata(text);
    // Of two equal keys the first keeps its value, since emplace does not overwrite.
    if (metadata.length > 0)
        for (auto const& entry : metadata.entries)
            texts.emplace(entry.key, text_of(entry));
    return texts;
}

// Counts bytes from the start of the text, a byte order mark included.
std::size_t length_of_metadata(std::string_view text) { return read_metadata(text).length; }

}
