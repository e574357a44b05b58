// The chapter that every new book begins with. Whoever put others beside it may not have seen it.
#include "base/carried.hpp"
#include "base/files.hpp"
#include "folvane/project/manuscript.hpp"
#include "folvane/release/check/areas.hpp"
#include "folvane/release/check/words.hpp"
#include "folvane/shown_path.hpp"

#include <algorithm>

namespace folvane::check {

void check_sample_chapter(Project const& project, Findings& found)
{
    // If the files can't be listed, the list is empty and nothing is reported.
    auto const files = project::manuscript_files(project).value_or(std::vector<Path> {});
    auto const text = carried_file("new_book/01-chapter-one.md").value();
    // The whole text must be the same: one changed letter makes it the author's own chapter.
    auto const sample = std::ranges::find_if(files, [&](Path const& file) { return files::read(file).value_or("") == text; });
    // A sample that is the only file is left alone, as a book just begun looks like that.
    if (sample == files.end() || files.size() == 1)
        return;
    auto const name = shown_path(project.root, *sample);
    // The path serves as source and, behind "remove:", as the fix, so both name the same file.
    found.push_back({
        .level = Level::Warn,
        .where = "manuscript",
        .message = filled("{} still says what every new book begins with, and is printed.", name),
        .hint = "Take it out of the book, or write in it.",
        .source = name,
        .fix = "remove:" + name,
    });
}

}
