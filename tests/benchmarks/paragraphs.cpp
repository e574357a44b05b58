// How long it takes to break the paragraphs of a whole novel into lines, and to draw a page of them.
#include "tests/typst/small_world.hpp"
#include "tests/typst/text/sample_book.hpp"
#include "typst/svg.hpp"

#include <benchmark/benchmark.h>
#include <oneapi/tbb/parallel_for.h>

namespace {

using namespace folvane::typst;

// Times the breaking of a novel's paragraphs into lines on one thread, on several, and once more
// with filled caches, and then the drawing of one page. The benchmarks differ mainly in where the
// caches live: made inside the loop they start empty in each round, made outside they keep what
// earlier rounds found.
struct Novel {
    TextStyles styles;
    // Built with the styles above, so it must stay below them.
    std::vector<Paragraph> paragraphs = book_paragraphs(styles, book_style());
    SmallWorld world;
    double width = 298.8;
};

void break_novel(benchmark::State& state)
{
    Novel novel;
    for (auto _ : state) {
        Caches caches;
        for (auto const& paragraph : novel.paragraphs)
            benchmark::DoNotOptimize(break_paragraph(paragraph, novel.width, novel.world, caches));
    }
}
BENCHMARK(break_novel)->Unit(benchmark::kMillisecond);

void break_novel_on_all_cores(benchmark::State& state)
{
    Novel novel;
    for (auto _ : state) {
        Caches caches;
        // All threads use the same caches at the same time, so breaking a paragraph has to allow
        // for that.
        tbb::parallel_for(std::size_t { 0 }, novel.paragraphs.size(), [&](std::size_t i) { break_paragraph(novel.paragraphs[i], novel.width, novel.world, caches); });
    }
}
BENCHMARK(break_novel_on_all_cores)->Unit(benchmark::kMillisecond)->UseRealTime();

void break_novel_again(benchmark::State& state)
{
    Novel novel;
    Caches caches;
    // One round before the loop fills the caches, so the loop measures only paragraphs that were
    // broken before.
    for (auto const& paragraph : novel.paragraphs)
        break_paragraph(paragraph, novel.width, novel.world, caches);
    for (auto _ : state)
        for (auto const& paragraph : novel.paragraphs)
            benchmark::DoNotOptimize(break_paragraph(paragraph, novel.width, novel.world, caches));
}
BENCHMARK(break_novel_again)->Unit(benchmark::kMillisecond);

void draw_full_page(benchmark::State& state)
{
    Novel novel;
    Caches caches;
    Frame frame { { 396, 612 } };
    double y = 54;
    for (auto const& paragraph : novel.paragraphs)
        for (auto const& line : break_paragraph(paragraph, novel.width, novel.world, caches)->lines) {
            Item const item { { 54, y }, Group { line.frame } };
            // Lines start at 54 and go down by 15.768, so 32 of them fit: the last is at 542.808,
            // and the next would be at 558.576. The loops still run through the rest of the novel,
            // without adding to the page.
            if (y < 550)
                frame.items.push_back(item);
            y += 15.768;
        }
    Page const page { std::make_shared<Frame const>(std::move(frame)) };
    for (auto _ : state)
        benchmark::DoNotOptimize(draw_svg(page));
}
BENCHMARK(draw_full_page)->Unit(benchmark::kMillisecond);

}

BENCHMARK_MAIN();
