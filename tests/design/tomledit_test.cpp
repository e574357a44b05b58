/*
 * Checks the editor that changes single keys of a TOML text and leaves the author's comments,
 * order and spacing elsewhere alone. apply_toml_edits does the work on a text, for one table and a
 * list of edits in which a missing value removes the key. edit_toml_file wraps it for a file: it
 * reads, refuses what it cannot change, and writes only if something differs. Results are compared
 * as exact text where layout matters and parsed again where only the meaning does.
 */
#include "folvane/tomledit.hpp"

#include "base/carried.hpp"
#include "base/text.hpp"
#include "folvane/theme.hpp"
#include "tests/temporary_folder.hpp"

#include <algorithm>
#include <ranges>
#include <thread>

namespace folvane {
namespace {

TEST(TomlEdit, ChangesOnlyTheLinesOfItsKeys)
{
    TomlEdits const title { { "title", TomlValue { "New" } } };
    TomlEdits const no_title { { "title", std::nullopt } };
    // b is listed before a, so the row for new keys can show that they are written in sorted
    // order.
    TomlEdits const two { { "b", TomlValue { std::int64_t { 2 } } }, { "a", TomlValue { true } } };

    struct Case {
        std::string_view why, text;
        TomlEdits edits;
        std::string_view expected;
    };
    // A changed line loses its indent and gets single spaces around =, but what follows the value,
    // gap included, stays. To find that end the editor has to tell a # inside quotes from a
    // comment and follow a value over several lines. A new key goes below the table's last key and
    // its comments, but above the blank lines and any commented-out table that follow. Line ends
    // become plain newlines, with one at the end, while a byte-order mark is kept.
    Case const cases[] = {
        { "its comment stays where it was", "[book]\n  title='Old'   # 'why'\nx=1", title, "[book]\ntitle = \"New\"   # 'why'\nx=1\n" },
        { "a # in a text", "[book]\ntitle = \"a \\\" # b\"# c\n", title, "[book]\ntitle = \"New\"# c\n" },
        { "a literal text has no escapes", "[book]\ntitle = 'C:\\dir\\' # c\n", title, "[book]\ntitle = \"New\" # c\n" },
        { "a lone quote in a long text", "[book]\ntitle = \"\"\"a \" # b\"\"\" # c\n", title, "[book]\ntitle = \"New\" # c\n" },
        { "the first of two, in a text that isn't TOML", "[book]\ntitle = 1\ntitle = 2", title, "[book]\ntitle = \"New\"\ntitle = 2\n" },
        { "a quoted text there", "[book]\ntitle = 'a#' # b\nx = ", title, "[book]\ntitle = \"New\" # b\nx = \n" },
        { "a value of several lines", "[book]\ntitle = [\n [3, 4]\n] # c\ny = 1\n", title, "[book]\ntitle = \"New\" # c\ny = 1\n" },
        { "and without it", "[book]\ntitle = '''\n[build]\ntitle = 1\n'''\ny = 1\n", no_title, "[book]\ny = 1\n" },
        { "a header with a comment", "[ book ] # it\n[build]\n", title, "[ book ] # it\ntitle = \"New\"\n[build]\n" },
        { "before the blank lines, behind the comments", "[book]\n# title = 1\n\n\n[[contributors]]\ntitle = 1\n", title, "[book]\n# title = 1\ntitle = \"New\"\n\n\n[[contributors]]\ntitle = 1\n" },
        { "above the example of another table, whatever stands in it", "[book]\n# title = 1\n\n# [[also_by]] other books\n# title = 2\n\n# url = 3\n\n[build]\n", title,
            "[book]\n# title = 1\ntitle = \"New\"\n\n# [[also_by]] other books\n# title = 2\n\n# url = 3\n\n[build]\n" },
        { "but below the table's own keys", "[book]\n# [x]\ny = 1\n", title, "[book]\n# [x]\ny = 1\ntitle = \"New\"\n" },
        { "and never inside a text", "[book]\ny = '''\n# [x]'''\n", title, "[book]\ny = '''\n# [x]'''\ntitle = \"New\"\n" },
        { "new keys are sorted", "[book]\nz = 1\n", two, "[book]\nz = 1\na = true\nb = 2\n" },
        { "a new table", "x = 1\n\n\n", title, "x = 1\n\n[book]\ntitle = \"New\"\n" },
        { "in an empty text", "", title, "[book]\ntitle = \"New\"\n" },
        { "the header stays", "[book]\ntitle = 1", no_title, "[book]\n" },
        { "a table inside it is another one", "[book.x]\ntitle = 1\n", title, "[book.x]\ntitle = 1\n\n[book]\ntitle = \"New\"\n" },
        { "line ends and byte-order mark", "\uFEFF[book]\r\ntitle = 1\r\nx = 1\r\n", title, "\uFEFF[book]\ntitle = \"New\"\nx = 1\n" },
    };
    for (auto const& [why, text, edits, expected] : cases)
        EXPECT_EQ(apply_toml_edits(text, "book", edits), expected) << why;
}

TEST(TomlEdit, WritesValuesThatReadBackEqual)
{
    // 2.0 keeps its decimal, or it would read back as an integer, and large or tiny numbers are
    // written without an exponent. In texts a tab stays as it is, while other control characters
    // are escaped. Table keys come out sorted, and one with a space is quoted.
    std::pair<TomlValue, std::string> const cases[] = {
        { { "a \"b\" \\ \n\r\t\x01\x7f é" }, R"("a \"b\" \\ \n\r	\u0001\u007f é")" },
        { { std::int64_t { -3 } }, "-3" },
        { { 2.0 }, "2.0" },
        { { 0.1 }, "0.1" },
        { { 1e21 }, "1000000000000000000000.0" },
        { { 1e-7 }, "0.0000001" },
        { { false }, "false" },
        { { TomlDate { "2026-03-01T09:30:00Z" } }, "2026-03-01T09:30:00Z" },
        { { TomlArray {} }, "[]" },
        { { TomlArray { { 1.5 }, { TomlArray { { "x" } } } } }, "[1.5, [\"x\"]]" },
        { { TomlTable {} }, "{  }" },
        { { TomlTable { { "typst", { "Jost*" } }, { "a shop", { std::int64_t { 1 } } } } }, "{ \"a shop\" = 1, typst = \"Jost*\" }" },
    };
    for (auto const& [value, text] : cases) {
        EXPECT_EQ(toml_text(value), text);
        auto read = parse_toml("x = " + toml_text(value));
        ASSERT_TRUE(read) << text << full_text(read.error());
        EXPECT_EQ(read->at("x"), value) << text;
    }
}

TEST(TomlEdit, KeepsTheAuthorsFile)
{
    TemporaryFolder folder;
    std::string_view const text = R"([book]   # what it is
title    = "Old"          # working title
author   = 'Anna "A." Ott'
description = """
First line
[build]
title = "no"
"""                       # for the shops
keywords = [
  "sea",  # one
  "salt",
]
# isbn = ""

[[contributors]]
name = "B"   # edits

[build]
theme = "noir"
)";
    // Windows line ends and a byte-order mark are put on here, to go through a real file. The text
    // also holds decoys: the [build] and title lines inside the description are part of its value.
    auto file = folder.write("my.folvane", "\uFEFF" + replace_all(text, "\n", "\r\n"));
    // One call replaces, removes and adds. Removing the description takes all its lines and the
    // comment behind its closing quotes; subtitle lands after the isbn comment, before the blank
    // line.
    auto edited = edit_toml_file(file, "book", { { "title", TomlValue { "New" } }, { "description", std::nullopt }, { "subtitle", TomlValue { "A “Life”" } } });
    ASSERT_TRUE(edited) << full_text(edited.error());
    EXPECT_EQ(folder.read("my.folvane"), "\uFEFF"
                                         R"([book]   # what it is
title = "New"          # working title
author   = 'Anna "A." Ott'
keywords = [
  "sea",  # one
  "salt",
]
# isbn = ""
subtitle = "A “Life”"

[[contributors]]
name = "B"   # edits

[build]
theme = "noir"
)");
}

TEST(TomlEdit, LeavesAloneWhatItCannotChange)
{
    auto written_otherwise = [](std::string const& table, std::string const& file) {
        return "[" + table + "] in " + file + " is written in a way that Folvane cannot change. Change it there by hand.";
    };
    TemporaryFolder folder;
    auto path = (folder.path / "a.toml").string();
    struct Case {
        std::string_view text;
        std::string message;
    };
    // The first five are valid TOML, but state the table or key in a form the line editor does not
    // handle: inline, quoted, dotted, or not a table at all. The last is no TOML: in "trim =
    // 6x9in" the 6 is column 8, and the x that cannot follow it is column 9.
    Case const cases[] = {
        { "page = { trim = \"6x9in\" }\n", written_otherwise("page", path) },
        { "[page]\n\"trim\" = \"6x9in\"\n", written_otherwise("page", path) },
        { "page.trim = \"6x9in\"\n", written_otherwise("page", path) },
        { "[\"page\"]\ntrim = \"6x9in\"\n", written_otherwise("page", path) },
        { "page = 3\n", written_otherwise("page", path) },
        { "[page]\ntrim = 6x9in\n", path + " is not valid TOML: line 2, column 9: " },
    };
    for (auto const& [text, message] : cases) {
        folder.write("a.toml", text);
        auto edited = edit_toml_file(path, "page", { { "trim", TomlValue { "5x8in" } } });
        ASSERT_FALSE(edited) << text;
        EXPECT_TRUE(full_text(edited.error()).starts_with(message)) << full_text(edited.error());
        // A refusal must leave the file as it was, byte for byte.
        EXPECT_EQ(folder.read("a.toml"), text);
    }

    // What changes nothing isn't written either.
    std::string_view const other_spelling = "\"page\" = { 'trim' = \"6x9in\" }";
    folder.write("a.toml", other_spelling);
    // trim already has this value and folio is not there, so the call succeeds, although a real
    // change to an inline table is refused above.
    EXPECT_TRUE(edit_toml_file(path, "page", { { "trim", TomlValue { "6x9in" } }, { "folio", std::nullopt } }));
    EXPECT_TRUE(edit_toml_file(path, "plate", { { "trim", std::nullopt } }));
    EXPECT_EQ(folder.read("a.toml"), other_spelling);

    auto missing = edit_toml_file(folder.path / "none", "page", {});
    EXPECT_EQ(full_text(missing.error()), "reading " + (folder.path / "none").string() + ": No such file or directory (os error 2)");
}

// Sets and removes every key that the program ships, one at a time.
TEST(TomlEdit, ChangesEveryShippedKey)
{
    std::vector<std::string_view> texts = { carried_file("new_book/book.toml").value() };
    for (auto const& name : theme::builtin_names())
        texts.push_back(theme::builtin_text(name).value());

    auto changed_lines = [](std::string_view before, std::string_view after) {
        auto old_lines = lines_of(before);
        auto new_lines = lines_of(after);
        auto same_start = std::ranges::mismatch(old_lines, new_lines).in1 - old_lines.begin();
        auto same_end = std::ranges::mismatch(old_lines | std::views::reverse, new_lines | std::views::reverse).in1 - old_lines.rbegin();
        return std::ssize(old_lines) - same_start - same_end;
    };
    int tried = 0;
    for (auto text : texts) {
        auto const old_table = parse_toml(text).value();
        for (auto const& [name, member] : old_table) {
            auto const* table = std::get_if<TomlTable>(&member.kind);
            for (auto const& [key, value] : table ? *table : TomlTable {}) {
                // The new text holds a comment sign and brackets, which must not be read as TOML
                // once they stand in quotes. The second edit, without a value, removes the key.
                for (auto const& edit : { std::optional(TomlValue { "# ]new[" }), std::optional<TomlValue>() }) {
                    auto edited = apply_toml_edits(text, name, { { key, edit } });
                    // A fresh copy each time, so that one edit does not show up in the next
                    // comparison.
                    auto expected = old_table;
                    auto& changed_table = std::get<TomlTable>(expected.at(name).kind);
                    if (edit)
                        changed_table.at(key) = *edit;
                    else
                        changed_table.erase(key);
                    EXPECT_EQ(parse_toml(edited).value(), expected) << name << "." << key;
                    // Holds only while each shipped value fits on one line; a value of several
                    // lines would count as more.
                    EXPECT_EQ(changed_lines(text, edited), 1) << name << "." << key;
                    ++tried;
                }
            }
        }
    }
    // Each key is tried twice, so this asks for more than 300 keys.
    EXPECT_GT(tried, 600);
}

TEST(TomlEdit, LosesNoEditOfTwoAtOnce)
{
    TemporaryFolder folder;
    auto file = folder.write("a.toml", "[book]\n");
    auto count_up = [&](std::string const& key) {
        // Each edit rewrites the whole file. If reading and writing were not one step for both
        // threads, one could write back a text it had read before the other's last edit, and that
        // key would end below 100.
        for (std::int64_t i = 1; i <= 100; ++i)
            EXPECT_TRUE(edit_toml_file(file, "book", { { key, TomlValue { i } } }));
    };
    std::thread other(count_up, "left");
    count_up("right");
    // The thread uses locals of this test by reference, and the file is final only after both
    // loops are done.
    other.join();
    EXPECT_EQ(parse_toml(folder.read("a.toml")).value(), parse_toml("[book]\nleft = 100\nright = 100\n").value());
}

}
}
