// GET /api/check on a novel has 25 ms, and a book ten times as long twelve times that. With a hundred photographs the
// first check has 3 s and 500 MB, the next 40 ms.
#include "base/pictures.hpp"
#include "tests/benchmarks/novel.hpp"

#include <sys/resource.h>

namespace {

using namespace folvane;

void check_again(benchmark::State& state, Novel const& novel)
{
    novel.ask(state, "/api/check");
    for (auto _ : state)
        novel.ask(state, "/api/check");
}

void novels(benchmark::State& state)
{
    Novel const novel;
    auto const chapters = files::read_dir(novel.folder / "manuscript").value();
    for (auto copy = 1; copy < state.range(); ++copy)
        for (auto const& chapter : chapters)
            std::filesystem::copy(chapter, chapter.parent_path() / (std::to_string(copy) + chapter.filename().string()));
    check_again(state, novel);
}
BENCHMARK(novels)->Arg(1)->Arg(10)->Unit(benchmark::kMillisecond);

// Grey, but stored as RGB: each must be decoded and looked at to its last pixel.
void add_photographs(Novel const& novel)
{
    Pixels pixels { .size = { 3000, 2000 }, .channels = 3 };
    for (std::uint32_t at = 0; at < 3000 * 2000; ++at)
        pixels.samples.insert(pixels.samples.end(), 3, static_cast<std::uint8_t>(at % 3000 / 16 + (at * at * 2654435761u >> 28)));
    auto const photograph = write_jpeg(pixels, 85).value();
    std::string chapter = "# Photographs\n\n";
    for (auto number = 0; number < 100; ++number) {
        auto const name = std::to_string(number) + ".jpg";
        files::write(novel.folder / name, photograph).value();
        chapter += "![A view](" + name + ")\n\n";
    }
    files::write(novel.folder / "manuscript/photographs.md", chapter).value();
}

void photographs_first(benchmark::State& state)
{
    Novel const novel;
    add_photographs(novel);
    for (auto _ : state)
        novel.ask(state, "/api/check");
    rusage used {};
    getrusage(RUSAGE_SELF, &used);
    state.counters["peak_mb"] = static_cast<double>(used.ru_maxrss) / 1024;
}
BENCHMARK(photographs_first)->Unit(benchmark::kSecond)->MeasureProcessCPUTime()->Iterations(1);

void photographs_again(benchmark::State& state)
{
    Novel const novel;
    add_photographs(novel);
    check_again(state, novel);
}
BENCHMARK(photographs_again)->Unit(benchmark::kMillisecond)->Iterations(20);

}

BENCHMARK_MAIN();
