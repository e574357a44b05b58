#include "folvane/gui/server/file_changes.hpp"

#include "folvane/gui/server.hpp"
#include "folvane/gui/server/context.hpp"

namespace folvane::gui::server {

Result<Json> as_a_whole(std::filesystem::path const& book_folder, std::function<Result<Json>(FileChanges&)> const& change)
{
    FileChanges changes(book_folder, FileChanges::Cut::IsUndone);
    auto result = change(changes);
    if (!result)
        return fail(changes.undo_after(std::move(result).error()));
    changes.keep();
    return result;
}

Result<Json> change_files(BookContext& context, std::function<Result<Json>(FileChanges&)> const& change)
{
    std::lock_guard const lock(context.editing);
    auto result = as_a_whole(context.folder, change);
    forget_loaded(context);
    return result;
}

}
