/*
 * Tests how a project folder becomes a book: which files make sections, how these get their kind,
 * number, title and id, where links and pictures lead, and what a box set makes of its members.
 * The fixture writes small projects into a temporary folder, opens and loads them, and reduces the
 * result to a string or a few fields to compare. Tests that write a project again under the same
 * name replace files but leave the others in place, so later checks in a test rest on what earlier
 * ones wrote. Failures are compared as text, too.
 */
#include "folvane/project.hpp"

#include "base/text.hpp"
#include "tests/temporary_folder.hpp"
#include "tests/word_document.hpp"

#include <algorithm>

namespace folvane::project {
namespace {

class LoadedBook : public testing::Test {
protected:
    // The project is a folder of this name under the temporary one, so projects are siblings and a
    // set reaches another as '../a'. File names are relative to the project, which lets a test put
    // files beside the manuscript folder as well as in it.
    void write_book(std::string const& name, std::string_view book_file, std::map<std::string, std::string> const& files)
    {
        folder.write(name + "/book.toml", book_file);
        for (auto const& [file, text] : files)
            folder.write(name + "/" + file, text);
    }
    Result<ir::Book> load(std::string const& name) const
    {
        auto project = open(folder.path / name);
        return project ? load_book(*project) : fail(project.error());
    }
    // A line for each section: its kind, number and id, then the links in it.
    std::string outline(std::string const& name) const
    {
        auto const book = load(name);
        // A failed load gives its error in place of the outline. ROOT stands for the temporary
        // folder's path, so the expected text need not know it.
        if (!book)
            return replace_all(full_text(book.error()), folder.path.string(), "ROOT");
        std::string text;
        for (auto const& section : book->sections) {
            text += std::string(section.kind.name()) + (section.number ? " " + std::to_string(*section.number) : "") + " #" + section.id;
            ir::visit_inlines(section.blocks, [&](ir::Inline const& run) {
                if (auto const* link = std::get_if<ir::Link>(&run.kind))
                    text += " > " + link->href;
            });
            text += "\n";
        }
        return text;
    }

    TemporaryFolder folder;
    // A dotted key opens no table and the line ends itself, so further top-level keys can follow
    // it directly. A table header in its place would swallow them.
    std::string const no_pages = "frontmatter.enabled = false\n";
};

TEST_F(LoadedBook, IsANovel)
{
    auto const project = open(FOLVANE_SOURCE "/tests/data/books/sherlock").value();
    auto const book = load_book(project).value();
    std::string kinds;
    for (auto const& section : book.sections)
        kinds += std::string(section.kind.name()) + (section.number ? " " + std::to_string(*section.number) : "") + (section.blocks.empty() ? " (empty), " : ", ");
    EXPECT_EQ(kinds, "halftitle (empty), titlepage (empty), copyright, toc (empty), chapter 1, chapter 2, chapter 3, chapter 4, chapter 5, "
                     "chapter 6, chapter 7, chapter 8, chapter 9, chapter 10, chapter 11, chapter 12, ");

    auto const design = load_design(project).value();
    EXPECT_EQ(fingerprint(book, "athenaeum", design), fingerprint(load_book(project).value(), "athenaeum", design));
    EXPECT_NE(fingerprint(book, "athenaeum", design), fingerprint(book, "noir", design));
}

TEST_F(LoadedBook, HasCurlyApostrophesInItsNames)
{
    write_book("a", R"(book = { title = "Finn's Road", author = "Flann O'Brien", publisher = "Fen's Edge", isbn = "978-0-00-000000-2" }
typography.dashes = true
frontmatter.dedication = "For Bo's mother"
contributors = [{ name = "Sean O'Casey", role = "translator" }])",
        { { "manuscript/1.md", "# One\n" } });
    auto const book = load("a").value();
    // JSON uses double quotes, so a straight apostrophe found here can only come from a text that
    // was not changed. Searching the whole output covers title, author, publisher, dedication and
    // contributor at once.
    auto const text = ir::book_to_json(book);
    EXPECT_EQ(text.find('\''), std::string::npos) << text;
    // With typography.dashes on, the hyphens of the ISBN must stay hyphens.
    EXPECT_TRUE(text.contains("ISBN 978-0-00-000000-2")) << text;
    EXPECT_EQ(book.meta.uid, "urn:folvane:finns-road-flann-obrien") << "shops know the book by it";

    write_book("set", no_pages + "books = [{ path = '../a' }]", {});
    EXPECT_EQ(load("set")->sections.at(0).title, "Finn’s Road");
}

// "prologue Prologue (London, 1888)": kind, number, title, and the smaller headings that stay.
TEST_F(LoadedBook, KnowsChaptersWithoutATitleInTheirText)
{
    std::string const picture = "![The coast](map.png)";
    // Each case is a book of its own. The key in files is a file name without folder and
    // extension. In chapters, parentheses hold a subtitle or a heading left in the text, and
    // brackets hold a picture or a note.
    struct {
        std::string_view why;
        std::map<std::string, std::string> files;
        std::string_view chapters;
    } const cases[] = {
        { "metadata, a smaller heading, or the file", { { "cars-bikes", "---\ntitle: \"Technological escapism\"\n---\n\nText." }, { "ch03-01", "## Variables\n\nText.\n\n### Types\n\nMore." }, { "the-end", "Text." } },
            "chapter 1 Technological escapism, chapter 2 Variables (Types), chapter 3 The end" },
        { "a file's name tells what a page is",
            { { "00-prologue", "## London, 1888\n\nText." }, { "01-dedication", "### For Anna\n\nText." }, { "02-the-ferry", "Text." }, { "90-about-the-author", "### Anna Lee\n\nText." }, { "91-acknowledgements", "---\ntitle: Thanks to all\n---\nText." } },
            "prologue Prologue (London, 1888), dedication Dedication (For Anna), chapter 1 The ferry, about-author About the author (Anna Lee), acknowledgments Thanks to all" },
        { "many have the same smaller headings", { { "01-apple-pie", "## Ingredients\n\nText." }, { "02-lemon-bars", "## Ingredients\n\nText." }, { "03-the-storm", "## I\n\nText.\n\n## II\n\nText." } },
            "chapter 1 Apple pie (Ingredients), chapter 2 Lemon bars (Ingredients), chapter 3 The storm (I) (II)" },
        { "a name that is typed as titles are", { { "1 What the Sea Left", "### The Shell\n\nText." }, { "2 Chapter 2", "## The Mill\n\nText." }, { "3 Night - The Storm", "## The Storm\n\nText." }, { "Chapter 4 draft", "## The Lamp\n\nText." }, { "boat poem", "## The Ferry\n\nText." } },
            "chapter 1 What the Sea Left (The Shell), chapter 2 The Mill, chapter 3 The Storm, chapter 4 The Lamp, chapter 5 The Ferry" },
        { "a name that only says a place, whatever stands below",
            { { "01", "## Anna\n\nText.\n\n## Night\n\nText." }, { "02", "## Ben\n\nText." }, { "Anna 2", "## Anna\n\nText." }, { "The Long Way Chapter Four", "## The Mill\n\nText." }, { "part1-ch5", "## Snow\n\nText.\n\n## Night\n\nText." } },
            "chapter 1 Anna (Night), chapter 2 Ben, chapter 3 Anna, chapter 4 The Mill, chapter 5 Snow (Night)" },
        { "a chapter's number, which begins anew in each part, and not a scene's",
            { { "01-the-ferry", "## Chapter 1\n\nText." }, { "02-salt", "## Chapter 1\n\nText." }, { "03-snow", "## Scene 1\n\nText." }, { "04-the-lamp", "## Scene 1\n\nText." } },
            "chapter 1 Chapter 1, chapter 2 Chapter 1, chapter 3 Snow (Scene 1), chapter 4 The lamp (Scene 1)" },
        { "or is one of a series", { { "Recipe", "## Bread\n\n## Method\n\nText." }, { "Recipe 2", "## Soup\n\n## Method\n\nText." } }, "chapter 1 Soup (Method), chapter 2 Bread (Method)" },
        { "or says the same", { { "00-prologue", "## Prologue\n\nText.\n\n## Night\n\nText." }, { "01-the-ferry", "## The Ferry\n\nText.\n\n## Night\n\nText." }, { "02", "---\ntitle: Salt\n---\n\n## Salt\n\nText." } },
            "prologue Prologue (Night), chapter 1 The Ferry (Night), chapter 2 Salt" },
        { "the book's title above each", { { "01", "# The Sea\n\n## Chapter 1: Dawn\n\nText." }, { "02-noon", "# The Sea\n\n## Noon\n\n### A walk\n\nText." }, { "03", "# The Sea\n\nText." } },
            "chapter 1 Chapter 1: Dawn, chapter 2 Noon (A walk), chapter 3 The Sea" },
        { "a part above each of its chapters",
            { { "01", "# Part 1\n\n## Chapter 1: Dawn\n\nText." }, { "02", "# Part 1\n\n## Chapter 2: Noon\n\n### A walk\n\nText." }, { "03", "# Part 2\n\n## Chapter 3: Night\n\nText." }, { "04", "# Epilogue\n\nText." } },
            "part 1 Part 1, chapter 1 Chapter 1: Dawn, chapter 2 Chapter 2: Noon (A walk), part 2 Part 2, chapter 3 Chapter 3: Night, epilogue Epilogue" },
        { "below remarks and anchors, with a note",
            { { "01", "# Part 1\n\n## Dawn\n\nText." }, { "02", "# Part 1\n\n## Noon\n\nText." }, { "03", "<!-- second draft\n# to do -->\n\n# Part 2[^1]\n\n## Dusk\n\nText.\n\n[^1]: In May." }, { "04", "# Part 2\n\n## Night\n\nText." }, { "05", "<a id=\"3\"></a>\n\n# Part 3[^may]\n\n## Home\n\nText.\n\n[^may]: In May." } },
            "part 1 Part 1, chapter 1 Dawn, chapter 2 Noon, part 2 Part 2 [In May.], chapter 3 Dusk, chapter 4 Night, part 3 Part 3 [In May.], chapter 5 Home" },
        { "whose note only a later chapter has", { { "01", "# Part 1\n\n## Dawn\n\nText." }, { "02", "# Part 1[^1]\n\n## Noon\n\nText.\n\n[^1]: In May." }, { "03", "# Part 1\n\n## Dusk\n\nText." } },
            "part 1 Part 1, chapter 1 Dawn, part 2 Part 1 [In May.], chapter 2 Noon, chapter 3 Dusk" },
        { "in smaller headings, and another language", { { "01", "## Teil 1\n\n### Das Meer\n\nText." }, { "02-nacht", "## Teil 1\n\n### Die Nacht\n\nText." } }, "part 1 Teil 1, chapter 1 Das Meer, chapter 2 Die Nacht" },
        { "a part's own subtitle", { { "01", "# Part 1\n\n## The Sea" }, { "02", "# Dawn\n\nText." }, { "03", "# Part 2\n\n## The Land" } }, "part 1 Part 1 (The Sea), chapter 1 Dawn, part 2 Part 2 (The Land)" },
        { "a file for each part", { { "01", "# Part 1\n\n## Chapter 1\n\nText.\n\n## Chapter 2\n\nText." }, { "02", "# Part 1\n\n## Chapter 3\n\nText.\n\n## Chapter 4\n\nText." } },
            "part 1 Part 1 (Chapter 1) (Chapter 2), part 2 Part 1 (Chapter 3) (Chapter 4)" },
        { "an empty file", { { "01", "# One" }, { "Untitled", "" }, { "ideas", "<!-- ideas -->" }, { "tags", "---\ntags: []\n---" } }, "chapter 1 One" },
        { "a picture is no title", { { "03-the-coast", "### " + picture + "\n\nText." }, { "04-the-hill", "# " + picture + "\n\nText." }, { "05-sea", "# The Sea " + picture + "\n\n## " + picture } },
            "chapter 1 The coast (picture), chapter 2 The hill [map.png], chapter 3 The Sea [map.png] (picture)" },
        { "as YAML has it",
            { { "1", "---\ntitle: 'Mum''s House: a memoir'\n---\n" }, { "2", "---\ntitle: \"The \\\"Big\\\" Storm\" # or so\n---\n" }, { "3", "---\ntitle: >-\n  By\n  the Sea\ntags: a\n---\n" }, { "4", "---\ntitle: The Long\n  Way\n---\n" } },
            "chapter 1 Mum’s House: a memoir, chapter 2 The “Big” Storm, chapter 3 By the Sea, chapter 4 The Long Way" },
        { "what all have is the book's title", { { "01-one", "---\ntitle: My Novel\n---\n\nText." }, { "02-two", "---\ntitle: My Novel\n---\n\nText." } }, "chapter 1 One, chapter 2 Two" },
        { "two of many are called the same", { { "1", "# One" }, { "2", "---\ntitle: Letter\n---\n\nText." }, { "3", "# Three" }, { "4", "---\ntitle: Letter\n---\n\nText." } }, "chapter 1 One, chapter 2 Letter, chapter 3 Three, chapter 4 Letter" },
        { "a few have the book's title", { { "1-ferry", "---\ntitle: The Sea\n---\n\nText." }, { "2-mill", "---\ntitle: The Sea\n---\n\nText." }, { "3", "# Three" }, { "4", "# Four" } }, "chapter 1 Ferry, chapter 2 Mill, chapter 3 Three, chapter 4 Four" },
        { "a heading without words leaves its title there", { { "1", "---\ntitle: Salt\n---\n\n# {.interlude}\n\nText." } }, "interlude Salt" },
    };
    for (auto const& [why, files, expected] : cases) {
        std::map<std::string, std::string> paths;
        // The book follows the order of file names with their extension. Hence 'Recipe 2.md' comes
        // before 'Recipe.md', a space being lower than a full stop, and Soup is chapter 1 in that
        // case.
        for (auto const& [name, text] : files)
            paths["manuscript/" + name + ".md"] = text + "\n";
        // The reason doubles as the folder name, so two cases must not share one, or the files of
        // the first would end up in the second book.
        write_book(std::string(why), "book.title = 'The Sea'\n" + no_pages, paths);
        std::vector<std::string> chapters;
        auto const book = load(std::string(why)).value();
        for (auto const& section : book.sections) {
            chapters.push_back(std::string(section.kind.name()) + (section.number ? " " + std::to_string(*section.number) : "") + " " + section.title.value_or("-"));
            if (section.subtitle)
                chapters.back() += " (" + *section.subtitle + ")";
            // Only top-level blocks are looked at here. A heading that still stands in them was
            // not taken for the title: '## Variables' with '### Types' below gives 'Variables
            // (Types)', as the first became the title and the second stayed.
            for (auto const& block : section.blocks)
                if (auto const* image = std::get_if<ir::Image>(&block.kind))
                    chapters.back() += " [" + image->src + "]";
                else if (auto const* heading = std::get_if<ir::Heading>(&block.kind))
                    chapters.back() += " (" + (std::holds_alternative<ir::InlineImage>(heading->c.front().kind) ? "picture" : ir::plain_text(heading->c)) + ")";
            // Notes sit among the inlines, so they need a walk of their own and are shown last,
            // whatever their place. A note called in a title is found among the section's blocks,
            // too: 'Part 2[^1]' gives 'Part 2 [In May.]'. The note has to begin with a paragraph,
            // as std::get throws otherwise.
            ir::visit_inlines(section.blocks, [&](ir::Inline const& run) {
                if (auto const* note = std::get_if<ir::Note>(&run.kind))
                    chapters.back() += " [" + ir::plain_text(std::get<ir::Para>(note->blocks.front().kind).c) + "]";
            });
        }
        EXPECT_EQ(join(chapters, ", "), expected) << why;
    }
}

// The heading of the first page is its whole text and becomes a paragraph, while 'Dedication' and
// 'Dedica' only name the page and are dropped. So each page has one block and shows no title.
TEST_F(LoadedBook, PrintsTheTitleOfADedicationThatSaysMore)
{
    write_book("a", no_pages, { { "manuscript/1.md", "# For my sister {.dedication}\n" }, { "manuscript/2.md", "# Dedication\n\nBy the sea\n" }, { "manuscript/3.md", "# Dedica {.dedication}\n\nA Maria\n" } });
    auto const book = load("a").value();
    for (auto const& [number, words] : { std::pair { 0, "For my sister" }, { 1, "By the sea" }, { 2, "A Maria" } }) {
        auto const& page = book.sections.at(static_cast<std::size_t>(number));
        ASSERT_EQ(page.blocks.size(), 1);
        EXPECT_EQ(ir::plain_text(std::get<ir::Para>(page.blocks.front().kind).c), words);
        EXPECT_FALSE(page.show_title || page.author);
    }
}

// A copyright page is printed without its title.
TEST_F(LoadedBook, KeepsAllLinesOfACopyrightPage)
{
    write_book("a", no_pages, { { "manuscript/1.md", "# Copyright © 2024 Anna Lee\n\n## Second edition\n\nby Northgate Press\n" }, { "manuscript/2.md", "# Copyright\n\nText.\n" }, { "manuscript/copyright-v2.md", "Text.\n" } });
    auto const book = load("a").value();
    std::string text;
    ir::visit_inlines(book.sections.at(0).blocks, [&](ir::Inline const& run) {
        if (auto const* words = std::get_if<ir::Str>(&run.kind))
            text += words->v + "\n";
    });
    EXPECT_EQ(text, "Copyright © 2024 Anna Lee\nSecond edition\nby Northgate Press\n");
    EXPECT_EQ(book.sections.at(1).blocks.size(), 1);
    EXPECT_EQ(book.sections.at(2).blocks.size(), 1) << "a file's name";
}

TEST_F(LoadedBook, LeavesOutNotesThatAreYetToBeWritten)
{
    // The first note is called within emphasis and has no text, so its call must go, too. The
    // third holds nothing but a picture, which counts as content.
    write_book("a", no_pages, { { "manuscript/1.md", "# One\n\nThe *boat[^1]* left[^2] at dawn[^3].\n\n[^1]:\n\n[^2]: Late.\n\n[^3]: ![](sea.png)\n" } });
    auto const book = load("a").value();
    std::vector<std::size_t> notes;
    ir::visit_inlines(book.sections.at(0).blocks, [&](ir::Inline const& run) {
        if (auto const* note = std::get_if<ir::Note>(&run.kind))
            notes.push_back(note->blocks.size());
    });
    EXPECT_EQ(notes, (std::vector<std::size_t> { 1, 1 })) << "words and a picture";
}

TEST_F(LoadedBook, LeadsLinksToTheirOwnFile)
{
    // Three equal files claim the same id, and each links to itself. The second becomes notes-2
    // and its link has to follow, or it would lead into the first file.
    std::string const notes = "# Notes {.chapter}\n\nSee [above](#notes).\n";
    write_book("a", no_pages, { { "manuscript/1.md", notes }, { "manuscript/2.md", notes }, { "manuscript/3.md", notes } });
    EXPECT_EQ(outline("a"), "chapter 1 #notes > #notes\nchapter 2 #notes-2 > #notes-2\nchapter 3 #notes-3 > #notes-3\n");

    std::map<std::string, std::string> const chapters = { { "manuscript/1.md", "# One\n\n[On](#two)\n" }, { "manuscript/2.md", "# Two\n\n[Back](#one)\n" } };
    write_book("b", "book.title = 'B'", chapters);
    write_book("c", "book.title = 'C'\nbuild.theme = 'noir'", chapters);
    // The entry that has only a title adds no section and takes no number: c is book 2. A path may
    // name the folder or its book.toml, and the title given here replaces the book's own, as the
    // id last shows.
    write_book("set", no_pages + "books = [{ path = '../b' }, { title = 'Two' }, { path = '../c/book.toml', title = 'Last' }]", {});
    // Chapter numbers begin anew in each book, but ids must be unique in the whole set, so c's
    // become one-2 and two-2 along with the links between them.
    EXPECT_EQ(outline("set"), "book 1 #b\nchapter 1 #one > #two\nchapter 2 #two > #one\n"
                              "book 2 #last\nchapter 1 #one-2 > #two-2\nchapter 2 #two-2 > #one-2\n");

    write_book("set", no_pages + "build.numbering = 'continuous'\nbooks = [{ path = '../b' }, { path = '../c' }]", {});
    EXPECT_NE(outline("set").find("chapter 3 #one-2"), std::string::npos);
    // The source stays relative to the member, not to the set.
    EXPECT_EQ(load("set")->sections.back().source, "manuscript/2.md");
}

TEST_F(LoadedBook, GeneratedPagesGiveWay)
{
    // The author's id wins: the generated contents page takes #contents-2, so that the link in the
    // text still leads to the chapter.
    write_book("a", "", { { "manuscript/1.md", "# Mine {#contents}\n\n[Here](#contents)\n" } });
    EXPECT_EQ(outline("a"), "halftitle #halftitle\ntitlepage #titlepage\ncopyright #copyright\ntoc #contents-2\nchapter 1 #contents > #contents\n");
}

TEST_F(LoadedBook, TellsNothingTwiceInASet)
{
    std::string const about = "# About the Author\n\n![](me.png)\n";
    // Makes one member with a chapter and a page about the author. If next is given, it also gets
    // a teaser, a heading of kind book and a chapter, and reuse.toml records from which project
    // that chapter was taken.
    auto const member = [&](std::string const& name, std::string const& next, std::string const& picture) {
        std::map<std::string, std::string> files { { "manuscript/1.md", "# One\n\n[Who?](#about-the-author)\n" }, { "manuscript/2.md", about }, { "me.png", picture } };
        if (!next.empty()) {
            files["manuscript/zz-teaser-next-00-opening.md"] = "# Next {kind=book .unnumbered}\n";
            files["manuscript/zz-teaser-next-01-one.md"] = "# One\n";
            files["reuse.toml"] = "element = [{ into = 'manuscript/zz-teaser-next-01-one.md', from = '" + next + "', take = 'manuscript/1.md', hash = '' }]";
        }
        write_book(name, "book.title = '" + name + "'", files);
    };
    // The teaser in a comes from b, which is in the set, so it must go. The one in b comes from a
    // project outside the set and stays.
    member("a", "../b", "she");
    member("b", "../elsewhere", "she");
    member("c", "", "she");
    write_book("set", no_pages + "books = [{ path = '../a' }, { path = '../b' }, { path = '../c' }]", {});
    // The page about the author stands once, behind the last book, and the links of all three lead
    // there. In b the teaser's chapter holds one-2, so b's first chapter, whose id a has taken,
    // moves on to one-3.
    EXPECT_EQ(outline("set"), "book 1 #a\nchapter 1 #one > #about-the-author\n"
                              "book 2 #b\nchapter 1 #one-3 > #about-the-author\nbook #next\nchapter 1 #one-2\n"
                              "book 3 #c\nchapter 1 #one-4 > #about-the-author\nabout-author #about-the-author\n")
        << "a teaser of a book that is elsewhere stays, and is no book of the set";

    // The page's words are the same as before and only the bytes of me.png differ, which is enough
    // to keep both.
    member("c", "", "he");
    EXPECT_NE(outline("set").find("about-author #about-the-author-2\n"), std::string::npos) << "pages that differ both stand";
}

TEST_F(LoadedBook, RefusesSetsInSets)
{
    write_book("set", "books = [{ path = '.' }]", {});
    EXPECT_EQ(outline("set"), "ROOT/set/. is itself a box set; a set of sets is not something a reader can hold");
    write_book("set", "books = [{ path = 'none' }]", {});
    EXPECT_EQ(outline("set"), "loading book 1 of the set, at ROOT/set/none: no such path: ROOT/set/none: No such file or directory (os error 2)");
}

TEST_F(LoadedBook, FindsPictures)
{
    // map.png lies beside the chapter and art/rose.svg below the project's root, so both places
    // have to be searched.
    write_book("a", no_pages, { { "manuscript/1.md", "# One {image=art/rose.svg}\n\n![](map.png)\n\n![](art/rose.svg)\n\n![](https://x/y.png)\n" }, { "manuscript/map.png", "" }, { "art/rose.svg", "" } });
    write_book("set", no_pages + "books = [{ path = '../a/book.toml' }]", {});
    auto pictures = [&](std::string const& name) {
        auto book = load(name).value();
        auto& chapter = book.sections.back();
        std::vector<std::string> sources = { chapter.image.value() };
        ir::collect_picture_sources(chapter.blocks, sources);
        return replace_all(join(sources, " "), folder.path.string(), "ROOT");
    };
    // A picture found from the root keeps its short path, one found beside the chapter gets a full
    // one, and a web address is left alone. The set has another root, so there the short path has
    // to become a full one as well.
    EXPECT_EQ(pictures("a"), "art/rose.svg ROOT/a/manuscript/map.png art/rose.svg https://x/y.png");
    EXPECT_EQ(pictures("set"), "ROOT/a/art/rose.svg ROOT/a/manuscript/map.png ROOT/a/art/rose.svg https://x/y.png");
}

TEST_F(LoadedBook, ReadsEachFileInItsWay)
{
    // The pattern takes files in the root whose name does not end in l, which keeps book.toml out
    // of the manuscript. The first file tests an extension in capitals, a byte order mark, and a
    // split level far beyond the six that headings have.
    write_book("a", no_pages + "build.manuscript = '*.*[!l]'\nbuild.split_level = 300", { { "1.MD", "\uFEFF# One\n\n## \"Two\"\n" }, { "2.txt", "Text" }, { "3.docx", word::document(word::line("From Word")) } });
    auto const book = load("a").value();
    ASSERT_EQ(book.sections.size(), 4u) << outline("a");
    EXPECT_EQ(book.sections[0].title, "One");
    EXPECT_EQ(book.sections[1].title, "“Two”");
    EXPECT_EQ(ir::plain_text(std::get<ir::Para>(book.sections[3].blocks.at(0).kind).c), "From Word");

    // Faults are added from the last file to the first, and each time the message has to move to
    // the earlier file.
    folder.write("a/4.doc", "");
    EXPECT_EQ(outline("a"), "unsupported manuscript format doc (ROOT/a/4.doc)");
    folder.write("a/3.docx", "PK");
    EXPECT_EQ(outline("a"), "reading ROOT/a/3.docx: not a .docx archive: Not a zip archive");
    // 0xFF occurs in no UTF-8 text. The escape ends before the t, which is no hexadecimal digit.
    folder.write("a/2.txt", "\xFFt");
    EXPECT_EQ(outline("a"), "reading ROOT/a/2.txt: Line 1 is no UTF-8 text. Save the file as UTF-8 in the program that wrote it.") << "the first file at fault";
}

}
}
