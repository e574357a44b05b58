// Text files as word processors and simple editors write them, made ready for the reader of Markdown: in UTF-8, and with an empty
// line between any two paragraphs.
#pragma once

#include "folvane/ir.hpp"

#include <string>
#include <string_view>
#include <vector>

namespace folvane::import::plain_text {

struct Decoded {
    std::string text;
    bool is_sure = true; // otherwise some letters may be wrong
};
Decoded decode(std::string_view bytes); // UTF-8, UTF-16, Windows-1252 or what else it looks like

// One line for each paragraph, first lines that are indented, lines cut at a margin: all give paragraphs.
std::string with_paragraphs(std::string_view text);

// The same, with what Markdown would take for signs of its own escaped: "<sigh>", and the dashes of speech.
std::string as_markdown(std::string_view text);

// The lines of a song, a timeline or a list, where an empty line parts the other paragraphs.
std::vector<std::size_t> paragraphs_in_groups(ir::Blocks const& blocks, std::string_view text);

// "5. Bread" right below "3. Milk": a list to the eye, though Markdown would count it 3, 4.
std::vector<std::size_t> items_that_stay_paragraphs(ir::Blocks const& blocks);

// Puts the gaps between the stanzas of poems whose lines have become paragraphs. Their titles must be known: they stand behind gaps, too.
void part_stanzas(ir::Blocks& blocks, std::string_view text);

// Whether a Markdown file was written in such a way, so that it would be read as one paragraph, or as program code.
bool lacks_empty_lines(std::string_view text);

}
