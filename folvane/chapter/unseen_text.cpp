#include "folvane/chapter/unseen_text.hpp"

#include "base/text.hpp"
#include "folvane/chapter/alignment.hpp"

#include <algorithm>
#include <string_view>

namespace folvane::chapter {

namespace {

bool is_in_word(char byte) { return (byte >= '0' && byte <= '9') || (byte >= 'A' && byte <= 'Z') || (byte >= 'a' && byte <= 'z') || static_cast<unsigned char>(byte) >= 0x80; }

// Comments, words, and the marks and spaces between them one by one.
std::vector<std::string_view> pieces_of(std::string_view text)
{
    std::vector<std::string_view> pieces;
    while (!text.empty()) {
        auto const comment_end = text.starts_with("<!--") ? text.find("-->") : text.npos;
        auto const word_end = static_cast<std::size_t>(std::ranges::find_if_not(text, is_in_word) - text.begin());
        pieces.push_back(text.substr(0, comment_end == text.npos ? std::max<std::size_t>(1, word_end) : comment_end + 3));
        text.remove_prefix(pieces.back().size());
    }
    return pieces;
}

// The text with the change that leads from `written_before` to `written_now`.
std::string with_change(std::string const& old_text, std::string const& written_before, std::string const& written_now)
{
    auto const text = pieces_of(old_text), before = pieces_of(written_before), now = pieces_of(written_now);
    std::size_t start = 0, rest = 0;
    while (start < std::min(before.size(), now.size()) && before[start] == now[start])
        ++start;
    while (rest < std::min(before.size(), now.size()) - start && before[before.size() - rest - 1] == now[now.size() - rest - 1])
        ++rest;

    std::string result;
    auto is_put_in = false;
    auto put_in_new_words = [&] {
        for (auto at = start; !is_put_in && at < now.size() - rest; ++at)
            result += now[at];
        is_put_in = true;
    };
    for (auto const &match : align(before.size(), text.size(), [&](std::size_t left, std::size_t right) { return before[left] == text[right]; })) {
        if (match.before && *match.before >= start)
            put_in_new_words();
        auto const has_gone = match.is_same && *match.before >= start && *match.before < before.size() - rest;
        if (match.now && !has_gone)
            result += text[*match.now];
    }
    put_in_new_words();
    return result;
}

}

void take_over_unseen_text(Edit& edit, std::vector<std::string> const& old_lines, std::vector<std::string> const& written_before)
{
    auto const place = [&](std::size_t line) { return old_lines.begin() + static_cast<std::ptrdiff_t>(line); };
    auto const old_text = join({ place(edit.place.first), place(edit.place.end) }, "\n"), before = join(written_before, "\n");
    if (letters_and_digits(old_text) == letters_and_digits(before))
        return;
    auto const text = with_change(old_text, before, join(edit.lines, "\n"));
    for (auto line : lines_of(text))
        edit.lines_with_unseen_text.emplace_back(line);
}

}
