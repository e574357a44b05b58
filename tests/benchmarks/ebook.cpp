// The ebook of a novel, and the copy of a photograph of twelve million pixels.
#include "base/files.hpp"
#include "folvane/project.hpp"
#include "folvane/release/screen.hpp"
#include "folvane/render/epub.hpp"

#include <benchmark/benchmark.h>
#include <random>

namespace {

using namespace folvane;

// Times the writing of a whole novel as an ebook, and the making of screen pictures from one large
// photograph. Both benchmarks put their files in this one folder under the system's temporary
// folder and remove it after their loop.
auto const folder = std::filesystem::temp_directory_path() / "folvane-benchmark-ebook";

void ebook_of_a_novel(benchmark::State& state)
{
    auto const project = project::open(FOLVANE_SOURCE "/tests/data/books/sherlock").value();
    auto const book = project::load_book(project).value();
    auto const design = project::load_design(project).value();
    for (auto _ : state)
        render::epub::write_epub(book, design, project.root, folder / "novel.epub", {}).value();
    std::filesystem::remove_all(folder);
}
BENCHMARK(ebook_of_a_novel)->Unit(benchmark::kMillisecond);

void copy_of_a_photograph(benchmark::State& state)
{
    Pixels photograph { { 4000, 3000 }, 3 };
    std::minstd_rand grain;
    // A slope from left to right with noise on it. A row has 4000 * 3 = 12000 samples, so the
    // slope runs from 0 to 199 and the noise adds up to 31; the highest sum, 230, still fits a
    // byte. The generator keeps its default seed, so the picture is the same in each run.
    for (std::size_t sample = 0; sample < 4000 * 3000 * 3; ++sample)
        photograph.samples.push_back(static_cast<std::uint8_t>(sample % 12000 / 60 + grain() % 32));
    files::write_inside(folder, "photo.jpg", write_jpeg(photograph, 92).value()).value();
    std::string const sources[] = { "photo.jpg" };
    for (auto _ : state)
        screen::screen_pictures(sources, folder, theme::defaults(), folder);
    std::filesystem::remove_all(folder);
}
BENCHMARK(copy_of_a_photograph)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();

}

BENCHMARK_MAIN();
