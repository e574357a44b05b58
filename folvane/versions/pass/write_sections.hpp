// Whole chapters come into the author's book and leave it.
#pragma once

#include "folvane/versions/pass.hpp"

namespace folvane::pass {

inline constexpr std::string_view leaves_nothing = "finishing this pass would leave the book empty; nothing was written";

// The files of the pass's line, if a chapter that comes has pictures among them.
Result<ScratchFolder> files_that_come(vcs::Repo const& repo, LandingSides const& sides, std::vector<ChapterSides> const& landed);

// Writes what differs between the author's side, which the project holds, and the landed book. Gives the number of files
// that came, left or changed.
Result<std::uint64_t> write_sections(project::Project const& project, LandingSides const& sides, std::vector<ChapterSides> const& landed,
    Path const& line_folder, FileChanges& changes);

}
