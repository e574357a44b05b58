// A paragraph cut into the words that an editor sees, each with the pieces that it was written with.
#pragma once

#include "folvane/ir.hpp"
#include "folvane/styled_text.hpp"

#include <string>
#include <vector>

namespace folvane::pass::copy {

struct Word { // or one mark of punctuation
    enum class Kind {
        Text,
        NoteOpens,
        InNote,
        NoteCloses
    };

    std::string seen;
    bool is_spaced = false; // white space is seen before it
    styled_text::Pieces before = {}, pieces = {}, behind = {}; // around it: white space, breaks and pictures
    Kind kind = Kind::Text;
    ir::Note const* note = nullptr;
    std::size_t note_paragraph = 0;

    std::size_t paragraph = 0; // that it stands in
    bool is_taken = false; // the author's: it still stands in the copy
    Word* source = nullptr; // the copy's: which of the author's it is
};
using Words = std::vector<Word>;

// The same for two paragraphs that read the same, whatever a word processor does to them. Empty for one without words.
std::string seen_text(std::string_view lead, ir::Inlines const* printed);

// Both say the same, but for the book's typography. The words point to the notes of the first.
Words words_of(std::string_view lead, ir::Inlines const* written, ir::Inlines const* printed);

// Of what stands around or in a word: the pictures, with the white space before them.
void add_pictures(styled_text::Pieces const& from, styled_text::Pieces& to);

// The editor's words, written as the author wrote those that still stand. `notes` are the words that open the author's notes.
ir::Inlines reworded(Words const& words, std::vector<Word const*> const& notes);

}
