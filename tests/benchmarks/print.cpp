// The print file of a novel beside its mere typesetting, the conversion to PDF/X alone, and photographs into inks.
#include "folvane/printing/print.hpp"
#include "base/files.hpp"
#include "base/scratch_folder.hpp"
#include "folvane/printing/book_pictures.hpp"
#include "folvane/printing/separate.hpp"
#include "folvane/render/pdf.hpp"

#include <benchmark/benchmark.h>

#include <random>
#include <sys/resource.h>

namespace folvane::print {

namespace {

// Times the making of a novel's print file against its parts: the typesetting alone, the
// conversion of a finished PDF, and the separation of photographs into inks. The first three
// benchmarks load the novel before their loops, so reading it is not timed. The fields are
// initialised from top to bottom and later ones use earlier ones, so their order must stay.
struct Novel {
    project::Project project = project::open(FOLVANE_SOURCE "/tests/data/books/sherlock").value();
    ir::Book book = project::load_book(project).value();
    Design design = project::load_design(project).value();
    PrintOptions options = options_from_profile(printer::load_printer_profile(project), project.root).value();
    ScratchFolder scratch = scratch_folder("benchmark", "print").value();
    Path output = scratch.path() / "book.pdf";
};

void typeset(benchmark::State& state)
{
    Novel const novel;
    for (auto _ : state)
        render::pdf::typeset_book(novel.book, novel.design, novel.project.root).value();
}

void build(benchmark::State& state)
{
    Novel const novel;
    for (auto _ : state)
        render_print(novel.book, novel.design, novel.output, novel.project.root, physical_memory(), novel.options).value();
}

// The plain PDF is made and read back before the loop, with default options, so the loop times the
// conversion alone.
void convert_and_check(benchmark::State& state)
{
    Novel const novel;
    render_print(novel.book, novel.design, novel.output, novel.project.root, physical_memory(), {}).value();
    auto const exported = files::read(novel.output).value();
    for (auto _ : state)
        render::pdfx::convert_to_pdfx(exported, { .intent = novel.options.intent }).value();
}

// Twelve megapixels of slopes with grain on them.
std::string photograph()
{
    Pixels pixels { { 4000, 3000 }, 3 };
    // The default seed gives the same grain, and so the same JPEG, in every run.
    std::minstd_rand grain;
    for (unsigned y = 0; y < pixels.size.height; ++y) {
        for (unsigned x = 0; x < pixels.size.width; ++x) {
            // The sums stay within a byte: 3999 / 17 = 235, 2999 / 13 = 230 and 6998 / 30 = 233,
            // plus at most 15 of grain.
            for (auto const slope : { x / 17, y / 13, (x + y) / 30 })
                pixels.samples.push_back(static_cast<std::uint8_t>(slope + grain() % 16));
        }
    }
    return write_jpeg(pixels, 90).value();
}

void photographs_into_inks(benchmark::State& state)
{
    auto const scratch = scratch_folder("benchmark", "inks").value();
    files::write(scratch.path() / "photo.jpg", photograph()).value();
    std::vector<std::string> const sources(static_cast<std::size_t>(state.range(0)), "photo.jpg");
    auto const in_inks = [](Path const& picture, Path const& folder) { return separate::separate_picture(picture, folder, separate::carried_profile(), {}); };
    for (auto _ : state)
        book_pictures::make_copies(sources, scratch.path(), scratch.path() / "inks", in_inks).value();
    // This is the peak of the whole process and never falls, so earlier benchmarks count in it.
    // Linux gives kilobytes, hence the division by 1024.
    rusage usage {};
    getrusage(RUSAGE_SELF, &usage);
    state.counters["most_megabytes"] = static_cast<double>(usage.ru_maxrss / 1024);
}

// Processor time is summed over the threads of the process, while real time decides how many
// rounds are run.
void by_both_clocks(benchmark::internal::Benchmark* run) { run->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime(); }

BENCHMARK(typeset)->Apply(by_both_clocks);
BENCHMARK(build)->Apply(by_both_clocks);
BENCHMARK(convert_and_check)->Apply(by_both_clocks);
BENCHMARK(photographs_into_inks)->Arg(1)->Arg(20)->Apply(by_both_clocks);

}

}

BENCHMARK_MAIN();
