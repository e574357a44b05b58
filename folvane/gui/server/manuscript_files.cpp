/*
 * Hands out a chapter's text, but only for a path that the project itself lists. get_file passes
 * the page's path through manuscript_path, which looks it up among the manuscript files. The
 * extension then decides whether the content is read or a reason is given instead.
 */
#include "folvane/base/files.hpp"
#include "folvane/base/text.hpp"
#include "folvane/gui/server/context.hpp"
#include "folvane/gui/server/editing.hpp"

#include <algorithm>
#include <nlohmann/json.hpp>

namespace folvane::gui::server {

// Only what the book lists: no path from the page reaches any other file.
Result<Path> manuscript_path(Path const& book_folder, std::string_view path)
{
    auto const project = TRY(project::open(book_folder));
    auto const files = TRY(project::manuscript_files(project));
    // An absolute `path` would replace the root here, so it is the lookup below, not the joining,
    // that keeps other files out.
    auto const wanted = project.root / path;
    auto const found = std::ranges::find(files, wanted);
    if (path.empty() || found == files.end())
        return fail("not a manuscript file of this project: " + std::string(path));
    return *found;
}

bool is_text_manuscript(Path const& path)
{
    auto const extension = dotted_extension(path);
    return extension == ".md" || extension == ".markdown" || extension == ".txt";
}

// Lower case lets ".MD" count as ".md"; a file without an extension gives an empty string.
std::string dotted_extension(Path const& path) { return ascii_lower_case(path.extension().string()); }

Result<Json> get_file(BookContext& context, std::string_view path)
{
    auto const file = TRY(manuscript_path(context.folder, path));
    if (!is_text_manuscript(file))
        return Json { { "content", "" }, { "editable", false }, { "path", path }, { "reason", dotted_extension(file) + " is imported, not edited here" } };
    return Json { { "content", TRY(in_context("reading " + file.string(), files::read_to_string(file))) }, { "editable", true }, { "path", path } };
}

}
