/*
 * Runs html_of on each example of a JSON file and expects exactly the HTML given there.
 */
#include "base/files.hpp"
#include "base/json.hpp"
#include "tests/markdown/html_writer.hpp"

#include <gtest/gtest.h>
#include <nlohmann/json.hpp>

namespace folvane::import::markdown {
namespace {

TEST(MarkdownParser, ReadsThePublishedExamples)
{
    auto examples = parse_json(*files::read(FOLVANE_SOURCE "/tests/data/commonmark/examples.json"));
    ASSERT_TRUE(examples);
    // A file cut short would otherwise pass with fewer examples. A wrong count still lets the loop
    // run.
    EXPECT_EQ(examples->size(), 652u);
    for (auto const& example : *examples) {
        auto markdown = example["markdown"].get<std::string>();
        EXPECT_EQ(html_of(markdown), example["html"].get<std::string>()) << "example " << example["number"] << ":\n"
                                                                         << markdown;
    }
}

}
}
