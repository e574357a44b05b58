// The design screen on a novel. Its answer has 30 ms, a change 20 ms, a chapter in the new design 100 ms, the gallery
// 200 ms, and the spreads 50 ms more than the render alone.
#include "folvane/printing/print.hpp"
#include "tests/benchmarks/novel.hpp"

namespace {

using namespace folvane;

// Times the requests of the design screen through the API handler in the same process, with the
// print renderer alone beside them for comparison. The benchmarks work on copies of the novel of
// their own, made before the loop starts. Here one request goes ahead of the loop, so the work
// that only a first answer needs stays out of the time.
void answer(benchmark::State& state, std::string_view path)
{
    Novel const novel;
    novel.ask(state, path);
    for (auto _ : state)
        novel.ask(state, path);
}
BENCHMARK_CAPTURE(answer, design, "/api/design")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(answer, gallery, "/api/gallery")->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();
BENCHMARK_CAPTURE(answer, spreads, "/api/spreads")->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->Iterations(3);

void render_alone(benchmark::State& state)
{
    Novel const novel;
    auto const project = project::open(novel.folder).value();
    auto const book = project::load_book(project).value();
    auto const design = project::load_design(project).value();
    for (auto _ : state)
        print::render_print_default(book, design, project.root).value();
}
BENCHMARK(render_alone)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->Iterations(3);

void change_the_size(Novel const& novel, benchmark::State& state)
{
    // Static, so the count goes on when the library calls a benchmark again with more iterations.
    // The closing 1 keeps the sizes apart: counts 1, 10 and 100 give 10.11pt, 10.101pt and
    // 10.1001pt, where without it all three would be 10.1pt.
    static int changes = 0;
    novel.post(state, "/api/design", { { "key", "type.size" }, { "value", "10." + std::to_string(++changes % 1000) + "1pt" } });
}

void change(benchmark::State& state)
{
    Novel const novel;
    for (auto _ : state)
        change_the_size(novel, state);
}
BENCHMARK(change)->Unit(benchmark::kMillisecond);

void chapter_in_a_new_design(benchmark::State& state)
{
    Novel const novel;
    for (auto _ : state) {
        // The change of design is needed to make the preview new, but only the preview is to be
        // timed.
        state.PauseTiming();
        change_the_size(novel, state);
        state.ResumeTiming();
        novel.ask(state, "/api/preview", "device=print&alone=1&source=006-the-man-with-the-twisted-lip.md");
    }
}
BENCHMARK(chapter_in_a_new_design)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();

}

BENCHMARK_MAIN();
