/*
 * Builds a book in the formats asked for, one build at a time, and reports on each format.
 * Project, design, manuscript and store are checked first, and a failure there ends the request
 * before any export starts. After that, a failed format only becomes an entry of its own beside
 * the others.
 */
#include "folvane/gui/server/context.hpp"
#include "folvane/gui/server/publishing.hpp"
#include "folvane/gui/server/publishing/built_files.hpp"
#include "folvane/project/unreadable.hpp"
#include "folvane/release/exports.hpp"
#include "folvane/shown_path.hpp"

#include <algorithm>
#include <nlohmann/json.hpp>

namespace folvane::gui::server {

// "pages" and "note" are left out when the export gave none, so a reader of this must not count on
// them.
static Json to_json(exports::Outcome const& outcome, std::filesystem::path const& book_folder)
{
    auto const& [format, made] = outcome;
    if (!made)
        return { { "error", full_text(made.error()) }, { "format", format }, { "ok", false } };
    Json view { { "format", format }, { "ok", true }, { "path", shown_path(book_folder, made->file) } };
    if (made->written.pages)
        view["pages"] = *made->written.pages;
    if (!made->written.note.empty())
        view["note"] = made->written.note;
    return view;
}

Result<Json> build_book(BookContext& context, std::vector<std::string> const& asked_formats, std::optional<std::string> const& store)
{
    std::lock_guard const one_at_a_time(context.building);
    auto const project = TRY(open_project(context));
    auto const design = TRY(project::load_design(project));
    auto const book = TRY(current_book(context, project));
    TRY(project::check_all_are_readable(*book));
    if (store)
        TRY(exports::check_store(project, *store));

    // Formats that were asked for win. A store without formats means its ebook, and with neither
    // the project's usual exports are made.
    auto const formats = !asked_formats.empty() ? asked_formats : store ? std::vector<std::string> { "epub" }
                                                                        : formats::usual_exports(project);
    auto results = Json::array();
    for (auto const& outcome : exports::make(project, *book, design, formats, store))
        results.push_back(to_json(outcome, project.root));

    // The export has met fonts and pictures as they are now. A page count from before must not contradict it.
    if (std::ranges::count(formats, "pdf") > 0)
        context.print_result->forget();
    // The request succeeds even when formats failed, so the caller has to look at the "ok" of
    // each.
    return Json { { "results", std::move(results) } };
}

}
