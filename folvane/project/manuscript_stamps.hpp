// The manuscript's files with the times of their last writing. The window asks for them all day, and the disk may be far
// away: so it is asked once for each file.
#pragma once

#include "folvane/project.hpp"

#include <cstdint>
#include <vector>

namespace folvane::project {

struct StampedFile {
    Path path;
    std::uint64_t stamp = 0; // changes with the file, like that of files::stamp
    bool is_there = true;
};
Result<std::vector<StampedFile>> stamped_manuscript(Project const& project); // the expected files

}
