#include "folvane/project/conflicted_copies.hpp"

#include <gtest/gtest.h>

using namespace folvane::project;

TEST(ConflictedCopies, AreKnownByTheirNames)
{
    struct Case {
        std::string_view name, original;
    };
    constexpr Case cases[] = {
        { "01 The Storm (conflicted copy 2026-12-01).md", "01 The Storm.md" },
        { "storm (Anna's Conflicted Copy 2026-12-01 101500).md", "storm.md" },
        { "storm.sync-conflict-20261201-101500-ABCDEFG.md", "storm.md" },
        { "book.sync-conflict-20261201-101500-ABCDEFG.folvane", "book.folvane" },
        { "storm (Ann's conflicted copy 1).sync-conflict-20261201-101500-ABCDEFG.md", "storm (Ann's conflicted copy 1).md" },
        { "storm.sync-conflict-20261201-101500-ABCDEFG (conflicted copy 2).md", "storm.sync-conflict-20261201-101500-ABCDEFG.md" },
        { "storm (draft).md", "none" },
        { "conflicted copy.md", "none" },
    };
    for (auto const& [name, original] : cases)
        EXPECT_EQ(original_name(name).value_or("none"), original) << name;
    EXPECT_EQ(original_name(conflicted_name("a.b.md", "2026-12-01")), "a.b.md");
}
