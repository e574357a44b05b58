// Typesetting a novel with every step of balancing, as after each change of its design, and the parts of that: writing
// the source, measuring what was laid out, and one chapter alone. Then the gallery, which sets a page in every style.
// Another book folder can be named behind the options.
#include "folvane/design.hpp"
#include "folvane/project.hpp"
#include "folvane/render/pdf.hpp"
#include "folvane/render/typst_gen.hpp"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <iostream>

namespace folvane::render::pdf {

namespace {

struct Novel {
    std::filesystem::path folder;
    ir::Book book;
    Design design;
};

Result<Novel> read_novel(std::filesystem::path const& folder)
{
    auto const project = TRY(project::open(folder));
    auto book = TRY(project::load_book(project));
    auto design = TRY(project::load_design(project));
    theme::set_at_path(design, "page.bleed", { "0in" });
    return Novel { project.root, std::move(book), std::move(design) };
}

// The longest chapter, as the preview of one chapter sets it.
ir::Book longest_chapter(ir::Book const& book)
{
    auto const words = [](ir::Section const& section) { return ir::count_words(section.blocks); };
    return { book.meta, { *std::ranges::max_element(book.sections, {}, words) } };
}

void typeset(benchmark::State& state, Novel const& novel, ir::Book const& book)
{
    std::size_t pages = 0;
    for (auto _ : state)
        pages = typeset_book(book, novel.design, novel.folder).value().document.pages.size();
    state.counters["pages"] = static_cast<double>(pages);
}

// The first words of a chapter, as the gallery shows them.
ir::Book beginning(ir::Book book)
{
    auto& blocks = book.sections.front().blocks;
    std::uint64_t words = 0;
    auto const enough = std::ranges::find_if(blocks, [&](ir::Block const& block) { return (words += ir::count_words(block)) >= 320; });
    blocks.erase(std::min(enough + 1, blocks.end()), blocks.end());
    return book;
}

void show_gallery(benchmark::State& state, Novel const& novel, ir::Book const& sample)
{
    for (auto _ : state)
        benchmark::DoNotOptimize(design::theme_gallery(theme::builtin_names(), sample, novel.folder, design::Writing::HasChapter));
}

void write_source(benchmark::State& state, Novel const& novel)
{
    for (auto _ : state)
        benchmark::DoNotOptimize(typst_gen::generate({ novel.book, novel.design, novel.folder, novel.folder }));
}

void measure_pages(benchmark::State& state, Novel const& novel)
{
    auto const document = compile_book(typst_gen::generate({ novel.book, novel.design, novel.folder, novel.folder }), novel.folder, novel.folder, "measured").value();
    for (auto _ : state)
        benchmark::DoNotOptimize(measure(document, novel.book.sections, novel.design));
}

}

}

int main(int count, char** arguments)
{
    using namespace folvane::render::pdf;
    benchmark::Initialize(&count, arguments);
    auto const novel = read_novel(count > 1 ? arguments[1] : FOLVANE_SOURCE "/tests/data/books/sherlock");
    if (!novel) {
        std::cerr << full_text(novel.error()) << '\n';
        return 1;
    }
    auto const chapter = longest_chapter(novel->book);
    auto const sample = beginning(chapter);
    auto const add = [](char const* name, auto run) { benchmark::RegisterBenchmark(name, run)->Unit(benchmark::kMillisecond)->UseRealTime(); };
    add("whole_book", [&](benchmark::State& state) { typeset(state, *novel, novel->book); });
    add("one_chapter", [&](benchmark::State& state) { typeset(state, *novel, chapter); });
    add("source", [&](benchmark::State& state) { write_source(state, *novel); });
    add("measures", [&](benchmark::State& state) { measure_pages(state, *novel); });
    add("gallery", [&](benchmark::State& state) { show_gallery(state, *novel, sample); });
    benchmark::RunSpecifiedBenchmarks();
}
