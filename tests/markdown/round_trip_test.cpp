#include "tests/markdown/random_chapter.hpp"
#include "tests/markdown/round_trip.hpp"

#include "folvane/base/files.hpp"
#include "folvane/base/json.hpp"

#include <nlohmann/json.hpp>

namespace folvane::chapter {
namespace {

TEST(RoundTrip, HoldsForRandomChapters)
{
    auto const count = std::getenv("N") ? std::atoi(std::getenv("N")) : 20000;
    auto failures = 0;
    for (auto seed = 0; seed < count && failures < 5; ++seed) {
        auto result = comes_back(RandomChapter(seed).blocks());
        EXPECT_TRUE(result) << "seed " << seed;
        failures += !result;
    }
}

}
}
