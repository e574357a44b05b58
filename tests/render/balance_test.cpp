/*
 * Tests how a layout is evened out after the book has been set once: with lines above chapters,
 * with gaps between paragraphs, or with different costs for single lines. A toy typesetter takes
 * chapters as lists of paragraph lengths in lines and keeps a label for each run, so a test can
 * tell which layouts were tried. A Setting holds the measures of a layout beside the fixes that
 * led to it, and the steps replace it when they find a better one. The last tests set chapters as
 * separate pieces and join them.
 */
#include "folvane/render/pdf.hpp"
#include "folvane/render/pdf/candidates.hpp"
#include "folvane/render/pdf/gaps.hpp"
#include "tests/render/toy_typesetter.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace folvane::render::pdf {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;

namespace {

// The layout without any fixes, from which the steps start. Its label heads the lists of labels
// below.
Setting first_setting(Toy& toy) { return set_book(toy.inputs(), {}, "first").value(); }

// Reads the measures of the current layout, so it shows what a fix has brought about and not what
// was asked for. An unknown id gives 0.
std::size_t lines_on_last_page(Setting const& setting, std::string_view id)
{
    for (auto const& opener : setting.measures.openers) {
        if (opener.id == id)
            return opener.lines;
    }
    return 0;
}

}

TEST(Balance, ShortLastPagesGetLinesFromAboveTheirChapter)
{
    // Ten lines to a page, four of the first for the opening: 6 + 10 + 2.
    Toy toy({ { "one", { 6, 10, 2 } }, { "two", { 6, 5 } } });
    auto setting = first_setting(toy);
    EXPECT_EQ(lines_on_last_page(setting, "one"), 2u);

    ASSERT_TRUE(measure_short_pages(setting, toy.inputs(), {}));
    // Three lines above the title push three lines of text onwards: 6 + 10 + 2 becomes 3 + 10 + 5.
    // Chapter two already ends with 5 lines and gets no entry.
    EXPECT_THAT(setting.fixes.chapter_lines, ElementsAre(Pair("one", 3)));
    EXPECT_EQ(lines_on_last_page(setting, "one"), 5u);
    EXPECT_THAT(toy.labels(), ElementsAre("first", "short pages, one chapter", "short pages")) << "the chapter is tried alone, the book set once more";
}

TEST(Balance, TitlesKeepTextBelowThem)
{
    // Only 4 lines of space would help the last page, and they would leave 2 on the first.
    Toy toy({ { "one", { 6, 10, 1 } } });
    auto setting = first_setting(toy);
    ASSERT_TRUE(measure_short_pages(setting, toy.inputs(), {}));
    // Two lines below a title are too few, while the three left in the test before are enough.
    EXPECT_THAT(setting.fixes.chapter_lines, IsEmpty());
}

TEST(Balance, AskedForPagesStayShort)
{
    Toy toy({ { "one", { 6, 10, 2 } } });
    // The page break makes the short page intended, so no other layout is even tried.
    toy.book.sections[0].blocks = { { ir::Para {} }, { ir::PageBreak {} }, { ir::Para {} } };
    auto setting = first_setting(toy);
    ASSERT_TRUE(measure_short_pages(setting, toy.inputs(), {}));
    EXPECT_THAT(toy.labels(), ElementsAre("first"));

    theme::set_at_path(toy.design, "type.last_page_lines", { std::int64_t { 0 } });
    ASSERT_TRUE(balance(setting, toy.inputs(), {}));
    EXPECT_THAT(setting.fixes.chapter_lines, IsEmpty()) << "a minimum of no lines switches the step off";
}

TEST(Balance, PiecesAreSetAgainUntilTheyCloseWell)
{
    Toy toy({ { "one", { 6, 10, 2 } } });
    auto inputs = toy.inputs();
    // With chapter_ids filled, the inputs stand for a piece of the book. The last page must reach
    // the same 5 lines as in the whole book.
    inputs.chapter_ids = { "one" };
    auto setting = set_book(inputs, {}, "first").value();
    ASSERT_TRUE(measure_short_pages(setting, inputs, {}));
    EXPECT_EQ(lines_on_last_page(setting, "one"), 5u);
}

TEST(Balance, NoPieceBeginsLowerForTheSakeOfAPicture)
{
    // Below 6 lines the picture finds no room, nor below 10.
    Toy toy({ { "one", { 2, -10, 2 } }, { "two", { 6, 10, 2 } } });
    auto inputs = toy.inputs();
    inputs.chapter_ids = { "one", "two" };
    auto setting = set_book(inputs, {}, "first").value();
    ASSERT_TRUE(measure_short_pages(setting, inputs, {}));
    // Chapter one is entered with 0 lines and begins no lower, but that does not keep chapter two
    // from its three.
    EXPECT_THAT(setting.fixes.chapter_lines, ElementsAre(Pair("one", 0), Pair("two", 3)));
    EXPECT_EQ(lines_on_last_page(setting, "two"), 5u);
}

TEST(Balance, ShortPagesAreFilledBetweenParagraphs)
{
    // The last two lines of the second paragraph move on together and leave page 2 a line short of page 3.
    Toy toy({ { "one", { 6, 2, 9, 2, 6, 10, 10, 10 } } });
    auto setting = first_setting(toy);
    // Page 2 holds 2 lines and 7 of the paragraph of 9, page 3 holds the other 2 with 2 + 6, which
    // makes 9 against 10.
    ASSERT_EQ(setting.measures.spreads.uneven.size(), 1u);
    EXPECT_EQ(setting.measures.spreads.uneven[0].shorter, 2u);

    ASSERT_TRUE(fill_short_pages(setting, toy.inputs(), {}));
    EXPECT_THAT(setting.measures.spreads.uneven, IsEmpty());
    // The key is the number of the paragraph below the gap, counted from 1. The third, with 9
    // lines, is the one that begins on page 2 with text above it.
    EXPECT_THAT(setting.fixes.fills, ElementsAre(Pair(3, 20.0))) << "a line and the paragraph spacing that the gap replaces";
}

TEST(Balance, AGapGrowsNoFurtherAndStandsBesideNoLargeLetter)
{
    auto const design = theme::defaults();
    auto const line = line_step(design);
    Measures measures;
    measures.band = { 0, 600 };
    measures.lines.resize(3);
    // A letter of size 54 standing on 130 reaches up to about 76. The paragraph at 107 begins
    // beside it and may not move down, so the gap goes to the one at 200.
    measures.lines[1].runs = { { .text = "A", .baseline = 130, .size = 54 } };
    measures.paragraphs = { { 2, 92, 1 }, { 2, 107, 2, true }, { 2, 200, 3, true } };
    // Page 2 ends one line step above its neighbours, which is just the gap expected below.
    measures.depths = { { 500, 500 - line, 500 }, { 500, 500 - line, 500 } };
    measures.spreads.uneven = { { .left = 2, .right = 3, .lines = 1, .shorter = 2 } };
    auto const chosen = choose_gaps(measures, design, {});
    EXPECT_THAT(chosen, ElementsAre(Pair(3, testing::DoubleNear(line, 0.01))));
    // The gap just chosen is handed back as already open. The page is measured as short as before,
    // yet the gap may not grow.
    EXPECT_THAT(choose_gaps(measures, design, with_gaps({}, chosen, paragraph_gap(design))), IsEmpty()) << "two empty lines would be read as a new scene";
}

TEST(Balance, GapsThatBuyNothingAreTakenOut)
{
    // The gap is too small to bring page 2 down to page 3.
    Toy toy({ { "one", { 6, 2, 9, 2, 6, 10, 10, 10 } } });
    // Without rounds of filling, only the gap that is passed in gets judged. Its 12 points fall
    // short of the 20 that the same pages needed above.
    theme::set_at_path(toy.design, "type.fill_rounds", { std::int64_t { 0 } });
    auto setting = set_book(toy.inputs(), { .fills = { { 3, 12.0 } } }, "first").value();
    ASSERT_TRUE(fill_short_pages(setting, toy.inputs(), {}));
    EXPECT_THAT(setting.fixes.fills, IsEmpty());
    EXPECT_THAT(toy.labels(), ElementsAre("first", "withdraw"));
}

TEST(Balance, ABalanceOfLinesAloneFillsNothing)
{
    Toy toy({ { "one", { 6, 2, 9, 2, 6, 10, 10, 10 } } });
    theme::set_at_path(toy.design, "type.balance", { "lines" });
    auto setting = first_setting(toy);
    ASSERT_TRUE(fill_short_pages(setting, toy.inputs(), {}));
    ASSERT_TRUE(try_candidates(setting, toy.inputs(), {}));
    EXPECT_THAT(toy.labels(), ElementsAre("first"));
}

TEST(Balance, FreeLinesWinWhereSpreadsStayUneven)
{
    // Page 2 holds one long paragraph: no gap can be opened, only a free last line makes it as long as page 3.
    Toy toy({ { "one", { 6, 11, 8, 10, 10, 1 } } });
    theme::set_at_path(toy.design, "type.last_page_lines", { std::int64_t { 0 } });
    // By default one widow counts as much as two uneven spreads, so giving one uneven spread for
    // one widow would be a loss. With this weight it pays.
    theme::set_at_path(toy.design, "type.widow_weight", { 0.5 });
    auto setting = first_setting(toy);
    ASSERT_EQ(setting.measures.counts.uneven, 1u);

    ASSERT_TRUE(try_candidates(setting, toy.inputs(), {}));
    EXPECT_EQ(setting.measures.counts.uneven, 0u);
    // The widow is the last line of the paragraph of 11: page 2 now takes 10 of its lines instead
    // of 9.
    EXPECT_EQ(setting.measures.counts.widows, 1u);
    EXPECT_EQ(setting.fixes.widow_cost, 0u);
}

TEST(Balance, ChoosesByScoreThenByPages)
{
    BalanceWeights const weights;
    // One widow and 2 uneven spreads score the same as 4 uneven spreads alone, so the pages
    // decide: 299 beat 300, and 300 against 300 is no gain. A better score wins even with ten
    // pages more.
    SpreadCounts const best { .widows = 1, .uneven = 2, .pages = 300 };
    EXPECT_TRUE(is_better({ .widows = 1, .uneven = 1, .pages = 310 }, best, weights));
    EXPECT_TRUE(is_better({ .uneven = 4, .pages = 299 }, best, weights));
    EXPECT_FALSE(is_better({ .uneven = 4, .pages = 300 }, best, weights));
}

TEST(Balance, KnowsTheSpaceBetweenParagraphs)
{
    struct {
        std::string_view spacing;
        double leading;
        bool grid;
        double gap;
    } const cases[] = { { "0em", 1.44, false, 4.62 }, { "0em", 1.05, false, 1.05 }, { "0em", 1.44, true, 4.62 }, { "0.5em", 1.44, true, 19.74 } };
    // The numbers fit a type size of 10.5. Without spacing the gap is what the leading adds, 0.44
    // × 10.5 = 4.62, but at least a tenth of the size, 1.05. On the grid half an em grows to a
    // whole line, 15.12, and 15.12 + 4.62 = 19.74.
    for (auto const& [spacing, leading, grid, gap] : cases) {
        auto design = theme::defaults();
        theme::set_at_path(design, "type.paragraph_spacing", { std::string(spacing) });
        theme::set_at_path(design, "type.leading", { leading });
        theme::set_at_path(design, "type.grid", { grid });
        EXPECT_NEAR(paragraph_gap(design), gap, 1e-9) << spacing << ' ' << leading;
    }
}

TEST(Balance, KeepsTheLayoutWhenANewOneFails)
{
    Toy toy({ { "one", { 6, 10, 2 } } });
    auto setting = first_setting(toy);
    // Replaced only after the first layout has succeeded, so the failure falls into balance.
    toy.typesetter.compile = [](auto const&, auto const&, auto) -> Result<typst::Document> { return fail("typesetting failed:"); };
    auto const outcome = balance(setting, toy.inputs(), {});
    ASSERT_FALSE(outcome);
    EXPECT_EQ(outcome.error().message, "typesetting failed:");
    EXPECT_THAT(setting.fixes.chapter_lines, IsEmpty());
}

TEST(Pieces, JoinAsIfTheBookHadBeenSetWhole)
{
    // Chapters of three pages: the second piece would begin on the left, so a blank page comes between.
    Toy toy({ { "one", { 26 } }, { "two", { 26 } }, { "three", { 20 } } });
    std::vector<LayoutFixes> fixes;
    std::vector<Piece> const pieces { { "one" }, { "two" }, { "three" } };

    auto const on_the_right = set_in_pieces(toy.inputs(), pieces, fixes, false, {}).value();
    // 26 lines fill 6 + 10 + 10, three pages. Pieces begin on pages 1, 5 and 9, with pages 4 and 8
    // blank, which gives 11; index 3 is the first blank one.
    EXPECT_EQ(on_the_right.pages.size(), 11u);
    EXPECT_TRUE(on_the_right.pages[3].frame->items.empty());

    theme::set_at_path(toy.design, "chapter.starts_on", { "any" });
    auto const on_any_side = set_in_pieces(toy.inputs(), pieces, fixes, false, {}).value();
    EXPECT_EQ(on_any_side.pages.size(), 9u) << "the blank sheet that puts a piece on the left is taken out again";
}

TEST(Pieces, AreBalancedUnderTheCostsOfTheirCaller)
{
    Toy toy({ { "one", { 26 } }, { "two", { 6, 10, 2 } } });
    // The cost of widows is the caller's and stays. The 7 lines above chapter one are worked out
    // anew and vanish, as its last page is full. The second piece has no entry and starts from the
    // defaults.
    std::vector<LayoutFixes> fixes { { .widow_cost = 0, .chapter_lines = { { "one", 7 } } } };
    ASSERT_TRUE(set_in_pieces(toy.inputs(), { { "one" }, { "two" } }, fixes, true, {}));
    EXPECT_EQ(fixes.at(0), (LayoutFixes { .widow_cost = 0 }));
    EXPECT_EQ(fixes.at(1), (LayoutFixes { .chapter_lines = { { "two", 3 } } }));
}

TEST(Pieces, MergeWhatWasFoundInEach)
{
    // Gaps come from the first argument alone, so the piece's gap of 9.0 is left out. Where both
    // pieces name a value, 4 remains of 2 and 4 lines, 5 of the lifts 3 and 5, and 0 of the costs
    // 0 and 100.
    auto const merged = merge_piece_fixes({ .fills = { { 7, 3.0 } } },
        { { .widow_cost = 0, .chapter_lines = { { "one", 2 } }, .fills = { { 1, 9.0 } }, .notes_lift = 3 }, { .widow_cost = 100, .chapter_lines = { { "one", 4 } }, .notes_lift = 5 } });
    EXPECT_EQ(merged, (LayoutFixes { .widow_cost = 0, .chapter_lines = { { "one", 4 } }, .fills = { { 7, 3.0 } }, .notes_lift = 5 }));
}

}
