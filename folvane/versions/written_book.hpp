// A book as its author wrote it, beside the book as it reads: for each chapter the file, and the blocks of it with their
// straight quotes and their pictures' own names. Whoever carries changes from one state of a book to another starts here.
#pragma once

#include "base/result.hpp"
#include "folvane/import/typography.hpp"
#include "folvane/ir.hpp"
#include "folvane/project.hpp"
#include "folvane/versions/diff.hpp"
#include "folvane/versions/vcs.hpp"

#include <algorithm>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace folvane::written_book {

struct File {
    std::string name; // below the book's folder
    std::optional<std::string> text; // none for a Word document
    ir::Blocks blocks;
};

struct Chapter { // among the blocks of its file
    std::size_t file;
    std::size_t first; // its heading, if it has one. The book's title above it belongs to the file alone
    std::size_t behind_heading; // subtitle and author
    std::size_t body; // the blocks of its section
    std::size_t end;
};

struct WrittenBook {
    ir::Book book; // the manuscript alone
    std::vector<Chapter> chapters; // one for each section
    std::vector<File> files;
    import::typography::Typography typography;

    File const& file_of(std::size_t chapter) const { return files[chapters[chapter].file]; }
    std::size_t chapters_in(std::size_t file) const;
    std::string const& name_of(std::size_t chapter) const; // its title, or its id
};
using Shared = std::shared_ptr<WrittenBook const>;

Result<Shared> read(project::Project project);
// The same book with other blocks in some of its files, as if they had been written there.
Shared with_blocks(project::Project const& project, WrittenBook const& book, std::map<std::size_t, ir::Blocks> blocks);
Result<Shared> at_version(vcs::Repo const& repo, project::Project const& project, std::string const& version_id); // the latest few are kept
void keep_version(project::Project const& project, std::string const& version_id, Shared book); // one that was just recorded

// Which chapter became which, in the order of the earlier book. Ids are no help: they follow titles and places.
std::vector<diff::SectionPair> pair_chapters(WrittenBook const& before, WrittenBook const& after);

// Where the chapters of two states of a book went: also those that were split or joined, whose words stand in others now.
struct ChapterPaths {
    std::vector<diff::SectionPair> pairs = {};
    std::vector<std::optional<std::size_t>> went_to = {}; // for each earlier chapter; none when it was cut
    std::vector<std::optional<std::size_t>> came_from = {}; // for each later one; none for a new chapter

    bool is_paired_after(std::size_t chapter) const { return std::ranges::find(pairs, chapter, &diff::SectionPair::after) != pairs.end(); }
};
ChapterPaths trace_chapters(WrittenBook const& before, WrittenBook const& after);
// In an editor's copy no other chapter takes the place of one that is missing there.
ChapterPaths trace_copy(WrittenBook const& sent, WrittenBook const& copy);
ChapterPaths trace_versions(Shared const& sent, Shared const& copy); // that are kept, and asked about again and again

// One chapter as a file of its own, with the author's lines and comments.
Result<std::string> text_of_chapter(WrittenBook const& book, std::size_t chapter);

}
