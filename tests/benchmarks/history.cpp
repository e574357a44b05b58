// The history of a novel with 400 versions. The list has 20 ms, a comparison and a version to read 60 ms, recording 80 ms,
// and a move that changes every chapter 250 ms. With 200 pictures of 500 kB the list has 200 ms, and a comparison no more
// than without. One chapter that is the whole book, with every paragraph reworded, is compared in 400 ms.
#include "base/text.hpp"
#include "folvane/versions/diff.hpp"
#include "tests/benchmarks/novel.hpp"

namespace {

using namespace folvane;

// Made once for all measurements: recording 400 versions takes longer than they do.
Novel const& recorded_novel(benchmark::State& state)
{
    // The benchmarks share this one copy, and what they do to it stays: versions, branches and
    // pictures added by one are there for those that run later. That is why the ones with pictures
    // are registered after the plain ones.
    static Novel const novel;
    // The library may call a benchmark several times, so the folder itself tells whether the
    // versions are there already.
    if (files::exists(novel.folder / ".git"))
        return novel;
    novel.post(state, "/api/history/start", {});
    // Counts from 1, so 399 saves follow the start of the history.
    for (int version = 1; version < 400; ++version) {
        novel.save_a_chapter();
        novel.post(state, "/api/save", { { "message", "One more line" } });
    }
    return novel;
}

void asking(benchmark::State& state, std::string_view path, std::string_view query)
{
    auto const& novel = recorded_novel(state);
    // The newest version is looked up once, before the loop. A query without the word NEWEST goes
    // out as it is.
    auto const newest = parse_json(novel.ask(state, "/api/history")).value()["versions"][0].value("id", "");
    for (auto _ : state)
        novel.ask(state, path, replace_all(query, "NEWEST", newest));
}

void recording(benchmark::State& state)
{
    auto const& novel = recorded_novel(state);
    for (auto _ : state) {
        // Writing the chapter isn't timed, but it has to come before each save, so that there is a
        // change to record.
        state.PauseTiming();
        novel.save_a_chapter();
        state.ResumeTiming();
        novel.post(state, "/api/save", { { "message", "One more line" } });
    }
}

void moving_every_chapter(benchmark::State& state)
{
    auto const& novel = recorded_novel(state);
    // The second branch is the mark that the setup is done. Both branches are made first and the
    // endings saved after them, so that the two differ in all chapters.
    if (!files::exists(novel.folder / ".git/refs/heads/two")) {
        novel.post(state, "/api/branch", { { "name", "one" } });
        novel.post(state, "/api/branch", { { "name", "two" } });
        auto const chapters = files::read_dir(novel.folder / "manuscript").value();
        for (auto const& chapter : chapters)
            files::write(chapter, files::read(chapter).value() + "\nAnother ending.\n").value();
        novel.post(state, "/api/save", { { "message", "Other endings" } });
    }
    // Static, so the moves go on alternating over several calls. After a call with one move the
    // novel is on "one"; a count that began again at 0 would ask for "one" once more and move
    // nothing.
    static int moves = 0;
    for (auto _ : state)
        novel.post(state, "/api/switch", { { "branch", moves++ % 2 ? "two" : "one" } });
}

void asking_with_pictures(benchmark::State& state, std::string_view path)
{
    auto const& novel = recorded_novel(state);
    if (!files::exists(novel.folder / "figures")) {
        // Each file is filled with its own number as a byte. The numbers 0 to 199 all differ,
        // which matters because git stores equal contents only once.
        for (int number = 0; number < 200; ++number)
            files::write_inside(novel.folder, "figures/" + std::to_string(number) + ".png", std::string(500'000, static_cast<char>(number))).value();
        novel.post(state, "/api/save", { { "message", "Pictures" } });
    }
    asking(state, path, "limit=400");
}

void every_paragraph_reworded(benchmark::State& state)
{
    auto const book = project::load_book(project::open(FOLVANE_SOURCE "/tests/data/books/sherlock").value()).value();
    ir::Blocks before;
    for (auto const& section : book.sections)
        before.insert(before.end(), section.blocks.begin(), section.blocks.end());
    ir::Section after { .id = "all", .blocks = before };
    // Only paragraphs at the top level of the book get the extra word; other blocks stay equal on
    // both sides.
    for (auto& block : after.blocks)
        if (auto* para = std::get_if<ir::Para>(&block.kind))
            para->c.push_back({ ir::Str { " Indeed." } });
    for (auto _ : state)
        benchmark::DoNotOptimize(diff::section_edit(before, after));
}

void in_milliseconds(benchmark::internal::Benchmark* measurement) { measurement->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime(); }

BENCHMARK_CAPTURE(asking, list, "/api/history", "limit=400")->Apply(in_milliseconds);
BENCHMARK_CAPTURE(asking, comparison, "/api/diff", "")->Apply(in_milliseconds);
BENCHMARK_CAPTURE(asking, version, "/api/version", "rev=NEWEST")->Apply(in_milliseconds);
BENCHMARK(recording)->Apply(in_milliseconds);
BENCHMARK(moving_every_chapter)->Apply(in_milliseconds);
BENCHMARK_CAPTURE(asking_with_pictures, list, "/api/history")->Apply(in_milliseconds);
BENCHMARK_CAPTURE(asking_with_pictures, comparison, "/api/diff")->Apply(in_milliseconds);
BENCHMARK(every_paragraph_reworded)->Apply(in_milliseconds);

}

int main(int count, char** words)
{
    // Git takes names from these variables before its own settings, so recording works on a
    // machine without any. They must be set before the first benchmark runs, which is why there is
    // a main function here.
    for (std::string const role : { "GIT_AUTHOR", "GIT_COMMITTER" }) {
        setenv((role + "_NAME").c_str(), "Ann Ott", 1);
        setenv((role + "_EMAIL").c_str(), "ann@example.org", 1);
    }
    // Takes the library's own options out of the arguments, so it has to come before the run.
    benchmark::Initialize(&count, words);
    benchmark::RunSpecifiedBenchmarks();
}
