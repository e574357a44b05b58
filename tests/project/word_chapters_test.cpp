/*
 * Builds Word documents in memory, writes them into a temporary book folder and reads them back as
 * sections, to settle how .docx files become chapters. It covers where pictures are stored, which
 * lines count as titles, how numbers and file names enter into them, what happens to notes in
 * headings and which files are left out. Each test writes a book.toml first, an empty one where
 * the defaults will do, and then goes through read, whose sections it reduces to titles, picture
 * sources, Markdown or a count.
 */
#include "base/text.hpp"
#include "folvane/project.hpp"
#include "folvane/project/manuscript.hpp"
#include "folvane/render/markdown.hpp"
#include "tests/temporary_folder.hpp"
#include "tests/word_document.hpp"

#include <gmock/gmock.h>

namespace folvane::project {
namespace {

using namespace word;

// One paragraph with one picture, which the relationship "a" ties to its file. The file is the
// eight bytes that begin every PNG, followed by mark; tests cut off the eight and see from the
// rest which document a stored picture came from.
std::string with_picture(std::string const& mark, std::string const& name = "image1.png")
{
    return document(paragraph(picture("a")), { { "word/_rels/document.xml.rels", relationships({ { "a", "media/" + name } }) }, { "word/media/" + name, "\x89PNG\r\n\x1A\n" + mark } });
}

// Opens the book anew at each call, so a test can change files and read again.
Result<std::vector<ir::Section>> read(Path const& book) { return read_manuscript(open(book).value()); }

TEST(WordChapters, EachHasItsOwnPicturesInsideTheBook)
{
    TemporaryFolder const folder;
    auto const book = folder.path / "book";
    folder.write("book/book.toml", "build.manuscript = ['one.docx', 'a/b/one.docx', 'manuscript/one.docx']");
    // The documents share their file name and the name of their picture, so pictures filed under
    // those two alone would overwrite one another. Each mark is the place of its document, and all
    // three must turn up.
    std::vector<std::string> const places = { "one.docx", "a/b/one.docx", "manuscript/one.docx" };
    for (auto const& place : places)
        folder.write("book/" + place, with_picture(place));

    std::vector<std::string> sources, marks;
    auto const sections = read(book).value();
    for (auto const& section : sections)
        ir::collect_picture_sources(section.blocks, sources);
    for (auto const& source : sources)
        marks.push_back(files::read(book / source).value().substr(8));
    EXPECT_THAT(marks, testing::UnorderedElementsAreArray(places));
    EXPECT_THAT(sources, testing::Contains(".folvane/media/one/image1.png"));
    // Nothing may be written next to the book.
    EXPECT_THAT(files::read_dir(folder.path).value(), testing::ElementsAre(book));

    auto const stored = book / ".folvane/media/one/image1.png";
    // The time is set to the zero of the file clock, which any new write would replace.
    std::filesystem::last_write_time(stored, {});
    EXPECT_TRUE(read(book));
    EXPECT_EQ(std::filesystem::last_write_time(stored), std::filesystem::file_time_type {}) << "a second load writes nothing";

    std::filesystem::remove_all(book / ".folvane");
    // The picture store is now a link that leads out of the book. Reading has to fail instead of
    // following it, and the folder outside must gain no entry.
    std::filesystem::create_directory_symlink(folder.path, book / ".folvane");
    EXPECT_FALSE(read(book));
    EXPECT_THAT(files::read_dir(folder.path).value(), testing::ElementsAre(book));
}

TEST(WordChapters, APicturesNameFitsTheDisk)
{
    TemporaryFolder const folder;
    folder.write("book.toml", "");
    // é takes two bytes, so this is 260 bytes long, more than the 255 that common file systems
    // allow for a name. The stored name has to be a shorter one.
    auto const long_name = replace_all(std::string(130, 'a'), "a", "é");
    folder.write("manuscript/one.docx", with_picture("one", long_name + "1.png"));
    folder.write("manuscript/two.docx", with_picture("two", long_name + "2.png"));
    auto const sections = read(folder.path);
    ASSERT_TRUE(sections) << full_text(sections.error());
    std::vector<std::string> sources;
    for (auto const& section : *sections)
        ir::collect_picture_sources(section.blocks, sources);
    ASSERT_EQ(sources.size(), 2u);
    EXPECT_EQ(folder.read(sources[0]).substr(8) + folder.read(sources[1]).substr(8), "onetwo");
}

// "She pulled the door open—" stands alone between paragraphs, as a title might.
TEST(WordChapters, ADocumentForEachStaysOneChapter)
{
    std::string const prose = "It was late when the travellers came down from the hills, and not one of the windows of the little town showed a light to them.";
    // None of the short lines may be taken for a title, neither the broken-off speech nor the
    // scene mark nor the single word "Nothing"; each would cut the document in two.
    auto const scenes = line(prose) + line("She pulled the door open—") + line(prose) + line(">>") + line(prose) + line("− Je… euh…") + line(prose) + line("Nothing") + line(prose);
    TemporaryFolder const folder;
    folder.write("book.toml", "");
    folder.write("manuscript/Chapter 1.docx", document(line("Chapter 1 – Alice") + scenes));
    folder.write("manuscript/Chapter 2.docx", document(scenes));
    folder.write("manuscript/Chapter 3.docx", document(heading("The Ferry") + scenes + heading("Noon", 2) + scenes + heading("Night", 2) + scenes));
    std::vector<std::string> titles;
    auto const sections = read(folder.path).value();
    for (auto const& section : sections)
        titles.push_back(section.title.value_or(""));
    // The first title is the line at the top, the second comes from the file name because the text
    // starts at once, and the third is the highest heading. Noon and Night, one level lower, stay
    // inside their chapter.
    EXPECT_THAT(titles, testing::ElementsAre("Chapter 1 – Alice", "Chapter 2", "The Ferry"));
}

// Authors copy the last chapter's document for the next.
TEST(WordChapters, EachHasItsTitleAndNumber)
{
    std::string const prose = "It was late when the travellers came down from the hills, and not one of the windows of the little town showed a light to them.";
    // Each case makes two documents that differ only in their number, with above and below placed
    // around the line "Chapter 1" or "Chapter 2". titles lists the sections of both in order; an
    // empty string is a section without a title.
    struct {
        std::string_view why;
        std::string above, below;
        std::vector<std::string> titles;
        std::string first_line = {}; // else the prose
        std::string author = "Ann Lee";
    } const cases[] = {
        { "a number above each title", "", heading("The Ferry"), { "Chapter 1: The Ferry", "Chapter 2: The Ferry" } },
        { "the book's title and a draft", line("The Long Way") + line("by Ann Lee") + line("Draft 3, 12 May"), "", { "Chapter 1", "Chapter 2" } },
        { "a place", line("London, 1944"), "", { "Chapter 1", "Chapter 2" }, "London, 1944" },
        { "who of two wrote it", line("Ann Lee"), "", { "Chapter 1", "Chapter 2" }, "Ann Lee", "Ann Lee and Tom Reed" },
        { "a dedication, on a page of its own", line("For Tom"), "", { "", "Chapter 1", "", "Chapter 2" }, "For Tom" },
    };
    // Every case runs with the chapter line in a heading style and again as a merely bold
    // paragraph, and has to give the same titles.
    for (auto const& [why, above, below, titles, first_line, author] : cases)
        for (auto const& title_style : { style("Heading1"), std::string() }) {
            TemporaryFolder const folder;
            folder.write("book.toml", "book.title = 'The Long Way'\nbook.author = '" + author + "'");
            for (std::string const number : { "1", "2" })
                folder.write("manuscript/" + number + ".docx", document(above + paragraph(run("Chapter " + number, "<w:b/>"), title_style) + below + line(prose)));
            std::vector<std::string> found;
            auto const sections = read(folder.path).value();
            for (auto const& section : sections)
                found.push_back(section.title.value_or(""));
            EXPECT_EQ(found, titles) << why;
            // The first block shows which lines above the title were dropped. The book's own
            // title, by-line and draft note go, so the prose comes first. "Ann Lee" stays where
            // the book has two authors, since it then says something about this chapter.
            EXPECT_EQ(ir::plain_text(std::get<ir::Para>(sections.front().blocks.front().kind).c), first_line.empty() ? prose : first_line) << why;
        }
}

// "Lisbon", and below it "Monday", the only heading.
TEST(WordChapters, EachKeepsTheTitleThatItsFileHasToo)
{
    TemporaryFolder const folder;
    folder.write("book.toml", "");
    // substr(2) takes the number and the space off "1 Lisbon". The plain line "Lisbon" counts as a
    // title because the file is named so, and the heading below it opens a section of its own.
    for (std::string const town : { "1 Lisbon", "2 Porto" })
        folder.write("manuscript/" + town + ".docx", document(line(town.substr(2)) + heading("Monday") + line("It was late.")));
    std::vector<std::string> titles;
    auto const sections = read(folder.path).value();
    for (auto const& section : sections)
        titles.push_back(section.title.value_or(""));
    EXPECT_THAT(titles, testing::ElementsAre("Lisbon", "Monday", "Porto", "Monday"));
}

TEST(WordChapters, EachHasItsNumberAndTitleOnTwoLinesOfOneHeading)
{
    struct {
        // opening is raw XML: closing and reopening w:t around w:br puts a line break inside one
        // run.
        std::string opening, title;
    } const cases[] = {
        { run("Chapter One</w:t><w:br/><w:t>Salt"), "Chapter One: Salt" },
        { run("Chapter One ") + "<w:r><w:br/></w:r>" + run("The ") + run("Marie", "<w:i/>") + note("1"), "Chapter One: The Marie" },
        { run("1</w:t><w:br/><w:t>Salt"), "1: Salt" },
        { run("IV.</w:t><w:br/><w:t>Salt"), "IV. Salt" },
        { run("The Long</w:t><w:br/><w:t>Way"), "The Long Way" },
        { run("Seven</w:t><w:br/><w:t>Days"), "Seven Days" },
    };
    // A number and a title are joined by a colon, or by a space if the number ends in a full stop,
    // as in "IV. Salt". Where the first line is no chapter number, the break becomes a space:
    // "Seven Days" is one title.
    for (auto const& [opening, title] : cases) {
        TemporaryFolder const folder;
        folder.write("book.toml", "");
        for (std::string const name : { "1", "2" })
            folder.write("manuscript/" + name + ".docx",
                document(paragraph(opening, style("Heading1")) + line("It was late."), { { "word/footnotes.xml", element("w:footnotes", element("w:footnote w:id='1'", line("A ship."))) } }));
        auto const sections = read(folder.path).value();
        EXPECT_EQ(sections.front().title, title);
        // A note in the heading is not lost with it: its mark moves to the end of the first
        // paragraph.
        EXPECT_EQ(render::markdown::blocks_to_markdown(sections.front().blocks), opening.contains("footnote") ? "It was late.[^1]\n\n[^1]: A ship.\n" : "It was late.\n") << title;
    }
}

TEST(WordChapters, AWholeBookLeavesItsNumbersToTheCount)
{
    TemporaryFolder const folder;
    std::string text;
    // Three chapters in one document, each with a heading for the number and one for the title.
    // The number is dropped here, while a document with a single chapter would keep it, as in
    // "Chapter 1: The Ferry".
    for (std::string const number : { "1", "2", "3" })
        text += heading("Chapter " + number) + heading("The Ferry") + line("It was late, and not one of the windows showed a light.");
    folder.write("book.toml", "");
    folder.write("manuscript/1.docx", document(text));
    folder.write("manuscript/2.docx", document(heading("Acknowledgments") + line("My thanks go to Tom.")));
    EXPECT_EQ(read(folder.path)->front().title, "The Ferry");
}

TEST(WordChapters, WhatLiesBesideAManuscriptDoesNotChangeIt)
{
    std::string const prose = "It was late when the travellers came down from the hills, and not one of the windows of the little town showed a light to them.";
    std::string text;
    for (std::string const title : { "The Ferry", "Noon", "The Lamp", "Winter", "Bread", "Salt" })
        text += bold_line(title) + line(prose) + line(prose);
    TemporaryFolder const folder;
    folder.write("book.toml", "build.manuscript = ['manuscript/story*.docx', 'manuscript/*.md']");
    folder.write("manuscript/story.docx", document(text));
    ASSERT_EQ(read(folder.path)->size(), 6);
    // Of these Word files only "story 2.docx" fits the pattern story*.docx, and as a copy of the
    // same text it adds nothing either. The dedication fits the second pattern and makes the
    // seventh section. Each file is removed before the next is tried.
    for (auto const* const name : { "~$story.docx", "._story.docx", "synopsis.docx", "story 2.docx", "dedication.md" }) {
        auto const is_chapter = name == std::string_view("dedication.md");
        auto const beside = folder.write(std::string("manuscript/") + name, is_chapter ? "For Anna\n" : document(text));
        EXPECT_EQ(read(folder.path)->size(), is_chapter ? 7 : 6) << name;
        std::filesystem::remove(beside);
    }
}

TEST(WordChapters, NoTitleOrAuthorLineTakesANoteWithIt)
{
    TemporaryFolder const folder;
    // The title is a heading of the second level, so chapters have to split there.
    folder.write("book.toml", "build.split_level = 2");
    folder.write("manuscript/a.docx",
        document(paragraph(run("Ash") + note("1"), style("Heading2")) + line("By Ann Lee"), { { "word/footnotes.xml", element("w:footnotes", element("w:footnote w:id='1'", line("Note."))) } }));
    // The mark moves from the title to the line below, and that line stays in the text although it
    // reads like a by-line.
    EXPECT_EQ(render::markdown::blocks_to_markdown(read(folder.path).value().at(0).blocks), "By Ann Lee[^1]\n\n[^1]: Note.\n");
}

}
}
