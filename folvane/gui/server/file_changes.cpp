#include "folvane/gui/server/file_changes.hpp"

#include "folvane/gui/server.hpp"
#include "folvane/gui/server/context.hpp"

namespace folvane::gui::server {

Result<Json> change_files(BookContext& context, std::function<Result<Json>(FileChanges&)> const& change)
{
    std::lock_guard const lock(context.editing);
    FileChanges changes(context.folder);
    auto result = change(changes);
    if (result)
        changes.keep();
    else
        result = fail(changes.undo_after(std::move(result).error()));
    forget_loaded(context);
    return result;
}

}
