/*
 * Shows the build folder, the review folder or a review document in the system's file manager. The
 * function that does so is set from outside and shared under a mutex; until it is set, a request
 * fails with a message. A path has to exist before it is shown.
 */
#include "base/files.hpp"
#include "folvane/gui/server.hpp"
#include "folvane/gui/server/context.hpp"
#include "folvane/gui/server/editing.hpp"
#include "folvane/project/output_folder.hpp"
#include "folvane/versions/pass.hpp"

#include <nlohmann/json.hpp>

namespace folvane::gui::server {

namespace {

std::mutex show_mutex; // of show_in_file_manager
std::function<Result<void>(Path const&)> show_in_file_manager;

Result<Path> path_to_show(BookContext const& context, std::string_view what)
{
    if (what == "build")
        return project::output_folder(TRY(open_project(context)));
    return what == "review" ? context.folder / "review" : pass::review_document_path(context.folder, what);
}

}

void set_file_manager(std::function<Result<void>(Path const&)> show)
{
    std::lock_guard const lock(show_mutex);
    show_in_file_manager = std::move(show);
}

Result<Json> reveal_path(BookContext& context, std::string_view what)
{
    auto const path = TRY(path_to_show(context, what));
    if (!files::exists(path))
        return fail("there is nothing at " + path.string() + " yet.");

    // The lock covers only the copying of the function. Held during the call, it would make other
    // requests wait for the file manager, and would deadlock if the function called
    // set_file_manager.
    std::unique_lock lock(show_mutex);
    auto const show = show_in_file_manager;
    lock.unlock();
    auto const shown = show ? show(path) : fail("No file manager is known to Folvane.");
    TRY(in_context("showing " + path.string(), shown));
    return Json { { "shown", path.string() } };
}

}
