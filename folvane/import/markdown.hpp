// Reads a Markdown chapter into blocks of the book model: CommonMark with tables, notes, strikethrough and attributes of
// headings, and the program's own verse, divisions, conversations, captions and plates. Every text is a chapter; what
// is no construct stays text. Nothing is shared, so chapters can be read on several threads.
#pragma once

#include "folvane/ir.hpp"

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::import::markdown {

ir::Blocks read(std::string_view text);

struct Lines { // counted from 0; `end` is the line behind the last
    std::size_t first = 0, end = 0;
    bool operator==(Lines const&) const = default;
};
struct SourcedBlock {
    ir::Block block;
    Lines lines;
};
struct SourcedNote {
    std::string label;
    ir::Blocks blocks;
    Lines lines;
};
struct SourcedChapter {
    std::vector<SourcedBlock> blocks; // the same that `read` gives
    std::vector<SourcedNote> notes; // in the order of the text; of two with one label the later one counts
};
SourcedChapter read_with_sources(std::string_view text);

// "Anna: Good morning." A speaker has up to three words and 32 characters; without one, all of it is words.
ir::Message split_message_line(ir::Inlines inlines);

// What follows a leading text; none when the run begins otherwise or nothing follows.
std::optional<ir::Inlines> after_prefix(ir::Inlines const& inlines, std::string_view prefix);

}
