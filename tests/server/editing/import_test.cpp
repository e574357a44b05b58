/*
 * Starts books from documents through the server's routes and checks which chapters come out, what
 * the report says of the guesses, and what happens when a guess is switched afterwards. Shelf
 * holds a folder of books: start() posts a document, start_and_open() also moves the window into
 * the new book, and guess(), report(), files_in() and git() then ask about whichever book
 * context->folder names. A test therefore has to open the new book before it asks about it. One
 * test leaves the server out and hands doubt_about_chapters() sections made on the spot.
 */
#include "base/base64.hpp"
#include "base/text.hpp"
#include "folvane/gui/server/editing/guess_sentences.hpp"
#include "tests/git_home.hpp"
#include "tests/held_file.hpp"
#include "tests/server/small_book.hpp"
#include "tests/word_document.hpp"

#include <gmock/gmock.h>
#include <thread>

namespace folvane::gui::server {
namespace {

using namespace word;
using testing::HasSubstr;
using testing::StartsWith;

// Long and closed by a full stop, so that between the short lines of a test it counts as body text
// and not as a title.
std::string const prose = line("It was late when the travellers came down from the hills, and not one of the windows of the little town showed a light to them.");

std::string picture_file(std::string const& name) { return files::read(FOLVANE_SOURCE "/tests/data/pictures/" + name).value(); }

// The window stands on a book in a folder of books, and can move to one that it has made.
class Shelf : public SmallBook {
public:
    Shelf()
    {
        git_home();
        write("first/book.toml", "[book]\ntitle = \"First\"\n");
        write("first/manuscript/1.md", "Text.\n");
        // New books are made beside the folder named here. With the window one level down, in
        // "first", they land in folder.path, where the tests look for "story" and "story-2".
        context->folder = folder.path / "first";
    }

    Json answer(std::string const& path, Json const& body) const { return Json::parse(post(path, body.dump()).body); }
    // The name is story.docx whatever the bytes are, so error texts can be compared with it. A
    // test that needs another name posts to the route itself.
    Json start(std::string const& title, std::string const& bytes) const { return answer("/api/new", { { "title", title }, { "name", "story.docx" }, { "from", encode_base64(bytes) } }); }
    // The server's answer does not move the window; this assignment does. If the start was refused
    // there is no "path", and at() throws instead of letting the test go on in the old book.
    void start_and_open(std::string const& bytes) { context->folder = start("Story", bytes).at("path").get<std::string>(); }
    // "done" in the answer is an object with "read_again" if the document was read anew, or the
    // text "next_build" if no file had to change now.
    Json guess(std::string const& name, bool on) const { return answer("/api/import/guess", { { "guess", name }, { "on", on } }); }
    Json report() const { return Json::parse(get("/api/import").body); }

    // Maps file names to contents, so comparing two results compares names and bytes at once. A
    // folder that does not exist gives an empty map, and a file that cannot be read counts as
    // empty.
    Members files_in(std::string const& name) const
    {
        Members found;
        for (auto const& file : files::read_dir(context->folder / name).value_or(std::vector<files::Path> {}))
            found[file.filename()] = files::read(file).value_or("");
        return found;
    }

    std::string git(std::string const& arguments) const
    {
        // Kept beside the books and not in the one asked about: the shell creates this file before
        // git runs, and git status would list it as untracked.
        auto const output = folder.path / "git.txt";
        EXPECT_EQ(std::system(("git -C '" + context->folder.string() + "' " + arguments + " > '" + output.string() + "'").c_str()), 0);
        return files::read(output).value();
    }
};

std::string with_bold_titles_and_pictures()
{
    // The titles are bold lines without a heading style, so the two chapters hang on the
    // "headings" guess alone. Both pictures are called image1.png: target "a" is relative to
    // word/, target "b" starts at the root of the archive. The last member has a path that climbs
    // out of the archive, to show where such a name ends up.
    return document(bold_line("Ash") + prose + paragraph(picture("a") + picture("b")) + bold_line("Oak") + prose,
        {
            { "word/_rels/document.xml.rels", relationships({ { "a", "media/image1.png" }, { "b", "/art/image1.png" } }) },
            { "word/media/image1.png", picture_file("opaque.png") },
            { "art/image1.png", picture_file("palette.png") },
            { "word/media/../../../x", "x" },
        });
}

TEST(Import, FindsChaptersWithoutStylesAndTellsHow)
{
    using Titles = std::vector<std::string>;
    Titles const names = { "Ash", "Oak", "Elm", "Yew", "Fir" };
    // Sizes in w:sz are half points. The prose is set to 24, which is 12 point, so the titles of
    // the second case, at 28, are larger than the text around them by 2 points.
    auto const story = [](Titles const& titles, std::string const& format = "") {
        std::string body;
        for (auto const& title : titles)
            body += paragraph(run(title, format)) + replace_all(prose, "<w:rPr>", "<w:rPr><w:sz w:val='24'/>");
        return body;
    };
    // Each case leaves one sign by which its titles can be known. In the one with a contents list
    // every title occurs twice, first in the list and then above its prose, and still 5 sections
    // are expected, not 10.
    struct {
        std::string guess, body, said;
        std::size_t sections = 5;
    } const cases[] = {
        { "headings", story(names, "<w:b/>"), "5 chapter headings made from bold or larger lines" },
        { "headings", story(names, "<w:sz w:val='28'/>"), "5 chapter headings made from bold or larger lines" },
        { "chapter_numbers", story({ "Chapter One", "Chapter Two", "Chapter Three", "Chapter Four", "Chapter Five" }), "5 lines like “Chapter One” made chapter headings" },
        { "numbers_alone", story({ "1", "2", "3", "4", "5" }), "5 lines that are a numeral and nothing else, from “1”," },
        { "titles_in_contents", line("Contents") + line("Ash") + line("Oak") + line("Elm") + line("Yew") + line("Fir") + story(names), "5 chapter titles taken from the book’s own" },
        { "lines_alone", story(names), "5 chapter headings made from short lines standing alone" },
        { "named_sections", story({ "Prologue", "Notes", "Epilogue" }), "“Prologue”, “Notes” and “Epilogue” found by name", 3 },
    };
    for (auto const& [guess, body, said, sections] : cases) {
        // A fresh shelf for each case, as a second start with the same title would get a folder of
        // another name.
        Shelf shelf;
        shelf.start_and_open(document(body));
        EXPECT_EQ(shelf.files_in("manuscript").size(), sections) << guess;
        auto const report = shelf.report();
        EXPECT_EQ(report["from"], "story.docx");
        // The guess that found the chapters is expected as the last entry; others may stand before
        // it.
        EXPECT_EQ(report["guesses"].back()["switch"], guess);
        EXPECT_THAT(report["guesses"].back().value("said", ""), StartsWith(said));
    }
}

TEST(Import, ReportsOnWordChaptersAndTypography)
{
    Shelf shelf;
    EXPECT_EQ(shelf.report()["empty"], true);
    EXPECT_THAT(shelf.guess("headings", false).value("error", ""), StartsWith("This book never makes that guess"));

    // One bold title, one line with a typed space in front and three typed dots, and one insertion
    // that Word still tracks. The same document is written twice below, so the totals of the
    // report come to 2 while "typography" lists 1 paragraph for each file.
    auto const chapter = document(bold_line("Ash") + line(" Wait...") + paragraph(element("w:ins w:id='1'", run("New"))));
    shelf.write("first/manuscript/2.docx", chapter);
    shelf.write("first/manuscript/3.docx", chapter);
    // These chapters stay Word documents and "from" is null, so there is no imported document to
    // read again. The refusal is only noted, and shows up under "refused" in the report.
    EXPECT_EQ(shelf.guess("lines_alone", false), Json::parse(R"({ "guess": "lines_alone", "on": false, "done": "next_build", "from": null })"));
    auto report = shelf.report();
    // Taken out so that the rest can be compared whole, which also catches a key that is new or
    // missing.
    report.erase("guesses");
    EXPECT_EQ(report, Json::parse(R"({ "empty": false, "headings_recovered": 2, "lines_alone": 0, "sections_named": [], "lists_rebuilt": 0, "indents_typed": 2, "images": 0,
        "refused": ["lines_alone"], "from": null, "suggestions": 2, "typography": [{ "file": "2.docx", "paragraphs": 1 }, { "file": "3.docx", "paragraphs": 1 }] })"));
    EXPECT_THAT(shelf.guess("chapters", false).value("error", ""), StartsWith("Folvane makes no guess called \"chapters\". The ones that can be turned off are headings, named"));
}

TEST(Import, StartsABookBesideTheOpenOne)
{
    Shelf shelf;
    auto const refusal = [&](Json const& body) { return shelf.answer("/api/new", body).value("error", ""); };
    EXPECT_EQ(refusal({ { "title", " " } }), "give the book a title");
    EXPECT_EQ(refusal({ { "title", "Story" }, { "from", "?" } }), "that document did not arrive in one piece");
    // A zip archive has its directory at the end. The first 100 bytes still begin like an archive
    // but have lost that directory, so the message differs from the one for bytes that are no
    // archive at all.
    EXPECT_THAT(shelf.start("Story", document(prose).substr(0, 100)).value("error", ""), StartsWith("reading story.docx: not a .docx archive"));
    EXPECT_THAT(shelf.start("Story", "\xD0\xCF\x11\xE0").value("error", ""), HasSubstr("not even a zip archive"));
    // Refused starts must leave no folder behind, or the next book called "Story" would find its
    // name taken.
    EXPECT_FALSE(files::exists(shelf.folder.path / "story"));

    shelf.start_and_open(with_bold_titles_and_pictures());
    // Of the two pictures with one name the second gets "-2", so neither overwrites the other. The
    // member with the climbing path keeps only its last part and stays inside figures.
    EXPECT_THAT(shelf.files_in("figures"), testing::ElementsAre(testing::Key("image1-2.png"), testing::Key("image1.png"), testing::Key("x")));
    // The status must be empty for the joined text to be just the subject, which shows that all
    // imported files are in the first commit.
    EXPECT_EQ(shelf.git("status --porcelain") + shelf.git("log -1 --format=%s"), "First draft\n");
    // The title loses its outer spaces but keeps the exclamation mark. Its folder name would again
    // be "story", which is taken, so it becomes "story-2" and "renamed" is true.
    EXPECT_EQ(shelf.answer("/api/new", { { "title", " Story! " } }),
        (Json { { "chapters", 0 }, { "folder", "story-2" }, { "path", shelf.folder.path / "story-2" }, { "renamed", true }, { "title", "Story!" }, { "url", nullptr } }));
}

TEST(Import, ReadsTheDocumentAgainUntilAWordIsTyped)
{
    Shelf shelf;
    shelf.start_and_open(with_bold_titles_and_pictures());
    auto const chapters = shelf.files_in("manuscript"), figures = shelf.files_in("figures");

    // Without the guess the bold lines are plain text, and the whole document becomes one chapter,
    // named after the book. Its pictures have to keep their links.
    EXPECT_EQ(shelf.guess("headings", false)["done"]["read_again"]["chapters"], 1);
    EXPECT_THAT(shelf.files_in("manuscript"), testing::ElementsAre(testing::Pair("01-story.md", HasSubstr("(figures/image1-2.png)"))));
    EXPECT_EQ(shelf.guess("headings", true)["done"]["read_again"]["chapters"], 2);
    // The guess is on already, so nothing is read and no commit is made; the log below has one
    // entry for each real switch.
    EXPECT_EQ(shelf.guess("headings", true)["done"], "next_build");
    EXPECT_EQ(shelf.files_in("manuscript"), chapters);
    EXPECT_EQ(shelf.files_in("figures"), figures);
    EXPECT_EQ(shelf.git("log -3 --format=%s"), "Read story.docx in again with headings\nRead story.docx in again without headings\nFirst draft\n");

    // Reading again replaces the chapters. Once one of them differs from what the import wrote,
    // the switch is refused, and the added words must still be there.
    auto const typed = chapters.at("02-oak.md") + "More.\n";
    shelf.write("story/manuscript/02-oak.md", typed);
    EXPECT_THAT(shelf.guess("headings", false).value("error", ""), StartsWith("The chapters have changed since story.docx was read in"));
    EXPECT_EQ(shelf.files_in("manuscript").at("02-oak.md"), typed);
}

TEST(Import, NobodyWaitsWhileItRecordsTheBookBeforeADocumentIsReadAgain)
{
    Shelf shelf;
    shelf.start_and_open(with_bold_titles_and_pictures());
    auto const large = shelf.context->folder / "figures/map.png";
    shelf.write("story/figures/map.png", "");
    // Grows the file without writing its bytes, so that the test gets a large file quickly.
    std::filesystem::resize_file(large, 25'000'000); // one that is not read in one go
    HeldFile const disk(large);
    if (!disk.is_held)
        GTEST_SKIP() << "no file can be held here";

    // Both are declared before the thread, so they outlive it. The answer is written before
    // is_over is set and read only after join(), so two threads never touch it at once.
    std::atomic<bool> is_over = false;
    Json answer;
    std::jthread request([&] {
        answer = shelf.guess("headings", false);
        is_over = true;
    });
    // Waits until the request has come to the held file. Looking at is_over as well keeps the test
    // from waiting forever if the request ends early.
    wait_until([&] { return disk.is_awaited() || is_over; });
    // This save has to get through while the other request is stuck. If that request kept the
    // server locked, the call would never return, as the file is let go only further down.
    EXPECT_EQ(shelf.answer("/api/file", { { "path", "manuscript/02-oak.md" }, { "content", "Typed.\n" } }).value("error", ""), "");
    EXPECT_FALSE(is_over);
    disk.let_go();
    request.join();
    // The words came in after the request had begun, so it has to look at the chapters once more
    // after recording the book, and refuse.
    EXPECT_THAT(answer.value("error", ""), StartsWith("The chapters have changed since story.docx was read in"));
    EXPECT_EQ(shelf.files_in("manuscript").at("02-oak.md"), "Typed.\n");
}

TEST(Import, ATextIsReadAgainLikeAWordDocument)
{
    Shelf shelf;
    std::string text;
    // 400 times 24 words make 9,600 words a chapter. Read as one chapter the text has over 19,000,
    // long enough for the report to doubt that there is only one.
    for (int i = 0; i < 400; ++i)
        text += "It was late when the travellers came down from the hills, and not one of the windows of the little town showed a light. ";
    auto const novel = "Story\nby Ann\nChapter One\n" + text + "\nChapter Two\n" + text + "\n";
    // Posted by hand because start() would call it story.docx, and here the name has to tell that
    // it is plain text.
    shelf.context->folder = shelf.answer("/api/new", { { "title", "Story" }, { "name", "story.txt" }, { "from", encode_base64(novel) } }).at("path").get<std::string>();
    auto const chapters = shelf.files_in("manuscript");
    EXPECT_EQ(chapters.size(), 2u);
    EXPECT_THAT(shelf.report()["guesses"].dump(), HasSubstr("“Story” and “by Ann” left out of the text"));
    EXPECT_FALSE(shelf.report().contains("notes"));
    EXPECT_EQ(shelf.guess("chapter_numbers", false)["done"]["read_again"]["chapters"], 1);
    EXPECT_THAT(shelf.report()["notes"].dump(), HasSubstr("Only one chapter was found in story.txt. “Guess it again” beside “chapter numbers” may find more."));
    EXPECT_EQ(shelf.guess("chapter_numbers", true)["done"]["read_again"]["chapters"], 2);
    EXPECT_EQ(shelf.files_in("manuscript"), chapters);
}

TEST(Import, AGuessIsSwitchedInAnyBookThatADocumentBegan)
{
    struct {
        std::string name, bytes;
    } const cases[] = {
        { "story.md", "# Story\n\n## Ash\n\nThe road went on.\n\n## Oak\n\nThe road went on.\n" },
        { "story.docx", document(line("Story") + line("For Bo") + paragraph("<w:r><w:br w:type='page'/></w:r>") + heading("Ash") + prose + heading("Oak") + prose) },
    };
    for (auto const& [name, bytes] : cases) {
        Shelf shelf;
        shelf.context->folder = shelf.answer("/api/new", { { "title", "Story" }, { "author", "Ann" }, { "name", name }, { "from", encode_base64(bytes) } }).at("path").get<std::string>();
        auto const chapters = shelf.files_in("manuscript");
        EXPECT_EQ(shelf.report()["from"], name);
        EXPECT_EQ(shelf.report()["guesses"][0]["switch"], "lone_title") << name;
        // Title and author change after the import, and the new author even occurs in the
        // document's "For Bo". Switching the guess off and on must still bring back the very same
        // files as at the start.
        shelf.answer("/api/meta", { { "title", "Another" }, { "author", "Bo" } });
        EXPECT_TRUE(shelf.guess("lone_title", false)["done"].is_object()) << name;
        EXPECT_NE(shelf.files_in("manuscript"), chapters) << name;
        EXPECT_TRUE(shelf.guess("lone_title", true)["done"].is_object()) << name;
        EXPECT_EQ(shelf.files_in("manuscript"), chapters) << name;
    }
}

TEST(Import, DoubtsChaptersOfVeryUnequalLength)
{
    // Length and proportion both count. 40,000 words beside 4,000 raise a doubt, but 4,000 beside
    // 600 do not, though that is more than six times as long. A single chapter is doubted at
    // 80,000 words and not at 6,000.
    struct {
        std::vector<std::size_t> words;
        std::string doubt;
    } const cases[] = {
        { { 80'000 }, "Only one chapter was found in story.docx: no lines" },
        { { 3'000, 40'000, 4'000 }, "“Chapter 2” is far longer than the other chapters" },
        { { 3'000, 40'000 }, "“Chapter 2” is far longer than the other chapters" },
        { { 16'000, 20'000, 9'000 }, "" },
        { { 500, 4'000, 600 }, "" },
        { { 6'000 }, "" },
    };
    for (auto const& [words, doubt] : cases) {
        std::vector<ir::Section> sections;
        for (auto const count : words) {
            std::string text;
            for (std::size_t i = 0; i < count; ++i)
                text += "word ";
            // The size is taken before the section is added, so the second one is called "Chapter
            // 2", as the expected doubt quotes it.
            sections.push_back({ .id = "chapter", .title = "Chapter " + std::to_string(sections.size() + 1), .blocks = { { ir::Para { .c = { { ir::Str { text } } } } } } });
        }
        auto const said = doubt_about_chapters(sections, "story.docx", {});
        EXPECT_EQ(said.has_value(), !doubt.empty()) << testing::PrintToString(words);
        EXPECT_THAT(said.value_or(""), StartsWith(doubt));
    }
}

TEST(Import, AFailureHalfwayLeavesTheOldChapters)
{
    Shelf shelf;
    shelf.start_and_open(with_bold_titles_and_pictures());
    // An inline table in TOML is closed and cannot be added to further down, so the choice cannot
    // be noted in this file and the switch fails after it has begun.
    shelf.write("story/Story.folvane", "import = { from = 'imported/story.docx' }\n");
    auto const chapters = shelf.files_in("manuscript");
    EXPECT_THAT(shelf.guess("headings", false).value("error", ""), HasSubstr("in a way that Folvane cannot change"));
    EXPECT_EQ(shelf.files_in("manuscript"), chapters);
    // Clean although the book file was just edited: the book was recorded before the attempt, and
    // the failure left nothing half done.
    EXPECT_EQ(shelf.git("status --porcelain"), "");
}

TEST(Import, TellsTitleAndAuthor)
{
    Shelf const shelf;
    auto const about = [&](std::string const& body, std::string const& properties) {
        auto const bytes = document(body, { { "docProps/core.xml", properties } });
        return shelf.answer("/api/import/about", { { "name", "my_first-novel.DOCX" }, { "data", encode_base64(bytes) } }).dump();
    };
    // The body is broken XML, yet the properties still answer. The title is trimmed and its doubly
    // escaped ampersand is decoded once, not twice.
    EXPECT_EQ(about("<broken", "<dc:title> Bread &amp;amp; Salt</dc:title><dc:creator>Ann</dc:creator>"), R"({"author":"Ann","title":"Bread &amp; Salt"})");
    // An empty title in the properties sends the search to the first lines, where the numeral is
    // passed over for "Salt". The author in the properties wins over the "by Bo" line.
    EXPECT_EQ(about(line("XIV") + line("Salt") + line("by Bo"), "<dc:title></dc:title><dc:creator>Ann</dc:creator>"), R"({"author":"Ann","title":"Salt"})");
    // With neither properties nor title lines, the file name serves: its ending goes, even in
    // capitals, and the underscore and hyphen become spaces.
    EXPECT_EQ(about(prose, ""), R"({"author":null,"title":"my first novel"})");
}

}
}
