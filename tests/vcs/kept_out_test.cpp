/*
 * Fills a book's folder with files and ignore lines, records a version and compares the names git
 * then lists in HEAD with a list written out by hand. For ignore lines made by chance there is no
 * such list, and git itself is asked instead. record() does the recording and the listing in one
 * step, so a file was kept out if its name is missing from the answer. Later calls within a test
 * build on the versions and the index that earlier ones left, so their order matters.
 */
#include "base/text.hpp"
#include "tests/vcs/book_with_git.hpp"

#include <random>

namespace folvane::vcs {
namespace {

class KeptOut : public History {
protected:
    // Lists the whole tree of HEAD, not just what changed, with a space after each name, hence the
    // space at the end of the expected texts. Only the .gitignore at the top is dropped; one in a
    // subfolder stays in the list. If recording fails, the test goes on and lists the version
    // before.
    std::string record(std::string_view name = "More") const
    {
        auto const version = record_version(*open_repository(book.path).value(), name);
        EXPECT_TRUE(version) << full_text(version.error());
        return git("ls-tree -r --name-only HEAD | grep -v '^.gitignore$' | tr '\\n' ' '");
    }
};

TEST_F(KeptOut, LeavesOutWhatGitWould)
{
    home.write(".gitconfig", "[user]\nname = Ann Ott\nemail = ann@example.org\n[core]\nexcludesFile = ~/everywhere\n");
    home.write("everywhere", "*.bak\n");
    ASSERT_EQ(git("init -q"), "");
    book.write(".git/info/exclude", "private.txt\n");
    // The last pattern catches notes/x/y/old-1.md, as ** spans folders, but not notes/old-10.md,
    // as ? stands for one character.
    book.write(".gitignore", "my\\ passwords.txt\n*.key\nnotes/**/old-?.md\n");
    // These lines count from book/: /plan.md holds back book/plan.md but not book/a/plan.md, and
    // !open.key overrules *.key from the folder above. book/review/notes.md is expected in the
    // version in spite of review/.
    book.write("book/.gitignore", "build/\nreview/\n/plan.md\n!open.key\n");
    for (auto const* name : { "my passwords.txt", "book/book.toml", "book/private.txt", "book/my passwords.txt", "book/a.key", "book/open.key", "book/plan.md", "book/a/plan.md",
             "book/one.md.bak", "book/review/notes.md", "book/build/book.pdf", "notes/x/y/old-1.md", "notes/old-10.md" })
        book.write(name, "");
    EXPECT_EQ(record(), "book/.gitignore book/a/plan.md book/book.toml book/open.key book/review/notes.md notes/old-10.md ");
}

// git itself says what it would leave out, of folders and lines that chance has made.
TEST_F(KeptOut, ReadsLinesAsGitDoes)
{
    // The seed is fixed, so that a failure comes back with the same folders and lines.
    std::mt19937 random(7);
    auto const one_of = [&](std::initializer_list<char const*> list) { return std::string(list.begin()[random() % list.size()]); };
    auto const some_line = [&] {
        // Repeated entries set the odds: about one line in four begins with "!", one in three with
        // "/".
        auto line = one_of({ "", "", "", "!" }) + one_of({ "", "", "/" });
        for (auto parts = 1 + random() % 3; parts > 0; --parts)
            line += one_of({ "a", "b", "ab", "*", "**", "a*", "*b", "?", "[ab]", "[!a]", "[a-b]b", "\\a", "[[:alpha:]]", "c\\ " }) + (parts > 1 ? "/" : "");
        return line + one_of({ "", "", "/", " ", "  " }) + "\n";
    };
    for (int round = 0; round < 20; ++round) {
        TemporaryFolder const folder;
        for (int file = 0; file < 15; ++file) {
            std::string name;
            for (auto depth = random() % 4; depth > 0; --depth)
                name += one_of({ "a", "b", "ab", "ba" }) + "/";
            // These names hold a dot or begin with c, so none can equal a folder's name such as a
            // or ab, and no file is written where a folder has to be.
            folder.write(name + one_of({ "a.", "b.", "ab.", "c ." }) + one_of({ "a", "b" }), "");
            folder.write(name + one_of({ "ca", "cb", "c " }), "");
        }
        std::string lines;
        for (auto const* place : { ".gitignore", "a/.gitignore", "a/b/.gitignore" }) {
            std::string text;
            for (auto count = random() % 4; count > 0; --count)
                text += some_line();
            folder.write(place, text);
            lines += std::string(place) + ":\n" + text;
        }
        std::string ours;
        // Asked before git init, while the folder has no .git yet.
        auto const files = book_files(folder.path).value();
        for (auto const& file : files)
            ours += file.string() + "\n";
        // Nothing is added to the index, so -o lists every file that the ignore lines let through,
        // the .gitignore files among them.
        auto const theirs = run_in(folder.path, "git init -q; git ls-files -o --exclude-standard | LC_ALL=C sort");
        auto const sorted = run_in(folder.path, "LC_ALL=C sort <<'END'\n" + ours + "END\n");
        ASSERT_EQ(sorted, theirs) << lines;
    }
}

// Read by trying each way, these lines would take years.
TEST_F(KeptOut, ReadsNoLineForEver)
{
    std::string stars, folders;
    for (int i = 0; i < 12; ++i)
        stars += "**/a/";
    for (int i = 0; i < 40; ++i)
        folders += "a/";
    book.write(".gitignore", stars + "b\n" + replace_all(stars, "**/a/", "*a") + "b\n");
    book.write(".gitattributes", stars + "b filter=lfs\n");
    book.write(folders + "c", "");
    book.write(folders + std::string(100, 'a'), "");
    ASSERT_TRUE(init_repository(book.path));
    EXPECT_EQ(record(), ".gitattributes " + folders + std::string(100, 'a') + " " + folders + "c ");
}

TEST_F(KeptOut, GoesOnRecordingWhatWasRecordedOnce)
{
    // git commits these itself, so .vale.ini is in the history although its name begins with a
    // dot, and research/old.md before any line names its folder.
    for (auto const* name : { "a.md", "research/old.md", ".vale.ini" })
        book.write(name, "");
    ASSERT_EQ(git("init -q && git add -A && git commit -qm First"), "");
    book.write(".gitignore", "research/\n");
    for (auto const* name : { "research/new.md", ".stversions/a.md", ".sync_0a1b.db", ".a.md.swp", ".stfolder" })
        book.write(name, "");
    EXPECT_EQ(record(), ".vale.ini a.md research/old.md ");
    // --cached takes the file out of the index but leaves it in the folder, where the ignore line
    // now applies to it.
    EXPECT_EQ(git("rm -q --cached research/old.md; git commit -qm 'Out of it'"), "");
    book.write("a.md", "more");
    EXPECT_EQ(record(), ".vale.ini a.md ") << "until the author has git forget it";

    book.write("keys.txt", "old");
    book.write("diary/one.md", "old");
    ASSERT_EQ(record(), ".vale.ini a.md diary/one.md keys.txt ");
    book.write(".gitignore", "research/\nkeys.txt\ndiary/\n");
    // HEAD still holds both here and only the index has let them go, so it is the index that
    // decides what counts as recorded.
    EXPECT_EQ(git("rm -rq --cached keys.txt diary"), "");
    EXPECT_EQ(record(), ".vale.ini a.md ") << "and no commit of git's own is needed";
}

TEST_F(KeptOut, RecordsWhatAChapterShowsWhereverItLies)
{
    home.write(".gitconfig", "[user]\nname = Ann Ott\nemail = ann@example.org\n");
    book.write("book.toml", "[book]\ncover = \".cover.png\"\n");
    // The links need decoding before they name a file: %20 is a space and \_ an underscore. The
    // last picture is shown too, but private/ holds it back, and names in backticks are words, not
    // links.
    book.write("manuscript/a.md", "![The coast](../.attachments/map%20of%20the%20coast.png)\n\n![](../.gitbook/assets/my\\_map.png) ![](../.gitbook/private/a.png)\n\nPut the key into `.env`, and see `.ssh/config`.");
    for (auto const* name : { ".env", ".ssh/config", ".cover.png", ".attachments/map of the coast.png", ".attachments/unused.png", ".gitbook/assets/my_map.png", ".gitbook/private/a.png", ".stversions/a.png", ".other.png" })
        book.write(name, "old");
    book.write(".gitignore", "private/\n");
    ASSERT_TRUE(init_repository(book.path));
    auto const all = ".attachments/map of the coast.png .cover.png .gitbook/assets/my_map.png book.toml manuscript/a.md ";
    EXPECT_EQ(record(), all);
    book.write(".attachments/map of the coast.png", "new");
    EXPECT_EQ(record(), all);
    EXPECT_EQ(git("show --format= --name-only HEAD"), ".attachments/map of the coast.png\n");
}

TEST_F(KeptOut, KnowsATitleThatBeginsWithDots)
{
    // Three dots are read as the start of a title; one or two still hide the file.
    for (auto const* name : { "manuscript/...or Not.md", "manuscript/.hidden.md", "manuscript/..md" })
        book.write(name, "");
    ASSERT_TRUE(init_repository(book.path));
    EXPECT_EQ(record(), "manuscript/...or Not.md ");
}

TEST_F(KeptOut, LeavesOutFinishedFilesAndNothingBesideThem)
{
    for (auto const* name : { "book.toml", "road.pdf", "road-cover.pdf", "road-cover.toml", "cover-front.png", "map.png", "one.docx", "figures/a.pdf", "themes/own.toml", "finished/proof.pdf", "finished/road.epub" })
        book.write(name, "");
    // Being listed is not the whole rule: book.toml and one.docx are listed and stay, while
    // road-cover.toml is not listed and goes. The folder finished/ has a list of its own, which
    // names road.epub but not proof.pdf.
    book.write(".made.json", R"({ "book.toml": "", "cover-front.png": "", "one.docx": "", "road-cover.pdf": "1", "road.pdf": "2", "road.pdf: made from": "3" })");
    book.write("finished/.made.json", R"({ "road.epub": "1" })");
    ASSERT_TRUE(init_repository(book.path));
    EXPECT_EQ(record(), "book.toml figures/a.pdf finished/proof.pdf map.png one.docx themes/own.toml ");
}

// Secret words are in cipher in what git keeps; their plain text must not get there by another way.
TEST_F(KeptOut, LeavesToGitWhatItKeepsInAnotherForm)
{
    book.write("a.md", "plain");
    // The later line wins for open.md, so it has no filter and its plain text may be recorded.
    // diary.md keeps the filter, and its new text must not replace what git holds.
    book.write("private/.gitattributes", "*.md filter=cipher\nopen.md -filter\n");
    book.write("private/diary.md", "in cipher");
    ASSERT_EQ(git("init -q && git add -A && git commit -qm First"), "");
    for (auto const* name : { "private/diary.md", "private/open.md" })
        book.write(name, "plain");
    record();
    EXPECT_EQ(git("show HEAD:private/diary.md HEAD:private/open.md"), "in cipherplain");
}

}
}
