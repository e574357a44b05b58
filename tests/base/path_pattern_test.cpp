/*
 * Checks the matching of names against patterns with "*", "?", sets and braces, and the messages
 * for patterns that are malformed. In the table of names, a pattern must pass the check, match one
 * name and reject another.
 */
#include "base/path_pattern.hpp"

#include <gtest/gtest.h>

namespace folvane {
namespace {

TEST(PathPattern, MatchesNames)
{
    struct Case {
        std::string_view pattern, matching, other;
    };
    // "?" stands for one character, not one byte, so it takes the two bytes of "é". Right after
    // "[" or "[!" a "]" belongs to the set, and a "-" at its end means itself.
    constexpr Case cases[] = {
        { "*.md", "a.b.md", "A.MD" },
        { "*.md", ".md", "a.md~" },
        { "a?c", "aéc", "ac" },
        { "a*b*c", "aXbbXc", "aXbX" },
        { "[a-c]x", "bx", "dx" },
        { "[!a-c]x", "éx", "bx" },
        { "[]-]", "-", "a" },
        { "[!]]", "a", "]" },
        { "[*][?]", "*?", "ab" },
        { "[a-]", "-", "b" },
        { "*.{md,docx}", "a.docx", "a.doc" },
        { "{a,}?{a,b}", "b{a,b}", "ba" },
        { "{a,b}*", "{a,b}c", "c" },
        { "{a,b}", "{a,b}", "a" },
        { "{a}*", "{a}", "a" },
        { "", "", "a" },
    };
    for (auto const& [pattern, matching, other] : cases) {
        EXPECT_TRUE(check_pattern(pattern)) << pattern;
        EXPECT_TRUE(matches_pattern(matching, pattern)) << pattern << " " << matching;
        EXPECT_FALSE(matches_pattern(other, pattern)) << pattern << " " << other;
    }
    // Only one "*" is ever tried again, so this takes no time.
    EXPECT_FALSE(matches_pattern(std::string(20000, 'a'), "*a*a*a*a*a*a*a*a*a*a*a*a*b"));
}

TEST(PathPattern, SaysWhereItIsAtFault)
{
    // The message quotes from the faulty piece on, without the sound part before it. In "[]" the
    // bracket counts as a member, so the set is not closed.
    std::pair<std::string_view, std::string_view> const cases[] = {
        { "ch[", "at \"[\": " },
        { "ch[]", "at \"[]\": " },
        { "[a][!]", "at \"[!]\": " },
        { "a**", "at \"**\": " },
        { "***", "at \"***\": " },
    };
    for (auto const& [pattern, start] : cases) {
        auto refused = check_pattern(pattern);
        ASSERT_FALSE(refused) << pattern;
        EXPECT_TRUE(refused.error().message.starts_with(start)) << refused.error().message;
    }
}

}
}
