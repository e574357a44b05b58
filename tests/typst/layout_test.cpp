// Small sources, and what stands where on their pages.
#include "base/files.hpp"
#include "base/text.hpp"
#include "tests/typst/page_words.hpp"
#include "tests/typst/small_world.hpp"
#include "typst/compile.hpp"
#include "typst/layout/frames.hpp"

#include <gtest/gtest.h>

namespace folvane::typst {

namespace {

// Lines are 10 points high and 2 apart, on pages of 180 × 130 with 10 points around.
constexpr std::string_view head = R"(#set page(width: 200pt, height: 150pt, margin: 10pt)
#set text(font: "TeX Gyre Pagella", size: 10pt, top-edge: 0.75em, bottom-edge: -0.25em)
#set par(leading: 2pt, spacing: 2pt)
)";

// The files that the sources may name, under paths from the root. Those on disk are read anew with
// each call, and must be there, as the results are used unchecked.
std::map<std::string, std::string, std::less<>> pictures()
{
    std::map<std::string, std::string, std::less<>> files;
    for (auto const name : { "photo.jpg", "photo.webp", "moving.gif", "palette.png" })
        files["/" + std::string(name)] = *files::read(FOLVANE_SOURCE "/tests/data/pictures/" + std::string(name));
    // Twice as wide as high, which makes it plain in the numbers whether a picture kept its shape.
    // Without a given size it becomes 60 × 30 points, three quarters of a point for each of its 80
    // × 40 units.
    files["/flag.svg"] = R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 80 40"><rect width="80" height="40"/></svg>)";
    // Starts with the signature of a PNG file but has no image data behind it, so the file is
    // found and only reading it as a picture fails.
    files["/broken.png"] = "\x89PNG\r\n\x1a\n and then nothing";
    return files;
}

// Sets the source below the common head and lists what stands on the pages, one item to a line and
// “—” between pages. Words are given as left edge, baseline, size and text, other things as left
// and upper edge, kind and size. So “10 17.5 10 “a”” is in the first line: the margin of 10, and
// the baseline 0.75 × 10 below the upper edge. When compiling fails, the mistakes are listed
// instead.
std::string pages_of(std::string_view source)
{
    auto const document = compile(SmallWorld(std::string(head) + std::string(source), pictures()));
    if (!document) {
        std::string mistakes;
        // Offsets are counted from the start of the test's own source, without the head. A mistake
        // inside the head would give 0, since the smaller of both numbers is taken away and the
        // unsigned difference can't wrap around.
        for (auto const& mistake : document.error())
            mistakes += std::to_string(mistake.span.begin - std::min<std::size_t>(mistake.span.begin, head.size())) + ": " + mistake.message + "\n";
        return mistakes;
    }
    std::string text;
    for (auto const& page : document->pages) {
        // The dash is written only once there is some text, so empty pages at the very beginning
        // leave no trace in the result.
        text += text.empty() ? "" : "—\n";
        auto const items = printed(*page.frame);
        // Words stand in quotation marks in the list, so a word “paragraph” of the text itself
        // ends with its mark and isn't dropped here.
        for (auto const line : lines_of(items))
            if (!line.ends_with("paragraph"))
                text.append(line) += "\n";
    }
    return text;
}

}

TEST(Layout, MakesSmallCapitalsThatAFaceLacks)
{
    struct Case {
        std::string_view why, language, face, text, line;
    };
    // The size shows which way was taken. At 10 the letters are kept as written, on the baseline
    // 17.5. At 8, four fifths of the size, they have been turned into capitals, on the baseline 10
    // + 0.75 × 8 = 16. Which capitals these are depends on the language: in Turkish i becomes İ
    // and ı becomes I, and in Greek the accents go, so “Έλλη” becomes “ΕΛΛΗ”.
    constexpr Case cases[] = {
        { "its own", "en", "EB Garamond", "Gizli", "17.5 10 “Gizli”" },
        { "its German “f” has none, but the English one", "de", "EB Garamond", "Auf", "17.5 10 “Auf”" },
        { "one for i and ı", "tr", "TeX Gyre Pagella", "Gizli Işık", "16 8 “GİZLİ IŞIK”" },
        { "two for them", "tr", "Vollkorn", "Gizli Işık", "17.5 10 “Gizli Işık”" },
        { "none for ș; all words of the book look alike", "ro", "EB Garamond", "Casa", "16 8 “CASA”" },
        { "one for ș", "ro", "TeX Gyre Pagella", "Șapte", "17.5 10 “Șapte”" },
        { "accents on Greek ones", "el", "EB Garamond", "Έλλη, Άννα", "16 8 “ΕΛΛΗ, ΑΝΝΑ”" },
        { "no Greek ones at all", "el", "Vollkorn", "Έλλη", "17.5 10 “Έλλη”" },
    };
    // The rows leave out the left edge, which is the margin of 10 in all of them.
    for (auto const& [why, language, face, text, line] : cases)
        EXPECT_EQ(pages_of("#set text(font: \"" + std::string(face) + "\", lang: \"" + std::string(language) + "\")\n#smallcaps(\"" + std::string(text) + "\")"),
            "10 " + std::string(line) + "\n")
            << why;
    EXPECT_EQ(pages_of("#set text(font: (\"Jost*\", \"Source Sans 3\"), lang: \"sr\")\n#smallcaps[кон]"), "10 17.5 10 “кон”\n") << "only the face that steps in for њ has any";
    // Shrinking twice would give 0.8 × 8 = 6.4, so the inner call must see that it already stands
    // among small capitals.
    EXPECT_EQ(pages_of("#set text(font: \"EB Garamond\", lang: \"tr\")\n#smallcaps[#smallcaps[Gizli] ev]"), "10 16 8 “GİZLİ EV”\n") << "no smaller ones among them";
}

// Most numbers here follow from the room of 180 × 130 that begins at 10, 10. In the stack the line
// is 14% of 180, which is 25.2, and the curve follows at 10 + 25.2 + 7 = 42.2. The curve is 6
// high, so the middle, where the line stands, is at 13. In the plate the caption takes 10 and the
// gap 10 of the 130, which leaves 110 for the picture's row: its rectangle, 10 high, begins at 10
// + 50 = 60.
TEST(Layout, SetsEachKindOfBlock)
{
    struct Case {
        std::string_view why, source, pages;
    };
    // A table's row is as high as its words and its inset above and below: with 2pt that is 14, so
    // the baselines are 19.5 and 33.5 and the rule between them is at 24. The block with a fill is
    // 3 + 10 + 3 = 16 high, and its rule runs along all of it. The box around a figure reaches
    // from 10 to 54, and “b” begins 2 below that, at 56, with its baseline at 63.5. Placed things
    // take up no room, so “d” follows “a” directly.
    constexpr Case cases[] = {
        { "each child of a stack counts its share of the whole width, and stands in the middle of the highest",
            "#stack(dir: ltr, spacing: 7pt, align(horizon, line(length: 14%)), align(horizon, polygon(fill: luma(0), (0pt, 3pt), (3pt, 0pt), (6pt, 3pt), (3pt, 6pt))))",
            "10 13 line 25.2 × 0\n42.2 10 curve 6 × 6\n" },
        { "columns that fit take what they need", "#table(columns: 2, stroke: none, inset: 2pt, [a], [bb], [c], table.hline(y: 1))",
            "12 19.5 10 “a”\n21 19.5 10 “bb”\n12 33.5 10 “c”\n10 24 line 24.06 × 0\n" },
        { "or the widest gives way",
            "#table(columns: 2, stroke: none, inset: 2pt, [A short one], [A long text that wants far more than the page has])",
            "12 19.5 10 “A short one”\n67.58 19.5 10 “A long text that wants far”\n67.58 31.5 10 “more than the page has”\n" },
        { "long words break rather than leave the page", "#table(columns: 3, stroke: none, inset: 2pt, [Nevertheless], [Notwithstanding], [Straightforwardness])",
            "10.5 19.5 10 “Nevertheless”\n68.44 19.5 10 “Notwith-”\n68.44 31.5 10 “standing”\n129.47 19.5 10 “Straightfor-”\n129.47 31.5 10 “wardness”\n" },
        { "a picture shrinks as words do", "#block(width: 80pt)[#table(columns: 2, stroke: none, inset: 0pt, [The cat sat on the mat], [#image(\"/flag.svg\")])]",
            "10 17.5 10 “The cat”\n10 29.5 10 “sat on”\n10 41.5 10 “the mat”\n50 10 image 40 × 20\n" },
        { "shares of a grid fill the room", "#grid(columns: (20pt, 1fr), column-gutter: 5pt, [a], align(right)[b])", "10 17.5 10 “a”\n184.47 17.5 10 “b”\n" },
        { "a plate keeps its caption at the foot", "#block(width: 100%, height: 100%)[#grid(rows: (1fr, auto), row-gutter: 10pt, align(center + horizon, rect(width: 20pt, height: 10pt)), [below])]",
            "90 60 rect 20 × 10\n10 137.5 10 “below”\n" },
        { "lists have their bullets beside them", "#list([one], [two#list([inner])])", "10 17.5 10 “•”\n20.6 17.5 10 “one”\n10 29.5 10 “•”\n20.6 29.5 10 “two”\n20.6 41.5 10 “‣”\n29.35 41.5 10 “inner”\n" },
        { "numbers end at the same place", "#enum(start: 9, [nine], [ten])", "15 17.5 10 “9.”\n27.5 17.5 10 “nine”\n10 29.5 10 “10.”\n27.5 29.5 10 “ten”\n" },
        { "a block has its fill and its rule behind it", "#block(width: 50%, inset: (left: 5pt, y: 3pt), fill: luma(90%), stroke: (left: 2pt + luma(0)))[In]",
            "10 10 rect 90 × 16\n10 10 line 0 × 16\n15 20.5 10 “In”\n" },
        { "the space below a box lies outside, also when it ends with a figure", "#block(inset: 5pt, fill: luma(90%))[#figure(rect(width: 20pt, height: 10pt), caption: [A])]\n#text(\"b\")",
            "10 10 rect 180 × 44\n90 15 rect 20 × 10\n75.58 39 10 “Figure 1: A”\n10 63.5 10 “b”\n" },
        { "a corner of the page, and the height that the text has reached", "a\n#place(bottom + right)[b]\n#place(center, dy: 3pt)[c]\nd",
            "10 17.5 10 “a”\n184.47 137.5 10 “b”\n97.78 32.5 10 “c”\n10 29.5 10 “d”\n" },
        { "what moves leaves its place free", "#move(dx: 5pt, dy: -3pt)[a]\nb", "15 14.5 10 “a”\n10 29.5 10 “b”\n" },
        { "a box of words stands on the baseline, a picture on the lower edge", "a#box[b]c#box(image(\"/flag.svg\", height: 1em))",
            "10 17.5 10 “a”\n15 17.5 10 “b”\n20.53 17.5 10 “c”\n24.97 10 image 20 × 10\n" },
        { "code keeps its lines and spaces", "#raw(\"a  b\\n c\", block: true)", "10 17.5 10 “a  b”\n10 29.5 10 “ c”\n" },
        { "a figure is centred and numbered among its like", "#figure(rect(width: 20pt, height: 10pt), caption: [A]) <x>\n#figure([#table(columns: 1, stroke: none, [b])], caption: [B], kind: table)",
            "10 10 mark <x>\n90 10 rect 20 × 10\n75.58 34 10 “Figure 1: A”\n97.23 70.5 10 “b”\n78.91 92 10 “Table 1: B”\n" },
    };
    for (auto const& [why, source, pages] : cases)
        EXPECT_EQ(pages_of(source), pages) << why;
}

// Lines on these pages stand 12 points apart; ten of them fit.
TEST(Layout, SetsPoemsPlaysTablesAndOpenings)
{
    // Many of these rows use #v to leave just a little room at the foot of the page, and then look
    // at what moves on. After 96pt three items of the list would fit, on 113.5, 125.5 and 137.5,
    // but the fourth would be alone overleaf, so the third goes with it. The table after 36pt is
    // alike: its rows are 18 high, and the fifth would end at 136, above the limit of 140, yet it
    // moves on to stay with the sixth.
    struct Case {
        std::string_view why, source, pages;
    };
    // On a new page the first row of a table loses its upper inset, so its words are on 17.5 and
    // not on 21.5, unless a repeated head stands above them. With whole-lines the text below a
    // table returns to the lines of the page: “c” is on 17.5 + 4 × 12 = 65.5. A large capital of
    // 24 points has its baseline at 10 + 0.75 × 24 = 28, and the words beside it begin behind its
    // width and the gap of 5. Notes are set at 8.5, below a line of 54, which is 30% of the width.
    constexpr Case cases[] = {
        { "the space between two stanzas goes where a page ends there",
            "#v(84pt)\n#block[#set par(spacing: 14pt)\n#(text(\"a\") + linebreak() + text(\"b\"))\n\n#(text(\"c\") + linebreak() + text(\"d\"))]",
            "10 101.5 10 “a”\n10 113.5 10 “b”\n—\n10 17.5 10 “c”\n10 29.5 10 “d”\n" },
        { "no line of a poem is torn, however often it turns over",
            "#v(84pt)\n#block(width: 30pt)[#set par(hanging-indent: 5pt)\n#(text(\"a\") + linebreak() + text(\"b\") + linebreak() + text(\"cccc dddd eeee ffff\") + linebreak() + text(\"g\") + linebreak() + text(\"h\"))]",
            "10 101.5 10 “a”\n10 113.5 10 “b”\n—\n10 17.5 10 “cccc”\n15 29.5 10 “dddd”\n15 41.5 10 “eeee”\n15 53.5 10 “ffff”\n10 65.5 10 “g”\n10 77.5 10 “h”\n" },
        { "the last item of a list takes the one before it along", "#v(96pt)\n#list([a], [b], [c], [d])",
            "10 113.5 10 “•”\n20.6 113.5 10 “a”\n10 125.5 10 “•”\n20.6 125.5 10 “b”\n—\n10 17.5 10 “•”\n20.6 17.5 10 “c”\n10 29.5 10 “•”\n20.6 29.5 10 “d”\n" },
        { "a name stays with its speech, and that with two lines",
            "#text(\"x\")\n#v(84pt)\n#par(sticky: true)[#text(\"KING\")]\n\n#block[#(text(\"a\") + linebreak() + text(\"b\") + linebreak() + text(\"c\"))]",
            "10 17.5 10 “x”\n—\n10 17.5 10 “KING”\n10 29.5 10 “a”\n10 41.5 10 “b”\n10 53.5 10 “c”\n" },
        { "a table takes up whole lines, and text goes on among those of the page",
            "#block(above: 14pt, below: 14pt, whole-lines: true)[#table(columns: 1, stroke: none, inset: (x: 0pt, y: 4pt), [a], [b])]\n#text(\"c\")",
            "10 21.5 10 “a”\n10 39.5 10 “b”\n10 65.5 10 “c”\n" },
        { "overleaf, words of a table stand in the first line; its last two rows stay together",
            "#v(36pt)\n#block(whole-lines: true)[#table(columns: 1, stroke: none, inset: (x: 0pt, y: 4pt), [a], [b], [c], [d], [e], [f])]\n#text(\"g\")",
            "10 57.5 10 “a”\n10 75.5 10 “b”\n10 93.5 10 “c”\n10 111.5 10 “d”\n—\n10 17.5 10 “e”\n10 35.5 10 “f”\n10 53.5 10 “g”\n" },
        { "its head stands on each of its pages, and its caption below its last row",
            "#figure([#table(columns: 1, stroke: none, inset: (x: 0pt, y: 4pt), table.header([H]), [a], [b], [c], [d], [e], [f], [g], table.hline(y: 1))], caption: [T], kind: table)\n#text(\"h\")",
            "95.84 21.5 10 “H”\n97.5 39.5 10 “a”\n95.84 28 line 8.32 × 0\n97.23 57.5 10 “b”\n97.78 75.5 10 “c”\n96.94 93.5 10 “d”\n97.6 111.5 10 “e”\n—\n"
            "95.84 21.5 10 “H”\n95.84 28 line 8.32 × 0\n98.33 39.5 10 “f”\n97.22 57.5 10 “g”\n78.9 78 10 “Table 1: T”\n10 101.5 10 “h”\n" },
        { "a small table moves on whole", "#set text(size: 8pt)\n#text(\"x\")\n#v(96pt)\n#table(columns: 1, stroke: none, inset: 0pt, [a], [b], [c], [d], [e])",
            "10 16 8 “x”\n—\n10 16 8 “a”\n10 24 8 “b”\n10 32 8 “c”\n10 40 8 “d”\n10 48 8 “e”\n" },
        { "cells are measured with the numbers that their notes will have",
            "#set text(font: \"EB Garamond\")\n#table(columns: 1, align: right, stroke: none, inset: 0pt, [#(text(\"2.00\") + footnote[a])], [#(text(\"12.00\") + footnote[b])])",
            "17.8 17.5 10 “2.001”\n34.5 10 mark\n34.5 10 link 2.59 × 10\n13 27.5 10 “12.002”\n34.5 20 mark\n34.5 20 link 3 × 10\n10 113 line 54 × 0\n10 118 mark\n18.5 124.38 8.5 “1”\n21.13 124.38 8.5 “a”\n18.5 118 link 2.2 × 8.5\n10 131.5 mark\n18.5 137.88 8.5 “2”\n21.48 137.88 8.5 “b”\n18.5 131.5 link 2.55 × 8.5\n" },
        { "a date stays in one line beside a long text",
            "#set page(width: 362pt, height: 362pt)\n#set text(size: 16pt)\n#table(columns: 4, stroke: none, inset: (x: 9.6pt, y: 0pt), [No.], [Day], [Found], [Pages], [6], [7 June], [The miller’s lease], [4], "
            "[8], [2 August], [Closed: the archivist well, and in Bournemouth], [0], [26], [6 February], [The diary of the younger clerk], [140], [36], [4 December], [Thanks to the archivist], [1])",
            "19.6 22 16 “No.”\n64.35 22 16 “Day”\n167.33 22 16 “Found”\n302.35 22 16 “Pages”\n19.6 38 16 “6”\n64.35 38 16 “7 June”\n167.33 38 16 “The miller’s”\n167.33 56 16 “lease”\n302.35 38 16 “4”\n19.6 72 16 “8”\n64.35 72 16 “2 August”\n167.33 72 16 “Closed: the”\n167.33 90 16 “archivist”\n167.33 108 16 “well, and in”\n167.33 126 16 “Bournemouth”\n302.35 72 16 “0”\n19.6 142 16 “26”\n64.35 142 16 “6 February”\n167.33 142 16 “The diary of the”\n167.33 160 16 “younger clerk”\n302.35 142 16 “140”\n19.6 176 16 “36”\n64.35 176 16 “4 December”\n167.33 176 16 “Thanks to the”\n167.33 194 16 “archivist”\n302.35 176 16 “1”\n" },
        { "where white parts paragraphs, less of it parts those of a note", "#set par(spacing: 14pt)\n#text(\"a\")#footnote[#text(\"b\")\n\n#text(\"c\")]",
            "10 17.5 10 “a”\n15 17.5 6 “1”\n15 10 mark\n15 10 link 3 × 10\n10 109.5 line 54 × 0\n10 114.5 mark\n18.5 120.88 5.1 “1”\n21.48 120.88 8.5 “b”\n18.5 114.5 link 2.55 × 8.5\n10 137.88 8.5 “c”\n" },
        { "a heading has two lines below it, also where single lines may stand at the foot of a page",
            "#set text(costs: (orphan: 0%))\n#text(\"x\")\n#v(94pt)\n#block(above: 2pt, below: 2pt, sticky: true)[#text(\"H\")]\n#block(width: 30pt)[#text(\"aaaa bbbb cccc dddd\")]",
            "10 17.5 10 “x”\n—\n10 17.5 10 “H”\n10 29.5 10 “aaaa”\n10 41.5 10 “bbbb”\n10 53.5 10 “cccc”\n10 65.5 10 “dddd”\n" },
        { "columns draw together before words break, and long texts take from short ones",
            "#table(columns: 3, stroke: none, inset: (x: 20pt, y: 0pt), [Unbreakable], [Words], [Figures])\n"
            "#table(columns: 2, stroke: none, inset: 0pt, [Oats and rye together], [A long text that wants far more than the page has to give it, and then some])",
            "20.33 17.5 10 “Unbreakable”\n97.3 17.5 10 “Words”\n146.87 17.5 10 “Figures”\n10 29.5 10 “Oats and rye”\n10 41.5 10 “together”\n74.33 29.5 10 “A long text that wants far”\n74.33 41.5 10 “more than the page has to”\n74.33 53.5 10 “give it, and then some”\n" },
        { "dashes of any length end a line", "#block(width: 48pt)[#text(\"Mr. Shan⸺dy or Tris⸻tram\")]", "10 17.5 10 “Mr.”\n10 29.5 10 “Shan”\n31.89 29.5 10 “⸺”\n10 41.5 10 “dy or”\n10 53.5 10 “Tris”\n26.54 53.5 10 “⸻”\n10 65.5 10 “tram”\n" },
        { "a capital with its quotation mark is as near to its word as one without", "#initial(lines: 2, gap: 5pt, text(size: 24pt, \"“A\"))[#text(\"h.\")]\n\n#text(\"So\")", "10 28 24 ““A”\n42.55 17.5 10 “h.”\n42.55 29.5 10 “So”\n" },
        { "a name doesn't stand beside the capital of the text above it", "#initial(lines: 3, gap: 5pt, text(size: 24pt, \"A\"))[#text(\"h.\")]\n\n#par(sticky: true)[#text(\"KING\")]\n\n#block[#text(\"a\")]", "10 28 24 “A”\n33.67 17.5 10 “h.”\n10 53.5 10 “KING”\n10 65.5 10 “a”\n" },
        { "a note's mark hangs out of a column of figures",
            "#table(columns: 1, align: right, stroke: none, inset: (x: 10pt, y: 0pt), [#text(\"17\")], [#(text(\"12\") + super(text(\"1\")))])",
            "23 17.5 10 “17”\n23 27.5 10 “12”\n33 27.5 6 “1”\n" },
        { "the next paragraph goes on beside a capital", "#initial(lines: 2, gap: 5pt, text(size: 24pt, \"A\"))[#text(\"h.\")]\n\n#text(\"So it was.\")\n\n#text(\"Then\")", "10 28 24 “A”\n33.67 17.5 10 “h.”\n33.67 29.5 10 “So it was.”\n10 41.5 10 “Then”\n" },
        { "where it does, the one above it runs no line longer, whatever the pages want",
            "#set page(width: 240pt, height: 80pt, grid: 12pt, last-lines: 2)\n#set par(justify: true)\n#initial(lines: 2, gap: 5pt, text(size: 24pt, \"A\"))[#text(\"then the long road went on over the hills past t\")]\n\n"
            "#text(\"then the long road went on over the hills past the two farms and the mill until nobody could have sa\")\n\n"
            "#text(\"then the long road went on over the hills past the two farms and the mill until nobody could have sa\")",
            "10 28 24 “A”\n33.67 17.5 10 “then the long road went on over the hills past t”\n33.67 29.5 10 “then the long road went on over the hills past”\n"
            "10 41.5 10 “the two farms and the mill until nobody could”\n10 53.5 10 “have sa”\n—\n"
            "10 17.5 10 “then the long road went on over the hills past the”\n10 29.5 10 “two farms and the mill until nobody could have sa”\n" },
        { "in a book that reads from right to left, code doesn't", "#set text(font: \"Libertinus Serif\", lang: \"he\")\n#text(\"אב\")\n#raw(\"a;\", block: true)\n#list([#text(\"ג\")#list([#text(\"ד\")])])",
            "180.51 17.5 10 “אב”\n10 29.5 10 “a;”\n186.49 41.5 10 “•”\n178.14 41.5 10 “ג”\n177.98 53.5 10 “◦”\n168.6 53.5 10 “ד”\n" },
        { "a book that is bound on the right", "#set page(margin: (inside: 50pt, outside: 20pt, top: 10pt, bottom: 10pt), binding: right)\n#text(\"a\")\n#pagebreak()\n#text(\"b\")", "20 17.5 10 “a”\n—\n50 17.5 10 “b”\n" },
    };
    // Positions are compared as text, so a change in the measuring of a face or in the rounding of
    // printed numbers shows up here as well as one in the layout.
    for (auto const& [why, source, pages] : cases)
        EXPECT_EQ(pages_of(source), pages) << why;
}

TEST(Layout, GivesPicturesTheirSize)
{
    struct Case {
        std::string_view source, pages;
    };
    // With both sides given, the picture fills the box of 20 × 20: it becomes 40 × 20 and begins
    // at 10 - 10 = 0 to stay centred. With “contain” it is 20 × 10 and lies 5 lower. The full
    // width of 180 would make it 90 high, so a room of 45 brings it down to 90 × 45. Five sixths
    // of the page's 130 are 108.33. In the figure the caption takes 10 and the gap 6.5 of the 45,
    // which leaves 28.5 for the picture.
    constexpr Case cases[] = {
        { "#image(\"/flag.svg\")", "10 10 image 60 × 30\n" },
        { "#image(\"/flag.svg\", width: 50%)", "10 10 image 90 × 45\n" },
        { "#image(\"/flag.svg\", height: 20pt)", "10 10 image 40 × 20\n" },
        { "#image(\"/flag.svg\", width: 20pt, height: 20pt)", "0 10 image 40 × 20\n" }, // covers, and is cut
        { "#image(\"/flag.svg\", width: 20pt, height: 20pt, fit: \"contain\")", "10 15 image 20 × 10\n" },
        { "#image(\"/flag.svg\", width: 20pt, height: 20pt, fit: \"stretch\")", "10 10 image 20 × 20\n" },
        { "#block(height: 45pt, image(\"/flag.svg\", width: 100%))", "10 10 image 90 × 45\n" }, // as high as its room
        { "#block(height: 900pt, image(\"/flag.svg\", width: 900%))", "10 10 image 216.67 × 108.33\n" }, // and five sixths of its page
        { "#block(height: 45pt)[#figure(image(\"/flag.svg\", width: 100%), caption: [A])]", "71.5 10 image 57 × 28.5\n75.58 52.5 10 “Figure 1: A”\n" }, // with its caption below it
        { "#image(\"/nowhere.png\")\n#image(\"/broken.png\")",
            "1: The file “/nowhere.png” is missing.\n24: The picture “/broken.png” can't be read. The picture is damaged.\n" },
    };
    for (auto const& [source, pages] : cases)
        EXPECT_EQ(pages_of(source), pages) << source;
    // Only the height is asked for, since the width depends on the shape of each file. A format
    // that couldn't be read would give a message, and that doesn't end this way.
    for (auto const name : { "photo.jpg", "photo.webp", "moving.gif", "palette.png" })
        EXPECT_TRUE(pages_of("#image(\"/" + std::string(name) + "\", height: 10pt)").ends_with("× 10\n")) << name;
}

// Rows stay whole, and go on overleaf with all their words.
TEST(Layout, EndsPagesBetweenRows)
{
    std::string cells;
    // The second cell is too long for its column of 90pt, so each row has more than one line and
    // could be torn if the page ended inside it.
    for (auto i = 0; i < 100; ++i)
        cells += "[row " + std::to_string(i) + "], [two lines of words that go with it],";
    auto const table = "#table(columns: (40pt, 90pt), stroke: none, inset: 2pt, " + cells + ")";
    // The same table alone and inside a figure, as the figure must let its table go on over many
    // pages too.
    for (auto const& source : { table, "#figure([" + table + "], caption: [Long], kind: table)" }) {
        auto const document = compile(SmallWorld(std::string(head) + source));
        ASSERT_TRUE(document);
        auto rows = 0;
        for (auto const& page : document->pages) {
            auto const words = words_on(page);
            for (auto const& word : words) {
                // Counts only first cells, as the words in the second column begin differently.
                rows += word.text.starts_with("row ");
                // The lower margin begins at 150 - 10 = 140, and no word may stand on or below it.
                EXPECT_LT(word.y, 140);
            }
            // A page that began with the rest of a torn row would start with words of the second
            // column. “Table” is allowed for a caption that comes alone to the last page.
            EXPECT_TRUE(words.empty() || words.front().text.starts_with("row ") || words.front().text.starts_with("Table")) << words.front().text;
        }
        // Fewer would mean that rows were lost at the end of a page, more that some were set
        // twice.
        EXPECT_EQ(rows, 100);
    }
}

TEST(Layout, KeepsTheHeadOfATableWithItsRows)
{
    // After 105pt at most 25 of the 130 are left. A row is 2 + 10 + 2 = 14 high, so the first
    // would fit but not the second with it. Nothing marks the first row as a header here, and
    // still it mustn't stay behind alone.
    auto const document = compile(SmallWorld(std::string(head) + "#v(105pt)\n#table(columns: 1, stroke: none, inset: 2pt, [head], [one], [two])"));
    ASSERT_TRUE(document && document->pages.size() == 2);
    // The page with the space on it stays, though nothing can be seen there.
    EXPECT_TRUE(words_on(document->pages[0]).empty());
    EXPECT_EQ(words_on(document->pages[1]).front().text, "head");
}

// What the text says about its own pages is true in the end.
TEST(Layout, AnswersQuestionsOfTheText)
{
    struct Case {
        std::string_view why, source, words;
    };
    // The answers depend on pages that depend on the answers, so one pass can't settle them. In
    // the row with twelve marks, the first page lists one line for each. Twelve lines need 12 × 10
    // + 11 × 2 = 142 points, more than the 130 there are, so the list itself runs on to a second
    // page and pushes the marks to the third: the right answer is 3, not 2. A question that finds
    // nothing until the end has to be reported as a mistake at its place.
    constexpr Case cases[] = {
        { "a place that is yet to come", "#context query(<x>).first().location().page()\n#pagebreak(weak: true)\na#pagebreak(weak: true)#metadata(none) <x>b", "3|a|b" },
        { "a mark behind the last words", "#context query(<x>).len()\n#pagebreak(weak: true)\na#pagebreak(weak: true)#metadata(none) <x>", "1|a" },
        { "the end of a state, and its way there", "#let s = state(\"s\", 1)\n#context [#s.get() #s.final()]\n#s.update(5)\n\n#context s.get()", "1 5|5" },
        { "words that move what they count", "#context { for m in query(<x>) { [#m.location().page() \\ ] } }\n#pagebreak(weak: true)\n" // each gets a line
                                             "#for i in (1,) * 12 { [#metadata(none) <x>] }\na",
            "3|3|3|3|3|3|3|3|3|3|3|3|a" },
        { "a code that never finds its answer", "a#context query(<x>).first()", "10: The list has only 0 items." },
        { "the number of a paragraph", "#show par: it => { counter(\"p\").step(); context [#counter(\"p\").get().first():]; it }\na\n\nb", "1:|a|2:|b" },
    };
    for (auto const& [why, source, words] : cases) {
        auto const document = compile(SmallWorld(std::string(head) + std::string(source)));
        // Words of all pages are strung together with “|” and no sign for a new page, so the rows
        // check what is said and in which order, not where it stands.
        std::string found;
        if (document)
            for (auto const& page : document->pages)
                for (auto const& word : words_on(page))
                    found += (found.empty() ? "" : "|") + word.text;
        else
            for (auto const& mistake : document.error())
                found += std::to_string(mistake.span.begin - head.size()) + ": " + mistake.message;
        EXPECT_EQ(found, words) << why;
    }
}

TEST(Layout, EndsWhatMeasuresItselfForEver)
{
    struct Case {
        std::string_view source, mistake;
    };
    // Each function calls itself inside a context, so evaluating the source comes to an end and
    // only the layout meets the circle. In the first it is met while measuring, in the second by
    // tables that lie one in another, which have a limit of 8.
    constexpr Case cases[] = {
        { "#let f() = context [#measure(f()).width #f()]\n#f()", "This measures itself over and over" },
        { "#let f() = context table(columns: 1, f())\n#f()", "More than 8 tables lie one in another here." },
    };
    for (auto const& [source, mistake] : cases) {
        auto const document = compile(SmallWorld(std::string(source)));
        ASSERT_FALSE(document) << source;
        // The circle runs through many levels, but the reader must get a single mistake and not
        // one from each level.
        EXPECT_EQ(document.error().size(), 1u) << source;
        // Only the beginning is compared, as the first message goes on after these words.
        EXPECT_TRUE(document.error()[0].message.starts_with(mistake)) << document.error()[0].message;
    }
}

}
