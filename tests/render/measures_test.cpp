/*
 * Checks what is measured on finished pages, which are put together here from text and marks at
 * known places. measure gathers the lines of each page and derives chapter openings, front matter,
 * faults around titles, lonely lines and page depths from them. Paragraph numbers, the depth of
 * notes and the comparison of facing pages are also tried on their own. As places are given in
 * points, the expected results can be worked out from the coordinates.
 */
#include "folvane/render/pdf/page_measures.hpp"
#include "tests/render/pages_by_hand.hpp"

#include <gtest/gtest.h>

namespace folvane::render::pdf {

namespace {

// In points, 5.5 by 8.5 inches.
constexpr Size paper { 396, 612 };

// The defaults with some values replaced. The bleed is set to 0 first, because it would shift the
// text area, but a test can still set it again through its own values.
Design design(std::initializer_list<std::pair<std::string_view, TomlValue>> values)
{
    auto design = theme::defaults();
    theme::set_at_path(design, "page.bleed", { "0in" });
    for (auto const& [key, value] : values)
        theme::set_at_path(design, key, value);
    return design;
}

// Lines of body text with their baselines 15 points apart.
typst::Page page_with_lines(std::vector<double> const& baselines, std::vector<typst::Item> more = {})
{
    // The marks in more come before the lines in the frame, whatever their places on the page.
    for (double y : baselines)
        more.push_back(text_at({ 54, y }, 10.5, "words"));
    return page_of(paper, std::move(more));
}

}

TEST(Measures, ReadDesigns)
{
    EXPECT_DOUBLE_EQ(line_step(design({})), 15.12);
    EXPECT_DOUBLE_EQ(line_step(design({ { "type.size", { "12pt" } }, { "type.leading", { 1.5 } } })), 18);
    // A whole number as leading must work like a decimal one: 4 mm are 4 × 72 / 25.4 points,
    // doubled by the leading.
    EXPECT_DOUBLE_EQ(line_step(design({ { "type.size", { "4mm" } }, { "type.leading", { std::int64_t { 2 } } } })), 8 * 72 / 25.4);

    // The bleed of 0.125 inches is 9 points and moves both limits inwards: 48 + 9 = 57 from the
    // top, and 612 − 57 = 555 at the foot.
    auto const band = page_margins(design({ { "page.bleed", { "0.125in" } } }), 612);
    EXPECT_DOUBLE_EQ(band.top, 57);
    EXPECT_DOUBLE_EQ(band.bottom, 555);
}

TEST(Measures, GatherLinesOfNestedFramesInReadingOrder)
{
    // The children are out of reading order and 0.1 apart. Their places count from the group, so
    // inside the group at 100 they lie at 108 and 108.1.
    auto const line = std::make_shared<typst::Frame const>(typst::Frame { {}, { text_at({ 40, 8 }, 10, "there"), text_at({ 0, 8.1 }, 10, "Hello") } });
    std::vector<typst::Page> const pages { page_of(paper, { { { 54, 100 }, typst::Group { line } }, text_at({ 54, 108.4 }, 10, "below"), text_at({ 54, 20 }, 8, "head") }) };

    // Just baselines between 48 and 564 are wanted, which leaves out the head at 20.
    auto const lines = page_baselines(pages, { 48, 564 });
    ASSERT_EQ(lines.size(), 1u);
    EXPECT_EQ(lines[0].baselines, (std::vector { 108.0, 108.4 })) << "a tenth of a point apart is one line, more is not";
    EXPECT_EQ(lines[0].runs.size(), 3u) << "the running head lies outside the text";
}

TEST(Measures, FindWhereChaptersEnd)
{
    std::vector<ir::Section> const sections { { .id = "title", .kind = ir::SectionKind::TitlePage }, { .id = "one" }, { .id = "two" } };
    // The document holds seven pages, two of them blank between chapters and one blank after the
    // title page.
    typst::Document const book { .pages = {
                                     page_of(paper, { mark_at({ 54, 54 }, "vn-starts", "title"), text_at({ 54, 200 }, 20, "Title") }),
                                     page_of(paper, {}),
                                     page_with_lines({ 300, 315 }, { mark_at({ 54, 54 }, "vn-starts", "one"), mark_at({ 54, 54 }, "vn-opener", "one") }),
                                     page_with_lines({ 60, 75, 90 }, { { { 54, 100 }, typst::ImageItem { .image = nullptr, .size = { 100, 100 } } } }),
                                     page_of(paper, {}),
                                     page_with_lines({ 300 }, { mark_at({ 54, 54 }, "vn-starts", "two"), mark_at({ 54, 54 }, "vn-opener", "two") }),
                                     page_of(paper, {}),
                                 } };
    auto const measures = measure(book, sections, design({}));
    // Chapter one opens on page 3 and ends on page 4: the blank page 5 isn't its end. Chapter two
    // opens and ends on page 6 with a single line.
    EXPECT_EQ(measures.openers, (std::vector<OpenerEntry> { { "one", 3, 4, 9 }, { "two", 6, 6, 1 } })) << "a picture counts as the lines whose place it takes";
    // The blank page behind the title page belongs to the front matter too, since no chapter has
    // begun by then.
    EXPECT_EQ(measures.front_matter, (std::set<std::size_t> { 1, 2 }));
}

TEST(Measures, CountWhatIsWrongAroundTitles)
{
    std::vector<ir::Section> sections;
    typst::Document book;
    // Adds one chapter: a section and an opening page with a title at 200, followed by further
    // pages. The position in the list serves as id for both section and mark, so the two always
    // match.
    auto const chapter = [&](std::vector<double> const& text, std::vector<typst::Page> further) {
        auto const id = std::to_string(sections.size());
        sections.push_back({ .id = id });
        book.pages.push_back(page_with_lines(text, { text_at({ 54, 200 }, 20, "Title"), mark_at({ 54, 54 }, "vn-opener", id) }));
        std::ranges::move(further, std::back_inserter(book.pages));
    };
    // A page with a heading at 500. What matters is how many of the given lines lie below it.
    auto const page_with_title = [](std::vector<double> const& text) { return page_with_lines(text, { text_at({ 54, 500 }, 12, "Soup") }); };
    auto const last = page_with_lines({ 60, 75 });
    // Two lines, at 530 and 545, follow the heading on its page, which is enough.
    chapter({ 250, 265 }, { page_with_title({ 60, 75, 530, 545 }), last });
    // Just the line at 530 follows the heading, and this is the one fault counted in at_foot.
    chapter({ 250, 265 }, { page_with_title({ 60, 75, 530 }), last });
    // The text begins at 310 instead of 250, which is too low.
    chapter({ 310, 325 }, { last });
    // This chapter and the next both open with nothing below the title, but one has a further page
    // of text and the other has none. Just one of them counts as bare.
    chapter({}, { last });
    chapter({}, {});
    EXPECT_EQ(measure(book, sections, design({})).titles, (TitleFaults { .low_texts = 1, .bare = 1, .at_foot = 1 }));
}

TEST(Measures, CountLonelyLines)
{
    // A paragraph's mark lies at the top of its first line, 7 points above the baseline in these
    // cases: 53 belongs to the line at 60, 68 to the one at 75.
    auto const start = [](double y) { return paragraph_at({ 54, y }); };
    // In the first case the paragraph marked at 68 has one line at the foot of page 1, an orphan.
    // It fills page 2 and ends with the line at 60 on page 3, a widow, since the next mark is at
    // 68. The other cases change one condition each, such as a chapter start or a blank page in
    // between.
    struct {
        std::string_view why;
        std::vector<typst::Page> pages;
        std::size_t widows, orphans;
    } const cases[] = {
        { "one line at the foot, one at the head two pages on", { page_with_lines({ 60, 75 }, { start(53), start(68) }), page_with_lines({ 60, 75 }), page_with_lines({ 60, 75 }, { start(68) }) }, 1, 1 },
        { "paragraphs end with their pages", { page_with_lines({ 60, 75 }, { start(53) }), page_with_lines({ 60, 75 }, { start(53) }) }, 0, 0 },
        { "two lines on each side", { page_with_lines({ 60, 75 }, { start(53) }), page_with_lines({ 60, 75, 90 }, { start(83) }) }, 0, 0 },
        { "the last paragraph ends alone on the last page", { page_with_lines({ 60, 75 }, { start(53) }), page_with_lines({ 60 }) }, 1, 0 },
        { "the number of a chapter is no line of the one before", { page_with_lines({ 60, 75 }, { start(53) }), page_with_lines({ 200, 260, 275 }, { mark_at({ 54, 54 }, "vn-starts", "two"), start(253) }) }, 0, 0 },
        { "a chapter closes with a paragraph of one line before a blank page", { page_with_lines({ 60, 75 }, { start(53), start(68) }), page_of(paper, {}), page_with_lines({ 260, 275 }, { start(253) }) }, 0, 0 },
        { "a blank page hides no widow", { page_with_lines({ 60, 75 }, { start(53) }), page_with_lines({ 60 }), page_of(paper, {}), page_with_lines({ 260, 275 }, { start(253) }) }, 1, 0 },
        { "a quotation of one line is no rest of what stands above it", { page_with_lines({ 60, 75 }, { start(53) }), page_with_lines({ 60, 75 }, { paragraph_at({ 54, 53 }, typst::MarkKind::OtherText), start(68) }) }, 0, 0 },
        { "a contents page ends what stands before it", { page_with_lines({ 60, 75 }, { start(68) }), page_with_lines({ 60 }), page_of(paper, { mark_at({ 54, 54 }, "vn-ink") }) }, 1, 1 },
    };
    for (auto const& [why, pages, widows, orphans] : cases) {
        // No sections are passed, so chapter limits have to be found from the marks on the pages.
        auto const counts = measure({ .pages = pages }, {}, design({})).counts;
        EXPECT_EQ(counts.widows, widows) << why;
        EXPECT_EQ(counts.orphans, orphans) << why;
    }
}

TEST(Measures, LeaveOutLinesOfOtherSizes)
{
    // Quotations stand at 0.94 of the body size, exactly on the limit: a lonely line of one is nobody's widow.
    auto const quotation = text_at({ 54, 60 }, 10.5 * 0.94, "words");
    // The quotation carries no mark of its own, so nothing but its size of 9.87 points keeps it
    // from counting as the paragraph's last line.
    typst::Document const book { .pages = { page_with_lines({ 60, 75 }, { paragraph_at({ 54, 53 }) }), page_of(paper, { quotation }) } };
    EXPECT_EQ(measure(book, {}, design({})).counts.widows, 0u);
}

TEST(Measures, TellNotesFromTextAboveThem)
{
    // The mark at 500.5 lies slightly below the baseline at 500, yet that line is already a note:
    // the body of this page ends at 480.
    typst::Document const book { .pages = {
                                     page_with_lines({ 60, 480, 500, 560 }, { mark_at({ 54, 500.5 }, "vn-foot") }),
                                     page_with_lines({ 60, 546, 590 }),
                                 } };
    auto const measures = measure(book, {}, design({}));
    EXPECT_EQ(measures.depths.all, (std::vector { 560.0, 546.0 })) << "the folio at 590 lies below the text";
    EXPECT_EQ(measures.depths.body, (std::vector { 480.0, 546.0 }));
    // The notes end at 560 and the page without notes at 546, which leaves 14 points between them.
    EXPECT_DOUBLE_EQ(notes_depth_difference(measures.depths.all, measures.foot_marks), 14);
}

TEST(Measures, NumberParagraphsAsTheSourceDoes)
{
    // On the second page the mark at 90 comes first in the frame and the mark at 60 second, so
    // order in the source and order on the page differ.
    std::vector<typst::Page> const pages { page_of(paper, { mark_at({ 0, 50 }, "vn-ink") }),
        page_of(paper, { paragraph_at({ 0, 90 }), paragraph_at({ 0, 60 }, typst::MarkKind::NextParagraph) }) };
    // The result is sorted by place, while the numbers come from the order of the marks. The
    // paragraph at 60 is therefore listed before the one at 90 but keeps number 2.
    auto const starts = paragraph_positions(typst::find_marks(pages));
    ASSERT_EQ(starts.size(), 3u);
    EXPECT_EQ(starts[0].number, 0u) << "a mark of ink is no paragraph";
    EXPECT_EQ(starts[1].number, 2u) << "the order on the page changes no number";
    EXPECT_TRUE(starts[1].follows_paragraph);
    EXPECT_EQ(starts[2].number, 1u);
}

TEST(Spreads, CompareFacingPages)
{
    constexpr double step = 15.12;
    // Depths start with page 1, which stands alone; pages 2 and 3 face each other, then 4 and 5.
    // An empty page has depth 0. In the third case page 3 is far too short to be a fault of
    // balance, so it is counted apart.
    struct {
        std::string_view why;
        std::vector<double> all;
        std::set<std::size_t> pass_over;
        std::size_t uneven, compared, short_pages;
    } const cases[] = {
        { "three points apart is level", { 545, 545, 542 }, {}, 0, 1, 0 },
        { "eight are not", { 545, 545, 537 }, {}, 1, 1, 0 },
        { "a chapter's end may be short", { 545, 545, 200, 545 }, {}, 0, 1, 1 },
        { "an empty page has no partner", { 545, 0, 545 }, {}, 0, 0, 0 },
        { "front matter is passed over", { 545, 545, 537 }, { 3 }, 0, 0, 0 },
        { "the first page has no partner", { 300 }, {}, 0, 0, 0 },
    };
    for (auto const& [why, all, pass_over, uneven, compared, short_pages] : cases) {
        auto const report = spreads::uneven_spreads(all, all, pass_over, step);
        EXPECT_EQ(report.uneven.size(), uneven) << why;
        EXPECT_EQ(report.compared, compared) << why;
        EXPECT_EQ(report.short_pages, short_pages) << why;
    }
    std::vector<double> const depths { 545, 545, 537 };
    // Pages 2 and 3 differ by 8 points, and 8 / 15.12 = 0.53 lines is reported as 0.5. The last 3
    // is the page that ends higher.
    EXPECT_EQ(spreads::uneven_spreads(depths, depths, {}, step).uneven.at(0), (spreads::UnevenSpread { 2, 3, 0.5, 3 }));
    // To the nearest point these are 700, 701, 701 and 700, two of each, and the deeper one is
    // expected.
    EXPECT_EQ(spreads::usual_depth(std::vector { 700.4, 700.6, 701.2, 699.5 }), 701);
}

}
