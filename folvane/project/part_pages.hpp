// Some authors write the part above the title of each of its chapters. In the book it has one page, and this module says before
// which of them.
#pragma once

#include "folvane/ir.hpp"
#include "folvane/project.hpp"

#include <set>
#include <string>
#include <vector>

namespace folvane::project {

struct PartLine { // "Part 1", at the start of a file
    Path file;
    std::string part;
    bool has_chapter = false; // below it. A part that has a file to itself may have a subtitle there, but no text
    ir::Inlines notes = {}; // that the author has put on it
};

// Takes them in reading order. Gives none where no part is named above several chapters. A chapter that the author moved among
// those of another part belongs there. Where a later line has a note of its own the page comes again, since nothing else would hold that.
std::set<Path> files_behind_part_pages(std::vector<PartLine> const& lines);

}
