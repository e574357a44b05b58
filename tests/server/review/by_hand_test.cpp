// What an editor did beside the words of running text: it doesn't land, and the author is told where it belongs.
#include "tests/server/review/by_hand.hpp"
#include "tests/word_document.hpp"

#include <regex>

namespace folvane::gui::server {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Checks which of an editor's corrections are left for the author to make by hand, such as scene
// breaks, headings, quotations, lists and pictures that were added, cut or moved. A test sends a
// chapter out, brings a changed copy back and reads told(). An entry there gives the chapter's
// title, the text before the place, and then the old and the new form around an arrow; an empty
// side means added or cut. The larger tests then take the word changes, make the rest by hand and
// expect told() to be empty.
class ByHand : public CorrectedByHand {
protected:
    // Chapters of one file, and their copy.
    void edit(std::string const& sent, std::string const& copy)
    {
        write_book({ { storm, sent } });
        // The chapter has to go out first, because the copy is compared with what was sent.
        send();
        bring_in(retyped(copy));
    }
    // Takes away the passes, the repository and the review, but not the chapters, which the next
    // round writes over. Without this, decisions and branches of one round would reach the next
    // one in the same book.
    void start_again() const { run("rm -rf passes .git review"); }
};

// Runs each row through a whole pass: take the words, read what is told, make that by hand,
// finish. So a row checks not only the wording of the list but also that following it leads to the
// editor's structure.
TEST_F(ByHand, EachCorrectionIsToldAtItsPlace)
{
    // Each piece ends with a blank line, so that the rows can join them in any order and still get
    // separate Markdown blocks.
    std::string const boats = "Anna counted the boats.\n\n", hers = "None of them was hers.\n\n", quay = "Ben walked along the quay.\n\n", dog = "He had the dog with him.\n\n",
                      lamp = "The keeper lit the lamp.\n\n", sat = "Then he sat down to write.\n\n", sign = "* * *\n\n";
    auto const scenes = boats + hers + sign + quay + dog + sign + lamp + sat;
    std::string const rye = "## Rye\n\n", rye_text = "Rye wants a sour dough and a hot oven.\n\n", wheat = "## Wheat\n\n", wheat_text = "Wheat rises quickly, and it is best on the day.\n\n",
                      barley = "## Barley\n\nBarley makes a flat bread.\n\n";
    // The texts leave out the chapter's title, which the loop puts before both. The entries of
    // told are compared in order, so they have to come as their places follow each other in the
    // book.
    struct Case {
        std::string why, sent, copy;
        Texts told;
    };
    // In the first row the copy has three breaks where two were sent. The new one stands behind
    // the first paragraph, so the entry names "Anna counted the boats." and has nothing before the
    // arrow. A break that moves is told as one cut and one added. A section that moves is one
    // entry with its heading on both sides, at the new place: with Wheat now first in the chapter,
    // the text before it is empty.
    Case const cases[] = {
        { "a break that was added", scenes, boats + sign + hers + sign + quay + dog + sign + lamp + sat, { "One, Anna counted the boats.:  → * * *" } },
        { "one that was cut, and its equal in the next chapter", scenes + "# Two\n\n" + scenes, boats + hers + quay + dog + sign + lamp + sat + "# Two\n\n" + scenes,
            { "One, None of them was hers.: * * * → " } },
        { "one cut and one added", scenes, boats + hers + quay + dog + sign + lamp + sign + sat,
            { "One, None of them was hers.: * * * → ", "One, The keeper lit the lamp.:  → * * *" } },
        { "a scene that was moved", scenes, boats + hers + sign + lamp + sat + sign + quay + dog, { "One, None of them was hers.: * * * → ", "One, Then he sat down to write.:  → * * *" } },
        { "a section that was moved", rye + rye_text + wheat + wheat_text + barley, wheat + wheat_text + rye + rye_text + barley,
            { "One, : ## Wheat → ## Wheat" } },
        { "a section that was moved to another chapter", rye + rye_text + wheat + wheat_text + "# Two\n\n" + barley, wheat + wheat_text + "# Two\n\n" + barley + rye + rye_text,
            { "Two, Barley makes a flat bread.: ## Rye → ## Rye" } },
        { "a heading alone", rye + rye_text + boats + wheat_text + wheat + barley, rye + rye_text + wheat + boats + wheat_text + barley,
            { "One, Rye wants a sour dough and a hot oven.:  → ## Wheat", "One, Wheat rises quickly, and it is best on the day.: ## Wheat → " } },
        { "a heading that now reads like another one", "## Weat\n\n" + wheat_text + "# Two\n\n" + wheat + barley, wheat + wheat_text + "# Two\n\n" + wheat + barley, { "One, : ## Weat → ## Wheat" } },
        { "one that became running text, and the other way round", boats + rye + rye_text + "Wheat\n\n" + wheat_text, boats + "Rye\n\n" + rye_text + wheat + wheat_text,
            { "One, Anna counted the boats.: ## Rye → Rye", "One, Rye wants a sour dough and a hot oven.: Wheat → ## Wheat" } },
        { "a paragraph and the subheading below it, joined to one", boats + quay + rye + rye_text, boats + "## Ben walked along the quay. Rye\n\n" + rye_text,
            { "One, Anna counted the boats.: ## Rye → ## Ben walked along the quay. Rye" } },
        { "two paragraphs that were joined to a subheading", boats + quay + dog + hers, boats + "## Ben walked along the quay. He had the dog with him.\n\n" + hers,
            { "One, Anna counted the boats.:  → ## Ben walked along the quay. He had the dog with him." } },
        { "one of another level", rye + rye_text + wheat + wheat_text, rye + rye_text + "### Wheat\n\n" + wheat_text, { "One, Rye wants a sour dough and a hot oven.: ## Wheat → ### Wheat" } },
        { "one that was moved past a break", boats + rye + sign + quay, boats + sign + rye + quay, { "One, Anna counted the boats.: ## Rye → ", "One, Anna counted the boats.:  → ## Rye" } },
        { "a new section", rye + rye_text + barley, rye + rye_text + wheat + wheat_text + barley, { "One, Rye wants a sour dough and a hot oven.:  → ## Wheat" } },
        { "a quotation that was moved", boats + "> Good night.\n\n" + hers + quay + dog, boats + hers + quay + "> Good night.\n\n" + dog,
            { "One, Anna counted the boats.: > Good night. → ", "One, Ben walked along the quay.:  → > Good night." } },
        { "a break behind a new quotation and before another break", boats + sign + quay, boats + "> Good night.\n\n" + sign + sign + quay,
            { "One, Anna counted the boats.:  → > Good night.", "One, Good night.:  → * * *" } },
        { "a list behind a heading", rye + "- Flour\n- Salt\n\n" + rye_text + boats, rye + "- Flour\n- Sea salt\n\n" + rye_text + boats, { "One, Rye: - Flour\n- Salt → - Flour\n- Sea salt" } },
        { "a break within a paragraph that was parted", "It rained all day on the hills. Nobody went out but the boy with the dog.\n\n" + boats,
            "It rained all day on the hills.\n\n" + sign + "Nobody went out but the boy with the dog.\n\n" + boats, { "One, It rained all day on the hills.:  → * * *" } },
    };
    for (auto const& [why, sent_text, copy, expected] : cases) {
        edit("# One\n\n" + sent_text, "# One\n\n" + copy);
        // The words are taken first, so that told() has to name its places in a chapter that
        // already holds them.
        take_all();
        EXPECT_EQ(told(), expected) << why;
        make_all_by_hand();
        // Outlines are compared, not the files' bytes. What the words brought and what was made by
        // hand must together give the blocks of the editor's copy.
        EXPECT_EQ(chapter::outline(import::markdown::read(read(storm))), chapter::outline(import::markdown::read("# One\n\n" + copy))) << why;
        // The list is worked out against the chapter as it is now: once the author has made a
        // correction, its entry has to go without being ticked off.
        EXPECT_THAT(told(), IsEmpty()) << why;
        EXPECT_EQ(refusal(finish()), "") << why;
        // The finished pass keeps a list of its own, read through another request. It has to agree
        // that nothing is left to do.
        EXPECT_THAT(get("/api/pass", "name=copyedit")["by_hand"], IsEmpty()) << why;
        start_again();
    }
}

// The paragraph between the steps parts the list, so the second step is a list of its own that
// starts at 2. The entry has to keep that number and not count from 1 again.
TEST_F(ByHand, AStepIsToldAsItsChapterHasIt)
{
    edit("# One\n\n1. Mix it.\n\nIt is wet.\n\n2. Knead it.\n", "# One\n\n1. Mix it.\n\nIt is wet.\n\n2. Bake it.\n");
    EXPECT_THAT(told(), ElementsAre("One, It is wet.: 2. Knead it. → 2. Bake it."));
}

// Other programs save them as running text.
TEST_F(ByHand, SmallSubheadingsMayComeBackWithoutTheirStyle)
{
    // A heading of the fourth level that comes back as plain text is not told. One of the second
    // level is, as the row with "## Rye → Rye" in EachCorrectionIsToldAtItsPlace shows.
    edit("# One\n\n#### Rye\n\nRye wants a hot oven.\n", "# One\n\nRye\n\nRye wants a hot oven.\n");
    EXPECT_THAT(told(), IsEmpty());
}

// The list and the cards have to agree on what was moved: the words, or what they passed.
TEST_F(ByHand, PlacesAreThoseOfTheBookAsItWasAnsweredAndWritten)
{
    std::string const boats = "Anna counted the boats.\n\n", hers = "None of them was hers.\n\n", quay = "Ben walked along the quay.\n\n", sign = "* * *\n\n", night = "> Good night.\n\n",
                      morning = "> Good morning.\n\n", rain = "It rained all day on the hills.\n\n", dog = "Nobody went out but the boy with the dog.\n\n", list = "- Flour\n\n", fog = "Fog.\n\n";
    // A row has up to four states of one chapter: sent goes out, first comes back and is taken,
    // mine replaces the author's file unless it is empty, and copy comes back last. The list is
    // read after that, so its places must fit a book that has moved on since it was sent.
    struct Case {
        std::string why, sent, first, mine, copy; // the first copy is taken, then the author writes
        Texts told;
    };
    // Places are named by the words that the book has now. Where the author turned "Anna counted
    // the boats." into "Fog.", a list that the editor put behind the old paragraph is told behind
    // "Fog.". Where the author cut the paragraph before it, the place falls back to the one before
    // that: with the quay gone, the list is told behind the boats.
    Case const cases[] = {
        { "a quotation moved past two paragraphs that had been reworded", boats + hers + night + quay, "Anna counted all the boats.\n\nNone of them was really hers.\n\n" + night + quay, "",
            night + "Anna counted all the boats.\n\nNone of them was really hers.\n\n" + quay, { "One, :  → > Good night.", "One, None of them was really hers.: > Good night. → " } },
        { "one between the halves of a paragraph that had been parted", "It rained all day on the hills. " + dog + boats, rain + dog + boats, "", rain + night + dog + boats,
            { "One, It rained all day on the hills.:  → > Good night." } },
        { "a paragraph moved past a break, and another break", boats + hers + sign + quay, boats + sign + sign + hers + quay, "", boats + sign + sign + hers + quay,
            { "One, Anna counted the boats.:  → * * *" } },
        { "two quotations that changed places", night + morning + boats, night + morning + boats, "", morning + night + boats, { "One, : > Good night. → ", "One, Good morning.:  → > Good night." } },
        { "italics and a subheading in what had been taken", boats + hers + quay, "Anna counted all the boats.\n\nNone was hers.\n\n" + quay, "",
            "Anna counted *all* the boats.\n\n## None was hers.\n\n" + quay, { "One, : Anna counted all the boats. → Anna counted *all* the boats.", "One, Anna counted all the boats.: None was hers. → ## None was hers." } },
        { "a list that two paragraphs were put before, and another in its old place", boats + list + hers + quay + rain, boats + list + hers + quay + rain, "", boats + "- Salt\n\n" + hers + quay + list + rain,
            { "One, Anna counted the boats.: - Flour → ", "One, Anna counted the boats.:  → - Salt", "One, Ben walked along the quay.:  → - Flour" } },
        { "behind words that the author has rewritten", boats + quay, boats + quay, fog + quay, boats + list + quay, { "One, Fog.:  → - Flour" } },
        { "a quotation that the author has moved all words around", boats + night + quay + rain + dog, boats + night + quay + rain + dog, night + fog + dog + rain + boats, boats + morning + quay + rain + dog,
            { "One, : > Good night. → > Good morning." } },
        { "and one that the editor cut", boats + night + quay + rain + dog, boats + night + quay + rain + dog, night + fog + dog + rain + boats, boats + quay + rain + dog, { "One, : > Good night. → " } },
        { "a break that both cut, and the author's own in another chapter", boats + sign + quay + "# Two\n\n" + rain + dog, boats + sign + quay + "# Two\n\n" + rain + dog,
            boats + quay + "# Two\n\n" + rain + sign + dog, boats + quay + "# Two\n\n" + rain + dog, {} },
        { "behind words that the author has cut, before a heading", boats + quay + "## Rye\n\n" + rain, boats + quay + "## Rye\n\n" + rain, boats + "## Rye\n\n" + rain, boats + quay + list + "## Rye\n\n" + rain,
            { "One, Anna counted the boats.:  → - Flour" } },
        { "behind words that the author has rewritten, with others moved behind them", boats + dog + quay + rain, boats + dog + quay + rain, boats + fog + rain + quay, boats + dog + list + quay + rain,
            { "One, Fog.:  → - Flour" } },
        { "behind a break that follows such words", boats + sign + quay, boats + sign + quay, fog + sign + quay, boats + sign + list + quay, { "One, Fog.:  → - Flour" } },
    };
    for (auto const& [why, sent_text, first, mine, copy, expected] : cases) {
        edit("# One\n\n" + sent_text, "# One\n\n" + first);
        // This makes the first copy's words the book's own, so that the second copy is read
        // against a chapter that differs from the one sent.
        take_all();
        // The author's text has to be written after the first copy is taken and before the second
        // arrives; otherwise taking would change it, or the second copy would not meet it.
        if (!mine.empty())
            book.write(storm, "# One\n\n" + mine);
        bring_in(retyped("# One\n\n" + copy), "", "same");
        EXPECT_EQ(told(), expected) << why;
        make_all_by_hand();
        EXPECT_THAT(told(), IsEmpty()) << why;
        // With text of the author's own the chapter is meant to differ from the copy, so the
        // outlines can be compared only in rows without it. The empty list is checked for both.
        if (mine.empty()) {
            EXPECT_EQ(chapter::outline(import::markdown::read(read(storm))), chapter::outline(import::markdown::read("# One\n\n" + copy))) << why;
        }
        start_again();
    }
}

// The joined line is much closer to the paragraph than to the heading, so it is paired with the
// paragraph and differs from it by one word. That change can be taken like any other, and only the
// heading is left to the author.
TEST_F(ByHand, AParagraphThatRanIntoItsHeadingKeepsItsWords)
{
    std::string const rye = "Rye wants a sour dough and a hot oven.", wheat = "\n\nWheat rises quickly, and it is best on the day.\n";
    edit("# One\n\n## Rye\n\n" + rye + wheat, "# One\n\n## Rye " + rye + wheat);
    EXPECT_THAT(changes(), ElementsAre(rye + " → Rye " + rye));
    take_all();
    // After the change is taken the paragraph begins with "Rye" itself, and the old heading still
    // stands above it. It is told as cut, directly below the chapter's title, so the text before
    // it is empty.
    EXPECT_THAT(told(), ElementsAre("One, : ## Rye → "));
}

// With “track changes” a word processor leaves the cut paragraph in the document, and gives its style to the one below.
TEST_F(ByHand, WhatStandsBelowACutParagraphStaysWhatItWas)
{
    // A paragraph whose words and whose paragraph mark are both marked as deleted. STYLE is filled
    // in below, and the string ends inside the deleted text, so whoever uses it adds the words and
    // the closing tags.
    std::string const cut = R"(<w:p><w:pPr>STYLE<w:rPr><w:del w:id="9" w:author="Mara" w:date="2026-12-01T10:00:00Z"/></w:rPr></w:pPr><w:del w:id="9" w:author="Mara" w:date="2026-12-01T10:00:00Z"><w:r><w:delText>)";
    std::string const heading = R"(<w:pStyle w:val="Heading2"/>)";
    write_book({ { storm, "# Bread\n\n## Rye\n\nRye wants a hot oven.\n\nIt keeps for a week.\n\n## Wheat\n\nWheat rises quickly.\n" } });
    // The first round cuts a plain paragraph above a heading, the second a heading above a plain
    // paragraph. So the style is lost in one and wrongly gained in the other.
    for (auto const is_heading : { false, true }) {
        send();
        auto members = members_of(document());
        auto& body = members["word/document.xml"];
        // Finds the paragraph whose run holds exactly these words and returns its offset and
        // length; the 6 is the length of the closing tag. The search looks for the words between
        // two tags, so "Wheat" does not match "Wheat rises quickly.".
        auto const paragraph_with = [&](std::string const& words) {
            auto const at = body.find(">" + words + "<");
            auto const first = body.rfind("<w:p>", at);
            return std::pair(first, body.find("</w:p>", at) + 6 - first);
        };
        std::string const gone = is_heading ? "Wheat" : "It keeps for a week.", below = is_heading ? "Wheat rises quickly." : "Wheat";
        auto const [at, size] = paragraph_with(gone);
        body.replace(at, size, replace_all(cut, "STYLE", is_heading ? heading : "") + gone + "</w:delText></w:r></w:del></w:p>");
        // This is looked up only after the first replacement, which changes the length of the text
        // and would make an earlier offset point to the wrong place.
        auto const [next, size_of_next] = paragraph_with(below);
        // The paragraph below gets the style of the one that was cut: none for the heading
        // "Wheat", and the heading's for "Wheat rises quickly.".
        body.replace(next, size_of_next, "<w:p><w:pPr>" + (is_heading ? heading : "") + "</w:pPr><w:r><w:t>" + below + "</w:t></w:r></w:p>");
        bring_in(word::archive(members));
        // A plain paragraph that was cut is a change of words and comes as a card, while a cut
        // heading is told. In neither round may the paragraph below appear, though its style in
        // the document is no longer the one sent.
        EXPECT_EQ(changes(), is_heading ? Texts {} : Texts { "It keeps for a week. → " });
        EXPECT_EQ(told(), is_heading ? Texts { "Bread, It keeps for a week.: ## Wheat → " } : Texts {});
        start_again();
    }
}

// The book's typography makes the marks of a printed book, whoever typed which.
TEST_F(ByHand, StraightQuotationMarksAreNoCorrection)
{
    // Title, speech with italics, a dash before an opening mark, an apostrophe at the start of a
    // word, an ellipsis and a quotation: places where a straight mark has to be turned the right
    // way again.
    std::string const quotes = "# “Ben’s” Boat\n\n“It’s the *Marie*,” said the old man—“’tis her…”\n\n> “No,” said Anna.\n\n";
    write_book({ { storm, quotes + "“Is it?” asked Ben.\n" } });
    send();
    auto members = members_of(document());
    auto& body = members["word/document.xml"];
    // One real correction, in the last paragraph, shows that the copy is read at all. Everything
    // before it must come out as it was.
    body = replace_all(body, "Is it?", "Is it now?");
    // The marks are replaced in the document's XML, where the double one is written as an entity.
    // Both printed double marks become the same straight one, so which side it belongs to has to
    // be found again from the text.
    for (auto const& [printed, mark] : { std::pair("“", "&quot;"), { "”", "&quot;" }, { "’", "'" } })
        body = replace_all(body, printed, mark);
    bring_in(word::archive(members));
    // The card shows printed marks on both sides, although the copy holds straight ones, so the
    // only difference left is the added word.
    EXPECT_EQ(changes(), (Texts { "“Is it?” asked Ben. → “Is it now?” asked Ben." }));
    EXPECT_THAT(told(), IsEmpty());
    EXPECT_THAT(on_line(storm), testing::StartsWith(quotes));
}

// The same document that went out is brought back, so whatever is reported would come from the
// writing and reading alone.
TEST_F(ByHand, APictureBesideANoteOrTextIsNoCorrection)
{
    book.write("map.svg", R"(<svg xmlns="http://www.w3.org/2000/svg" width="300" height="200"><rect width="90" height="90"/></svg>)"); // higher than a line
    // The note hangs on the caption, on the picture, or on text that follows in the same
    // paragraph.
    for (std::string const picture : { "![The wall[^1]](../map.svg)", "![The wall](../map.svg)[^1]", "![The wall](../map.svg)\nIt was high.[^1]" }) {
        write_book({ { storm, "# Dam\n\nIt was built in 1903.\n\n" + picture + "\n\nNobody fell from it.\n\n[^1]: Photograph: town archive.\n" } });
        send();
        // Word measures drawings in units of 914400 to the inch, so 5486400 is a width of 6
        // inches. Text or a note beside the picture must not shrink it to the size of a picture
        // within a line.
        EXPECT_THAT(members_of(document())["word/document.xml"], testing::HasSubstr("cx=\"5486400\"")) << "as wide as the text, in " << picture;
        bring_in(document());
        EXPECT_THAT(changes(), IsEmpty()) << picture;
        EXPECT_THAT(told(), IsEmpty()) << picture;
        start_again();
    }
}

// The first chapter is a picture without a title or any words, and the copies don't have it. There
// is nothing in it that a copy could be seen to lack, so it must not be told.
TEST_F(ByHand, APageWithoutWordsIsMissingInNoCopy)
{
    std::string const one = "# One\n\nAnna counted the boats along the quay until she was tired.\n", two = "\n# Two\n\nBen walked along the quay with his dog and said nothing.\n";
    struct Case {
        std::string sent;
        Texts copies;
    };
    // The first row brings two versions of the same chapter into one pass, the second brings two
    // chapters in a file each. In the second, neither copy holds the whole book, and still nothing
    // is to be told.
    for (auto const& [sent_text, copies] : { Case { one, { replace_all(one, "Anna", "Clara"), replace_all(one, "Anna", "Dora") } }, Case { one + two, { one, two } } }) {
        write_book({ { "manuscript/0-map.md", "![](map.png)\n" }, { storm, sent_text } });
        book.write("manuscript/map.png", files::read("tests/data/pictures/opaque.png").value());
        send();
        for (auto const& copy : copies)
            bring_in(retyped(copy), "", "same");
        EXPECT_THAT(told(), IsEmpty()) << copies[0];
        start_again();
    }
}

// Pictures have no words to find them by, so they are placed by the paragraphs around them. The
// rows part what has to be told from what only looks like a change because those paragraphs were
// moved, cut or reworded.
TEST_F(ByHand, PicturesWithoutWordsAreToldAtTheirPlaces)
{
    // No file is ever written for missing.png. The table holds the same two pictures as the rows
    // use on their own, so that a picture in a cell could be mistaken for one that stands between
    // paragraphs.
    std::string const boats = "Anna counted the boats.\n\n", quay = "Ben walked along the quay.\n\n", lamp = "The keeper lit the lamp.\n\n", sat = "Then he sat down to write.\n\n",
                      map = "![](map.png)\n\n", tower = "![](tower.png)\n\n", missing = "![](missing.png)\n\n", titled = "![The old ferry](map.png)\n\n", two = "# Two\n\n", plan = "![](plan.svg)\n\n",
                      nameless = "# {#nameless}\n\n", table = "| Sea | Land |\n|---|---|\n| ![](map.png) | ![](tower.png) |\n\n";
    struct Case {
        std::string why, sent, copy;
        Texts told = {};
    };
    // A picture that the sent chapter did not hold is told as image1.png, while one that only
    // moved keeps the name it has in the book. A picture that passes one paragraph is not told,
    // since the paragraph may as well have passed the picture, and that move is one of words. If
    // it passes two, it is told as cut and added.
    Case const cases[] = {
        { "added", boats + quay + lamp, boats + quay + map + lamp, { "One, Ben walked along the quay.:  → ![](image1.png)" } },
        { "added behind a heading and at the end", "## Rye\n\n" + boats + map + quay, "## Rye\n\n" + tower + boats + map + quay + tower, { "One, Rye:  → ![](image1.png)", "One, Ben walked along the quay.:  → ![](image1.png)" } },
        { "cut, with its equal in the next chapter", boats + map + quay + two + lamp + map + sat, boats + quay + two + lamp + map + sat, { "One, Anna counted the boats.: ![](map.png) → " } },
        { "the first of two that stand together cut", boats + tower + map + quay, boats + map + quay, { "One, Anna counted the boats.: ![](tower.png) → " } },
        { "cut with its caption", boats + titled + quay, boats + quay, { "One, Anna counted the boats.: ![The old ferry](map.png) → " } },
        { "a drawing", boats + plan + quay, boats + quay, { "One, Anna counted the boats.: ![](plan.svg) → " } },
        { "with others in a table, before a chapter without a title", table + boats + map + quay + nameless + lamp, table + boats + quay + nameless + lamp, { "One, Anna counted the boats.: ![](map.png) → " } },
        { "moved across a paragraph, which counts as the one that was moved", boats + map + quay + lamp + sat, boats + quay + map + lamp + sat },
        { "moved across two", boats + map + quay + lamp + tower + sat, boats + quay + lamp + tower + map + sat, { "One, Anna counted the boats.: ![](map.png) → ", "One, The keeper lit the lamp.:  → ![](map.png)" } },
        { "a new one before a paragraph that was moved there", boats + quay + map + lamp, quay + tower + boats + map + lamp, { "One, Ben walked along the quay.:  → ![](image1.png)" } },
        { "two that stayed where paragraphs changed places", boats + tower + quay + map + lamp, quay + tower + boats + map + lamp },
        { "moved between the halves of a paragraph", "It rained all day on the hills. Nobody went out but the boy with the dog.\n\n" + boats + quay + map + lamp,
            "It rained all day on the hills.\n\n" + map + "Nobody went out but the boy with the dog.\n\n" + boats + quay + lamp,
            { "One, It rained all day on the hills.:  → ![](map.png)", "One, Ben walked along the quay.: ![](map.png) → " } },
        { "another one in its place", boats + map + quay, boats + tower + quay },
        { "one that never went out, beside another", boats + missing + map + quay + titled, boats + map + quay + titled },
        { "words around them that were cut, added and reworded", boats + map + quay + tower + lamp + titled, "Anna counted all the boats.\n\n" + map + sat + tower + lamp + titled },
        { "below a title, at a chapter's end, and in a list", map + boats + tower + two + map + quay + "- ![](tower.png)\n- Salt\n\n", map + boats + tower + two + map + quay + "- ![](tower.png)\n- Salt\n\n" },
    };
    for (auto const& [why, sent_text, copy, expected] : cases) {
        write_book({ { storm, "# One\n\n" + sent_text } });
        for (auto const* folder : { "", "manuscript/" }) { // the editor's text names them from the book's folder
            book.write(std::string(folder) + "map.png", files::read("tests/data/pictures/opaque.png").value());
            book.write(std::string(folder) + "tower.png", files::read("tests/data/pictures/palette.png").value());
            book.write(std::string(folder) + "plan.svg", R"(<svg xmlns="http://www.w3.org/2000/svg" width="40" height="40"><rect width="30" height="30"/></svg>)");
        }
        send();
        bring_in(retyped("# One\n\n" + copy));
        take_all();
        EXPECT_EQ(told(), expected) << why;
        make_all_by_hand();
        // The same picture can have one name in the book and another in the copy, so each PNG name
        // becomes "picture" before the outlines are compared. Number, place and captions still
        // count.
        auto const shown = [](std::string const& text) { return std::regex_replace(chapter::outline(import::markdown::read(text)), std::regex("[a-z0-9]+\\.png"), "picture"); };
        // A picture whose file is missing never reached the editor. Its line stays in the book
        // while the copy has none, so these two outlines have to differ.
        if (!sent_text.contains(missing)) {
            EXPECT_EQ(shown(read(storm)), shown("# One\n\n" + copy)) << why;
        }
        // An added picture must count as done under whatever name the author gives it. If the list
        // looked for the name it had told, the entry would return here.
        book.write(storm, std::regex_replace(read(storm), std::regex("image1"), "harbour")); // the author's own name for it
        EXPECT_THAT(told(), IsEmpty()) << why;
        start_again();
    }
}

// The whole book is saved by LibreOffice without a correction, so a difference in how the pictures
// are stored must not be told.
TEST_F(ByHand, PicturesThatAnotherProgramSavedAreNoCorrection)
{
    write_everything();
    send();
    bring_in(saved_by_libreoffice());
    EXPECT_THAT(told(), IsEmpty());
}

// The title of the second chapter is gone but its words are there. That is one joined chapter in
// the plan, and the lost title must not be told a second time as a heading to cut.
TEST_F(ByHand, ChaptersThatWereJoinedAreNoCorrection)
{
    std::string const one = "# One\n\nAnna counted the boats along the quay.\n\n", two = "Ben walked home with his old dog at noon.\n";
    edit(one + "# Two\n\n" + two, one + two);
    EXPECT_EQ(get("/api/review/plan")["plan"]["joined"].size(), 1);
    EXPECT_THAT(told(), IsEmpty());
}

// Words can't be taken where either end of their way is a Word document.
TEST_F(ByHand, WhatMovesFromOrToAWordChapterIsToldAtBothEnds)
{
    std::string const boats = "Anna counted the boats along the quay.", home = "Ben walked home with his old dog at noon.", lamp = "The keeper lit the lamp in his tower.", sat = "Then he sat down to write a long letter.";
    auto const copy = [](Texts const& one, Texts const& two) { return "# One\n\n" + join(one, "\n\n") + "\n\n# Two\n\n" + join(two, "\n\n"); };
    struct Case {
        std::string copy;
        Texts told;
    };
    // Even a reworded paragraph is told in the Word chapter. One that moves between the chapters
    // gives two entries, cut in one and added in the other, whichever of them is the Word
    // document. In the last row it lands between the halves of a parted paragraph, and the entry
    // replaces that paragraph with all three pieces at once.
    Case const cases[] = {
        { copy({ "Anna counted the ships along the quay.", home }, { lamp, sat }), { "One, : " + boats + " → Anna counted the ships along the quay." } },
        { copy({ home }, { lamp, boats, sat }), { "One, : " + boats + " → ", "Two, " + lamp + ":  → " + boats } },
        { copy({ boats, lamp, home }, { sat }), { "One, " + boats + ":  → " + lamp, "Two, : " + lamp + " → " } },
        { copy({ home }, { "The keeper lit the lamp.", boats, "In his tower.", sat }),
            { "One, : " + boats + " → ", "Two, : " + lamp + " → The keeper lit the lamp.\n\n" + boats + "\n\nIn his tower." } },
    };
    for (auto const& [editors, expected] : cases) {
        write_book({ { "manuscript/1.docx", word::document(word::heading("One") + word::line(boats) + word::line(home)) }, { "manuscript/2.md", "# Two\n\n" + lamp + "\n\n" + sat + "\n" } },
            "order = [\"1.docx\"]\n");
        send();
        bring_in(retyped(editors));
        // The order of entries from different chapters is left open here.
        EXPECT_THAT(told(), testing::UnorderedElementsAreArray(expected));
        start_again();
    }
}

// The author may let that chapter leave, and with it what the editor wanted to keep.
TEST_F(ByHand, WhatAnEditorKeptOfAChapterThatTheyCutIsTold)
{
    // The chapters share the beginnings of their eight steps and differ in how these end. They are
    // alike enough to be confused, yet no step is the same in two of them.
    auto const chapter = [](std::string const& title, std::string const& what) {
        Texts texts { "# " + title };
        for (auto const* how : { "Knead it until your arms hurt", "Whisk two eggs", "Fold in the sugar", "Butter a tin", "Wait for an hour or so", "Heat the oven", "Beat the cream", "Serve it warm" })
            texts.push_back(std::string(how) + ", and think of the " + what + ".");
        return texts;
    };
    auto bread = chapter("Bread", "rye that grew behind the barn"), cake = chapter("Cake", "plums nobody picked");
    auto const pie = chapter("Pie", "apples from Norway");
    std::string const cool = "Let it cool on a rack, and keep the dog away from it."; // in several
    bread.push_back(cool);
    // The title is at index 0, so the sentence comes behind three steps, and cake[3] remains "Fold
    // in the sugar", which stands in this chapter alone.
    cake.insert(cake.begin() + 4, cool);
    auto const text = [](Texts const& paragraphs) { return join(paragraphs, "\n\n") + "\n"; };
    // The first sentence is the cake's own, the second also ends the chapter on bread. Each is
    // tried with the cut chapter leaving the book and staying in it.
    for (auto const& kept : { cake[3], cool }) {
        for (auto const leaves : { false, true }) {
            write_book({ { "manuscript/1.md", text(bread) }, { "manuscript/2.md", text(cake) }, { "manuscript/3.md", text(pie) } });
            send();
            auto copy = pie;
            // Index 5 is behind "Butter a tin", which is pie[4], the paragraph that the entry
            // names as its place.
            copy.insert(copy.begin() + 5, kept);
            bring_in(retyped(text(bread) + "\n" + text(copy)));
            EXPECT_THAT(changes(), IsEmpty());
            // The cake's own sentence is told as moved, with the same words on both sides. The
            // shared one still stands in the bread chapter, so it has nothing before the arrow.
            EXPECT_THAT(told(), ElementsAre("Pie, " + pie[4] + ": " + (kept == cool ? "" : kept) + " → " + kept));
            EXPECT_EQ(refusal(finish(say_of_missing(leaves ? "theirs" : "mine"))), "");
            EXPECT_EQ(titles(), leaves ? "Bread, Pie" : "Bread, Cake, Pie");
            auto const since = get("/api/pass", "name=copyedit")["by_hand"];
            ASSERT_EQ(since.size(), 1) << since;
            // Words stand before the arrow only if there is still a place to cut them from. Once
            // the chapter has left, the sentence is simply one to add.
            EXPECT_EQ(since[0]["before"], leaves || kept == cool ? "" : kept);
            EXPECT_EQ(since[0]["after"], kept);
            if (leaves) {
                // The sentence is put at the chapter's end and not behind pie[4], and the cake's
                // own has one word changed. Both still count as done, so neither the exact place
                // nor the exact words are required.
                book.write("manuscript/3.md", text(pie) + "\n" + replace_all(kept, "plums", "cherries") + "\n"); // done, and perhaps reworded
                EXPECT_EQ(get("/api/pass", "name=copyedit")["by_hand"].size(), 0);
            }
            start_again();
        }
    }
}
}
}
