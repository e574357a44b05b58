// A copy of the novel, and a window's state without the window's threads.
#pragma once

#include "base/files.hpp"
#include "base/scratch_folder.hpp"
#include "folvane/gui/server.hpp"
#include "folvane/gui/server/context.hpp"

#include <benchmark/benchmark.h>

namespace folvane {

// Gives a benchmark its own copy of the novel and puts requests to the API handler by plain
// function calls. The constructor copies the files and then points the context at them; reading
// and posting both go through that context, so a later request meets the state that an earlier one
// left.
struct Novel {
    Novel()
    {
        std::filesystem::copy(FOLVANE_SOURCE "/tests/data/books/sherlock", folder, std::filesystem::copy_options::recursive);
        context->folder = files::canonicalize(folder).value();
    }

    std::string ask(benchmark::State& state, std::string_view path, std::string_view query = "") const
    {
        auto const reply = gui::server::answer_api_request({ .path = std::string(path), .query = gui::server::parse_query(query), .token = "", .context = context });
        // This marks the run as failed but doesn't leave the function, so the caller still gets
        // the body of the error.
        if (reply.status != 200)
            state.SkipWithError(reply.body.c_str());
        return reply.body;
    }

    void post(benchmark::State& state, std::string path, Json body) const
    {
        auto const reply = gui::server::answer_api_request({ .is_post = true, .path = std::move(path), .token = "", .context = context, .body = std::move(body) });
        if (reply.status != 200)
            state.SkipWithError(reply.body.c_str());
    }

    void save_a_chapter() const
    {
        auto const chapter = folder / "manuscript/006-the-man-with-the-twisted-lip.md";
        files::write(chapter, files::read(chapter).value() + "One more line.\n\n").value();
    }

    // The order matters: the folder's path is taken from the scratch folder, so that has to be
    // made first.
    ScratchFolder const scratch = scratch_folder("benchmark", "novel").value();
    std::filesystem::path const folder = scratch.path();
    // A const novel can still post, since a const pointer leaves the context behind it open to
    // change.
    std::shared_ptr<gui::server::BookContext> context = std::make_shared<gui::server::BookContext>();
};

}
