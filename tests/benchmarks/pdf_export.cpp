// Writing the PDF of a whole novel from its laid-out pages: the wait between "Export" and the file.
#include "folvane/project.hpp"
#include "folvane/render/pdf.hpp"
#include "pdf_export/convert.hpp"

#include <benchmark/benchmark.h>

namespace folvane::pdf_export {

static void export_novel(benchmark::State& state)
{
    auto const project = project::open(FOLVANE_SOURCE "/tests/data/books/sherlock").value();
    auto const novel = render::pdf::typeset_book(project::load_book(project).value(), project::load_theme(project, std::nullopt).value(), project.root).value();
    std::size_t size = 0;
    for (auto _ : state)
        size = convert::export_document(novel.document, {}).value().size();
    state.counters["kB"] = static_cast<double>(size) / 1000;
}
BENCHMARK(export_novel)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();

}

BENCHMARK_MAIN();
