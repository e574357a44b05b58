/*
 * Checks both directions of the JSON code: texts are parsed and written again in compact form, and
 * faulty ones must be refused with line and column. Members come out sorted by name, whatever
 * their order in the text.
 */
#include "base/json.hpp"

#include <gtest/gtest.h>

#include <nlohmann/json.hpp>

namespace folvane {
namespace {

TEST(Json, WritesCompactTextsWhateverTheLocale)
{
    struct Case {
        std::string_view text, written;
    };
    constexpr Case cases[] = {
        { R"( { "b" : [ 1, -2, 2.0, 1e-5, 18446744073709551615 ], "a" : { } , "c" : [ ] } )", R"({"a":{},"b":[1,-2,2.0,0.00001,18446744073709551615],"c":[]})" },
        { R"("\u0000\b\f\n\r\t\u001F\u007f\/\"\\\u00e9")", "\"\\u0000\\b\\f\\n\\r\\t\\u001f\x7F/\\\"\\\\é\"" },
        { "[true,false,null,\"😀\"]", "[true,false,null,\"😀\"]" },
    };
    for (auto const& [text, written] : cases) {
        auto value = parse_json(text);
        ASSERT_TRUE(value) << full_text(value.error());
        EXPECT_EQ(json_text(*value), written);
    }
    // Bytes that are not UTF-8 are replaced rather than refused when writing: the cut-off sequence
    // E2 80 becomes one U+FFFD, FF another, and the one already there stays.
    EXPECT_EQ(json_text(Json("a\xE2\x80"
                             "b\xFF\uFFFD")),
        "\"a\uFFFDb\uFFFD\uFFFD\"");
}

TEST(Json, RefusesWithThePlace)
{
    struct Case {
        std::string why, text, place;
    };
    // Columns count characters, not bytes: in the second line of the "é" case the brace is the
    // eighth character but the ninth byte. For 1e999 the place is the last digit, column 5.
    Case const cases[] = {
        { "nothing", "", "line 1, column 1: " },
        { "a member without its value", "{\n  \"é\": }", "line 2, column 8: " },
        { "a comma too many", "[1,]", "line 1, column 4: " },
        { "something behind the value", "{} x", "line 1, column 4: " },
        { "bytes that are no text", "[\"a\xFF\"]", "line 1, column 4: " },
        { "a number that nothing holds", "[\n1e999]", "line 2, column 5: " },
        { "one level too many", std::string(129, '[') + std::string(129, ']'), "line 1, column 129: more than 128 levels" },
        { "levels that never close", std::string(100000, '['), "line 1, column 129: more than 128 levels" },
    };
    for (auto const& [why, text, place] : cases) {
        auto value = parse_json(text);
        ASSERT_FALSE(value) << why;
        EXPECT_TRUE(value.error().message.starts_with(place)) << why << ": " << value.error().message;
    }
    EXPECT_TRUE(parse_json(std::string(128, '[') + std::string(128, ']')));
    // Brackets within a string open no level, not even behind an escaped quote.
    EXPECT_TRUE(parse_json("\"" + std::string(200, '[') + "\\\"" + std::string(200, '{') + "\""));
}

}
}
