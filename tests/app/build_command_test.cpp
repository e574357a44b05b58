/*
 * Runs the export command as a terminal would, with string streams for its output and its
 * complaints, and checks the exit code, the messages and the files. In these cases 0 means that
 * all was exported, 1 that something could not be, and 2 that the arguments make no sense.
 */
#include "folvane-app/build_command.hpp"

#include "base/files.hpp"
#include "tests/temporary_folder.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sstream>

namespace folvane::app {

using testing::HasSubstr;

TEST(BuildCommand, ExportsASetWithoutAWindow)
{
    TemporaryFolder const folder;
    for (std::string const name : { "one", "two" }) {
        folder.write(name + "/book.toml", "[book]\ntitle = '" + name + "'\n");
        folder.write(name + "/manuscript/1.md", "# Storm\n\nWords.\n");
    }
    // The space in the folder name is there for the last check: a command to be typed must quote
    // such a path.
    folder.write("a set/book.toml", "books = [{ path = '../one' }, { path = '../two' }]\n[book]\ntitle = 'Both'\nauthor = 'A'\n");
    auto const set = (folder.path / "a set").string();

    std::ostringstream out, trouble;
    EXPECT_EQ(run_build_command({ "build", set, "html", "epub" }, out, trouble), 0) << trouble.str();
    EXPECT_THAT(out.str(), HasSubstr("Wrote build/both.html\nWrote build/both.epub\n\nThe check found:\n"));
    EXPECT_TRUE(files::exists(folder.path / "a set/build/both.epub"));

    // The streams are not emptied between the runs, so the checks look for a part of the text and
    // not for the whole.
    EXPECT_EQ(run_build_command({ "build", set, "mobi", "html" }, out, trouble), 1);
    EXPECT_THAT(trouble.str(), HasSubstr("mobi: Folvane makes epub, pdf and html, not mobi."));
    EXPECT_EQ(run_build_command({ "build", set + "/none" }, out, trouble), 1);
    EXPECT_EQ(run_build_command({ "build", set, "--shop", "kobo" }, out, trouble), 2);
    EXPECT_EQ(run_build_command({ "build" }, out, trouble), 2);
    EXPECT_THAT(typed_command({ "build", set }), HasSubstr(" build '" + set + "'"));
}

TEST(BuildCommand, HandsNoControlCharacterToTheTerminal)
{
    TemporaryFolder const folder;
    // Control characters come in by three ways: as escapes in the title, raw in a heading, and in
    // an argument. In the heading the escape character becomes one question mark, and the harmless
    // rest stays readable.
    folder.write("book.toml", "[book]\ntitle = \"Storm\\u001b[2J\\u009b1m\"\n");
    folder.write("manuscript/1.md", "# A \x1b]0;storm\n\nLate.\n");
    std::ostringstream out, trouble;
    run_build_command({ "build", folder.path.string(), "html", "no\x1b[2Jne" }, out, trouble);
    EXPECT_THAT(out.str(), HasSubstr("A ?]0;storm"));
    for (std::string const control : { "\x1b", "\u009b" })
        EXPECT_FALSE((out.str() + trouble.str()).contains(control));
}

TEST(BuildCommand, ExportsForOneShopAndSaysWhatItChanged)
{
    TemporaryFolder const folder;
    folder.write("book.toml", "[book]\ntitle = 'Road'\n[[also_by]]\ntitle = 'Lane'\nlinks = { kobo = 'https://k.example/1' }\n[theme]\npage.margin_inner = '0.25in'\n");
    folder.write("manuscript/1.md", "# Storm\n\nWords.\n");
    std::ostringstream out, trouble;
    EXPECT_EQ(run_build_command({ "build", folder.path.string(), "epub", "--store", "kobo" }, out, trouble), 0) << trouble.str();
    // The store is part of the file name, so this export does not overwrite the general one.
    EXPECT_THAT(out.str(), HasSubstr("Wrote build/road-kobo.epub\n"));
    EXPECT_EQ(run_build_command({ "build", folder.path.string(), "--store", "nook" }, out, trouble), 1);
    EXPECT_THAT(trouble.str(), HasSubstr("This book knows no store called nook."));
    run_build_command({ "build", folder.path.string(), "pdf" }, out, trouble);
    // The book asks for 0.25in, which is too narrow here, so the export uses 0.375in and reports
    // both numbers.
    EXPECT_THAT(out.str(), HasSubstr("pages\n    The inside margin is 0.375in instead of 0.250in"));
}

TEST(BuildCommand, IsToldFromABook)
{
    EXPECT_TRUE(is_build_command({ "build" }));
    EXPECT_TRUE(is_build_command({ "build", "." }));
    // The first word must match as a whole; a mere beginning is not enough.
    EXPECT_FALSE(is_build_command({ "builds", "." }));
    EXPECT_FALSE(is_build_command({}));
}

}
