/*
 * Checks how findings about a book are worded for the window: which setting each one leads to, and
 * which page limits a printer sets. The first tests call the wording functions directly with
 * made-up findings and productions, the last two send /api/check for a whole book.
 */
#include "folvane/gui/server/findings.hpp"
#include "tests/server/small_book.hpp"

#include <nlohmann/json.hpp>

namespace folvane::gui::server {

TEST(Findings, LeadToWhereTheyAreMended)
{
    struct Case {
        std::string where, message;
        // Unset lets the place be worked out from the message, while an empty string means there
        // is none, so no link is written.
        std::optional<std::string> own_fix;
        std::string fix, label;
    };
    // The rows also fix precedence and case: "The margin and the TRIM" leads to the trim, though
    // the margin is named first, but "image not found" with a small i leads nowhere. A picture
    // name keeps its own colon.
    Case const cases[] = {
        { "figures", "Image not found: a:b.png", {}, "picture:a:b.png", "Choose a picture" },
        { "figures", "image not found: a.png", {}, "", "" },
        { "figures", "Image not found: a.png", "", "", "" },
        { "print", "The margin and the TRIM", {}, "design:page.trim", "Design · Trim size" },
        { "print", "Inside margin is 0.500in", "design:page.margin_inner", "design:page.margin_inner", "Design · Inner margin" },
        { "theme", "Nothing of note", {}, "design:", "Design" },
        { "figures", "Image not found: a.png", "design:part.image", "design:part.image", "Design" },
        { "metadata", "No author, no title", {}, "book:title", "Book details · title" },
        { "metadata", "Somebody is credited", {}, "book:", "Book details" },
        { "delivery", "The trim", {}, "publish:", "Publish" },
        { "structure", "The title", {}, "", "" },
    };
    for (auto const& [where, message, own_fix, fix, label] : cases) {
        auto const written = finding_setting_name({ .level = check::Level::Note, .where = where, .message = message, .fix = own_fix });
        EXPECT_EQ(written.contains("fix"), !fix.empty()) << message;
        EXPECT_EQ(written.value("fix", ""), fix) << message;
        EXPECT_EQ(written.value("fix_label", ""), label) << message;
    }
}

TEST(Findings, SayHowManyPagesAPressTakes)
{
    auto production = press::default_production("5.5x8.5in");
    production.paper = "white";
    // 900 pages exceed the maximum of 828 and get a sentence; 200 lie within the limits and get
    // none.
    EXPECT_EQ(production_line(production, 900, false), "Amazon KDP paperback, black ink: 900 pages is over its 828-page maximum.");
    EXPECT_EQ(production_line(production, 200, true), std::nullopt);
    EXPECT_EQ(print_cost_line(production, false), "Amazon KDP paperback, black ink: between 24 and 828 pages");
    production.ink = "standard-colour";
    EXPECT_EQ(print_cost_line(production, true), "Amazon KDP paperback, standard-colour ink: between 72 and 600 pages");
    // A size without known limits gets general words in place of numbers. The false below also
    // makes the line speak of black ink, though the production is set to colour.
    production.trim = "12x12in";
    EXPECT_EQ(print_cost_line(production, false), "Amazon KDP paperback, black ink: an extent it publishes");
    production.provider = "nobody";
    EXPECT_EQ(print_cost_line(production, false), "");
    EXPECT_EQ(production_line(production, 900, false), std::nullopt);
}

TEST(Findings, OfTheNovelAreItsCoverAndItsDescription)
{
    SmallBook const book;
    book.context->folder = files::canonicalize("tests/data/books/sherlock").value();
    // The whole body is compared, so one more finding, or another order, fails too.
    EXPECT_EQ(book.get("/api/check").body,
        R"({"findings":[{"fix":"cover:","fix_label":"Cover","hint":"KDP and Apple Books both require one.","level":"warn",)"
        R"("message":"No cover image.","where":"cover"},{"fix":"book:description","fix_label":"Book details · description",)"
        R"("hint":"Stores use it for the book's detail page.","level":"note","message":"No description set.","where":"metadata"}]})");
}

TEST(Findings, GiveWayToTheRefusalOfADesignThatDoesNotLoad)
{
    SmallBook const book;
    // An unclosed table header makes the theme unreadable, and the request is refused as a whole,
    // without a list of findings.
    book.write("themes/athenaeum.toml", "[page\n");
    EXPECT_EQ(book.get("/api/check").status, 400);
}

}
