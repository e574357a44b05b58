// A wraparound of 3,635 × 2,625 pixels becomes a cover and the ebook's front: as PDF/X-3 (0) and as PDF/X-1a (1).
#include "folvane/printing/cover.hpp"
#include "base/files.hpp"
#include "base/scratch_folder.hpp"

#include <benchmark/benchmark.h>

namespace folvane {
namespace {

void make_a_wraparound(benchmark::State& state)
{
    auto const scratch = scratch_folder("benchmark", "cover").value();
    auto const& folder = scratch.path();
    Pixels photo { { 3635, 2625 }, 3 };
    // A slope across the columns, a tint by channel and row, and noise of 0 to 7 from the top
    // three bits of a product. The sum can reach 378, which the cast wraps to 122.
    for (std::uint32_t at = 0; at < 3635 * 2625 * 3; ++at)
        photo.samples.push_back(static_cast<std::uint8_t>(at / 3 % 3635 / 20 + at % 3 * (at / 300'000) + (at * 2654435761u >> 29)));
    files::write(folder / "wrap.jpg", write_jpeg(photo, 90).value()).value();
    files::write(folder / "book.toml", "[cover]\nwrap = 'wrap.jpg'\n").value();

    auto const project = project::open(folder).value();
    auto const design = project::load_design(project).value();
    auto sheet = cover::read_cover_sheet(project, {}, design, 346).value();
    // The sheet is changed after it was read, so both runs share all other settings.
    if (state.range(0) == 1)
        sheet.profile.file.write = render::PdfxStandard::X1a;
    // Only making the cover is timed, and each round writes to the same path.
    for (auto _ : state)
        cover::cover_wraparound(sheet, { "A Title" }, design, folder / "build/cover.pdf", folder).value();
}
BENCHMARK(make_a_wraparound)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond)->UseRealTime();

}
}

BENCHMARK_MAIN();
