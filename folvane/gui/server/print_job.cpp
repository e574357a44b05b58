/*
 * Counts the pages of the print edition in the background and answers requests from the last
 * result. print_page_count either answers from the slots or starts run_print_job, which leaves its
 * outcome there for a later request. The fingerprint ties the two together: a result only answers
 * for the book and design it was counted from.
 */
#include "base/faults.hpp"
#include "folvane/gui/server/print_slots.hpp"
#include "folvane/printing/print.hpp"

namespace folvane::gui::server {

namespace {

using Clock = std::chrono::steady_clock;
constexpr std::chrono::seconds failure_stands_for { 10 };

Result<std::uint64_t> count_pages(PrintJob const& job)
{
    // Whatever is thrown becomes a failed result. If it got out, run_print_job would not clear
    // `running`, and requests for this fingerprint would go on waiting.
    try {
        auto const outcome = print::render_print_default(*job.book, job.design, job.folder);
        if (!outcome)
            return fail(full_text(outcome.error()));
        return outcome->pages;
    } catch (...) {
        log_fault("counting the pages of the print edition");
        return fail("Folvane hit a bug setting this book. The details are in the log.");
    }
}

void run_print_job(std::shared_ptr<PrintResult> const& slots, PrintJob const& job)
{
    std::lock_guard const one_at_a_time(print::print_lock());
    auto pages = count_pages(job);
    // Taken only after the count, so requests can read the slots meanwhile.
    std::lock_guard const lock(slots->mutex);
    slots->result = { job.fingerprint, std::move(pages), Clock::now() };
    // A newer job may stand here by now: if 7 ends after 8 was asked for, `running` stays 8.
    if (slots->running == job.fingerprint)
        slots->running.reset();
}

}

Result<std::optional<std::uint64_t>> print_page_count(std::shared_ptr<PrintResult> const& slots, PrintJob job)
{
    std::lock_guard const lock(slots->mutex);
    auto const fingerprint = job.fingerprint;
    if (auto const& known = slots->result; known && known->fingerprint == fingerprint) {
        // A page count holds without a time limit. A failure that is too old falls through and
        // starts a new job.
        if (known->pages)
            return *known->pages;
        if (Clock::now() - known->ended <= failure_stands_for)
            return fail(known->pages.error());
    }
    if (slots->running != fingerprint) {
        in_background("counting pages", [slots, job = std::move(job)] { run_print_job(slots, job); });
        slots->running = fingerprint;
    }
    return std::nullopt;
}

std::optional<std::uint64_t> known_page_count(PrintResult& slots, std::uint64_t fingerprint)
{
    std::lock_guard const lock(slots.mutex);
    auto const& known = slots.result;
    // A failure counts as not known.
    return known && known->fingerprint == fingerprint && known->pages ? std::optional(*known->pages) : std::nullopt;
}

}
