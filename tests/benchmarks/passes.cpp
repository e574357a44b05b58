// A novel on its way to an editor and back, with 500 tracked changes.
#include "base/base64.hpp"
#include "base/files.hpp"
#include "base/scratch_folder.hpp"
#include "folvane/gui/server/context.hpp"
#include "folvane/gui/server/history.hpp"
#include "folvane/gui/server/review.hpp"
#include "folvane/project/manuscript.hpp"
#include "folvane/render/docx.hpp"
#include "tests/word_document.hpp"

#include <benchmark/benchmark.h>
#include <cstdlib>
#include <nlohmann/json.hpp>

namespace {

using namespace folvane;
using namespace folvane::gui::server;

// Follows a manuscript out to an editor and back, calling the server's functions directly. This
// function plays the editor: it unpacks the document, adds insertions and packs it again. The
// constructor of the novel then goes through the steps in the order they need, from starting the
// history and the pass to bringing in the changed copy, so most benchmarks begin with a review
// that is already open.
std::string with_tracked_changes(std::string const& document)
{
    auto const archive = zip::Reader::open(document).value();
    word::Members members;
    for (auto const& name : archive.names())
        members[name] = archive.read(name, 100'000'000).value();
    auto& body = members["word/document.xml"];
    for (std::size_t at = 0, count = 0; count < 2500 && (at = body.find("</w:p>", at)) != body.npos; ++count) {
        // Takes the paragraphs with counts 1, 6, 11 and so on to 2496, which makes 500 insertions
        // in 2500 paragraphs, or fewer if the document is shorter. The count also serves as an id
        // that no other insertion has.
        if (count % 5 == 1)
            body.insert(at, word::element("w:ins w:id='" + std::to_string(count) + "' w:author='Mara'", word::run(" Indeed.")));
        // The insertion has pushed the end of the paragraph further on, so it is looked for again.
        // The search then goes on one character behind its start, or it would find the same end
        // for good.
        at = body.find("</w:p>", at) + 1;
    }
    return word::archive(members);
}

struct Novel {
    ScratchFolder folder = scratch_folder("benchmark", "passes").value();
    BookContext context;
    Json copy;

    explicit Novel(int pictures = 0)
    {
        // Git needs a name and an address for both roles, and these must be there before the
        // history starts.
        for (auto const* variable : { "GIT_AUTHOR_NAME", "GIT_AUTHOR_EMAIL", "GIT_COMMITTER_NAME", "GIT_COMMITTER_EMAIL" })
            setenv(variable, "ann", 1);
        std::filesystem::copy(FOLVANE_SOURCE "/tests/data/books/sherlock", folder.path(), std::filesystem::copy_options::recursive);
        // The pictures come before the history, so they are already in the folder when it starts.
        // With 200 of them that is 100 MB.
        for (auto number = 0; number < pictures; ++number)
            files::write_inside(folder.path(), "figures/" + std::to_string(number) + ".png", std::string(500'000, char(number))).value();
        context.folder = folder.path();
        start_history(context).value();
        auto const sent = files::read(start_pass(context, "copyedit", {}, "")->at("path").get<std::string>()).value();
        // Kept as a member, so that the same copy can be brought in again by the benchmark that
        // times this step.
        copy = { { "name", "copy.docx" }, { "data", encode_base64(with_tracked_changes(sent)) } };
        bring_in_review(context, copy).value();
    }

    std::vector<std::string> ids()
    {
        auto const all = get_suggestions(context, "")->at("suggestions");
        std::vector<std::string> ids;
        for (auto const& suggestion : all)
            ids.push_back(suggestion["id"]);
        return ids;
    }
};

void write_document(benchmark::State& state)
{
    Novel const novel;
    auto const project = project::open(novel.folder.path()).value();
    // The manuscript is read again in each round, so the time covers reading as well as writing.
    for (auto _ : state)
        render::docx::write_pass_docx(project::read_manuscript(project).value(), "review/a.docx", project.root, {}).value();
}

void write_document_with_pandoc(benchmark::State& state)
{
    for (auto _ : state) {
        // The quotes end before the star, so the shell still expands it while a source path with
        // spaces stays one word.
        if (std::system("pandoc -t docx -o /dev/null '" FOLVANE_SOURCE "'/tests/data/books/sherlock/manuscript/*.md") != 0)
            state.SkipWithError("pandoc did not run");
    }
}

void read_in(benchmark::State& state)
{
    Novel novel;
    // The constructor brought in this copy once already, so these rounds time bringing it in
    // again.
    for (auto _ : state)
        bring_in_review(novel.context, novel.copy).value();
}

void list_suggestions(benchmark::State& state)
{
    Novel novel(static_cast<int>(state.range(0)));
    state.counters["suggestions"] = static_cast<double>(novel.ids().size());
    for (auto _ : state)
        get_suggestions(novel.context, "").value();
}

void answer(benchmark::State& state)
{
    Novel novel;
    auto const ids = novel.ids();
    // Starts again at the first id after the last, so the loop may have more rounds than there are
    // suggestions.
    for (std::size_t next = 0; auto _ : state)
        settle_suggestion(novel.context, ids[next++ % ids.size()], SuggestionChoice::Keep).value();
}

void catch_up_with_nothing_new(benchmark::State& state)
{
    Novel novel;
    for (auto _ : state)
        catch_up_review(novel.context, Json::object()).value();
}

void land(benchmark::State& state)
{
    Novel novel;
    // All suggestions are decided before the loop, here by turning them down, so that only the
    // landing is timed.
    decide_suggestions(novel.context, { { "ids", novel.ids() }, { "keep", false } }).value();
    for (auto _ : state)
        finish_pass(novel.context, "", {}).value();
}

void timed(benchmark::internal::Benchmark* run) { run->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime(); }

BENCHMARK(write_document)->Apply(timed);
BENCHMARK(write_document_with_pandoc)->Apply(timed)->Iterations(1);
BENCHMARK(read_in)->Apply(timed)->Iterations(3);
// The arguments are the numbers of pictures in the book, to compare a list without any with one
// beside 200.
BENCHMARK(list_suggestions)->Apply(timed)->Iterations(20)->Arg(0)->Arg(200);
BENCHMARK(answer)->Apply(timed)->Iterations(20);
BENCHMARK(catch_up_with_nothing_new)->Apply(timed)->Iterations(20);
// One round only, because it finishes the one pass that the constructor started.
BENCHMARK(land)->Apply(timed)->Iterations(1);

}

BENCHMARK_MAIN();
