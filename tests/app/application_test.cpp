/*
 * Runs the whole application on a desktop without a screen and checks what a user would get from
 * it. The tests play the desktop's part: they start the program again, choose menu items, close
 * windows and send commands, then look at the windows, questions and answers. Much of the work is
 * done in background jobs, so a test waits for these before it looks. Commands and requests wait
 * for their own answers.
 */
#include "folvane-app/application.hpp"
#include "tests/app/headless.hpp"
#include "tests/temporary_folder.hpp"
#include "tests/wait_until.hpp"

#include <atomic>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <nlohmann/json.hpp>
#include <thread>

namespace folvane::app {

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// The program, running on a desktop of the test's own until the test ends.
class Program {
public:
    // The book and the first arguments must be there before the thread starts, as the application
    // reads them at once. The wait for the main window comes before the wait for jobs, since at
    // first there may be no job to wait for.
    explicit Program(std::vector<std::string> arguments = {})
        : desktop(folder.path / "data")
    {
        book("salt", "Salt");
        desktop.first_arguments = std::move(arguments);
        desktop.first_folder = folder.path;
        running_ = std::jthread([this] { application_.run(); });
        wait_until([&] { return desktop.shown().contains("main"); });
        wait_for_jobs(); // the book is open
    }

    // The page function of a test may refer to locals that are gone by now. It is replaced once no
    // job can still be using it, and the new one says that all is saved, so no window holds up the
    // exit.
    ~Program()
    {
        wait_for_jobs();
        desktop.page = [](auto, auto) { return Json(true); };
        desktop.choose_menu("quit");
        wait_for_jobs();
    }

    Path book(std::string const& name, std::string const& title) const
    {
        folder.write(name + "/book.toml", "[book]\ntitle = \"" + title + "\"\n");
        folder.write(name + "/manuscript/01.md", "# One\n\nWords.\n");
        return folder.path / name;
    }

    std::string title_of(std::string const& window) const
    {
        auto const windows = desktop.shown();
        auto const found = windows.find(window);
        return found == windows.end() ? "no window" : found->second.title;
    }

    TemporaryFolder folder;
    HeadlessPlatform desktop;

private:
    // Members are destroyed from the last to the first: the thread is joined, then the application
    // goes, then the desktop and the folder that it used.
    Application application_ { desktop };
    std::jthread running_;
};

std::string refusal(Result<Json> const& answer) { return answer ? "no refusal" : answer.error().message; }

}

TEST(Application, SaysWhyABookOfItsArgumentsCannotBeOpened)
{
    TemporaryFolder const folder;
    folder.write("book/book.toml", "");
    folder.write("chapters/1.md", "");
    folder.write("slip/book.toml", "[book");
    folder.write("set/book.toml", "books = [{ path = '../book' }]");
    // An empty reason means that the path must be accepted. Both a folder and the book.toml in it
    // name a book, and an empty book.toml is enough.
    std::pair<std::string, std::string> const cases[] = {
        { "book", "" },
        { "book/book.toml", "" },
        { "bok", "no such path: " },
        { "chapters", "is not a Folvane book" },
        { "chapters/1.md", "is not a Folvane book" },
        { "slip", "is not valid TOML" },
        { "set", "is a box set" },
    };
    for (auto const& [path, reason] : cases) {
        // The flag comes first, to show that it is passed over and not taken for a path.
        auto const named = check_arguments({ "--flag", path }, folder.path);
        EXPECT_EQ(named.has_value(), reason.empty()) << path;
        EXPECT_THAT(named ? "" : full_text(named.error()), HasSubstr(reason));
    }
    // Without a path there is nothing to refuse.
    EXPECT_TRUE(check_arguments({ "--flag" }, folder.path));
}

TEST(Application, OpensTheBookOfItsArguments)
{
    // Only the first path counts: “other” names nothing in the folder, and still the book opens.
    Program program({ "--flag", "salt/book.toml", "other" });
    EXPECT_EQ(program.title_of("main"), "Salt");
    EXPECT_EQ(program.desktop.shown()["main"].address, "folvane://app/main/");

    // A later start hands its book to this process: in a window of its own, or where it is open already.
    program.book("pepper", "Pepper");
    program.desktop.start_again({ "pepper" }, program.folder.path);
    wait_for_jobs();
    EXPECT_EQ(program.title_of("book-2"), "Pepper");
    // The dot is resolved against the folder of the later start, so it means the salt book, which
    // the main window already shows.
    program.desktop.start_again({ "." }, program.folder.path / "salt");
    wait_for_jobs();
    EXPECT_EQ(program.desktop.front_window(), "main");
    EXPECT_EQ(program.desktop.windows().size(), 2u);
    // The latest opened comes first. Bringing the salt window forward does not count as opening,
    // or salt would stand above pepper.
    EXPECT_EQ(program.folder.read("data/recent.txt"), (program.folder.path / "pepper").string() + "\n" + (program.folder.path / "salt").string());
}

TEST(Application, StaysOnTheWelcomePageWithoutABook)
{
    // The path does not exist, so the program starts without a book instead of failing, and the
    // book's interface answers 404.
    Program program({ "nothing-here" });
    EXPECT_EQ(program.desktop.shown()["main"].address, "folvane://welcome/");
    EXPECT_EQ(program.desktop.request({ .window = "main", .method = "GET", .address = "/api/state" }).status, 404);

    auto const open = [&](std::string const& path) { return program.desktop.command("main", "open_book", { { "path", path } }); };
    EXPECT_EQ(refusal(open(program.folder.path.string())), program.folder.path.string() + " is not a Folvane book — nothing in it says what the book is.");
    program.folder.write("set/book.toml", "[book]\ntitle = \"All\"\n[[books]]\npath = \"../salt\"\n");
    EXPECT_THAT(refusal(open((program.folder.path / "set").string())), testing::AllOf(HasSubstr("is a box set, so there is nothing here to edit"), HasSubstr(" build " + (program.folder.path / "set").string())));
    // Without a path the desktop is asked for one. It has no choice prepared, which counts as a
    // cancelled dialog.
    EXPECT_EQ(refusal(program.desktop.command("main", "open_book", { { "path", nullptr } })), "cancelled");
    // Refused while the window shows the welcome page; the same command succeeds below, once a
    // book is open in it.
    EXPECT_EQ(refusal(program.desktop.command("main", "view_state", Json::object())), "This window may not run view_state.");
    EXPECT_EQ(program.title_of("main"), "Folvane");

    auto const opened = open((program.folder.path / "salt").string());
    ASSERT_TRUE(opened);
    EXPECT_EQ((*opened)["url"], "folvane://app/main/");
    EXPECT_EQ(program.desktop.command("main", "recent_books", Json::object())->dump(), R"([{"name":"Salt","path":")" + (program.folder.path / "salt").string() + "\"}]");
    ASSERT_TRUE(program.desktop.command("main", "view_state", { { "preview", true } }));
    EXPECT_TRUE(program.desktop.tick("preview"));

    // The file is changed behind the application's back. The next view_state picks up the language
    // and turns “de-AT” into “de_AT”, the form in which dictionaries are named.
    program.folder.write("salt/book.toml", "[book]\ntitle = \"Salz\"\nlanguage = \"de-AT\"\n");
    ASSERT_TRUE(program.desktop.command("main", "view_state", Json::object()));
    EXPECT_EQ(program.desktop.spelling(), std::vector<std::string> { "de_AT" }) << "a new language counts without opening the book again";
}

TEST(Application, StartsBooksFromDocuments)
{
    Program program;
    auto const document = program.folder.write("my_first-novel.md", "# My Novel\n\nby Ann Writer\n\n# One\n\nText.\n\n# Two\n\nText.\n");
    // Taken in this order: the document answers choose_document, and the folder answers new_book,
    // which is given no place for the book.
    program.desktop.choices = { document, program.folder.path };
    auto const chosen = program.desktop.command("main", "choose_document", Json::object());
    ASSERT_TRUE(chosen) << refusal(chosen);
    EXPECT_EQ((*chosen)["title"], "My Novel");
    EXPECT_EQ((*chosen)["author"], "Ann Writer");

    // The spaces around the title are dropped before the folder name is made from it: “ My Novel ”
    // becomes “my-novel”.
    auto const started = program.desktop.command("main", "new_book", { { "title", " My Novel " }, { "author", "Ann Writer" }, { "document", document.string() } });
    ASSERT_TRUE(started) << refusal(started);
    EXPECT_EQ((*started)["path"], (program.folder.path / "my-novel").string());
    // The choices are used up by now, so asking for a folder would give “cancelled”. This message
    // shows that the title is checked first.
    EXPECT_EQ(refusal(program.desktop.command("main", "new_book", { { "title", "  " } })), "give the book a title");
    program.desktop.choices = { document };
    auto const taken = program.desktop.command("main", "open_in_new_window", Json::object());
    ASSERT_TRUE(taken) << refusal(taken);
    EXPECT_EQ((*taken)["document"]["name"], "my_first-novel.md") << "a manuscript that is chosen among the books";
    program.desktop.choices = { program.folder.path };
    // The same title leads to the same folder name, and my-novel was made above.
    EXPECT_THAT(refusal(program.desktop.command("main", "new_book", { { "title", "My Novel" } })), HasSubstr("there is already something at "));
}

TEST(Application, ClosesWindowsWhenTheirWordsAreSaved)
{
    Program program({ "salt" });
    program.book("pepper", "Pepper");
    program.desktop.start_again({ "pepper" }, program.folder.path);
    wait_for_jobs();

    // A page that answers with a text instead of true gives the reason why it can't close yet. The
    // desktop has no answer prepared, so the question is taken as a no and the window stays.
    program.desktop.page = [](auto, auto) { return Json("what you last wrote has not been saved yet"); };
    program.desktop.press_close("book-2");
    wait_for_jobs();
    EXPECT_THAT(program.desktop.questions(), ElementsAre("what you last wrote has not been saved yet"));
    program.desktop.choose_menu("quit");
    wait_for_jobs();
    // One question from the close button and one from quitting. Had the exit gone on to the second
    // window, there would be three.
    EXPECT_EQ(program.desktop.questions().size(), 2u) << "the first window that stays open stops the exit";
    EXPECT_EQ(program.desktop.windows().size(), 2u);

    std::string while_saving;
    program.desktop.page = [&](std::string window, auto) {
        std::this_thread::sleep_for(std::chrono::milliseconds(100)); // time for a window that would not wait to go
        while_saving = program.title_of(window);
        return Json(true);
    };
    program.desktop.press_close("book-2");
    wait_for_jobs();
    // “no window” here would mean that the window was closed before its page had finished saving.
    EXPECT_EQ(while_saving, "Pepper");
    EXPECT_THAT(program.desktop.windows(), ElementsAre("main"));
}

TEST(Application, SavesAndAsksNobodyWhenItIsEndedFromOutside)
{
    Program program({ "salt" });
    program.book("pepper", "Pepper");
    program.desktop.start_again({ "pepper" }, program.folder.path);
    wait_for_jobs();

    // Atomic because pages answer in background jobs, which may run at the same time.
    std::atomic<int> saved = 0;
    program.desktop.page = [&](std::string window, auto) {
        ++saved;
        // The main window reports unsaved words, which would raise a question on a normal exit.
        // Here both pages are called, nothing is asked and both windows close.
        return window == "main" ? Json("what you last wrote has not been saved yet") : Json(true);
    };
    program.desktop.end_from_outside();
    wait_for_jobs();
    EXPECT_EQ(saved, 2);
    EXPECT_THAT(program.desktop.questions(), ElementsAre());
    EXPECT_THAT(program.desktop.windows(), ElementsAre());
}

TEST(Application, SendsMenuItemsToTheWindowInFront)
{
    Program program({ "salt" });
    std::string asked;
    program.desktop.page = [&](std::string window, std::string script) {
        asked = window + ": " + script;
        return Json(true);
    };
    program.desktop.choose_menu("comments");
    wait_for_jobs();
    // The menu id is passed as a quoted string. A page without the function gives null, and an
    // error in it comes back as text, so the script has an answer in each case.
    EXPECT_EQ(asked, "main: try { return window.folvaneMenu ? await window.folvaneMenu(\"comments\") : null } catch (fault) { return String(fault) }");
}

}
