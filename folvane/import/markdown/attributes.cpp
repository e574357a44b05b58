/*
 * Cuts attribute blocks such as {#storm .part width=30%} off the end of headings and reads them
 * behind pictures. Both go through one reader, which takes the braces word by word and either
 * accepts the block whole or gives nothing and leaves the caller's position where it was. The
 * closing row of # in a heading is cut separately, so the caller decides in which order the two
 * are tried.
 */
#include "folvane/import/markdown/attributes.hpp"

#include "folvane/import/markdown/references.hpp"

#include <algorithm>

namespace folvane::import::markdown {

namespace {

constexpr std::string_view blanks = " \t\n";

bool is_escaped(std::string_view text, std::size_t at)
{
    // Backslashes in pairs stand for themselves: behind two of them the character counts, behind
    // three it is escaped.
    auto start = at;
    while (start > 0 && text[start - 1] == '\\')
        --start;
    return (at - start) % 2 == 1;
}

void trim_end(std::string_view& text) { text = text.substr(0, text.find_last_not_of(blanks) + 1); }

// A value in quotation marks, in which those behind a backslash are its own.
std::optional<std::string> read_quoted(std::string_view text, std::size_t& at)
{
    auto const mark = text[at];
    std::string value;
    for (++at; at < text.size(); ++at) {
        if (text[at] == mark) {
            ++at;
            return value;
        }
        // Only a backslash before the same mark is dropped; before anything else it stays in the
        // value.
        if (text[at] == '\\' && text.substr(at + 1).starts_with(mark))
            ++at;
        value += text[at];
    }
    return {};
}

enum class Owner {
    Heading, // knows keys without a value
    Picture, // knows values in single quotation marks
};

// What stands in the braces that the text has at this place, which then moves behind them. Nothing when any word in them is none
// of the known kinds.
std::optional<Attributes> read_braces(std::string_view text, std::size_t& place, Owner owner)
{
    Attributes attributes;
    auto found_any = false;
    for (auto at = text.find_first_not_of(blanks, place + 1); at < text.size(); at = text.find_first_not_of(blanks, at)) {
        // Empty braces are no attributes. Without a word before it the brace falls through, gives
        // an empty word and has the block refused.
        if (text[at] == '}' && found_any) {
            place = at + 1;
            return attributes;
        }
        auto end = std::min(text.find_first_of(" \t\n={}\"", at), text.size());
        auto word = text.substr(at, end - at);
        at = end;
        auto const has_value = at < text.size() && text[at] == '=';
        if (word.starts_with('#') && word.size() > 1)
            attributes.id = word.substr(1);
        else if (word.starts_with('.') && word.size() > 1)
            attributes.classes.emplace_back(word.substr(1));
        else if (word.empty() || word == "#" || word == "." || (owner == Owner::Picture && !has_value))
            return {};
        else {
            std::string value;
            if (has_value) {
                auto const rest = text.substr(++at);
                if (rest.starts_with('"') || (owner == Owner::Picture && rest.starts_with('\''))) {
                    auto quoted = read_quoted(text, at);
                    if (!quoted)
                        return {};
                    value = std::move(*quoted);
                } else {
                    // A bare value may hold further equals signs: a=b=c gives the key a the value
                    // b=c.
                    end = std::min(text.find_first_of(" \t\n{}\"", at), text.size());
                    value = text.substr(at, end - at);
                    at = end;
                }
            }
            attributes.attrs.insert_or_assign(std::string(word), std::move(value));
        }
        // Words have to stand apart. This refuses {#a=b} and {k="v"w}, where reading stops at a
        // character that can't follow a word.
        if (at < text.size() && text[at] != '}' && !blanks.contains(text[at]))
            return {};
        found_any = true;
    }
    return {};
}

}

// "Title ##" becomes "Title", but "C#" stays, since no blank stands before its row. A heading of
// nothing but # becomes empty.
void trim_closing_row(std::string_view& heading)
{
    trim_end(heading);
    auto last_of_title = heading.find_last_not_of('#');
    if (last_of_title == heading.npos)
        heading = {};
    else if (is_blank(heading[last_of_title])) {
        heading = heading.substr(0, last_of_title);
        trim_end(heading);
    }
}

std::optional<Attributes> take_attributes(std::string_view& heading)
{
    // The blanks at the end go even when no attributes are found.
    trim_end(heading);
    if (!heading.ends_with('}'))
        return {};
    // A brace may stand inside a quoted value, so the last one need not be the one that opens the block.
    for (auto open = heading.rfind('{'); open != heading.npos; open = open > 0 ? heading.rfind('{', open - 1) : heading.npos) {
        if (is_escaped(heading, open))
            continue;
        auto end = open;
        // The braces have to close at the very end. Of {.a} {.b} only the second block is taken.
        if (auto attributes = read_braces(heading, end, Owner::Heading); attributes && end == heading.size()) {
            heading = heading.substr(0, open);
            trim_end(heading);
            return attributes;
        }
    }
    return {};
}

std::optional<Attributes> read_picture_attributes(std::string_view text, std::size_t& at)
{
    return text.substr(at).starts_with('{') ? read_braces(text, at, Owner::Picture) : std::nullopt;
}

}
