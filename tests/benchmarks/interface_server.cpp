// What a book window asks for after every save, so about once a second while its author writes. The state of a novel
// has 20 ms when nothing changed and 200 ms after one chapter did.
#include "tests/benchmarks/novel.hpp"

namespace {

using namespace folvane;

void state_of_an_unchanged_novel(benchmark::State& state)
{
    Novel const novel;
    novel.ask(state, "/api/state");
    for (auto _ : state)
        novel.ask(state, "/api/state");
}
BENCHMARK(state_of_an_unchanged_novel)->Unit(benchmark::kMillisecond);

// It has 20 ms.
void ebook_preview(benchmark::State& state)
{
    Novel const novel;
    novel.ask(state, "/api/state");
    for (auto _ : state)
        novel.ask(state, "/api/preview", "device=kindle&source=006-the-man-with-the-twisted-lip.md");
}
BENCHMARK(ebook_preview)->Unit(benchmark::kMillisecond);

void state_after_a_save(benchmark::State& state)
{
    Novel const novel;
    for (auto _ : state) {
        state.PauseTiming();
        novel.save_a_chapter();
        state.ResumeTiming();
        novel.ask(state, "/api/state");
    }
}
BENCHMARK(state_after_a_save)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();

void chapter_set_alone_after_a_save(benchmark::State& state)
{
    Novel const novel;
    for (auto _ : state) {
        state.PauseTiming();
        novel.save_a_chapter();
        state.ResumeTiming();
        novel.ask(state, "/api/preview", "device=print&alone=1&source=006-the-man-with-the-twisted-lip.md");
    }
}
BENCHMARK(chapter_set_alone_after_a_save)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();

void pages_of_a_book_that_is_set(benchmark::State& state)
{
    Novel const novel;
    novel.ask(state, "/api/preview", "device=print&alone=1");
    for (auto _ : state)
        novel.ask(state, "/api/preview", "device=print&source=006-the-man-with-the-twisted-lip.md&at=At+the+foot+of+the+stairs");
}
BENCHMARK(pages_of_a_book_that_is_set)->Unit(benchmark::kMillisecond);

}

BENCHMARK_MAIN();
