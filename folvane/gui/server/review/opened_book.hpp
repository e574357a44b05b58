// What most requests about a pass begin with.
#pragma once

#include "base/folder_lock.hpp"
#include "folvane/gui/server/context.hpp"
#include "folvane/gui/server/requests.hpp"
#include "folvane/gui/server/review.hpp"
#include "folvane/versions/pass.hpp"

namespace folvane::gui::server {

struct OpenedBook {
    project::Project project;
    vcs::Repo repo;
};
Result<OpenedBook> open_with_history(BookContext const& context); // refuses a book that keeps none

// Another window or program may write records of the same book. Whoever changes one takes this first, and reads it afterwards.
struct RecordsLock {
    std::unique_lock<std::mutex> history; // of this window
    FolderLock folder;
};
Result<RecordsLock> lock_records(BookContext& context);

// The one that the request names. Else the one whose line the book stands on, or the only one that is open.
std::string which_pass(vcs::Repo const& repo, std::string_view asked);

// Where the readers of a pass save: the document that went out, or the copy that came last.
Result<Path> place_of_copies(OpenedBook const& book, std::string const& pass);
Result<pass::Texts> unread_copies(OpenedBook const& book, std::string const& pass); // by their names in the folder "review", the latest last

std::uint64_t unanswered_queries(pass::Pass const& record);
Json corrections_by_hand(OpenedBook const& book, std::string_view pass); // none where they can't be told

}
