/*
 * Checks the small functions that take requests apart and the one that puts a nonce into pages.
 * Input that is malformed or of the wrong type leads to a default or stays as it was written; none
 * of these calls is expected to fail.
 */
#include "folvane/gui/server/requests.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace folvane::gui::server {

TEST(Requests, DecodeQueries)
{
    struct {
        std::string_view coded, text;
    } const cases[] = { { "a+b%2B", "a b+" }, { "%41%4", "A%4" }, { "%zz 100%", "%zz 100%" }, { "%C3%A9", "é" }, { "%FF", "\uFFFD" } };
    // An escape that is cut short or has no hex digits stays as it is, while a byte that is no
    // UTF-8 becomes the replacement character.
    for (auto const& [coded, text] : cases)
        EXPECT_EQ(percent_decode(coded), text);

    // Of two values for x the later one wins, empty pieces are dropped, and only the first "="
    // divides a name from its value.
    EXPECT_EQ(parse_query("x=1&&y=&z&x=2&a=b=c"), (Query { { "a", "b=c" }, { "x", "2" }, { "y", "" }, { "z", "" } }));
}

TEST(Requests, ReadFieldsOrTheirDefaults)
{
    auto const body = read_body(R"({"count": 3, "half": 3.0, "less": -1, "word": "3", "list": ["a", 1, "b", null], "yes": true, "space": "  x "})");
    EXPECT_EQ(count_field(body, "count"), 3u);
    // Even 3.0 is no count, because JSON keeps it as a floating-point number.
    for (auto const* key : { "half", "less", "word", "list", "missing" })
        EXPECT_EQ(count_field(body, key), 0u) << key;
    EXPECT_EQ(text_field(body, "word"), "3");
    EXPECT_EQ(text_field(body, "count", "usual"), "usual");
    EXPECT_EQ(trimmed_text_field(body, "space"), "x");
    EXPECT_TRUE(flag_field(body, "yes", false));
    // The text "3" is neither true nor false, so the given default comes back.
    EXPECT_TRUE(flag_field(body, "word", true));
    EXPECT_THAT(string_list_field(body, "list"), testing::ElementsAre("a", "b"));

    for (auto const* unusable : { "", "no json", "[1]" })
        EXPECT_EQ(text_field(read_body(unusable), "word", "usual"), "usual") << unusable;

    Query const query { { "limit", "+5" }, { "bad", "abc" }, { "colour", "true" }, { "only", "a,b" } };
    EXPECT_EQ(query_number(query, "limit", 30), 5u);
    EXPECT_EQ(query_number(query, "bad", 30), 30u);
    EXPECT_FALSE(query_flag(query, "colour"));
    EXPECT_THAT(query_list(query, "only"), testing::ElementsAre("a", "b"));
    EXPECT_THAT(query_list(query, "missing"), testing::IsEmpty());
}

TEST(Requests, LetOnlyOurOwnScriptsRun)
{
    auto const reply = add_page_nonce(html_reply("<script>a</script><script src=\"x\"></script><script>b</script>"));
    ASSERT_TRUE(reply.content_security_policy);
    // Skips the six characters of "nonce-" and takes the 22 of the nonce. The body must carry the
    // same one, and only on the scripts without a src.
    auto const nonce = reply.content_security_policy->substr(reply.content_security_policy->find("nonce-") + 6, 22);
    EXPECT_EQ(reply.body, "<script nonce=\"" + nonce + "\">a</script><script src=\"x\"></script><script nonce=\"" + nonce + "\">b</script>");
}

}
