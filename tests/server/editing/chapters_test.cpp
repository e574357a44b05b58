/*
 * Sends edited blocks to a book's server and looks at what then stands in the manuscript, because
 * an edit may touch nothing but what was edited. A chapter is read with blocks_of, its JSON is
 * changed and handed to save, with the revision that was read where a change in between has to be
 * noticed. One test calls chapter_text directly to see how a new title keeps the kind of a
 * section, and the last asks which pictures the book folder offers.
 */
#include "folvane/chapter.hpp"
#include "folvane/gui/server/editing.hpp"
#include "tests/server/small_book.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <nlohmann/json.hpp>

namespace folvane::gui::server {

using testing::HasSubstr;

namespace {

constexpr auto storm = "manuscript/01-storm.md";

Json blocks_of(SmallBook const& book, std::string const& path) { return parse_json(book.get("/api/blocks", "path=" + path).body).value(); }

// Without a revision the server has no earlier reading to compare with and the save goes through,
// as the test of part titles below relies on.
Json save(SmallBook const& book, std::string_view path, Json const& blocks, std::string_view revision = "")
{
    return parse_json(book.post("/api/blocks", json_text({ { "path", path }, { "blocks", blocks }, { "revision", revision } })).body).value();
}

Json para(std::string_view words) { return { { "t", "Para" }, { "role", "body" }, { "c", Json::array({ { { "t", "Str" }, { "v", words } } }) } }; }

}

TEST(Chapters, AreSavedIntoTheAuthorsOwnLines)
{
    SmallBook const book;
    // An underlined heading, a comment, a wrapped paragraph and stars for bullets: all of these
    // could come out differently if the chapter were written anew from its blocks.
    book.write(storm, "The Storm\n=========\n\n<!-- check the date -->\n\nIt was late\nand dark.\n\n* one\n* two\n");
    auto chapter = blocks_of(book, storm);
    ASSERT_TRUE(chapter["editable"].get<bool>());

    // Saving what was read leaves the revision as it was, so the next save may still send it.
    auto const unchanged = save(book, storm, chapter["blocks"], chapter["revision"].get<std::string>());
    EXPECT_EQ(unchanged["revision"], chapter["revision"]);

    chapter["blocks"].push_back(para("Morning came."));
    auto const answer = save(book, storm, chapter["blocks"], chapter["revision"].get<std::string>());
    EXPECT_EQ(answer["saved"], storm);
    EXPECT_EQ(book.folder.read(storm), "The Storm\n=========\n\n<!-- check the date -->\n\nIt was late\nand dark.\n\n* one\n* two\n\nMorning came.\n");
}

TEST(Chapters, AreNeverWrittenOverAnotherChange)
{
    SmallBook const book;
    auto const chapter = blocks_of(book, storm);
    book.write(storm, "# The Storm\n\nSomebody else wrote this.\n");
    // The revision is older than the other text, so the answer brings that text along and the file
    // is left alone.
    auto const answer = save(book, storm, Json::array({ para("Mine.") }), chapter["revision"].get<std::string>());
    EXPECT_EQ(answer["conflict"], true);
    EXPECT_EQ(answer["theirs"], "# The Storm\n\nSomebody else wrote this.\n");
    EXPECT_THAT(book.folder.read(storm), HasSubstr("Somebody else"));

    // This request names no revision: it writes over whatever is there, or makes the file anew.
    auto const mine = json_text({ { "path", storm }, { "blocks", Json::array({ para("Mine.") }) } });
    EXPECT_EQ(book.post("/api/blocks/keep-mine", mine).status, 200);
    EXPECT_EQ(book.folder.read(storm), "Mine.\n");

    files::remove_file(book.folder.path / storm).value();
    EXPECT_EQ(book.post("/api/blocks/keep-mine", mine).status, 200) << "a chapter that was taken away comes back with its words";
    EXPECT_EQ(book.folder.read(storm), "Mine.\n");
    // In turn outside the manuscript folder, above the book, not a text file, and no name at all.
    for (auto const* elsewhere : { "notes/new.md", "../new.md", "manuscript/new.docx", "" }) {
        auto const reply = book.post("/api/blocks/keep-mine", json_text({ { "path", elsewhere }, { "blocks", Json::array({ para("Mine.") }) } }));
        EXPECT_EQ(reply.body, R"({"error":"not a manuscript file of this project: )" + std::string(elsewhere) + "\"}");
    }
}

TEST(Chapters, RefuseWhatWouldLoseWords)
{
    SmallBook const book;
    auto const before = book.folder.read(storm);
    EXPECT_THAT(save(book, storm, Json::array({ para("") })).value("error", ""), HasSubstr("that would have emptied manuscript/01-storm.md"));
    EXPECT_THAT(save(book, storm, Json::array({ { { "t", "Nothing" } } })).value("error", ""), HasSubstr("the editor sent content this build does not understand"));

    auto small_capitals = para("The old grey mare ain't what she used to be.");
    small_capitals["c"] = Json::array({ { { "t", "SmallCaps" }, { "c", small_capitals["c"] } } });
    // An ordinary paragraph comes first, so the refusal has to find the right block. It names it
    // by its opening words, here five.
    auto const refusal = save(book, storm, Json::array({ para("One."), small_capitals }));
    EXPECT_EQ(refusal["place"], (Json { { "file", storm }, { "block", "The old grey mare ain't" } }));
    EXPECT_EQ(refusal.value("error", ""),
        "Markdown cannot hold this edit without changing it, so nothing was written: It is the small capitals in the paragraph that begins “The old grey mare ain't”.");
    EXPECT_EQ(book.folder.read(storm), before);
}

TEST(Chapters, KeepPartsWhatTheyAre)
{
    auto const heading = [](std::string_view words) { return ir::Blocks { { ir::Heading { .c = { { ir::Str { std::string(words) } } } } } }; };
    // The old kind is written into the heading where the new title does not tell it: “Part Two” is
    // a part by its words, “The Beginning” needs {.part}. A chapter that is renamed “Prologue”
    // gets no mark.
    struct {
        std::string_view why, old_text, title, text;
    } const cases[] = {
        { "a part with an ordinary title", "# Part One\n", "The Beginning", "# The Beginning {.part}\n" },
        { "another part title", "# Part One\n", "Part Two", "# Part Two\n" },
        { "a part that has a name", "# Part One {#one}\n", "The Beginning", "# The Beginning {.part}\n" },
        { "a prologue that has a name", "# Prologue\n", "The Beginning", "# The Beginning {.prologue}\n" },
        { "a chapter is known by any title", "# One\n", "Prologue", "# Prologue\n" },
    };
    for (auto const& [why, old_text, title, text] : cases)
        EXPECT_EQ(chapter::chapter_text(old_text, heading(title)).value_or("refused"), text) << why;
    // With FromTitle the old kind is dropped, so the same title gets no mark.
    EXPECT_EQ(chapter::chapter_text("# Part One\n", heading("The Beginning"), chapter::Kind::FromTitle).value_or("refused"), "# The Beginning\n");
}

TEST(Chapters, StayChaptersWhereTheTitleOfTheirPartGoes)
{
    SmallBook const book;
    for (std::string const title : { "# Dawn\n\nA.\n", "## Dawn\n\nA.\n" }) {
        // Both files repeat the heading, which makes “Part 1” the title of the part above its
        // chapters. When it is taken out of the first file, Dawn must not inherit the part: the
        // bare chapter is expected, without {.part}.
        book.write(storm, "# Part 1\n\n" + title);
        book.write("manuscript/02-morning.md", "# Part 1\n\n" + title);
        book.get("/api/state");
        auto blocks = blocks_of(book, storm)["blocks"];
        blocks.erase(0);
        EXPECT_EQ(save(book, storm, blocks).value("error", ""), "");
        EXPECT_EQ(book.folder.read(storm), title);
    }
}

TEST(ProjectFiles, AreThoseOfTheBookFolder)
{
    SmallBook const book;
    for (auto const* file : { "cover.png", "figures/plates/a.SVG", ".cache/b.png", "build/c.png", "builds/d.png" })
        book.write(file, "x");
    // Seen from figures, “..” is the book folder itself, so whoever followed the link would go
    // round in circles. The other link leaves the book. Nothing behind either is listed, nor
    // anything in .cache or build; builds is an ordinary folder.
    std::filesystem::create_directory_symlink("..", book.folder.path / "figures/up");
    std::filesystem::create_directory_symlink("/etc", book.folder.path / "out");
    // The blank before SVG and the empty entry between the commas do no harm.
    EXPECT_EQ(book.get("/api/project-files", "accepts=png, SVG,,jpg").body, R"({"files":["builds/d.png","cover.png","figures/plates/a.SVG"]})");
}

}
