/*
 * Checks the Markdown that is written from blocks. One table covers the form of each kind of
 * block, another the signs that need a guard so that plain text is not read back as markup. Then
 * the sample stories are read and written and must come back the same, and the last test covers
 * the removal of empty paragraphs. write_block collects notes in a NoteList that the caller
 * provides, while blocks_to_markdown also prints them at the end.
 */
#include "base/files.hpp"
#include "folvane/import/markdown.hpp"
#include "folvane/render/markdown.hpp"

#include <gtest/gtest.h>

namespace folvane::render::markdown {
namespace {

ir::Inline str(std::string text) { return { ir::Str { std::move(text) } }; }
ir::Inlines words(std::string text) { return { str(std::move(text)) }; }
ir::Block para(ir::Inlines c) { return { ir::Para { .c = std::move(c) } }; }
ir::Block para(std::string text) { return para(words(std::move(text))); }

TEST(MarkdownWriter, WritesEachBlock)
{
    // Where the expected text looks odd, a plainer form would be read as something else. Three
    // empty items in each other begin with “+”, as “- - -” is a rule. Lists in a row change their
    // sign, from “-” to “+” or from “1.” to “1)”, or they would run together. An info string with
    // a backtick needs a fence of tildes, and code that holds three backticks needs a fence of
    // four.
    struct Case {
        std::string_view why;
        ir::Blocks blocks;
        std::string_view text;
    };
    // Two blank breaks between a and b add one line end each to the usual two, which makes four; a
    // blank break at the start is dropped, and in a quotation it leaves no trace. Heading level 9
    // is written as six signs. A short table row is filled up with empty cells. Notes are numbered
    // from the inside: c is 1, b around it is 2, and d is 3, so the text begins with a[^2].
    Case const cases[] = {
        { "nothing", { para(""), { ir::BlockQuote { {} } }, { ir::Verse { {} } } }, "" },
        { "headings", { { ir::Heading { 3, words("Storm"), "storm", { "a", "b" }, { { "k", "" }, { "note", "a \"b\"" }, { "x", "{y}" } } } }, { ir::Heading { 9, {} } } }, "### Storm {#storm .a .b k note=\"a \\\"b\\\"\" x=\"{y}\"}\n\n###### \n" },
        { "blank breaks are empty lines", { { ir::SceneBreak { "blank" } }, para("a"), { ir::SceneBreak { "blank" } }, { ir::SceneBreak { "blank" } }, para("b"), { ir::SceneBreak { "rule" } } }, "a\n\n\n\nb\n\n* * *\n" },
        { "but not everywhere", { { ir::BlockQuote { { para("a"), { ir::SceneBreak { "blank" } }, para("b") } } }, { ir::Aside { "note", {}, { para("a"), { ir::SceneBreak { "blank" } }, para("b") } } } }, "> a\n>\n> b\n\n::: note\n\na\n\n\nb\n\n:::\n" },
        { "a quotation with its source", { { ir::BlockQuote { { para("a"), para("b") }, words("Anna") } } }, "> a\n>\n> b\n>\n> — Anna\n" },
        { "verse", { { ir::Verse { { words("  a"), {}, words("b") } } } }, "|   a  \n|   \n| b\n" },
        { "lists", { { ir::List { true, 9, { { para("a"), para("b") }, { para("c"), { ir::Code { "d" } } } } } } }, "9. a\n\n   b\n10. c\n\n    ```\n    d\n    ```\n" },
        { "an item alone, which would be a paragraph", { { ir::List { true, 4, { { para("a") } } } }, para("b"), { ir::List { true, 5, { { para("c") } } } }, { ir::List { true, 9, { { para("d") } } } } }, "4.\n   a\n\nb\n\n5. c\n\n9)\n   d\n" },
        { "empty items", { { ir::List { .items = { {}, { para("a") }, { { ir::List { .items = { {} } } } } } } } }, "-\n- a\n- -\n" },
        { "lists in a row", { { ir::List { .items = { { para("a") } } } }, { ir::List { .items = { { para("b") } } } }, { ir::List { .items = { { para("c") } } } }, { ir::List { true, 1, { { para("d") } } } }, { ir::List { true, 1, { { para("e") } } } } }, "- a\n\n+ b\n\n- c\n\n1. d\n\n1) e\n" },
        { "three empty items in each other are no rule", { { ir::List { .items = { { { ir::List { .items = { { { ir::List { .items = { {} } } } } } } } } } } } }, "+ - -\n" },
        { "a reference without words", { para({ str("Oh!"), { ir::Link { "#map", {} } }, str(".") }) }, "Oh\\![](#map).\n" },
        { "widths", { { ir::Image { .src = "b.png", .label = "b", .width = 40 } } }, "![](b.png)\n\n{#b}\n\n{width=40%}\n" },
        { "pictures", { { ir::Image { "my map.png", "x", "fig-1", words("a *map*") } }, { ir::Plate { "b.png", "c", {}, "fig-2" } } }, "![a \\*map\\*](<my map.png>)\n\n{#fig-1}\n\n![c](b.png)\n\n{#fig-2}\n\n{.plate}\n" },
        { "code", { { ir::Code { "a\n\n\n", "c++" } }, { ir::Code { "```\nb", "x`y" } }, { ir::Code { "```" } } }, "```c++\na\n```\n\n~~~x`y\n```\nb\n~~~\n\n````\n```\n````\n" },
        { "tables", { { ir::Table { { { para("A") }, { para("B") } }, { { { para("x|y") } } }, { { "right" } }, words("C"), "t" } } }, "| A | B |\n| ---: | --- |\n| x\\|y |  |\n\nTable: C\n\n{#t}\n" },
        { "lines in a cell", { { ir::Table { {}, { { { para("3 eggs"), { ir::List { .items = { { para("Milk") }, { para("Salt") } } } }, { ir::List { .ordered = true, .start = 2, .items = { { para("Beat") } } } }, { ir::Image { "a.png" } } } } } } } }, "|  |\n| --- |\n| 3 eggs<br>• Milk<br>• Salt<br>2. Beat<br>![](a.png) |\n" },
        { "conversations", { { ir::Messages { { { "Anna", words("Hi") }, { "", words("1. a") }, { "J_D", words("b") }, { "", {} }, { "Mr. Smith", words("c") }, { "Bo", {} } } } } }, "::: messages\n\nAnna: Hi\n\n1\\. a\n\nJ_D: b\n\n**Mr. Smith:** c\n\n**Bo:**\n\n:::\n" },
        { "other divisions", { { ir::Written { { para("a") } } }, { ir::Aligned { "right", {} } }, { ir::Aside { "tip", words("T"), { para("b") } } }, { ir::PageBreak {} } }, "::: written\n\na\n\n:::\n\n::: right\n\n:::\n\n::: tip T\n\nb\n\n:::\n\n<!-- page break -->\n" },
        { "notes, the inner one first", { para({ str("a"), { ir::Note { { para({ str("b"), { ir::Note { { para("c") } } } }) } } } }), para({ { ir::Note { { para("d"), para("e") } } } }) }, "a[^2]\n\n[^3]\n\n[^1]: c\n[^2]: b[^1]\n[^3]: d\n\n    e\n" },
    };
    for (auto const& [why, blocks, text] : cases)
        EXPECT_EQ(blocks_to_markdown(blocks), text) << why;
}

TEST(MarkdownWriter, GuardsOnlyWhatWouldBeMisread)
{
    struct Case {
        std::string_view why;
        ir::Inlines inlines;
        std::string_view text;
    };
    // A sign is guarded by where it stands. “1984.” opens a line and would start a list, but
    // “1985.” does not, and a list number has at most nine digits, so ten need no guard. “&copy;”
    // is a known reference, “&x;” is not. A closing asterisk between a dash and a letter would not
    // close, so an empty comment goes in between. A style over a break is closed before it and
    // opened again behind it.
    Case const cases[] = {
        { "the first hyphen", words("- 5 - 3"), "\\- 5 - 3" },
        { "underscores and the like", words("a_b *c* <d> [e] `f` g\\h"), "a_b \\*c\\* \\<d\\> [e] \\`f\\` g\\h" },
        { "numbers", words("1984. It was cold in 1985."), "1984\\. It was cold in 1985." },
        { "a year with a bracket, and a line of ten digits", words("3) a\n1234567890. b"), "3\\) a\n1234567890. b" },
        { "tildes", words("~a ~~b~~"), "~a \\~\\~b\\~\\~" },
        { "character references", words("AT&T &copy; &x; &#65;"), "AT&T \\&copy; &x; \\&#65;" },
        { "colons", words("::: a :::"), "\\::: a :::" },
        { "colons behind a style", { { ir::Emph { words("::") } }, str(":x") }, "*\\::*:x" },
        { "a mark before a link, but not before a note", { str("Look!"), { ir::Link { "a", words("b") } }, str("!"), { ir::Note {} } }, "Look\\![b](a)![^1]" },
        { "a note that would define one", { { ir::Note {} }, str(": a") }, "[^1]\\: a" },
        { "lines behind breaks", { str("a"), { ir::Break {} }, str("==="), { ir::Break {} }, str("| -- |"), { ir::Break {} }, { ir::Break {} }, str("b"), { ir::Break {} } }, "a  \n\\===  \n| \\-- |  \n\\\nb" },
        { "white space at the ends", words("    a "), "a" },
        { "blanks go out of a style", { { ir::Emph { words(" a ") } }, str("b") }, "*a* b" },
        { "a style that goes on", { { ir::Emph { words("a ") } }, { ir::Strong { { { ir::Emph { words("b") } } } } } }, "*a **b***" },
        { "a style over a break", { { ir::Strong { { str("a"), { ir::Break {} }, str("b") } } } }, "**a**  \n**b**" },
        { "a dash at the end of a style", { { ir::Emph { words("said—") } }, str("and") }, "*said—*<!-- -->and" },
        { "styles side by side", { { ir::Emph { words("a") } }, { ir::Strong { { { ir::Emph { words("b") } }, str("c") } } } }, "*a<!-- -->**b**<!-- -->*<!-- -->**c**" },
        { "one tilde beside struck text", { { ir::Strike { words("a") } }, str("~") }, "~~a~~\\~" },
        { "code", { { ir::Mono { words("a`b") } }, str(" "), { ir::Mono { words("`") } }, str(" "), { ir::Mono { { { ir::Emph { words("c") } } } } }, str(" "), { ir::Mono { words(" d ") } } }, "``a`b`` `` ` `` *`c`* `  d  `" },
        { "addresses", { { ir::Link { "a b", words("x") } }, { ir::Link { "a(b", words("x") } }, { ir::Link { "a\\*?b=c&copy;d", words("x") } }, { ir::InlineImage { "a(b)", "" } } }, "[x](<a b>)[x](<a(b>)[x](a\\\\*?b=c\\&copy;d)![](a(b))" },
        { "styles that Markdown has not", { { ir::SmallCaps { words("a") } }, { ir::Sup { words("2") } } }, "a2" },
    };
    for (auto const& [why, inlines, text] : cases) {
        // A fresh list for every case lets its notes begin at 1.
        NoteList notes;
        EXPECT_EQ(write_block(para(inlines), notes), text) << why;
    }
    // A “#” at the end is dropped by readers if a blank stands before it, so “C #” needs a guard
    // and “C#” does not. Braces at the end would be attributes, and only the last pair is guarded.
    // A heading is one line, so the line end becomes a blank.
    for (auto [text, heading] : { std::pair { "C #", "# C \\#" }, { "C#", "# C#" }, { "A {draft}", "# A \\{draft}" }, { "A {b} {c}", "# A {b} \\{c}" }, { "1. a\nb", "# 1. a b" } }) {
        NoteList notes;
        EXPECT_EQ(write_block({ ir::Heading { 1, words(text) } }, notes), heading);
    }
}

TEST(MarkdownWriter, GivesTheStoriesBackAsTheyAre)
{
    auto const paths = files::read_dir(FOLVANE_SOURCE "/tests/data/books/sherlock/manuscript");
    for (auto const& path : *paths) {
        auto text = *files::read(path);
        // Written from the text as it was read. The change below affects only the text to compare
        // with.
        auto const written = blocks_to_markdown(import::markdown::read(text));
        // One has empty lines between the items of a list.
        if (path.filename().string().starts_with("005"))
            for (auto line = text.find("\n>\n> - "); line != text.npos; line = text.find("\n>\n> - "))
                text.erase(line, 2);
        // A plain comparison within EXPECT_TRUE keeps a failure to the path, where EXPECT_EQ would
        // print both texts.
        EXPECT_TRUE(written == text) << path;
    }
}

TEST(MarkdownWriter, DropsTheParagraphsThatNobodyFilled)
{
    // Has no run at all, unlike para(""), which holds an empty one.
    auto const empty = para(ir::Inlines {});
    // Empty paragraphs go by their place. A list item may end up without blocks, but a table cell
    // with nothing else keeps its empty paragraph. In the aside they are dropped at both ends, and
    // the two between e and f become a single blank break. A line of verse loses blanks at its end
    // and keeps those in front.
    ir::Blocks const sent {
        empty,
        para({ str(" a "), str(" ") }),
        { ir::BlockQuote { { empty, para("b") } } },
        { ir::List { .items = { { empty }, { para("c"), empty } } } },
        { ir::Table { {}, { { { empty }, { empty, para("d") } } } } },
        { ir::Aside { "note", {}, { empty, para("e"), empty, empty, para("f"), empty } } },
        { ir::Verse { { words("  g ") } } },
    };
    ir::Blocks const kept {
        para(" a"),
        { ir::BlockQuote { { para("b") } } },
        { ir::List { .items = { {}, { para("c") } } } },
        { ir::Table { {}, { { { empty }, { para("d") } } } } },
        { ir::Aside { "note", {}, { para("e"), { ir::SceneBreak { "blank" } }, para("f") } } },
        { ir::Verse { { words("  g") } } },
    };
    auto cleaned = drop_empty_paragraphs(sent);
    // The leading empty paragraph is gone, so this is the second one sent: its two runs are joined
    // and the blanks at both ends are cut.
    EXPECT_EQ(std::get<ir::Para>(cleaned.front().kind).c, words("a"));
    // The first block has been checked on its own, so it is replaced here and the comparison below
    // covers the rest.
    cleaned.front() = kept.front();
    EXPECT_EQ(cleaned, kept);
}

}
}
