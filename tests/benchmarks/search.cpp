// A search runs while its words are still being typed.
#include "folvane/gui/server/context.hpp"
#include "folvane/gui/server/editing.hpp"

#include <benchmark/benchmark.h>
#include <nlohmann/json.hpp>

namespace {

using namespace folvane::gui::server;

// Times a search through a whole novel and the counting of its words. Both ask one context that
// lives until the program ends, so whatever it keeps from one round serves the next.
BookContext& a_novel()
{
    static BookContext context;
    context.folder = FOLVANE_SOURCE "/tests/data/books/sherlock";
    return context;
}

void search(benchmark::State& state, char const* words)
{
    for (auto _ : state)
        benchmark::DoNotOptimize(search_book(a_novel(), words).value());
}
// One search has finds to gather throughout; the other pays for looking alone.
BENCHMARK_CAPTURE(search, everywhere, "th")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(search, nowhere, "zeppelin")->Unit(benchmark::kMillisecond);

void count_words(benchmark::State& state)
{
    for (auto _ : state)
        benchmark::DoNotOptimize(get_stats(a_novel()).value());
}
BENCHMARK(count_words)->Unit(benchmark::kMillisecond);

}

BENCHMARK_MAIN();
