// Writes running text: words, styled runs, links, pictures and notes. What the reader would take otherwise is guarded by
// backslashes, and in the last resort by empty comments, which it drops.
#pragma once

#include "folvane/render/markdown.hpp"
#include "folvane/styled_text.hpp"

#include <string>
#include <string_view>

namespace folvane::render::markdown {

enum class Setting {
    Lines, // a paragraph: its text may take several lines
    Verse, // the same, but its indentation stays
    Title, // of a division: only a break may end its lines
    OneLine, // a heading
    Cell, // of a table, where bars part the text
    Description, // of a picture: one line, whose blanks at the ends stay
    WithinLine, // text that its caller puts somewhere; the blanks at the ends stay too
};

// `lead` is what stands before the text on its line: "| ", "— ", "Table: ". It is a part of the result.
std::string write_text(ir::Inlines const& inlines, NoteList& notes, Setting setting, std::string_view lead = {});

std::string write_address(std::string_view address); // of a link or a picture, in its parentheses
std::string escape_address(std::string_view address); // also for the language of code: text that is not running text

}
