/*
 * Drives the borrowing of pages through the server's replies and compares them with what then lies
 * in both folders. A borrowed page has three texts: the lender's, this book's and a copy kept
 * under .folvane, and its standing comes from comparing them. Borrowing writes the page, the kept
 * copy, its pictures and last an entry in reuse.toml; updating takes the lender's newer text, and
 * detaching drops the entry and the copy but leaves the page. Refusals are checked by a snapshot
 * of the folder before and after.
 */
#include "base/hash.hpp"
#include "base/text.hpp"
#include "folvane/reuse.hpp"
#include "tests/server/borrowed_pages/two_books.hpp"
#include "tests/word_document.hpp"

namespace folvane::gui::server {

using BorrowedPages = TwoBooks;

// One page goes the whole way round: borrowed, listed, recorded and let go.
TEST_F(BorrowedPages, AreTheSameBytesAndLeaveNothingBehindWhenLetGo)
{
    EXPECT_EQ(json_text(shown()), R"({"pages":[],"teasers":[]})");
    EXPECT_EQ(json_text(borrow({ about })), R"({"borrowed":1})");
    // The kept copy is named after the page's path with its slash and dot dropped:
    // manuscript/90-about.md becomes manuscript90-aboutmd, and .md is added.
    auto const kept = ".folvane/reuse/manuscript90-aboutmd.md";
    // The text has CRLF line ends and no last newline, so a rewrite that tidied either would fail
    // here.
    EXPECT_EQ(folder.read(about), about_text);
    EXPECT_EQ(folder.read(kept), about_text);
    auto const page = shown()["pages"][0];
    EXPECT_EQ(page["title"], "About the Author");
    EXPECT_EQ(page["says"], "in step");
    // The hash is FNV-1a over the page's bytes, as 16 hex digits. The time is copied from the
    // reply, so this checks only that record and reply agree on it. "at" is empty because the
    // lender has no commit to name.
    EXPECT_EQ(folder.read("reuse.toml"),
        "# Pages this book borrows from another, and what they looked like\n# when they were taken. The screen “Linked sections” writes this.\n\n"
        "[[element]]\ninto = \"manuscript/90-about.md\"\nfrom = \""
            + lender.from() + "\"\ntake = \"manuscript/90-about.md\"\nat = \"\"\nhash = \"" + hex_16(fnv1a_64(about_text))
            + "\"\ntaken = \"" + page.value("taken", "") + "\"\n");

    EXPECT_EQ(send("detach", { { "page", about } })["page"], about);
    EXPECT_EQ(folder.read(about), about_text);
    // With the last entry gone, reuse.toml goes too, instead of staying behind with only its
    // heading. A second detach then finds no entry and is refused.
    EXPECT_FALSE(files::exists(folder.path / "reuse.toml") || files::exists(folder.path / kept));
    EXPECT_EQ(refusal(send("detach", { { "page", about } })), about + " is not a page this book borrows");
}

// Both lender chapters repeat one top heading above their own. It is dropped and the next level
// raised, so "## Arrival" arrives as "# Arrival", whether the repeated heading is the book's title
// or not.
TEST_F(BorrowedPages, LeaveTheTitleOfTheirBookBehind)
{
    for (std::string const above : { "# Night Crossing\n\n", "# Part 1\n\n" }) {
        lender.write(arrival, above + "## Arrival\n\nThey came by night.\n");
        lender.write(ship, above + "## The Ship\n\nIt was old.\n");
        // On the second round the page is already borrowed from this same book, and borrowing
        // again simply takes it afresh.
        borrow({ arrival });
        EXPECT_EQ(folder.read(arrival), "# Arrival\n\nThey came by night.\n");
        EXPECT_EQ(shown()["pages"][0]["title"], "Arrival");
        EXPECT_EQ(standing(), "in-step");

        lender.write(arrival, above + "## Arrival\n\nThey came at noon.\n");
        // One difference only: the dropped heading and the raised level are applied before
        // comparing, or they would show up as changes too.
        EXPECT_EQ(answer(get("/api/reuse/drift", "page=" + arrival))["theirs"].size(), 1u);
        EXPECT_EQ(refusal(update(arrival)), "");
        EXPECT_EQ(folder.read(arrival), "# Arrival\n\nThey came at noon.\n");
    }
}

// Drift is told in two lists, both measured from the kept copy: what the lender changed since, and
// what this book changed since.
TEST_F(BorrowedPages, TellEachSideApartAndNeverCostWordsUnasked)
{
    lender.write(about, about_text + "\n\n# Also by\n\nOne book and a story.\n");
    borrow({ about });
    auto const drift = [&] { return answer(get("/api/reuse/drift", "page=" + about)); };

    auto const newer = about_text + "\n\n# Also by\n\nOne book and a half.\n";
    lender.write(about, newer);
    EXPECT_EQ(standing(), "behind");
    // Built on the old text, not the newer one, so both sides have now moved away from the kept
    // copy and "behind" becomes "diverged".
    write(about, about_text + "\n\n# Also by\n\nOne book and a story.\n\nMine.\n");
    EXPECT_EQ(standing(), "diverged");
    EXPECT_EQ(json_text(drift()["theirs"]), R"([{"now":"One book and a half.","was":"One book and a story."}])");
    // A null "was" marks a paragraph that is new, with nothing in the kept copy to set beside it.
    EXPECT_EQ(json_text(drift()["mine"]), R"([{"now":"Mine.","was":null}])");
    EXPECT_EQ(shown()["pages"][0]["mine"], 1);
    EXPECT_THAT(refusal(update(about)), HasSubstr("has been edited in this book"));
    // The flag gives leave to lose the edits. The paragraph "Mine." is gone afterwards and the
    // page equals the lender's text byte for byte.
    EXPECT_EQ(refusal(update(about, true)), "");
    EXPECT_EQ(folder.read(about), newer);
    EXPECT_EQ(standing(), "in-step");

    // These bytes are not valid UTF-8. Standing must still be told, and since the lender has not
    // moved since the update, it is a change on this side alone.
    write(about, "caf\xe9");
    EXPECT_EQ(standing(), "changed-here");
    // The kept copy goes with this folder. Without it there is nothing to measure either side
    // from, so drift is refused.
    std::filesystem::remove_all(folder.path / ".folvane");
    EXPECT_THAT(refusal(drift()), HasSubstr("Folvane no longer has " + about));
    // A lender without its book.toml no longer counts as a book, even though its pages are still
    // there. Leave to overwrite does not help.
    std::filesystem::remove(lender.path / "book.toml");
    EXPECT_EQ(refusal(update(about, true)), lender.from() + " is not where it was, so there is no newer version to take");
    // Only the file is removed here, not its entry, and the list still leaves the page out.
    std::filesystem::remove(folder.path / about);
    EXPECT_THAT(shown()["pages"], IsEmpty()) << "taken out, it is borrowed no more";
}

// The mark #two exists in both books, so a link carried over as it is would lead to this book's
// "Morning" instead of the lender's ship.
TEST_F(BorrowedPages, NeverShowAnotherBooksChapter)
{
    lender.write(arrival, "# Arrival {#one}\n\nSee [](#two), [the *old* ship](#two), [](#own) and [](#nothing).\n\n![A](a.png)\n\n{#own}\n\nLast.\n");
    lender.write(ship, "# The Ship {#two}\n\nIt was old.\n");
    write("manuscript/02-morning.md", "# Morning {#two}\n\nHere.\n");
    borrow({ arrival });
    // Links that leave the page become plain words: the target's title if the link has no text,
    // else its own text with its emphasis. #own is on the page itself and stays a link. #nothing
    // has no target, so its name is all that is left to print.
    EXPECT_THAT(folder.read(arrival), HasSubstr("See The Ship, the *old* ship, [](#own) and nothing.\n"));
    EXPECT_THAT(folder.read(arrival), HasSubstr("\n\nLast.\n"));
    // The file differs from the lender's because of the changed links, yet that must not count as
    // an edit or as news.
    EXPECT_EQ(standing(), "in-step");

    lender.write(arrival, lender.read(arrival) + "\nNewer.\n");
    EXPECT_EQ(standing(), "behind");
    EXPECT_EQ(json_text(answer(get("/api/reuse/drift", "page=" + arrival))["theirs"]), R"([{"now":"Newer.","was":null}])");
    update(arrival);
    EXPECT_EQ(standing(), "in-step");
}

TEST_F(BorrowedPages, NameTheVersionThatTheyWereTakenFrom)
{
    // Name and mail are given on the command line so that the commit works on a machine where git
    // has no identity set up. The head file is written after the commit and is not part of it.
    auto const command = "cd " + lender.path.string() + " && git init -q && git add -A && git -c user.name=A -c user.email=a@example.org "
                                                        "commit -qm First && git rev-parse HEAD > head";
    ASSERT_EQ(std::system(command.c_str()), 0);
    borrow({ about });
    // git ends its output with a newline and the record does not, hence the one added here.
    EXPECT_EQ(shown()["pages"][0].value("at", "") + "\n", lender.read("head"));
}

TEST_F(BorrowedPages, BringTheirPicturesAndWriteOverNone)
{
    // One reference for each case: three to bring, one whose name is taken by another picture, one
    // that is here already, one that does not exist, and several that must stay where they are. A
    // reference may count from the page's folder, as map.png does, or from the book's, as
    // art/head.png does.
    std::string const page = "# About {image=art/head.png}\n\n![](map.png)\n\n![](../figures/a.JPG)\n\n![](figures/own.png)\n\n"
                             "![](figures/same.png) ![](gone.png) ![](a.folvane) ![](.git/hooks/post-commit) ![](.git/x.png) ![](out.png)\n";
    lender.write(about, page);
    // Each file holds its own path as its content, so reading a copy tells where it came from.
    for (auto const* name : { "art/head.png", "manuscript/map.png", "figures/a.JPG", "figures/own.png", "figures/same.png", "figures/new.svg",
             ".git/hooks/post-commit", ".git/x.png" })
        lender.write(name, name);
    lender.write("a.folvane", lender.read("book.toml"));
    // A picture by name, but the link leads out of the lender's folder, so it is not brought.
    std::filesystem::create_symlink(folder.path / "book.toml", lender.path / "out.png");
    // Same name with other bytes forces a new name for the borrowed picture. Same name with the
    // same bytes, on the next line, needs no copy and no new name.
    write("figures/own.png", "mine");
    write("figures/same.png", "figures/same.png");

    // The new name adds the lender's folder name as a slug, and the page's reference is changed to
    // match.
    auto const other = "figures/own-" + ir::slugify(lender.path.filename().string(), "") + ".png";
    borrow({ about });
    for (auto const* name : { "art/head.png", "manuscript/map.png", "figures/a.JPG" })
        EXPECT_EQ(folder.read(name), name);
    EXPECT_EQ(folder.read("figures/own.png"), "mine");
    EXPECT_EQ(folder.read(other), "figures/own.png");
    EXPECT_EQ(folder.read(about), replace_all(page, "figures/own.png", other));
    // figures/new.svg is a proper picture of the lender's, but nothing on the page asks for it
    // yet.
    for (auto const* name : { "a.folvane", ".git", "out.png", "figures/new.svg" })
        EXPECT_FALSE(files::exists(folder.path / name)) << name;

    lender.write(about, page + "\n![](figures/new.svg)\n");
    update(about);
    EXPECT_EQ(folder.read("figures/new.svg"), "figures/new.svg");

    // A newer picture of the same name comes too, but never over one that is this book's.
    for (auto const* name : { "manuscript/map.png", "figures/own.png", "figures/same.png" })
        lender.write(name, "newer");
    // The page's text has not changed since the update. Newer pictures alone put it behind.
    EXPECT_EQ(standing(), "behind");
    update(about);
    EXPECT_EQ(standing(), "in-step");
    // Both came from the lender, so the newer bytes replace them under the names they have here.
    EXPECT_EQ(folder.read("manuscript/map.png") + folder.read(other), "newernewer");
    // figures/same.png stood in this book before the borrowing and stays this book's, though the
    // bytes were equal then. The newer one needs a name of its own, and the page now points to
    // that.
    EXPECT_EQ(folder.read("figures/own.png") + folder.read("figures/same.png"), "minefigures/same.png");
    EXPECT_THAT(folder.read(about), HasSubstr("figures/same-"));
}

TEST_F(BorrowedPages, ARefusalLeavesTheFolderAsItWas)
{
    TemporaryFolder const no_book;
    lender.write("manuscript/01-storm.md", "# Another Storm\n");
    lender.write("manuscript/05-word.docx", "PK\xff\xfe");
    lender.write(".git/config", "");
    // A link back to this book's own folder: the two paths differ as text, so only resolving them
    // shows that the book would borrow from itself.
    std::filesystem::create_directory_symlink(folder.path, no_book.path / "self");
    struct Case {
        std::string book;
        Names files;
        std::string refusal;
    };
    // Where several pages are asked for, a good one comes first: had it been written before the
    // rest were checked, the snapshot would show it. The path through ".." ends inside the lender
    // and is refused all the same, as is the absolute one.
    Case const cases[] = {
        { lender.from(), {}, "say which pages to borrow" },
        { lender.from(), { about, ship, "manuscript/01-storm.md" }, "manuscript/01-storm.md already exists in this book." },
        { lender.from(), { about, "manuscript/05-word.docx" }, "05-word.docx is not a file of " + lender.path.string() + ": stream did not" },
        { lender.from(), { "manuscript/../" + about }, "is not a file of" },
        { lender.from(), { (lender.path / about).string() }, "is not a file of" },
        { lender.from(), { ".git/config" }, "is not a file of" },
        { "../nowhere at all", { about }, "no book at " },
        { no_book.path.string(), { about }, "is not a Folvane book" },
        { (no_book.path / "self").string(), { about }, "a book cannot borrow from itself" },
    };
    auto const before = all_in(folder);
    for (auto const& [book, files, words] : cases) {
        EXPECT_THAT(refusal(send("borrow", { { "book", book }, { "files", files } })), HasSubstr(words));
        EXPECT_EQ(all_in(folder), before) << words;
    }

    // The record is written last of all.
    std::filesystem::create_symlink(no_book.path / "elsewhere", folder.path / "reuse.toml");
    EXPECT_THAT(refusal(borrow({ about, ship })), HasSubstr("reuse.toml"));
    std::filesystem::remove(folder.path / "reuse.toml");
    EXPECT_EQ(all_in(folder), before);
    // The same request succeeds once the link is gone, so the failed try left nothing in its way.
    EXPECT_EQ(borrow({ about, ship })["borrowed"], 2);
}

// A page from one lender may be replaced by another's under the same path, but not while it holds
// edits.
TEST_F(BorrowedPages, GiveWayToAnotherBooksPageOnlyWhileUnedited)
{
    Lender const third;
    third.write(about, "# About Him\n");
    auto const from_third = [&] { return refusal(send("borrow", { { "book", third.from() }, { "files", { about } } })); };
    borrow({ about });
    write(about, "My words.");
    EXPECT_THAT(from_third(), HasSubstr("already exists in this book"));
    EXPECT_EQ(folder.read(about), "My words.");
    // Borrowing again from the same lender does go over the edits. That makes the page unedited,
    // which is why the third book is let in on the next line.
    EXPECT_EQ(refusal(borrow({ about })), "");
    EXPECT_EQ(from_third(), "");
    // The old entry is replaced, not joined by a second one for the same path.
    EXPECT_EQ(shown()["pages"].size(), 1u);
    EXPECT_EQ(shown()["pages"][0]["from"], third.from());
}

TEST_F(BorrowedPages, AreInTheBookOnceOrRefused)
{
    write("chapters/one.md", "# One\n");
    // Under the first setting a page put in manuscript/ would lie outside the pattern and never be
    // printed. The second describes several books, not one. Both must be refused before anything
    // is written.
    for (auto const& [toml, words] : { std::pair { "[build]\nmanuscript = 'chapters/*.md'\n", R"(["chapters/*.md"])" },
             std::pair { "[[books]]\npath = 'one'\n", "set of books" } }) {
        say(toml);
        auto const before = all_in(folder);
        EXPECT_THAT(refusal(borrow({ about })), HasSubstr(words));
        EXPECT_THAT(refusal(teaser("")), HasSubstr(words));
        EXPECT_EQ(all_in(folder), before);
    }
    say("[build]\nmanuscript = '**/*.md'\n");
    borrow({ about });
    // The pattern takes in every folder, and the kept copy under .folvane ends in .md too, yet the
    // page is listed once.
    EXPECT_THAT(order(), ElementsAre("chapters/one.md", "manuscript/01-storm.md", "manuscript/02-morning.md", about));

    lender.write("manuscript/about.md", about_text);
    EXPECT_EQ(json_text(borrow({ "manuscript/about.md" })), R"({"borrowed":1})") << "whatever stands beside it";
    std::filesystem::rename(lender.path / "manuscript/about.md", lender.path / "manuscript/about 2.md");
    // A name with " 2" at its end beside about.md is taken for a copy of it. The about.md meant
    // here is the one borrowed just before, since the lender's own has been renamed away.
    EXPECT_THAT(refusal(borrow({ "manuscript/about 2.md" })), HasSubstr("it is a copy of manuscript/about.md."));
}

// reuse.toml may come with a folder from elsewhere, so its paths are checked on reading as
// strictly as those in a request.
TEST_F(BorrowedPages, ARecordFromSomebodyElseReachesNothing)
{
    TemporaryFolder const outside;
    outside.write("x.md", "");
    write(".git/config", "");
    write(".GIT/config", "");
    write(about, about_text);
    std::filesystem::create_symlink(outside.path / "x.md", folder.path / "out.md");
    std::filesystem::create_symlink(".git/config", folder.path / "in.md");
    std::filesystem::create_symlink(outside.path / "x.md", lender.path / "out.md");
    auto const far = "../" + outside.path.filename().string();
    // The first ten rows name a bad place to write, the last four a bad place to read. Between
    // them they try parent folders, absolute paths, links out and links into .git, a folder, the
    // book's own two records and a name with a zero character. .GIT is there for file systems that
    // ignore case.
    reuse::Element const records[] = {
        { far + "/x.md", lender.from(), about },
        { (outside.path / "x.md").string(), lender.from(), about },
        { ".git/config", lender.from(), about },
        { ".GIT/config", lender.from(), about },
        { "out.md", lender.from(), about },
        { "in.md", lender.from(), about },
        { "manuscript", lender.from(), about },
        { "book.toml", lender.from(), about },
        { "reuse.toml", lender.from(), about },
        { "a\\u0000.md", lender.from(), about },
        { about, "/dev", "zero" },
        { about, far, "x.md" },
        { about, lender.from(), far + "/x.md" },
        { about, lender.from(), "out.md" },
    };
    for (auto const& record : records) {
        SCOPED_TRACE(record.into + " " + record.take);
        write("reuse.toml", "element = [{ into = \"" + record.into + "\", from = '" + record.from + "', take = '" + record.take + "', hash = '' }]");
        auto const before = std::pair(all_in(folder), all_in(outside));
        std::string const page = shown()["pages"][0]["page"];
        EXPECT_EQ(standing(), "source-missing");
        // Leave to overwrite is given on purpose, so the refusal rests on the paths and not on
        // edits.
        EXPECT_THAT(refusal(update(page, true)), HasSubstr("is not where it was"));
        EXPECT_EQ(std::pair(all_in(folder), all_in(outside)), before);
        // Such an entry can still be dropped. This comes after the comparison because it changes
        // reuse.toml.
        EXPECT_EQ(refusal(send("detach", { { "page", page } })), "");
    }
}

TEST_F(BorrowedPages, ABrokenRecordIsToldOfAndNeverWrittenOver)
{
    // From broken syntax to finer faults: a number for the list, a number for an entry, an entry
    // without its hash, and one whose "at" is not text.
    for (std::string const text : { "[[element", "element = 1", "element = [1]", "[[element]]\ninto = 'a'\nfrom = 'b'\ntake = 'c'",
             "[[element]]\ninto = 'a'\nfrom = 'b'\ntake = 'c'\nhash = ''\nat = 3" }) {
        write("reuse.toml", text);
        // Reading and writing requests alike must stop at the record, since writing it anew would
        // lose whatever it held.
        for (auto const& said : { shown(), borrow({ about }), teaser(""), update("a"), send("detach", { { "page", "a" } }) })
            EXPECT_THAT(refusal(said), HasSubstr("reuse.toml is not something Folvane wrote: ")) << text;
        EXPECT_EQ(folder.read("reuse.toml"), text);
    }
}

TEST_F(BorrowedPages, LookingAtABookListsItsFilesAndWritesNothing)
{
    borrow({ about });
    // Not valid UTF-8 and without a heading, so the title comes from the file name: 03-the_end
    // gives "The end".
    lender.write("manuscript/03-the_end.md", "caf\xe9");
    lender.write("manuscript/04.docx", word::document(word::heading("From Word")));
    auto const before = all_in(lender);
    auto const lent = answer(get("/api/reuse/lendable", "book=" + lender.from()));
    EXPECT_EQ(lent["title"], "Night Crossing");
    Names rows;
    for (auto const& file : lent["files"])
        rows.push_back(file.value("title", "") + (file.value("already", false) ? "!" : ""));
    // Markdown files come in the order of their names, so 03 stands before 2_, and the Word file
    // follows them despite its 04. The mark shows what is borrowed already.
    EXPECT_THAT(rows, ElementsAre("Arrival", "The end", "The Ship", "About the Author!", "From Word"));
    EXPECT_EQ(all_in(lender), before);
    EXPECT_THAT(refusal(answer(get("/api/reuse/lendable", "book=../nowhere"))), HasSubstr("there is no book at ../nowhere: "));
}

}
