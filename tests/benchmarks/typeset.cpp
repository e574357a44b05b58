// How long a whole novel takes: for the first time, and again in the same run with another gap before one paragraph.
#include "tests/typst/chapter_source.hpp"
#include "tests/typst/small_world.hpp"
#include "typst/compile.hpp"

#include <benchmark/benchmark.h>

namespace {

using namespace folvane::typst;

void set_novel(benchmark::State& state)
{
    SmallWorld const world(sample_novel(FOLVANE_SOURCE));
    for (auto _ : state)
        benchmark::DoNotOptimize(compile(world));
}
BENCHMARK(set_novel)->Unit(benchmark::kMillisecond)->UseRealTime();

void set_novel_again(benchmark::State& state)
{
    auto const novel = sample_novel(FOLVANE_SOURCE);
    SharedWork const work;
    benchmark::DoNotOptimize(compile(SmallWorld(novel)));
    auto paragraph = 0;
    for (auto _ : state)
        benchmark::DoNotOptimize(compile(SmallWorld(with_gaps(novel, "\"" + std::to_string(10 * ++paragraph) + "\": 12.00"))));
}
BENCHMARK(set_novel_again)->Unit(benchmark::kMillisecond)->UseRealTime();

}
BENCHMARK_MAIN();
