/*
 * Follows a change in the book folder from the disk to the page: two snapshots are compared into a
 * list of names, a log numbers such lists, and a page asks /api/changes for what came after the
 * number it knows. The first three tests call the comparison and the log directly and never have
 * to wait. The last two open a window and use threads, and there the request may wait for 20
 * seconds.
 */
#include "folvane/gui/server/changes.hpp"
#include "tests/server/small_book.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <nlohmann/json.hpp>

namespace folvane::gui::server {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(Changes, NameWhatCameChangedAndWent)
{
    Snapshot const before { { "/b/part-1/one.md", 1 }, { "/b/part-2/one.md", 1 }, { "/b/gone.md", 1 } };
    Snapshot const after { { "/b/part-1/one.md", 1 }, { "/b/part-2/one.md", 2 }, { "/b/new.md", 1 }, { "/b/themes/new.md", 1 } };
    // part-1/one.md is the same in both and stays out, while part-2/one.md goes from 1 to 2. Names
    // are relative to the folder and sorted.
    EXPECT_THAT(changed_files("/b", before, after), ElementsAre("gone.md", "new.md", "part-2/one.md", "themes/new.md"));
}

TEST(Changes, TellReadersWhatTheyMissed)
{
    ChangeLog log;
    for (int i = 1; i <= 201; ++i)
        log.record({ std::to_string(i) });
    // An empty record does not count: the generation below is still 201.
    log.record({});

    auto const none = std::chrono::seconds(0);
    EXPECT_EQ(log.wait(0, none).generation, 201u);
    // The log keeps 200 changes. After 0 a reader lacks 1 to 201, one too many; after 1 it lacks 2
    // to 201, which are all there.
    EXPECT_TRUE(log.wait(0, none).behind) << "the first change is forgotten";
    EXPECT_FALSE(log.wait(1, none).behind);
    EXPECT_THAT(log.wait(200, none).changed, ElementsAre("201"));
    EXPECT_THAT(log.wait(201, none).changed, IsEmpty());
}

TEST(Changes, ConcernTheFilesOfTheBookAlone)
{
    SmallBook const book;
    auto const folder = book.folder.path;
    auto const before = take_snapshot(folder / "book.toml").value();
    files::rename(folder / "manuscript/01-storm.md", folder / "manuscript/01-gale.md").value();
    files::remove_file(folder / "manuscript/02-morning.md").value();
    for (auto const* name : { "notes.txt", "themes/notes.txt", "themes/old/mine.toml" })
        book.write(name, "not the book's");
    book.write("themes/noir.toml", "");
    EXPECT_THAT(changed_files(folder, before, take_snapshot(folder / "book.toml").value()),
        ElementsAre("manuscript/01-gale.md", "manuscript/01-storm.md", "manuscript/02-morning.md", "themes/noir.toml"));
}

TEST(Changes, ReachTheWaitingPage)
{
    SmallBook book;
    book.open_window();
    // The watcher's first look only learns what is there. Nobody knows when it takes it, so the other editor goes on saving.
    std::jthread const other_editor([&](std::stop_token const& stop) {
        // The thread is declared after the book, so it is stopped and joined before the book it
        // writes to is destroyed. The number makes each save differ from the one before.
        for (int save = 0; !stop.stop_requested(); ++save) {
            book.write("manuscript/01-storm.md", "# The Storm\n\nIt was " + std::to_string(save) + " o'clock.\n");
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
        }
    });
    auto const news = parse_json(book.get("/api/changes", "since=0&wait=20").body).value();
    EXPECT_EQ(news["changed"], Json::array({ "manuscript/01-storm.md" }));
    EXPECT_GE(news["generation"], 1); // more, when this thread had to wait for its turn
}

TEST(Changes, EndWithTheirWindows)
{
    // The request and the closing race each other, so fifty rounds give both orders a chance.
    // Nothing is written once the window is open; a waiter that missed the closing would sleep its
    // 20 seconds and break the limit of 15.
    for (int i = 0; i < 50; ++i) {
        SmallBook book;
        book.write("book.toml", "[build]\ntheme = \"missing\"\n"); // so no pages are set
        book.open_window();
        auto const start = std::chrono::steady_clock::now();
        std::jthread page([&] { book.get("/api/changes", "since=9&wait=20"); });
        close_book_context(*book.context);
        page.join();
        book.context->watcher.join();
        EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(15)) << "somebody waited for a window that is gone";
    }
}

}
