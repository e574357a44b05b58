/*
 * Carries what is unseen in an author's old lines over into the lines that replace them. A Keeper
 * first merges each edit's old wording with its new one, then looks for pieces that are still
 * missing and tries a list of spots for each. Both steps go through try_texts, which writes into
 * the edits, asks read_right and puts the earlier lines back on a no. read_right takes no
 * argument, so a trial has to stand in the edits themselves when it is called.
 */
#include "folvane/chapter/unseen_text.hpp"

#include "base/text.hpp"
#include "folvane/chapter/alignment.hpp"
#include "folvane/chapter/marked_text.hpp"

#include <algorithm>
#include <array>
#include <set>
#include <span>

namespace folvane::chapter {

namespace {

using Kind = Piece::Kind;

struct Spot { // in the new lines of an edit, joined
    std::size_t edit, at;
};

// What stands between spaces, without what is unseen in it.
struct Word {
    // Byte offsets into the joined text of the edit, with end just behind the last piece.
    std::size_t edit, start, end;
    std::string letters;
};

// An unseen piece is skipped without closing the word, so "Har<!-- x -->bour" is one word that
// reaches from the H to the last r.
void add_words(std::vector<Word>& words, std::size_t edit, std::string_view text)
{
    auto is_open = false;
    for (auto const& piece : pieces_of(text)) {
        // Needs pieces that are views into text itself, as the offset is the distance between two
        // pointers.
        auto const start = static_cast<std::size_t>(piece.text.data() - text.data());
        if (piece.kind == Kind::Space)
            is_open = false;
        if (piece.kind == Kind::Space || piece.is_unseen())
            continue;
        if (!std::exchange(is_open, true))
            words.push_back({ edit, start, start, {} });
        words.back().end = start + piece.text.size();
        words.back().letters += letters_and_digits(piece.seen());
    }
}

struct NewText {
    std::size_t edit;
    std::string text;
};

// A title of one word has none left when that is another.
bool share_a_word(std::string_view left, std::string_view right)
{
    std::set<std::string_view> words;
    for (auto const& piece : pieces_of(left))
        if (piece.kind == Kind::Word)
            words.insert(piece.text);
    // With "Harbour" on the left, any word on the right will do; "Old Harbour" needs one of its
    // own two. A side without words shares nothing.
    return std::ranges::any_of(pieces_of(right), [&](Piece const& piece) { return piece.kind == Kind::Word && (words.size() == 1 || words.contains(piece.text)); });
}

// Holds the caller's edits and function by reference, so it must not outlive the call. old_texts_
// has one entry for each edit, at the same index.
class Keeper {
public:
    Keeper(std::vector<Edit>& edits, std::vector<std::string> const& old_lines, std::function<bool()> const& read_right)
        : edits_(edits)
        , read_right_(read_right)
    {
        // An edit that replaces nothing gets an empty old text, a remembered text goes before the
        // lines, and otherwise the lines from place.first up to, but without, place.end are
        // joined.
        auto const line = [&](std::size_t number) { return old_lines.begin() + static_cast<std::ptrdiff_t>(number); };
        for (auto const& edit : edits)
            old_texts_.push_back(edit.written_before.empty() ? ""
                    : edit.remembered.empty()                ? join({ line(edit.place.first), line(edit.place.end) }, "\n")
                                                             : edit.remembered);
    }

    void keep()
    {
        std::vector<NewText> authors_forms;
        for (std::size_t edit = 0; edit < edits_.size(); ++edit) {
            auto const before = join(edits_[edit].written_before, "\n");
            // Where the old text equals written_before, the author's form holds nothing more, and
            // there is nothing to merge.
            if (!edits_[edit].lines.empty() && !before.empty() && old_texts_[edit] != before && share_a_word(before, new_text(edit)))
                authors_forms.push_back({ edit, with_changes(old_texts_[edit], before, new_text(edit)) });
        }
        // Has to come before lost_pieces, so that what a merge has brought back isn't put in
        // twice.
        take_those_that_read_right(authors_forms);

        // From the back, so that several behind one word keep their order.
        auto lost = lost_pieces();
        if (!lost.empty() && !read_right_())
            return; // whatever they are put beside
        for (auto piece = lost.rbegin(); piece != lost.rend(); ++piece)
            put_back(piece->first, piece->second);
    }

private:
    std::string new_text(std::size_t edit) const { return join(edits_[edit].lines, "\n"); }

    bool try_texts(std::span<NewText const> texts)
    {
        std::vector<std::vector<std::string>> earlier;
        for (auto const& [edit, text] : texts) {
            auto const lines = lines_of(text);
            earlier.push_back(std::exchange(edits_[edit].lines, { lines.begin(), lines.end() }));
        }
        // An empty text is refused before read_right is asked, and the earlier lines still come
        // back below.
        if (std::ranges::none_of(texts, &std::string::empty, &NewText::text) && read_right_())
            return true;
        // Going from front to back is right only while no edit stands twice in texts; keep adds at
        // most one for each.
        for (std::size_t at = 0; at < texts.size(); ++at)
            edits_[texts[at].edit].lines = std::move(earlier[at]);
        return false;
    }

    bool try_text(std::size_t edit, std::string text) { return try_texts(std::array { NewText { edit, std::move(text) } }); }

    // Each trial reads the whole chapter, and nearly always all are right.
    void take_those_that_read_right(std::span<NewText const> texts)
    {
        if (texts.empty() || try_texts(texts) || texts.size() == 1)
            return;
        // The second half is tried with whatever the first half had accepted in place. If one of
        // eight texts is wrong by itself, this takes seven trials and drops only that one.
        take_those_that_read_right(texts.first(texts.size() / 2));
        take_those_that_read_right(texts.subspan(texts.size() / 2));
    }

    bool try_at(Spot spot, std::string_view unseen) { return try_text(spot.edit, new_text(spot.edit).insert(spot.at, unseen)); }

    std::vector<std::pair<std::size_t, Piece>> lost_pieces() const
    {
        std::vector<std::pair<std::size_t, Piece>> lost;
        for (std::size_t edit = 0; edit < edits_.size(); ++edit) {
            auto const now = new_text(edit);
            // Counts equal pieces: of two like comments in the old text, one in the new text
            // accounts for only one, and the other is lost.
            std::multiset<std::string_view> there;
            for (auto const& piece : pieces_of(now)) {
                if (piece.is_unseen())
                    there.insert(piece.text);
            }
            for (auto const& piece : pieces_of(old_texts_[edit])) {
                if (piece.is_unseen() && !there.extract(piece.text))
                    lost.emplace_back(edit, piece);
            }
        }
        return lost;
    }

    void put_back(std::size_t edit, Piece const& piece)
    {
        auto const at = static_cast<std::size_t>(piece.text.data() - old_texts_[edit].data());
        auto const spots = piece.kind == Kind::Title ? ends_of_same_address(edit, at) : spots_for_html(edit, at, piece.text.size());
        // Stops at the first spot that reads right, since try_at leaves the piece there; after a
        // failed trial the lines are as before, so the next offsets still fit.
        if (std::ranges::any_of(spots, [&](Spot spot) { return try_at(spot, piece.text); }))
            return;
        // Code has no place for it.
        if (piece.kind == Kind::Html && !edits_[edit].lines.empty())
            try_text(edit, new_text(edit) + "\n" + edits_[edit].blank + "\n" + std::string(piece.text));
    }

    // A title goes with its link.
    std::vector<Spot> ends_of_same_address(std::size_t old_edit, std::size_t title) const
    {
        // For [map](coast.png "Coast"), with the title piece starting behind "png", target is
        // "](coast.png".
        auto const start = old_texts_[old_edit].rfind("](", title);
        auto const target = old_texts_[old_edit].substr(start, title - start);
        std::vector<Spot> spots;
        for (std::size_t edit = 0; edit < edits_.size(); ++edit) {
            // The bracket right behind the address rules out longer addresses and links that
            // already have a title. The piece goes in just before it.
            if (auto const found = new_text(edit).rfind(target + ")"); found != std::string::npos)
                spots.insert(edit == old_edit ? spots.begin() : spots.end(), { edit, found + target.size() });
        }
        return spots;
    }

    // The best first.
    std::vector<Spot> spots_for_html(std::size_t edit, std::size_t at, std::size_t length) const
    {
        // The words of all edits form one sequence, so that a word can be found again in another
        // paragraph.
        std::vector<Word> before, now;
        for (std::size_t each = 0; each < edits_.size(); ++each) {
            add_words(before, each, old_texts_[each]);
            add_words(now, each, new_text(each));
        }
        // Null for a word that is gone. The others point into now, which must not grow from here
        // on.
        std::vector<Word const*> heirs(before.size());
        for (auto const &match : align(before.size(), now.size(), [&](std::size_t i, std::size_t k) { return before[i].letters == now[k].letters; })) {
            if (match.is_same)
                heirs[*match.before] = &now[*match.now];
        }

        Word const *beside = nullptr, *last_heir = nullptr;
        auto leads_its_word = false;
        std::size_t words = 0, staying = 0, run = 0, longest_run = 0; // a run of words that still follow one another
        for (std::size_t i = 0; i < before.size(); ++i) {
            if (before[i].edit != edit)
                continue;
            // The last word that starts before the piece wins, unless one starts right behind it:
            // in "a <!-- x -->word" that is "word", in "a <!-- x --> word" it is "a". If none
            // comes before, the first word is taken.
            if (before[i].start < at || before[i].start == at + length || words == 0)
                beside = heirs[i], leads_its_word = before[i].start > at;
            ++words;
            if (!heirs[i]) {
                run = 0;
                continue;
            }
            ++staying;
            auto const follows = run > 0 && heirs[i] == std::next(last_heir);
            run = follows ? run + 1 : 1;
            longest_run = std::max(longest_run, run);
            last_heir = heirs[i];
        }
        // A paragraph that was moved, or joined to another, has not gone.
        auto const has_own_lines = !edits_[edit].lines.empty();
        constexpr std::size_t no_accident = 3;
        // Of ten words, five that stay with no three in a row count as a paragraph that is gone;
        // six, or three in a row, count as moved.
        if (!has_own_lines && staying * 2 <= words && longest_run < no_accident)
            return {};

        std::vector<Spot> spots;
        if (beside && leads_its_word)
            spots.push_back({ beside->edit, beside->start });
        if (beside)
            spots.push_back({ beside->edit, beside->end });
        constexpr std::size_t most_spots = 8; // a heading ends in its attributes, a row in a bar
        // last_heir can't be null here: without lines of its own, the edit got past the return
        // above only because some word stayed.
        auto const paragraph = has_own_lines ? edit : last_heir->edit;
        // Goes back from the last word; the spots beside the word count towards the eight.
        for (auto word = now.rbegin(); word != now.rend() && spots.size() < most_spots; ++word) {
            if (word->edit == paragraph)
                spots.push_back({ paragraph, word->end });
        }
        spots.push_back({ paragraph, new_text(paragraph).size() }); // a title without words ends in a space
        return spots;
    }

    std::vector<Edit>& edits_;
    std::function<bool()> const& read_right_;
    // Must not change after the constructor, as the lost pieces are views into these strings.
    std::vector<std::string> old_texts_; // of each edit that replaces blocks
};

}

void keep_unseen_text(std::vector<Edit>& edits, std::vector<std::string> const& old_lines, std::function<bool()> const& read_right)
{
    Keeper(edits, old_lines, read_right).keep();
}

}
