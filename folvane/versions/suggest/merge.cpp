/*
 * Carries the change between two texts of a paragraph over into a third, word by word. Each text
 * is flattened into styled pieces and cut into words; those of the first text are then looked up
 * in the other two. Words that all three share divide the texts into gaps, and each gap is taken
 * from the side that changed it. If both sides changed one gap differently, there is no result at
 * all, rather than a partial one.
 */
#include "folvane/versions/suggest/merge.hpp"

#include "base/common_run.hpp"
#include "base/hash.hpp"
#include "base/text.hpp"
#include "folvane/styled_text.hpp"

#include <algorithm>
#include <span>

namespace folvane::suggest {

namespace {

using styled_text::Piece;
using styled_text::Pieces;
using Word = Pieces; // with the white space before it: two words with nothing but a space between them touch
using Words = std::vector<Word>;

// A line end of the author's is a space.
bool have_same_text(std::string_view one, std::string_view other) { return one.size() == other.size() && trim(one) == trim(other); }
bool is_same(Piece const& one, Piece const& other)
{
    if (!have_same_text(one.text, other.text))
        return false;
    // Notes are compared by what they say, not by address; a piece with a note never equals one
    // without.
    auto const has_same_note = one.note && other.note ? *one.note == *other.note : one.note == other.note;
    return has_same_note && one.kind == other.kind && one.src == other.src && one.marks == other.marks;
}

bool are_same(std::span<Word const> words, std::span<Word const> others)
{
    return std::ranges::equal(words, others, [](Word const& one, Word const& other) { return std::ranges::equal(one, other, is_same); });
}

// White space opens a new word and stays at its front: "a b" gives "a" and " b". A change of style
// doesn't, so a word that is half bold is one word of two pieces. Pieces that aren't text join the
// word at hand. White space at the end makes a last word of its own, and an empty text gives one
// empty word.
Words words_of(ir::Inlines const& text)
{
    Words words(1);
    auto is_in_word = false;
    for (auto const& piece : styled_text::flatten(text)) {
        if (piece.kind != Piece::Kind::Text) {
            words.back().push_back(piece);
            is_in_word = true;
            continue;
        }
        for (std::string_view rest = piece.text; !rest.empty();) {
            auto const blank = rest.size() - trim_start(rest).size();
            if (blank > 0 && std::exchange(is_in_word, false))
                words.emplace_back();
            auto const end = std::min(rest.find_first_of(" \t\n", blank), rest.size());
            words.back().push_back(piece);
            words.back().back().text = rest.substr(0, end);
            is_in_word = is_in_word || end > blank;
            rest.remove_prefix(end);
        }
    }
    return words;
}

using Places = std::vector<std::optional<std::size_t>>; // for each word of the first text, the same one in another

std::vector<std::uint64_t> keys_of(Words const& words) // other keys tell that two words are not the same
{
    std::vector<std::uint64_t> keys;
    for (auto const& word : words) {
        std::string text;
        // The zero byte marks where a piece ends: "ab" and "c" must not read like "a" and "bc".
        // Styles are left out, so equal keys still need the full comparison in places_in().
        for (auto const& piece : word)
            text.append(trim(piece.text)).append(1, '\0');
        keys.push_back(fnv1a_64(text));
    }
    return keys;
}

std::optional<Places> places_in(Words const& words, Words const& from)
{
    auto const keys = keys_of(words), keys_from = keys_of(from);
    auto const weight = [&](std::size_t one, std::size_t other) {
        return keys_from[one] == keys[other] && std::ranges::equal(from[one], words[other], is_same) ? 1U : 0U;
    };
    auto const common = common_run(from.size(), words.size(), weight, 1, 25'000'000);
    if (!common)
        return std::nullopt;
    Places places(from.size());
    for (auto const& [before, now] : *common)
        places[before] = now;
    return places;
}

// Between the words that all three have, one of the two must have left the text alone.
std::optional<Words> merged(Words const& from, Words const& mine, Words const& to)
{
    auto in_mine = places_in(mine, from), in_to = places_in(to, from);
    if (!in_mine || !in_to)
        return std::nullopt;
    // The ends of the texts count as one more shared word. Without it, whatever follows the last
    // real one would be dropped.
    in_mine->push_back(mine.size());
    in_to->push_back(to.size());
    Words merged;
    std::size_t next = 0, next_mine = 0, next_to = 0;
    for (std::size_t at = 0; at <= from.size(); ++at) {
        auto const own = (*in_mine)[at], theirs = (*in_to)[at];
        if (!own || !theirs)
            continue;
        auto const before = std::span(from).subspan(next, at - next);
        auto const my_words = std::span(mine).subspan(next_mine, *own - next_mine), their_words = std::span(to).subspan(next_to, *theirs - next_to);
        // Mine is taken where the other side left the gap alone or both wrote the same; theirs
        // only where mine is unchanged. From "a b c", with mine "a x c" and theirs "a b d", only
        // "a" is shared by all three. The gap is then "b c" against "x c" and "b d", and there is
        // no result, though different words were changed.
        auto const is_mine = are_same(before, their_words) || are_same(my_words, their_words);
        if (!is_mine && !are_same(before, my_words))
            return std::nullopt;
        std::ranges::copy(is_mine ? my_words : their_words, std::back_inserter(merged));
        // The shared word is copied from mine, so that a line end in its white space stays. The
        // end of the text has no word to copy.
        if (at < from.size())
            merged.push_back(mine[*own]);
        next = at + 1;
        next_mine = *own + 1;
        next_to = *theirs + 1;
    }
    return merged;
}

}

std::optional<ir::Block> with_change(ir::Block const& mine, ir::Block const& from, ir::Block const& to)
{
    if (from == to || mine == to)
        return mine;
    // Here the new block is taken whole, whatever its kind; only paragraphs can be merged by
    // words.
    if (mine == from)
        return to;
    auto const *own = std::get_if<ir::Para>(&mine.kind), *before = std::get_if<ir::Para>(&from.kind), *after = std::get_if<ir::Para>(&to.kind);
    if (!own || !before || !after)
        return std::nullopt;
    auto const words = merged(words_of(before->c), words_of(own->c), words_of(after->c));
    if (!words)
        return std::nullopt;
    Pieces pieces;
    for (auto const& word : *words)
        pieces.insert(pieces.end(), word.begin(), word.end());
    // Words bring their white space along from different texts. If the first word was cut, the
    // next one would start the paragraph with the space that stood between them.
    styled_text::settle_white_space(pieces);
    styled_text::trim(pieces, styled_text::Indent::Keep);
    styled_text::join_neighbours(pieces);
    // Starts from the author's paragraph, so that all but its text stays his.
    auto para = *own;
    para.c = styled_text::inlines_of(pieces);
    // If no text is left after the merge, there is no block to give, so the caller gets none
    // instead of an empty paragraph.
    return para.c.empty() ? std::nullopt : std::optional(ir::Block { std::move(para) });
}

}
