// Chapters that can't be read: saved as something else than UTF-8, damaged, arrived in part or not at all. They keep nobody from the
// rest of the book. Nothing writes to such a file, and no book goes out with one.
#pragma once

#include "folvane/project.hpp"

#include <string>

namespace folvane::project {

Result<void> check_is_there(Path const& file); // of one that the book file names
Result<std::string> read_chapter_text(Path const& file); // a refusal says what is wrong and what helps

// As load_book, but a chapter that can't be read stands in its place with what is wrong as its text.
Result<ir::Book> load_readable_book(Project const& project);
bool is_unreadable(ir::Section const& section);
Result<void> check_all_are_readable(ir::Book const& book);

enum class Unreadable {
    Refused, // the first one refuses the whole
    Explained
};
ir::Section unreadable_section(Project const& project, Path const& file, Error const& fault);

}
