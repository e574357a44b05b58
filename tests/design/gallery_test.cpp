/*
 * Sets one sample page in many styles at once and checks that each style comes back with either a
 * drawing or the reason there is none. A failure belongs to its own sample and must not stop the
 * others. The books are built in memory, and the folder passed along is where their pictures are
 * looked for.
 */
#include "folvane/design.hpp"
#include "folvane/ir.hpp"
#include "folvane/theme.hpp"
#include "tests/temporary_folder.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace folvane::design {
namespace {

ir::Book sample_of(std::string text)
{
    return { { .title = "The Long Road" }, { { .id = "one", .title = "One", .blocks = { { ir::Para { .role = "first", .c = { { ir::Str { std::move(text) } } } } } } } } };
}

// Joins the names into one string, so a single comparison covers both the order and the number of
// samples.
std::string names_of(std::vector<GallerySample> const& samples)
{
    std::string names;
    for (auto const& sample : samples)
        names += (names.empty() ? "" : " ") + sample.theme;
    return names;
}

TEST(Gallery, ShowsEveryStyleInTheOrderOfCategories)
{
    auto names = theme::builtin_names();
    names.push_back("no-such-style");
    auto samples = theme_gallery(names, sample_of("It rained all night."), FOLVANE_SOURCE "/tests/data", Writing::HasChapter);
    sort_gallery(samples);
    // A new built-in style has to be added here at its sorted place. The unknown one goes last.
    EXPECT_EQ(names_of(samples), "athenaeum quarto signal verso chapbook folio lantern noir treatise stanza accessible large-print no-such-style");
    for (auto const& sample : samples) {
        auto const is_broken = sample.theme == "no-such-style";
        EXPECT_EQ(sample.svg.starts_with("<svg"), !is_broken) << sample.theme;
        EXPECT_EQ(sample.trouble.empty(), !is_broken) << sample.theme << sample.trouble;
        EXPECT_EQ(sample.description.empty(), is_broken) << sample.theme;
    }
}

TEST(Gallery, SaysWhyThereIsNoPage)
{
    // The file exists but cannot be read as a picture, so typesetting itself fails, and both
    // styles must say so.
    TemporaryFolder const book;
    book.write("map.png", "no picture at all");
    auto broken = sample_of("It rained.");
    broken.sections[0].blocks.push_back({ ir::Image { .src = "map.png" } });
    for (auto const& sample : theme_gallery({ "noir", "folio" }, broken, book.path, Writing::HasChapter))
        EXPECT_THAT(sample.trouble, testing::StartsWith("typesetting failed:\n")) << sample.theme;

    auto nested = sample_of("It rained.");
    // Each pass wraps everything so far in one more quotation, giving 500 levels around a single
    // paragraph.
    for (int depth = 0; depth < 500; ++depth)
        nested.sections[0].blocks = { { ir::BlockQuote { std::move(nested.sections[0].blocks) } } };
    for (auto const& sample : theme_gallery(theme::builtin_names(), nested, book.path, Writing::HasChapter))
        EXPECT_THAT(sample.trouble, testing::HasSubstr("nested")) << sample.theme << ": workers have small stacks";

    // The missing chapter is reported even for the unknown style, so it takes precedence over a
    // wrong name.
    for (auto const& sample : theme_gallery({ "noir", "no-such-style" }, {}, FOLVANE_SOURCE "/tests/data", Writing::NoChapter)) {
        EXPECT_EQ(sample.trouble, "There is no chapter to set yet. Write one, and every style will show it here.") << sample.theme;
        EXPECT_EQ(sample.svg, "") << sample.theme;
    }
}

}
}
