/*
 * Prices a book at each pair of trim and type size on a background thread, while callers poll a
 * shared record for how far it has come. A new key makes cost_progress start a job; the thread
 * then measures row after row and passes each change through a Reporter, which takes the record's
 * mutex. Rows stand in the order of the sweep until conclude sorts them, so only a finished record
 * has the cheapest first.
 */
#include "folvane/gui/server/publishing/cost_sweep.hpp"

#include "base/faults.hpp"
#include "folvane/printing/print.hpp"

#include <algorithm>
#include <cmath>
#include <utility>

namespace folvane::gui::server {

namespace {

// A sweep's way to the record. A sweep is stopped under the record's lock, so not one word of it arrives afterwards.
struct Reporter {
    // Shared, so the record lives as long as the thread that reports to it.
    std::shared_ptr<CostSweep> record;
    std::stop_token stop;

    bool operator()(auto const& change) const // false when the sweep is over
    {
        std::lock_guard const lock(record->mutex);
        if (!stop.stop_requested())
            change(record->progress);
        return !stop.stop_requested();
    }
};

// The sizes come from a request, like those of a file from its author.
Result<void> set_size(Design& design, std::string_view key, std::string const& size)
{
    auto value = theme::in_its_kind(key, { size });
    if (!value)
        return fail("“" + size + "” is no size.");
    theme::set_at_path(design, key, *std::move(value));
    return {};
}

// A size that cannot be set or counted ends the sweep, but a refused price only marks its row.
Result<CostOption> measure(CostJob const& job, std::string const& trim, std::string const& size)
{
    auto design = job.design;
    auto const setting = "setting the book at " + trim + ", " + size;
    TRY(in_context(setting, set_size(design, "page.trim", trim)));
    TRY(in_context(setting, set_size(design, "type.size", size)));
    auto const pages = TRY(in_context(setting, job.count_pages(design)));

    CostOption option { .trim = trim, .type_size = size, .pages = pages };
    option.current = trim == theme::text(job.design, "page.trim") && size == current_type_size(job.design);
    auto production = job.production;
    production.trim = trim;
    if (auto const price = press::estimate(production, pages, job.colour); !price)
        option.refused = price.error().message;
    else if (std::isfinite(price->cost)) // TOML has "inf" and "nan"
        option.cost = price->cost;
    return option;
}

// Priced rows come first, cheapest leading; two without a price go by pages. So 4.10, none and
// 3.80 become 3.80, 4.10, none.
bool comes_before(CostOption const& one, CostOption const& other)
{
    if (one.cost && other.cost)
        return *one.cost < *other.cost;
    return one.cost || other.cost ? one.cost.has_value() : one.pages < other.pages;
}

void conclude(CostProgress& progress)
{
    auto& options = progress.options;
    std::ranges::stable_sort(options, comes_before);
    // If the current row has a price, the front row has one too, since priced rows sort first. At
    // 4.10 against 3.80 the saving is 0.30.
    if (auto const current = std::ranges::find_if(options, &CostOption::current); current != options.end() && current->cost)
        progress.saving = *current->cost - *options.front().cost;
    progress.working = false;
    progress.doing.reset();
}

Result<void> cost_sweep(CostJob const& job, Reporter const& report)
{
    // Held for the whole sweep, so a new sweep waits until the stopped one has finished its row.
    std::lock_guard const lock(print::print_lock());
    for (auto const& trim : job.trims) {
        for (auto const& size : job.sizes) {
            if (!report([&](CostProgress& progress) { progress.doing = trim + ", " + size; }))
                return {};
            auto const option = TRY(measure(job, trim, size));
            report([&](CostProgress& progress) { progress.options.push_back(option); });
        }
    }
    report(conclude);
    return {};
}

void run_cost_job(CostJob const& job, Reporter const& report)
{
    Result<void> outcome;
    try {
        outcome = cost_sweep(job, report);
    } catch (...) {
        log_fault("pricing a book");
        outcome = fail("Folvane hit a bug setting the book. Nothing was written. The details are in the log.");
    }
    if (!outcome)
        report([&](CostProgress& progress) { progress = { .error = full_text(outcome.error()) }; });
}

}

std::string current_type_size(Design const& design) { return std::string(theme::text(design, "type.size")); }

CostProgress cost_progress(std::shared_ptr<CostSweep> const& record, std::uint64_t key, CostJob job)
{
    std::lock_guard const lock(record->mutex);
    if (record->key != key && !record->closed) {
        auto const total = job.trims.size() * job.sizes.size();
        std::stop_source stop;
        // The new thread cannot report before the fresh progress is stored below, because its
        // Reporter needs the mutex held here.
        in_background("pricing a book", [job = std::move(job), report = Reporter { record, stop.get_token() }] { run_cost_job(job, report); });
        std::exchange(record->stop, stop).request_stop();
        record->key = key;
        record->progress = { .working = true, .total = total };
    }
    if (record->progress.error)
        record->key.reset();
    return record->progress;
}

}
