// Whether facing pages end level in the print edition, and what was done to get them so.
#include "folvane/gui/server/context.hpp"
#include "folvane/gui/server/publishing.hpp"
#include "folvane/printing/print.hpp"

#include <nlohmann/json.hpp>

namespace folvane::gui::server {

namespace {

Json uneven_view(spreads::SpreadReport const& report)
{
    // An empty list when nothing is uneven. The left page goes out as "verso" and the right one as
    // "recto".
    auto view = Json::array();
    for (auto const& spread : report.uneven)
        view.push_back({ { "lines", spread.lines }, { "recto", spread.right }, { "shorter", spread.shorter }, { "verso", spread.left } });
    return view;
}

Json settled_view(print::PrintOutcome const& outcome)
{
    // Passes on what the setting itself counted while it evened out the pages; nothing is worked
    // out here.
    return {
        { "deepened", outcome.short_page_lines },
        { "lines_parted", outcome.widows_let_through },
        { "orphans_parted", outcome.orphans_let_through },
        { "still_short", outcome.still_short },
    };
}

}

// Asks for the print edition and reads the spread report that comes with it, so an error in
// loading or rendering ends the request without a partial answer.
Result<Json> get_spreads(BookContext& context)
{
    auto const project = TRY(open_project(context));
    auto const design = TRY(project::load_design(project));
    auto const book = TRY(current_book(context, project));
    auto const outcome = TRY(print::render_print_default(*book, design, project.root));
    // "even" means that no uneven spread was reported, which is also so when none was compared;
    // "spreads" gives the number compared.
    return Json {
        { "balance", theme::text(design, "type.balance") },
        { "chapter_ends", outcome.spreads.short_pages },
        { "even", outcome.spreads.uneven.empty() },
        { "grid", theme::flag(design, "type.grid") },
        { "pages", outcome.pages },
        { "settled", settled_view(outcome) },
        { "spreads", outcome.spreads.compared },
        { "uneven", uneven_view(outcome.spreads) },
    };
}

}
