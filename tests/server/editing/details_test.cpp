// What the author fills in on the page, and what the book file says then.
#include "tests/server/small_book.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <nlohmann/json.hpp>
#include <span>

namespace folvane::gui::server {

namespace {

// A book whose book.toml is replaced by the given text before the first request, so that a test
// can compare the whole file afterwards.
struct FilledBook : SmallBook {
    explicit FilledBook(std::string_view book_file) { write("book.toml", book_file); }
    std::string book_file() const { return folder.read("book.toml"); }
    Json page(std::string const& kind) const { return parse_json(get("/api/page", "kind=" + kind).body).value(); }
};

// One request, with the exact answer and the whole book file it must leave behind.
struct Case {
    std::string_view body, answer, book_file;
};

// The cases share one book, so each starts from the file that the one before it left. A case added
// in the middle changes what the later ones have to expect, and a refused one repeats the file
// before it.
void try_in_turn(FilledBook const& book, std::string const& path, std::span<Case const> cases)
{
    for (auto const& [body, answer, book_file] : cases) {
        EXPECT_EQ(book.post(path, body).body, answer) << body;
        EXPECT_EQ(book.book_file(), book_file) << body;
        EXPECT_EQ(book.get("/api/state").status, 200) << "the book still opens";
    }
}

}

TEST(Details, StandInTheBookFileAsItsReaderWantsThem)
{
    // An empty subtitle takes its line out, while the comment behind the title stays. price is
    // passed over beside a known key and refused alone. “ fog,, London ” is split at the commas,
    // trimmed and rid of the empty entry, and “ 2 ” becomes the number 2. In the fourth case null
    // and the bare 3, neither of them a string, take their lines out. The answer lists the keys by
    // the alphabet, not as they were sent.
    constexpr Case cases[] = {
        { R"({"title": "The Road", "subtitle": "", "price": "5"})", R"({"updated":["subtitle","title"]})", "[book]\ntitle = \"The Road\" # mine\n" },
        { R"({"keywords": " fog,, London ", "series_index": " 2 "})", R"({"updated":["keywords","series_index"]})",
            "[book]\ntitle = \"The Road\" # mine\nkeywords = [\"fog\", \"London\"]\nseries_index = 2\n" },
        { R"({"series_index": "two"})", R"({"error":"The place in the series is a whole number such as 2, and “two” is none."})",
            "[book]\ntitle = \"The Road\" # mine\nkeywords = [\"fog\", \"London\"]\nseries_index = 2\n" },
        { R"({"keywords": null, "series_index": 3, "description": "One.\n\nTwo."})", R"({"updated":["description","keywords","series_index"]})",
            "[book]\ntitle = \"The Road\" # mine\ndescription = \"One.\\n\\nTwo.\"\n" },
        { R"({"price": "5"})", R"({"error":"no recognised metadata keys"})", "[book]\ntitle = \"The Road\" # mine\ndescription = \"One.\\n\\nTwo.\"\n" },
    };
    try_in_turn(FilledBook("[book]\ntitle = \"A\" # mine\nsubtitle = \"B\"\n"), "/api/meta", cases);
}

TEST(Details, OfGeneratedPagesAreChangedOneAtATime)
{
    // Four refusals come first and leave the file untouched. Then half_title goes through its
    // values: off in the e-book gives "print", off in print as well gives false, and “on” wins
    // over the in_print sent beside it and gives true. An empty name between commas is dropped,
    // and a request for authors without a value removes the line.
    constexpr std::string_view nothing_yet = "[book]\n\n[frontmatter]\n";
    constexpr Case cases[] = {
        { R"({"kind": "map"})", R"({"error":"Folvane does not write a map page"})", nothing_yet },
        { R"({"kind": "halftitle", "key": "subtitle"})", R"({"error":"subtitle is not a setting on the Half Title page"})", nothing_yet },
        { R"({"kind": "copyright", "key": "notice", "value": "may\"be"})", R"({"error":"Notice cannot be set to \"may\\\"be\""})", nothing_yet },
        { R"({"kind": "dedication", "on": true})", R"({"error":"the Dedication page is included by having something to say"})", nothing_yet },
        { R"({"kind": "halftitle", "in_ebook": false})", R"({"updated":["half_title"]})", "[book]\n\n[frontmatter]\nhalf_title = \"print\"\n" },
        { R"({"kind": "halftitle", "in_print": false})", R"({"updated":["half_title"]})", "[book]\n\n[frontmatter]\nhalf_title = false\n" },
        { R"({"kind": "halftitle", "on": true, "in_print": false, "key": "title"})", R"({"updated":["half_title"]})", "[book]\n\n[frontmatter]\nhalf_title = true\n" },
        { R"({"kind": "titlepage", "key": "authors", "value": "A. One, , B. Two "})", R"({"updated":["authors"]})",
            "[book]\nauthors = [\"A. One\", \"B. Two\"]\n\n[frontmatter]\nhalf_title = true\n" },
        { R"({"kind": "titlepage", "key": "authors"})", R"({"updated":["authors"]})", "[book]\n\n[frontmatter]\nhalf_title = true\n" },
        { R"({"kind": "dedication", "key": "dedication", "value": "For M.\nand N."})", R"({"updated":["dedication"]})",
            "[book]\n\n[frontmatter]\nhalf_title = true\ndedication = \"For M.\\nand N.\"\n" },
    };
    try_in_turn(FilledBook(nothing_yet), "/api/page", cases);
}

TEST(Details, AGeneratedPageShowsWhatItSays)
{
    // The page has to turn a list, a date without quotes and a switch that holds a word into
    // something it can show. The dedication is nothing but blanks.
    FilledBook const book(R"([book]
authors = ["A. One", "B. Two"]
published = 2024-05-01
[frontmatter]
half_title = "print"
dedication = "  "
disclaimer = "All of it happened."
)");
    auto const half_title = book.page("halftitle");
    // include names the setting that turns the page on or off. “print” counts as on, but not in
    // the e-book.
    EXPECT_EQ(half_title["include"], "half_title");
    EXPECT_EQ(half_title["on"], true);
    EXPECT_EQ(half_title["in_ebook"], false);

    auto const dedication = book.page("dedication");
    // No setting turns this page on: its text does, and blanks do not count as text.
    EXPECT_EQ(dedication["include"], nullptr);
    EXPECT_EQ(dedication["on"], false);
    EXPECT_EQ(dedication["in_ebook"], true);

    // Both parts are joined so that one comparison covers them. “A. One, B. Two|” has nothing in
    // shows, and a missing field gives an empty string without the bar.
    auto const value_of = [](Json const& page, std::string_view key) {
        for (auto const& field : page["fields"]) {
            if (field["key"] == key)
                return field["value"].get<std::string>() + "|" + field["shows"].get<std::string>();
        }
        return std::string();
    };
    EXPECT_EQ(value_of(book.page("titlepage"), "authors"), "A. One, B. Two|");
    EXPECT_EQ(value_of(book.page("copyright"), "published"), "2024-05-01|");
    // The author's own disclaimer makes the choice “custom”, and shows carries its words.
    EXPECT_EQ(value_of(book.page("copyright"), "notice"), "custom|All of it happened.");
    EXPECT_EQ(book.page("toc")["fields"], Json::array());
}

}
