#include "folvane/versions/pass/copy/words.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/import/scene_breaks.hpp"
#include "folvane/render/docx.hpp"

#include <algorithm>
#include <iterator>

namespace folvane::pass::copy {

namespace {

using styled_text::Piece;
using styled_text::Pieces;

// What does not reach the document, or need not come back from it.
bool is_unseen(char32_t character)
{
    auto const is_blank = character == U'\t' || character == U'\n' || character == U'\r';
    return (is_control(character) && !is_blank) || character == U'\u00AD' || character == U'\uFFFE' || character == U'\uFFFF';
}

constexpr char mark_of_made_words = '\x1F'; // behind the address of a link whose words the document made

bool has_made_words(styled_text::Mark const& mark) { return mark.style == styled_text::Mark::Style::Link && mark.href.ends_with(mark_of_made_words); }

// The words that the document made for references, in reading order.
void find_made_words(ir::Inlines const& printed, render::docx::ReferenceWords const& references, std::vector<std::string>& found)
{
    for (auto const& piece : styled_text::flatten(printed)) {
        if (piece.kind == Piece::Kind::Reference)
            found.push_back(render::docx::shown_words({ piece.src, {} }, references));
        for (auto const* paragraph : piece.note ? render::docx::paragraphs_of(*piece.note) : std::vector<ir::Inlines const*> {})
            find_made_words(*paragraph, references, found);
    }
}

std::string as_seen(std::string_view lead, ir::Inlines const* printed, render::docx::ReferenceWords const& references)
{
    auto const text = std::string(lead) + (printed ? render::docx::written_text(*printed, references) : "");
    std::string seen;
    for (std::size_t at = 0; at < text.size();) {
        auto const character = next_character(text, at);
        if (character == U' ' || (character > U' ' && character < 0x7F))
            seen += static_cast<char>(character);
        else if (!is_unseen(character))
            append_character(seen, character == U'\u2011' ? U'-' : character);
    }
    return collapse_whitespace(seen);
}

// Scripts that set no spaces between words go character by character.
bool joins_a_word(char32_t character) { return is_letter_or_digit(character) && character < 0x2E80; }

// Behind the first character of what typography made one of: "--" or ". . .".
std::size_t end_of_typed(std::string_view text, std::size_t at, char32_t typed, char32_t seen)
{
    if (typed == U'-' && seen == U'—')
        return std::min(text.find_first_not_of('-', at), text.size());
    for (auto dots = typed == U'.' && seen == U'…' ? 2 : 0; dots > 0; --dots)
        at = std::min(text.find('.', at), text.size() - 1) + 1;
    return at;
}

void append(Pieces& pieces, Piece const& like, std::string_view text)
{
    if (pieces.empty() || pieces.back().kind != Piece::Kind::Text || pieces.back().marks != like.marks)
        pieces.push_back({ .marks = like.marks });
    pieces.back().text += text;
}

// Goes through the written pieces and the seen text side by side.
class Cutter {
public:
    Cutter(std::string seen, std::vector<std::string> made_words)
        : seen_(std::move(seen))
        , made_words_(std::move(made_words))
    {
    }

    void add(Pieces const& pieces)
    {
        for (auto const& piece : pieces) {
            if (piece.kind == Piece::Kind::Text)
                add_text(piece, piece.text);
            else if (piece.kind == Piece::Kind::Note)
                add_note(piece);
            else if (piece.kind == Piece::Kind::Reference)
                add_reference(piece);
            else
                between_.push_back(piece);
        }
    }

    std::vector<Word> finish()
    {
        close();
        return std::move(words_);
    }

private:
    void close()
    {
        if (!words_.empty())
            std::ranges::move(std::exchange(between_, {}), std::back_inserter(words_.back().behind));
        is_in_word_ = false;
    }

    void add_reference(Piece const& piece)
    {
        auto const words = next_reference_ < made_words_.size() ? made_words_[next_reference_++] : "";
        if (trim(words).empty())
            return between_.push_back(piece);
        Piece text { .text = words, .marks = piece.marks };
        text.marks.push_back({ styled_text::Mark::Style::Link, piece.src + mark_of_made_words });
        add_text(text, words);
    }

    void add_note(Piece const& piece)
    {
        auto const is_outermost = !note_;
        auto const add_bracket = [&](std::string_view bracket, Word::Kind kind) {
            add_text(piece, trim(bracket));
            if (is_outermost && !words_.empty())
                words_.back().kind = kind;
        };
        if (is_outermost)
            note_ = piece.note;
        add_bracket(render::docx::note_opens, Word::Kind::NoteOpens);
        for (auto const* paragraph : render::docx::paragraphs_of(*piece.note)) {
            add(styled_text::flatten(*paragraph));
            close();
            if (is_outermost)
                ++note_paragraph_;
        }
        add_bracket(render::docx::note_closes, Word::Kind::NoteCloses);
        if (is_outermost) {
            note_ = nullptr;
            note_paragraph_ = 0;
        }
    }

    void add_text(Piece const& piece, std::string_view text)
    {
        for (std::size_t at = 0, start = 0; at < text.size(); start = at) {
            auto const typed = next_character(text, at);
            if (is_white_space(typed) || is_unseen(typed) || at_ == seen_.size()) {
                append(between_, piece, text.substr(start, at - start));
                continue;
            }
            auto const is_spaced = seen_[at_] == ' ';
            if (is_spaced)
                ++at_;
            auto const seen = next_character(seen_, at_);
            at = end_of_typed(text, at, typed, seen);
            if (is_in_word_ && !is_spaced && joins_a_word(seen))
                std::ranges::move(std::exchange(between_, {}), std::back_inserter(words_.back().pieces));
            else
                begin_word(is_spaced);
            is_in_word_ = joins_a_word(seen);
            append_character(words_.back().seen, seen);
            append(words_.back().pieces, piece, text.substr(start, at - start));
        }
    }

    void begin_word(bool is_spaced)
    {
        auto& word = words_.emplace_back();
        word.is_spaced = is_spaced;
        word.before = std::exchange(between_, {});
        word.kind = note_ ? Word::Kind::InNote : Word::Kind::Text;
        word.note = note_;
        word.note_paragraph = note_paragraph_;
    }

    std::string seen_;
    std::size_t at_ = 0; // in it
    std::vector<std::string> made_words_;
    std::size_t next_reference_ = 0;
    std::vector<Word> words_;
    Pieces between_; // since the last character
    bool is_in_word_ = false;
    ir::Note const* note_ = nullptr;
    std::size_t note_paragraph_ = 0;
};

}

void SentWords::add(std::size_t paragraph, std::vector<Word> words)
{
    for (auto& word : words) {
        if (word.kind == Word::Kind::NoteOpens)
            notes_.push_back(words_.size());
        words_.push_back({ std::move(word), paragraph });
    }
}

bool SentWords::is_next(std::optional<std::size_t> word, std::optional<std::size_t> next) const
{
    return word && next && *word + 1 == *next && words_[*word].paragraph == words_[*next].paragraph;
}

std::span<SentWord const> SentWords::inside_note(std::size_t opening) const
{
    auto end = opening + 1;
    while (words_[end].kind != Word::Kind::NoteCloses)
        ++end;
    return std::span(words_).subspan(opening + 1, end - opening - 1);
}

void SentWords::hand_pictures_on()
{
    Pieces homeless;
    auto last = words_.size(); // that stands in the same paragraph, if any does
    for (std::size_t at = 0; at < words_.size(); ++at) {
        auto& word = words_[at];
        if (word.kind != Word::Kind::InNote && word.still_stands) {
            word.before.insert(word.before.begin(), homeless.begin(), homeless.end());
            homeless.clear();
            last = at;
        } else if (word.kind != Word::Kind::InNote) {
            for (auto const* pieces : { &word.before, &word.pieces, &word.behind })
                add_pictures(*pieces, homeless);
        }
        if (at + 1 < words_.size() && words_[at + 1].paragraph == word.paragraph)
            continue;
        if (last < words_.size())
            std::ranges::copy(homeless, std::back_inserter(words_[last].behind));
        homeless.clear();
        last = words_.size();
    }
}

std::string seen_text(std::string_view lead, ir::Inlines const* printed, render::docx::ReferenceWords const& references)
{
    auto seen = as_seen(lead, printed, references);
    // The reader knows no difference between scene breaks, and has these words for a picture that it can't use.
    if (import::is_scene_break(seen))
        return "* * *";
    return seen.starts_with("[picture: ") && seen.find(']') == seen.size() - 1 ? "" : seen;
}

bool is_typed_as(std::string_view typed, std::string_view printed)
{
    constexpr std::u32string_view double_marks = U"“”„‟«»", single_marks = U"‘’‚‛‹›";
    std::size_t at = 0, behind = 0;
    while (at < typed.size() && behind < printed.size()) {
        auto const one = next_character(typed, at), other = next_character(printed, behind);
        auto const is_quotation_mark = (one == U'"' && double_marks.contains(other)) || (one == U'\'' && single_marks.contains(other));
        auto const is_made_of_several = (one == U'-' && other == U'—' && typed.substr(at).starts_with('-')) || (one == U'.' && other == U'…');
        if (one != other && !is_quotation_mark && !is_made_of_several)
            return false;
        at = one == other ? at : end_of_typed(typed, at, one, other);
    }
    return at == typed.size() && behind == printed.size();
}

std::vector<Word> words_of(std::string_view lead, ir::Inlines const* written, ir::Inlines const* printed, render::docx::ReferenceWords const& references)
{
    std::vector<std::string> made_words;
    if (printed)
        find_made_words(*printed, references, made_words);
    Cutter cutter(as_seen(lead, printed, references), std::move(made_words));
    cutter.add({ { .text = std::string(lead) } });
    if (written)
        cutter.add(styled_text::flatten(*written));
    return cutter.finish();
}

void gather_references(Pieces& pieces)
{
    for (auto& piece : pieces) {
        auto const made = std::ranges::find_if(piece.marks, has_made_words);
        if (made == piece.marks.end())
            continue;
        piece.kind = Piece::Kind::Reference;
        piece.text.clear();
        piece.src = made->href.substr(0, made->href.size() - 1);
        piece.marks.erase(made);
    }
}

void add_pictures(Pieces const& from, Pieces& to)
{
    auto const end = std::ranges::find(from.rbegin(), from.rend(), Piece::Kind::Picture, &Piece::kind).base();
    std::copy_if(from.begin(), end, std::back_inserter(to),
        [](Piece const& piece) { return piece.kind == Piece::Kind::Picture || piece.is_blank(); });
}

}
