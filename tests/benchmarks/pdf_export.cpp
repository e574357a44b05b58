// Writing the PDF of a whole novel from its laid-out pages: the wait between "Export" and the file.
#include "folvane/project.hpp"
#include "folvane/render/pdf.hpp"
#include "pdf_export/convert.hpp"
#include "typst/structure.hpp"

#include <benchmark/benchmark.h>

namespace folvane::pdf_export {

namespace {

// Times the export of a laid-out novel to PDF, once plain and once with tags for its paragraphs.
// Typesetting happens once, at the first call, and both benchmarks share that document. The tagger
// makes a changed copy of it before the timing starts, and the shared one stays without tags.
typst::Document const& novel()
{
    static auto const document = [] {
        auto const project = project::open(FOLVANE_SOURCE "/tests/data/books/sherlock").value();
        auto const design = project::load_design(project, std::nullopt).value();
        return render::pdf::typeset_book(project::load_book(project).value(), design, project.root).value().document;
    }();
    return document;
}

// Each paragraph lasts from its mark to the next one.
class ParagraphTagger {
public:
    typst::Document tagged(typst::Document document)
    {
        std::shared_ptr<typst::Frame> last;
        for (auto& page : document.pages)
            page.frame = last = tagged(*page.frame);
        // No mark follows the last paragraph, so it is ended on the last page. This needs a
        // document with at least one page.
        end_paragraph(*last);
        return document;
    }

private:
    std::shared_ptr<typst::Frame> tagged(typst::Frame const& frame)
    {
        // Frames are shared through pointers, so copying the document doesn't copy them. Each is
        // built anew here, which keeps the tags out of the original.
        auto result = std::make_shared<typst::Frame>(typst::Frame { frame.size });
        for (auto item : frame.items) {
            if (auto* group = std::get_if<typst::Group>(&item.kind)) {
                // The count goes on through inner frames, so a paragraph may begin in one frame
                // and end in another.
                group->frame = tagged(*group->frame);
            } else if (auto const* mark = std::get_if<typst::MarkItem>(&item.kind); mark && mark->mark->kind != typst::MarkKind::Element) {
                // The old paragraph has to end before the new one starts. At the second mark this
                // gives the end of 1, the start of 2, and then the mark itself.
                end_paragraph(*result);
                result->items.push_back({ item.at, typst::TagItem { { 0, ++count_ }, paragraph_ } });
            }
            result->items.push_back(std::move(item));
        }
        return result;
    }

    void end_paragraph(typst::Frame& frame) const
    {
        // Before the first mark no paragraph is open, so there is nothing to end. An end carries
        // only the number of its start, without the element.
        if (count_ > 0)
            frame.items.push_back({ {}, typst::TagItem { { 0, count_ } } });
    }

    // One element serves all paragraphs; the number in the tag tells them apart.
    std::shared_ptr<typst::Element const> paragraph_ = std::make_shared<typst::Element>(typst::Element { typst::structure::Paragraph {} });
    std::uint64_t count_ = 0;
};

void measure(benchmark::State& state, typst::Document const& document, convert::PdfExportOptions const& options)
{
    std::size_t size = 0;
    for (auto _ : state)
        size = convert::export_document(document, options).value().size();
    state.counters["kB"] = static_cast<double>(size) / 1000;
}

void export_novel(benchmark::State& state) { measure(state, novel(), {}); }
// The tagged copy is made as an argument, so it is ready before the loop and not part of the time.
void export_tagged_novel(benchmark::State& state) { measure(state, ParagraphTagger().tagged(novel()), { .tagged = true }); }

}

BENCHMARK(export_novel)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();
BENCHMARK(export_tagged_novel)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();

}

BENCHMARK_MAIN();
