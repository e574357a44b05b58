/*
 * Finds when the sources of a book were last changed, by walking its folder for the newest file.
 * Whatever a render itself leaves there is passed over, else each run would change the date of the
 * next. Times are cut to whole seconds.
 */
#include "base/files.hpp"
#include "base/time.hpp"
#include "folvane/printing/print.hpp"
#include "folvane/project/output_folder.hpp"

#include <algorithm>

namespace folvane::print {

namespace {

using Time = std::optional<std::chrono::sys_seconds>;

bool is_of_our_making(Path const& entry)
{
    constexpr std::string_view ours[] = { ".git", "build", "review", ".folvane", ".made.json" };
    auto const name = entry.filename().string();
    return std::ranges::count(ours, name) > 0 || name.starts_with(".folvane-");
}

Time time_of_file(Path const& file)
{
    auto const modified = files::modified(file);
    if (!modified || file.extension() == ".pdf" || file.extension() == ".epub")
        return std::nullopt;
    return std::chrono::floor<std::chrono::seconds>(*modified);
}

Time newest_in(Path const& folder, Path const& output_folder, int levels)
{
    Time newest;
    // A folder that can't be read counts as empty.
    for (auto const& entry : files::read_dir(folder).value_or(std::vector<Path> {})) {
        if (is_of_our_making(entry))
            continue;
        // An empty time compares as less than any other, so files without one never win. Linked
        // folders aren't entered, which keeps the walk out of loops.
        if (files::is_file(entry))
            newest = std::max(newest, time_of_file(entry));
        else if (levels > 1 && !files::is_link(entry) && files::canonicalize(entry).value_or(entry) != output_folder)
            newest = std::max(newest, newest_in(entry, output_folder, levels - 1));
    }
    return newest;
}

}

std::chrono::sys_seconds newest_modification(Path const& book_folder)
{
    constexpr int levels = 7;
    auto const project = project::open(book_folder);
    // An empty path equals no entry, so without a project no folder is left out on its account.
    auto const output_folder = project ? files::canonicalize(project::output_folder(*project)).value_or(Path {}) : Path {};
    // The book's folder is the first of the seven levels. The present time is used only if no file
    // gave a date.
    return newest_in(book_folder, output_folder, levels).value_or(now());
}

}
