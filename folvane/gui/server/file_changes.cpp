/*
 * Runs a change against a FileChanges and keeps its steps or undoes them; change_files does so
 * under the window's `editing` lock.
 */
#include "folvane/gui/server/file_changes.hpp"

#include "folvane/gui/server.hpp"
#include "folvane/gui/server/context.hpp"

namespace folvane::gui::server {

Result<Json> as_a_whole(std::filesystem::path const& book_folder, std::function<Result<Json>(FileChanges&)> const& change, FileChanges::Cut cut)
{
    FileChanges changes(book_folder, cut);
    auto result = change(changes);
    if (!result)
        return fail(changes.undo_after(std::move(result).error()));
    changes.keep();
    return result;
}

Result<Json> change_files(BookContext& context, std::function<Result<Json>(FileChanges&)> const& change, FileChanges::Cut cut)
{
    std::lock_guard const lock(context.editing);
    auto result = as_a_whole(context.folder, change, cut);
    // Done after a refusal too, since files may have been changed and put back, and while the lock
    // is still held.
    forget_loaded(context);
    return result;
}

}
