/*
 * Moves a book between its lines of work and checks that words are neither lost nor mixed up, that
 * files outside the history stay as they are, and that a failed move leaves the former state. The
 * tests prepare a repository through the fixture or with git itself, move with go and start, and
 * compare the folder and git's own report with what was there before. Several depend on an exact
 * order: a version has to be recorded before the files change again, and a lock or limit is set
 * just before the move it disturbs.
 */
#include "tests/server/history/book_with_history.hpp"

#include <csignal>
#include <sys/resource.h>
#include <thread>

namespace folvane::gui::server {
namespace {

using testing::HasSubstr;
using testing::StartsWith;
using Moving = BookWithHistory;

TEST_F(Moving, KeepsWordsOnTheirOwnLineAndTouchesNothingElse)
{
    book.write("notes 10:30.md", "notes");
    // A file in the first version and a folder in the second, so each move has to turn one into
    // the other.
    book.write("ideas", "a file");
    book.write("build/book.pdf", "");
    book.write("review/copy.docx", "");
    turn_on();
    auto const first = get("/api/history")["versions"][0]["id"].get<std::string>();
    run("rm ideas");
    book.write("ideas/deep/one.md", "in a folder");
    record();
    book.write(storm, "unrecorded");
    // The number and the time of a file change if it is replaced or written again, even with the
    // same text. The chapter in this list is the same on both lines and must not be touched
    // either.
    auto const untouched = "stat -c '%i %y' build/book.pdf review/copy.docx " + morning;
    auto const times = run(untouched);

    // Without "record" the request is refused; start sends it, and the writing then becomes a
    // version on main before the new line begins.
    EXPECT_THAT(refusal(post("/api/branch", { { "name", "other" } })), StartsWith("There is writing here that no version holds yet"));
    ASSERT_EQ(start(" Fin de l’été ", first), "");
    EXPECT_EQ(run("git log -1 --format=%s main"), "Before starting Fin-de-l-été\n");
    book.write(storm, "another ending");
    // Nothing has to change to stay on the same line, so unrecorded writing is no hindrance; going
    // to main would replace it.
    EXPECT_EQ(go("Fin-de-l-été"), "") << "it is there already";
    EXPECT_EQ(go("main"), "there is writing here that has not been recorded. Save it first, or it would be lost moving to main.");
    record();

    // The second round starts from what the first one left, and so finds leftovers of a move in
    // either direction.
    for (int round = 0; round < 2; ++round) {
        EXPECT_EQ(go(" main "), "");
        EXPECT_EQ(status() + read(storm) + ", " + read("ideas/deep/one.md"), "## main\nunrecorded, in a folder");
        EXPECT_EQ(go("Fin-de-l-été"), "");
        EXPECT_EQ(status() + read(storm) + ", " + read("ideas"), "## Fin-de-l-été\nanother ending, a file");
    }
    EXPECT_EQ(run(untouched), times);
}

// Earlier programs recorded no picture in a hidden folder, and their chapters show it.
TEST_F(Moving, LeavesPicturesThatTheOtherLineDoesNotKnow)
{
    auto const map = ".gitbook/assets/map.png";
    book.write(storm, "# The Storm\n\n![Map](../.gitbook/assets/map.png)\n");
    // The branch is made before the picture exists, so early knows the chapter that shows it but
    // not the picture.
    ASSERT_EQ(run("git init -q && git symbolic-ref HEAD refs/heads/main && git add -A && git commit -qm First && git branch early"), "");
    book.write(map, "old");
    record();
    ASSERT_THAT(run("git ls-files"), HasSubstr(map));
    EXPECT_EQ(go("early"), "");
    EXPECT_EQ(read(map), "old");
    // The picture lies there without being part of this line, and still does not count as
    // unrecorded writing; otherwise the way back to main would be refused.
    EXPECT_EQ(get("/api/history")["unrecorded"], false);
    EXPECT_EQ(go("main"), "");
    EXPECT_EQ(read(map), "old");
    EXPECT_EQ(status(), "## main\n");

    // It is recorded there with the next version, and each line then has its own.
    EXPECT_EQ(go("early"), "");
    // Now early holds "old" as well, so the "new" recorded on main can no longer show through.
    record();
    EXPECT_EQ(go("main"), "");
    book.write(map, "new");
    record();
    EXPECT_EQ(go("early"), "");
    EXPECT_EQ(read(map), "old");
    EXPECT_EQ(status(), "## early\n");
}

// Whoever also uses git by hand records finished files and the like, or leaves out later what is recorded already.
TEST_F(Moving, FindsTheWayToVersionsWithoutAFileThatIsLeftOutByNow)
{
    ASSERT_EQ(run("git init -q && git symbolic-ref HEAD refs/heads/main && git add -A && git commit -qm First && git branch early"), "");
    auto const first = run("git rev-parse HEAD | tr -d '\\n'");
    for (auto const* name : { "build/book.epub", ".obsidian/app.json", ".DS_Store", "notes/plan.md", ".attachments/map.png" })
        book.write(name, "old");
    // The f makes git take in even files that are ignored.
    ASSERT_EQ(run("git add -fA && git commit -qm 'By hand'"), "");
    // git goes on following a file that is recorded already, even if a later rule ignores it. So
    // notes/plan.md stays in the version that record makes.
    book.write(".gitignore", "notes/\n");
    record();
    auto const recorded = run("git ls-tree -r --name-only main");

    EXPECT_EQ(go("early"), "");
    EXPECT_EQ(get("/api/history")["unrecorded"], false);
    EXPECT_EQ(go("main"), "");
    EXPECT_EQ(status() + read("notes/plan.md"), "## main\nold");
    // Sent without "record", so this passes only if the files left out by now are not taken for
    // unrecorded writing.
    EXPECT_EQ(refusal(post("/api/branch", { { "name", "again" }, { "from", first } })), "") << "there is nothing to record first";
    EXPECT_EQ(go("main"), "");

    book.write(storm, "new words");
    EXPECT_EQ(start("once-more", first), "");
    EXPECT_EQ(run("git log --format=%s main"), "Before starting once-more\nMore\nBy hand\nFirst\n");
    // The version made on the way has to hold the same names as before; the ignored files must not
    // drop out of it.
    EXPECT_EQ(run("git ls-tree -r --name-only main"), recorded);
}

TEST_F(Moving, ForgetsPagesThatMayShowThePicturesOfTheOldLine)
{
    turn_on();
    book.get("/api/preview", "device=print&alone=1");
    // Otherwise the pages might not be there yet, or might arrive after the line has changed.
    wait_for_jobs(); // the whole book is being set
    ASSERT_GT(book.context->kept->size(), 0u);
    EXPECT_EQ(start("other"), "");
    EXPECT_EQ(book.context->kept->size(), 0u);
}

TEST_F(Moving, NeedsNoRoomForTemporaryFiles)
{
    turn_on();
    ASSERT_EQ(start("other"), "");
    book.write("figures/map.png", "a picture");
    record();
    // No folder, so nothing can be created below it. The checks up to unsetenv are EXPECTs, which
    // go on after a failure, so the setting does not reach later tests.
    setenv("TMPDIR", "/dev/null", 1);
    EXPECT_EQ(go("main"), "");
    EXPECT_EQ(go("other"), "");
    unsetenv("TMPDIR");
    EXPECT_EQ(read("figures/map.png"), "a picture");
    // grep finds nothing and fails, which run reports in this way: the move left nothing of that
    // name in .git.
    EXPECT_EQ(run("ls .git | grep folvane-moving"), "(failed)");
}

TEST_F(Moving, StartsOnlyWhereALineCanStart)
{
    turn_on();
    // A tag with a message is an object of its own that points to the version, so start has to
    // follow it. HEAD^{tree} below does exist, but it is a folder and no version.
    run("git tag -a -m Tagged tagged");
    EXPECT_EQ(start(" "), "Give the new line of work a name.");
    EXPECT_EQ(start("review"), "A line of work cannot be called review.");
    EXPECT_EQ(start("HEAD"), "A line of work cannot be called HEAD.");
    EXPECT_EQ(start("main"), "There is already a line of work called main.");
    EXPECT_THAT(start("x", "nonsense"), StartsWith("no such version: nonsense: "));
    EXPECT_THAT(start("x", "HEAD^{tree}"), StartsWith("HEAD^{tree} does not name a version of the book"));
    EXPECT_THAT(go("nowhere"), StartsWith("there is no line of work called nowhere: "));
    EXPECT_EQ(start("review/copy", "tagged"), "");
    // git fsck adds no output here, so the one line of the log is all that is left.
    EXPECT_EQ(run("git fsck; git reflog review-copy --format='%gn: %gs'"), "Ann Ott: branch: created review-copy at tagged\n");
}

TEST_F(Moving, PutsEverythingBackAfterAFailure)
{
    book.write("ideas", "a file");
    turn_on();
    // The old line has ideas as a file, the second chapter and the first text. A move there has to
    // change a folder into a file, bring a file back and replace another, and a failure has to
    // undo all of it.
    run("git branch old; rm ideas " + morning);
    book.write("ideas/one.md", "in a folder");
    book.write(storm, "new words");
    record();
    // Status, branches and the end of each file outside .git: it also shows a new line that was
    // left behind by a failed start.
    auto const all = "git status --short --branch; git branch; find . -path ./.git -prune -o -type f -print | sort | xargs tail";
    auto const before = run(all);

    // git does not change HEAD while this lock exists, so neither move can be completed.
    book.write(".git/HEAD.lock", "");
    EXPECT_THAT(go("old"), HasSubstr("HEAD.lock"));
    EXPECT_THAT(start("new", "old"), HasSubstr("HEAD.lock"));
    run("rm .git/HEAD.lock");
    EXPECT_EQ(run(all), before);

    // No version holds this file, so it may not be deleted, and the folder cannot make way for the
    // file ideas.
    book.write("ideas/one.md~", "an editor's own copy");
    EXPECT_EQ(go("old"), "could not clear ideas before moving to old: Directory not empty. Nothing has been changed.");
    run("rm ideas/one.md~");
    EXPECT_EQ(run(all), before);

    // git keeps a loose object in a folder named by the first two characters of its id; sed puts
    // the slash there. Without the object, the old text cannot be read.
    run("rm -f .git/objects/$(git rev-parse old:" + storm + " | sed 's|..|&/|')");
    EXPECT_THAT(go("old"), HasSubstr("object not found"));
    EXPECT_EQ(run(all), before);
}

TEST_F(Moving, SaysWhatCouldNotBePutBack)
{
    turn_on();
    run("git branch short");
    book.write(storm, std::string(100'000, 'x'));
    auto const id = record();
    // Makes the move fail after the short text was written, so that the long one has to be put
    // back.
    book.write(".git/HEAD.lock", "");

    // As on a full disk: the short text can be written, the long one not.
    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    // Only the soft limit is lowered, so it can be raised again below. The text of 100,000 bytes
    // is over it, and with SIGXFSZ ignored the write fails instead of ending the program.
    rlimit const small { 50'000, usual.rlim_max };
    signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &small);
    auto const sentence = go("short");
    setrlimit(RLIMIT_FSIZE, &usual);
    EXPECT_THAT(sentence, HasSubstr("could not put back " + storm + ". Version " + id.substr(0, 7) + " holds the book as it was."));
}

TEST_F(Moving, NeverWritesThroughALink)
{
    TemporaryFolder outside;
    for (auto const* name : { "figures/a.png", "same/c.png" })
        outside.write(name, "outside");
    book.write("notes.md", "first");
    // On the old line figures and same are links to folders outside, and alias.md and turned.md
    // are links to the notes. On main, figures is a real folder, alias.md a real file, and
    // turned.md leads elsewhere.
    run("ln -s " + outside.path.string() + "/* . && ln -s notes.md alias.md && ln -s notes.md turned.md");
    turn_on();
    run("git branch old && rm figures alias.md turned.md && ln -s same turned.md && mkdir figures");
    book.write("figures/a.png", "mine");
    book.write("alias.md", "no link");
    record();
    auto const links = "find . -type l -printf '%p %l\\n' | sort";
    for (int round = 0; round < 2; ++round) {
        EXPECT_EQ(go("old"), "");
        EXPECT_EQ(run(links), "./alias.md notes.md\n./figures " + outside.path.string() + "/figures\n./same " + outside.path.string() + "/same\n./turned.md notes.md\n");
        // The link figures has to go before figures/a.png is written, or "mine" would land in the
        // folder outside. The same holds for alias.md and the notes.
        EXPECT_EQ(go("main"), "");
        EXPECT_EQ(run(links), "./same " + outside.path.string() + "/same\n./turned.md same\n");
        EXPECT_EQ(read("figures/a.png") + " " + read("alias.md") + " " + status(), "mine no link ## main\n");
    }
    EXPECT_EQ(run_in(outside.path, "cat */*"), "outsideoutside");
    EXPECT_EQ(get("/api/history")["unrecorded"], false);
}

TEST_F(Moving, TrustsNoLineThatGitMade)
{
    book.write("review/copy.docx", "the editor's");
    // Reading the pipe would wait for a writer and the link would never end, so turning the
    // history on must open neither.
    run("mkfifo pipe; ln -s /dev/zero endless");
    turn_on();
    // Builds a version out of single objects, without files on disk: a text, a folder with it, a
    // top folder and a branch. In this way a folder can have a name that git add would not record.
    // By default the entries of main are kept, so that the line still holds a book; "true" prints
    // none.
    auto const line_with = [&](std::string const& line, std::string const& folder, std::string const& file, std::string const& rest = "git ls-tree main") {
        return run("blob=$(echo planted | git hash-object -w --stdin); tree=$(printf '100644 blob %s\\t" + file + "' $blob | git mktree);"
            + "top=$( (" + rest + "; printf '040000 tree %s\\t" + folder + "' $tree) | git mktree);"
            + "git branch " + line + " $(git commit-tree -m Planted $top)");
    };
    // ".GIT" is the same folder as .git where case does not count, and "git~1" can be its short
    // name on Windows. Looking at such a version is refused as well as moving there.
    for (std::string const name : { ".GIT", ".git", "git~1", ".." }) {
        ASSERT_EQ(line_with("bad", name, "planted"), "");
        EXPECT_THAT(go("bad"), HasSubstr("\"" + name + "\""));
        EXPECT_THAT(refusal(get("/api/version", "rev=bad")), HasSubstr("\"" + name + "\""));
        run("git branch -D bad");
    }
    line_with("bookless", "notes", "book.toml", "true");
    EXPECT_EQ(go("bookless"), "bookless holds no book, so Folvane cannot move there.");
    line_with("copy", "review", "copy.docx");
    // The move succeeds, but the file in review keeps the editor's text and not the one from the
    // line.
    EXPECT_EQ(go("copy"), "");
    EXPECT_EQ(read("review/copy.docx") + run("find . -name planted"), "the editor's");

    run("git config core.worktree ../..");
    EXPECT_THAT(refusal(get("/api/history")), StartsWith("the history in " + book.folder.path.string() + " belongs to another folder, "));
}

TEST_F(Moving, LosesNoSaveThatSucceeded)
{
    turn_on();
    run("git branch other");
    std::vector<std::string> saved;
    std::atomic<bool> is_over = false;
    std::thread writer([&] {
        // Writes on one thread while the other records and moves. The revision read with the
        // chapter goes back with it, and a word counts as saved only if the answer has a revision
        // and no conflict.
        for (int i = 0; !is_over; ++i) {
            auto chapter = get("/api/blocks", "path=" + storm);
            // The x at the end keeps word1 from being found inside word12.
            auto const word = "word" + std::to_string(i) + "x";
            chapter["blocks"].push_back(ir::blocks_to_value({ { ir::Para { .c = { { ir::Str { word } } } } } })[0]);
            chapter["path"] = storm;
            if (auto const answer = post("/api/blocks", chapter); answer.contains("revision") && !answer.value("conflict", false))
                saved.push_back(word);
            std::this_thread::sleep_for(std::chrono::milliseconds(5 * (i % 20))); // so that some moves find all recorded
        }
    });
    // Goes on until there were 200 rounds and 10 moves that succeeded. Only those count, so a
    // refused move is tried again towards the same line.
    for (int round = 0, moves = 0; round < 200 || moves < 10; ++round) {
        post("/api/save", { { "message", "More" } });
        auto const sentence = go(moves % 2 ? "main" : "other");
        moves += sentence.empty();
        if (!sentence.empty() && !sentence.starts_with("there is writing here")) {
            ADD_FAILURE() << sentence;
            // Leaves the loop but not the test: the thread has to be joined, since destroying one
            // that still runs ends the program. Without the break, a lasting error could keep
            // moves below 10 for ever.
            break;
        }
    }
    is_over = true;
    // After this no one else touches saved, so it can be read without a lock.
    writer.join();

    // A word may be on either line or only in the file that is not recorded yet; it is lost if it
    // is in none of the three.
    auto const kept = run("git show main:" + storm + " other:" + storm) + read(storm);
    EXPECT_FALSE(saved.empty());
    for (auto const& word : saved)
        EXPECT_TRUE(kept.contains(word)) << word;
}

}
}
