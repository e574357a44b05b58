// One form for all blocks that say the same, however they were typed, sent by an editor or read. What does not count when
// two chapters are compared is taken away here, and nowhere else.
#pragma once

#include "folvane/ir.hpp"

#include <cstddef>
#include <optional>
#include <string>
#include <vector>

namespace folvane::chapter {

struct CommonNote;
struct CommonBlock {
    std::string form; // everything but the words of its notes and the styles of its scene breaks
    std::vector<CommonNote> notes = {}; // in the order of the text
    std::vector<std::optional<std::string>> break_styles = {}; // one counts only where both sides have one
    std::size_t first = 0, end = 0; // the blocks that it was made of
};
using CommonBlocks = std::vector<CommonBlock>;
struct CommonNote {
    ir::Note note;
    CommonBlocks words;
};

enum class Level {
    Chapter, // holds all that there is
    Division, // directly in one: no captions, names and plates
    Inside, // of a quotation, an item, a cell or a note: no verse and no blank breaks either
};
CommonBlocks common_form(ir::Blocks const& blocks, Level level = Level::Chapter);
bool is_blank_break(CommonBlock const& block);

// Some of an author's line ends are read as such. No editor sends them back.
ir::Blocks without_line_ends(ir::Blocks blocks);

bool says_the_same(CommonBlock const& left, CommonBlock const& right);
bool says_the_same(CommonBlocks const& left, CommonBlocks const& right);
bool says_the_same_but_for_notes(CommonBlock const& left, CommonBlock const& right);

}
