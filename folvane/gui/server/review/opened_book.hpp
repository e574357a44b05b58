// What most requests about a pass begin with.
#pragma once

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

// The one that the request names. Else the one whose line the book stands on, or the only one that is open.
std::string which_pass(vcs::Repo const& repo, std::string_view asked);

std::uint64_t unanswered_queries(pass::Pass const& record);

}
