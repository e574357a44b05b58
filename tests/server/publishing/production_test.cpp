/*
 * Posts settings to the production request and compares book.toml, character by character, with
 * what it should be afterwards. One test changes single values or has them refused; the other
 * posts an empty object, upon which the server writes down what it had assumed. Both start each
 * round from the same text, so that no change carries over.
 */
#include "tests/server/small_book.hpp"

#include <gmock/gmock.h>

namespace folvane::gui::server {
namespace {

// The two comments and the spacing are there to be kept: a change may touch its own line and
// nothing else.
std::string const book_file = "# Mine.\n[book]\ntitle = \"The Long Road\" # for now\nprice = 3.0\n";

TEST(Production, WritesOneValueOrNothing)
{
    struct {
        // A row without a third value expects the file untouched, as all refusals do. Prices are
        // tidied before they are written: " $ 4.99 " becomes 4.99 and "+5" becomes 5.0, while an
        // empty price takes the line out.
        std::string body, refusal, file = book_file;
    } const cases[] = {
        { R"({"what": "market", "value": " amazon.co.uk"})", "", book_file + "\n[production]\nmarket = \"amazon.co.uk\"\n" },
        { R"({"what": "price", "value": " $ 4.99 "})", "", "# Mine.\n[book]\ntitle = \"The Long Road\" # for now\nprice = 4.99\n" },
        { R"({"what": "price", "value": "+5"})", "", "# Mine.\n[book]\ntitle = \"The Long Road\" # for now\nprice = 5.0\n" },
        { R"({"what": "price", "value": ""})", "", "# Mine.\n[book]\ntitle = \"The Long Road\" # for now\n" },
        { R"({"what": "price", "value": "4,99"})", "4,99 is not a price" },
        { R"({"what": "price", "value": "$-1"})", "$-1 is not a price" },
        { R"({"what": "price", "value": "inf"})", "inf is not a price" },
        { R"({"what": "price", "value": "1e999"})", "1e999 is not a price" },
        { R"({"what": "price", "value": 4.99})", "Say which setting to change, and to what." },
        { R"({"what": "price"})", "Say which setting to change, and to what." },
        { R"({"what": null, "value": "lulu"})", "Say which setting to change, and to what." },
        { R"({"what": "binding", "value": "spiral"})", "binding cannot be spiral" },
        { R"({"what": "market", "value": "uk"})", "market cannot be uk" },
        { R"({"what": "ink", "value": "black"})", "ink is not set here" },
    };
    SmallBook const book;
    for (auto const& [body, refusal, file] : cases) {
        book.write("book.toml", book_file);
        // A reply without an error gives an empty text here, which is what the accepted rows
        // expect.
        EXPECT_EQ(parse_json(book.post("/api/production", body).body).value().value("error", ""), refusal) << body;
        EXPECT_EQ(book.folder.read("book.toml"), file) << body;
    }
}

TEST(Production, WritesDownWhatWasAssumed)
{
    SmallBook const book;
    auto const settled = [&](std::string const& chosen) {
        book.write("book.toml", book_file + "[production]\n" + chosen);
        EXPECT_EQ(book.post("/api/production", "{}").status, 200);
        // Cuts off the known beginning: the book file and the 13 characters of "[production]" with
        // its line break. What is left are the lines chosen before and those added behind them.
        return book.folder.read("book.toml").substr(book_file.size() + 13);
    };
    EXPECT_EQ(settled(""), "binding = \"paperback\"\nmarket = \"amazon.com\"\npaper = \"cream\"\nprovider = \"kdp\"\n");
    // What was chosen stays first and keeps its single quotes. No market is added for this
    // provider.
    EXPECT_EQ(settled("provider = 'ingramspark'\n"), "provider = 'ingramspark'\nbinding = \"paperback\"\npaper = \"cream\"\n");

    // A red drawing in a chapter turns the assumed paper from cream to white.
    book.write("map.svg", "<svg xmlns='http://www.w3.org/2000/svg' width='9' height='9'><rect width='9' height='9' fill=\"#cc0000\"/></svg>");
    book.write("manuscript/03-map.md", "# The Map\n\n![A map](../map.svg)\n");
    // The short "uk", which the request refuses as a new value, is accepted where it already
    // stands in the file, and the reply below reads it as amazon.co.uk.
    EXPECT_EQ(settled("market = 'uk'\n"), "market = 'uk'\nbinding = \"paperback\"\npaper = \"white\"\nprovider = \"kdp\"\n");
    EXPECT_EQ(book.post("/api/production", "{}").body,
        R"({"line":"Amazon KDP paperback · amazon.co.uk · premium colour · white paper","market":"amazon.co.uk"})");
}

}
}
