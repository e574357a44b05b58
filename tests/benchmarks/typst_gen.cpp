// Writing the source of a whole novel. It happens at every step of page balancing, so it must not be felt.
#include "folvane/render/typst_gen.hpp"
#include "base/files.hpp"
#include "folvane/import/markdown.hpp"

#include <benchmark/benchmark.h>

namespace folvane::render::typst_gen {

static ir::Book novel()
{
    ir::Book book { .meta = { .title = "The Adventures of Sherlock Holmes" } };
    auto const files = files::read_dir(FOLVANE_SOURCE "/tests/data/books/sherlock/manuscript");
    for (auto const& file : *files)
        book.sections.push_back({ .id = file.stem().string(), .title = file.stem().string(), .blocks = import::markdown::read(*files::read(file)) });
    return book;
}

static void generate_novel(benchmark::State& state)
{
    auto const book = novel();
    auto const design = *theme::load("athenaeum");
    for (auto _ : state)
        benchmark::DoNotOptimize(generate({ book, design, ".", "." }));
}
BENCHMARK(generate_novel)->Unit(benchmark::kMillisecond);

}

BENCHMARK_MAIN();
