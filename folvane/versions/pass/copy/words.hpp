// A paragraph cut into the words that an editor sees, each with the pieces that it was written with.
#pragma once

#include "folvane/ir.hpp"
#include "folvane/render/docx.hpp"
#include "folvane/styled_text.hpp"

#include <algorithm>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace folvane::pass::copy {

struct Word { // or one mark of punctuation
    enum class Kind {
        Text,
        NoteOpens,
        InNote,
        NoteCloses,
    };

    std::string seen = {};
    bool is_spaced = false; // white space is seen before it
    styled_text::Pieces before = {}, pieces = {}, behind = {}; // around it: white space, breaks and pictures
    Kind kind = Kind::Text;
    ir::Note const* note = nullptr; // that it stands in
    std::size_t note_paragraph = 0;

    std::vector<styled_text::Mark> const& marks() const { return pieces.front().marks; }
    bool has(styled_text::Mark::Style style) const { return std::ranges::find(marks(), style, &styled_text::Mark::style) != marks().end(); }
    bool is_italic() const { return has(styled_text::Mark::Style::Emph); }
    // The copy tells nothing of italics in links, which come back plain, nor in notes, which go out in italics.
    bool may_be_italic_or_not() const { return kind != Kind::Text || has(styled_text::Mark::Style::Link); }
    bool is_set_like(Word const& other) const { return may_be_italic_or_not() || other.may_be_italic_or_not() || is_italic() == other.is_italic(); }
};

struct SentWord : Word { // the author's
    std::size_t paragraph = 0; // that it stands in
    bool still_stands = false; // in the copy
};

struct CopyWord : Word { // the editor's
    std::optional<std::size_t> source = {}; // its place among the words that went out; none for a new one
};

// The words that went out, of all paragraphs that the copy has not as they were.
class SentWords {
public:
    void add(std::size_t paragraph, std::vector<Word> words);

    SentWord const& operator[](std::size_t place) const { return words_[place]; }
    std::size_t size() const { return words_.size(); }
    std::vector<std::size_t> const& notes() const { return notes_; } // the words that open one

    bool is_next(std::optional<std::size_t> word, std::optional<std::size_t> next) const; // right behind it in one paragraph
    std::span<SentWord const> inside_note(std::size_t opening) const; // between its brackets

    void mark_standing(std::size_t place) { words_[place].still_stands = true; }
    // The editor can't cut a picture within a paragraph by cutting the word beside it: the next word that stands gets it.
    void hand_pictures_on();

private:
    std::vector<SentWord> words_;
    std::vector<std::size_t> notes_;
};

// The same for two paragraphs that read the same, whatever a word processor does to them. Empty for one without words.
std::string seen_text(std::string_view lead, ir::Inlines const* printed, render::docx::ReferenceWords const& references = {});

// Whether a text is another one, but for marks that a keyboard has instead: straight quotation marks, or "--".
bool is_typed_as(std::string_view typed, std::string_view printed);

// Both say the same, but for the book's typography. The words point to the notes of the first.
std::vector<Word> words_of(std::string_view lead, ir::Inlines const* written, ir::Inlines const* printed, render::docx::ReferenceWords const& references = {});

// The words of a reference that has none in the book are pieces like any others until the paragraph is written again.
void gather_references(styled_text::Pieces& pieces);

// Of what stands around or in a word: the pictures, with the white space before them.
void add_pictures(styled_text::Pieces const& from, styled_text::Pieces& to);

enum class Italics {
    Editors,
    Authors, // for all words that still stand
};
// The editor's words, written as the author wrote those that still stand.
ir::Inlines reworded(std::span<CopyWord const> words, SentWords const& sent, Italics italics);

}
