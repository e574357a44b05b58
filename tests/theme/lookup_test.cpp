/*
 * Checks reading and writing by dotted keys on a small design that is parsed straight from TOML,
 * without load(), so that no full design fills its gaps. The tests of keys share this one
 * constant, and the one that writes works on a copy. Hex colours are parsed from a text alone and
 * need no design.
 */
#include "folvane/theme.hpp"

#include <gtest/gtest.h>

namespace folvane::theme {
namespace {

Design const design = { parse_toml(R"(
type = { size = "10.5pt", scale = 2 }
chapter = { drop_lines = 3, ragged = true }
part = { sink = 0.34, title_size = "3em" }
book = { title_size = "2.6em" }
colors = { accent = "#8a6a3d" }
)")
                           .value() };

TEST(Design, FindsValuesByTheirKeys)
{
    EXPECT_EQ(text(design, "type.size"), "10.5pt");
    EXPECT_EQ(number(design, "chapter.drop_lines"), 3);
    EXPECT_TRUE(flag(design, "chapter.ragged"));
    EXPECT_EQ(colour(design, "accent"), "#8a6a3d");
    // Pointers are compared here: both have to find the very same table, not an equal one.
    EXPECT_EQ(lookup(design, "type"), value_at_path(design, "type"));
    // Near misses find nothing: an empty part of a key, a step into a text, another case, and
    // books, which lacks the fallback that book has.
    for (auto key : { "", "type.", "type..size", "type.size.more", "Type.size", "part.none", "books.sink" })
        EXPECT_EQ(lookup(design, key), nullptr) << key;
}

TEST(Design, MemberBooksFollowThePartOpener)
{
    // The table book has no sink, so lookup gives the 0.34 of part, while its own title_size wins
    // over part's 3em. value_at_path knows no such fallback.
    EXPECT_EQ(number(design, "book.sink"), 0.34);
    EXPECT_EQ(text(design, "book.title_size"), "2.6em");
    EXPECT_EQ(lookup(design, "Book.sink"), nullptr);
    EXPECT_EQ(value_at_path(design, "book.sink"), nullptr);
}

TEST(Design, ReadsHexColours)
{
    struct Case {
        std::string_view text;
        std::optional<std::array<std::uint8_t, 3>> channels;
    };
    // Short forms double their digits: #1020 gives 0x11, 0x00 and 0x22, that is 17, 0 and 34, and
    // its fourth digit is dropped, as are the last two of eight. #-1-1-1 has a right length, but
    // signs aren't digits.
    constexpr Case cases[] = {
        { "#fff", { { 255, 255, 255 } } },
        { " #102030 ", { { 16, 32, 48 } } },
        { "#10203040", { { 16, 32, 48 } } },
        { "#1020", { { 17, 0, 34 } } },
        { "#aBc", { { 170, 187, 204 } } },
        { "102030", {} },
        { "#12", {} },
        { "#12345", {} },
        { "#gg0000", {} },
        { "#-1-1-1", {} },
    };
    for (auto const& [text, channels] : cases)
        EXPECT_EQ(parse_hex_colour(text), channels) << text;
}

TEST(Design, SetsValuesAndMakesTheTablesOnTheWay)
{
    auto changed = design;
    set_at_path(changed, "type.size", { "12pt" });
    set_at_path(changed, "page.margins.inner", { "20mm" });
    EXPECT_EQ(text(changed, "type.size"), "12pt");
    EXPECT_EQ(text(changed, "page.margins.inner"), "20mm");

    auto before = changed;
    // A text and a number can't hold further keys, so both calls have to leave the design as it
    // was.
    set_at_path(changed, "type.size.more", { "no" });
    set_at_path(changed, "chapter.drop_lines.a.b", { "no" });
    EXPECT_EQ(changed, before);
}

}
}
