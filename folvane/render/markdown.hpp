// Writes blocks as a Markdown chapter that reads back as the same blocks. An author sees this text, so it is as plain as
// the words allow: markup that only guards them appears just where they would be misread.
#pragma once

#include "folvane/ir.hpp"

#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::render::markdown {

// The notes of one chapter while it is written: each gets its number at its place in the text, and their words follow at
// the end of the chapter.
class NoteList {
public:
    explicit NoteList(std::set<std::string> taken_labels = {});
    std::string add(std::string text); // gives the label

    struct Note {
        std::string label, text;
    };
    std::vector<Note> const& notes() const { return notes_; }

private:
    std::set<std::string> taken_labels_;
    std::vector<Note> notes_;
};

std::string blocks_to_markdown(ir::Blocks const& blocks); // the whole chapter, notes included

std::string write_blocks(ir::Blocks const& blocks, NoteList& notes);
std::string write_footnotes(NoteList const& notes);
std::string write_block(ir::Block const& block, NoteList& notes);
std::string write_inlines(ir::Inlines const& inlines, NoteList& notes);
std::string escape_text(std::string_view text);

// What an editor sends holds the paragraphs that an author has opened and not yet filled.
ir::Blocks drop_empty_paragraphs(ir::Blocks const& blocks);

}
