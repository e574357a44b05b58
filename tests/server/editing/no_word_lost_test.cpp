// Ways in which words once got lost between the editor and the file, or between the file and the page.
#include "base/carried.hpp"
#include "folvane/import/markdown.hpp"
#include "folvane/project/new_book.hpp"
#include "folvane/render/typst_gen.hpp"
#include "tests/server/small_book.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <nlohmann/json.hpp>
#include <sys/stat.h>

namespace folvane::gui::server {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

constexpr auto storm = "manuscript/01-storm.md", morning = "manuscript/02-morning.md";

// Gives back the body whatever the status was. A refusal is seen by its "error" key, so a test
// that leaves the answer unread would not notice one.
Json ask(SmallBook const& book, std::string path, Json const& body) { return parse_json(book.post(std::move(path), json_text(body)).body).value(); }
std::vector<std::string> files_of(SmallBook const& book) { return parse_json(book.get("/api/state").body).value()["files"]; }
// Opens the project from disk each time, so it shows what the files say and not what the window
// remembers.
ir::Book loaded(files::Path const& folder) { return project::load_book(project::open(folder).value()).value(); }

TEST(NoWordLost, AFileThatIsNoUtf8IsNotAnEmptyOne)
{
    SmallBook const book;
    // Taken before the file changes below, so the blocks and the revision are those of a window
    // that has not seen the other program's text.
    auto const opened = parse_json(book.get("/api/blocks", std::string("path=") + storm).body).value();
    book.write(storm, "# The Storm\n\n<!-- theirs -->\n\nCaf\xE9.\n");
    auto const answer = ask(book, "/api/blocks", { { "path", storm }, { "blocks", opened["blocks"] }, { "revision", opened["revision"] } });
    // The old revision makes the save a conflict, and the answer carries the other text. The byte
    // that is no UTF-8 appears in it as a replacement character, instead of the whole text coming
    // out empty.
    EXPECT_THAT(answer.value("theirs", ""), HasSubstr("Caf\uFFFD."));
    ask(book, "/api/blocks/keep-mine", { { "path", storm }, { "blocks", opened["blocks"] } });
    // Keeping one's own words replaces the other program's sentence, but its comment stays, as the
    // window's blocks never held it and so cannot have deleted it.
    EXPECT_EQ(book.folder.read(storm), "# The Storm\n\n<!-- theirs -->\n\nIt was late.\n");

    std::filesystem::remove(book.folder.path / storm);
    // Opening a pipe for reading waits until somebody writes to it. Both routes must see that this
    // is no regular file before they open it, or the request would hang.
    ASSERT_EQ(mkfifo((book.folder.path / storm).c_str(), 0600), 0);
    for (auto const* route : { "/api/blocks", "/api/blocks/keep-mine" })
        EXPECT_THAT(ask(book, route, { { "path", storm }, { "blocks", opened["blocks"] } }).value("error", ""), HasSubstr("01-storm.md is not a file"));
}

TEST(NoWordLost, NoChapterIsEmptiedByASave)
{
    struct {
        std::string_view why, text;
        bool is_refused;
    } const cases[] = {
        { "below its title", "# The Storm\n\nIt was late.\n", true },
        { "a picture", "# The Storm\n\n![](map.png)\n", true },
        { "without a title", "It was late.\n", true },
        { "nothing but a title, which gets other words", "# The Storm\n", false },
        { "what every new book begins with", carried_file("new_book/01-chapter-one.md").value(), false },
    };
    SmallBook const book;
    // Three blocks and not a word in them. Counting blocks would not be enough to see that the
    // chapter is being emptied.
    auto const nothing = ir::blocks_to_value({ { ir::Heading {} }, { ir::SceneBreak {} }, { ir::Para {} } });
    for (auto const& [why, text, is_refused] : cases) {
        book.write(storm, text);
        auto const answer = ask(book, "/api/blocks", { { "path", storm }, { "blocks", nothing } });
        EXPECT_EQ(answer.value("error", "").starts_with("that would have emptied"), is_refused) << why << answer;
        // Works both ways: a refused save must leave the file as it was, and one that is let
        // through must really have changed it.
        EXPECT_EQ(book.folder.read(storm) == text, is_refused) << why;
    }
}

TEST(NoWordLost, ARemarkLeavesItsChapterWithItsOwnWordsOnly)
{
    SmallBook const book;
    book.write(storm, "# The Storm\n\nIt was<!-- really? --> late.\n\nThe end.\n");
    auto const blocks = [&](std::string_view path) { return parse_json(book.get("/api/blocks", "path=" + std::string(path)).body).value()["blocks"]; };
    // Block 0 is the title, block 1 the sentence with the remark and block 2 the end. The copy in
    // "sentence" stays whole, to be pasted from later.
    auto sentence = blocks(storm), rest = sentence, other = blocks(morning);
    rest.erase(1);
    ask(book, "/api/blocks", { { "path", storm }, { "blocks", rest } });
    // Put into the other chapter without saying that it was pasted. The words arrive, but the
    // remark must not turn up in a chapter it was not written in.
    other.push_back(sentence[1]);
    ask(book, "/api/blocks", { { "path", morning }, { "blocks", other } });
    EXPECT_TRUE(book.folder.read(morning).ends_with("\n\nIt was late.\n")) << book.folder.read(morning);

    other.erase(other.size() - 1);
    ask(book, "/api/blocks", { { "path", morning }, { "blocks", other } });
    other.push_back(sentence[1]);
    // The same block once more, now marked as pasted, and this time the remark comes with it. The
    // save before took the sentence out again, so both tries start from the same chapter.
    ask(book, "/api/blocks", { { "path", morning }, { "blocks", other }, { "pasted", true } });
    EXPECT_TRUE(book.folder.read(morning).ends_with("\n\nIt was<!-- really? --> late.\n")) << book.folder.read(morning);
}

TEST(NoWordLost, AnotherKindChangesOneClass)
{
    // Only the class that names a kind gives way: .part is replaced, while .wide, the identifier
    // and the picture stay. Braces that hold plain words keep them, and a line with a hash inside
    // a code fence is not taken for the title.
    constexpr std::pair<std::string_view, std::string_view> cases[] = {
        { "# Title {#id image=\"a.png\" .wide}\n", "# Title {#id .wide .interlude image=a.png}\n" },
        { "# The set {red, green}\n", "# The set {.interlude red, green}\n" },
        { "# *Title* {.part .wide}\n", "# *Title* {.wide .interlude}\n" },
        { "```\n# remark\n```\n\n# Title\n", "```\n# remark\n```\n\n# Title {.interlude}\n" },
    };
    SmallBook const book;
    for (auto const& [before, after] : cases) {
        book.write(storm, before);
        ask(book, "/api/element/kind", { { "path", storm }, { "kind", "interlude" } });
        EXPECT_EQ(book.folder.read(storm), after);
    }
}

TEST(NoWordLost, ANewTitleReadsBackWhole)
{
    SmallBook const book;
    // Each title has signs that Markdown would take for its own: a closing hash, a set of
    // attributes and emphasis. Written without escapes they would be gone when the chapter is read
    // back.
    for (std::string const title : { "C #", "Set {a}", "M*A*S*H" }) {
        ask(book, "/api/chapter/new", { { "title", title } });
        EXPECT_EQ(loaded(book.folder.path).sections.back().title, title);
    }
}

TEST(NoWordLost, ANoteThatNothingCallsComesAlong)
{
    SmallBook const book;
    book.write(storm, "# One\n\nLate.[^1]\n\n[^1]: Called.\n");
    book.write(morning, "# Two\n\nEarly.\n\n[^1]: For later.\n");
    ask(book, "/api/chapter/join", { { "path", morning } });
    // Both chapters call their note 1. The one that joins is renamed to 1-2, or it would clash
    // with the note that is called, and it is kept although nothing refers to it. The joined title
    // goes down one level.
    EXPECT_EQ(book.folder.read(storm), "# One\n\nLate.[^1]\n\n[^1]: Called.\n\n## Two\n\nEarly.\n\n[^1-2]: For later.\n");
}

TEST(NoWordLost, LinksAndPermissionsOutliveGrowing)
{
    SmallBook const book;
    book.write("manuscript/drafts/three.txt", "# Three\n");
    std::filesystem::create_symlink("drafts/three.txt", book.folder.path / "manuscript/03-three.md");
    // The chapter is a link with a relative target. Moved as it is to another folder it would
    // point nowhere, so what is kept has to give back the text itself.
    EXPECT_EQ(book.folder.read(ask(book, "/api/chapter/remove", { { "path", "manuscript/03-three.md" } }).value("kept_at", "")), "# Three\n");

    std::filesystem::permissions(book.folder.path / storm, std::filesystem::perms(0600));
    auto const created = ask(book, "/api/chapter/split", { { "path", storm }, { "at", 1 } }).value("created", "");
    // Splitting makes a new file, which has to take over the rights of the old one. Otherwise a
    // chapter that only its owner may read would lie open in part.
    EXPECT_EQ(std::filesystem::status(book.folder.path / created).permissions(), std::filesystem::perms(0600));
}

TEST(NoWordLost, AWindowKeepsItsBookFile)
{
    SmallBook book;
    book.write("a.folvane", "[book]\ntitle = \"A\"\n");
    book.write("b.folvane", "[book]\ntitle = \"B\"\n");
    // Two book files share the folder, and the window was opened on the second by name. A save
    // that looked for the book file anew could pick a.folvane, which must stay as it is.
    book.context = open_book_context(book.folder.path / "b.folvane").value();
    ask(book, "/api/meta", { { "subtitle", "Again" } });
    EXPECT_EQ(book.folder.read("a.folvane"), "[book]\ntitle = \"A\"\n");
    EXPECT_THAT(book.get("/api/state").body, testing::AllOf(HasSubstr("\"title\":\"B\""), HasSubstr("Again")));
}

TEST(NoWordLost, FrontMatterFindsItsPlaceAmongOddFiles)
{
    SmallBook const book;
    book.write("book.toml", "[book]\ntitle = \"T\"\n[build]\nmanuscript = [\"front/*.md\", \"manuscript/*.md\"]\n");
    book.write("front/01-storm.md", "# Preface\n\nWords.\n");
    // This chapter cannot be read as UTF-8 while the foreword is made, and that must not get in
    // the way. It is made readable again before the list of files is asked for.
    book.write(morning, "Caf\xE9");
    EXPECT_EQ(ask(book, "/api/element/new", { { "kind", "foreword" } })["created"], "manuscript/03-foreword.md");
    book.write(morning, "Café");
    // The foreword follows the preface in the other folder and comes before the first chapter,
    // although its name has the number 03.
    EXPECT_THAT(files_of(book), ElementsAre("front/01-storm.md", "manuscript/03-foreword.md", storm, morning));
}

// The program calls its files alike, and short texts begin alike.
TEST(NoWordLost, WhatTheProgramHasMadeIsAChapter)
{
    SmallBook const book;
    std::filesystem::rename(book.folder.path / storm, book.folder.path / "manuscript/letter.md");
    book.write("manuscript/letter.md", "# Letter\n\nDear Anna,\n\nthe winter was long.\n\nYours\n");
    auto const letter = ask(book, "/api/chapter/new", { { "title", "Letter" } })["created"].get<std::string>();
    // Each text is a beginning of the letter in the other file, as it is while somebody types. So
    // the new file looks like an unfinished copy of that one, and must still be listed after every
    // save.
    for (std::string const text : { "", "Dear", "Dear Anna,", "Dear Anna,\n\nthe winter was long." }) {
        auto blocks = import::markdown::read("# Letter\n\n" + text);
        EXPECT_EQ(ask(book, "/api/blocks", { { "path", letter }, { "blocks", ir::blocks_to_value(blocks) } }).value("error", ""), "") << text;
        EXPECT_THAT(files_of(book), testing::Contains(letter)) << text;
    }

    // Outside of it, files get other names.
    auto const other = "manuscript/letter 2.md";
    // A name like those that copies get, and one the program did not give. It stays in the book
    // because its words are its own.
    book.write(other, "# Letter\n\nDear Tom,\n");
    for (std::string const text : { "Dear", "Dear Anna,", "Dear Anna,\n\nI am well." })
        EXPECT_EQ(ask(book, "/api/blocks", { { "path", other }, { "blocks", ir::blocks_to_value(import::markdown::read("# Letter\n\n" + text)) } }).value("error", ""), "") << text;
    EXPECT_THAT(files_of(book), testing::Contains(other));
    std::ignore = ask(book, "/api/chapter/join", { { "path", "manuscript/letter.md" } });
    EXPECT_THAT(files_of(book), testing::Contains(other)) << "with the text of the one whose copy it might be";

    book.write(morning, "# Bear\n\nBrown bear,\n\nbrown bear,\n\nwhat do\n\nyou see?\n");
    // Split from the back, at block 4 and then at 3, because a split at 3 first would take block 4
    // along into the new file.
    for (auto const at : { 4, 3 })
        EXPECT_EQ(ask(book, "/api/chapter/split", { { "path", morning }, { "at", at } }).value("error", ""), "");
    EXPECT_EQ(ask(book, "/api/chapter/join", { { "path", "manuscript/02-untitled-chapter.md" } }).value("error", ""), "");
    // There were four files, with the new letter and "letter 2". Joining the first letter left
    // three, two splits made five, and the last join leaves four.
    EXPECT_EQ(files_of(book).size(), 4);
}

TEST(NoWordLost, WhatAChapterSaysIsInTheBook)
{
    // The last column is looked for in the Typst source, so it is written as the generator puts
    // it: straight quotes and two hyphens as curly quotes and a dash, and the space behind an
    // empty reference as the start of a text of its own.
    struct {
        std::string_view why, text, in_source;
    } const cases[] = {
        { "a note on a title", "# One[^1]\n\nLate.\n\n[^1]: Borrowed\n", "Borrowed" },
        { "on a subtitle, with no paragraph below", "# One\n\n## Two[^1]\n\n[^1]: Borrowed\n", "Borrowed" },
        { "on the author's line", "# One\n\nBy Anna Lee[^1]\n\nLate.\n\n[^1]: Borrowed\n", "Borrowed" },
        { "a list on the copyright page", "# Copyright\n\n* Cover by *Anna*\n", "emph(text(\"Anna\"))" },
        { "marks in centred lines", "::: center\n\"Go--now\"\n:::\n", "“Go—now”" },
        { "marks in an aside", "::: note\n\"Go--now\"\n:::\n", "“Go—now”" },
        { "the space behind an empty reference", "# One {#storm}\n\nA.\n\nsee [](#storm) for\n", "\" for\"" },
    };
    SmallBook const book;
    for (auto const& [why, text, in_source] : cases) {
        book.write(storm, text);
        auto const design = project::load_design(project::open(book.folder.path).value()).value();
        auto const whole = loaded(book.folder.path);
        EXPECT_THAT(render::typst_gen::generate(render::typst_gen::TypstContext(whole, design, book.folder.path, book.folder.path)), HasSubstr(in_source)) << why;
    }
}

TEST(NoWordLost, AStartingDocumentKeepsWhatItsHeadingsSay)
{
    // The identifier that the author gave must stay, as a reference in the text points to it. The
    // two chapters called "Calm" must not be given identifiers that nobody wrote.
    constexpr auto text = "# Before {.part}\n\n# The Storm {#gale .unlisted image=map.png}\n\nSee [](#gale).\n\n# Calm\n\nA.\n\n# Calm\n\nB.\n";
    auto const sections = project::import_source("draft.md", text).value().sections;
    std::vector<std::string> headings;
    for (auto const& [name, chapter] : project::imported_chapter_files(sections))
        headings.push_back(chapter.substr(0, chapter.find('\n')));
    EXPECT_THAT(headings, ElementsAre("# Before {.part}", "# The Storm {#gale .unlisted image=map.png}", "# Calm", "# Calm"));
}

}
}
