/*
 * Carries the changes between two texts of the writer over to the author's own Markdown. All three
 * texts are cut into pieces; one alignment tells what becomes of each piece of the earlier text,
 * another how the author has the same piece. The result is put together piece by piece, in the
 * author's spelling where a piece stays and with the new words where they come in. Pieces are
 * views, so the texts must outlive them.
 */
#include "folvane/chapter/marked_text.hpp"

#include "base/unicode.hpp"
#include "folvane/chapter/alignment.hpp"
#include "folvane/import/markdown.hpp"

#include <algorithm>
#include <utility>

namespace folvane::chapter {

namespace {

using Kind = Piece::Kind;
using Pieces = std::vector<Piece>;

std::size_t length_of_word(std::string_view text)
{
    std::size_t end = 0;
    for (auto next = end; end < text.size(); end = next)
        if (auto const character = next_character(text, next); is_punctuation(character) || is_white_space(character))
            break;
    return end;
}

// What "&nbsp;" and the like stand for; nothing when the text begins with none.
Piece reference_in(std::string_view text)
{
    constexpr std::size_t longest = 33;
    auto const end = text.substr(0, longest).find(';');
    if (!text.starts_with('&') || end == text.npos)
        return { Kind::Mark, {} };
    auto const written = text.substr(0, end + 1);
    // Markdown itself decides: when reading leaves the text as it was, it was no reference.
    auto const says = ir::plain_text(import::markdown::read_inlines(written));
    return { Kind::Mark, says == written ? std::string_view() : written, says };
}

// Nothing in code is hidden, and a mark behind a backslash opens nothing.
std::size_t end_of_literal(std::string_view text, std::size_t at)
{
    if (text[at] == '\\')
        return at + 2;
    if (text[at] != '`')
        return at;
    auto const row = text.substr(at, text.find_first_not_of('`', at) - at);
    auto const closing = text.find(row, at + row.size());
    // A row that is never closed is literal itself, but what follows is not: a backtick and "a"
    // give 1, and with a closing backtick behind them 3.
    return (closing == text.npos ? at : closing) + row.size();
}

std::vector<Match> align_pieces(Pieces const& left, Pieces const& right)
{
    return align(left.size(), right.size(), [&](std::size_t i, std::size_t k) {
        // A line end matches a blank, and "&amp;" matches "&", so neither counts as a change.
        return left[i].kind == right[k].kind && (left[i].kind == Kind::Space || left[i].seen() == right[k].seen());
    });
}

// What becomes of each piece of the earlier text, and of its end.
struct Fate {
    std::string new_before = {};
    bool stays = false;
};
std::vector<Fate> fates_of(Pieces const& before, Pieces const& now)
{
    // The extra entry is for what is added at the end: from "a b" to "a b!" the new mark goes to
    // entry 3.
    std::vector<Fate> fates(before.size() + 1);
    std::size_t next = 0;
    for (auto const& match : align_pieces(before, now)) {
        if (match.is_same)
            fates[next].stays = true;
        else if (match.now)
            fates[next].new_before += now[*match.now].text;
        next += match.before.has_value();
    }
    return fates;
}

// The author's text in step with the writer's.
struct Twin {
    Pieces extra_before = {}; // what the writer's text lacks
    std::string_view text = {}; // how the author has the piece itself
};
std::vector<Twin> twins_of(Pieces const& written, Pieces const& authors)
{
    // Unseen pieces take no part in the alignment. They are picked up again by own, which walks
    // through all of the author's pieces in step with it.
    Pieces seen;
    std::ranges::remove_copy_if(authors, std::back_inserter(seen), &Piece::is_unseen);
    std::vector<Twin> twins(written.size() + 1);
    std::size_t next = 0;
    auto own = authors.begin();
    for (auto const& match : align_pieces(written, seen)) {
        for (; match.now && own->is_unseen(); ++own)
            twins[next].extra_before.push_back(*own);
        if (match.now && match.before)
            twins[next].text = own++->text;
        else if (match.now)
            twins[next].extra_before.push_back(*own++);
        next += match.before.has_value();
    }
    twins.back().extra_before.insert(twins.back().extra_before.end(), own, authors.end());
    return twins;
}

}

std::vector<Piece> pieces_of(std::string_view text)
{
    Pieces pieces;
    std::size_t literal_end = 0;
    std::string_view title; // of the link that is being passed
    // Each round adds exactly one piece, and the pieces in a row give the whole text again.
    for (std::size_t at = 0; at < text.size(); at += pieces.back().text.size()) {
        auto const rest = text.substr(at);
        auto const is_literal = at < literal_end;
        auto const html = is_literal ? 0 : import::markdown::length_of_html(rest);
        auto const word = length_of_word(rest);
        auto reference = is_literal ? Piece { Kind::Mark, {} } : reference_in(rest);
        std::size_t one_character = 0;
        next_character(rest, one_character);
        // The place is compared, not the words, since title points into the same text.
        if (rest.data() == title.data())
            pieces.push_back({ Kind::Title, title });
        else if (html > 0) // an empty comment parts two marks, and goes with them
            pieces.push_back({ rest.substr(0, html) == "<!-- -->" ? Kind::Mark : Kind::Html, rest.substr(0, html) });
        else if (word > 0)
            pieces.push_back({ Kind::Word, rest.substr(0, word) });
        else if (!reference.text.empty())
            pieces.push_back(std::move(reference));
        else
            pieces.push_back({ std::string_view(" \t\n").contains(rest.front()) ? Kind::Space : Kind::Mark, rest.substr(0, one_character) });

        // Inside a literal neither a backtick nor a bracket opens anything, so literal_end stays
        // until it is passed.
        if (is_literal)
            continue;
        literal_end = end_of_literal(text, at);
        if (rest.starts_with("]("))
            title = import::markdown::title_in_target(rest.substr(1));
    }
    return pieces;
}

std::string with_changes(std::string_view authors, std::string_view written_before, std::string_view written_now)
{
    auto const before = pieces_of(written_before);
    auto const fates = fates_of(before, pieces_of(written_now));
    auto const twins = twins_of(before, pieces_of(authors));

    std::string text;
    auto word_before_stays = true;
    for (std::size_t at = 0; at <= before.size(); ++at) {
        // When the pieces on both sides go, the author's own marks and spaces between them go too.
        auto const is_inside_a_cut = at > 0 && !fates[at - 1].stays && at < before.size() && !fates[at].stays;
        std::string_view new_words = fates[at].new_before;
        auto const is_replaced = !new_words.empty();
        // A tag that opens a word stays with it.
        if (fates[at].stays && before[at].kind == Kind::Word && (at == 0 || before[at - 1].kind == Kind::Space))
            text += std::exchange(new_words, {});
        auto ends_in_extra_space = false;
        for (auto const& extra : twins[at].extra_before) {
            // A comment or a tag hangs on the word before it, and stays when that word stays or
            // new words come in its place. Before the first word it stays in any case.
            if (extra.kind == Kind::Html ? !word_before_stays : is_inside_a_cut)
                continue;
            text += extra.text;
            ends_in_extra_space = extra.is_unseen() ? ends_in_extra_space : extra.kind == Kind::Space;
        }
        // The space before a comment at the end counted for nothing. With words behind the comment it is theirs.
        if (ends_in_extra_space && new_words.starts_with(' '))
            new_words.remove_prefix(1);
        text += new_words;
        // For a piece that the author's text lacks this adds nothing.
        if (fates[at].stays)
            text += twins[at].text;
        if (at < before.size() && before[at].kind == Kind::Word)
            word_before_stays = fates[at].stays || is_replaced;
    }
    return text;
}

}
