/*
 * Checks how the start of a paragraph is divided into a capital, a lead and the rest, and which
 * chapters get such an opening at all. split_opening makes the cut for a given number of words;
 * opening first has to find the paragraph among the blocks and heeds the style. The written
 * functions flatten either result into one string with bars, so that a case shows its cuts at a
 * glance.
 */
#include "folvane/opener.hpp"
#include "tests/typst_gen/small_books.hpp"

namespace folvane::opener {
namespace {

using render::typst_gen::para;
using render::typst_gen::str;

ir::Inline emph(std::string text) { return { ir::Emph { { str(std::move(text)) } } }; }

// "“W | ell,” she | said." with each run between the bars; an emphasis in stars.
std::string written(ir::Inlines const& inlines)
{
    // The plus signs keep the borders between runs visible, so a run that was split, merged or
    // lost changes the string.
    std::vector<std::string> runs;
    for (auto const& run : inlines) {
        auto const text = ir::plain_text({ run });
        runs.push_back(std::holds_alternative<ir::Emph>(run.kind) ? "*" + text + "*" : std::holds_alternative<ir::InlineImage>(run.kind) ? "(picture)"
                                                                                                                                         : text);
    }
    return join(runs, "+");
}
std::string written(Opening const& opening) { return opening.capital + "|" + written(opening.lead) + "|" + written(opening.rest); }

TEST(Opener, TakesTheCapitalAndTheFirstWords)
{
    struct Case {
        std::string_view why;
        ir::Inlines text;
        std::uint64_t words;
        std::string_view opening;
    };
    // A first word of one letter is used up by the capital and not counted: three words of "A room
    // in the castle" reach to "the". Otherwise its remainder counts, so four words of "It was a
    // long, dark night" end at "long,", and the italic run is then taken whole, with "dark". A run
    // that is the entire paragraph is cut all the same.
    Case const cases[] = {
        { "quotation marks go along", { str("“Well,” she said.") }, 2, "“W|ell,” she| said." },
        { "no lead words", { str(" Once upon") }, 0, "O||nce upon" },
        { "the German way", { str("„Wer da?“") }, 1, "„W|er| da?“" },
        { "the French way", { str("— Bien.") }, 0, "— B||ien." },
        { "a mark before an italic word", { str("“"), emph("Well"), str(",” she said.") }, 1, "“W|*ell*|,” she said." },
        { "a word of one letter", { str("I") }, 3, "I||" },
        { "an emphasis of one letter", { emph("I"), str(" went") }, 1, "I| went|" },
        { "an accent of its own", { str("E\u0301tait-ce") }, 0, "E\u0301||tait-ce" },
        { "digits count", { str("1984 was") }, 1, "1|984| was" },
        { "a picture is passed over", { { ir::InlineImage { "a.png", "" } }, str("Once") }, 0, "O||(picture)+nce" },
        { "a line break would part the word", { { ir::Break {} }, str("Once") }, 0, "O||nce" },
        { "no letter, no capital", { str("* * *") }, 2, "||* * *" },
        { "styled runs stay whole", { str("It was "), emph("a long, dark"), str(" night in June") }, 4, "I|t was +*a long, dark*| night in June" },
        { "a direction in italics throughout", { emph("A room in the castle. Night. Two soldiers keep watch.") }, 3, "A|* room in the*|* castle. Night. Two soldiers keep watch.*" },
        { "a lead longer than the text", { str("It was") }, 9, "I|t was|" },
    };
    for (auto const& [why, text, words, opening] : cases)
        EXPECT_EQ(written(split_opening(text, words)), opening) << why;
}

TEST(Opener, IsTheFirstParagraphOfAChapter)
{
    ir::Block const scene_break { ir::SceneBreak {} }, page_break { ir::PageBreak {} }, first = para("One two", "first");
    // Breaks ahead of the paragraph are skipped, but a heading there rules an opening out.
    EXPECT_TRUE(opening({ scene_break, page_break, first }, "drop", 1));
    EXPECT_FALSE(opening({ first }, "plain", 1));
    EXPECT_FALSE(opening({ para("One") }, "drop", 1)) << "an ordinary paragraph";
    EXPECT_FALSE(opening({ { ir::Heading {} }, first }, "drop", 1));
    EXPECT_FALSE(opening({}, "drop", 1));
    EXPECT_FALSE(opening({ para("في الشتاء", "first") }, "drop", 1)) << "its letters join";
    EXPECT_TRUE(opening({ para("בשנה ההיא", "first") }, "drop", 1));
    // Small capitals set no capital apart, and a count of 0 still gives one word.
    EXPECT_EQ(written(*opening({ first }, "smallcaps", 0)), "|One| two");
    EXPECT_EQ(written(*opening({ para("“¿Qué?” dijo", "first") }, "drop", 1)), "“¿Q|ué?”| dijo");
    // A number stays whole here, while split_opening by itself takes the 1 of 1984 as the capital.
    EXPECT_EQ(written(*opening({ para("24 July. Left Munich", "first") }, "drop", 2)), "|24 July.| Left Munich");
    EXPECT_EQ(written(*opening({ para("⸻The road", "first") }, "raised", 0)), "||⸻The road");
}

}
}
