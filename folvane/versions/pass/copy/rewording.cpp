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
using Run = std::span<Word const>;

bool is_picture(Piece const& piece) { return piece.kind == Piece::Kind::Picture; }
bool holds(Marks const& marks, Mark const& mark) { return std::ranges::find(marks, mark) != marks.end(); }
Marks const& marks_of(Word const& word) { return word.pieces.front().marks; }

// ---- Notes ----

struct NoteAt {
    Word const* opening; // the author's; or the copy's, for a note that the editor made with the word processor
    std::size_t end; // behind its last word
};

// The words between the brackets, which follow the opening one in its paragraph.
Run inside_of(Word const* opening)
{
    auto const* closing = opening + 1;
    while (closing->kind != Word::Kind::NoteCloses)
        ++closing;
    return { opening + 1, closing };
}

std::string letters_of(Run words)
{
    std::string letters;
    for (auto const& word : words)
        letters += word.seen;
    return letters;
}

std::optional<std::size_t> closing_bracket(Run words, std::size_t opening)
{
    for (std::size_t at = opening, depth = 0; at < words.size(); ++at) {
        depth += words[at].seen == "[";
        if (words[at].seen == "]" && --depth == 0)
            return at;
    }
    return std::nullopt;
}

// A note is known by either of its brackets, or else by its words.
std::optional<NoteAt> note_at(Run words, std::size_t at, std::vector<Word const*> const& notes)
{
    auto const* source = words[at].source;
    if (words[at].kind == Word::Kind::NoteOpens)
        return NoteAt { &words[at], at + inside_of(&words[at]).size() + 2 };
    if (words[at].seen != "[" || (source && source->kind != Word::Kind::NoteOpens))
        return std::nullopt;

    auto const closing = closing_bracket(words, at);
    auto const inside = closing ? letters_of(words.subspan(at + 1, *closing - at - 1)) : "";
    auto const has_same_words = [&](Word const* opening) { return closing && letters_of(inside_of(opening)) == inside; };
    if (source && has_same_words(source))
        return NoteAt { source, *closing + 1 };
    if (auto const same = std::ranges::find_if(notes, has_same_words); same != notes.end() && words[at].is_spaced)
        return NoteAt { *same, *closing + 1 };
    if (!source) {
        auto const* last = closing ? words[*closing].source : nullptr;
        auto const known = std::ranges::find(notes, last ? last->note : nullptr, &Word::note);
        return known == notes.end() ? std::nullopt : std::optional(NoteAt { *known, *closing + 1 });
    }
    auto end = closing.value_or(at) + 1;
    for (auto next = end; next < words.size(); ++next) { // brackets within it need not pair
        if (words[next].source && words[next].source->note == source->note && (!closing || words[next].source->kind == Word::Kind::NoteCloses))
            end = next + 1;
    }
    return NoteAt { source, end };
}

// ---- Pieces ----

class Rewording {
public:
    explicit Rewording(std::vector<Word const*> const& notes)
        : notes_(notes)
    {
    }

    enum class Where {
        InText,
        InNote
    };

    ir::Inlines inlines_of(Run words, Where where)
    {
        Pieces pieces;
        for (std::size_t at = 0; at < words.size();) {
            auto const note = where == Where::InText ? note_at(words, at, notes_) : std::nullopt;
            if (note)
                add_note(words.subspan(at, note->end - at), *note->opening, pieces);
            else
                add_word(words, at, where, pieces);
            at = note ? note->end : at + 1;
        }
        styled_text::settle_white_space(pieces);
        styled_text::trim(pieces, styled_text::Indent::Keep);
        styled_text::join_neighbours(pieces);
        return import::typography::tie_abbreviations(styled_text::inlines_of(pieces));
    }

private:
    static void add(Pieces const& more, Pieces& pieces) { pieces.insert(pieces.end(), more.begin(), more.end()); }

    void add_word(Run words, std::size_t at, Where where, Pieces& pieces)
    {
        auto const& word = words[at];
        auto const own_marks = word.source ? marks_of(*word.source) : marks_for_new(words, at, where);
        add_space_before(words, at, own_marks, pieces);
        if (word.source) {
            add(word.source->pieces, pieces);
            add_pictures(word.source->behind, pieces);
        } else {
            pieces.push_back({ .text = word.seen, .marks = own_marks });
        }
        if (is_new(words))
            add_pictures(word.behind, pieces);
    }

    // Pictures in a paragraph that has words of the author's are the author's own, and come with those words.
    static bool is_new(Run words) { return std::ranges::none_of(words, &Word::source); }

    static void add_space_before(Run words, std::size_t at, Marks const& marks, Pieces& pieces)
    {
        auto const& word = words[at];
        auto const* source = word.source;
        auto const follows_as_before = at == 0 || (words[at - 1].source && words[at - 1].source + 1 == source);
        auto const has_picture = source && std::ranges::any_of(source->before, is_picture);
        if (source && source->is_spaced == (at > 0 && word.is_spaced) && (follows_as_before || has_picture))
            return add(source->before, pieces);

        if (source || is_new(words))
            add_pictures(source ? source->before : word.before, pieces);
        if (at == 0 || !word.is_spaced)
            return;
        if (std::ranges::find(word.before, Piece::Kind::Break, &Piece::kind) != word.before.end())
            return pieces.push_back({ Piece::Kind::Break });
        auto const is_tied = std::ranges::any_of(word.before, [](Piece const& piece) { return piece.text == "\u00A0"; });
        pieces.push_back({ .text = is_tied ? "\u00A0" : " ", .marks = marks });
    }

    // A new word that looks like its neighbours is set as the author set those: the copy can't tell a link from an
    // underline, or code from text. Otherwise it has what the editor gave it, and Markdown holds.
    static Marks marks_for_new(Run words, std::size_t at, Where where)
    {
        auto const before = std::find_if(std::reverse_iterator(words.begin() + std::ptrdiff_t(at)), words.rend(), std::mem_fn(&Word::source));
        auto const behind = std::find_if(words.begin() + std::ptrdiff_t(at), words.end(), std::mem_fn(&Word::source));
        std::vector<Marks> alike;
        for (auto const* neighbour : { before == words.rend() ? nullptr : &*before, behind == words.end() ? nullptr : &*behind }) {
            if (neighbour && marks_of(*neighbour) == marks_of(words[at]))
                alike.push_back(marks_of(*neighbour->source));
        }
        auto marks = alike.empty() ? marks_of(words[at]) : alike.front();
        std::erase_if(marks, [&](Mark const& mark) {
            using enum Mark::Style;
            if (!alike.empty())
                return !holds(alike.back(), mark) || (mark.style == Mono && alike.size() == 1);
            auto const is_held = mark.style == Strong || mark.style == Strike || (mark.style == Link && !mark.href.empty());
            return !is_held && !(mark.style == Emph && where == Where::InText); // notes go out in italics
        });
        return marks;
    }

    void add_note(Run words, Word const& opening, Pieces& pieces)
    {
        auto const inside = words.subspan(1, words.size() - 1 - (words.size() > 1 && words.back().seen == "]"));
        auto const is_the_same = letters_of(inside) == letters_of(inside_of(&opening));
        add(opening.before, pieces);
        pieces.push_back({ .kind = Piece::Kind::Note,
            .note = is_the_same ? opening.note : &reworded_note(inside, *opening.note),
            .marks = marks_of(opening) });
        if (auto const* closing = words.back().source)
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
            auto const is_later
                = [&](Word const& word) { return word.source && word.source->note == &old && word.source->note_paragraph > paragraph; };
            auto const count = static_cast<std::size_t>(std::ranges::find_if(words, is_later) - words.begin());
            if (count > 0)
                note.blocks.push_back({ ir::Para { .c = inlines_of(words.first(count), Where::InNote) } });
            words = words.subspan(count);
            ++paragraph;
        }
        if (!words.empty())
            note.blocks.push_back({ ir::Para { .c = inlines_of(words, Where::InNote) } });
        return note;
    }

    std::vector<Word const*> const& notes_;
    std::deque<ir::Note> new_notes_; // pieces point to them
};

}

ir::Inlines reworded(Words const& words, std::vector<Word const*> const& notes)
{
    return Rewording(notes).inlines_of(words, Rewording::Where::InText);
}
}
