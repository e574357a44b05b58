// What a book borrows is asked for after every save. With ten pages and a teaser of three chapters that has 15 ms when all are
// in step and 60 ms when all have diverged; with nothing borrowed, 1 ms. A look at the novel has 30 ms, that teaser 200 ms.
#include "folvane/reuse.hpp"
#include "tests/benchmarks/novel.hpp"

namespace {

using namespace folvane;

// Two novels in folders of their own: the base is the book that borrows, and lender the one it
// borrows from. The borrower's chapters make way for a single one, so that what it takes stands
// apart from its own.
struct Borrower : Novel {
    Borrower()
    {
        std::filesystem::remove_all(folder / "manuscript");
        files::write_inside(folder, "manuscript/000-own.md", "# Its Own\n").value();
    }

    // Names the first chapters of the lender, relative to its folder as the requests want them.
    // The count must not exceed the number of files, since first() does not check it.
    std::vector<std::string> chapters(std::size_t count) const
    {
        auto const files = files::read_dir(lender.folder / "manuscript").value();
        std::vector<std::string> names;
        for (auto const& file : std::span(files).first(count))
            names.push_back("manuscript/" + file.filename().string());
        return names;
    }

    void make_teaser(benchmark::State& state, std::string const& called) const
    {
        post(state, "/api/reuse/teaser", { { "book", lender.folder.string() }, { "chapters", chapters(3) }, { "called", called } });
    }

    Novel const lender = {};
};

enum class Pages {
    None,
    InStep,
    Diverged
};

void standings(benchmark::State& state, Pages pages)
{
    Borrower const book;
    if (pages != Pages::None) {
        book.post(state, "/api/reuse/borrow", { { "book", book.lender.folder.string() }, { "files", book.chapters(10) } });
        book.make_teaser(state, "Next");
    }
    auto const record = reuse::load_reuse(book.folder).value();
    // Changes both sides of each recorded pair, the copy in this book and its source. It comes
    // after the borrowing, so that the record still describes the earlier text.
    if (pages == Pages::Diverged)
        for (auto const& element : record)
            for (auto const& file : { book.folder / element.into, book.lender.folder / element.take })
                files::write(file, files::read(file).value() + "\nAnother ending.\n").value();
    for (auto _ : state)
        book.ask(state, "/api/reuse");
}

void looking(benchmark::State& state)
{
    Borrower const book;
    for (auto _ : state)
        book.ask(state, "/api/reuse/lendable", "book=" + book.lender.folder.string());
}

void teaser(benchmark::State& state)
{
    Borrower const book;
    // The number goes on across the rounds, so each teaser has a new name: "Next 1", "Next 2".
    for (int number = 0; auto _ : state)
        book.make_teaser(state, "Next " + std::to_string(++number));
}

// Counts the processor time of all threads, but goes by the clock on the wall.
void in_milliseconds(benchmark::internal::Benchmark* measurement) { measurement->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime(); }

BENCHMARK_CAPTURE(standings, none, Pages::None)->Apply(in_milliseconds);
BENCHMARK_CAPTURE(standings, in_step, Pages::InStep)->Apply(in_milliseconds);
BENCHMARK_CAPTURE(standings, diverged, Pages::Diverged)->Apply(in_milliseconds);
BENCHMARK(looking)->Apply(in_milliseconds);
// Five rounds at most, because the teasers gather in the same book.
BENCHMARK(teaser)->Iterations(5)->Apply(in_milliseconds);

}

BENCHMARK_MAIN();
