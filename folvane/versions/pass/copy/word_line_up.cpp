/*
 * Finds for the words of a changed copy the author's words that they came from, and has the
 * paragraphs put together from these. Both sides are cut into words and laid out as rows of keys,
 * which are linked; links that look like chance are then taken back. Only after that are parted
 * paragraphs joined, their origins counted and their words written. Paragraphs that stand give no
 * words, but their ends hold the two rows together.
 */
#include "folvane/versions/pass/copy/word_line_up.hpp"

#include "base/hash.hpp"
#include "base/links.hpp"
#include "folvane/versions/pass/copy/words.hpp"

#include <algorithm>
#include <map>

namespace folvane::pass::copy {

namespace {

// One side as it is linked: its words, with an item for the end of each paragraph.
struct Row {
    // The two sides have different keys for their ends, so an end is not matched by its key.
    std::uint64_t key_of_ends;
    Keys keys = {};
    std::vector<std::optional<std::size_t>> words = {}; // the place of each item's word; none for an end
    std::vector<std::size_t> ends = {}; // by paragraph

    // Keys and words grow together, one item for each word and one for the end. Two words from
    // place 10 on give the places 10, 11 and none. A paragraph without words still gets its end,
    // so ends can be looked up by paragraph number.
    void add_paragraph(std::size_t first_word, std::vector<Word> const& added)
    {
        for (std::size_t at = 0; at < added.size(); ++at) {
            keys.push_back(fnv1a_64(added[at].seen));
            words.push_back(first_word + at);
        }
        ends.push_back(keys.size());
        keys.push_back(key_of_ends);
        words.push_back(std::nullopt);
    }
};

// Building it does the cutting and linking. reword_paragraphs then moves the copy's paragraphs
// out, so it is to be called once.
class WordLineUp {
public:
    explicit WordLineUp(LineUp& line_up)
        : line_up_(line_up)
    {
        cut_into_words();
        link_words();
    }

    void reword_paragraphs()
    {
        std::vector<CopyParagraph> whole;
        for (std::size_t at = 0; at < line_up_.copy.size(); ++at) {
            auto& paragraph = whole.emplace_back(std::move(line_up_.copy[at]));
            auto const first = at;
            // The words of joined paragraphs already lie side by side in copy_. Only a space has
            // to be set before the first word of the next, or it would run into the last one.
            for (; at + 1 < line_up_.copy.size() && goes_on(at); ++at)
                copy_[first_word_[at + 1]].is_spaced = true;
            if (paragraph.stands)
                continue;
            auto const words = std::span(copy_).subspan(first_word_[first], first_word_[at + 1] - first_word_[first]);
            // The origin must be known before the italics are judged, as they depend on whether
            // the words are the same.
            find_origin(paragraph, words);
            paragraph.words = reworded(words, sent_, whose_italics(paragraph, words));
        }
        line_up_.copy = std::move(whole);
    }

private:
    std::span<CopyWord> words_in(std::size_t paragraph)
    {
        return std::span(copy_).subspan(first_word_[paragraph], first_word_[paragraph + 1] - first_word_[paragraph]);
    }

    void cut_into_words()
    {
        std::vector<bool> stands(line_up_.sent.size());
        for (auto const& paragraph : line_up_.copy) {
            std::vector<Word> words;
            // A paragraph that stands must have an origin. Its words are left out on both sides,
            // so that no changed paragraph can claim them.
            if (paragraph.stands)
                stands[*paragraph.origin] = true;
            else
                words = words_of(paragraph.written.lead, paragraph.written.words, paragraph.written.words);
            // Taken before the words are added, so that it is the place of the first; the one
            // behind the loop lets the last paragraph find its end.
            first_word_.push_back(copy_.size());
            copy_row_.add_paragraph(copy_.size(), words);
            for (auto& word : words)
                copy_.push_back({ std::move(word) });
        }
        first_word_.push_back(copy_.size());
        for (std::size_t at = 0; at < stands.size(); ++at) {
            auto const& paragraph = line_up_.sent[at];
            std::vector<Word> words;
            // Words that cannot have gone into a changed paragraph are left out: those that stand,
            // those of chapters that the copy lacks, titles and scene breaks. The paragraph is
            // still added, empty, so that the numbers on both sides fit those in sent.
            if (!stands[at] && !line_up_.missing[paragraph.chapter] && !paragraph.is_title() && paragraph.written.role != Role::SceneBreak)
                words = words_of(paragraph.written.lead, paragraph.written.words, paragraph.printed, line_up_.references);
            sent_row_.add_paragraph(sent_.size(), words);
            sent_.add(at, std::move(words));
        }
    }

    // A paragraph that stands ties the words around it: only its end is in the rows.
    void link_words()
    {
        Links links(copy_row_.keys.size());
        for (std::size_t at = 0; at < line_up_.copy.size(); ++at) {
            // These links are set before the search, so that it can work around them.
            if (line_up_.copy[at].stands)
                links[copy_row_.ends[at]] = sent_row_.ends[*line_up_.copy[at].origin];
        }
        link_items(sent_row_.keys, copy_row_.keys, sure_run, links);
        for (std::size_t at = 0; at < links.size(); ++at) {
            if (copy_row_.words[at] && links[at])
                copy_[*copy_row_.words[at]].source = sent_row_.words[*links[at]];
        }
        // Chance links must go before words are marked as standing, or an author's word that was
        // cut would count as still there. Pictures are handed on last, when it is known which
        // words stand.
        for (std::size_t paragraph = 0; paragraph < line_up_.copy.size(); ++paragraph)
            unlink_chance(words_in(paragraph));
        for (auto const& word : copy_) {
            if (word.source)
                sent_.mark_standing(*word.source);
        }
        sent_.hand_pictures_on();
    }

    // A new paragraph shares a "the" or a comma with any that was cut near it.
    void unlink_chance(std::span<CopyWord> words) const
    {
        std::size_t letters = 0, known = 0;
        for (auto const& word : words) {
            letters += word.seen.size();
            known += word.source ? word.seen.size() : 0;
        }
        // Two fifths of the letters are enough to trust all links. Of 20 letters, 8 known ones
        // give 40 against 40 and everything stays; 7 give 35, and the short runs are looked at.
        if (known * 5 >= letters * 2)
            return;
        for (std::size_t first = 0, end = 0; first < words.size(); first = end) {
            for (end = first + 1; end < words.size() && sent_.is_next(words[end - 1].source, words[end].source);)
                ++end;
            // A run of three words that followed each other in the book is unlinked, one of four
            // stays. Words from notes keep their links in any case.
            for (auto at = first; at < end && end - first < sure_run; ++at) {
                if (words[at].source && !sent_[*words[at].source].note)
                    words[at].source.reset();
            }
        }
    }

    // The reader parts a paragraph at two line breaks, and an editor may part one within a note.
    bool goes_on(std::size_t paragraph)
    {
        // A paragraph that stands has no words here, so it is not joined to another.
        auto const words = words_in(paragraph), next = words_in(paragraph + 1);
        if (words.empty() || next.empty() || !words.back().source || !next.front().source)
            return false;
        auto const &last = sent_[*words.back().source], &first = sent_[*next.front().source];
        // A single break would not have parted the paragraph, so the author must have had two or
        // more before this word.
        auto const breaks = std::ranges::count(first.before, styled_text::Piece::Kind::Break, &styled_text::Piece::kind);
        return (last.note && last.note == first.note) || (sent_.is_next(words.back().source, next.front().source) && breaks > 1);
    }

    void find_origin(CopyParagraph& paragraph, std::span<CopyWord const> words) const
    {
        std::map<std::size_t, std::size_t> letters; // by the paragraph that they come from
        for (auto const& word : words) {
            if (!word.source)
                continue;
            auto const& source = sent_[*word.source];
            // Words from a note add no letters, but their paragraph is still listed as a source
            // and can be the origin if there is no better one.
            letters[source.paragraph] += source.note ? 0 : word.seen.size();
        }
        for (auto const& [source, count] : letters) {
            paragraph.sources.push_back(source);
            // The map goes by paragraph number and only a greater count wins, so with 12 letters
            // each from 3 and 5 the origin is 3. With no known words there is none.
            if (!paragraph.origin || count > letters[*paragraph.origin])
                paragraph.origin = source;
        }
    }

    // Words that were typed or pasted without any look have lost it, and nobody corrected them one by one. Where the words are the
    // same, the look is all that was changed.
    Italics whose_italics(CopyParagraph const& paragraph, std::span<CopyWord const> words) const
    {
        auto const is_in_note = [&](CopyWord const& word) { return word.source && sent_[*word.source].kind != Word::Kind::Text; };
        auto const was_italic = [&](CopyWord const& word) { return word.source && !is_in_note(word) && sent_[*word.source].is_italic(); };
        auto const is_italic = [&](CopyWord const& word) { return !is_in_note(word) && word.is_italic(); };
        auto const has_same_words = paragraph.origin && line_up_.sent[*paragraph.origin].seen == paragraph.seen;
        // If “She *never* came” comes back as “She never came today” without any italics, the
        // author's are kept. A single italic word outside the notes is enough to make the editor's
        // choice count.
        auto const has_lost_all = std::ranges::any_of(words, was_italic) && std::ranges::none_of(words, is_italic);
        return has_lost_all && !has_same_words ? Italics::Authors : Italics::Editors;
    }

    // Used both for linking the rows and for telling a real run from chance.
    static constexpr std::size_t sure_run = 4;

    LineUp& line_up_;
    SentWords sent_;
    std::vector<CopyWord> copy_;
    std::vector<std::size_t> first_word_; // of each paragraph of the copy, and the end
    Row sent_row_ { .key_of_ends = 0 }, copy_row_ { .key_of_ends = 1 }; // only ends of paragraphs that stand are linked
};

}

// Joining can make the copy shorter, so places in it that were taken before no longer hold.
void reword_paragraphs(LineUp& line_up) { WordLineUp(line_up).reword_paragraphs(); }

}
