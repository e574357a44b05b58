/*
 * Checks the Markdown reader by its results. The first seven tests are tables of cases: each text
 * is read, its outline is flattened to one line, and that line is compared with the expected one.
 * The remaining tests look at what an outline does not show, or at limits: the source lines of
 * blocks, reading on several threads, long runs of marks, and nesting that must still fit through
 * JSON.
 */
#include "base/files.hpp"
#include "base/json.hpp"
#include "base/text.hpp"
#include "folvane/chapter.hpp"
#include "folvane/import/markdown.hpp"

#include <gtest/gtest.h>
#include <nlohmann/json.hpp>

#include <future>

namespace folvane::import::markdown {
namespace {

// Trims each line of the outline and joins them with "; ". The indentation is lost, so an expected
// outline gives the order of blocks but not their depth: "list; item; paragraph “b”" does not say
// whether the paragraph lies in the item or behind the list.
std::string outline_of(std::string_view text)
{
    std::vector<std::string> lines;
    // The outline is named in the loop's init statement so that it lives as long as the loop that
    // walks its lines.
    for (auto const& outline = chapter::outline(read(text)); auto line : lines_of(outline))
        lines.emplace_back(trim(line));
    return join(lines, "; ");
}

// why is printed when a case fails, so it should tell the cases of one table apart.
struct Case {
    std::string_view why, text, outline;
};

// A picture alone in its paragraph becomes a block of its own, while two side by side, or one in a
// table cell, stay inside a paragraph. Of the texts that open with ---, those dropped as metadata
// have no empty line between the marks, and those kept as words have one. In the interview the
// second --- stands right under text, so it underlines a heading instead of parting scenes.
TEST(MarkdownReader, ReadsWhatEveryChapterHolds)
{
    // ⏎ in an outline is a hard break. The last case gives its length of 4 by hand, because a view
    // made from the bare literal would end at the zero byte; that byte and the stray FF are each
    // expected to come out as U+FFFD.
    constexpr Case cases[] = {
        { "nothing", " \n\n", "" },
        { "wrapped lines", "one\ntwo", "paragraph “one two”" },
        { "hard breaks", "one  \ntwo\\\nthree", "paragraph “one⏎two⏎three”" },
        { "an abbreviation is tied", "# Dr. X\n\n*No. 5* `No. 5`", "heading 1 “Dr.\u00A0X”; paragraph “em(No.\u00A05) code(No. 5)”" },
        { "styles", "*a* __b__ ~~c~~ ~d~ `e` [f](g \"h\") x<sup>2</sup>", "paragraph “em(a) strong(b) strike(c) ~d~ code(e) link[g](f) x2”" },
        { "a lone picture", "![A *quiet* harbour](harbour.jpg \"title\")", "picture harbour.jpg “A quiet harbour” caption “A quiet harbour”" },
        { "one without words", "![](harbour.jpg)", "picture harbour.jpg “”" },
        { "files with blanks in their names", "![a](my map (2).png)\n\n![b](my map.png \"c\")\n\n![d](no file)\n\n[e](my map.png)", "picture my map (2).png “a” caption “a”; picture my map.png “b” caption “b”; paragraph “![d](no file)”; paragraph “[e](my map.png)”" },
        { "in an item, tight or loose", "- ![](a)\n- b\n\n+ ![](a)\n\n+ b", "list; item; picture a “”; item; paragraph “b”; list; item; picture a “”; item; paragraph “b”" },
        { "but a cell holds paragraphs", "|![](a)|\n|-|", "table; header; cell; paragraph “picture[a]()”" },
        { "a picture in a line", "See ![map](map.png).", "paragraph “See picture[map.png](map).”" },
        { "two pictures", "![](a)![](b)", "paragraph “picture[a]()picture[b]()”" },
        { "a typed scene break", "\\* \\* \\*\n\n§\n\n***", "scene break asterism; scene break ornament; scene break" },
        { "marks with a note are words", "***[^1]\n\n[^1]: x", "paragraph “***note(paragraph “x”)”" },
        { "quotations", "> a\n>\n> — Anna", "quotation by “Anna”; paragraph “a”" },
        { "lists", "3. a\n   b\n4. c\n\n- d", "list from 3; item; paragraph “a␊b”; item; paragraph “c”; list; item; paragraph “d”" },
        { "code", "~~~ toml numbered\nx\n~~~\n\n    y", "code toml “x␊”; code “y␊”" },
        { "page breaks", "a\n\n<!-- page break -->\n\n> b <!-- page break --> c\n\n<!-- Page Break -->", "paragraph “a”; page break; page break; quotation; paragraph “b  c”" },
        { "the words of other HTML stay", "<div>\na\n</div>\n\n<b>b</b>", "paragraph “a”; paragraph “b”" },
        { "each block of it is a paragraph", "<center>THE <i>LETTER</i></center>\n<p align=\"center\">a<br>b&mdash;<br></p><p>c\n  d</p>", "paragraph “THE LETTER”; paragraph “a⏎b—”; paragraph “c d”" },
        { "but not styles and scripts", "<style>\np { color: red }\n\n</style>\n<script>a</script> b\n\n<!-- c\n\nd --> e", "paragraph “b”; paragraph “e”" },
        { "pictures as other programs write them", "a <IMG alt=\"b c\" width=40 src='d%20e.png'/> f\n\n<img src=\"g.png\" width=\"300\">", "paragraph “a picture[d%20e.png](b c) f”; picture g.png “”" },
        { "a comment that never closes is text", "a <!-- b\n\n<!-- c\n\n# d", "paragraph “a <!-- b”; paragraph “<!-- c”; heading 1 “d”" },
        { "metadata is none", "\uFEFF---\ntitle: The Storm\ntags: [a, b]\nlist:\n  - c\n---\n\n# One", "heading 1 “One”" },
        { "what authors note about a chapter neither", "---\nChapter: 3\nLocation: Lisbon\n---\n\n# One", "heading 1 “One”" },
        { "the head of a letter is text", "---\nFrom: Anna\n\nTo: Ben\n\n---\n", "scene break; paragraph “From: Anna”; paragraph “To: Ben”; scene break" },
        { "whoever wrote it", "---\nTo: Ben\n\nSubject: The boat\n\n---\n", "scene break; paragraph “To: Ben”; paragraph “Subject: The boat”; scene break" },
        { "an interview is none", "---\nQ: Where were you born?\n\nA: By the sea.\n---\n\nShe smiled.", "scene break; paragraph “Q: Where were you born?”; heading 2 “A: By the sea.”; paragraph “She smiled.”" },
        { "what somebody says is no metadata", "---\nHe said to her in the dark: go\n\n---\n", "scene break; paragraph “He said to her in the dark: go”; scene break" },
        { "an unfinished reply", "—…\n\n– ...\n\n—\n\n…", "paragraph “—…”; paragraph “– ...”; scene break rule; scene break ornament" },
        { "a mark at the start of the file", "\uFEFF# One", "heading 1 “One”" },
        { "bytes that are no text", std::string_view("a\0b\xFF", 4), "paragraph “a\uFFFDb\uFFFD”" },
    };
    // EXPECT_EQ lets the loop go on after a failure, so one run shows every case that broke.
    for (auto const& [why, text, outline] : cases)
        EXPECT_EQ(outline_of(text), outline) << why;
}

// A Markdown list keeps its first number and counts on from there, so 12. and 14. as a list would
// turn into 12 and 13. Such items are expected as paragraphs with the typed number in their text,
// while 12. and 13. count on and stay a list from 12.
TEST(MarkdownReader, ChangesNoNumberThatAnAuthorWrote)
{
    // An item alone is judged by its form. "1984. It was cold." is a sentence, but an item with
    // its text on the next line, with a second paragraph or with nothing in it stays a list. Where
    // an item that becomes text begins with another block, its number gets a paragraph to itself:
    // "7. # c" gives “7.” and then the heading.
    constexpr Case cases[] = {
        { "days", "12. Mai\n\n14. Mai\n\n\n01. Juni", "paragraph “12. Mai”; paragraph “14. Mai”; scene break blank; paragraph “01. Juni”" },
        { "without empty lines", "1914. War\nin *summer*.\n1918. Peace.", "paragraph “1914. War in em(summer).”; paragraph “1918. Peace.”" },
        { "days of a new month", "1. Mai\n4. Mai\n5. Mai", "paragraph “1. Mai”; paragraph “4. Mai”; paragraph “5. Mai”" },
        { "a sentence", "1984. It was cold.\n\n3) a", "paragraph “1984. It was cold.”; paragraph “3) a”" },
        { "what counts on from any number", "12. a\n\n13. b", "list from 12; item; paragraph “a”; item; paragraph “b”" },
        { "what Markdown is to count", "1. a\n1. b\n\n- c\n\n1. d\n3. e\n\n- f\n\n1. g\n3. h\n2. i\n4. j",
            "list from 1; item; paragraph “a”; item; paragraph “b”; list; item; paragraph “c”; list from 1; item; paragraph “d”; item; paragraph “e”; "
            "list; item; paragraph “f”; list from 1; item; paragraph “g”; item; paragraph “h”; item; paragraph “i”; item; paragraph “j”" },
        { "a list that goes on behind something else", "1. a\n\n![](b)\n\n2. c\n\nd\n\n3. e\n\n5. f",
            "list from 1; item; paragraph “a”; picture b “”; list from 2; item; paragraph “c”; paragraph “d”; paragraph “3. e”; paragraph “5. f”" },
        { "in quotations", "> 1. a\n\nb\n\n> 2. c", "quotation; list from 1; item; paragraph “a”; paragraph “b”; quotation; list from 2; item; paragraph “c”" },
        { "an item alone, by its form", "4.\n   a\n\nb\n\n7. c\n\n   d\n\ne\n\n9.", "list from 4; item; paragraph “a”; paragraph “b”; list from 7; item; paragraph “c”; paragraph “d”; paragraph “e”; list from 9; item" },
        { "what else stands in such items", "3. a\n   - b\n5.\n7. # c\n9.\n   d", "paragraph “3. a”; list; item; paragraph “b”; paragraph “5.”; paragraph “7.”; heading 1 “c”; paragraph “9. d”" },
        { "within other blocks", "> 12. a\n> 14. b\n> — c\n\n- 3. d\n  5. e[^1]\n\n[^1]: 7. f", "quotation by “c”; paragraph “12. a”; paragraph “14. b”; list; item; paragraph “3. d”; paragraph “5. enote(paragraph “7. f”)”" },
    };
    for (auto const& [why, text, outline] : cases)
        EXPECT_EQ(outline_of(text), outline) << why;
}

// A group in braces counts if it is the last thing in the heading, apart from a closing row of #.
// It is taken whole or not at all: "{a:=\"}" stays in the title as typed.
TEST(MarkdownReader, ReadsAttributesOfHeadings)
{
    // A key without a value is shown with an empty one, as in "b=", and a repeated key keeps its
    // last value. The outline does not keep the typed order: lang comes before key in the first
    // text and after it in the result.
    constexpr Case cases[] = {
        { "all kinds", "# Title {#intro .opening lang=fr key note=\"a \\\"b\\\"\"}", "heading 1 “Title” #intro .opening key= lang=fr note=a \"b\"" },
        { "the later value counts", "# T {k=1 k=2}", "heading 1 “T” k=2" },
        { "a closing row on either side", "# T ## {#a}\n# T {#a} ##", "heading 1 “T” #a; heading 1 “T” #a" },
        { "underlined", "T {#a}\n===", "heading 1 “T” #a" },
        { "only the last group", "# T {a} {b}", "heading 1 “T {a}” b=" },
        { "no attributes", "# T {}\n# T \\{a}\n# T {a\n# T {a} b\n# {a:=\"}", "heading 1 “T {}”; heading 1 “T {a}”; heading 1 “T {a”; heading 1 “T {a} b”; heading 1 “{a:=\"}”" },
        { "no text", "#\n\n# {#a}", "heading 1 “”; heading 1 “” #a" },
    };
    for (auto const& [why, text, outline] : cases)
        EXPECT_EQ(outline_of(text), outline) << why;
}

// Two empty lines or more between paragraphs make one blank scene break, however many there are:
// "a\n\n\nb" has three line ends and so two empty lines. Beside a heading or a typed scene break
// the extra lines add nothing.
TEST(MarkdownReader, TakesExtraEmptyLinesForASceneBreak)
{
    // \r\n and a lone \r end a line just as \n does. A line with a space on it does not count as
    // empty, so the fourth text has no two empty lines in a row.
    constexpr Case cases[] = {
        { "one empty line", "a\n\nb", "paragraph “a”; paragraph “b”" },
        { "two, or five", "a\n\n\nb\n\n\n\n\n\nc", "paragraph “a”; scene break blank; paragraph “b”; scene break blank; paragraph “c”" },
        { "line ends of other systems", "a\r\n\r\n\r\nb\r\r\rc", "paragraph “a”; scene break blank; paragraph “b”; scene break blank; paragraph “c”" },
        { "a space on a line between", "a\n\n \n\nb", "paragraph “a”; paragraph “b”" },
        { "beside other blocks", "a\n\n\n# b\n\n\nc\n\n\n***\n\n\nd", "paragraph “a”; heading 1 “b”; paragraph “c”; scene break; paragraph “d”" },
        { "after a quotation", "> a\n\n\nb", "quotation; paragraph “a”; scene break blank; paragraph “b”" },
    };
    for (auto const& [why, text, outline] : cases)
        EXPECT_EQ(outline_of(text), outline) << why;
}

// Each reference carries the whole text of its note, so a note used twice appears twice in the
// outline. A reference back to a note that is still being filled in stays text, as the [^1] inside
// note 2 does; otherwise two notes that name each other would go on without end.
TEST(MarkdownReader, FindsNotes)
{
    // Labels match whatever their case. Of two definitions for one label the later is used, the
    // reverse of CommonMark's rule for link definitions. A note inside the words for a picture is
    // moved behind the picture, since the description itself can hold no note.
    constexpr Case cases[] = {
        { "one spelling for each label", "a[^N] b[^n]\n\n[^n]: x\n\n    y", "paragraph “anote(paragraph “x”; paragraph “y”) bnote(paragraph “x”; paragraph “y”)”" },
        { "without a definition it is text", "a[^b] [^]", "paragraph “a[^b] [^]”" },
        { "the later definition counts", "a[^1]\n\n[^1]: x\n[^1]: y", "paragraph “anote(paragraph “y”)”" },
        { "definitions right under a paragraph", "a[^1]\n[^1]: Ibid.\n[^2]: z", "paragraph “anote(paragraph “Ibid.”)”" },
        { "an exclamation mark and a note", "Look![^1]\n\n[^1]: x", "paragraph “Look!note(paragraph “x”)”" },
        { "a link before a note", "[a][^1]\n\n[a]: /b\n[^1]: x", "paragraph “link[/b](a)note(paragraph “x”)”" },
        { "each its own text, wherever it stands", "> a\n>\n> — b[^1]\n\n![](c)[^2]\n\n| d |\n|---|\n| e[^3] |\n\n[^1]: x\n[^2]: y\n[^3]: z",
            "quotation by “bnote(paragraph “x”)”; paragraph “a”; paragraph “picture[c]()note(paragraph “y”)”; table; header; cell; paragraph “d”; row; cell; paragraph “enote(paragraph “z”)”" },
        { "a note in a note", "a[^1] b[^2]\n\n[^1]: x[^2]\n[^2]: y[^3]\n[^3]: z", "paragraph “anote(paragraph “xnote(paragraph “ynote(paragraph “z”)”)”) bnote(paragraph “ynote(paragraph “z”)”)”" },
        { "but not in itself", "a[^1]\n\n[^1]: x[^2]\n[^2]: y[^1]", "paragraph “anote(paragraph “xnote(paragraph “y[^1]”)”)”" },
        { "one in the words for a picture follows it", "![a[^1]](b) c[^2]\n\n[^1]: x\n[^2]: y", "paragraph “picture[b](a)note(paragraph “x”) cnote(paragraph “y”)”" },
    };
    for (auto const& [why, text, outline] : cases)
        EXPECT_EQ(outline_of(text), outline) << why;
}

// The head sets the number of cells. With two columns, the row "1" gets an empty second cell and
// "1 | 2 | 3" loses its third.
TEST(MarkdownReader, FindsTables)
{
    // The bar in a\|b belongs to the cell, even within code; in \\| the first backslash escapes
    // the second, so the bar parts two cells. Under a single word, --- makes a heading, and the
    // colon in :-- is what makes it a table. A caption and a name are taken once, from the
    // paragraphs below a table that is not inside another block.
    constexpr Case cases[] = {
        { "alignment, short rows and long ones", "a | b\n:-: | -:\n1\n1 | 2 | 3", "table center right; header; cell; paragraph “a”; cell; paragraph “b”; row; cell; paragraph “1”; cell; row; cell; paragraph “1”; cell; paragraph “2”" },
        { "bars that part no cells", "| `a\\|b` | \\\\| c |\n|--|--|--|", "table; header; cell; paragraph “code(a|b)”; cell; paragraph “\\”; cell; paragraph “c”" },
        { "the last line of a paragraph is the head", "a\nb|c\n-|-", "paragraph “a”; table; header; cell; paragraph “b”; cell; paragraph “c”" },
        { "three hyphens underline a heading", "a\n---", "heading 2 “a”" },
        { "one column", "a\n:--", "table; header; cell; paragraph “a”" },
        { "caption and name", "|a|\n|-|\n\nTable:  *Ships*\n\n{#ships_1}\n\nTable: more\n\n{#x}", "table caption “em(Ships)” #ships_1; header; cell; paragraph “a”; paragraph “Table: more”; paragraph “{#x}”" },
        { "neither after anything else, nor further in", "Table: a\n\n> |a|\n> |-|\n>\n> Table: b", "paragraph “Table: a”; quotation; table; header; cell; paragraph “a”; paragraph “Table: b”" },
    };
    for (auto const& [why, text, outline] : cases)
        EXPECT_EQ(outline_of(text), outline) << why;
}

// Covers verse, divisions fenced by :::, conversations, and the attributes of pictures. A
// construct that is not complete or stands in the wrong place is expected to stay as text, so that
// no words of the author vanish.
TEST(MarkdownReader, FindsItsOwnConstructs)
{
    // In verse the first blank after the bar belongs to the bar: four blanks before b leave three.
    // The first closing ::: ends a division, so a second one becomes a paragraph. In a
    // conversation "Anna:" names who speaks, but "Mr. X:" does not; a longer name counts when it
    // is bold with the colon inside the marks. Below a picture each attribute is taken once, and a
    // width of 140% is refused. Inside lists and divisions the width is kept while names and
    // plates are dropped.
    constexpr Case cases[] = {
        { "verse", "| a  \n|    b  \n|", "verse; line “a”; line “   b”; line “”" },
        { "as other programs write it", "| a\n| b\n|", "verse; line “a”; line “b”; line “”" },
        { "a bar behind a backslash is text", "\\| a\n\n\\|", "paragraph “| a”; paragraph “|”" },
        { "one line without a bar", "| a  \nb", "paragraph “| a⏎b”" },
        { "an aside", "::: Tip *All* clear\n\na\n\nb\n\n:::", "aside tip title “em(All) clear”; paragraph “a”; paragraph “b”" },
        { "without empty lines", "::: written\na\n| b\n:::\nc", "written; paragraph “a | b”; paragraph “c”" },
        { "aligned", "::: centre x\na\n:::\n::: left\nb\n:::", "aligned center; paragraph “a”; aligned left; paragraph “b”" },
        { "the end is missing", "::: note\n\na", "aside note; paragraph “a”" },
        { "divisions do not nest", "::: a\n::: b\n:::\n:::", "aside a; paragraph “::: b”; paragraph “:::”" },
        { "nothing above it takes the line in", "::: a\n- b\n:::\n> c\n:::\n|d|\n|-|\n:::", "aside a; list; item; paragraph “b”; quotation; paragraph “c”; paragraph “:::”; table; header; cell; paragraph “d”; paragraph “:::”" },
        { "a backslash keeps it text", "\\::: a\n\\:::", "paragraph “::: a :::”" },
        { "so does code", "`:::` a", "paragraph “code(:::) a”" },
        { "a conversation", "::: messages\nAnna: a  \nb\n\nMr. X: c\n\n**Bob**: d\n\n**The man in black:** d\n\n…\n\n| e\n\n![f](g)\n\n\nh\n:::", "conversation; message from Anna “a⏎b”; message “Mr.\u00A0X: c”; message “strong(Bob): d”; message from The man in black “d”; message “…”; message “| e”; message “picture[g](f)”; message “h”" },
        { "what nobody can say parts it", "::: messages\na\n\n- b\n\nc\n:::", "conversation; message “a”; list; item; paragraph “b”; conversation; message “c”" },
        { "widths", "![](a)\n\n{width=40%}\n\n{width=50%}\n\n![](b)\n\n{width=140%}", "picture a “” 40% wide; paragraph “{width=50%}”; picture b “”; paragraph “{width=140%}”" },
        { "a plate bears a name", "![](c)\n\n{#a}\n\n{.plate}\n\n![](d)\n\n{.plate}\n\n{#b}\n\n{#x}", "plate c “” #a; plate d “” #b; paragraph “{#x}”" },
        { "nothing but the mark of a quotation in between", "![](c)\n\n>\n\n{#a}", "picture c “” #a" },
        { "plates and names", "![a](b)\n\n{#fig-1}\n\n{#x}\n\n![](c)\n\n{.plate}\n\n{.plate}", "picture b “a” caption “a” #fig-1; paragraph “{#x}”; plate c “”; paragraph “{.plate}”" },
        { "a name with a note is none", "![](b)\n\n{#x}[^1] c[^2]\n\n![](b)\n\n{#x}[^1]\n\n[^1]: d\n[^2]: e", "picture b “”; paragraph “{#x}note(paragraph “d”) cnote(paragraph “e”)”; picture b “”; paragraph “{#x}note(paragraph “d”)”" },
        { "of a picture with a note", "![a[^1]](b)\n\n{width=40%}\n\n{#c}\n\n[^1]: d", "picture b “a” caption “anote(paragraph “d”)” #c 40% wide" },
        { "right behind it, as other programs write it", "![a](b){#fig:yard .wide width=30%}\n\n![](c){ .plate #x }\n\n![](d){fig-alt='e \"f}' height=2in}", "picture b “a” caption “a” #fig:yard 30% wide; plate c “” #x; picture d “”" },
        { "more of it below", "![a[^1]](b){width=\"33.3%\"}\n\n{#c:d}\n\n[^1]: d", "picture b “a” caption “anote(paragraph “d”)” #c:d 33% wide" },
        { "in a list and a division only the width counts", "- ![](a){#b width=40%}\n\n::: left\n![](c){#d width=40%}\n:::", "list; item; picture a “” 40% wide; aligned left; picture c “” 40% wide" },
        { "in a line nothing does, and other words stay", "a ![](b){width=1em} c ![](d){sic} ![](e)\\{.f}", "paragraph “a picture[b]() c picture[d](){sic} picture[e](){.f}”" },
        { "no names", "![](b)\n\n{#a b}\n\n![](b)\n\n{#}", "picture b “”; paragraph “{#a b}”; picture b “”; paragraph “{#}”" },
    };
    for (auto const& [why, text, outline] : cases)
        EXPECT_EQ(outline_of(text), outline) << why;
}

// Line numbers start at 0 and the end is not included, so { 0, 1 } is the heading alone.
TEST(MarkdownReader, KnowsTheLinesOfBlocks)
{
    auto chapter = read_with_sources("# a\nb\nc\n\n[x]: /y\nd[^n]\n\n::: note\n- e\n\n  f\n:::\n\n\ng\n[^n]: h\n\n    i\n");
    std::vector<Lines> lines;
    for (auto const& block : chapter.blocks)
        lines.push_back(block.source.lines);
    EXPECT_EQ(lines, (std::vector<Lines> { { 0, 1 }, { 1, 3 }, { 5, 6 }, { 7, 12 }, { 14, 14 }, { 14, 15 } }));
    // Blocks list the labels of the notes they refer to; the definitions themselves are kept in
    // chapter.notes.
    EXPECT_EQ(chapter.blocks[2].notes, std::vector<std::string> { "n" });
    // The parts follow the nesting: the division holds the list, the list its item, and the item
    // the paragraphs e and f. at() throws if a level is absent, which the test framework reports
    // as a failure.
    auto const& list = chapter.blocks[3].source.parts.at(0);
    EXPECT_EQ(list.parts.at(0).parts.at(1).lines, (Lines { 10, 11 }));
    // f is indented by two blanks to belong to the item, and those make up its margin.
    EXPECT_EQ(list.parts.at(0).parts.at(1).margin, 2u);
    // ASSERT_EQ stops here if there is no note, before the next line asks for the first one.
    ASSERT_EQ(chapter.notes.size(), 1u);
    EXPECT_EQ(chapter.notes[0].source.lines, (Lines { 15, 18 }));
}

// Any state that calls of read shared and changed could show up here as a chapter that differs
// from the one read alone.
TEST(MarkdownReader, ReadsOnSeveralThreadsAtOnce)
{
    auto const paths = files::read_dir(FOLVANE_SOURCE "/tests/data/books/sherlock/manuscript");
    // All runs walk the same list of paths, so their chapters come in the same order and can be
    // compared as a whole.
    auto read_book = [&] {
        std::vector<ir::Blocks> chapters;
        for (auto const& path : *paths)
            chapters.push_back(read(*files::read(path)));
        return chapters;
    };
    auto const alone = read_book();
    // Without this check an empty directory would make all the comparisons below succeed.
    EXPECT_EQ(alone.size(), 12u);
    // The futures have to be kept. One returned by std::async waits for its task when it is
    // destroyed, so dropping it in the loop would make the runs follow one another.
    std::vector<std::future<std::vector<ir::Blocks>>> together;
    // std::launch::async asks for a thread right away; the default policy may put the work off
    // until get() and run it on this thread.
    for (auto thread = 0; thread < 8; ++thread)
        together.push_back(std::async(std::launch::async, read_book));
    // Comparing with == inside EXPECT_TRUE keeps a failure short, where EXPECT_EQ would print two
    // whole books.
    for (auto& book : together)
        EXPECT_TRUE(book.get() == alone);
}

// Each of these has made a parser overflow its stack, or take hours.
TEST(MarkdownReader, SurvivesTextsOfNothingButMarks)
{
    // Adds whole copies until the size is reached, so the text may end up slightly longer: "*a "
    // is added 33,334 times and makes 100,002 bytes. Empty marks would loop forever.
    auto repeated = [](std::string_view marks, std::size_t size) {
        std::string text;
        while (text.size() < size)
            text += marks;
        return text;
    };
    // Each run of backticks is one longer than the run before. A code span closes only at a run of
    // equal length, so none of them finds its partner. The text passes 100,000 bytes after 446
    // runs.
    std::string backticks, table = "a", bars = "\n-";
    for (std::size_t length = 1; backticks.size() < 100'000; ++length)
        backticks += "a" + std::string(length, '`');
    // The head and the line below it both get 5,001 cells, as they must agree in number to make a
    // table. The 50,000 rows that follow hold next to nothing; filling each one up would take
    // about 250 million cells.
    for (auto column = 0; column < 5'000; ++column)
        table += "|a", bars += "|-";
    std::string const texts[] = { repeated(">", 100'000), repeated("[", 1'000'000), repeated("*a ", 100'000), repeated("<", 100'000), repeated("a<!--", 100'000), repeated("[a](", 100'000), repeated("![a](b c ", 100'000), repeated("![](a){b=\"c ", 100'000), repeated("- ", 100'000), backticks, table + bars + repeated("\n|", 100'000) };
    // What matters is that read returns at all, and in reasonable time. The result only has to
    // hold something, and a failure prints the first ten bytes of the text.
    for (auto const& text : texts)
        EXPECT_FALSE(read(text).empty()) << text.substr(0, 10);
}

// What was read comes back from the editor as JSON, which is read to a certain depth only.
TEST(MarkdownReader, NestsNoDeeperThanAnEditorMaySend)
{
    // Twelve styles are wrapped round one word, strong and emphasis by turns from the inside out.
    // The " x" before each closing mark keeps it apart from the one before, so the marks do not
    // run together into one row at the end.
    std::string styles = "x";
    for (auto depth = 0; depth < 12; ++depth)
        styles = depth % 2 ? "*" + styles + " x*" : "**" + styles + " x**";
    auto const quotes = std::string(30, '>');
    // The depths add up: 20 quotations hold a table, its cell holds a note, and the note holds 30
    // more quotations with the twelve styles inside them.
    auto const text = quotes.substr(0, 20) + "| " + styles + "[^1] |\n" + quotes.substr(0, 20) + "|-|\n\n[^1]: " + quotes + styles;
    auto value = ir::blocks_to_value(read(text));
    // The blocks are wrapped in an object, as that takes one more level of the depth the JSON
    // reader allows.
    auto sent = parse_json("{\"blocks\":" + json_text(value) + "}");
    // The message after EXPECT_TRUE is built only on failure, so error() is not called when the
    // text was read.
    EXPECT_TRUE(sent) << full_text(sent.error());
}

}
}
