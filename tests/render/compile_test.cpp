// One layout: what a source may read, what its errors say, and what is remembered.
#include "folvane/render/pdf.hpp"
#include "tests/temporary_folder.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <thread>

namespace folvane::render::pdf {
namespace {

using testing::Eq;
using testing::MatchesRegex;

// Sets a source with one folder as both root and book folder. Success becomes the word “none”, so
// cases that work and cases that fail can share one table.
std::string trouble_of(std::string const& source, Path const& folder)
{
    auto const document = compile_book(source, folder, folder, "test");
    return document ? "none" : document.error().message;
}

TEST(Compile, SaysWhatIsWrongWithAFile)
{
    TemporaryFolder const folder;
    folder.write("figs/damaged.png", "no picture at all");
    folder.write("figs/con.png", "a name that Windows keeps");
    // E9 followed by a quotation mark is no valid UTF-8, so importing this file has to fail with
    // its name in the message.
    folder.write("latin.typ", "#let a = \"\xE9\"");
    folder.write("good.typ", "#let a = 1");
    folder.write("book/chapter.txt", "");

    struct Case {
        std::string_view source, trouble; // a part of it
    };
    constexpr Case cases[] = {
        { "#image(\"/figs/map.png\")", "figs/map.png” is missing." },
        { "\n\n  #image(\"/figs/damaged.png\")", "  The picture “figs/damaged.png” can't be read." },
        { "#image(\"/figs/con.png\")", "The file “/figs/con.png” bears a name that Windows keeps for itself. Rename it." },
        { "#image(\"/figs/com1.map.png\")", "Rename it." },
        { "#image(\"/../../../../etc/hostname\")", "" },
        { "#import \"latin.typ\": a", "latin.typ" },
        { "#import \"good.typ\": a", "none" },
        { "#import \"@preview/other:1.0.0\": a", "packages" },
        { "#import \"/_folvane/capstan/lib.typ\": dropcap", "none" },
        { "#import \"/_folvane/capstan/other.typ\": dropcap", "There is no file “/_folvane/capstan/other.typ”." },
    };
    for (auto const& [source, trouble] : cases) {
        auto const said = trouble_of(std::string(source), folder.path);
        EXPECT_THAT(said, testing::HasSubstr(trouble)) << source;
        // Whatever goes wrong, the message keeps one shape: the heading, a line break and two
        // spaces before the first error.
        EXPECT_TRUE(said == "none" || said.starts_with("typesetting failed:\n  ")) << said;
    }
    EXPECT_NE(trouble_of("#image(\"/../secret.png\")", folder.path / "book"), "none");
}

TEST(Compile, NamesFiveErrorsWithTheirLines)
{
    // The second line begins with a tab and spaces, ends with spaces and is longer than an excerpt
    // may be. The quoted text must lose the blanks at its start and stop after 120 characters.
    std::string const source = "first\n\t  " + std::string(130, 'e') + "é  \nthird";
    std::vector<typst::Diagnostic> const errors { { { 0, 5 }, "One.", {} }, { { 10, 12 }, "Two.", { "no hint is shown" } }, { {}, "Three.", {} }, { {}, "Four.", {} }, { {}, "Five.", {} }, { {}, "Six.", {} } };
    EXPECT_EQ(diagnostics_text("typesetting failed:", errors, source),
        "typesetting failed:\n  One. — line 1: first\n  Two. — line 2: " + std::string(120, 'e') + "\n  Three.\n  Four.\n  Five.");
}

TEST(Compile, RemembersFourLayoutsWhileAScopeLives)
{
    TemporaryFolder const folder;
    // Returns the frame of the first page. Two layouts that share one frame object came from
    // memory; a new layout makes a new object even if it looks the same.
    auto const frame_of = [&](std::string const& source, Path const& root) { return compile_book(source, root, folder.path, "test").value().pages.at(0).frame; };
    auto const same_again = [&](std::string const& source) { return frame_of(source, folder.path) == frame_of(source, folder.path); };
    // Without a scope nothing is remembered, so the same source is set twice.
    EXPECT_FALSE(same_again("one"));

    CompileMemoScope const scope;
    // Holding on to this frame keeps its address taken, so a later layout can't get the same
    // address by chance and look remembered.
    auto const one = frame_of("one", folder.path);
    // Each source is set once and found once. After “five” the four places hold “two” to “five”,
    // and “one” has dropped out.
    for (auto source : { "two", "three", "four", "five" })
        EXPECT_TRUE(same_again(source)) << source;
    EXPECT_NE(frame_of("one", folder.path), one) << "four others have taken its place";

    // The scope belongs to the thread that made it, although “five” is still remembered there. The
    // join comes at once because the lambda uses locals by reference.
    std::thread([&] { EXPECT_FALSE(same_again("five")) << "other threads remember nothing"; }).join();
}

TEST(Compile, RootHoldsBothFolders)
{
    TemporaryFolder const folder;
    folder.write("book/chapters/one.md", "");
    folder.write("pictures/map.png", "");
    // The step up and down again must be resolved before the folders are compared, or the shared
    // part would come out wrong.
    EXPECT_EQ(common_root(folder.path / "book/chapters", folder.path / "pictures/../pictures"), folder.path);
    EXPECT_EQ(common_root(folder.path / "book", folder.path / "book"), folder.path / "book");
    // The first folder needn't exist: two paths that share nothing meet at the root of the file
    // system.
    EXPECT_EQ(common_root("/nowhere/a", folder.path), "/");
}

// The switch is read once, so each value has a process of its own.
class CompileTiming : public testing::Test {
protected:
    // In this style the child process starts the test program anew, instead of going on from a
    // fork of a process in which the switch may already have been read.
    void SetUp() override { GTEST_FLAG_SET(death_test_style, "threadsafe"); }

    // Runs in the child process and never returns. The variable must be set before the first
    // layout, and the scope lets the second “Two words” be answered from memory.
    static void set_twice(char const* timing)
    {
        setenv("FOLVANE_TIMING", timing, 1);
        CompileMemoScope const scope;
        for (auto source : { "Two words", "Two words", "#wrong" })
            (void)compile_book(source, "/", "/", "first");
        std::exit(0);
    }
};

TEST_F(CompileTiming, WritesALineForEachLayout)
{
    // The pattern has to match all that is written to standard error. The remembered layout shows
    // no time and no count of words, and the failed one still gets its line, with 0 pages.
    EXPECT_EXIT(set_twice("1"), testing::ExitedWithCode(0),
        MatchesRegex("  layout 1: [0-9]+\\.[0-9]s, 1 pages, 2 words of source, #[0-9a-f]+ \\[first\\]\n"
                     "  layout 2: already set, 1 pages, #[0-9a-f]+ \\[first\\]\n"
                     "  layout 3: [0-9]+\\.[0-9]s, 0 pages, 1 words of source, #[0-9a-f]+ \\[first\\]\n"));
    // The value 0 turns the lines off, just being set isn't enough to turn them on.
    EXPECT_EXIT(set_twice("0"), testing::ExitedWithCode(0), Eq(""));
}

}
}
