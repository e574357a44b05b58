// The novel's export beside its two writers alone, and the requests that tell of its files.
#include "base/time.hpp"
#include "folvane/printing/print.hpp"
#include "folvane/project/details.hpp"
#include "folvane/project/output_folder.hpp"
#include "folvane/release/formats.hpp"
#include "folvane/render/epub.hpp"
#include "tests/benchmarks/novel.hpp"
#include "tests/wait_until.hpp"

namespace folvane {
namespace {

// Times a build of both formats through the API against direct calls of the two writers, then the
// answers to three requests made after such a build. The direct calls load the book, the design
// and the printer's options before the loop, so the export's extra time is what the server does
// around the writing.
void export_both(benchmark::State& state, Novel const& novel) { novel.post(state, "/api/build", { { "formats", { "epub", "pdf" } } }); }

void the_two_writers(benchmark::State& state)
{
    Novel const novel;
    auto const project = project::open(novel.folder).value();
    auto const book = project::load_book(project).value();
    auto const design = project::load_design(project).value();
    auto const options = print::options_from_profile(printer::load_printer_profile(project), project.root).value();
    for (auto _ : state) {
        render::epub::write_epub(book, design, project.root, project.root / "build/a.epub", now()).value();
        print::render_print(book, design, project.root / "build/a.pdf", project.root, print::physical_memory(), options).value();
    }
}
// The library's usual CPU time is that of the calling thread. These two settings count the work of
// the other threads too, and base the result on the time on the clock.
BENCHMARK(the_two_writers)->Iterations(3)->Unit(benchmark::kMillisecond)->UseRealTime()->MeasureProcessCPUTime();

void the_export(benchmark::State& state)
{
    Novel const novel;
    for (auto _ : state)
        export_both(state, novel);
}
BENCHMARK(the_export)->Iterations(3)->Unit(benchmark::kMillisecond)->UseRealTime()->MeasureProcessCPUTime();

// The first requests for the publish view are answered while the book is being set.
void ask_after_an_export(benchmark::State& state, std::string_view path)
{
    Novel const novel;
    // One build outside the loop gives the requests files to tell of.
    export_both(state, novel);
    auto const title = project::read_metadata(project::open(novel.folder).value()).value().title;
    // The build above asked for two formats only. An empty file under the cover's name stands in
    // for the third, so the title has to be read first to get that name.
    files::write(novel.folder / "build" / formats::built_file_name(title, formats::Format::Cover), "").value();
    for (auto _ : state)
        novel.ask(state, path);
    // Jobs may still be running when the loop ends. They are waited for while the novel still
    // exists, and so that they don't run into the next measurement.
    wait_for_jobs();
}
BENCHMARK_CAPTURE(ask_after_an_export, built, "/api/built")->Iterations(20)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ask_after_an_export, check, "/api/check")->Iterations(20)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ask_after_an_export, publish, "/api/publish")->Iterations(20)->Unit(benchmark::kMillisecond);

}
}

BENCHMARK_MAIN();
