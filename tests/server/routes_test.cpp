/*
 * Puts requests straight to answer_api_request, with no network between, and compares the status
 * and body of the replies. The first tests hold the list of served paths against the answers, the
 * page's sources and the architecture text, then try tokens and a handler that throws. The rest
 * mostly change the files of a SmallBook and ask again. Its context is filled in by hand and no
 * window is opened here, so no thread of a window tells the server of a change.
 */
#include "base/internal_fault.hpp"
#include "folvane/gui/server/routes.hpp"
#include "tests/server/small_book.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <regex>
#include <set>
#include <sys/stat.h>

namespace folvane::gui::server {

TEST(Routes, AreAllServed)
{
    SmallBook const book;
    // A path may refuse a request that lacks its parameters, so any status but 404 will do. wait=0
    // is for a path that can wait for news, such as /api/changes.
    for (auto path : served_paths(Method::Get))
        EXPECT_NE(book.get(std::string(path), "wait=0").status, 404) << path;
    for (auto path : served_paths(Method::Post))
        EXPECT_NE(book.post(std::string(path)).status, 404) << path;

    // Paths are compared as they are written: a slash at the end, a capital or %65 for e makes
    // another path. /api/save is there for POST, not for GET.
    for (auto const* path : { "/api/state/", "/API/state", "/api/stat%65", "/api/", "/api/save" })
        EXPECT_EQ(book.get(path).status, 404) << path;
    EXPECT_EQ(book.post("/api/state").body, R"({"error":"not found"})");
}

// The paths in a text, as in the page's own files: "/api/chapter/split".
std::set<std::string> paths_in(std::string const& text)
{
    // The last character must be a letter, so "/api/state." gives /api/state, and a bare /api/
    // gives nothing.
    static std::regex const path("/api/[a-z/-]*[a-z]");
    std::set<std::string> paths;
    for (std::sregex_iterator found(text.begin(), text.end(), path), end; found != end; ++found)
        paths.insert(found->str());
    return paths;
}

TEST(Routes, AreThoseThatThePageAsksFor)
{
    std::set<std::string> served, asked;
    for (auto const method : { Method::Get, Method::Post })
        for (auto const path : served_paths(method))
            served.insert(std::string(path));
    for (auto const& file : std::filesystem::directory_iterator(FOLVANE_SOURCE "/web/src/api"))
        asked.merge(paths_in(files::read(file.path()).value()));
    // Counted before the architecture text is added, which could otherwise hide that the pattern
    // finds little in the page's files.
    EXPECT_GT(asked.size(), 60u);
    asked.merge(paths_in(files::read(FOLVANE_SOURCE "/ARCHITECTURE.md").value())); // it names those that serve no screen
    EXPECT_EQ(asked, served);
}

TEST(Routes, RefuseOtherWindows)
{
    SmallBook const book;
    for (auto const& token : { std::optional<std::string>(), std::optional<std::string>("another") }) {
        // A path that doesn't exist gets 403 here too and not 404: the token is looked at before
        // the path.
        for (auto const* path : { "/api/state", "/api/nothing" })
            EXPECT_EQ(answer_api_request({ .path = path, .token = token, .context = book.context }).status, 403);
    }
    ApiRequest request { .path = "/api/design", .query = { { "t", "token" } }, .context = book.context };
    EXPECT_NE(answer_api_request(request).status, 403) << "pictures and frames carry the token in their address";
    request.token = "another";
    EXPECT_EQ(answer_api_request(request).status, 403) << "the header counts first";
}

TEST(Routes, OutliveAFault)
{
    SmallBook const book;
    ApiRequest const request { .path = "/api/state", .token = "token", .context = book.context };
    // The lambda takes the place of a route's own handler. The reply names the path, while the
    // words of the fault stay out of it.
    auto const fault = answer_through([](ApiRequest const&) -> Result<ApiReply> { throw InternalFault("A page was left open."); }, request);
    EXPECT_EQ(fault.status, 400);
    EXPECT_EQ(fault.body, R"({"error":"Folvane hit a bug reading this (/api/state). Nothing was written. The details are in the log."})");
    EXPECT_EQ(answer_api_request(request).status, 200);
}

TEST(State, ShowsTheBookAsItIs)
{
    SmallBook const book;
    auto const expected = files::read(std::filesystem::path(FOLVANE_SOURCE) / "tests/data/server/state.json").value();
    auto state = parse_json(book.get("/api/state").body).value();
    EXPECT_EQ(state["root"], book.context->folder.string());
    state.erase("root");
    state.erase("folder"); // its number on the disk
    EXPECT_EQ(state.dump(2) + "\n", expected);
}

TEST(State, FollowsTheFilesOfTheBook)
{
    SmallBook const book;
    // A reply without a count gives -1, which no number of chapters can match.
    auto const chapters = [&] { return parse_json(book.get("/api/state").body).value().value("chapters", -1); };
    EXPECT_EQ(chapters(), 2);

    book.write("book.toml", "[book\n");
    auto const refusal = book.get("/api/state");
    EXPECT_EQ(refusal.status, 400);
    EXPECT_THAT(refusal.body, testing::HasSubstr("book.toml"));

    book.write("book.toml", "[book]\ntitle = \"The Long Road\"\n");
    book.write("manuscript/03-noon.md", "# Noon\n");
    EXPECT_EQ(chapters(), 3);
}

TEST(State, TakesNoPipeForACover)
{
    SmallBook const book;
    book.write("book.toml", "[book]\ntitle = \"The Long Road\"\ncover = \"cover.png\"\n");
    // Opening a pipe to read waits for a writer, and none comes, so a state that opened its cover
    // this way would not answer.
    ASSERT_EQ(mkfifo((book.folder.path / "cover.png").c_str(), 0600), 0);
    EXPECT_EQ(parse_json(book.get("/api/state").body).value()["cover"]["exists"], false);
}

TEST(State, CountsChaptersAsTheDesignSays)
{
    SmallBook const book;
    book.write("manuscript/01-storm.md", "# Part One\n\n# The Storm\n\nIt was late.\n");
    book.write("manuscript/02-morning.md", "# Part Two\n\n# Morning\n\nIt was early.\n");
    auto const last_number = [&] { return parse_json(book.get("/api/state").body).value()["sections"].back()["number"]; };
    // The headings of parts don't count: Morning is the second chapter of the book, and the first
    // of its part once the numbers restart there.
    EXPECT_EQ(last_number(), 2);
    book.write("themes/athenaeum.toml", "[chapter]\nnumber_restart = \"part\"\n");
    EXPECT_EQ(last_number(), 1);
}

TEST(Files, ShowsOnlyTheManuscript)
{
    SmallBook const book;
    book.write("notes.md", "secret");
    EXPECT_EQ(book.get("/api/file", "path=manuscript/01-storm.md").body, R"({"content":"# The Storm\n\nIt was late.\n","editable":true,"path":"manuscript/01-storm.md"})");
    // The second path starts in the manuscript folder and leads out of it again. The refusal gives
    // each path as it was asked for, not as it resolves.
    for (auto const* path : { "notes.md", "manuscript/../notes.md", "../x.md", "", "book.toml" })
        EXPECT_EQ(book.get("/api/file", std::string("path=") + path).body, R"({"error":"not a manuscript file of this project: )" + std::string(path) + "\"}");
}

TEST(Reveal, HandsPlacesToTheDesktop)
{
    SmallBook const book;
    EXPECT_THAT(book.post("/api/reveal").body, testing::HasSubstr("there is nothing at"));
    EXPECT_THAT(book.post("/api/reveal", R"({"what":"../book.toml"})").body, testing::HasSubstr("Choose one of the documents in the review folder."));

    files::create_dir_all(book.folder.path / "build").value();
    EXPECT_THAT(book.post("/api/reveal").body, testing::HasSubstr("showing "));
    std::filesystem::path shown;
    set_file_manager([&](std::filesystem::path const& path) -> Result<void> { shown = path; return {}; });
    EXPECT_EQ(book.post("/api/reveal").status, 200);
    EXPECT_EQ(shown, book.context->folder / "build");
    // The function refers to shown, so it has to be taken back before shown ends. A failing EXPECT
    // above still gets here, where an ASSERT would leave the test.
    set_file_manager(nullptr);
}

}
