/*
 * Parses short TOML texts and compares the resulting table with one built by hand, then checks
 * that faulty texts are refused with their line and column. Dates and times are compared as text.
 */
#include "base/toml.hpp"

#include <gtest/gtest.h>

namespace folvane {
namespace {

TEST(Toml, ReadsEveryKindOfValue)
{
    auto table = parse_toml("\uFEFFtext = 'é'\r\nwhole = 2\nreal = 5.5\nflag = true\nday = 2026-03-01\n"
                            "moment = 2026-03-01 09:30:00.5+01:00\nclock = 07:05:00\nzulu = 2026-03-01T09:30:00Z\nlist = [1, 'a']\n[a.b]\nc = 1\n[[rows]]\nd = 2\n");
    ASSERT_TRUE(table) << full_text(table.error());
    // A date and time parted by a space comes out with a T, so both spellings compare equal.
    TomlTable const expected = {
        { "text", { "é" } },
        { "whole", { std::int64_t { 2 } } },
        { "real", { 5.5 } },
        { "flag", { true } },
        { "day", { TomlDate { "2026-03-01" } } },
        { "moment", { TomlDate { "2026-03-01T09:30:00.5+01:00" } } },
        { "clock", { TomlDate { "07:05:00" } } },
        { "zulu", { TomlDate { "2026-03-01T09:30:00Z" } } },
        { "list", { TomlArray { { std::int64_t { 1 } }, { "a" } } } },
        { "a", { TomlTable { { "b", { TomlTable { { "c", { std::int64_t { 1 } } } } } } } } },
        { "rows", { TomlArray { { TomlTable { { "d", { std::int64_t { 2 } } } } } } } },
    };
    for (auto const& [key, value] : expected)
        EXPECT_EQ(table->at(key), value) << key;
    // The loop looks up expected keys only; the size reveals any that were added.
    EXPECT_EQ(table->size(), expected.size());
    EXPECT_EQ(*toml_member<std::int64_t>(*table, "whole"), 2);
    // A member of another type gives a null pointer and is not converted.
    EXPECT_EQ(toml_member<std::string>(*table, "whole"), nullptr);
}

TEST(Toml, RefusesWithThePlace)
{
    for (auto text : { "a = 1\n  = 2", "a = 1\nb = 'c", "a = 1\na = 2", "a = 1\nb = \xFF" }) {
        auto table = parse_toml(text);
        ASSERT_FALSE(table) << text;
        EXPECT_TRUE(table.error().message.starts_with("line 2, column ")) << table.error().message;
    }
    // Nesting this deep must end in an error and not exhaust the stack.
    EXPECT_FALSE(parse_toml("a = " + std::string(100000, '[')));
}

}
}
