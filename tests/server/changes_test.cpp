#include "folvane/gui/server/changes.hpp"
#include "tests/server/small_book.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace folvane::gui::server {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(Changes, NameWhatCameChangedAndWent)
{
    Snapshot const before { { "/b/one.md", 1 }, { "/b/two.md", 1 }, { "/b/gone.md", 1 } };
    Snapshot const after { { "/b/one.md", 1 }, { "/b/two.md", 2 }, { "/b/new.md", 1 }, { "/b/themes/new.md", 1 } };
    EXPECT_THAT(changed_names(before, after), ElementsAre("gone.md", "new.md", "two.md"));
}

TEST(Changes, TellReadersWhatTheyMissed)
{
    ChangeLog log;
    for (int i = 1; i <= 201; ++i)
        log.record({ std::to_string(i) });
    log.record({});

    auto const none = std::chrono::seconds(0);
    EXPECT_EQ(log.wait(0, none).generation, 201u);
    EXPECT_TRUE(log.wait(0, none).behind) << "the first change is forgotten";
    EXPECT_FALSE(log.wait(1, none).behind);
    EXPECT_THAT(log.wait(200, none).changed, ElementsAre("201"));
    EXPECT_THAT(log.wait(201, none).changed, IsEmpty());
}

TEST(Changes, ReachTheWaitingPage)
{
    SmallBook const book;
    auto const context = open_book_context(book.folder.path).value();
    auto const ask = [&](std::string_view query) {
        return answer_api_request({ .path = "/api/changes", .query = parse_query(query), .token = window_token(*context), .context = context }).body;
    };
    // The first look only learns what is there; the file that belongs to no pattern is not the book's.
    std::this_thread::sleep_for(std::chrono::milliseconds(600));
    book.write("notes.txt", "no chapter");
    std::jthread const other_editor([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        book.write("manuscript/01-storm.md", "# The Storm\n\nIt was early.\n");
    });
    EXPECT_EQ(ask("since=0&wait=10"), R"({"behind":false,"changed":["01-storm.md"],"generation":1})");

    std::jthread const closing([&] { close_book_context(*context); });
    EXPECT_EQ(ask("since=1&wait=15"), R"({"behind":false,"changed":[],"generation":1})") << "a closed window's request doesn't wait its time out";
}

TEST(Changes, EndWithTheirWindows)
{
    SmallBook const book;
    for (int i = 0; i < 50; ++i) {
        auto const context = open_book_context(book.folder.path).value();
        close_book_context(*context);
        context->watcher.join();
    }
}

}
