// How long it takes to read the chapters of a whole book, and to save one after a word has changed.
#include "base/files.hpp"
#include "folvane/chapter.hpp"
#include "folvane/import/markdown.hpp"

#include <benchmark/benchmark.h>

#include <algorithm>

namespace {

using namespace folvane;

std::vector<std::string> chapters()
{
    auto const paths = files::read_dir(FOLVANE_SOURCE "/tests/data/books/sherlock/manuscript");
    std::vector<std::string> texts;
    for (auto const& path : *paths)
        texts.push_back(*files::read(path));
    return texts;
}

void read_twelve_chapters(benchmark::State& state)
{
    auto const texts = chapters();
    for (auto _ : state) {
        for (auto const& text : texts)
            benchmark::DoNotOptimize(import::markdown::read(text));
    }
}
BENCHMARK(read_twelve_chapters)->Unit(benchmark::kMillisecond);

void save_one_changed_word(benchmark::State& state)
{
    auto const texts = chapters();
    // The longest chapter, so the time is that of the most text to rewrite.
    auto const& text = *std::ranges::max_element(texts, {}, &std::string::size);
    auto blocks = import::markdown::read(text);
    // Replaces the middle block, number 50 of 101. It has to be a paragraph, or std::get throws.
    std::get<ir::Para>(blocks[blocks.size() / 2].kind).c = { { ir::Str { "Another word." } } };
    // The text and the blocks stay as they are, so each round does the same work. Reading the
    // result back is part of the measured time, and a change that was lost ends the benchmark with
    // an error.
    for (auto _ : state) {
        auto written = chapter::rewrite(text, blocks);
        if (!chapter::says_the_same(blocks, import::markdown::read(written)))
            state.SkipWithError("The chapter does not hold the change.");
    }
}
BENCHMARK(save_one_changed_word)->Unit(benchmark::kMillisecond);

}

BENCHMARK_MAIN();
