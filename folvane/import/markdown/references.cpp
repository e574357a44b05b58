/*
 * Reads labels, addresses and titles out of link syntax and keeps what the definitions of a
 * chapter say. The readers work on a copy of the position and write it back once the piece is
 * whole, so a caller can try another reading from the same place. read_link_definition chains them
 * and stores the link after its last test has passed. Labels become keys with their case folded,
 * and lookups fold them the same way.
 */
#include "folvane/import/markdown/references.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/import/markdown/character_references.hpp"

#include <algorithm>

namespace folvane::import::markdown {

namespace {

// Longer ones would let a text of nothing but brackets take hours.
constexpr std::size_t longest_label = 999;
constexpr int deepest_parentheses = 32;

// Both kinds of labels match without regard to case.
std::string link_key(std::string_view label) { return fold_case(collapse_whitespace(label)); }

// Expects a '<' at `at`. The address may hold blanks or be empty, but a line end or another '<'
// makes it none. The byte behind a backslash is passed over, so "\>" does not close it.
std::optional<std::string> read_address_in_angles(std::string_view text, std::size_t& at)
{
    for (auto end = at + 1; end < text.size() && text[end] != '\n' && text[end] != '<'; ++end) {
        if (text[end] == '\\')
            ++end;
        else if (text[end] == '>') {
            auto address = unescape(text.substr(at + 1, end - at - 1));
            at = end + 1;
            return address;
        }
    }
    return {};
}

}

void References::define_link(std::string_view label, LinkTarget target) { links_.try_emplace(link_key(label), std::move(target)); }

// The key is folded and the value stays as typed: once "Ab" is defined, a lookup of "aB" gives
// "Ab".
void References::define_note(std::string_view label) { notes_.try_emplace(fold_case(label), label); }

LinkTarget const* References::link(std::string_view label) const
{
    constexpr std::size_t most_bytes_of_links = 2'000'000;
    // The sum is checked before the link adds to it, so the one that crosses the limit is still
    // handed out and the next gets null. A label too long is turned down before the cost of
    // folding it.
    if (links_.empty() || label.size() > longest_label || bytes_handed_out_ > most_bytes_of_links)
        return nullptr;
    auto found = links_.find(link_key(label));
    if (found == links_.end())
        return nullptr;
    bytes_handed_out_ += found->second.address.size() + found->second.title.size();
    return &found->second;
}

std::string const* References::note(std::string_view label) const
{
    static std::string const unnamed;
    if (knows_every_note_)
        return &unnamed;
    auto found = notes_.find(fold_case(label));
    return found == notes_.end() ? nullptr : &found->second;
}

void skip_blanks(std::string_view text, std::size_t& at)
{
    // The second line end stops it and is not passed: from the start of "  \n\nx" `at` comes to 3.
    for (auto line_ends = 0; at < text.size(); ++at) {
        if (!is_blank(text[at]) && (text[at] != '\n' || ++line_ends > 1))
            return;
    }
}

std::optional<std::string> read_address(std::string_view text, std::size_t& at)
{
    if (at < text.size() && text[at] == '<')
        return read_address_in_angles(text, at);

    auto end = at;
    auto depth = 0;
    // Parentheses that pair up belong to the address. In "a(b)c)" depth goes 1, 0, -1, and the
    // last one, which closes the link, ends it. Escaped ones are jumped over and do not count.
    for (; end < text.size(); ++end) {
        auto byte = text[end];
        if (byte == '\\' && end + 1 < text.size() && is_ascii_punctuation(text[end + 1]))
            ++end;
        else if (byte == '(' && ++depth > deepest_parentheses)
            return {};
        else if ((byte == ')' && --depth < 0) || static_cast<unsigned char>(byte) <= ' ' || byte == 0x7F)
            break;
    }
    // An empty address counts when a ')' follows, as in "[a]()", but not in a definition that
    // stops behind its colon.
    auto closes_link = end < text.size() && text[end] == ')';
    if (depth > 0 || (end == at && !closes_link))
        return {};
    auto address = unescape(text.substr(at, end - at));
    at = end;
    return address;
}

std::optional<std::string> read_title(std::string_view text, std::size_t& at)
{
    if (at >= text.size() || !std::string_view("\"'(").contains(text[at]))
        return {};
    auto opening = text[at];
    // A quote mark closes itself, so the test for closing has to come first below. The test for
    // opening is then met by a second bare '(' in a title in parentheses, and that title is none.
    auto closing = opening == '(' ? ')' : opening;
    for (auto end = at + 1; end < text.size(); ++end) {
        if (text[end] == '\\')
            ++end;
        else if (text[end] == closing) {
            auto title = unescape(text.substr(at + 1, end - at - 1));
            at = end + 1;
            return title;
        } else if (text[end] == opening)
            return {};
    }
    return {};
}

static bool ends_like_a_file(std::string_view name)
{
    // The size counts the dot: ".png" has 4 and ".jpeg" 5, while ".md" has 3 and is refused.
    // Without a dot the extension is empty.
    auto const extension = name.substr(std::min(name.rfind('.'), name.size()));
    return (extension.size() == 4 || extension.size() == 5) && std::ranges::all_of(characters_of(extension.substr(1)), is_letter_or_digit);
}

std::optional<LinkTarget> read_picture_file(std::string_view text, std::size_t& at)
{
    if (!text.substr(at).starts_with('('))
        return {};
    auto const start = at + 1;
    auto depth = 0;
    // Tries each position as the end of the name, with blanks and a title allowed before the ')'.
    // In "(my kitchen.png "Oak")" the blank behind "my" leads to a 'k' and is passed, and the one
    // behind "png" leads to the title and the end. A ')' inside "plan (2).png" is met at depth 1
    // and so closes nothing.
    for (auto end = start; end < text.size() && text[end] != '\n' && depth >= 0 && depth <= deepest_parentheses; ++end) {
        auto close = end;
        skip_blanks(text, close);
        auto title = close > end ? read_title(text, close) : std::nullopt;
        skip_blanks(text, close);
        auto const name = trim(text.substr(start, end - start));
        if (depth == 0 && text.substr(close).starts_with(')') && ends_like_a_file(name)) {
            at = close + 1;
            return LinkTarget { unescape(name), std::move(title).value_or("") };
        }
        if (text[end] == '\\')
            ++end;
        else
            depth += (text[end] == '(') - (text[end] == ')');
    }
    return {};
}

std::optional<std::string_view> read_link_label(std::string_view text, std::size_t& at)
{
    if (at >= text.size() || text[at] != '[')
        return {};
    for (auto end = at + 1; end < text.size() && end - at <= longest_label + 1 && text[end] != '['; ++end) {
        if (text[end] == '\\')
            ++end;
        else if (text[end] == ']') {
            auto label = text.substr(at + 1, end - at - 1);
            at = end + 1;
            return label;
        }
    }
    return {};
}

std::optional<std::string_view> read_note_label(std::string_view text, std::size_t& at)
{
    if (!text.substr(at).starts_with("[^"))
        return {};
    auto start = at + 2;
    auto end = text.substr(0, start + longest_label).find_first_of("] \t\n\r", start);
    if (end == text.npos || end == start || text[end] != ']')
        return {};
    at = end + 1;
    return text.substr(start, end - start);
}

bool read_link_definition(std::string_view text, std::size_t& at, References& references)
{
    auto next = at;
    auto label = read_link_label(text, next);
    if (!label || trim(*label).empty() || next >= text.size() || text[next] != ':')
        return false;
    skip_blanks(text, ++next);
    auto address = read_address(text, next);
    if (!address)
        return false;

    // A title that something follows is none, and the definition may end before it, at the end of a line.
    auto line_end = [&](std::size_t from) {
        while (from < text.size() && is_blank(text[from]))
            ++from;
        return from == text.size() || text[from] == '\n' ? std::optional(std::min(from + 1, text.size())) : std::nullopt;
    };
    // First the end without a title, which a title that fills the rest of its line replaces. In
    // "[a]: /x\n"T" y" the definition ends behind /x and the second line stays text; with all of
    // it on one line there is no end, and so no definition.
    auto end = line_end(next);
    auto title_start = next;
    skip_blanks(text, title_start);
    std::string title;
    if (title_start > next) {
        auto title_end = title_start;
        if (auto found = read_title(text, title_end)) {
            if (auto behind_title = line_end(title_end)) {
                title = std::move(*found);
                end = behind_title;
            }
        }
    }
    if (!end)
        return false;
    references.define_link(*label, { std::move(*address), std::move(title) });
    at = *end;
    return true;
}

std::string unescape(std::string_view text)
{
    std::string plain;
    plain.reserve(text.size());
    for (std::size_t at = 0; at < text.size();) {
        // Before other bytes the backslash stays, as in "C:\dir". Text put in is not read again:
        // "&amp;lt;" becomes "&lt;" and no further.
        if (text[at] == '\\' && at + 1 < text.size() && is_ascii_punctuation(text[at + 1])) {
            plain += text[at + 1];
            at += 2;
        } else if (auto reference = text[at] == '&' ? character_reference(text.substr(at)) : std::nullopt) {
            plain += reference->text;
            at += reference->length;
        } else
            plain += text[at++];
    }
    return plain;
}

}
