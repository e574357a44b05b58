// Programs that carry a book between machines leave copies of its files: when two machines have written one, or because they
// take it for another. A copy is called as such programs and file managers call it, and has the text of its original. It is no
// chapter until it gets a name of its own. No name that this program gives a chapter is among them.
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

// Chapters that may be one, and an older version of it. They share more than a page: half of their text, or less where one is called
// like a copy of the other and has been until that was written anew. Both stay in the book until the author has looked.
struct ChapterPair {
    Path file, other;
};
std::vector<ChapterPair> chapters_with_common_text(Project const& project);

bool is_called_after(std::string_view name, std::string_view original); // "The Storm (old).md" after "The Storm.md"

// The program's own name for a copy. It says so itself, so the copy stays one without its original.
std::string conflicted_name(std::string_view original, std::string_view date);
bool is_conflicted_name(std::string_view name); // the program's own, or another that says so

}
