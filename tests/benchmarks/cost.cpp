// The screen “Print cost” on a novel. Fifteen sizes have 8 s, and 5 % more than the renders alone; the first row has 1 s,
// a question meanwhile 20 ms, and one estimate 0.5 ms.
#include "folvane/gui/server/context.hpp"
#include "folvane/gui/server/publishing.hpp"
#include "folvane/printing/press.hpp"
#include "folvane/printing/print.hpp"

#include <algorithm>
#include <benchmark/benchmark.h>
#include <nlohmann/json.hpp>

namespace {

using namespace folvane;
using Clock = std::chrono::steady_clock;

constexpr auto novel = FOLVANE_SOURCE "/tests/data/books/sherlock";

double milliseconds_since(Clock::time_point start) { return std::chrono::duration<double, std::milli>(Clock::now() - start).count(); }

void whole_sweep(benchmark::State& state)
{
    // One time for each question over the whole sweep, so that the median can be taken at the end.
    std::vector<double> questions;
    for (auto _ : state) {
        // A new context for each round, so that no round finds the rows of the one before in it.
        gui::server::BookContext context;
        context.folder = novel;
        auto const start = Clock::now();
        // Each call answers with the state of the work so far, so the loop asks again until
        // nothing is working. The pause also follows the last answer and can add 100 ms to the
        // sweep.
        for (auto working = true; working; std::this_thread::sleep_for(std::chrono::milliseconds(100))) {
            auto const asked = Clock::now();
            auto const answer = gui::server::get_cost(context, {}, {}, false).value();
            questions.push_back(milliseconds_since(asked));
            // try_emplace keeps the first value, so later answers do not overwrite the time of the
            // first row.
            if (answer["done"] > 0)
                state.counters.try_emplace("first_row_ms", milliseconds_since(start));
            working = answer["working"];
        }
    }
    std::ranges::sort(questions);
    // The median: of 81 sorted times, the one at index 40. A single slow answer hardly moves it.
    state.counters["question_ms"] = questions[questions.size() / 2];
}
BENCHMARK(whole_sweep)->Unit(benchmark::kSecond)->MeasureProcessCPUTime()->Iterations(1);

// Five trims by three type sizes, rendered one after another without the server: the measure for
// what the sweep adds. The design is changed in place, and both values are set anew before each
// render.
void fifteen_renders_alone(benchmark::State& state)
{
    auto const project = project::open(novel).value();
    auto const book = project::load_book(project).value();
    auto design = project::load_design(project).value();
    for (auto _ : state) {
        for (std::string const trim : { "5x8in", "5.25x8in", "5.5x8.5in", "6x9in", "6.14x9.21in" }) {
            for (std::string const size : { "10.3pt", "10.8pt", "11.3pt" }) {
                theme::set_at_path(design, "page.trim", { trim });
                theme::set_at_path(design, "type.size", { size });
                print::render_print_default(book, design, project.root).value();
            }
        }
    }
}
BENCHMARK(fifteen_renders_alone)->Unit(benchmark::kSecond)->MeasureProcessCPUTime()->Iterations(1);

void estimate_at_lulu(benchmark::State& state)
{
    press::Production const production { .provider = "lulu", .trim = "6x9in" };
    // DoNotOptimize keeps the compiler from dropping an estimate that nobody reads.
    for (auto _ : state)
        benchmark::DoNotOptimize(press::estimate(production, 200, false).value());
}
BENCHMARK(estimate_at_lulu)->Unit(benchmark::kMicrosecond);

}

BENCHMARK_MAIN();
