// The text of a box set, which lies in the books that it gathers.
#pragma once

#include "folvane/project.hpp"
#include "folvane/project/unreadable.hpp"

namespace folvane::project {

// One book after the other, each behind a section that names it. What would be told twice stands once: teasers of books
// that are in the set are left out, and pages that say the same behind several of them come after the last.
Result<std::vector<ir::Section>> read_member_books(Project const& set, Unreadable unreadable);

Result<std::vector<Path>> files_of_members(Project const& set); // all that their text depends on

}
