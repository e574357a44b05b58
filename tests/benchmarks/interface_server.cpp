// What a book window asks for after every save, so about once a second while its author writes. The state of a novel
// has 20 ms when nothing changed and 200 ms after one chapter did.
#include "base/files.hpp"
#include "folvane/gui/server.hpp"
#include "folvane/gui/server/context.hpp"

#include <benchmark/benchmark.h>

namespace {

using namespace folvane;
using gui::server::BookContext;

// A copy of the novel, and a window's state without the window's threads.
struct Novel {
    Novel()
    {
        std::filesystem::remove_all(folder);
        std::filesystem::copy(FOLVANE_SOURCE "/tests/data/books/sherlock", folder, std::filesystem::copy_options::recursive);
        context->folder = files::canonicalize(folder).value();
    }
    ~Novel() { std::filesystem::remove_all(folder); }

    void ask(benchmark::State& state, std::string_view path, std::string_view query = "") const
    {
        auto const reply = gui::server::answer_api_request({ .path = std::string(path), .query = gui::server::parse_query(query), .token = "", .context = context });
        if (reply.status != 200)
            state.SkipWithError(reply.body.c_str());
    }

    void save_a_chapter() const
    {
        auto const chapter = folder / "manuscript/006-the-man-with-the-twisted-lip.md";
        files::write(chapter, files::read(chapter).value() + "One more line.\n\n").value();
    }

    std::filesystem::path folder = std::filesystem::temp_directory_path() / "folvane-benchmark-novel";
    std::shared_ptr<BookContext> context = std::make_shared<BookContext>();
};

void state_of_an_unchanged_novel(benchmark::State& state)
{
    Novel const novel;
    novel.ask(state, "/api/state");
    for (auto _ : state)
        novel.ask(state, "/api/state");
}
BENCHMARK(state_of_an_unchanged_novel)->Unit(benchmark::kMillisecond);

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
