// A received history may be huge, and its disk slow. Whoever writes in a chapter never waits for it.
#include "tests/held_file.hpp"
#include "tests/server/review/book_with_editor.hpp"

#include <thread>

namespace folvane::gui::server {
namespace {

using testing::HasSubstr;
using testing::StartsWith;

// Each test names the file that a request has to read, and save_during holds that file while a
// chapter is saved.
class Waiting : public BookWithEditor {
protected:
    void SetUp() override
    {
        // Written first so that the file is there, then stretched: the added bytes read as zeroes.
        book.write(picture, "");
        std::filesystem::resize_file(book.folder.path / picture, 25'000'000); // one that is not read in one go
        // The trial hold is a temporary and ends with this condition, so the tests start with the
        // picture free.
        if (!HeldFile(book.folder.path / picture).is_held)
            GTEST_SKIP() << "no file can be held here";
    }

    // Gives the file of a loose object: a hash that begins with ab12 becomes .git/objects/ab/12
    // and so on. It holds only while git has not packed the object.
    std::string object(std::string const& revision) const { return ".git/objects/" + run("git rev-parse " + revision + " | tr -d '\\n' | sed 's|..|&/|'"); }

    // Saves a chapter while the request waits for a file, and gives what the request answers in the end.
    Json save_during(std::string const& slow, std::string const& path, Json const& body)
    {
        // Held before the request starts, or the request could have read the file already.
        HeldFile const disk(book.folder.path / slow);
        Json answer;
        std::atomic<bool> is_over = false;
        std::jthread request([&] {
            answer = post(path, body);
            is_over = true;
        });
        // Ends too when the request is over without reading the file, so that a wrong path fails
        // with its answer. The answer is read only once is_over is true or the thread is joined,
        // for nothing else guards it.
        wait_until([&] { return disk.is_awaited() || is_over; });
        EXPECT_FALSE(is_over) << path << " doesn't read " << slow << ": " << answer;

        auto chapter = get("/api/blocks", "path=" + storm);
        // The x at the end keeps saved1x from being found in saved10x.
        chapter["blocks"].push_back(ir::blocks_to_value({ { ir::Para { .c = { { ir::Str { "saved" + std::to_string(++saves) + "x" } } } } } })[0]);
        chapter["path"] = storm;
        EXPECT_EQ(refusal(post("/api/blocks", chapter)), "");
        EXPECT_FALSE(is_over) << path << " kept the chapter waiting";
        disk.let_go();
        request.join();

        // The request may have moved the book to another branch, so the words of a save count in
        // the folder or recorded in main.
        auto const words = read(storm) + run("git show main:" + storm);
        for (int save = 1; save <= saves; ++save)
            EXPECT_THAT(words, HasSubstr("saved" + std::to_string(save) + "x")) << path;
        return answer;
    }

    int saves = 0;
    std::string const picture = "figures/map.png";
};

TEST_F(Waiting, NobodyDoesWhileVersionsAreRecordedAndTheBookMoves)
{
    turn_on();
    run("git branch old");
    EXPECT_EQ(refusal(save_during(picture, "/api/save", { { "message", "More" } })), "");
    EXPECT_THAT(run("git show main:" + storm), HasSubstr("saved1x"));
    auto const before = object("old:" + storm);
    EXPECT_THAT(refusal(save_during(picture, "/api/switch", { { "branch", "old" } })), StartsWith("there is writing here that has not been recorded."));
    record();
    EXPECT_THAT(refusal(save_during(before, "/api/switch", { { "branch", "old" } })), StartsWith("there is writing here that has not been recorded."));
    // With record set the move is not refused: what was just saved goes into main first, and the
    // folder then has the old chapter.
    EXPECT_EQ(refusal(save_during(before, "/api/branch", { { "name", "new" }, { "from", "old" }, { "record", true } })), "");
    EXPECT_EQ(read(storm), "# The Storm\n\nIt was late.\n");
    EXPECT_EQ(status(), "## new\n");
}

TEST_F(Waiting, NobodyDoesWhilePassesGoOutAndComeBack)
{
    turn_on();
    sent = save_during(picture, "/api/review/start", { { "pass", "copyedit" } });
    // The save may fall before or after the moment at which the pass takes the book. Either will
    // do, as long as the document and the review branch agree.
    EXPECT_EQ(members_of(document())["word/document.xml"].contains("saved1x"), run("git show review/copyedit:" + storm).contains("saved1x"));

    auto const line = object("review/copyedit");
    auto const copy = patched({ { "It was late.", "It was very late." }, { "all was still", "all was quiet" } });
    EXPECT_EQ(refusal(save_during(line, "/api/review/bring-in", { { "name", "copy.docx" }, { "data", encode_base64(copy) } })), "");
    ASSERT_EQ(suggestions().size(), 2);
    auto const tip = object("review/copyedit");
    EXPECT_EQ(refusal(save_during(tip, "/api/suggestion", { { "id", suggestions()[0]["id"] }, { "keep", true } })), "");
    EXPECT_THAT(read(storm), HasSubstr("It was very late."));
    EXPECT_EQ(refusal(save_during(tip, "/api/pass/decide", { { "ids", { suggestions()[1]["id"] } }, { "keep", false } })), "");
    EXPECT_EQ(refusal(save_during(picture, "/api/review/finish", Json::object())), "");
    EXPECT_EQ(run("git branch; git log -1 --format=%s"), "* main\nFinished the copyedit pass\n");
}

}
}
