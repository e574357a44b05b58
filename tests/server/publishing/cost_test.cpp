/*
 * Tests the table that tells what a book would cost at other page and type sizes. A sweep sets the
 * book once for each pair of sizes in the background, and callers ask cost_progress again with the
 * same key until it is no longer working. The first half replaces the page counts with scripted
 * ones, to control order and timing; the second asks /api/cost for a real book with a small price
 * list of its own.
 */
#include "folvane/gui/server/publishing/cost_sweep.hpp"

#include "base/internal_fault.hpp"
#include "base/number.hpp"
#include "folvane/printing/print.hpp"
#include "tests/server/small_book.hpp"

#include <gmock/gmock.h>
#include <semaphore>
#include <set>

namespace folvane::gui::server {
namespace {

using testing::ElementsAre;

// ---- The sweep, with scripted page counts ----

class Sweep : public testing::Test {
protected:
    // Jobs may still use the gate and the counter of this object, so they have to end before its
    // members go.
    ~Sweep() override { wait_for_jobs(); }

    // Describes a sweep over three trims and the given sizes. The design stands at 5.5x8.5in and
    // 11pt, so only a sweep that includes 11pt has a row for the book as it is.
    CostJob job_for(std::vector<std::string> sizes, decltype(CostJob::count_pages) count_pages) const
    {
        return {
            .count_pages = std::move(count_pages),
            .design = { parse_toml("page.trim = '5.5x8.5in'\ntype.size = '11pt'").value() },
            .trims = { "5x8in", "5.5x8.5in", "6x9in" },
            .sizes = std::move(sizes),
            .production = press::default_production("7x10in"),
        };
    }

    // Each row waits until the test lets it through.
    CostJob held_job(std::string size)
    {
        return job_for({ std::move(size) }, [this](Design const&) {
            // Counted before the wait, so a test can tell that a row is under way while it is
            // still held.
            ++rows_begun;
            gate.acquire();
            return 200;
        });
    }

    // The first call begins the sweep if the key is new, and the further ones only ask how far it
    // is.
    CostProgress to_the_end(std::uint64_t key, CostJob const& job) const
    {
        CostProgress progress;
        wait_until([&] { return !(progress = cost_progress(record, key, job)).working; });
        return progress;
    }

    std::shared_ptr<CostSweep> record = std::make_shared<CostSweep>();
    // Starts at zero, so a held row stops until a test releases it.
    std::counting_semaphore<> gate { 0 };
    std::atomic<int> rows_begun = 0;
};

TEST_F(Sweep, SortsByCostThenByPages)
{
    // Keys are trim and type size run together. The counts lie on both sides of the limits: 20 is
    // too few, 900 and 950 are too many.
    std::map<std::string, std::uint64_t> const pages { { "5x8in10pt", 950 }, { "5x8in11pt", 900 }, { "5.5x8.5in10pt", 300 },
        { "5.5x8.5in11pt", 401 }, { "6x9in10pt", 20 }, { "6x9in11pt", 299 } };
    auto const progress = to_the_end(1, job_for({ "10pt", "11pt" }, [&](Design const& design) {
        return pages.at(std::string(theme::text(design, "page.trim")) + current_type_size(design));
    }));

    std::vector<std::string> rows;
    for (auto const& row : progress.options)
        rows.push_back(row.trim + " " + row.type_size + " " + (row.cost ? fixed_decimals(*row.cost, 3) : *row.refused) + (row.current ? " today" : ""));
    // Rows with a price come first. The refused ones have none and follow by pages: 20, 900, 950.
    EXPECT_THAT(rows,
        ElementsAre("5.5x8.5in 10pt 4.600", "6x9in 11pt 4.600", "5.5x8.5in 11pt 5.824 today", "6x9in 10pt 20 pages is under its 24-page minimum",
            "5x8in 11pt 900 pages is over its 828-page maximum", "5x8in 10pt 950 pages is over its 828-page maximum"));
    // Today's 5.824 less the cheapest 4.600.
    EXPECT_NEAR(progress.saving.value(), 1.224, 1e-9);
    EXPECT_FALSE(to_the_end(2, job_for({ "10pt" }, [](Design const&) { return 200; })).saving) << "no row is the book's own";
}

TEST_F(Sweep, GivesEachRowOnceWhenAKeyComesBackWithinARow)
{
    cost_progress(record, 10, held_job("10pt"));
    wait_until([&] { return rows_begun == 1; });
    auto const begun = cost_progress(record, 10, held_job("10pt"));
    EXPECT_TRUE(begun.working && begun.total == 3 && begun.doing == "5x8in, 10pt");

    // Both calls come while the first row is still held, so the key changes and returns before the
    // sweep can notice it between rows.
    cost_progress(record, 11, held_job("11pt"));
    cost_progress(record, 10, held_job("10pt"));
    gate.release(100);
    wait_for_jobs();
    EXPECT_EQ(to_the_end(10, held_job("10pt")).options.size(), 3);
    // One row had begun before the keys changed and three begin afterwards, while the answer holds
    // three rows and none twice.
    EXPECT_EQ(rows_begun, 1 + 3);
}

TEST_F(Sweep, EndsWithItsRowWhenTheWindowCloses)
{
    SmallBook const book;
    // Closing acts on the sweep in the context, so the one under test is put there.
    book.context->cost_sweep = record;
    cost_progress(record, 1, held_job("10pt"));
    wait_until([&] { return rows_begun == 1; });
    close_book_context(*book.context);
    book.context->cost_sweep = std::make_shared<CostSweep>();

    cost_progress(record, 2, held_job("11pt")); // a request that was under way
    gate.release(100);
    wait_for_jobs();
    // The held row may finish, but neither its sweep nor the late request begins another.
    EXPECT_EQ(rows_begun, 1);
}

TEST_F(Sweep, TellsAFaultOnceAndBeginsAnew)
{
    auto const broken = to_the_end(1, job_for({ "10pt" }, [](Design const&) -> std::uint64_t { throw InternalFault("A page was left open."); }));
    EXPECT_THAT(broken.error.value(), testing::StartsWith("Folvane hit a bug"));
    // The same key works again: the error was told once and does not stay in the record.
    EXPECT_EQ(to_the_end(1, job_for({ "10pt" }, [](Design const&) { return 200; })).options.size(), 3);
}

// ---- The request, on a real book ----

class Cost : public testing::Test {
protected:
    Cost() { write_catalogue("ink = 'black'"); }

    void write_catalogue(std::string const& ink) const
    {
        book.write("presses/mine.toml",
            "product = [{ id = 'paperback', papers = ['cream'], inks = ['black', 'colour'], custom_trim = true }]\n"
            "[[market]]\nid = 'us'\ncurrency = 'CHF'\n"
            "printing = [{ ink = 'colour', band = [{ pages = [1, 99], fixed = 9 }] }, { band = [{ pages = [1, 99], fixed = 2 }], "
                + ink + " }]");
    }

    // The extra text goes last, so it can open a table of its own.
    void write_book_file(std::string const& more) const
    {
        book.write("book.toml", "[book]\ntitle = 'The Long Road'\nauthor = 'A. Writer'\n[production]\nprovider = 'presses/mine.toml'\n" + more);
    }

    // Asks until the answer no longer says it is working. An error has no such member and ends the
    // wait too. The default query asks for a single row, which keeps the test short.
    Json finished(std::string_view query = "trims=6x9in&sizes=10pt") const
    {
        Json answer;
        wait_until([&] { return !(answer = parse_json(book.get("/api/cost", query).body).value()).value("working", false); });
        return answer;
    }

    SmallBook const book;
};

TEST_F(Cost, SetsTheBookAtFifteenSizes)
{
    auto const answer = finished("");
    ASSERT_EQ(answer["options"].size(), 15) << answer;
    EXPECT_EQ(answer["rates"], "Amazon KDP paperback · amazon.com · black ink");
    std::set<std::string> sizes, current;
    for (auto const& row : answer["options"]) {
        sizes.insert(row["type_size"]);
        if (row["current"])
            current.insert(row["trim"].get<std::string>() + " " + row["type_size"].get<std::string>());
        // The small book has too few pages for this printer at every size, yet each row still
        // tells its count.
        EXPECT_EQ(row["refused"], row["pages"].dump() + " pages is under its 24-page minimum");
    }
    EXPECT_THAT(sizes, ElementsAre("10.3pt", "10.8pt", "11.3pt"));
    EXPECT_THAT(current, ElementsAre("5.5x8.5in 10.8pt"));
}

TEST_F(Cost, OffersNoSmallerTypeOnceTheSmallestWasChosen)
{
    auto const sizes_at = [&](std::string const& size) {
        EXPECT_EQ(book.post("/api/design", R"({"key": "type.size", "value": ")" + size + "\"}").status, 200);
        auto const answer = finished("trims=5.5x8.5in");
        std::string sizes;
        for (auto const& row : answer["options"])
            sizes += row["type_size"].get<std::string>() + (row["current"] ? " today " : " ");
        return sizes;
    };
    // At 10.3pt the list stops at that size and goes no lower. At 12pt the usual three stay, and
    // the chosen size joins them.
    EXPECT_EQ(sizes_at("10.3pt"), "10.3pt today 10.8pt 11.3pt ");
    EXPECT_EQ(sizes_at("12pt"), "10.3pt 10.8pt 11.3pt 12pt today ");
}

TEST_F(Cost, FollowsTheProductionAndItsCatalogue)
{
    EXPECT_EQ(finished()["currency"], "USD");
    write_book_file("");
    EXPECT_EQ(finished()["options"][0]["cost"], 2.0);
    EXPECT_EQ(finished()["currency"], "CHF");

    auto const catalogue = book.folder.path / "presses/mine.toml";
    auto const before = std::filesystem::last_write_time(catalogue);
    write_catalogue("class = 'any'");
    // Two writes in quick succession could carry the same time, so it is set a second ahead to
    // make the change visible.
    std::filesystem::last_write_time(catalogue, before + std::chrono::seconds(1));
    auto const row = finished()["options"][0];
    // Without a price the row keeps its page count and gives the reason.
    EXPECT_TRUE(row["refused"] == "a price list line with no ink" && row["cost"].is_null() && row["pages"] > 0) << row;
}

TEST_F(Cost, IsThatOfColourForAColourPictureUnlessTheInkIsBlack)
{
    // Puts three things side by side: whether the book has colour, whether colour is priced, and
    // the cost.
    auto const said = [&](Json const& answer) { return Json { answer["has_colour"], answer["colour"], answer["options"][0]["cost"] }.dump(); };
    write_book_file("");
    // The query asks for colour although the book has none, so the price is 9.
    EXPECT_EQ(said(finished("trims=6x9in&sizes=10pt&colour=1")), "[false,true,9.0]");

    book.write("map.svg", "<svg xmlns='http://www.w3.org/2000/svg' width='9' height='9'><rect width='9' height='9' fill=\"#cc0000\"/></svg>");
    book.write("manuscript/03-map.md", "# The Map\n\n![A map](../map.svg)\n");
    EXPECT_EQ(said(finished()), "[true,true,9.0]");
    write_book_file("[theme.page]\nink = 'black'\n");
    // The picture is still found, but black ink in the theme brings the price back to 2.
    EXPECT_EQ(said(finished()), "[true,false,2.0]");
}

TEST_F(Cost, SaysWhichSizeCouldNotBeSet)
{
    EXPECT_THAT(finished("sizes=abc").value("error", ""), testing::StartsWith("setting the book at 5x8in, abc: "));
    // The failed row must have let go of the print lock, or later printing would wait for it.
    EXPECT_TRUE(std::unique_lock(print::print_lock(), std::try_to_lock));
}

}
}
