/*
 * Checks how a press catalogue in TOML becomes a press: which sentence refuses a faulty one, which
 * values are passed over, which words lead to a catalogue, and what the carried ones hold. The
 * first two tests give their text to loaded(), which writes it to a folder of its own and loads it
 * by name. The last two call load_press and parse_press themselves, since they are about names and
 * about the carried catalogues. Page ranges and prices are turned into short strings, so that a
 * whole catalogue can be compared in one list.
 */
#include "folvane/printing/press.hpp"

#include "base/number.hpp"
#include "base/text.hpp"
#include "tests/temporary_folder.hpp"

#include <gmock/gmock.h>
#include <sys/stat.h>

namespace folvane::press {
namespace {

using testing::ElementsAre;

// The message of a failure holds the path of the temporary folder, so that path is replaced by
// BOOK and the sentences can be compared whole.
Result<SharedPress> loaded(std::string_view catalogue)
{
    TemporaryFolder const folder;
    folder.write("mine.toml", catalogue);
    auto press = load_press(folder.path, "mine.toml");
    return press ? press : fail(replace_all(press.error().message, folder.path.string(), "BOOK"));
}

// Gives "72..600", or "24.." when the upper end is still that of a default PageRange, which means
// no limit. No range at all is "none".
std::string range_text(std::optional<PageRange> const& range)
{
    return !range ? "none" : std::to_string(range->min) + ".." + (range->max == PageRange {}.max ? "" : std::to_string(range->max));
}

TEST(Catalogue, NamesItsFirstFault)
{
    // Several rows hold two faults, and the sentence shows which is looked for first. Having no
    // product and no market comes before a paper with no id, a market's id before a paper's, and
    // the trims of one product before the id of the next. An id of 3 counts as no id, and a band
    // with one page number or a bare 7 as no band.
    constexpr std::pair<std::string_view, std::string_view> cases[] = {
        { "id = ", "press BOOK/mine.toml is not TOML" },
        { "\xff", "reading BOOK/mine.toml" },
        { "", "press BOOK/mine.toml makes nothing and sells nowhere" },
        { "paper = [{}]\n[terms]", "press BOOK/mine.toml makes nothing and sells nowhere" },
        { "product = ['paperback']", "a product with no id" },
        { "product = [{ id = 'a', trim = [{}] }, {}]", "a trim with no size" },
        { "product = [{ id = 'a' }]\npaper = [{}]\nmarket = [{ id = 3 }]", "a market with no id" },
        { "product = [{ id = 'a' }]\npaper = [{}]", "a paper with no id" },
        { "market = [{ id = 'm', printing = [{ band = [{ pages = [1, 2] }] }] }]", "a price list line with no ink" },
        { "market = [{ id = 'm', printing = [{ ink = 'red', band = [{ pages = [1] }, 7] }] }]", "the price list for red ink has no page bands" },
    };
    for (auto const& [catalogue, sentence] : cases) {
        auto const press = loaded(catalogue);
        EXPECT_EQ(press ? "loads" : press.error().message, sentence) << catalogue;
    }
}

TEST(Catalogue, TakesValuesOfTheWrongKindAsAbsent)
{
    auto const press = loaded(R"(
        read_on = 2026-01-01
        terms = { royalty = 1, setup_fee = "none" }
        paper = [{ id = "a", caliper = 0, pages_per_inch = 444 }, { id = "b", pages_per_inch = 400 }, { id = "c", pages_per_inch = 0 }]
        [[product]]
        id = "book"
        name = 7
        spine_text_minimum_pages = 79.0
        trim = [{ size = "a" }, { size = "b", pages = [] }, { size = "c", pages = [32] }, { size = "d", pages = [-4, 90] }]
        rule = ["nothing", { pages = [72] }, { pages = [72, 600, 9] }, { pages = [-1, 600] }, { pages = [24, -1] }]
    )")
                           .value();
    // With no name given, the name is the id, which for a file is its path.
    EXPECT_TRUE(press->name.ends_with("/mine.toml") && press->id == press->name);
    // The date is a TOML date and not a string, so it is absent.
    EXPECT_TRUE(press->prints && press->certain && !press->distributes && !press->read_on);
    EXPECT_TRUE(press->terms.royalty == 1.0 && !press->terms.setup_fee);
    // A caliper that is given wins over pages_per_inch, even when it is 0. Otherwise it is one
    // divided by the pages: 1 / 400 = 0.0025. Zero pages per inch give no caliper, not a division
    // by zero.
    EXPECT_TRUE(press->papers[0].caliper == 0.0 && press->papers[1].caliper == 0.0025 && !press->papers[2].caliper);

    auto const& product = press->products.at(0);
    // The name 7 gives way to the id, and 79.0 is no page count because it is not a whole number
    // in TOML.
    EXPECT_TRUE(product.name == "book" && product.binding == "perfect" && !product.spine_text_minimum_pages);
    std::vector<std::string> ranges;
    for (auto const& trim : product.trims)
        ranges.push_back(range_text(trim.pages));
    for (auto const& rule : product.rules)
        ranges.push_back(range_text(rule.pages));
    // Four trims, then five rules. A trim with one number is open above it and an empty list
    // starts at 1, but a rule needs both numbers. A negative lower end becomes 0, a negative upper
    // end means no limit, and a third number is passed over.
    EXPECT_THAT(ranges, ElementsAre("none", "1..", "32..", "0..90", "none", "none", "72..600", "0..600", "24.."));
}

TEST(Catalogue, IsACarriedOneOrAPlainFileOfTheBook)
{
    TemporaryFolder const folder;
    // This file has the name of a carried catalogue, and the carried one must win.
    auto const file = folder.write("kdp", "name = 'Mine'\nproduct = [{ id = 'a' }]");
    EXPECT_EQ(load_press(folder.path, "kdp").value()->name, "Amazon KDP");
    EXPECT_EQ(load_press("/elsewhere", file.string()).value()->name, "Mine");

    // Opening a pipe to read waits for a writer, and /dev/zero has no end, so load_press has to
    // turn both away before it reads them.
    ASSERT_EQ(mkfifo((folder.path / "pipe").c_str(), 0600), 0);
    // The file is there as seen from the working directory. Its refusal below therefore shows that
    // a relative path is looked for in the book's folder only.
    ASSERT_TRUE(files::is_file("data/presses/lulu.toml")) << "from where the program was started";
    for (std::string const word : { "KDP", ".", "pipe", "/dev/zero", "data/presses/lulu.toml" })
        EXPECT_EQ(load_press(folder.path, word).error().message,
            "no press called " + word + ". Folvane has kdp, ingramspark, lulu, or give the path to one.");
}

// A slip in a carried catalogue fails nothing, since what is mistyped is absent. So its figures are added up.
TEST(Catalogue, CarriesThePublishedFigures)
{
    // One line for each market: its id, the number of price lines, the sum over their bands, and
    // the currency. A band counts as its price for 100 pages, so one of 1.00 and 0.012 a page adds
    // 2.20, and a slip of 0.0001 in a price per page still moves the total by 0.01.
    auto const totals = [](Press const& press) {
        std::vector<std::string> lines;
        for (auto const& market : press.markets) {
            double total = 0;
            for (auto const& line : market.printing)
                for (auto const& band : line.bands)
                    total += band.fixed + 100 * band.per_page;
            lines.push_back(market.id + " " + std::to_string(market.printing.size()) + " " + fixed_decimals(total, 2) + " " + market.currency);
        }
        return lines;
    };
    auto const kdp = parse_press("kdp").value(), ingramspark = parse_press("ingramspark").value(), lulu = parse_press("lulu").value();
    EXPECT_THAT(totals(*kdp), ElementsAre("amazon.com 6 42.91 USD", "amazon.co.uk 4 25.84 GBP", "amazon.de 4 29.19 EUR"));
    EXPECT_THAT(totals(*ingramspark), ElementsAre());
    EXPECT_THAT(totals(*lulu),
        ElementsAre("united-states 60 972.58 USD", "united-kingdom 60 780.60 GBP", "europe 60 845.21 EUR", "australia 60 1454.95 AUD",
            "canada 60 1404.51 CAD"));

    std::vector<std::string> products;
    for (auto const& press : { kdp, ingramspark, lulu }) {
        EXPECT_EQ(press->read_on, "2026-09-24");
        // Only the last trim shows its range of pages. A 0 for the spine text and a "-" for the
        // cover mean that the catalogue gives none.
        for (auto const& product : press->products)
            products.push_back(product.binding + " " + std::to_string(product.trims.size()) + " " + range_text(product.trims.back().pages) + " "
                + std::to_string(product.spine_text_minimum_pages.value_or(0)) + " " + product.cover.value_or("-"));
    }
    EXPECT_THAT(products,
        ElementsAre("perfect 10 24..828 79 kdp-paperback", "case-laminate 5 75..550 79 -", "perfect 5 18..1200 48 ingramspark-paperback",
            "case-laminate 2 18..800 0 -", "cloth 2 18..800 48 -", "jacketed-case 1 18..800 0 -", "perfect 15 32..250 81 lulu-paperback",
            "case-wrap 15 24..800 81 -", "linen-wrap 6 24..800 81 -"));
    EXPECT_TRUE(kdp->terms.royalty == 0.6 && !kdp->terms.wholesale_discount && kdp->notes.size() == 4);
    EXPECT_TRUE(lulu->papers.at(2).caliper == 1.0 / 444 && lulu->notes.size() == 7 && ingramspark->notes.size() == 4);
}

}
}
