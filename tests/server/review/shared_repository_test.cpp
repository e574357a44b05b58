// A book that shares its repository with another one, or with lines that keep files out of versions.
#include "tests/server/review/book_with_editor.hpp"

namespace folvane::gui::server {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// The tests run either on a single book from write_book or on a series: two book folders, one and
// two, under one git repository. All of them talk to the same server context, so which book
// answers depends on the last call to open.
class SharedRepository : public BookWithEditor {
protected:
    // Takes away the single book at the top first, so that the two folders hold the only books.
    // The first chapters differ in one word, so a patch of "late" fits either book. A failed
    // ASSERT leaves just this method, and the calling test still runs on.
    void write_series() const
    {
        std::filesystem::remove_all(book.folder.path / "manuscript");
        run("rm book.toml");
        // The loop variable is a std::string because two plain character pointers could not be
        // joined with + below.
        for (std::string const name : { "one", "two" }) {
            book.write(name + "/book.toml", "[book]\ntitle = \"Book " + name + "\"\nauthor = \"A. Writer\"\n");
            book.write(name + "/manuscript/1.md", "# Night\n\nIt was late in book " + name + ".\n\nThe end.\n");
            book.write(name + "/manuscript/2.md", thanks);
        }
        // Pointing HEAD at main before the first commit names the line whatever git is set to use
        // by default; later checks expect main.
        ASSERT_EQ(run("git init -q && git symbolic-ref HEAD refs/heads/main && git add -A && git commit -qm First"), "");
    }
    // Changes nothing but the folder in the context, so a pass under way in the other book stays
    // as it is. After a book is moved, this has to be called again with its new place.
    void open(std::string const& name) const { book.context->folder = files::canonicalize(book.folder.path / name).value(); }
    std::string text_of(std::string const& name) const { return read(name + "/manuscript/1.md"); }

    std::string const thanks = "# Thanks\n\nTo all who read it.\n"; // in each book of the series
};

TEST_F(SharedRepository, EachBookHasItsOwnPasses)
{
    write_series();
    open("one");
    send();
    bring_in(patched({ { "late", "early" } }));
    // Kept to compare with later: book one must still show this same card after book two has sent
    // out and brought in a pass of its own.
    auto const card = suggestions().at(0);
    // HEAD~1 exists only if a version was recorded after the one commit of write_series. As no
    // pass owns this line, both books list it, while review/copyedit shows up in book one alone.
    run("git branch review/ending HEAD~1"); // the author's own, whatever it is called
    EXPECT_EQ(get("/api/history")["branches"], Json({ "main", "review/copyedit", "review/ending" }));

    open("two");
    auto const history = get("/api/history");
    EXPECT_THAT(history["stages"], IsEmpty());
    EXPECT_EQ(history["branches"], Json({ "main", "review/ending" }));
    EXPECT_THAT(suggestions(), IsEmpty());
    EXPECT_EQ(refusal(finish(Json::object(), "copyedit")), "there is no pass called copyedit");
    EXPECT_EQ(refusal(post("/api/review/give-up", { { "pass", "copyedit" } })), "there is no pass called copyedit open on this book.");
    EXPECT_EQ(refusal(try_to_bring_in(patched({ { "late", "noon" } }))), "there is no pass open to read copy.docx into.");

    // It has one of the same name, and goes on with it when the first one's is over.
    EXPECT_EQ(send()["branch"], "review/copyedit.2");
    bring_in(patched({ { "late", "dark" } }));
    EXPECT_THAT(changes(), ElementsAre("It was late in book two. → It was dark in book two."));
    open("one");
    EXPECT_EQ(suggestions(), Json({ card }));
    take_all();
    EXPECT_EQ(refusal(finish()), "");
    open("two");
    // Its line is review/copyedit.2, but the pass itself is still called copyedit. The number
    // belongs to the line's name and does not reach the author.
    EXPECT_EQ(get("/api/review/plan")["pass"], "copyedit");
    take_all();
    EXPECT_EQ(refusal(finish()), "");
    EXPECT_EQ(text_of("one") + text_of("two"), "# Night\n\nIt was early in book one.\n\nThe end.\n# Night\n\nIt was dark in book two.\n\nThe end.\n");
    // Both copyedit lines are gone, the author's own is left, and ls adds nothing to the output.
    EXPECT_EQ(run("git branch --format='%(refname:short)'; ls .git/folvane"), "main\nreview/ending\n");
}

// Both have answered something in a pass of that name when one of them sends another out: the version holds both records.
TEST_F(SharedRepository, ARecordThatOnlyChangedSendsNothing)
{
    write_series();
    for (auto const* name : { "one", "two" }) {
        open(name);
        send();
        bring_in(patched({ { "late", "early" } }));
        take_all();
    }
    open("one");
    EXPECT_EQ(refusal(finish()), "");
    // Book one's record changes once more after its pass is over, so there is a change of book one
    // lying about when book two sends. That must not show up as a stage in book one.
    EXPECT_EQ(refusal(post("/api/pass/describe", { { "pass", "copyedit" }, { "about", "The first round" } })), "");
    open("two");
    EXPECT_EQ(refusal(finish()), "");
    EXPECT_EQ(send()["branch"], "review/copyedit");
    open("one");
    EXPECT_THAT(get("/api/history")["stages"], IsEmpty());
}

// The record of a reader whose copy has just come is first recorded with the next version, and that may be the other book's.
TEST_F(SharedRepository, AReaderOfOneBookSendsNothingOfTheOther)
{
    write_series();
    open("one");
    send("readers");
    auto const signed_by = [&](std::string const& who, std::string const& word) {
        // Closes the running text, puts in an insertion signed by the reader, and opens a new run
        // for the rest, so the XML stays well formed. With Mara and Alas the sentence reads "Alas,
        // It was late".
        return patched({ { "It was late", "</w:t></w:r><w:ins w:id='1' w:author='" + who + "'><w:r><w:t>" + word + ", </w:t></w:r></w:ins><w:r><w:t>It was late" } });
    };
    bring_in(signed_by("Mara", "Alas"));
    // A second copy signed by someone else becomes a pass of its own, named after that reader,
    // which the history lists as jon next to readers.
    EXPECT_EQ(bring_in(signed_by("Jon", "Truly"))["pass"], "Jon");
    auto const passes = [&] {
        Texts names;
        // The answer needs a name of its own: looping straight over get(...)["stages"] could leave
        // a reference into a temporary that is already gone.
        auto const history = get("/api/history");
        for (auto const& stage : history["stages"])
            names.push_back(stage.value("pass", ""));
        return names;
    };
    open("two");
    send();
    EXPECT_THAT(passes(), ElementsAre("copyedit"));
    open("one");
    EXPECT_THAT(passes(), ElementsAre("jon", "readers"));
}

TEST_F(SharedRepository, APassGoesOnWhereverItsBookStandsByNow)
{
    // One round of the test: ignored is what .gitignore holds, move is the shell command run while
    // the pass is open, book is the folder to open afterwards, and why is printed when a check
    // fails.
    struct Case {
        std::string why, ignored, move, book;
    };
    // In "another one has its name", book one becomes three and book two becomes one, so the pass
    // has to be found in three and not in the folder it started from. For "at the top", the star
    // skips names with a leading dot, so .gitignore is moved by name; rmdir would fail if it
    // stayed behind.
    Case const cases[] = {
        { "another name", "", "mv one rain", "rain" },
        { "in a folder", "", "mkdir series && mv one series/", "series/one" },
        { "at the top", "", "mv one/* one/.gitignore . && rmdir one", "." },
        { "all have other names", "", "mv one 1 && mv two 2", "1" },
        { "another one has its name", "", "mv one three && mv two one", "three" },
        { "it has another one's name", "", "mv two three && mv one two", "two" },
        { "no version holds its record", "passes/\n", "true", "one" },
        { "neither", "passes/\n", "mv one rain", "rain" },
        { "recorded there", "", "mv one rain && git add -A && git commit -qm Renamed", "rain" },
    };
    // The last field is bound as folder, because the name book would hide the fixture's member
    // that the loop writes with.
    for (auto const& [why, ignored, move, folder] : cases) {
        write_series();
        book.write(".gitignore", ignored);
        open("one");
        send();
        bring_in(patched({ { "late", "early" } }));
        EXPECT_EQ(run(move), "") << why;
        open(folder);
        EXPECT_THAT(changes(), ElementsAre("It was late in book one. → It was early in book one.")) << why;
        // The path in sent dates from before the move, so it is set to the document's present
        // place before the next copy is made.
        sent["path"] = (book.context->folder / "review" / sent.value("document", "")).string();
        // Repeats the change already brought in and adds another; the finished text must hold each
        // of them once.
        bring_in(patched({ { "late", "early" }, { "The end", "An end" } }));
        take_all();
        EXPECT_EQ(refusal(finish()), "") << why;
        EXPECT_EQ(text_of(folder), "# Night\n\nIt was early in book one.\n\nAn end.\n") << why;
        // No output from status means the move has been recorded along with the finished pass, and
        // none from fsck means no broken objects. Only main is left.
        EXPECT_EQ(run("git status --short; git fsck --no-dangling 2>&1; git branch --format='%(refname:short)'"), "main\n") << why;
        // The star does not match names with a leading dot, so .git and .gitignore are named too.
        // The next round starts with a new repository.
        run("rm -rf .git .gitignore *");
    }
}

// The reverse of a move: the book that had the pass is deleted, and neither a new book nor the one
// renamed into its folder may inherit it.
TEST_F(SharedRepository, ABookThatTakesThePlaceOfAnotherHasNoneOfItsPasses)
{
    write_series();
    open("one");
    send();
    run("rm -r one");
    book.write("three/book.toml", "[book]\ntitle = \"Book three\"\nauthor = \"A. Writer\"\n");
    book.write("three/manuscript/1.md", "# Night\n\nIt was late in book three.\n\nThe end.\n");
    // The same second chapter as in the deleted book, so a matching file alone must not be enough
    // to claim the pass.
    book.write("three/manuscript/2.md", thanks);
    run("mv two one");
    for (auto const* name : { "three", "one" }) {
        open(name);
        EXPECT_THAT(get("/api/history")["stages"], IsEmpty()) << name;
    }
}

TEST_F(SharedRepository, APassStaysWhateverTheAuthorRecordsOnItsLine)
{
    write_book({ { "manuscript/1.md", "# One\n\nIt was late.\n" }, { "manuscript/2.md", "# Two\n\nThe boat came back.\n" } });
    send();
    bring_in(patched({ { "late", "early" } }));
    EXPECT_EQ(refusal(post("/api/save", { { "message", "Read in" } })), "");
    ASSERT_EQ(go("review/copyedit"), "");
    book.write("manuscript/2.md", "# Two\n\nThe boat came back at noon.\n");
    EXPECT_EQ(refusal(post("/api/save", { { "message", "More" } })), "");
    ASSERT_EQ(go("main"), "");
    EXPECT_EQ(get("/api/history")["branches"], Json({ "main", "review/copyedit" }));
    // Contains leaves room for further changes, as the author has also edited the second chapter
    // on this line.
    EXPECT_THAT(changes(), testing::Contains("It was late. → It was early."));
}

TEST_F(SharedRepository, ALineThatStandsInTheWayOfPassesIsNamed)
{
    turn_on();
    // Git cannot hold a branch called review next to one called review/copyedit, since the first
    // name would have to be a folder for the second.
    run("git branch review");
    EXPECT_THAT(refusal(post("/api/review/start", { { "pass", "copyedit" } })), HasSubstr("git branch -m review"));
    // The refused start has left no files behind and recorded no version.
    EXPECT_EQ(run("git status --short; git log --format=%s"), "What was here when Folvane started keeping history\n");
    run("git branch -m review old");
    send();
}

TEST_F(SharedRepository, APassIsThereThoughNoVersionHoldsItsRecord)
{
    write_book({ { "manuscript/1.md", "# One\n\nIt was late.\n" } });
    book.write(".gitignore", "passes/\n");
    send();
    bring_in(patched({ { "late", "early" } }));
    EXPECT_THAT(changes(), ElementsAre("It was late. → It was early."));
}

TEST_F(SharedRepository, AChapterThatIsRecordedStaysWhateverKeepsItOutSince)
{
    write_book({ { "manuscript/1.md", "# One\n\nIt was late.\n" }, { "manuscript/diary.md", "# Two\n\nThe boat came back.\n" } });
    turn_on();
    // Written after turn_on, and the order matters: git's ignore rules do not touch files it
    // already tracks. Written earlier, the same line makes the start of a pass fail, as the last
    // test shows.
    book.write(".gitignore", "diary*\n");
    send();
    bring_in(patched({ { "late", "early" } }));
    // The diary must not be mistaken for a chapter the editor has added.
    EXPECT_THAT(get("/api/review/plan")["plan"]["from_editor"], IsEmpty());
    take_all();
    EXPECT_EQ(refusal(finish()), "");
    EXPECT_EQ(titles(), "One, Two");
}

TEST_F(SharedRepository, WhatTheEditorAddedComesInWhateverItsName)
{
    write_book({ { "manuscript/1.md", "# One\n\nIt was late.\n" }, { "manuscript/2.md", "# Two\n\nThe boat came back.\n" } });
    // The patterns fit the names the new files get, notes-on-the-road.md and a .png, so a plain
    // git add would pass over both.
    book.write(".gitignore", "*notes*\n*.png\n");
    send();
    bring_in(saved_by_libreoffice(R"([{ "do": "chapter", "at": "late", "nth": 0, "title": "Notes on the Road", "text": "It was long.", "picture": "picture.png" }])"));
    take_all();
    EXPECT_EQ(refusal(finish()), "");
    EXPECT_EQ(titles(), "One, Notes on the Road, Two");
    // Asks the version and not the folder, where ignored files would be found in any case.
    auto const recorded = run("git ls-tree -r --name-only HEAD");
    EXPECT_THAT(recorded, testing::AllOf(HasSubstr("notes-on-the-road.md"), HasSubstr(".png")));
}

TEST_F(SharedRepository, WordChaptersThatGitKeepsElsewhereComeBack)
{
    auto const in_word = word::document(word::heading("Opening") + word::line("The boat left at six.") + word::line("Nobody waved."));
    write_book({ { "manuscript/1.docx", in_word }, { "manuscript/2.md", "# Two\n\nThe boat came back.\n" } });
    book.write(".gitattributes", "*.docx filter=lfs diff=lfs merge=lfs -text\n");
    turn_on();
    run("git config filter.lfs.clean 'git-lfs clean -- %f'");
    send();
    // git show prints what is stored, without running filters, so this proves the version holds a
    // short pointer and not the Word file itself.
    EXPECT_THAT(run("git show HEAD:manuscript/1.docx"), testing::StartsWith("version https://git-lfs"));
    bring_in(patched({ { "at six", "at ten" }, { "came back", "came home" } }));
    EXPECT_THAT(changes(), testing::UnorderedElementsAre("The boat left at six. → The boat left at ten.", "The boat came back. → The boat came home."));
}

TEST_F(SharedRepository, NoPassGoesOutThatCouldNotComeBack)
{
    write_book({ { "manuscript/1.md", "# One\n\nIt was late.\n" }, { "manuscript/diary.md", "# Two\n\nThe boat came back.\n" } });
    book.write(".gitignore", "diary*\n");
    turn_on();
    auto const start_pass = [&] { return refusal(post("/api/review/start", { { "pass", "copyedit" } })); };
    EXPECT_THAT(start_pass(), HasSubstr("No version holds manuscript/diary.md"));
    // The heading "passes:" with nothing under it means an empty folder; review does not exist,
    // and the 1 counts main as the only branch.
    EXPECT_EQ(run("ls passes review 2>/dev/null; git branch | wc -l"), "passes:\n1\n");

    run("rm -r .git .gitignore passes");
    write_series();
    book.write(".gitignore", "two/\n");
    // The ignore line alone would change nothing, as write_series has recorded both books.
    // --cached takes the second out of the versions but leaves its files on disk.
    run("git rm -rq --cached two && git commit -qm 'Without the second one'");
    open("two");
    EXPECT_THAT(refusal(post("/api/save", { { "message", "More" } })), HasSubstr("is told to leave this book out"));
    EXPECT_THAT(start_pass(), HasSubstr("No version holds manuscript/1.md"));
}

}
}
