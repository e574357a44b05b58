// Chapters that come, go, change places, part and join: what is in the folder afterwards, and that no word is lost.
#include "base/text.hpp"
#include "folvane/gui/server/file_changes.hpp"
#include "tests/server/small_book.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <nlohmann/json.hpp>

namespace folvane::gui::server {

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Asks through the server, as the page does, and looks at the folder separately. A refusal is JSON
// like any other answer and ask does not check the status, so a test that ignores the answer
// learns of a refusal from what it looks at next.
struct GrowingBook : SmallBook {
    Json ask(std::string path, Json const& body) const { return parse_json(post(std::move(path), json_text(body)).body).value(); }
    // “(none)” stands for an answer without an error, so success can be compared like any message.
    std::string refusal(std::string path, Json const& body) const { return ask(std::move(path), body).value("error", "(none)"); }

    // In the order of the book as the server tells it, which may differ from the order of the
    // names in the folder.
    std::vector<std::string> files() const { return parse_json(get("/api/state").body).value()["files"].get<std::vector<std::string>>(); }

    std::map<std::string, std::string> everything() const
    {
        std::map<std::string, std::string> all;
        // Reading a folder fails and gives “(folder)”, so even an empty folder left behind makes
        // two results differ.
        for (auto const& entry : std::filesystem::recursive_directory_iterator(folder.path))
            all[entry.path().lexically_relative(folder.path)] = files::read(entry.path()).value_or("(folder)");
        return all;
    }
};

// Has what is easily lost when a chapter is cut: comments that stand alone or directly above a
// paragraph, wrapped lines, a list, and a note whose second line is indented.
constexpr auto long_chapter = R"(# The Storm

<!-- check the date -->

It was late, and the
wind had *turned*.

* one
* two

<!-- needed? -->
Nobody came[^1].

The end.

[^1]: Or so
    they say.
)";

}

TEST(Growing, ASplitChapterJoinsAgainWithoutATrace)
{
    GrowingBook const book;
    book.write("manuscript/01-storm.md", long_chapter);
    // “at” is the first block that goes, counted from 0 without the comments: heading 0, paragraph
    // 1, list 2, “Nobody came” 3. The comment directly above that paragraph goes with it.
    auto const split = book.ask("/api/chapter/split", { { "path", "manuscript/01-storm.md" }, { "at", 3 } });
    EXPECT_EQ(split, (Json { { "created", "manuscript/01-untitled-chapter.md" }, { "split", "manuscript/01-storm.md" }, { "title", "Untitled chapter" } }));
    EXPECT_EQ(book.folder.read("manuscript/01-storm.md"), "# The Storm\n\n<!-- check the date -->\n\nIt was late, and the\nwind had *turned*.\n\n* one\n* two");
    // The new file borrows the number 01, and by its name it already falls between its neighbours.
    EXPECT_THAT(book.files(), ElementsAre("manuscript/01-storm.md", "manuscript/01-untitled-chapter.md", "manuscript/02-morning.md"));

    auto const join = book.ask("/api/chapter/join", { { "path", "manuscript/01-untitled-chapter.md" } });
    EXPECT_EQ(join["was_called"], "Untitled chapter");
    EXPECT_EQ(join["kept_at"], "removed/01-untitled-chapter.md");
    auto const heading = std::string("## Untitled chapter {#untitled-chapter}\n\n");
    // The join adds one heading and nothing else, so without it the text must be the long chapter
    // again, note and comments included.
    EXPECT_EQ(replace_all(book.folder.read("manuscript/01-storm.md"), heading, ""), long_chapter);

    // A name that lies in "removed" would not be missed if its file were lost.
    EXPECT_EQ(book.ask("/api/chapter/split", { { "path", "manuscript/01-storm.md" }, { "at", 3 } })["created"], "manuscript/01-untitled-chapter-2.md");
}

TEST(Growing, APartStaysAPartAndWhatIsCutOffBecomesAChapter)
{
    GrowingBook const book;
    book.write("manuscript/01-storm.md", "# Part One\n\nA motto.\n\n# Landfall\n\nThey came.\n");
    // Block 2 is a heading and becomes the title of the new chapter. The title sent along would
    // serve for text that has none.
    auto const split = book.ask("/api/chapter/split", { { "path", "manuscript/01-storm.md" }, { "at", 2 }, { "title", "not asked for" } });
    EXPECT_EQ(split["title"], "Landfall");
    EXPECT_EQ(book.folder.read("manuscript/01-landfall.md"), "# Landfall\n\nThey came.");
}

TEST(Growing, ATitleThatStandsElsewhereIsKept)
{
    std::string const metadata = "---\ntitle: Salt and Bread\n---\n";
    // A title can come from three places and has to survive both a change of kind and a join.
    // Metadata stays when the kind changes, and the new heading carries the mark alone; in a join
    // the metadata goes and its title becomes a heading.
    struct {
        std::string_view why;
        std::string file, text, as_interlude, joined;
    } const cases[] = {
        { "in the metadata", "02-x.md", metadata + "\nText.\n", metadata + "\n# {.interlude}\n\nText.\n", "## Salt and Bread\n\n\nText.\n" },
        { "in the file's name", "02-the-morning.md", "Text.\n", "# The morning {.interlude}\n\nText.\n", "## The morning\n\nText.\n" },
        { "in a smaller heading", "02-x.md", "## Noon\n\nText.\n", "# Noon {.interlude}\n\nText.\n", "## Noon\n\nText.\n" },
    };
    for (auto const& [why, file, text, as_interlude, joined] : cases) {
        GrowingBook const book;
        // Makes the file under test the last section, which is the one title_of looks at.
        std::filesystem::remove(book.folder.path / "manuscript/02-morning.md");
        auto const path = "manuscript/" + file;
        auto const title_of = [&] {
            auto const state = parse_json(book.get("/api/state").body).value();
            auto const& last = state["sections"].back();
            return last["kind"].get<std::string>() + " " + last["title"].get<std::string>();
        };
        book.write(path, text);
        // Cuts off “chapter ”, seven letters and a blank, and keeps the title as the book shows it
        // before anything is changed.
        auto const title = title_of().substr(8);
        EXPECT_EQ(book.ask("/api/element/kind", { { "path", path }, { "kind", "interlude" } })["title"], title) << why;
        EXPECT_EQ(book.folder.read(path), as_interlude) << why;
        EXPECT_EQ(title_of(), "interlude " + title) << why;

        // The first request has rewritten the file, so the join starts again from the old text.
        book.write(path, text);
        EXPECT_EQ(book.ask("/api/chapter/join", { { "path", path } })["was_called"], title) << why;
        EXPECT_EQ(book.folder.read("manuscript/01-storm.md"), "# The Storm\n\nIt was late.\n\n" + joined) << why;
    }
}

TEST(Growing, ALoneHeadingStaysTheTitle)
{
    GrowingBook const book;
    book.write("manuscript/01-storm.md", "## Noon\n\nIt was late.\n");
    // Two headings of equal rank are no title, so this chapter is called after its file, Morning.
    book.write("manuscript/02-morning.md", "## I\n\nA.\n\n## II\n\nB.\n");
    // The cut leaves “## I” alone in the file, where it would be taken for the title. So the title
    // that came from the name is written above it.
    book.ask("/api/chapter/split", { { "path", "manuscript/02-morning.md" }, { "at", 2 } });
    EXPECT_EQ(book.folder.read("manuscript/02-morning.md"), "# Morning\n\n## I\n\nA.");
    // “## Noon” was the title because it stood alone. Now other headings of its rank come in, so
    // it is raised to “#” to remain the title.
    book.ask("/api/chapter/join", { { "path", "manuscript/02-morning.md" } });
    EXPECT_EQ(book.folder.read("manuscript/01-storm.md"), "# Noon\n\nIt was late.\n\n## Morning\n\n## I\n\nA.\n");
}

TEST(Growing, TheBooksTitleAboveAChapterChangesNothing)
{
    GrowingBook const book;
    auto const state = [&] { return parse_json(book.get("/api/state").body).value(); };
    // Taken from the book itself, so that the heading says just what the book is called.
    auto const above = "# " + state()["meta"]["title"].get<std::string>() + "\n\n";
    auto const titles = [&] {
        std::string titles;
        auto const now = state();
        // Sections without a source are left out, so the string holds the manuscript alone.
        for (auto const& section : now["sections"])
            if (!section["source"].is_null())
                titles += section["kind"].get<std::string>() + " " + section["title"].get<std::string>() + " ";
        return titles;
    };
    book.write("manuscript/01-storm.md", above + "## Dawn\n\nA.\n\nB.\n");
    book.write("manuscript/02-morning.md", above + "## Noon\n\nC.\n");
    EXPECT_EQ(titles(), "chapter Dawn chapter Noon ");
    // The book's title is counted too: it is 0, Dawn 1, “A.” 2 and “B.” 3. The new file does not
    // repeat it.
    book.ask("/api/chapter/split", { { "path", "manuscript/01-storm.md" }, { "at", 3 }, { "title", "Rain" } });
    EXPECT_EQ(titles(), "chapter Dawn chapter Rain chapter Noon ");
    EXPECT_EQ(book.folder.read("manuscript/01-rain.md"), "# Rain {#rain}\n\nB.");
    book.ask("/api/element/kind", { { "path", "manuscript/02-morning.md" }, { "kind", "interlude" } });
    EXPECT_EQ(titles(), "chapter Dawn chapter Rain interlude Noon ");

    book.write("manuscript/03-arrival.md", above + "## Home\n\nA.\n");
    book.write("manuscript/04-x.md", above + "## Garden\n\nB.\n");
    // Block 1 is the chapter's own heading, with just the book's title before it, and a cut there
    // is refused.
    EXPECT_EQ(book.refusal("/api/chapter/split", { { "path", "manuscript/04-x.md" }, { "at", 1 } }), "there is nothing after that point to make a chapter from.");
    book.ask("/api/chapter/join", { { "path", "manuscript/04-x.md" } });
    // The book's title above Garden is dropped and the one above Home stays. Home is raised, so
    // that it ranks above the chapter that joins it.
    EXPECT_EQ(book.folder.read("manuscript/03-arrival.md"), above + "# Home\n\nA.\n\n## Garden\n\nB.\n");
    EXPECT_EQ(titles(), "chapter Dawn chapter Rain interlude Noon chapter Home ");
}

TEST(Growing, APartAboveItsChaptersHasAPageWhereverItBegins)
{
    GrowingBook const book;
    std::string const dawn = "manuscript/01-dawn.md", noon = "manuscript/02-noon.md", night = "manuscript/03-night.md", late = "manuscript/04-late.md";
    // Puts the folder back for each case. The order has to be reset too, since it stands in the
    // book file and would outlive the manuscript folder.
    auto const write = [&] {
        std::filesystem::remove_all(book.folder.path / "manuscript");
        book.ask("/api/order", { { "reset", true } });
        // No part has a file of its own. Its chapters repeat its title, and its page comes before
        // whichever of them is first.
        book.write(dawn, "# Part 1\n\n## Dawn\n\nA.\n\nB.\n");
        book.write(noon, "# Part 1\n\n## Noon\n\nC.\n");
        book.write(night, "# Part 2\n\n## Night\n\nD.\n");
        book.write(late, "# Part 2\n\n## Late\n\nE.\n");
    };
    auto const titles = [&] {
        // “| ” marks where a part begins, so the string shows which chapters stand under it.
        std::string titles;
        auto const state = parse_json(book.get("/api/state").body).value();
        for (auto const& section : state["sections"])
            if (!section["source"].is_null())
                titles += (section["kind"] == "part" ? "| " : "") + section["title"].get<std::string>() + " ";
        return titles;
    };
    // A chapter between two that name the same part belongs to that part: dawn, late, noon gives
    // “Part 1 Dawn Late Noon”, although late names Part 2. Otherwise its own heading begins a
    // part, even for the second time, as noon does after night and late. When a file goes by a
    // join or a removal, the part lives on in the files that still name it.
    struct {
        std::string path;
        Json body;
        std::string_view titles;
    } const cases[] = {
        { "/api/order", { { "files", { noon, dawn, night, late } } }, "| Part 1 Noon Dawn | Part 2 Night Late " },
        { "/api/order", { { "files", { late, dawn, noon, night } } }, "| Part 2 Late | Part 1 Dawn Noon | Part 2 Night " },
        { "/api/order", { { "files", { dawn, night, noon, late } } }, "| Part 1 Dawn | Part 2 Night Noon Late " },
        { "/api/order", { { "files", { dawn, late, noon, night } } }, "| Part 1 Dawn Late Noon | Part 2 Night " },
        { "/api/order", { { "files", { dawn, night, late, noon } } }, "| Part 1 Dawn | Part 2 Night Late | Part 1 Noon " },
        { "/api/chapter/split", { { "path", dawn }, { "at", 3 }, { "title", "Rain" } }, "| Part 1 Dawn Rain Noon | Part 2 Night Late " },
        { "/api/chapter/join", { { "path", noon } }, "| Part 1 Dawn | Part 2 Night Late " },
        { "/api/chapter/join", { { "path", night } }, "| Part 1 Dawn Noon | Part 2 Late " },
        { "/api/chapter/remove", { { "path", dawn } }, "| Part 1 Noon | Part 2 Night Late " },
        { "/api/element/kind", { { "path", dawn }, { "kind", "interlude" } }, "| Part 1 Dawn Noon | Part 2 Night Late " },
    };
    for (auto const& [path, body, expected] : cases) {
        write();
        // Shows that the case before has left nothing behind.
        EXPECT_EQ(titles(), "| Part 1 Dawn Noon | Part 2 Night Late ");
        EXPECT_EQ(book.refusal(path, body), "(none)") << path;
        EXPECT_EQ(titles(), expected) << path << body;
    }

    // With late gone, night is the last file that names Part 2. Its join would lose the part's
    // title, so here the title goes along as a heading in the text.
    write();
    book.ask("/api/chapter/remove", { { "path", late } });
    book.ask("/api/chapter/join", { { "path", night } });
    EXPECT_EQ(book.folder.read(noon), "# Part 1\n\n# Noon\n\nC.\n\n## Part 2\n\n## Night\n\nD.\n") << "no other chapter names the part";
}

TEST(Growing, JoinedChaptersKeepTheirNotes)
{
    GrowingBook const book;
    // Both files call their note 1. The text already there gets the new number, 2, and the text
    // that joins it keeps its own. The blank lines at the end shrink to one.
    book.write("manuscript/01-storm.md", "# The Storm\n\nLate[^1].\n\n[^1]: In May.\n\n\n");
    book.write("manuscript/02-morning.md", "# Morning\n\nEarly[^1].\n\n[^1]: In June.\n");
    book.ask("/api/chapter/join", { { "path", "manuscript/02-morning.md" } });
    EXPECT_EQ(book.folder.read("manuscript/01-storm.md"), "# The Storm\n\nLate[^2].\n\n[^2]: In May.\n\n## Morning\n\nEarly[^1].\n\n[^1]: In June.\n");
}

TEST(Growing, AFailureHalfwayLeavesTheFolderAsItWas)
{
    struct {
        std::string_view why, path;
        Json body;
        std::string_view refusal;
    } const cases[] = {
        { "the order can't be written", "/api/chapter/split", { { "path", "manuscript/01-storm.md" }, { "at", 1 } }, "in a way that Folvane cannot change" },
        { "the same", "/api/element/new", { { "kind", "foreword" } }, "in a way that Folvane cannot change" },
        { "the same", "/api/element/kind", { { "path", "manuscript/03-end.md" }, { "kind", "foreword" } }, "in a way that Folvane cannot change" },
        { "there is a file where the folder should be", "/api/chapter/join", { { "path", "manuscript/02-morning.md" } }, "/removed" },
        { "the same", "/api/chapter/remove", { { "path", "manuscript/02-morning.md" } }, "/removed" },
        { "a Word document", "/api/chapter/join", { { "path", "manuscript/04-letter.docx" } }, "only text manuscripts can be edited here" },
        { "nothing left to cut off", "/api/chapter/split", { { "path", "manuscript/01-storm.md" }, { "at", 2 } }, "there is nothing after that point to make a chapter from." },
        { "a path outside", "/api/chapter/remove", { { "path", "../other/a.md" } }, "not a manuscript file of this project: ../other/a.md" },
    };
    // One book serves all the cases, so a failure that left something behind would also disturb
    // those after it.
    GrowingBook const book;
    // The order belongs under build, and TOML does not let a table written in braces be extended
    // further down. Requests that write an order fail here.
    book.write("book.toml", "build = { theme = \"athenaeum\" }\n");
    book.write("manuscript/03-end.md", "# The End\n\nThey left.\n");
    // A file of this name keeps the folder from being made, so a chapter that is taken out has
    // nowhere to go.
    book.write("removed", "no folder");
    for (auto const& [why, path, body, refusal] : cases) {
        // Written just before its own case, so that the cases above run without it, and before the
        // folder is recorded, so that it does not count as a change.
        if (path == "/api/chapter/join" && refusal.starts_with("only"))
            book.write("manuscript/04-letter.docx", "\xFF");
        auto const before = book.everything();
        EXPECT_THAT(book.refusal(std::string(path), body), HasSubstr(refusal)) << why;
        EXPECT_EQ(book.everything(), before) << path;
    }
}

// As a synchroniser may at any moment.
TEST(Growing, NothingReplacesWhatAnotherProgramHasJustWritten)
{
    GrowingBook const book;
    auto const storm = book.folder.path / "manuscript/01-storm.md";
    auto const result = change_files(*book.context, [&](FileChanges& changes) -> Result<Json> {
        // Read before the other program writes, so the text that rewrite is told to expect no
        // longer stands there. rewrite then fails, TRY hands the error on, and the foreign words
        // stay.
        auto const text = book.folder.read("manuscript/01-storm.md");
        book.write("manuscript/01-storm.md", "Words of the other machine.");
        TRY(changes.rewrite(storm, text + "More.", text));
        return Json {};
    });
    EXPECT_THAT(full_text(result.error()), HasSubstr("Another program has just written to manuscript/01-storm.md"));
    EXPECT_EQ(book.folder.read("manuscript/01-storm.md"), "Words of the other machine.");
}

TEST(Growing, WhatCannotBeUndoneIsNamed)
{
    GrowingBook const book;
    auto const storm = book.folder.path / "manuscript/01-storm.md", moved = book.folder.path / "removed/01-storm.md";
    auto const result = change_files(*book.context, [&](FileChanges& changes) -> Result<Json> {
        EXPECT_TRUE(changes.rewrite(book.folder.path / "manuscript/02-morning.md", "all words"));
        EXPECT_TRUE(changes.move(storm, moved));
        // Takes the old place of the moved file, so moving that file back would destroy these
        // words.
        book.write("manuscript/01-storm.md", "somebody else's");
        // The failure sets off the undoing. The move came last and cannot be taken back, and the
        // rewrite before it stays as well, so the message names both files by the places where
        // their words are now.
        return fail("The disk is full.");
    });
    EXPECT_EQ(full_text(result.error()),
        "Folvane had to stop halfway and could not put everything back. All words are still there, in manuscript/02-morning.md and removed/01-storm.md. What went wrong: The disk is full.");
    EXPECT_EQ(book.folder.read("manuscript/02-morning.md"), "all words");
}

// The program may be killed while it throws such a note away, and a chapter's text stands in it.
TEST(Growing, NoNoteOfAWholeChangeIsLeft)
{
    GrowingBook const book;
    TemporaryFolder const notes;
    // A note's file “book” says which book it is for. Here it is missing, as after half a removal,
    // and the rest is cleared away. The note below belongs to another book and must stay.
    notes.write("whole/1", "# The Storm");
    notes.write("of-another/book", "/another/book");
    FileChanges::note_cut_ones_in(notes.path);
    FileChanges::undo_cut_ones(book.folder.path);
    // The folder for notes is set for the whole program, not for one book. Setting it back keeps
    // later tests from using this temporary folder once it is gone.
    FileChanges::note_cut_ones_in({});
    EXPECT_THAT(files::read_dir(notes.path).value(), testing::ElementsAre(notes.path / "of-another"));
}

TEST(Growing, NewFilesGetTheirNameHeadingAndPlace)
{
    // The cases share a book that starts with 01 and 02, so the numbers run on from 03. Blanks
    // around a title go and those inside shrink to one. A missing title is replaced by the kind,
    // and “# Prologue” then needs no mark. “…” leaves no letters for a file name, so the file is
    // called after its kind.
    struct {
        std::string_view kind, title, file, text;
    } const cases[] = {
        { "chapter", " The  Storm ", "manuscript/03-the-storm.md", "# The Storm\n\n" },
        { " prologue ", "", "manuscript/04-prologue.md", "# Prologue\n\n" },
        { "prologue", "Before", "manuscript/05-before.md", "# Before {.prologue}\n\n" },
        { "part", "Part One", "manuscript/06-part-one.md", "# Part One {.part}\n\n" },
        { "foreword", "…", "manuscript/07-foreword.md", "# … {.foreword}\n\n" },
    };
    GrowingBook const book;
    for (auto const& [kind, title, file, text] : cases) {
        EXPECT_EQ(book.ask("/api/element/new", { { "kind", kind }, { "title", title } })["created"], file);
        EXPECT_EQ(book.folder.read(file), text);
    }
    auto const files = book.files();
    // By name 07 would come last, so this place has to come from a written order.
    EXPECT_EQ(files.front(), "manuscript/07-foreword.md") << "front matter goes before the rest";
    EXPECT_EQ(files.back(), "manuscript/06-part-one.md");

    GrowingBook const by_name;
    std::filesystem::remove_all(by_name.folder.path / "manuscript");
    by_name.write("manuscript/storm.md", "# Storm\n");
    // Where the files have no numbers, the new one gets none. By name morning.md would come before
    // storm.md, so it takes a written order to keep it at the end.
    by_name.ask("/api/chapter/new", { { "title", "Morning" } });
    EXPECT_THAT(by_name.files(), ElementsAre("manuscript/storm.md", "manuscript/morning.md")) << "at the end, whatever it is called";

    // The list names one file, so a new chapter would lie on the disk without being in the book.
    // The request is refused and leaves no file.
    by_name.write("book.toml", "[build]\nmanuscript = [\"manuscript/storm.md\"]\n");
    EXPECT_THAT(by_name.refusal("/api/chapter/new", { { "title", "Night" } }), HasSubstr("only those that match [\"manuscript/storm.md\"]"));
    EXPECT_FALSE(files::exists(by_name.folder.path / "manuscript/night.md"));
}

TEST(Growing, AFileOfAnotherKindMovesToItsPart)
{
    GrowingBook book;
    book.write("manuscript/00-foreword.md", "# Foreword\n");
    // The byte order mark, the Windows line ends and the name #night have to survive. In the whole
    // file one word changes, .chapter to .epilogue.
    book.write("manuscript/03-night.md", "\uFEFF# Night {#night .chapter}\r\n\r\nIt was dark.\r\n");
    book.write("manuscript/04-about.md", "# About the Author\n");
    // Gives the two digits of each file in the order of the book, so “00 02 01 ” says that 02 now
    // comes before 01. Each call starts from the order the last one left.
    auto const make = [&](std::string_view path, std::string_view kind) {
        book.ask("/api/element/kind", { { "path", path }, { "kind", kind } });
        std::string order;
        for (auto const& file : book.files())
            order += file.substr(file.find('/') + 1, 2) + " ";
        return order;
    };
    // 03 already stands behind the last chapter and before the page about the author, so nothing
    // has to move.
    EXPECT_EQ(make("manuscript/03-night.md", "epilogue"), "00 01 02 03 04 ");
    EXPECT_EQ(book.folder.read("manuscript/03-night.md"), "\uFEFF# Night {#night .epilogue}\r\n\r\nIt was dark.\r\n");
    EXPECT_THAT(book.folder.read("book.toml"), testing::Not(HasSubstr("order"))) << "it stands there by itself";
    // The appendix goes behind the remaining chapter, 02, but stays before the epilogue, 03.
    EXPECT_EQ(make("manuscript/01-storm.md", "appendix"), "00 02 01 03 04 ");
    EXPECT_EQ(make("manuscript/04-about.md", "preface"), "00 04 02 01 03 ");
    // Between the foreword and the first chapter is the right place for a prologue as well, so the
    // order stays.
    EXPECT_EQ(make("manuscript/04-about.md", "prologue"), "00 04 02 01 03 ");
    make("manuscript/02-morning.md", "dedication");
    EXPECT_TRUE(book.folder.read("manuscript/02-morning.md").starts_with("# {.dedication}\n\n")) << "it needs no title";
}

TEST(Growing, PagesThatTheProgramWritesAreTurnedOn)
{
    GrowingBook const book;
    Json const contents { { "kind", "toc" } };
    // The answer names no created file but the setting that was switched on.
    EXPECT_EQ(book.ask("/api/element/new", contents), (Json { { "generated", true }, { "kind", "toc" }, { "setting", "contents" } }));
    EXPECT_EQ(book.refusal("/api/element/new", contents), "this book already has a toc page");
    // Capitals count in the name of a kind, while blanks around it do not, as “ prologue ” shows
    // in the test of new files.
    EXPECT_EQ(book.refusal("/api/element/new", { { "kind", "Prologue" } }), "there is no such kind of section as \"Prologue\"");
    // The request names no file: the kind is enough to refuse it.
    EXPECT_THAT(book.refusal("/api/element/kind", { { "kind", "toc" } }), HasSubstr("Folvane writes the toc page itself"));
}

TEST(Growing, WhatIsTakenOutIsKept)
{
    GrowingBook const book;
    // The name is taken, so the chapter gets -2. That goes behind the ending, and the kept file no
    // longer ends in .md.
    book.write("removed/01-storm.md", "an older one");
    Json const storm { { "path", "manuscript/01-storm.md" } }, morning { { "path", "manuscript/02-morning.md" } };
    EXPECT_EQ(book.ask("/api/chapter/remove", storm)["kept_at"], "removed/01-storm.md-2");
    EXPECT_EQ(book.folder.read("removed/01-storm.md-2"), "# The Storm\n\nIt was late.\n");
    EXPECT_EQ(book.refusal("/api/chapter/remove", morning), "This is the book's only chapter. Add another one before you take it out.");

    book.write("manuscript/01-storm.md", "# The Storm\n");
    // This pattern looks into removed as well. Under its own name the chapter would be found there
    // and be back in the book, so it gets -2 although no other file has that name.
    book.write("book.toml", "[build]\nmanuscript = \"**/*.md\"\n");
    EXPECT_EQ(book.ask("/api/chapter/remove", morning)["kept_at"], "removed/02-morning.md-2") << "the pattern finds what ends in .md";

    // This pattern finds files whatever their ending, so -2 would not keep the chapter out of the
    // book. The removal is refused and the folder stays as it was.
    book.write("book.toml", "[build]\nmanuscript = \"**/*\"\n");
    auto const before = book.everything();
    EXPECT_THAT(book.refusal("/api/chapter/remove", storm), HasSubstr("[\"**/*\"]"));
    EXPECT_EQ(book.everything(), before);
}

TEST(Growing, OrdersAreWrittenOnlyWhenTheyAreNeeded)
{
    GrowingBook const book;
    book.write("book.toml", "[book]\ntitle = \"A\" # mine\n");
    // Run in turn on one book file. A repeated page counts once, so toc, halftitle, toc gives two
    // entries. The usual order takes the line out again but leaves the empty [frontmatter]. Page
    // names are trimmed and file names are not, since a blank may belong to a file's name. With
    // reset the files beside it do not matter: “x” is no file of the book and still passes.
    struct {
        std::string_view why, body, answer, book_file;
    } const cases[] = {
        { "each page once", R"({"front": ["toc", " halftitle ", "toc"]})", R"({"updated":["order"]})", "[book]\ntitle = \"A\" # mine\n\n[frontmatter]\norder = [\"toc\", \"halftitle\"]\n" },
        { "the usual order needs no line", R"({"front": ["halftitle", "titlepage", "copyright", "dedication", "toc"], "reset": true})", R"({"updated":["order"]})", "[book]\ntitle = \"A\" # mine\n\n[frontmatter]\n" },
        { "a switch is no page", R"({"front": ["contents"]})", R"({"error":"Folvane does not write a contents page"})", "[book]\ntitle = \"A\" # mine\n\n[frontmatter]\n" },
        { "names are compared exactly", R"({"files": [" manuscript/02-morning.md"]})", R"({"error":"not a manuscript file of this project:  manuscript/02-morning.md"})", "[book]\ntitle = \"A\" # mine\n\n[frontmatter]\n" },
        { "no names", R"({"front": [1]})", R"({"error":"no files given"})", "[book]\ntitle = \"A\" # mine\n\n[frontmatter]\n" },
        { "some files", R"({"files": ["manuscript/02-morning.md", "manuscript/02-morning.md"]})", R"({"updated":["order"]})",
            "[book]\ntitle = \"A\" # mine\n\n[frontmatter]\n\n[build]\norder = [\"manuscript/02-morning.md\"]\n" },
        { "back to the names", R"({"files": ["x"], "reset": true})", R"({"updated":["order"]})", "[book]\ntitle = \"A\" # mine\n\n[frontmatter]\n\n[build]\n" },
    };
    for (auto const& [why, body, answer, book_file] : cases) {
        EXPECT_EQ(book.post("/api/order", body).body, answer) << why;
        EXPECT_EQ(book.folder.read("book.toml"), book_file) << why;
    }
}

}
