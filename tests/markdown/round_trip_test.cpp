/*
 * Puts many chapters through comes_back: random ones, published examples, and each beginning of a
 * long text. The last test goes further and edits the blocks, then lets rewrite fit them into the
 * text they were read from.
 */
#include "base/files.hpp"
#include "base/json.hpp"
#include "tests/markdown/random_chapter.hpp"
#include "tests/markdown/round_trip.hpp"

#include <nlohmann/json.hpp>

namespace folvane::chapter {
namespace {

// The loops that count failures stop here, so one broken rule does not print thousands of
// chapters.
constexpr auto most_failures = 5;

TEST(RoundTrip, HoldsForRandomChapters)
{
    for (std::uint32_t seed = 0, failures = 0; seed < 3'000 && failures < most_failures; ++seed) {
        auto result = comes_back(RandomChapter(seed).blocks());
        EXPECT_TRUE(result) << "seed " << seed;
        // Adds 1 for a failure and 0 otherwise.
        failures += !result;
    }
}

TEST(RoundTrip, HoldsForThePublishedExamples)
{
    auto const examples = parse_json(*files::read(FOLVANE_SOURCE "/tests/data/commonmark/examples.json"));
    for (auto const& example : *examples)
        EXPECT_TRUE(comes_back(import::markdown::read(example["markdown"].get<std::string>()))) << "example " << example["number"];
}

// As if somebody were typing the chapter.
TEST(RoundTrip, HoldsForEveryBeginningOfAChapter)
{
    auto const text = *files::read(FOLVANE_SOURCE "/tests/data/chapters/everything.md");
    // Counts bytes from the empty text up to the whole one, so a cut may also fall inside a
    // character of several bytes.
    for (std::size_t length = 0, failures = 0; length <= text.size() && failures < most_failures; ++length) {
        auto result = comes_back(import::markdown::read(text.substr(0, length)));
        EXPECT_TRUE(result) << "after “" << text.substr(length > 40 ? length - 40 : 0, 40) << "”";
        failures += !result;
    }
}

TEST(RoundTrip, HoldsForRandomChangesToATextOfSomebodyElse)
{
    auto const text = *files::read(FOLVANE_SOURCE "/tests/data/chapters/everything.md");
    for (std::uint32_t seed = 0, failures = 0; seed < 300 && failures < most_failures; ++seed) {
        RandomChapter random(seed);
        // Odd seeds start from the file, even ones from a random chapter.
        auto const before = seed % 2 ? text : render::markdown::blocks_to_markdown(random.blocks());
        auto blocks = import::markdown::read(before);
        for (auto edits = 0; edits < 3; ++edits)
            random.edit(blocks);
        // Some blocks have no place where they have been put.
        if (!comes_back(render::markdown::drop_empty_paragraphs(blocks)))
            continue;
        // Only chapters that can be written at all get here, so a difference comes from fitting
        // them into the old text.
        auto const after = rewrite(before, blocks);
        EXPECT_EQ(first_difference(blocks, import::markdown::read(after)), std::nullopt) << "seed " << seed << ":\n"
                                                                                         << outline(blocks) << "is written as\n"
                                                                                         << after;
        failures += !says_the_same(blocks, import::markdown::read(after));
    }
}

}
}
