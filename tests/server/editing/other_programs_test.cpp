// Chapters as other programs write them. Every word of the author's is in both books, and a save changes one word alone.
#include "base/text.hpp"
#include "base/zip.hpp"
#include "folvane/import/markdown.hpp"
#include "folvane/project/manuscript.hpp"
#include "folvane/release/check.hpp"
#include "folvane/render/epub.hpp"
#include "folvane/render/typst_gen.hpp"
#include "tests/server/small_book.hpp"

#include <gmock/gmock.h>
#include <nlohmann/json.hpp>

namespace folvane::gui::server {
namespace {

using testing::HasSubstr;
using testing::IsEmpty;

constexpr auto storm = "manuscript/01-storm.md";

Json ask(SmallBook const& book, std::string path, Json const& body) { return parse_json(book.post(std::move(path), json_text(body)).body).value(); }
Json blocks_of(SmallBook const& book) { return parse_json(book.get("/api/blocks", std::string("path=") + storm).body).value()["blocks"]; }
Json save(SmallBook const& book, Json const& blocks) { return ask(book, "/api/blocks", { { "path", storm }, { "blocks", blocks } }); }
project::Project project_of(SmallBook const& book) { return project::open(book.folder.path).value(); }

// Goes through lists and objects down to each text and changes it in place; the keys of objects
// stay. It does not know prose from other values, so the word should occur nowhere else, which is
// why the chapters below use WORD in capitals.
void reword(Json& value, std::string_view word, std::string_view new_word)
{
    if (value.is_string())
        value = replace_all(value.get<std::string>(), word, new_word);
    else if (value.is_structured())
        for (auto& inner : value)
            reword(inner, word, new_word);
}

// One entry for each section that comes from a file, with its number if it has one, as in
// "dedication, chapter 1, ". Sections without a source are passed over.
std::string kinds_of(project::Project const& project)
{
    std::string kinds;
    auto const book = project::load_book(project).value();
    for (auto const& section : book.sections)
        if (section.source)
            kinds += std::string(section.kind.name()) + (section.number ? " " + std::to_string(*section.number) : "") + ", ";
    return kinds;
}

// Leaves book.epub in the book's folder, where judgement_of_ebook() expects it, and gives back the
// pages with their markup. A word that markup cuts in two would therefore not be found.
std::string text_of_ebook(SmallBook const& book)
{
    auto const project = project_of(book);
    auto const file = book.folder.path / "book.epub";
    render::epub::write_epub(project::load_book(project).value(), project::load_design(project).value(), book.folder.path, file, {}).value();
    auto const bytes = files::read(file).value();
    auto const archive = zip::Reader::open(bytes).value();
    std::string text;
    for (auto const& name : archive.names())
        if (name.ends_with(".xhtml"))
            text += archive.read(name, 1'000'000).value();
    return text;
}

std::string judgement_of_ebook(SmallBook const& book)
{
    auto const report = book.folder.path / "report.txt";
    // The exit status is dropped because the report decides. Error output goes into it too, so if
    // Java or the checker is missing, the report lacks the sentence that the test asks for and the
    // test fails.
    static_cast<void>(std::system(("java -XX:-UsePerfData -jar /usr/share/java/epubcheck.jar --failonwarnings " + (book.folder.path / "book.epub").string() + " > " + report.string() + " 2>&1").c_str()));
    return book.folder.read("report.txt");
}

TEST(OtherPrograms, NoWordOfTheirsIsLost)
{
    // The words are separated by bars, and each of them has to be found both in the print source
    // and in the e-book.
    struct Case {
        std::string_view why, chapter, words; // that readers see
    };
    constexpr Case cases[] = {
        { "a program for notes", "---\ntitle: Storm\ntags: [sea]\n---\n\n# The Storm\n\nSee [[01|the start]] and\nthe *old* sea_wall. It was WORD.\n\n- [ ] check\n- [x] done\n\n> [!note]\n> Mind the step.\n",
            "the start|sea_wall|check|done|[!note]|Mind the step." },
        { "resized pictures and aligned text", "# The Storm\n\nIt began so.\n\n<center>THE LETTER</center>\n\n<p align=\"center\">It was WORD.<br>Late.</p>\n\n<div>\nDear Anna,\n</div>\n\n<img src=\"images/a.png\" width=\"300\">\n",
            "THE LETTER|Late.|Dear Anna," },
        { "a converter from Word", "The Storm\n=========\n\nIt <span class=\"x\">was</span> __WORD__.[^1]\n\n<!-- -->\n\n| The sea\n| The sky\n\n[^1]: A note[^2] here.\n[^2]: The inner note.\n",
            "The sea|The sky|A note|The inner note." },
        { "a word processor's own export", "# **The Storm**\n\nIt was WORD\\!\n\n* * *\n\n—…\n\n“Yes\\.” <u>He</u> left.\n\n<!-- never closed\n\n# Two\n\nThe last words.\n\nThe end.\n", "—…|He|never closed|The end." },
        { "one that writes HTML, on another system", "# The Storm\r\n\r\nIt was WORD&nbsp;&mdash; late.\r\n\r\n<table><tr><td>Miles</td><td>WORD</td></tr></table>\r\n\r\n<details><summary>WORD</summary>\r\nMuch more.\r\n</details>",
            "Miles|Much more." },
    };
    SmallBook const shelf; // all of them in one book
    for (auto const& [why, chapter, words] : cases) {
        SmallBook const book;
        book.write(storm, chapter);
        auto const project = project_of(book);
        auto const loaded = project::load_book(project).value();
        auto const design = project::load_design(project).value();
        auto const print = render::typst_gen::generate({ loaded, design, book.folder.path, book.folder.path });
        auto const ebook = text_of_ebook(book);
        // The description becomes the file name, so "a program for notes" is written as
        // a-program-for-notes.md and every case gets a file of its own in the common book.
        shelf.write("manuscript/" + replace_all(why, " ", "-") + ".md", chapter);
        for (auto const word : split(words, "|")) {
            EXPECT_THAT(print, HasSubstr(std::string(word))) << why;
            EXPECT_THAT(ebook, HasSubstr(std::string(word))) << why;
        }
        // What stands in the front matter is for the other program and must not be printed.
        EXPECT_FALSE(print.contains("tags") || ebook.contains("tags")) << why;

        auto blocks = blocks_of(book);
        EXPECT_EQ(save(book, blocks).value("error", ""), "") << why;
        // Saving the blocks just as they came must give the same bytes, with underlined titles,
        // foreign line ends and the comment that is never closed.
        EXPECT_EQ(book.folder.read(storm), chapter) << why;
        reword(blocks, "WORD", "bright");
        EXPECT_EQ(save(book, blocks).value("error", ""), "") << why;
        // The saved file must equal the old one with that word exchanged and nothing else touched,
        // even where it stands inside a table cell or a summary in HTML.
        EXPECT_EQ(book.folder.read(storm), replace_all(chapter, "WORD", "bright")) << why;
    }
    // Called for the file it writes; the checker then judges all the cases together as one book.
    text_of_ebook(shelf);
    EXPECT_THAT(judgement_of_ebook(shelf), HasSubstr("No errors or warnings detected"));
}

TEST(OtherPrograms, WhatACutTookAlongComesBack)
{
    SmallBook const book;
    std::string const text = "# The Storm\n\nOne <!-- who? --> *two*,\nand [three](a \"the title\").\n\nFour <b>five</b> six.\n";
    book.write(storm, text);
    // Block 0 is the title, block 1 the paragraph with the comment and block 2 the one with the
    // bold word. This copy stands for what the editor still has when a cut is undone or pasted.
    auto const before = blocks_of(book);
    auto without = before;
    without.erase(1);
    save(book, without);
    EXPECT_FALSE(book.folder.read(storm).contains("who?"));
    save(book, before); // undone
    // By now the file has lost the comment, so it has to be remembered from before the cut. The
    // line break and the title of the link must come back as they were written, too.
    EXPECT_EQ(book.folder.read(storm), text);

    save(book, without);
    auto moved = without;
    moved.push_back(before[1]);
    save(book, moved);
    // Cut again and put at the end: the paragraph takes its own way of writing along, and the one
    // it has changed places with keeps its HTML.
    EXPECT_EQ(book.folder.read(storm), "# The Storm\n\nFour <b>five</b> six.\n\nOne <!-- who? --> *two*,\nand [three](a \"the title\").\n");

    // Without any block no word would be left, and a comment in the file does not count as one.
    EXPECT_THAT(save(book, Json::array()).value("error", ""), HasSubstr("that would have emptied")) << "comments or not";
}

TEST(OtherPrograms, PagesAreWhereTheyBelong)
{
    SmallBook const book;
    for (auto const& [name, text] : std::map<std::string, std::string> { { "01-storm", "# Dedication\n\nFor M." }, { "02-morning", "# One" }, { "03", "# Imprinted" }, { "04", "# Introduction" }, { "05", "# Praise Be {.blurbs}" }, { "06", "# Two" }, { "07", "# Notes" } })
        book.write("manuscript/" + name + ".md", text + "\n\nWords.\n");
    // A title names a kind only if it is the whole word, so "Imprinted" is a chapter.
    // "Introduction" after the first chapters is one as well, number 3. The blurbs, known by their
    // class, take no number, and the count goes on with 4.
    EXPECT_EQ(kinds_of(project_of(book)), "dedication, chapter 1, chapter 2, chapter 3, blurbs, chapter 4, notes, ");

    auto blocks = blocks_of(book);
    reword(blocks, "Dedication", "To my sister");
    save(book, blocks);
    // The old title was all that made this a dedication. When it goes, the save has to write the
    // kind down as a class, or the page would become chapter 1.
    EXPECT_EQ(book.folder.read(storm).substr(0, 29), "# To my sister {.dedication}\n");
    blocks.erase(0);
    save(book, blocks);
    // Now the heading is gone as well and the class with it, and still the page must stay a
    // dedication.
    EXPECT_TRUE(kinds_of(project_of(book)).starts_with("dedication, chapter 1, ")) << book.folder.read(storm);
    EXPECT_EQ(ask(book, "/api/element/kind", { { "path", storm }, { "kind", "epigraph" } }).value("error", ""), "");
    EXPECT_TRUE(kinds_of(project_of(book)).starts_with("epigraph, "));

    book.write(storm, "---\ntitle: One\n---\n\n# The Storm\n\nWords.\n");
    EXPECT_EQ(ask(book, "/api/element/kind", { { "path", storm }, { "kind", "prologue" } }).value("error", ""), "");
    // The front matter has a title too, but the kind belongs on the heading, and the lines above
    // it stay as they were.
    EXPECT_EQ(book.folder.read(storm), "---\ntitle: One\n---\n\n# The Storm {.prologue}\n\nWords.\n");
}

TEST(OtherPrograms, APauseInATitleChangesNoKind)
{
    SmallBook const book;
    book.write("manuscript/02-morning.md", "# Morning\n\nWords.\n");
    book.write(storm, "# Noon\n\nWords.\n");
    auto blocks = blocks_of(book);
    // Saves happen at pauses, so the title is saved once as "Notes", which names a kind of its
    // own, on its way to something longer. The kind must not be written down at that moment, or
    // the chapter would keep it after the title has moved on.
    for (auto const& [was, now] : { std::pair { "Noon", "Notes" }, { "Notes", "Notes from the Harbour" } }) {
        reword(blocks, was, now);
        save(book, blocks);
        EXPECT_EQ(book.folder.read(storm), "# " + std::string(now) + "\n\nWords.\n");
    }
}

TEST(OtherPrograms, ChaptersOfOneNameAreKeptApart)
{
    SmallBook const book;
    // One pattern over two folders, each with a chapter-01.md. The file name alone does not tell
    // them apart, so state, search and preview all have to go by the path.
    book.write("book.toml", "build.manuscript = 'part-*/*.md'\n");
    book.write("part-1/chapter-01.md", "# The Harbour\n\nThe sea was calm.\n");
    book.write("part-2/chapter-01.md", "# The Mountain\n\nThe snow was deep.\n");
    std::string places;
    auto const state = parse_json(book.get("/api/state").body).value();
    for (auto const& section : state["sections"])
        if (section["source"].is_string())
            places += section["title"].get<std::string>() + " " + section["source"].get<std::string>() + ", ";
    EXPECT_EQ(places, "The Harbour part-1/chapter-01.md, The Mountain part-2/chapter-01.md, ");
    EXPECT_THAT(book.get("/api/search", "q=snow").body, HasSubstr("part-2/chapter-01.md"));
    // The neighbour's words must be missing, which shows that the path picked the right one of the
    // two.
    EXPECT_THAT(book.get("/api/preview", "source=part-2/chapter-01.md&alone=1").body, testing::AllOf(HasSubstr("snow"), testing::Not(HasSubstr("calm"))));
}

TEST(OtherPrograms, WhatLiesBesideAChapterStopsNothing)
{
    SmallBook const book;
    auto const manuscript = book.folder.path / "manuscript";
    // A hidden link to no file, as some editors leave beside a chapter while it is open. It must
    // neither count as a chapter nor stop the others from being read.
    std::filesystem::create_symlink("me@host.1", manuscript / ".#01-storm.md");
    // Named like a chapter, but its target does not exist. It is left out of the two files counted
    // below and reported as lost instead.
    std::filesystem::create_symlink("gone.md", manuscript / "03-lost.md");
    EXPECT_EQ(project::manuscript_files(project_of(book)).value().size(), 2u);
    EXPECT_EQ(project::lost_manuscript_files(project_of(book)).at(0).filename(), "03-lost.md");
    EXPECT_EQ(save(book, blocks_of(book)).value("error", ""), "");

    // A picture that comes after the words.
    book.write(storm, "# The Storm\n\n![](my%20map.png)\n");
    // Asks for the book by way of the window's context, as the server does, and not by loading it
    // afresh. The chapter does not change between the two calls, so the new picture alone has to
    // make a difference.
    auto const picture = [&] {
        auto const loaded = current_book(*book.context, project_of(book)).value();
        std::vector<std::string> sources;
        for (auto const& section : loaded->sections)
            ir::collect_picture_sources(section.blocks, sources);
        return sources.at(0);
    };
    EXPECT_EQ(picture(), "my%20map.png");
    book.write("manuscript/my map.png", "a picture");
    // The %20 in the link stands for the space in the file name. While the file is missing the
    // source stays as written; once it is there, it becomes the path of the file.
    EXPECT_TRUE(picture().ends_with("/manuscript/my map.png")) << picture();
}

}
}
