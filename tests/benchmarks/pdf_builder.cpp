// The novel of the tests as a PDF: 400 pages from ready lines of glyphs to the bytes of the file.
#include "base/files.hpp"
#include "base/text.hpp"
#include "pdf_builder/document.hpp"
#include "tests/pdf_builder/shaped_line.hpp"

#include <benchmark/benchmark.h>

namespace {

using namespace folvane;
using namespace folvane::pdf_builder;

// Times the writing of a PDF from lines that are already shaped. The chapters are cut into lines,
// shaped and stretched to the measure once, before the loop; the loop then places them on pages
// and takes the bytes of the finished file. Shaping and drawing use the same typeface, which has
// to be so because glyphs are numbered by font.
constexpr std::size_t lines_on_page = 26;
constexpr float size = 11, leading = 15, measure = 255;

Typeface const& garamond()
{
    static auto const face = Typeface::carried("eb-garamond/EBGaramond-Regular.otf");
    return face;
}

void justify(ShapedLine& line)
{
    std::size_t spaces = 0;
    for (auto const& glyph : line.glyphs)
        spaces += line.text[glyph.begin] == ' ';
    auto extra = spaces > 0 ? (measure / size - line.width()) / static_cast<float>(spaces) : 0;
    for (auto& glyph : line.glyphs)
        if (line.text[glyph.begin] == ' ')
            glyph.x_advance += extra;
}

std::vector<ShapedLine> novel()
{
    constexpr std::size_t longest = 56;
    std::vector<ShapedLine> lines;
    auto const chapters = files::read_dir(FOLVANE_SOURCE "/tests/data/books/sherlock/manuscript").value();
    for (auto const& chapter : chapters) {
        auto text = files::read(chapter).value();
        std::string line;
        auto finish_line = [&] {
            // Takes the text out and leaves an empty line for the next words.
            lines.push_back(garamond().shape(std::exchange(line, {})));
            justify(lines.back());
        };
        for (auto word : words_of(text)) {
            // Counts bytes, and leaves out the space between: a line of 50 and a word of 6 still
            // go together and make 57.
            if (line.size() + word.size() > longest)
                finish_line();
            line += (line.empty() ? "" : " ") + std::string(word);
        }
        // The words left at the end of a chapter get a line too, stretched like the others.
        finish_line();
    }
    return lines;
}

std::string written(std::vector<ShapedLine> const& lines)
{
    document::Document document({ .avoid_device_color = true });
    for (std::size_t first = 0; first < lines.size(); first += lines_on_page) {
        auto page = document.start_page_with(page::PageSettings::of_size({ 396, 612 }));
        auto y = 60.0;
        // The last page may have fewer lines than the others, so the end of the list limits it as
        // well.
        for (std::size_t i = first; i < std::min(first + lines_on_page, lines.size()); ++i, y += leading)
            page.surface().draw_glyph_run({ 48, y }, lines[i].glyphs, garamond().font, lines[i].text, size);
        page.finish();
    }
    return std::move(document).finish().value();
}

void write_novel(benchmark::State& state)
{
    auto lines = novel();
    std::size_t bytes = 0, glyphs = 0;
    for (auto const& line : lines)
        glyphs += line.glyphs.size();
    for (auto _ : state)
        bytes = written(lines).size();
    // Rounds up, so 27 lines make 2 pages.
    state.counters["pages"] = static_cast<double>((lines.size() + lines_on_page - 1) / lines_on_page);
    state.counters["glyphs"] = static_cast<double>(glyphs);
    state.counters["bytes"] = static_cast<double>(bytes);
}
BENCHMARK(write_novel)->Unit(benchmark::kMillisecond)->UseRealTime();

}

BENCHMARK_MAIN();
