// Writes blocks as a Markdown chapter that reads back as the same blocks. An author sees this text, so it is as plain as
// the words allow: markup that only guards them appears just where they would be misread.
#pragma once

#include "folvane/ir.hpp"

#include <cstddef>
#include <deque>
#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::render::markdown {

// The notes of one chapter while it is written: each gets its number at its place in the text, and their words follow at
// the end of the chapter.
class NoteList {
public:
    NoteList() = default; // numbers them from 1
    explicit NoteList(std::set<std::string> taken_labels); // passes over these, for a chapter that has notes already
    // The next notes in the text get these labels instead of a new number, a note before those within it.
    void give_labels(std::vector<std::string> const& labels);

    std::string add(ir::Note const& note); // gives its label
    std::string next_number();

    struct Written {
        std::string label, text;
    };
    std::vector<Written> const& written() const { return written_; }

    // A mark gets its backslash only where it would mean something in its own text. In a chapter that defines links by name
    // "[map]" may mean more than that; then all marks are guarded.
    bool guards_every_mark = false;

private:
    std::set<std::string> taken_labels_;
    std::deque<std::string> given_labels_;
    std::vector<Written> written_;
    std::size_t last_number_ = 0;
};

std::string blocks_to_markdown(ir::Blocks const& blocks); // the whole chapter, notes included

std::string write_blocks(ir::Blocks const& blocks, NoteList& notes);
std::string write_footnotes(NoteList const& notes);
std::string write_definition(NoteList::Written const& note);
// A list next to another of its kind needs a mark of its own: "-", "+" or "*", and "." or ")" behind numbers.
std::string write_block(ir::Block const& block, NoteList& notes, std::string_view taken_marks = {});
std::string escape_text(std::string_view text);
// Who speaks leads the words, in bold letters where the reader would take the name for words.
ir::Inlines message_line(ir::Message const& message);

// What an editor sends holds the paragraphs that an author has opened and not yet filled.
ir::Blocks drop_empty_paragraphs(ir::Blocks const& blocks);

}
