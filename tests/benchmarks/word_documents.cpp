// A Word chapter is read at every load of its book, and a whole novel while its author waits for the new book.
#include "base/base64.hpp"
#include "base/files.hpp"
#include "base/zip.hpp"
#include "folvane/gui/server/context.hpp"
#include "folvane/gui/server/editing.hpp"
#include "folvane/import/docx.hpp"

#include <benchmark/benchmark.h>
#include <nlohmann/json.hpp>
#include <unistd.h>

namespace {

using namespace folvane;

// Times the reading of a Word novel, the making of a book from it, and the report on that import.
// The sample is unpacked and packed again, with its text repeated on request; all of this happens
// before the timed loops.
std::string novel(std::int64_t times = 1)
{
    auto const bytes = files::read(FOLVANE_SOURCE "/tests/data/documents/sherlock.docx").value();
    auto const archive = zip::Reader::open(bytes).value();
    std::vector<zip::Member> members;
    for (auto const& name : archive.names()) {
        auto& xml = members.emplace_back(name, archive.read(name, 10'000'000).value()).bytes;
        if (name != "word/document.xml")
            continue;
        // The body runs from the first plain paragraph to the last section properties, which must
        // stay behind the text. Asked for 10 times, the loop inserts 9 copies beside the one that
        // is there.
        auto const begin = xml.find("<w:p>");
        auto const body = xml.substr(begin, xml.rfind("<w:sectPr") - begin);
        for (auto copies = times; copies > 1; --copies)
            xml.insert(begin, body);
    }
    return zip::write(members).value();
}

void read_a_novel(benchmark::State& state)
{
    auto const bytes = novel(state.range(0));
    for (auto _ : state)
        benchmark::DoNotOptimize(import::docx::read_docx(bytes).value());
}
BENCHMARK(read_a_novel)->Arg(1)->Arg(10)->Unit(benchmark::kMillisecond);

struct Shelf {
    // The members are ready before this body runs, so the folder's name is already set.
    Shelf() { context.folder = folder / "open"; }
    ~Shelf() { std::filesystem::remove_all(folder); }

    files::Path start_book() { return gui::server::new_book(context, request).value().at("path").get<std::string>(); }

    // The process number keeps two runs at the same time out of each other's folder.
    files::Path folder = std::filesystem::temp_directory_path() / ("folvane-benchmark-" + std::to_string(getpid()));
    Json request = { { "title", "Novel" }, { "name", "novel.docx" }, { "from", encode_base64(novel()) } };
    gui::server::BookContext context;
};

void start_a_book(benchmark::State& state)
{
    Shelf shelf;
    for (auto _ : state)
        shelf.start_book();
}
// The books pile up on disk until the shelf goes, so the rounds are fixed at ten.
BENCHMARK(start_a_book)->Iterations(10)->Unit(benchmark::kMillisecond);

void tell_how_it_was_read(benchmark::State& state)
{
    Shelf shelf;
    // The report is asked of the open book, so the context must first point at the imported one.
    shelf.context.folder = shelf.start_book();
    for (auto _ : state)
        benchmark::DoNotOptimize(gui::server::get_import(shelf.context).value());
}
BENCHMARK(tell_how_it_was_read)->Unit(benchmark::kMillisecond);

}

BENCHMARK_MAIN();
