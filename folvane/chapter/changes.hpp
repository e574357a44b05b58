// The places of an old text at which it has to change, so that it says what new blocks say. Whatever no change names stays
// as it is: blocks that say the same, and all that stands between blocks.
#pragma once

#include "folvane/chapter/node.hpp"

#include <cstddef>
#include <optional>
#include <set>
#include <string>
#include <vector>

namespace folvane::chapter {

struct Change {
    enum class Kind {
        NotesOnly, // its lines stay, but its notes may have other words now
        Written,
        Removed,
    };
    Kind kind;
    import::markdown::Lines place; // the old lines; none when it is new
    Node now = {}; // what it says now
    ir::Blocks before = {}; // what the old lines say
    std::vector<std::string> labels = {}; // of the notes that stood there

    std::string first_margin = {}, margin = {}; // what stands before its first line, and before the others
    bool is_apart = true; // it needs empty lines around it
    std::string taken_marks = {}; // of the lists beside it
};

enum class Depth {
    Parts, // the smallest parts that have changed
    Blocks, // whole blocks of the chapter
};
// `anew` are the numbers of new blocks that must not keep their old lines.
std::vector<Change> changes_between(std::vector<std::string> const& lines, Nodes const& before, Nodes const& now, std::set<std::size_t> const& anew, Depth depth);

}
