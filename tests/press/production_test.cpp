/*
 * Follows a book's settings to its press: what is chosen, what a copy costs or why it has no
 * price, what an ebook earns, and how this is worded and offered to the author. The fixture puts
 * two catalogues in a folder, one that loads and one that is refused. Most tests write choices as
 * TOML, let production_settings settle them, and hand the Production to the function under test.
 * Settling does not fail over a catalogue that can't be loaded: estimate reports the error, while
 * the descriptions and offers make do without the press.
 */
#include "folvane/printing/press.hpp"

#include "base/number.hpp"
#include "base/text.hpp"
#include "folvane/project.hpp"
#include "tests/temporary_folder.hpp"

#include <gmock/gmock.h>

namespace folvane::press {
namespace {

using testing::ElementsAre;

// Four price lines compete for black ink. White paper costs 1 by the line that names it, although
// general lines follow. Cream costs 3, by the later of the two general lines. The one for large
// trims is passed over on a regular trim. The product also lists papers that have no entry of
// their own, and kraft has an entry but is not in the product.
constexpr std::string_view own_catalogue = R"(
    name = "Corner Shop"
    paper = [{ id = "white", name = "Snow" }, { id = "kraft" }]
    [[product]]
    id = "paperback"
    papers = ["cream", "white", "colour"]
    inks = ["black", "colour"]
    custom_trim = true
    rule = [{ pages = [-1, 827] }]
    [[market]]
    id = "us"
    currency = "CHF"
    printing = [
        { ink = "black", paper = "white", band = [{ pages = [-1, 827], fixed = 1 }] },
        { ink = "black", band = [{ pages = [1, 827], fixed = 2 }] },
        { ink = "black", band = [{ pages = [1, 827], fixed = 3 }] },
        { ink = "black", class = "large", band = [{ pages = [1, 827], fixed = 4 }] },
    ])";

// Lays the settings over the defaults. An empty string is valid TOML and leaves the defaults as
// they are.
Design design_with(std::string_view settings)
{
    TomlValue const layer { parse_toml(settings).value() };
    return theme::defaults(&layer);
}

class Book : public testing::Test {
protected:
    Book()
    {
        folder.write("mine.toml", own_catalogue);
        // This is valid TOML, but a market with no id is refused when the catalogue is loaded.
        folder.write("broken.toml", "market = [{}]");
    }

    // The book file is parsed from the string and never written. The folder is passed along so
    // that a provider such as mine.toml can be found in it.
    project::Project project_with(std::string_view book_file) const { return { folder.path, parse_toml(book_file).value() }; }

    // The choices become the inside of an inline table, so they must be pairs with commas between
    // them, or nothing.
    Production production_with(std::string const& choices) const
    {
        return production_settings(project_with("production = { " + choices + " }"), design_with("page.trim = '6x9in'"));
    }

    TemporaryFolder folder;
};

TEST_F(Book, ChoosesWhatItsPressKnows)
{
    // After the colon stand the settings that count as the author's own, in a fixed order and not
    // that of the book file. What has the wrong type or is unknown to the press falls back to the
    // default and is not listed, and neither is colour from the design, which is the default
    // anyway. A black design doesn't reach the fourth row, but does reach the fifth, whose book
    // file has a [theme]. The paper under production wins over the cover's and is kept as written,
    // with its space and capital.
    constexpr struct {
        std::string_view book_file, design, production;
    } cases[] = {
        { "", "", "kdp us paperback cream 5.5x8.5in colour:" },
        { "production = 'lulu'", "page.ink = 'colour'", "kdp us paperback cream 5.5x8.5in colour:" },
        { "production = { provider = 'KDP', paper = 3, market = 'mars', binding = 'spiral' }", "", "kdp us paperback cream 5.5x8.5in colour:" },
        { "production = { paper = 'groundwood', ink = 'premium-colour' }", "page.ink = 'black'", "kdp us paperback cream 5.5x8.5in colour:" },
        { "[theme]", "page = { trim = '6x9in', ink = 'black' }", "kdp us paperback cream 6x9in black: trim ink" },
        { "production = { market = 'uk', trim = '5x8in', ink = 'color' }", "page.ink = 'black'", "kdp uk paperback cream 5x8in colour: trim ink market" },
        { "cover.paper = 'color'", "", "kdp us paperback colour 5.5x8.5in colour: paper" },
        { "cover.paper = 'white'\nproduction.paper = ' White'", "", "kdp us paperback  White 5.5x8.5in colour: paper" },
        { "production = { provider = 'lulu', binding = 'linen', paper = 'coated' }", "", "lulu us linen coated 5.5x8.5in colour: provider paper binding" },
        { "production = { provider = 'broken.toml', binding = 'hardcover' }", "", "broken.toml us paperback cream 5.5x8.5in colour: provider" },
    };
    for (auto const& [book_file, design, expected] : cases) {
        auto const made = production_settings(project_with(book_file), design_with(design));
        auto const text = join({ made.provider, made.market, made.binding, made.paper, made.trim, made.ink }, " ") + ": " + join(made.chosen, " ");
        // With nothing chosen the text ends in a space, which trim takes off.
        EXPECT_EQ(trim(text), expected) << book_file;
    }
}

TEST_F(Book, HasThePressesPriceOrASentence)
{
    constexpr bool black = false, colour = true;
    // Pages are rounded up to an even number before pricing: 201 become 202, and 1.00 + 202 x
    // 0.012 = 3.424. The limits are tested on the count as given, so 23 is refused although 24
    // would pass. At Corner Shop 827 pages pass the limit, but no band holds 828. A trim is large
    // when either side is over, as 6.14x9in and 5x9.02in show. Cream with colour is refused only
    // when the author chose it; a default paper gives way.
    struct {
        std::string choices;
        std::uint64_t pages;
        bool colour;
        std::string_view price;
    } const cases[] = {
        { "", 200, black, "3.400 USD" },
        { "", 201, black, "3.424 USD" },
        { "", 109, black, "2.300 USD" },
        { "", 111, black, "2.344 USD" },
        { "trim = '6.14x9.21in'", 300, black, "6.100 USD" },
        { "trim = 'A5'", 300, black, "4.600 USD" },
        { "trim = 'A4'", 300, black, "6.100 USD" },
        { "trim = '4x6in'", 300, black, "4.600 USD" },
        { "trim = '6.12x9in'", 300, black, "4.600 USD" },
        { "trim = '6.14x9in'", 300, black, "6.100 USD" },
        { "trim = '5x9.02in'", 300, black, "6.100 USD" },
        { "trim = '8.5x8.5in'", 40, colour, "4.200 USD" },
        { "trim = '3.9x6in'", 300, black, "it does not stock 3.9x6in. It stocks 4x6in to 8.5x11.69in" },
        { "trim = '9x7in'", 300, black, "it does not stock 9x7in. It stocks 4x6in to 8.5x11.69in" },
        { "binding = 'hardcover', trim = 'A5'", 200, black, "it does not stock A5. It stocks 5.5x8.5in, 6x9in, 6.14x9.21in, 7x10in, 8.25x11in" },
        { "", 40, colour, "3.600 USD" },
        { "", 41, colour, "3.730 USD" },
        { "ink = 'black'", 200, colour, "3.400 USD" },
        { "market = 'uk'", 200, colour, "9.550 GBP" },
        { "provider = 'lulu'", 200, black, "9.390 USD" },
        { "provider = 'lulu', binding = 'linen', trim = '8.5x11in', paper = 'coated', market = 'ca'", 300, colour, "114.350 CAD" },
        { "", 23, black, "23 pages is under its 24-page minimum" },
        { "", 900, black, "900 pages is over its 828-page maximum" },
        { "paper = 'cream'", 200, colour, "KDP prints colour ink on white paper only" },
        { "paper = 'White'", 200, black, "it has no White paper. It has cream, white, groundwood" },
        { "binding = 'hardcover', trim = '5x8in'", 200, black, "it does not stock 5x8in. It stocks 5.5x8.5in, 6x9in, 6.14x9.21in, 7x10in, 8.25x11in" },
        { "provider = 'ingramspark', trim = '5.25x8in'", 200, black, "it publishes no printing prices" },
        { "provider = 'broken.toml'", 200, black, "a market with no id" },
        { "provider = 'mine.toml', paper = 'white'", 2, black, "1.000 CHF" },
        { "provider = 'mine.toml'", 2, black, "3.000 CHF" },
        { "provider = 'mine.toml'", 827, black, "Corner Shop publishes no price for a 828-page book in us" },
        { "provider = 'mine.toml'", 828, black, "828 pages is over its 827-page maximum" },
        { "provider = 'mine.toml'", 2, colour, "Corner Shop publishes no price for colour ink on cream paper, perfect bound, on a regular trim in us" },
    };
    for (auto const& [choices, pages, in_colour, expected] : cases) {
        auto const price = estimate(production_with(choices), pages, in_colour);
        EXPECT_EQ(price ? fixed_decimals(price->cost, 3) + " " + price->currency : full_text(price.error()), expected) << choices;
    }

    // The market and binding are set by hand, because production_settings would replace unknown
    // ones with defaults. The binding is looked at first: the second sentence is about the scroll,
    // though the market is still mars.
    auto unknown = default_production("6x9in");
    unknown.market = "mars";
    EXPECT_EQ(estimate(unknown, 200, black).error().message, "it does not sell in mars. It sells in amazon.com, amazon.co.uk, amazon.de");
    unknown.binding = "scroll";
    EXPECT_EQ(estimate(unknown, 200, black).error().message, "it does not make a scroll. It makes paperback, hardcover");
    auto const refusal = check_print_spec(parse_press("kdp").value()->products, { "hardcover", "6x9in", "white", "colour", 200 }).error();
    EXPECT_EQ(describe_refusal(refusal), "it does not print colour ink. It prints black, premium-colour");
}

TEST_F(Book, EarnsLessByEveryTenthOfAMegabyte)
{
    // Delivery costs 0.15 for each megabyte of 1,048,576 bytes, counted in tenths and rounded up.
    // 2,621,440 bytes are exactly 2.5, so 0.375, and one byte more makes 2.6, so 0.39. It comes
    // off after the share is taken: 4.99 x 0.7 - 0.375 = 3.118. The result stops at 0, and the
    // share of 35 percent pays no delivery.
    constexpr struct {
        double price;
        std::uint64_t bytes;
        double delivery, at_seventy, at_thirty_five;
    } cases[] = {
        { 4.99, 2'621'440, 0.375, 3.118, 1.7465 },
        { 4.99, 2'621'441, 0.39, 3.103, 1.7465 },
        { 1, 1, 0.015, 0.685, 0.35 },
        { 1, 0, 0, 0.7, 0.35 },
        { 0.99, 10'485'760, 1.5, 0, 0.3465 },
    };
    for (auto const& expected : cases) {
        auto const earned = ebook_earnings(expected.price, expected.bytes);
        EXPECT_NEAR(earned.delivery, expected.delivery, 1e-9) << expected.bytes;
        EXPECT_NEAR(earned.at_seventy, expected.at_seventy, 1e-9) << expected.bytes;
        EXPECT_NEAR(earned.at_thirty_five, expected.at_thirty_five, 1e-9) << expected.bytes;
    }
    EXPECT_EQ(list_price(project_with("book.price = 5")), 5.0);
    // A price in quotes is text, and so no price.
    EXPECT_EQ(list_price(project_with("book.price = '4.99'")), std::nullopt);
}

TEST_F(Book, IsDescribedWithOrWithoutItsPress)
{
    auto const british = production_with("market = 'uk'"), broken = production_with("provider = 'broken.toml'");
    EXPECT_EQ(market_name(british), "amazon.co.uk");
    EXPECT_EQ(production_line(british, true), "Amazon KDP paperback · amazon.co.uk · premium colour · cream paper");
    EXPECT_EQ(production_line(broken, false), "broken.toml paperback · us · black and white · cream paper");
    EXPECT_EQ(rates_line(british, true).line, "Amazon KDP paperback · amazon.co.uk · premium-colour ink");
    EXPECT_EQ(rates_line(british, true).currency, "GBP");
    // With no press to ask, the provider's name is left blank, which is why the line begins with a
    // space. The currency is joined on to show that it is empty too.
    EXPECT_EQ(rates_line(broken, false).line + rates_line(broken, false).currency, " paperback · us · black ink");
}

TEST_F(Book, IsOfferedWhatItsPressHas)
{
    // Only carried presses are offered as provider, even to a book that uses its own. A paper must
    // be in both the product and the catalogue's papers, so Corner Shop offers Snow but not kraft.
    // The paper now set is added at the end under its own word when the press has no entry for it,
    // so that the present choice doesn't vanish from the list.
    struct {
        std::string choices, key, offered;
    } const cases[] = {
        { "provider = 'mine.toml'", "provider", "kdp=Amazon KDP ingramspark=IngramSpark lulu=Lulu " },
        { "", "binding", "paperback=Paperback hardcover=Hardcover " },
        { "paper = 'colour'", "paper", "cream=Cream white=White colour=colour " },
        { "provider = 'mine.toml'", "paper", "white=Snow cream=cream " },
        { "provider = 'ingramspark'", "paper", "white=White cream=Cream colour=Colour " },
        { "provider = 'broken.toml'", "market", "" },
        { "", "ink", "" },
    };
    for (auto const& [choices, key, expected] : cases) {
        std::string offered;
        for (auto const& [value, label] : production_choices(production_with(choices), key))
            offered += value + "=" + label + " ";
        EXPECT_EQ(offered, expected) << choices;
    }
    EXPECT_THAT(cover_papers(project_with(""), theme::defaults()), ElementsAre("cream", "white"));
    // With no catalogue to go by, the three general papers are offered.
    EXPECT_THAT(cover_papers(project_with("production.provider = 'broken.toml'"), theme::defaults()), ElementsAre("cream", "white", "colour"));
}

TEST_F(Book, HasThePressesThicknessOfPaperOrAGeneralOne)
{
    // A press that can't be loaded is passed as null, and the paper then gets a general thickness
    // by its word, whatever its spaces and capitals. An entry without a caliper, such as Snow,
    // keeps its name and takes the general figure. Kraft has neither, so there is none. At KDP the
    // thickness of white paper also depends on the ink.
    auto const caliper = [&](std::string_view provider, std::string_view word, std::string_view ink = "") {
        auto const paper = paper_caliper(load_press(folder.path, provider).value_or(nullptr).get(), word, ink);
        return paper ? paper->name + " " + fixed_decimals(paper->caliper, 6) : "none";
    };
    EXPECT_EQ(caliper("lulu", "cream"), "60# uncoated cream 0.002252");
    EXPECT_EQ(caliper("nobody", " Cream"), "cream 0.002500");
    EXPECT_EQ(caliper("mine.toml", "white"), "Snow 0.002252");
    EXPECT_EQ(caliper("mine.toml", "kraft"), "none");
    EXPECT_EQ(caliper("kdp", "white", "black"), "White 0.002252");
    EXPECT_EQ(caliper("kdp", "white", "premium-colour"), "White 0.002347");
}

}
}
