/*
 * Checks how two versions of a book are compared. paragraph_changes pairs paragraphs by shared
 * words, delta pairs whole sections and says which were added, removed, moved, retitled or edited,
 * and the to_json functions write the result. Small text notations build the books, and the
 * results are flattened into strings, so the order of the changes is tested too.
 */
#include "folvane/versions/diff.hpp"

#include "base/text.hpp"
#include "folvane/import/markdown.hpp"

#include <gtest/gtest.h>
#include <nlohmann/json.hpp>

namespace folvane::diff {
namespace {

// "one|two" are two paragraphs.
ir::Blocks blocks_of(std::string_view text) { return import::markdown::read(replace_all(text, "|", "\n\n")); }

// "a=one|two;b=three" are two sections without titles.
ir::Book book_of(std::string_view text)
{
    ir::Book book;
    // The first character is the id and the text starts at the third, so ids are one letter and a
    // section needs at least "a=", or substr would throw.
    for (auto const section : split(text, ";"))
        book.sections.push_back({ .id = std::string(section.substr(0, 1)), .blocks = blocks_of(section.substr(2)) });
    return book;
}

TEST(Diff, PairsRewordedParagraphs)
{
    struct Case {
        std::string_view why, before, after, passages;
    };
    // Pairing counts the words of the old paragraph that the new one still has: "a b c d e" keeps
    // a and b, 2 of 5, and is paired, while 2 of 6 is too few. Repeats count on the old side only,
    // so "a a a b c" keeps 3 of 5 against "a v w x y", but the other way round it is 1 of 5.
    constexpr Case cases[] = {
        { "order and repetition play no part", "a|b", "b|a|a", "" },
        { "two fifths are enough", "a b c d e", "a b x y z", "a b c d e>a b x y z;" },
        { "less is not", "a b c d e f", "a b x y z", "a b c d e f>;>a b x y z;" },
        { "pairs come first, then what went, then what came", "gone|a b c", "new|a b d", "a b c>a b d;gone>;>new;" },
        { "of equal ones the later", "a b c", "a b x|a b y", "a b c>a b y;>a b x;" },
        { "the better one, though it is earlier", "a b c d", "a b c x|a b y z", "a b c d>a b c x;>a b y z;" },
        { "none is taken twice", "a b c|a b d", "a b x", "a b c>a b x;a b d>;" },
        { "a removed word counts each time", "a a a b c", "a v w x y", "a a a b c>a v w x y;" },
        { "an added one does not", "a v w x y", "a a a b c", "a v w x y>;>a a a b c;" },
    };
    for (auto const& [why, before, after, expected] : cases) {
        std::string found;
        for (auto const& passage : paragraph_changes(blocks_of(before), blocks_of(after)))
            found += passage.mine.value_or("") + ">" + passage.theirs.value_or("") + ";";
        EXPECT_EQ(found, expected) << why;
    }
}

TEST(Diff, SaysWhatBecameOfEachSection)
{
    struct Case {
        std::string_view why, before, after, changes;
    };
    // Sections pair by id first, then by shared paragraphs: 1 of 2 is enough, 1 of 3 is not. For
    // moves, as few sections as possible are named: when d goes to the front, a, b and c keep
    // their order and only d has moved.
    constexpr Case cases[] = {
        { "nothing", "a=1;b=2", "a=1;b=2", "" },
        { "one moved, not three", "a=1;b=2;c=3;d=4", "d=4;a=1;b=2;c=3", "moved d;" },
        { "of two that swap the second moved", "a=1;b=2", "b=2;a=1", "moved b;" },
        { "half the paragraphs make a pair", "a=1|2", "b=1|3", "retitled b;edited b;" },
        { "fewer do not", "a=1|2|3", "b=1|4|5", "removed a;added b;" },
        { "of equal ones the earlier", "a=1", "b=1;c=1", "added c;retitled b;" },
        { "empty ones pair with each other", "a=", "b=1;c=", "added b;retitled c;" },
        { "the id comes before the words", "a=1", "b=1;a=2", "added b;edited a;" },
        { "of two with one id the last", "a=1", "a=2;a=1", "added a;" },
    };
    for (auto const& [why, before, after, expected] : cases) {
        std::string found;
        auto const json = delta_to_json(delta(book_of(before), book_of(after)));
        for (auto const& change : json["sections"])
            found += change.value("change", "") + " " + change.value("title", change.value("after", "")) + ";";
        EXPECT_EQ(found, expected) << why;
    }
}

TEST(Diff, CountsAtOneHalfWhatItShowsAtTwoFifths)
{
    auto before = book_of("a=a b c d e;b=x");
    auto after = book_of("b=x;a=a b x y z");
    before.meta.subtitle = "";
    after.meta.language = "de";
    // The two paragraphs share 2 of 5 words. That is enough to show them side by side as one
    // passage, but below the half needed to count as reworded, so the numbers say one added and
    // one removed. Positions count from zero.
    EXPECT_EQ(json_text(delta_to_json(delta(before, after))),
        R"({"metadata":[{"after":"de","before":"en","field":"language"}],"sections":[)"
        R"({"change":"edited","paragraphs_added":1,"paragraphs_removed":1,"paragraphs_reworded":0,)"
        R"("passages":[{"mine":"a b c d e","theirs":"a b x y z"}],"title":"a","words_after":5,"words_before":5},)"
        R"({"change":"moved","from":1,"title":"b","to":0}],"words_after":6,"words_before":6})");

    Json chapter;
    // A side without a paragraph is written as null and not left out.
    passages_to_json(chapter, { { .mine = "cut" } });
    counts_to_json(chapter, "theirs", { .deleted = true });
    EXPECT_EQ(json_text(chapter),
        R"({"passages":[{"mine":"cut","theirs":null}],)"
        R"("theirs":{"deleted":true,"paragraphs_added":0,"paragraphs_removed":0,"paragraphs_reworded":0,"words":0}})");
}

}
}
