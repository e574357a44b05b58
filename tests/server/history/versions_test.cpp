/*
 * Drives the history requests of the server over a book in a real git repository, and checks their
 * JSON and refusals against what git itself prints. Each test brings the repository into one
 * state, through the server or with git commands, and records versions whose ids later requests
 * name in rev or from. Comparisons without from or to set the last version against the files on
 * disk. The steps in a test build on each other, so their order matters.
 */
#include "folvane/versions/vcs.hpp"
#include "tests/server/history/book_with_history.hpp"

namespace folvane::gui::server {
namespace {

using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;
using Versions = BookWithHistory;

// Joins one member of the listed items, each followed by a semicolon, so that one comparison
// checks content, order and count. An empty list gives an empty string, and an item without the
// member throws.
std::string each(Json const& list, std::string const& member)
{
    std::string all;
    for (auto const& item : list)
        all += item.at(member).get<std::string>() + ";";
    return all;
}

TEST_F(Versions, AreRecordedOnceHistoryIsOnAndGitKnowsTheAuthor)
{
    EXPECT_EQ(json_text(get("/api/history")), R"({"tracked":false,"versions":[]})");
    EXPECT_EQ(refusal(post("/api/save", { { "message", " " } })), "Give the version a name, so you can find it again.");
    for (auto const& answer : { post("/api/save", { { "message", "x" } }), get("/api/diff"), get("/api/version", "rev=HEAD") })
        EXPECT_THAT(refusal(answer), StartsWith("This book is not keeping history yet."));

    // An empty configuration leaves git without an author. The start is refused, yet history is on
    // afterwards: the second start says so, and the list is tracked with no versions.
    home.write(".gitconfig", "");
    EXPECT_THAT(refusal(post("/api/history/start")), HasSubstr("git does not know who you are."));
    EXPECT_EQ(refusal(post("/api/history/start")), "this book is already keeping history");
    EXPECT_EQ(json_text(get("/api/history")),
        R"({"author_unknown":true,"branch":"main","branches":[],"pass":null,"stage":{"name":"drafting"},"stages":[],)"
        R"("tracked":true,"unrecorded":true,"versions":[]})");
    EXPECT_EQ(refusal(get("/api/diff", "from=&to=")), "No versions recorded yet, so there is nothing to compare against.");

    git_home();
    auto const id = record(" First ");
    EXPECT_EQ(json_text(post("/api/save", { { "message", "Again" } })), R"({"reason":"Nothing has changed.","saved":false})");
    // The expected text ends after .gitignore, so status and fsck must print nothing. The blanks
    // around the name of the version are gone.
    EXPECT_EQ(run("git log --format='%H %s'; git show HEAD:.gitignore; git status --short; git fsck"), id + " First\nbuild/\nreview/\n");

    book.write(storm, "New");
    // Comparing by adding files to git would write new objects and raise this count, so it is
    // taken before and after the look.
    auto const objects = run("git count-objects");
    EXPECT_EQ(get("/api/history")["unrecorded"], true);
    EXPECT_EQ(run("git count-objects"), objects) << "looking stores nothing";
}

TEST_F(Versions, AreEqualWhereverTheirPicturesAreFound)
{
    TemporaryFolder elsewhere, temporary;
    elsewhere.write("far.png", "far");
    // The far picture is reached through a link that leaves the book, the near one lies beside its
    // chapter.
    std::filesystem::create_directory_symlink(elsewhere.path, book.folder.path / "figures");
    book.write("book.toml", "[book]\ntitle = \"Road\"\nauthor = \"Ann\"\ncover = \"cover.png\"\n");
    book.write("cover.png", "cover");
    book.write("manuscript/near.png", "near");
    book.write(storm, "# The Storm\n\n![Near](near.png)\n\n![Far](../figures/far.png)\n");
    turn_on();
    // A book file that cannot be parsed is recorded all the same, which puts a broken version
    // between two readable ones.
    book.write("book.toml", "[book\n");
    auto const broken = record();
    book.write("book.toml", "[book]\ntitle = \"Road\"\nauthor = \"Ann\"\ncover = \"other.png\"\n");
    auto const mended = record();

    // Has to be asked before TMPDIR changes, because temp_directory_path reads that variable.
    auto const usual = std::filesystem::temp_directory_path();
    setenv("TMPDIR", temporary.path.c_str(), 1);
    EXPECT_EQ(get("/api/diff")["empty"], true);
    // Two versions follow the one made by turn_on, so HEAD~2 is the state with cover.png. Only the
    // cover differs; neither picture makes its section count as changed.
    auto const delta = get("/api/diff", "from=HEAD~2")["delta"];
    EXPECT_EQ(json_text(delta["metadata"]) + json_text(delta["sections"]), R"([{"after":"other.png","before":"cover.png","field":"cover"}][])");
    auto const sentence = refusal(get("/api/version", "rev=" + broken));
    EXPECT_THAT(sentence, HasSubstr(": book.toml is not valid TOML"));
    EXPECT_THAT(sentence, Not(HasSubstr(temporary.path.string())));
    EXPECT_EQ(get("/api/version", "rev=" + mended)["title"], "Road");
    setenv("TMPDIR", usual.c_str(), 1);
    EXPECT_TRUE(std::filesystem::is_empty(temporary.path));
}

TEST_F(Versions, AreKeptElsewhereOnlyWhenTheAuthorSaysSo)
{
    TemporaryFolder const elsewhere;
    vcs::remember_answers_in(elsewhere.path / "answers.txt");
    auto const store = elsewhere.path / "store";
    // Git leaves a small .git file in the book that points to the store, so the history lies
    // outside the book folder.
    ASSERT_EQ(run("git init -q -b main --separate-git-dir " + store.string()), "");
    EXPECT_EQ(get("/api/history")["elsewhere"], store.string());
    EXPECT_THAT(refusal(post("/api/save", { { "message", "x" } })), HasSubstr("outside of it"));
    // Only the folder that really holds this history can be allowed; any other name is refused and
    // the save stays blocked.
    EXPECT_THAT(refusal(post("/api/history/allow", { { "folder", "/" } })), HasSubstr("no history in /"));
    EXPECT_EQ(refusal(post("/api/history/allow", { { "folder", store.string() } })), "");
    auto const recorded = record("Mine");
    EXPECT_EQ(get("/api/history")["versions"][0]["id"], recorded);
}

TEST_F(Versions, AreReadAndComparedAlsoBelowTheirRepository)
{
    EXPECT_EQ(run("mkdir inner && mv book.toml manuscript inner && git init -q -b main"), "");
    // The server now sees the inner folder as the book, while the test still writes from the outer
    // one, hence the inner/ in its paths.
    book.context->folder /= "inner";
    auto const first = record("First");
    book.write("inner/" + storm, "# The Storm\n\nIt was very late.\n\n## Later\n\n> Quoted\n\n- Listed\n");
    auto const second = record("Storm");
    book.write("inner/" + morning, "Noon.\n");
    record("Noon");

    auto const version = get("/api/version", "rev=" + second.substr(0, 7));
    EXPECT_EQ(version["rev"], second);
    EXPECT_EQ(version["parent"], first);
    EXPECT_EQ(each(version["delta"]["sections"], "title"), "The Storm;");
    // The quotation and the list item count as paragraphs, the heading between them does not.
    EXPECT_EQ(json_text(version["sections"].end()[-2]["paragraphs"]), R"(["It was very late.","Quoted","Listed"])");
    // The first version has no parent to be compared with.
    EXPECT_EQ(get("/api/version", "rev=" + first)["delta"], nullptr);
    EXPECT_EQ(get("/api/version", "rev=main")["short"], nullptr);

    // An empty source means the whole book: the storm and the morning have both changed since the
    // first version.
    EXPECT_EQ(get("/api/diff", "from=" + first + "&source=")["delta"]["sections"].size(), 2u);
    EXPECT_EQ(get("/api/diff", "from=" + first)["delta"]["words_after"], get("/api/stats")["total"]);
    EXPECT_EQ(each(get("/api/diff", "from=" + first + "&source=manuscript/01-storm.md")["delta"]["sections"], "title"), "The Storm;");
    // Noon is left out because it touched another chapter.
    EXPECT_EQ(each(get("/api/chapter", "source=manuscript/01-storm.md")["versions"], "message"), "Storm;First;");
    EXPECT_EQ(refusal(get("/api/chapter", "source=manuscript/01-Storm.md")), "manuscript/01-Storm.md is not a file this book is made of");

    EXPECT_EQ(start("older", first), "");
    EXPECT_EQ(read("inner/" + storm), "# The Storm\n\nIt was late.\n");
}

TEST_F(Versions, AreListedBreadthFirst)
{
    turn_on();
    // Two commits on each side of a fork, then a merge that --no-ff keeps as a commit of its own.
    run("commit() { git commit -q --allow-empty -m $1; }; git branch side; commit a1; commit a2; git checkout -q side; commit b1; commit b2;"
        "git checkout -q main; git merge -q --no-ff side -m merge");
    // Versions come by their distance from the newest: both parents of the merge, then both
    // grandparents, then the shared root. Following one side to its end would give a2, a1, b2, b1.
    EXPECT_EQ(each(get("/api/history")["versions"], "message"), "merge;a2;b2;a1;b1;What was here when Folvane started keeping history;");
    // A limit of zero still gives one version.
    EXPECT_EQ(each(get("/api/history", "limit=0")["versions"], "message"), "merge;");
}

}
}
