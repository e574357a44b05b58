/*
 * Finds and reads the manuscript files that the page asks for, and lists the project's files by
 * extension. A path from the page first has to match a file the book lists; only then does its
 * extension decide whether its text is sent for editing or just a reason why not. The listing goes
 * another way: it walks the folders itself and returns names, never contents.
 */
#include "base/files.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/gui/server/context.hpp"
#include "folvane/gui/server/editing.hpp"
#include "folvane/project/conflicted_copies.hpp"
#include "folvane/project/manuscript.hpp"
#include "folvane/project/unreadable.hpp"

#include <algorithm>
#include <nlohmann/json.hpp>
#include <set>

namespace folvane::gui::server {

// Only what the book lists: no path from the page reaches any other file.
Result<Path> manuscript_path(BookContext const& context, std::string_view path)
{
    auto const project = TRY(open_project(context));
    // Both sides of the comparison are resolved, so "manuscript/../manuscript/01.md" matches the
    // listed "manuscript/01.md". A path that can't be resolved stands as it is, which lets a
    // listed but absent chapter match and get its own message from check_is_there.
    auto const canonical = [](Path const& file) { return files::canonicalize(file).value_or(file); };
    auto const wanted = canonical(project.root / path);
    auto files = TRY(project::expected_files(project));
    for (auto& [copy, original] : project::conflicted_copies(project)) // a chapter that is being written may look like one for a while
        files.push_back(std::move(copy));
    if (std::ranges::find(files, wanted, canonical) == files.end())
        return fail("not a manuscript file of this project: " + std::string(path));
    TRY(project::check_is_there(wanted));
    return wanted;
}

bool is_text_manuscript(Path const& path)
{
    auto const extension = dotted_extension(path);
    return extension == ".md" || extension == ".markdown" || extension == ".txt";
}

// The dot is kept and ASCII capitals are lowered: "Chapter.MD" gives ".md", and a name without an
// extension gives an empty string. Callers compare with lower-case lists, so they rely on this.
std::string dotted_extension(Path const& path) { return ascii_lower_case(path.extension().string()); }

Result<Json> get_file(BookContext& context, std::string_view path)
{
    auto const file = TRY(manuscript_path(context, path));
    // A listed file of another kind is not an error. The page gets empty content with "editable"
    // false and the reason.
    if (!is_text_manuscript(file))
        return Json { { "content", "" }, { "editable", false }, { "path", path }, { "reason", dotted_extension(file) + " is imported, not edited here" } };
    auto const text = TRY(project::read_chapter_text(file));
    return Json { { "content", text }, { "editable", true }, { "path", path } };
}

Result<Json> get_project_files(BookContext& context, std::string_view accepts)
{
    // Extensions are expected without their dot: "md, TXT" becomes ".md" and ".txt". Empty pieces
    // are dropped, and if nothing is left, files of every extension are accepted.
    std::vector<std::string> extensions;
    for (auto piece : split(accepts, ",")) {
        if (auto const extension = lower_case(trim(piece)); !extension.empty())
            extensions.push_back("." + extension);
    }
    auto const is_accepted = [&](Path const& file) { return extensions.empty() || std::ranges::find(extensions, dotted_extension(file)) != extensions.end(); };

    auto const root = TRY(open_project(context)).root;
    std::vector<std::string> found;
    std::vector<Path> folders { root };
    std::set<Path> entered; // links may lead in a circle, or out of the book
    while (!folders.empty()) {
        auto const folder = std::move(folders.back());
        folders.pop_back();
        // A folder is entered under its resolved path and once only. One that leads out of the
        // root, or was seen before through another link, is skipped, which is also what makes the
        // loop end.
        auto const real = files::inside(root, folder);
        if (!real || !entered.insert(*real).second)
            continue;
        for (auto const& entry : files::read_dir(folder).value_or(std::vector<Path> {})) {
            auto const name = entry.filename().string();
            // Holds at every depth, so a folder called "build" inside another one is passed over
            // too.
            if (name.starts_with('.') || name == "review" || name == "build")
                continue;
            if (files::is_dir(entry))
                folders.push_back(entry);
            else if (is_accepted(entry))
                found.push_back(entry.lexically_relative(root).string());
        }
    }
    // Folders are taken from the end of the list, so files turn up in no useful order until they
    // are sorted.
    std::ranges::sort(found);
    return Json { { "files", found } };
}

}
