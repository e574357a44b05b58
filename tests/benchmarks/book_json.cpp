// The text of a whole book and its fingerprint, which are made after every save: 5 ms is the aim.
#include "base/files.hpp"
#include "base/hash.hpp"
#include "base/text.hpp"
#include "folvane/ir.hpp"

#include <benchmark/benchmark.h>

namespace folvane {
namespace {

// Each paragraph as it stands, its emphasis cut out: as many runs as the novel really has.
ir::Book sample_book()
{
    ir::Book book = { { .title = "Sample" } };
    auto const chapters = files::read_dir(FOLVANE_SOURCE "/tests/data/books/sherlock/manuscript").value();
    for (auto const& chapter : chapters) {
        auto section = ir::new_chapter_section(chapter.stem());
        auto const text = files::read_to_string(chapter).value();
        for (auto paragraph : split(text, "\n\n")) {
            ir::Para para;
            for (auto piece : split(paragraph, "*")) {
                ir::Str words = { std::string(piece) };
                if (para.c.size() % 2)
                    para.c.push_back({ ir::Emph { { { std::move(words) } } } });
                else
                    para.c.push_back({ std::move(words) });
            }
            section.blocks.push_back({ std::move(para) });
        }
        book.sections.push_back(std::move(section));
    }
    return book;
}

void write_book_as_json(benchmark::State& state)
{
    auto const book = sample_book();
    std::uint64_t words = 0, bytes = 0;
    for (auto const& section : book.sections)
        words += ir::count_words(section.blocks);
    for (auto _ : state) {
        auto text = ir::book_to_json(book);
        bytes = text.size();
        benchmark::DoNotOptimize(siphash_128(text));
    }
    state.counters["words"] = static_cast<double>(words);
    state.counters["bytes"] = static_cast<double>(bytes);
}
BENCHMARK(write_book_as_json)->Unit(benchmark::kMillisecond);

}
}

BENCHMARK_MAIN();
