// What a chapter is called whose text doesn't begin with a title: as its metadata says, after the smaller heading that it begins
// with, or after its file. A name such as "00-prologue.md" also tells what the chapter is.
#pragma once

#include "folvane/ir.hpp"
#include "folvane/project.hpp"

#include <mutex>
#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::project {

// How the files of a book begin: what they share names none of them. They are read when that is first asked.
class Beginnings {
public:
    explicit Beginnings(Project const& project)
        : project_(project)
    {
    }
    bool all_have_title(std::string_view title) const; // in their metadata: it is the book's
    bool several_have_heading(std::string_view heading) const;
    bool stands_above_chapters(ir::Heading const& heading) const; // the book's title, in several files
    bool are_counted_after(std::string_view name) const; // "Recipe", beside "Recipe 2"

    bool repeat_their_part() const; // "Part 1", above the title of each chapter
    bool begins_part(Path const& file) const; // the page of the part stands before this one

private:
    bool is_books_title(ir::Heading const& heading) const;
    void read_once() const;
    void read() const;

    Project const& project_;
    mutable std::once_flag is_read_;
    mutable std::vector<std::string> titles_, headings_, names_;
    mutable std::set<Path> behind_part_pages_;
    mutable std::size_t file_count_ = 0;
};

enum class TitleFrom {
    Text, // nothing was missing
    Metadata,
    SmallerHeading,
    FileName,
    Nowhere
};
struct TitleLine {
    TitleFrom from = TitleFrom::Text;
    ir::Blocks above = {}; // the heading that was taken away before it, if one was: it is no chapter's, and stays in the file
    bool is_added = false; // a line that the file hasn't got
};
// Puts the title in front, as a heading.
TitleLine add_missing_title(Project const& project, Path const& file, ir::Blocks& blocks, Beginnings const& others);

}
