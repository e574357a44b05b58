// What a copy would cost at other trims and type sizes, as far as the sweep has found out.
#include "base/files.hpp"
#include "base/hash.hpp"
#include "base/number.hpp"
#include "folvane/gui/server/context.hpp"
#include "folvane/gui/server/or_null.hpp"
#include "folvane/gui/server/publishing.hpp"
#include "folvane/gui/server/publishing/cost_sweep.hpp"
#include "folvane/printing/ink.hpp"
#include "folvane/printing/print.hpp"

#include <cmath>
#include <map>
#include <nlohmann/json.hpp>
#include <ranges>

namespace folvane::gui::server {

namespace {

using Texts = std::vector<std::string>;

Texts usual_trims() { return { "5x8in", "5.25x8in", "5.5x8.5in", "6x9in", "6.14x9.21in" }; }

// Those around the style's own size, and the book's. Around the book's alone, each press of the cheapest would offer a
// smaller one. An author's own design has no size to go back to, so the program's counts.
Texts usual_sizes(std::string const& style, Design const& design)
{
    auto const own_design = theme::builtin_text(style) ? theme::load(style).value() : theme::defaults();
    auto const own = theme::length(own_design, "type.size").points();
    auto const now = theme::length(design, "type.size").points();

    std::map<double, std::string> sizes { { now, current_type_size(design) } };
    for (auto const size : { own - 0.5, own, own + 0.5 })
        if (std::abs(size - now) > 0.05)
            sizes[size] = fixed_decimals(size, 1) + "pt";
    auto const texts = std::views::values(sizes);
    return { texts.begin(), texts.end() };
}

// All that would change a row. The book's fingerprint knows nothing of its production, nor of what is in a picture's file.
std::uint64_t sweep_key(std::uint64_t fingerprint, CostJob const& job)
{
    auto const& [provider, market, binding, paper, trim, folder, chosen, ink] = job.production;
    auto const catalogue = press::catalogue_file(folder, provider);
    auto const facts = Json::array({ job.trims, job.sizes, job.colour, provider, market, binding, paper, trim, chosen, ink,
        catalogue ? files::stamp(*catalogue) : 0 });
    return fnv1a_64(json_text(facts), fingerprint);
}

Json cost_option_json(CostOption const& option)
{
    return {
        { "trim", option.trim },
        { "type_size", option.type_size },
        { "pages", option.pages },
        { "cost", or_null(option.cost) },
        { "refused", or_null(option.refused) },
        { "current", option.current },
    };
}

}

Result<Json> get_cost(BookContext& context, Texts const& trims, Texts const& sizes, bool colour)
{
    auto const project = TRY(open_project(context));
    auto const design = TRY(project::load_design(project));
    auto const book = TRY(current_book(context, project));
    auto const production = press::production_settings(project, design);
    auto const has_colour = ink::book_has_colour(*book, project.root);

    CostJob const job {
        .count_pages = [book, folder = project.root](Design const& row_design) -> Result<std::uint64_t> {
            auto const outcome = TRY(print::render_print_default(*book, row_design, folder));
            return outcome.pages;
        },
        .design = design,
        .trims = trims.empty() ? usual_trims() : trims,
        .sizes = sizes.empty() ? usual_sizes(project::theme_name(project), design) : sizes,
        .production = production,
        .colour = colour || (has_colour && production.ink == "colour"),
    };
    auto const key = sweep_key(project::fingerprint(*book, project::theme_name(project), design), job);
    auto const progress = cost_progress(context.cost_sweep, key, job);
    if (progress.error)
        return fail(*progress.error);

    auto options = Json::array();
    for (auto const& option : progress.options)
        options.push_back(cost_option_json(option));
    auto const rates = press::rates_line(production, job.colour);
    return Json {
        { "working", progress.working },
        { "done", progress.options.size() },
        { "total", progress.total },
        { "doing", or_null(progress.doing) },
        { "options", std::move(options) },
        { "saving", or_null(progress.saving) },
        { "rates", rates.line },
        { "currency", rates.currency },
        { "has_colour", has_colour },
        { "colour", job.colour },
    };
}

}
