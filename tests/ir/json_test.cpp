/*
 * Holds the JSON of books and blocks to exact text, and reads blocks back from it. Writing has two
 * ways, book_to_json for a whole book and blocks_to_value for blocks alone, and both must read
 * back as the same blocks. Reading is checked from two sides: the shorter forms it accepts, and
 * the message it gives when it refuses. Design tables, which go from TOML to JSON, come last.
 */
#include "base/json.hpp"
#include "folvane/ir.hpp"

#include <gtest/gtest.h>

#include <limits>
#include <nlohmann/json.hpp>

namespace folvane::ir {
namespace {

Inlines text(std::string words) { return { { Str { std::move(words) } } }; }

// One value of every inline and block kind, for the round trip. A member that is lost on the way
// shows up only if it differs here from its default, so a new member needs a telling value too.
Blocks every_kind()
{
    // A quote, a backslash and a tab have to be escaped in JSON, and é takes more than one byte.
    auto words = text("é \"quoted\" \\ \t");
    Blocks const para = { { Para { "first", words } } };
    Inlines const every_inline = {
        { Str { "a" } },
        { Break {} },
        { Emph { words } },
        { Strong { words } },
        { SmallCaps { words } },
        { Underline { words } },
        { Strike { words } },
        { Sup { words } },
        { Sub { words } },
        { Mono { words } },
        { Link { "#a", words } },
        { InlineImage { "a.png", "A" } },
        { Note { para } },
    };
    // Stops the build when the number of kinds changes. It can't see whether the lists hold the
    // new one, so add a value first and raise the number after.
    static_assert(std::variant_size_v<decltype(Inline::kind)> == 13 && std::variant_size_v<decltype(Block::kind)> == 15, "a new kind belongs here too");
    // The extremes are meant: 255 is the highest level that fits, and a list may start below zero.
    // The last four blocks are nearly bare, so that members left at null or empty make the trip as
    // well.
    return {
        { Para { .c = every_inline } },
        { Heading { 255, words, "id", { "a", "b" }, { { "width", "1" }, { "class", "2" } } } },
        { SceneBreak {} },
        { SceneBreak { "" } },
        { BlockQuote { para, words } },
        { Verse { { words, {} } } },
        { List { true, -3, { para, {} } } },
        { Image { "a.png", "A", "label", words, true } },
        { Plate { "a.png", "A", Inlines {} } },
        { Code { "x", "c" } },
        { Table { { para, {} }, { { para }, {} }, { { "left" } }, words, "id" } },
        { Messages { { { "Ann", words } } } },
        { Written { para } },
        { Aligned { "right", para } },
        { Aside { "warning", words, para } },
        { PageBreak {} },
        { BlockQuote {} },
        { Image { .src = "a.png" } },
        { Table {} },
        { Aside {} },
    };
}

TEST(Json, WritesABookToTheByte)
{
    // Members not set here must still appear, as null or as an empty list. The price and the
    // contributors are the exception: they are missing from the text below.
    Book book = { { .title = "The Drowned Parish", .author = "Anonymous", .series = "Fen Country", .series_index = 1, .language = "en", .cover = "cover.jpg" } };
    auto section = new_chapter_section("01-chapter-one");
    section.title = "The First Chapter";
    section.number = 1;
    section.in_ebook = false;
    section.source = "01-chapter-one.md";
    section.blocks = {
        { Para { "first", text("Write here.") } },
        { SceneBreak { "asterism" } },
        { Para { .c = { { Str { "A line containing only " } }, { Mono { text("* * *") } }, { Str { " becomes a scene break." } } } } },
    };
    book.sections = { section };
    // The pieces join into one line without spaces, and the order of members counts. A paragraph
    // given without a role is written as "body". The section says nothing of in_print, which is
    // left at its default, but does say that it stays out of the ebook.
    EXPECT_EQ(book_to_json(book),
        R"({"meta":{"title":"The Drowned Parish","subtitle":null,"author":"Anonymous","authors":[],"series":"Fen Country","series_index":1,"publisher":null,"imprint_logo":null,"isbn":null,"language":"en","published":null,"copyright_year":null,"copyright_holder":null,"description":null,"keywords":[],"cover":"cover.jpg","uid":null},)"
        R"("sections":[{"id":"01-chapter-one","kind":"chapter","title":"The First Chapter","subtitle":null,"number":1,"numbered":true,"in_toc":true,"show_title":true,"in_ebook":false,"blocks":[{"t":"Para","role":"first","c":[{"t":"Str","v":"Write here."}]},)"
        R"({"t":"SceneBreak","style":"asterism"},)"
        R"({"t":"Para","role":"body","c":[{"t":"Str","v":"A line containing only "},{"t":"Mono","c":[{"t":"Str","v":"* * *"}]},{"t":"Str","v":" becomes a scene break."}]}],"source":"01-chapter-one.md"}]})");
}

TEST(Json, WritesRareMembersOnlyWhenTheySaySomething)
{
    // A whole price is still written with a fraction, 15.0. Comparing the start of the text also
    // fixes the places: price behind the title, contributors behind the authors.
    Book book = { { .title = "", .price = 15, .contributors = { { "Ann", "editor" } } } };
    // An image that is set but empty counts as said, so it is written as "" and not left out.
    book.sections = { { .id = "a", .in_print = false, .in_ebook = false, .image = "", .author = "Ann" } };
    auto written = book_to_json(book);
    EXPECT_TRUE(written.starts_with(R"({"meta":{"title":"","price":15.0,"subtitle":null,"author":"","authors":[],"contributors":[{"name":"Ann","role":"editor"}],"series")")) << written;
    EXPECT_TRUE(written.ends_with(R"("in_print":false,"in_ebook":false,"blocks":[],"source":null,"image":"","author":"Ann"}]})")) << written;
    // JSON has no number for infinity. The member stays and holds null.
    book.meta.price = std::numeric_limits<double>::infinity();
    EXPECT_NE(book_to_json(book).find(R"("price":null)"), std::string::npos);

    // Blocks turned into values have their members in alphabetical order, with "t" last here,
    // while the text of a book puts "t" first. full_page appears only when it is true.
    EXPECT_EQ(json_text(blocks_to_value({ { Image { .src = "a" } } })[0]), R"({"alt":"","caption":null,"label":null,"src":"a","t":"Image"})");
    EXPECT_EQ(json_text(blocks_to_value({ { Image { .src = "a", .full_page = true } } })[0]), R"({"alt":"","caption":null,"full_page":true,"label":null,"src":"a","t":"Image"})");
}

TEST(Json, ReadsBackWhatItWrites)
{
    auto blocks = every_kind();
    // Goes through text and not straight from value to value, so the escaping is tested as well.
    auto from_values = parse_json(json_text(blocks_to_value(blocks)));
    ASSERT_TRUE(from_values);
    auto read = read_blocks(*from_values);
    ASSERT_TRUE(read) << full_text(read.error());
    EXPECT_TRUE(*read == blocks);

    Book book = { { .title = "" }, { { .id = "a", .blocks = blocks } } };
    // The same blocks again, now by way of a whole book.
    auto from_text = parse_json(book_to_json(book));
    ASSERT_TRUE(from_text);
    read = read_blocks((*from_text)["sections"][0]["blocks"]);
    ASSERT_TRUE(read) << full_text(read.error());
    EXPECT_TRUE(*read == blocks);
    // The two texts order their members differently, but parsed objects are compared by name, so
    // they have to be equal.
    EXPECT_EQ((*from_text)["sections"][0]["blocks"], *from_values);
}

TEST(Json, ReadsLeniently)
{
    struct Case {
        std::string_view text;
        Block block;
    };
    // A block may be a map with its kind in "t", or a list with the kind first and the members
    // behind it in order. The kind may also be its index: 0 is Para among blocks but Str among
    // inlines, and 14 is PageBreak. Members left out take their defaults, as the missing alt text
    // of a.png becomes "". Unknown ones are passed over whatever they hold, such as the 7 in
    // PageBreak.
    Case const cases[] = {
        { R"({"c":[],"t":"Para"})", { Para {} } },
        { R"(["Para","body",[]])", { Para {} } },
        { R"(["Para","first",[["Str","x"],["Break"],["InlineImage","a.png"],{"t":0,"v":"y"}]])",
            { Para { "first", { { Str { "x" } }, { Break {} }, { InlineImage { "a.png", "" } }, { Str { "y" } } } } } },
        { R"({"t":"Heading","level":0,"c":[]})", { Heading { .level = 0 } } },
        { R"({"t":"List","items":[]})", { List {} } },
        { R"({"t":"Image","src":"a","label":null})", { Image { "a" } } },
        { R"({"t":"Messages"})", { Messages {} } },
        { R"({"t":"Messages","items":[{"c":[]},["Ann",[]]]})", { Messages { { {}, { "Ann", {} } } } } },
        { R"(["SceneBreak"])", { SceneBreak {} } },
        { R"({"t":"PageBreak","c":7})", { PageBreak {} } },
        { R"({"t":"Code","text":"x","colour":{"t":"Bogus"}})", { Code { "x" } } },
        { R"({"t":"BlockQuote","blocks":[{"t":0,"c":[]},[14]]})", { BlockQuote { { { Para {} }, { PageBreak {} } } } } },
        { R"({"t":"Aside","blocks":[]})", { Aside {} } },
    };
    for (auto const& [json, block] : cases) {
        // A case holds a single block, while read_blocks wants a sequence, hence the brackets.
        auto read = read_blocks(parse_json("[" + std::string(json) + "]").value());
        ASSERT_TRUE(read) << json << ": " << full_text(read.error());
        EXPECT_TRUE(read->front() == block) << json;
    }
}

TEST(Json, RefusesAsAWholeAndNamesTheMember)
{
    struct Case {
        std::string_view text, message;
    };
    // A message names the nearest member only: the 5 deep inside a note is reported as "v",
    // without the way there, and the good paragraph before it doesn't save the rest. Elements
    // count from 0 behind the kind, so ["Para"] lacks element 1, since the role at 0 has a
    // default. Numbers are tried just past their limits: 15 with 15 block kinds, 256 for eight
    // bits, 9223372036854775808 for a signed 64-bit integer. 2.0 is no integer, though its value
    // is whole.
    constexpr Case cases[] = {
        { "null", "null, expected a sequence" },
        { "[7]", "the number 7, expected internally tagged enum Block" },
        { "[{}]", "the member \"t\" of Block is missing" },
        { "[[]]", "the member \"t\" of Block is missing" },
        { R"([{"t":"Pagebreak"}])", "there is no variant \"Pagebreak\", expected one of Para, Heading, SceneBreak, BlockQuote, Verse, List, Image, Plate, Code, Table, Messages, Written, Aligned, Aside, PageBreak" },
        { R"([{"t":0,"c":[]}])", "\"t\" holds the number 0, expected a variant identifier" },
        { R"([{"t":"Written","blocks":[{"t":15}]}])", "\"t\" holds the number 15, expected variant index 0 <= i < 15" },
        { R"([{"t":"Written","blocks":[{"t":-1}]}])", "\"t\" holds the number -1, expected a variant identifier" },
        { R"([{"t":"Para"}])", "the member \"c\" of Para is missing" },
        { R"([{"t":"Para","c":[],"role":null}])", "\"role\" holds null, expected a string" },
        { R"([{"t":"Para","c":{"t":"Break"}}])", "\"c\" holds a map, expected a sequence" },
        { R"(["Para"])", "a string, expected internally tagged enum Block" },
        { R"([["Para"]])", "element 1 is missing, expected struct variant Block::Para with 2 elements" },
        { R"([["Aside"]])", "element 2 is missing, expected struct variant Block::Aside with 3 elements" },
        { R"([["Heading"]])", "element 0 is missing, expected struct variant Block::Heading with 5 elements" },
        { R"([["Verse"]])", "element 0 is missing, expected struct variant Block::Verse with 1 element" },
        { R"([["Para","body",[],7]])", "found 3 elements, but Para takes 2" },
        { R"([["PageBreak",null]])", "found 1 element, but PageBreak takes 0" },
        { R"([{"t":"Heading"}])", "the member \"level\" of Heading is missing" },
        { R"([{"t":"Heading","c":[],"level":256}])", "\"level\" holds the number 256, expected an 8-bit integer" },
        { R"([{"t":"Heading","c":[],"level":-1}])", "\"level\" holds the number -1, expected an 8-bit integer" },
        { R"([{"t":"Heading","c":[],"level":2.0}])", "\"level\" holds the number 2.0, expected an 8-bit integer" },
        { R"([{"t":"Heading","c":[],"level":1,"attrs":{"class":3}}])", "\"attrs\" holds the number 3, expected a string" },
        { R"([{"t":"List","items":[],"start":9223372036854775808}])", "\"start\" holds the number 9223372036854775808, expected a 64-bit integer" },
        { R"([{"t":"List","items":[],"ordered":null}])", "\"ordered\" holds null, expected a boolean" },
        { R"([{"t":"Table","rows":[],"header":[],"align":[null]}])", "\"align\" holds null, expected a string" },
        { R"([{"t":"Messages","items":[["Ann"]]}])", "found 1 element, expected struct Message with 2 elements" },
        { R"([{"t":"Para","c":[]},{"t":"Para","c":[{"t":"Note","blocks":[{"t":"Para","c":[{"t":"Str","v":5}]}]}]}])", "\"v\" holds the number 5, expected a string" },
        { R"([{"t":"Para","c":["x"]}])", "\"c\" holds a string, expected internally tagged enum Inline" },
        { R"([{"t":"Para","c":[{"t":13}]}])", "\"t\" holds the number 13, expected variant index 0 <= i < 13" },
        { R"([{"t":"Para","c":[["Link"]]}])", "element 0 is missing, expected struct variant Inline::Link with 2 elements" },
    };
    for (auto const& [json, message] : cases) {
        // Every text here is valid JSON, so value() holds, and what is refused is the shape alone.
        auto read = read_blocks(parse_json(json).value());
        ASSERT_FALSE(read) << json;
        EXPECT_EQ(full_text(read.error()), message) << json;
    }
}

TEST(Json, WritesDesignTables)
{
    // The order changes on the way: plain values come first, sorted by name (b, day, f), then the
    // list of tables c, then the table a, although a stands before c in the TOML. JSON has no
    // dates, so the day is wrapped in a map with one marked member, and 1.0 keeps its fraction.
    auto table = parse_toml("b = 'x'\nf = 1.0\nday = 2026-03-01\n[a]\n[[c]]\nd = [1, true]\n").value();
    EXPECT_EQ(toml_to_json({ table }), R"({"b":"x","day":{"$__toml_private_datetime":"2026-03-01"},"f":1.0,"c":[{"d":[1,true]}],"a":{}})");
}

}
}
