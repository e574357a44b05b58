// Programs that carry a book between machines leave copies of its files: when two machines have written one, or because they
// take it for another. Each program names them in its own way, so a copy is known by what it is: called like another file
// with something added, and with mostly its text. It is no chapter until it gets a name of its own.
#pragma once

#include "folvane/project.hpp"
#include "folvane/project/manuscript_stamps.hpp"

#include <filesystem>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::project {

struct ConflictedCopy {
    Path file;
    Path original; // it may be gone
};
std::vector<ConflictedCopy> conflicted_copies(Project const& project); // of the manuscript

std::vector<ConflictedCopy> copies_among(std::span<StampedFile const> files); // of one book

bool is_called_after(std::string_view name, std::string_view original); // "storm (2).md" after "storm.md"

// The program's own name for a copy. It says so itself, so the copy stays one without its original.
std::string conflicted_name(std::string_view original, std::string_view date);
bool is_conflicted_name(std::string_view name); // the program's own, or another that says so

}
