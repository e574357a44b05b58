// A whole novel, looked at as a printer would: lines on the grid, chapters on right-hand pages, no lonely lines.
#include "tests/typst/chapter_source.hpp"
#include "tests/typst/page_words.hpp"
#include "tests/typst/small_world.hpp"
#include "typst/compile.hpp"
#include "typst/svg.hpp"

#include <gtest/gtest.h>

#include <cmath>
#include <set>
#include <thread>

namespace folvane::typst {

namespace {

// Distances down and across the page, in its own units. Even pages mirror the margin, so their
// text begins at 396 - 54 - 298.8 = 43.2.
constexpr double line_step = 15.768, first_baseline = 62.1, left_of_odd_pages = 54, line_width = 298.8, body_size = 10.8;

// Built on the first call and kept until the program ends, so the reference stays good and the
// tests share one text.
std::string const& novel()
{
    static auto const source = sample_novel(FOLVANE_SOURCE);
    return source;
}

// On failure each mistake becomes a test failure with its position, and the caller goes on with a
// document of no pages. The world is a temporary that ends with the call to compile, so the
// document must not lean on it.
Document compiled(std::string source)
{
    auto document = compile(SmallWorld(std::move(source)));
    if (document)
        return *std::move(document);
    for (auto const& mistake : document.error())
        ADD_FAILURE() << mistake.span.begin << ": " << mistake.message;
    return {};
}

// A paragraph of one line has both flags set. Pages count from 1.
struct BodyLine {
    std::size_t page = 0;
    double y = 0;
    std::string text = {};
    bool begins = false, ends = false; // its paragraph
};

// Rebuilds lines from word runs: the marks are gathered first, then runs on one baseline are
// joined. This relies on runs coming line by line, since only the last line is compared.
std::vector<BodyLine> body_lines(Document const& document)
{
    // Keys are page and rounded baseline. A mark stands 8.1 above the baseline of its first line:
    // one at 54 gives 62.1, kept as 62, and a word at 62.1 rounds to 62 as well.
    std::set<std::pair<std::size_t, long>> paragraphs;
    for (auto const& found : find_marks(document.pages))
        if (found.mark->kind == MarkKind::Paragraph || found.mark->kind == MarkKind::NextParagraph)
            paragraphs.insert({ found.page, std::lround(found.at.y + 8.1) });
    std::vector<BodyLine> lines;
    for (std::size_t page = 1; page <= document.pages.size(); ++page)
        for (auto const& word : words_on(document.pages[page - 1])) {
            // Runs in other sizes add nothing to the text, so a line made only of them does not
            // appear here.
            if (std::abs(word.size - body_size) > 0.001 || word.y > 560)
                continue;
            if (lines.empty() || lines.back().page != page || std::abs(lines.back().y - word.y) > 0.1) {
                auto const begins = paragraphs.contains({ page, std::lround(word.y) });
                // An end is known only once the next paragraph begins, even across a page. The
                // last line of the document therefore never has it set.
                if (begins && !lines.empty())
                    lines.back().ends = true;
                lines.push_back({ page, word.y, {}, begins });
            }
            lines.back().text += word.text;
        }
    return lines;
}

// Changes the first match only. If the text lacks it, replace throws std::out_of_range, so a test
// cannot go on with an unchanged source.
std::string replaced(std::string text, std::string_view from, std::string_view to)
{
    return text.replace(text.find(from), from.size(), to);
}

// Draws pages 1, 6, 11 and so on.
std::vector<std::string> drawn_pages(Document const& document)
{
    std::vector<std::string> pages;
    for (std::size_t i = 0; i < document.pages.size(); i += 5)
        pages.push_back(draw_svg(document.pages[i]));
    return pages;
}

}

TEST(Novel, StandsOnItsGridAndInItsArea)
{
    auto const document = compiled(with_gaps(novel(), "\"0\": 1"));
    // Stops the test here when compiling failed and the document is empty.
    ASSERT_GT(document.pages.size(), 300u);
    std::set<std::size_t> openings;
    for (auto const& found : find_marks(document.pages))
        if (found.mark->label == "vn-opener")
            openings.insert(found.page);
    EXPECT_EQ(openings.size(), 13u);

    auto off_grid = 0, outside = 0;
    for (std::size_t page = 1; page <= document.pages.size(); ++page) {
        auto const words = words_on(document.pages[page - 1]);
        if (openings.contains(page)) {
            EXPECT_EQ(page % 2, 1u) << "a chapter begins on the left";
            // Fails only if the page before is both blank and itself an opening. The test for page
            // 1 must come first, as there is no page before it to look up.
            EXPECT_TRUE(page == 1 || !words_on(document.pages[page - 2]).empty() || !openings.contains(page - 1));
        }
        if (words.empty()) {
            // A blank page is allowed only just before an opening, where it moves the chapter to a
            // right-hand page.
            EXPECT_TRUE(openings.contains(page + 1)) << "page " << page << " is blank";
            EXPECT_TRUE(document.pages[page - 1].frame->items.size() <= 1);
        }
        auto const left = page % 2 == 1 ? left_of_odd_pages : 396 - left_of_odd_pages - line_width;
        for (auto const& word : words) {
            // Leaves out what stands above or below the text. A baseline between 558 and 565 is
            // still looked at, and counts as outside.
            auto const in_the_text = word.y > 54 && word.y < 565;
            if (!in_the_text)
                continue;
            // Punctuation hangs out a little.
            outside += word.x < left - 6 || word.right > left + line_width + 6 || word.y > 558;
            // Whole numbers are on the grid: a baseline of 77.868 gives 1, while 78 gives about
            // 1.008, which is 0.13 off once multiplied back.
            auto const lines = (word.y - first_baseline) / line_step;
            // Only body text and text at 0.94 of it, 10.152, must keep to the grid, and page 1 is
            // exempt. Multiplying by the step makes 0.02 a distance on the page, not a share of a
            // line.
            off_grid += page > 1 && (word.size == body_size || std::abs(word.size - 0.94 * body_size) < 0.001) && std::abs(lines - std::round(lines)) * line_step > 0.02;
        }
    }
    EXPECT_EQ(off_grid, 0);
    EXPECT_EQ(outside, 0);
}

TEST(Novel, KeepsLinesCompany)
{
    // This must stand in the sample word for word, as replaced() looks for it. Putting it in its
    // own place, as for widows below, leaves the source as it was.
    constexpr std::string_view costs = "widow: 100%, orphan: 0%";
    auto lines_with = [&](std::string_view other) { return body_lines(compiled(replaced(with_gaps(novel(), "\"0\": 1"), costs, other))); };
    auto const none = lines_with("widow: 0%, orphan: 0%"), widows = lines_with(costs), orphans = lines_with("widow: 0%, orphan: 100%");

    auto texts = [](std::vector<BodyLine> const& lines) {
        std::vector<std::string> texts;
        for (auto const& line : lines)
            texts.push_back(line.text);
        return texts;
    };
    // Costs may move a line to another page, but the lines themselves must break at the same words
    // in the same order.
    EXPECT_EQ(texts(none), texts(widows)) << "the rule is no matter of breaking lines";
    EXPECT_EQ(texts(none), texts(orphans));

    auto count = [](std::vector<BodyLine> const& lines, auto const& is_lonely) {
        auto lonely = 0;
        // Compares neighbours that have a page break between them; starting at 1 gives each line
        // one before it.
        for (std::size_t i = 1; i < lines.size(); ++i)
            lonely += lines[i].page != lines[i - 1].page && is_lonely(lines[i - 1], lines[i]);
        return lonely;
    };
    // The last line of a paragraph at the head of a page. A paragraph of one line also begins
    // there and is not counted.
    auto is_widow = [](BodyLine const&, BodyLine const& after) { return after.ends && !after.begins; };
    // The first line of a paragraph left at the foot of a page while the rest goes on overleaf.
    auto is_orphan = [](BodyLine const& before, BodyLine const&) { return before.begins && !before.ends; };
    // Without costs lonely lines must occur, or the zeros below would prove nothing.
    EXPECT_GT(count(none, is_widow), 10);
    EXPECT_EQ(count(widows, is_widow), 0);
    EXPECT_GT(count(none, is_orphan), 10);
    EXPECT_EQ(count(orphans, is_orphan), 0);
}

TEST(Novel, OpensSpaceBeforeOneParagraph)
{
    auto places = [](std::string const& gaps) {
        std::vector<Found> paragraphs;
        for (auto const& found : find_marks(compiled(with_gaps(novel(), gaps)).pages))
            if (found.mark->kind == MarkKind::Paragraph || found.mark->kind == MarkKind::NextParagraph)
                paragraphs.push_back(found);
        return paragraphs;
    };
    // Keys count paragraphs from 1, as the index k - 1 below shows, so 0 picks none of them and
    // gives the places to compare with.
    auto const without = places("\"0\": 1");
    for (auto const k : { 5, 130, 1000 }) {
        auto const with = places("\"" + std::to_string(k) + "\": 12.00");
        // Both lists are indexed alike from here on, up to 999, so the novel needs at least 1000
        // paragraphs.
        ASSERT_EQ(with.size(), without.size());
        auto const at = static_cast<std::size_t>(k - 1);
        EXPECT_EQ(with[at].page, without[at].page);
        // The new gap takes the place of the usual 4.968 and is not added to it, so the paragraph
        // moves down by 7.032.
        EXPECT_NEAR(with[at].at.y - without[at].at.y, 12 - 4.968, 0.001) << k;
        auto moved = 0;
        for (std::size_t i = 0; i < at; ++i)
            moved += with[i].page != without[i].page || with[i].at != without[i].at;
        EXPECT_EQ(moved, 0) << "of those before " << k;
    }
}

TEST(Novel, SaysWhatItsPagesAre)
{
    // Puts the chapter's title into the head of left and right pages alike, so that the loop below
    // can check it on both.
    auto const document = compiled(replaced(novel(), "if calc.even(p) { \"A. Writer\" } else { \"The Long Road\" }", "chapter-head.get()"));
    std::vector<std::string> folios, listed;
    for (auto const& found : find_marks(document.pages))
        if (found.mark->label == "vn-folio-at")
            folios.push_back(found.mark->value);
    for (auto const& word : words_on(document.pages[0]))
        if (word.x > 300)
            listed.push_back(word.text);
    EXPECT_EQ(folios.front(), "i");
    // Page 1 lists the pages of the others in its right-hand column, in order, but not its own
    // "i".
    EXPECT_EQ(listed, std::vector(folios.begin() + 1, folios.end()));

    auto chapter = std::string();
    for (std::size_t page = 3; page <= document.pages.size(); ++page) {
        auto const words = words_on(document.pages[page - 1]);
        if (words.empty())
            continue;
        if (words.front().y > 54) { // no head: a chapter begins
            EXPECT_GT(words.front().size, 19);
            // Remembered for the pages that follow. Their heads need only start with it, since
            // this is just the first run of the title.
            chapter = words.front().text;
        } else {
            EXPECT_TRUE(words.front().text.starts_with(chapter)) << "page " << page << " says " << words.front().text;
        }
        // Numbering starts anew on the third page: page 3 says 1.
        EXPECT_EQ(words.back().text, std::to_string(page - 2));
    }
}

TEST(Novel, IsTheSameOnEveryThread)
{
    // Ends the novel before chapter 3. If the marker were absent, find would give npos and the
    // whole text would be kept.
    auto const source = novel().substr(0, novel().find("#vn-recto-break()\n#metadata(\"chapter-3\")"));
    auto const pages = drawn_pages(compiled(source));
    for (auto const shared : { false, true }) {
        // Nothing reads this by name; what matters is that it lives while the threads of the
        // second pass run.
        auto const work = shared ? std::optional(SharedWork()) : std::nullopt;
        std::vector<std::vector<std::string>> results(8);
        std::vector<std::jthread> threads;
        // Each thread writes to its own element, and the vector keeps its size, so no lock is
        // needed.
        for (auto& result : results)
            threads.emplace_back([&] { result = drawn_pages(compiled(source)); });
        // Destroying a jthread joins it, so the results are complete before they are read.
        threads.clear();
        for (auto const& result : results)
            EXPECT_TRUE(result == pages);
    }
}

}
