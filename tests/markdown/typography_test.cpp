/*
 * Checks the steps that turn typed text into the signs of a printed book, and those that recognise
 * scene breaks and the source of a quotation. The typography tests go from plain strings over
 * styled runs to whole blocks, because a quotation mark may have its partner in another run.
 * Others cover the switches read from TOML and the blanks that tie an abbreviation to the next
 * word. Nearly all are tables of typed and expected text, and no state passes between them.
 */
#include "folvane/chapter.hpp"
#include "folvane/import/markdown.hpp"
#include "folvane/import/scene_breaks.hpp"
#include "folvane/import/typography.hpp"

#include <gtest/gtest.h>

namespace folvane::import {
namespace {

ir::Inline str(std::string text) { return { ir::Str { std::move(text) } }; }

TEST(Typography, MakesTheMarksOfAPrintedBook)
{
    using typography::Typography;
    // The usual set leaves single hyphens alone. With dashes, “3-4” and “yes - no” change too;
    // with guess_loose_hyphens, “word- word” does as well, but “-x” at the start does not.
    constexpr Typography usual, dashes { .dashes = true }, guess { .guess_loose_hyphens = true };
    struct Case {
        std::string_view why, typed, printed;
        Typography typography = usual;
    };
    // A single quote opens only if a partner follows: “'n'” becomes a pair, “'Tis late” gets an
    // apostrophe. Behind a digit the same signs may be feet and inches, so 5'10" stays, but in
    // "Call 911" the open quote wins. Four hyphens give one dash, and two or four dots are left as
    // typed. The last case turns all six switches off and must change nothing.
    constexpr Case cases[] = {
        { "speech", R"("Come in," she said)", "“Come in,” she said" },
        { "speech in speech opens right behind the outer quote", R"("'Come in,' she said.")", "“‘Come in,’ she said.”" },
        { "and closes right before it", R"("She said 'Come in.'")", "“She said ‘Come in.’”" },
        { "speech behind a dash and a bracket", R"(no--"yes" ("maybe"))", "no—“yes” (“maybe”)" },
        { "speech in Spanish and Italian", R"(—"¿Qué?" ¿"Eso"? l'"Unità")", "—“¿Qué?” ¿“Eso”? l’“Unità”" },
        { "apostrophes", "It's the dogs' bone, '90s rock 'n' roll. 'Tis", "It’s the dogs’ bone, ’90s rock ‘n’ roll. ’Tis" },
        { "an apostrophe without a partner further on", "'Tis late", "’Tis late" },
        { "a decade, and feet and inches", R"(the 1920's man of 5'10" or 6")", R"(the 1920’s man of 5'10" or 6")" },
        { "a number in speech is no measure", R"("Call 911" he said)", "“Call 911” he said" },
        { "hyphens of a typewriter", "wait--what ---- 3-4 - well-known", "wait—what — 3-4 - well-known" },
        { "all dashes", "pages 3-4, yes - no, well-known, word- word", "pages 3–4, yes – no, well-known, word- word", dashes },
        { "loose hyphens", "-x word- word, word -word", "-x word – word, word – word", guess },
        { "dots", "Wait... so . . . yes .. no .... and .  .", "Wait… so … yes .. no .... and . ." },
        { "spaces, but no others", "a  b\t\tc\u00A0\u00A0d", "a b\t\tc\u00A0\u00A0d" },
        { "nothing at all", R"("a"  --...)", R"("a"  --...)", { false, false, false, false, false, false } },
    };
    for (auto const& [why, typed, printed, typography] : cases)
        EXPECT_EQ(typography::apply_to_text(typed, typography), printed) << why;
}

TEST(Typography, PairsQuotesAcrossStylesAndInEveryKindOfBlock)
{
    auto paragraph = [](ir::Inlines c) { return ir::Block { ir::Para { .c = std::move(c) } }; };
    // The quote before “Hi” closes in a later run, behind the italics, while the note within the
    // same paragraph pairs its own.
    ir::Blocks blocks {
        paragraph({ str("\""), { ir::Emph { { str("Hi") } } }, str("\" "), { ir::Note { { paragraph({ str("\"Ho\"") }) } } }, str(" and "), { ir::InlineImage { "a.png", "bell" } }, str(" rang"), { ir::Break {} }, str("\"x\""), { ir::Mono { { str("\"y\"") } } } }),
        { ir::Written { { paragraph({ str("\"As typed\"") }) } } },
        { ir::Verse { { { str("\"One\"") }, { str("  \"two  times\"") } } } },
        { ir::Table { { { paragraph({ str("\"cell\"") }) } }, {}, {}, { { str("\"caption\"") } } } },
    };
    typography::apply_to_blocks(blocks, {});
    // outline puts its own “ ” around text, hence the doubled signs. The code keeps its straight
    // quotes. In the verse the two blanks in front stay as indentation, but the two between the
    // words become one.
    EXPECT_EQ(chapter::outline(blocks), R"(paragraph ““em(Hi)” note(paragraph ““Ho””) and picture[a.png](bell) rang⏎“x”code("y")”
written
  paragraph ““As typed””
verse
  line ““One””
  line “  “two times””
table caption ““caption””
  header
    cell
      paragraph ““cell””
)");
}

TEST(Typography, FindsThePartnerOfAQuoteBehindAnItalicWord)
{
    // The opening quote stands in a run without its partner, so a look at that run alone would
    // make an apostrophe of it. In the last case the sign behind d is followed by a letter, in
    // italics, and must not serve as a partner for 'Tis.
    constexpr std::pair<std::string_view, std::string_view> cases[] = {
        { "'I *know* it,' said Zoë.", "‘I know it,’ said Zoë." },
        { "'*Never*,' he said", "‘Never,’ he said" },
        { R"("It *was* in 1914")", "“It was in 1914”" },
        { R"(but--"*no*")", "but—“no”" },
        { R"("*'Come in,'* she said.")", "“‘Come in,’ she said.”" },
        { "'Tis d'*Artagnan*", "’Tis d’Artagnan" },
    };
    for (auto const& [typed, printed] : cases) {
        auto inlines = markdown::read_inlines(typed);
        typography::apply_to_inlines(inlines, {});
        EXPECT_EQ(ir::plain_text(inlines), printed);
    }
}

TEST(Typography, ReadsItsSwitches)
{
    // The text "no" is not a boolean, so spaces keeps its default, and the unknown key is passed
    // over. An empty table gives the defaults throughout.
    auto book = parse_toml("[typography]\nquotes = false\ndashes = true\nspaces = \"no\"\nother = 1");
    EXPECT_EQ(typography::settings(*book), (typography::Typography { .quotes = false, .dashes = true }));
    EXPECT_EQ(typography::settings({}), typography::Typography {});
}

TEST(Typography, TiesAbbreviationsToWhatFollows)
{
    struct Case {
        ir::Inlines typed;
        std::string tied;
    };
    Case const cases[] = {
        { { str("Dr."), str(" Watson, e.g. Mr. X") }, "Dr.\u00A0Watson, e.g.\u00A0Mr.\u00A0X" },
        { { str("May 5, DR. Who, (Mr. Smith), XMr. Y, chaps. 1") }, "May 5, DR. Who, (Mr. Smith), XMr. Y, chaps.\u00A01" },
    };
    for (auto const& [typed, tied] : cases) {
        // The result is one joined run. Untying has to give back the plain text with ordinary
        // blanks.
        EXPECT_EQ(typography::tie_abbreviations(typed), ir::Inlines { str(tied) });
        EXPECT_EQ(typography::untie_abbreviations(tied), ir::plain_text(typed));
    }
}

TEST(SceneBreaks, AreKnownByTheirMarks)
{
    struct Case {
        std::string_view typed, style; // none: no break
    };
    // 20 characters still make a break and 21 do not. Blanks count as well: eleven asterisks with
    // blanks between them are 21. Stars of a rating, a heart and empty boxes are no breaks, nor is
    // a line with words in it.
    constexpr Case cases[] = {
        { "* * *", "asterism" },
        { "*\u00A0*\u00A0*", "asterism" },
        { " *** ", "asterism" },
        { "*", "ornament" },
        { "⁂", "ornament" },
        { "◇ ◇ ◇", "ornament" },
        { "★★★★☆", "" },
        { "♥", "" },
        { "□ □ □", "" },
        { "-*-", "ornament" },
        { "— — —", "rule" },
        { "-=-", "rule" },
        { "********************", "ornament" },
        { "*********************", "" },
        { "* * * * * * * * * * *", "" },
        { "* * * The end", "" },
        { "3 * 4", "" },
        { " ", "" },
    };
    // The style is asked for only where a break was found, so an empty style in the table means
    // none.
    for (auto const& [typed, style] : cases) {
        EXPECT_EQ(is_scene_break(typed) ? scene_break_style(typed) : "", style) << typed;
    }
}

TEST(SceneBreaks, AttributionsFollowADash)
{
    struct Case {
        std::string_view why;
        ir::Inlines last;
        std::string attribution; // none: it stays a paragraph
    };
    // The dash goes from the source if it stands in plain text. Within italics it still marks a
    // source but is kept, so that “— Anon.” comes out whole. Dashes without words name nobody.
    Case const cases[] = {
        { "a dash", { str("— an old proverb") }, "an old proverb" },
        { "two hyphens", { str("-- an old proverb") }, "an old proverb" },
        { "no dash", { str("an old proverb") }, "" },
        { "nothing but dashes", { str("-- —") }, "" },
        { "a styled dash stays", { { ir::Emph { { str("— Anon.") } } } }, "— Anon." },
    };
    for (auto const& [why, last, attribution] : cases) {
        auto taken = take_attribution({ { ir::Para { .c = last } } });
        EXPECT_EQ(taken.attribution ? ir::plain_text(*taken.attribution) : "", attribution) << why;
        // The only paragraph is handed in, so blocks must be empty exactly when it was taken as
        // the source.
        EXPECT_EQ(taken.blocks.empty(), !attribution.empty()) << why;
    }
}

}
}
