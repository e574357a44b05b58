// Reads a Markdown chapter into blocks of the book model: CommonMark with tables, notes, strikethrough and attributes of
// headings, and the program's own verse, divisions, conversations, captions and plates. Every text is a chapter; what
// is no construct stays text. Nothing is shared, so chapters can be read on several threads.
#pragma once

#include "folvane/ir.hpp"

#include <cstddef>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::import::markdown {

// Within a paragraph the end of a line is a space. Beside a line that holds nothing but pictures it may stay what it is, for
// whoever has to know that they are no part of the text.
enum class LineEnds {
    Spaces,
    KeptBesidePictures,
};
ir::Blocks read(std::string_view text, LineEnds line_ends = LineEnds::Spaces);

// `title: The Storm` between two lines of hyphens, at the head of a chapter. Other programs keep such things there; it is no
// text. The texts by their keys, and the length of the whole block, 0 without one.
std::map<std::string, std::string, std::less<>> metadata_block(std::string_view text);
std::size_t length_of_metadata(std::string_view text);

// Where blocks stand in the text. Lines are counted from 0; `end` is the line behind the last.
struct Lines {
    std::size_t first = 0, end = 0;
    bool operator==(Lines const&) const = default;
};
struct Source {
    Lines lines;
    std::size_t margin = 0; // bytes before its first character, on its first line
    std::vector<Source> parts = {}; // the blocks of a quotation, a division or an item; the items of a list; messages
};
struct SourcedBlock {
    ir::Block block;
    Source source;
    std::vector<std::string> notes = {}; // the labels of its notes, in the order of the text
};
struct SourcedNote {
    std::string label;
    ir::Blocks blocks;
    Source source;
    std::vector<std::string> notes = {}; // the labels of those in its own words
};
struct SourcedChapter {
    std::vector<SourcedBlock> blocks; // the same that `read` gives
    std::vector<SourcedNote> notes; // in the order of the text; of two with one label the later one counts
};
SourcedChapter read_with_sources(std::string_view text, LineEnds line_ends = LineEnds::Spaces);

// A text that stands within a line: words, styled runs, links, pictures. Each `[^label]` counts as a note without words.
ir::Inlines read_inlines(std::string_view text);

// What a text says and no block does. The first gives the length of the comment or tag that the text begins with, or 0: a
// line break, a picture or a page break is to be seen.
// The second takes what follows the words of a link, `(address "title") …`, and gives the title with the blanks before it.
std::size_t length_of_html(std::string_view text);
std::string_view title_in_target(std::string_view text);

// "Anna: Good morning." A speaker has up to three words and 32 characters; without one, all of it is words.
ir::Message split_message_line(ir::Inlines inlines);

// What follows a leading text; none when the run begins otherwise or nothing follows.
std::optional<ir::Inlines> after_prefix(ir::Inlines const& inlines, std::string_view prefix);

// What some paragraphs are at the top level of a chapter: verse, when a bar leads each line; the caption of the table
// before them ("Table: Ships"); the name of the table or picture before them ("{#ships}"), or what makes a plate of it
// ("{.plate}"). Anywhere else only the width of a picture may follow it ("{width=40%}"). All but the first tell whether the
// paragraph has gone into the block before it.
std::optional<ir::Verse> verse_of(ir::Para const& paragraph);
bool take_caption(ir::Block& before, ir::Para const& paragraph);
bool take_marker(ir::Block& before, ir::Para const& paragraph);
bool take_width(ir::Block& before, ir::Para const& paragraph);

}
