// A changed paragraph, put together from the author's pieces and the editor's new words.
#include "folvane/import/typography.hpp"
#include "folvane/versions/pass/copy/words.hpp"

#include <algorithm>
#include <deque>
#include <span>

namespace folvane::pass::copy {

namespace {

using styled_text::Mark;
using styled_text::Piece;
using styled_text::Pieces;
using Marks = std::vector<Mark>;
using Run = std::span<CopyWord const>;

bool is_picture(Piece const& piece) { return piece.kind == Piece::Kind::Picture; }
bool holds(Marks const& marks, Mark const& mark) { return std::ranges::find(marks, mark) != marks.end(); }
// A known word has a source, the place of the author's word in SentWords; a word without one is
// new.
bool is_known(CopyWord const& word) { return word.source.has_value(); }

// ---- Notes ----

struct NoteAt {
    std::optional<std::size_t> sent; // the word that opens the author's note; none for one that the editor made with the word processor
    std::size_t end; // behind its last word in the copy
};

// Spaces are left out, so two notes that differ only in their spacing count as the same.
std::string letters_of(auto const& words)
{
    std::string letters;
    for (Word const& word : words)
        letters += word.seen;
    return letters;
}

// The word at the opening must be “[”, as it brings the depth to one. In “[ a [ b ] c ]” the depth
// goes 1, 2, 1, 0, so the bracket at 6 is found and not the one at 4. Brackets that do not pair
// give none.
std::optional<std::size_t> closing_bracket(Run words, std::size_t opening)
{
    std::size_t depth = 0;
    for (auto at = opening; at < words.size(); ++at) {
        if (words[at].seen == "[")
            ++depth;
        if (words[at].seen == "]" && --depth == 0)
            return at;
    }
    return std::nullopt;
}

// A note is known by either of its brackets, or else by its words.
std::optional<NoteAt> note_at(Run words, std::size_t at, SentWords const& sent)
{
    // The tests go from the surest sign to the weakest: a real note of the word processor, the
    // linked opening bracket with the same words, any note with the same words, the closing
    // bracket alone, and at last the opening bracket alone with other words.
    auto const source = words[at].source;
    if (words[at].kind == Word::Kind::NoteOpens) {
        auto const closing = std::ranges::find(words.subspan(at), Word::Kind::NoteCloses, &Word::kind);
        // The search starts at the opening, so its place is added back, and one more to get behind
        // the closing: opening at 3 and closing at 7 give 4 + 3 + 1 = 8.
        return NoteAt { std::nullopt, static_cast<std::size_t>(closing - words.subspan(at).begin()) + at + 1 };
    }
    // A bracket that was linked to plain text of the author's opens no note.
    if (words[at].seen != "[" || (source && sent[*source].kind != Word::Kind::NoteOpens))
        return std::nullopt;

    auto const closing = closing_bracket(words, at);
    auto const inside = closing ? letters_of(words.subspan(at + 1, *closing - at - 1)) : "";
    auto const has_same_words = [&](std::size_t opening) { return closing && letters_of(sent.inside_note(opening)) == inside; };
    if (source && has_same_words(*source))
        return NoteAt { source, *closing + 1 };
    // The bracket may be new or linked to another note, so all notes are compared. It must have a
    // space before it to be taken for one of them this way.
    auto const& notes = sent.notes();
    if (auto const same = std::ranges::find_if(notes, has_same_words); same != notes.end() && words[at].is_spaced)
        return NoteAt { *same, *closing + 1 };
    if (!source) {
        // The opening bracket is new, but the closing one may still be linked to a word of a note,
        // and that tells which note it is.
        auto const* const last = closing && words[*closing].source ? sent[*words[*closing].source].note : nullptr;
        auto const is_closed = [&](std::size_t opening) { return last && last == sent[opening].note; };
        auto const known = std::ranges::find_if(notes, is_closed);
        return known == notes.end() ? std::nullopt : std::optional(NoteAt { *known, *closing + 1 });
    }
    // The first pair of brackets may end too early. In “[ see a ] b ]” it closes at 3, but if the
    // author's closing bracket is the one at 5, the end moves to 6. Without any pair the note
    // reaches to the last word that is known to be from it, or is the bracket alone.
    auto end = closing.value_or(at) + 1;
    for (auto next = end; next < words.size(); ++next) { // brackets within it need not pair
        auto const* const word = words[next].source ? &sent[*words[next].source] : nullptr;
        if (word && word->note == sent[*source].note && (!closing || word->kind == Word::Kind::NoteCloses))
            end = next + 1;
    }
    return NoteAt { source, end };
}

// ---- Pieces ----

class Rewording {
public:
    Rewording(SentWords const& sent, Italics italics)
        : sent_(sent)
        , italics_(italics)
    {
    }

    // Within a note no further notes are looked for, and italics that only the copy shows are not
    // kept for new words.
    enum class Where {
        InText,
        InNote,
    };

    ir::Inlines inlines_of(Run words, Where where)
    {
        Pieces pieces;
        for (std::size_t at = 0; at < words.size();) {
            // A bracket within a note stays a word like others.
            auto const note = where == Where::InText ? note_at(words, at, sent_) : std::nullopt;
            if (note)
                add_note(words.subspan(at, note->end - at), note->sent, pieces);
            else
                add_word(words, at, where, pieces);
            at = note ? note->end : at + 1;
        }
        // These steps work on pieces, so they come before the pieces are turned into inlines; the
        // ties between words are set last, on the finished text.
        styled_text::settle_white_space(pieces);
        styled_text::trim(pieces, styled_text::Indent::Keep);
        styled_text::join_neighbours(pieces);
        gather_references(pieces);
        return import::typography::tie_abbreviations(styled_text::inlines_of(pieces));
    }

private:
    static void add(Pieces const& more, Pieces& pieces) { pieces.insert(pieces.end(), more.begin(), more.end()); }

    SentWord const* source_of(CopyWord const& word) const { return word.source ? &sent_[*word.source] : nullptr; }

    static Pieces with_other_italics(Pieces pieces)
    {
        Mark const italics { Mark::Style::Emph };
        // The first piece decides for the whole word: if it is italic, all pieces lose italics,
        // otherwise all get them. Erasing first keeps a piece from having the mark twice. The word
        // must have at least one piece.
        auto const is_italic = holds(pieces.front().marks, italics);
        for (auto& piece : pieces) {
            std::erase(piece.marks, italics);
            if (!is_italic)
                piece.marks.push_back(italics);
        }
        return pieces;
    }

    void add_word(Run words, std::size_t at, Where where, Pieces& pieces) const
    {
        auto const& word = words[at];
        auto const* source = source_of(word);
        auto const own_marks = source ? source->marks() : marks_for_new(words, at, where);
        add_space_before(words, at, own_marks, pieces);
        if (source) {
            // The author's pieces are used even where the look was changed; only their italics can
            // be turned over, and only when the editor's count.
            add(italics_ == Italics::Authors || word.is_set_like(*source) ? source->pieces : with_other_italics(source->pieces), pieces);
            add_pictures(source->behind, pieces);
        } else {
            pieces.push_back({ .text = word.seen, .marks = own_marks });
        }
        if (is_new(words))
            add_pictures(word.behind, pieces);
    }

    // Pictures in a paragraph that has words of the author's are the author's own, and come with those words.
    static bool is_new(Run words) { return std::ranges::none_of(words, is_known); }

    void add_space_before(Run words, std::size_t at, Marks const& marks, Pieces& pieces) const
    {
        auto const& word = words[at];
        auto const* source = source_of(word);
        // If “She” is cut from “She said yes”, “said” had a space before it but is now first. The
        // two do not agree, so the author's space is left out. Where they agree and the words
        // still follow each other, all that stood between them is taken as it was.
        auto const follows_as_before = at == 0 || sent_.is_next(words[at - 1].source, word.source);
        auto const has_picture = source && std::ranges::any_of(source->before, is_picture);
        if (source && source->is_spaced == (at > 0 && word.is_spaced) && (follows_as_before || has_picture))
            return add(source->before, pieces);

        // The space cannot be taken over, but pictures in it must not get lost with it.
        if (source || is_new(words))
            add_pictures(source ? source->before : word.before, pieces);
        if (at == 0 || !word.is_spaced)
            return;
        // From here on the copy decides what parts the two words: a line break, a space that does
        // not break, or a plain one.
        if (std::ranges::find(word.before, Piece::Kind::Break, &Piece::kind) != word.before.end())
            return pieces.push_back({ Piece::Kind::Break });
        auto const is_tied = std::ranges::any_of(word.before, [](Piece const& piece) { return piece.text == "\u00A0"; });
        pieces.push_back({ .text = is_tied ? "\u00A0" : " ", .marks = marks });
    }

    // A new word that looks like its neighbours is set as the author set those: the copy can't tell a link from an
    // underline, or code from text. Otherwise it has what the editor gave it, and Markdown holds.
    Marks marks_for_new(Run words, std::size_t at, Where where) const
    {
        // The neighbours are the nearest known words on either side, even if other new words lie
        // between. The word itself is in the second part, which does no harm, as it is not known.
        auto const before = words.first(at), behind = words.subspan(at);
        auto const last = std::ranges::find_if(before.rbegin(), before.rend(), is_known);
        auto const next = std::ranges::find_if(behind, is_known);
        std::vector<Marks> alike;
        auto const add_if_alike = [&](CopyWord const& neighbour) {
            // Looks are compared as the copy shows them, but the marks that are taken are the
            // author's.
            if (neighbour.marks() == words[at].marks())
                alike.push_back(source_of(neighbour)->marks());
        };
        if (last != before.rend())
            add_if_alike(*last);
        if (next != behind.end())
            add_if_alike(*next);
        auto marks = alike.empty() ? words[at].marks() : alike.front();
        std::erase_if(marks, [&](Mark const& mark) {
            using enum Mark::Style;
            // Between two words of one link a new word joins the link; between a link and plain
            // text that look the same it does not, as both must hold the mark. One neighbour alone
            // is not enough for code.
            if (!alike.empty())
                return !holds(alike.back(), mark) || (mark.style == Mono && alike.size() == 1);
            auto const is_held = mark.style == Strong || mark.style == Strike || (mark.style == Link && !mark.href.empty());
            return !is_held && !(mark.style == Emph && where == Where::InText); // notes go out in italics
        });
        return marks;
    }

    void add_note(Run words, std::optional<std::size_t> sent, Pieces& pieces)
    {
        auto inside = words.subspan(1); // without the brackets
        // A note whose closing bracket was lost ends with a word, and that has to stay.
        if (!inside.empty() && inside.back().seen == "]")
            inside = inside.first(inside.size() - 1);
        Word const& opening = sent ? static_cast<Word const&>(sent_[*sent]) : words.front();
        // With the same words the note is kept as it is, so a change of look alone within it is
        // not taken over.
        auto const is_the_same = !sent || letters_of(inside) == letters_of(sent_.inside_note(*sent));
        add(opening.before, pieces);
        pieces.push_back({ .kind = Piece::Kind::Note,
            .note = is_the_same ? opening.note : &reworded_note(inside, *opening.note),
            .marks = opening.marks() });
        if (auto const* closing = source_of(words.back()))
            add_pictures(closing->behind, pieces);
    }

    // Each of its paragraphs gets the words that came from it. Its other blocks never went out, and stay.
    ir::Note const& reworded_note(Run words, ir::Note const& old)
    {
        auto& note = new_notes_.emplace_back();
        std::size_t paragraph = 0;
        for (auto const& block : old.blocks) {
            if (!std::holds_alternative<ir::Para>(block.kind)) {
                note.blocks.push_back(block);
                continue;
            }
            // A new word goes with the paragraph before it: of “a”, “new” and “b”, where “b” is
            // from the second paragraph, the first gets “a” and “new”. Other blocks are not
            // counted.
            auto const is_later = [&](CopyWord const& word) {
                auto const* source = source_of(word);
                return source && source->note == &old && source->note_paragraph > paragraph;
            };
            auto const count = static_cast<std::size_t>(std::ranges::find_if(words, is_later) - words.begin());
            // A paragraph with no words left is dropped.
            if (count > 0)
                note.blocks.push_back({ ir::Para { .c = inlines_of(words.first(count), Where::InNote) } });
            words = words.subspan(count);
            ++paragraph;
        }
        // Words are left over if the note had no paragraph to take them.
        if (!words.empty())
            note.blocks.push_back({ ir::Para { .c = inlines_of(words, Where::InNote) } });
        return note;
    }

    SentWords const& sent_;
    Italics italics_;
    // A deque keeps its elements in place when more are added, so the addresses in the pieces stay
    // good.
    std::deque<ir::Note> new_notes_; // pieces point to them
};

}

// Italics says whose choice holds where the copy and the author differ in it.
ir::Inlines reworded(std::span<CopyWord const> words, SentWords const& sent, Italics italics)
{
    return Rewording(sent, italics).inlines_of(words, Rewording::Where::InText);
}

}
