// A book is loaded again after every save, so about once a second while its author writes.
#include "folvane/project.hpp"

#include <benchmark/benchmark.h>

namespace {

using namespace folvane;

// Times two steps on the novel in the source folder: loading the book from its files, and taking
// the fingerprint of a book and design that are already loaded. The project is opened before the
// loops, so that isn't counted.
void load_a_novel(benchmark::State& state)
{
    auto const project = project::open(FOLVANE_SOURCE "/tests/data/books/sherlock").value();
    for (auto _ : state)
        benchmark::DoNotOptimize(project::load_book(project).value());
}
BENCHMARK(load_a_novel)->Unit(benchmark::kMillisecond)->UseRealTime();

void take_its_fingerprint(benchmark::State& state)
{
    auto const project = project::open(FOLVANE_SOURCE "/tests/data/books/sherlock").value();
    auto const book = project::load_book(project).value();
    auto const design = project::load_design(project).value();
    // The result is handed to the library, because the compiler could otherwise drop a call whose
    // value nobody uses.
    for (auto _ : state)
        benchmark::DoNotOptimize(project::fingerprint(book, "athenaeum", design));
}
BENCHMARK(take_its_fingerprint)->Unit(benchmark::kMillisecond);

}

BENCHMARK_MAIN();
