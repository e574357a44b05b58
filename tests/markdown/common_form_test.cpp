/*
 * Asks says_the_same whether two lists of blocks differ in anything that a reader would notice.
 * Short helpers build the blocks, and two tables of pairs draw the line from both sides:
 * differences in how a text is written down are forgiven, differences in what it says are not.
 * Several pairs in one table have a near twin in the other. The last test uses first_difference to
 * learn where two lists part.
 */
#include "folvane/chapter.hpp"

#include <gtest/gtest.h>

namespace folvane::chapter {
namespace {

ir::Inline str(std::string text) { return { ir::Str { std::move(text) } }; }
ir::Inlines words(std::string text) { return { str(std::move(text)) }; }
ir::Block para(ir::Inlines c) { return { ir::Para { .c = std::move(c) } }; }
// Beside the form for Inlines, this makes a bare para({}) ambiguous, so an empty paragraph is
// written para("") or para(ir::Inlines {}).
ir::Block para(std::string text) { return para(words(std::move(text))); }
ir::Inline note(std::string text) { return { ir::Note { { para(std::move(text)) } } }; }
ir::Inline emph(ir::Inlines c) { return { ir::Emph { std::move(c) } }; }
ir::Inline strong(ir::Inlines c) { return { ir::Strong { std::move(c) } }; }
ir::Block table(ir::Row header, std::vector<ir::Row> rows) { return { ir::Table { std::move(header), std::move(rows) } }; }

// Between two paragraphs this break counts, but next to a page break it is forgiven.
ir::Block const blank { ir::SceneBreak { "blank" } };

struct Pair {
    std::string_view why;
    ir::Blocks left, right;
};

// Styles are compared by the words they cover, not by their nesting: in the first pair "a" is
// strong and emphasised and "b" is strong on both sides. A blank where a style ends may belong to
// either side. Typed marks count as what they stand for: "* * *" is a scene break, and the
// paragraphs "{#t}" and "Table: C" after a table become its id and caption.
TEST(SaysTheSame, ForgivesWhatNobodyReads)
{
    // Some pairs differ in more than their why says. The heading starts with 1 on one side and 0
    // on the other, so that number is forgiven too. Of the "c x" that goes with the code, only "c"
    // counts.
    Pair const pairs[] = {
        { "nesting and splitting of styles", { para({ strong({ emph(words("a")) }), strong(words("b")) }) }, { para({ emph({ strong(words("a")) }), strong({ str(""), str("b") }) }) } },
        { "a line feed, and blanks at the ends", { para(" a\nb ") }, { para("a b") } },
        { "a tied abbreviation, also across styles", { para({ str("Mr. Smith, "), emph(words("Dr. X")) }) }, { para({ str("Mr.\u00A0Smith, "), emph(words("Dr.\u00A0X")) }) } },
        { "the style of a blank between two styles", { para({ emph(words("a ")), str("b") }) }, { para({ emph(words("a")), str(" b") }) } },
        { "styles around a note, and a break at the end", { para({ str("a"), emph({ note("b") }), { ir::Break {} } }) }, { para({ str("a"), note("b") }) } },
        { "a break in a heading", { { ir::Heading { 1, { str("a"), { ir::Break {} }, str("b") } } } }, { { ir::Heading { 0, words("a b") } } } },
        { "empty things", { para(""), { ir::BlockQuote { { para(" ") } } }, { ir::List { .items = { {} } } }, { ir::Messages { { { "", {} } } } }, para("a") }, { para("a") } },
        { "roles", { { ir::Para { "first", words("a") } } }, { para("a") } },
        { "a lone picture", { para({ { ir::InlineImage { "a.png", "b" } } }) }, { { ir::Image { "a.png", "b", {}, words("b") } } } },
        { "typed scene breaks", { para("* * *") }, { { ir::SceneBreak {} } } },
        { "a blank break beside anything but paragraphs", { para("a"), blank, { ir::PageBreak {} } }, { para("a"), { ir::PageBreak {} } } },
        { "a typed source of a quotation", { { ir::BlockQuote { { para("a"), para("-- Anna") } } } }, { { ir::BlockQuote { { para("a") }, words("Anna") } } } },
        { "typed constructs", { table({}, { { { para("a") } } }), para("{#t}"), para("Table: C") }, { { ir::Table { {}, { { { para("a") } } }, {}, words("C"), "t" } } } },
        { "an empty paragraph in an aside", { { ir::Aside { "note", {}, { para("a"), para(ir::Inlines {}), para("b") } } } }, { { ir::Aside { "note", {}, { para("a"), blank, para("b") } } } } },
        { "the end of code", { { ir::Code { "a\n\n", "c x" } } }, { { ir::Code { "a", "c" } } } },
        { "empty cells at the end", { { ir::Table { { {}, {} }, { { { para("a") }, {} } }, { { "left", "left" } } } } }, { table({}, { { { para("a") } } }) } },
        { "a speaker who was typed before the words", { { ir::Messages { { { "Anna", words("a") } } } } }, { { ir::Messages { { { "", words("Anna: a") } } } } } },
        { "an empty title, and the start of bullets", { { ir::Aside { "note", ir::Inlines {}, {} } }, { ir::List { false, 7, { { para("a") } } } } }, { { ir::Aside { "note", {}, {} } }, { ir::List { false, 1, { { para("a") } } } } } },
    };
    for (auto const& [why, left, right] : pairs) {
        EXPECT_TRUE(says_the_same(left, right)) << why;
        // Asked both ways, since the typed or untidy form may be on either side.
        EXPECT_TRUE(says_the_same(right, left)) << why;
    }
}

TEST(SaysTheSame, CountsEverythingElse)
{
    // These mark where the forgiveness above ends. A no-break space equals a blank behind "Mr."
    // but not between "a" and "b". "Anna: a" names a speaker, "Dr. Watson: a" doesn't. Empty cells
    // at the end are dropped, but one between "a" and "b" holds its column. A list's start counts
    // for numbers, not for bullets. A plain blank between two emphasised words differs from an
    // emphasised one, because the style goes on behind it.
    Pair const pairs[] = {
        { "a missing word", { para("a b") }, { para("a") } },
        { "a missing note, and other words in one", { para({ str("a"), note("b") }) }, { para("a") } },
        { "other words in a note", { para({ str("a"), note("b") }) }, { para({ str("a"), note("c") }) } },
        { "two swapped paragraphs", { para("a"), para("b") }, { para("b"), para("a") } },
        { "small capitals", { para({ { ir::SmallCaps { words("a") } } }) }, { para("a") } },
        { "a style on a word", { para({ emph(words("a b")) }) }, { para({ emph(words("a")), str(" b") }) } },
        { "a blank in a style that goes on", { para({ emph(words("a b")) }) }, { para({ emph(words("a")), str(" "), emph(words("b")) }) } },
        { "another address", { para({ { ir::Link { "a", words("x") } } }) }, { para({ { ir::Link { "b", words("x") } } }) } },
        { "white space within code and between words", { para({ { ir::Mono { words("a  b") } } }) }, { para({ { ir::Mono { words("a b") } } }) } },
        { "a no-break space without an abbreviation", { para("a\u00A0b") }, { para("a b") } },
        { "a break in a line", { para({ str("a"), { ir::Break {} }, str("b") }) }, { para("a b") } },
        { "the indentation of verse", { { ir::Verse { { words("  a") } } } }, { { ir::Verse { { words("a") } } } } },
        { "an empty item, and an empty cell between others", { { ir::List { .items = { { para("a") }, {} } } } }, { { ir::List { .items = { { para("a") } } } } } },
        { "an empty cell between others", { table({}, { { { para("a") }, {}, { para("b") } } }) }, { table({}, { { { para("a") }, { para("b") } } }) } },
        { "a blank break between paragraphs", { para("a"), blank, para("b") }, { para("a"), para("b") } },
        { "two styles of scene breaks", { para("§") }, { para("———") } },
        { "a picture's caption", { { ir::Image { "a", "b", {}, words("c") } } }, { { ir::Image { "a", "b", {}, words("b") } } } },
        { "a caption typed elsewhere", { para("a"), para("Table: b") }, { para("a") } },
        { "lines of code", { { ir::Code { "a\nb" } } }, { { ir::Code { "a b" } } } },
        { "alignment", { { ir::Table { { { para("a") } }, {}, { { "right" } } } } }, { { ir::Table { { { para("a") } }, {} } } } },
        { "who speaks", { { ir::Messages { { { "A", words("b") } } } } }, { { ir::Messages { { { "B", words("b") } } } } } },
        { "words that look like a speaker", { { ir::Messages { { { "Dr. Watson", words("a") } } } } }, { { ir::Messages { { { "", words("Dr. Watson: a") } } } } } },
        { "a link within another", { para({ { ir::Link { "a", { str("b "), { ir::Link { "c", words("d") } } } } } }) }, { para({ { ir::Link { "a", words("b d") } } }) } },
        { "where a picture leads", { para({ { ir::Link { "a", { { ir::InlineImage { "b", "c" } } } } } }) }, { para({ { ir::InlineImage { "b", "c" } } }) } },
        { "the start of numbers", { { ir::List { true, 2, { { para("a") } } } } }, { { ir::List { true, 1, { { para("a") } } } } } },
        { "attributes of headings", { { ir::Heading { 1, words("a"), "x" } } }, { { ir::Heading { 1, words("a") } } } },
    };
    for (auto const& [why, left, right] : pairs) {
        EXPECT_FALSE(says_the_same(left, right)) << why;
        EXPECT_FALSE(says_the_same(right, left)) << why;
    }
}

TEST(SaysTheSame, NamesTheFirstDifference)
{
    // The empty paragraph is skipped in comparing but still counts in the index, so "a" is 1 and
    // "b" is 2.
    ir::Blocks const left { para(""), para("a"), para("b") };
    EXPECT_EQ(first_difference(left, { para("a"), para("b") }), std::nullopt);
    // The result is the place of "b" on the left, although "c" is at 1 in its own list.
    EXPECT_EQ(first_difference(left, { para("a"), para("c") }), 2u);
    EXPECT_EQ(first_difference(left, { para("a") }), 2u);
    // Here left is used up first, so the result is its size, 3. An index given back need not name
    // a block of left.
    EXPECT_EQ(first_difference(left, { para("a"), para("b"), para("c") }), 3u);
}

}
}
