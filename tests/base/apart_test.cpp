#include "base/apart.hpp"

#include "base/drawing.hpp"
#include "base/pictures.hpp"

#include <gtest/gtest.h>
#include <thread>

namespace folvane::apart {
namespace {

Result<Found> echo(Given const& given)
{
    if (given[0].empty())
        return fail({ .message = "Nothing was given.", .causes = { "one", "two" }, .code = std::make_error_code(std::errc::file_too_large) });
    return Found { given[0] + given[1], { 1, 2, 3 } };
}

Result<Found> endless(Given const&)
{
    for (;;) { }
}

Result<Found> greedy(Given const&)
{
    for (std::vector<std::string> all;;)
        all.emplace_back(10'000'000, 'x');
}

TEST(Apart, GivesWhatWasFoundOrWhyNot)
{
    std::string const large(5'000'000, 'x');
    auto const found = run(echo, { large, "y" }).value();
    EXPECT_EQ(found.text, large + "y");
    EXPECT_EQ(found.samples, (std::vector<std::uint8_t> { 1, 2, 3 }));
    auto const error = run(echo, { "", "" }).error();
    EXPECT_EQ(full_text(error), "Nothing was given.: one: two");
    EXPECT_EQ(error.code, std::errc::file_too_large);
}

// Whatever a file does to the library that reads it, the program goes on, and other work beside it as well.
TEST(Apart, OutlivesEveryFile)
{
    auto const reason = [](Work work, std::string_view file) { return full_text(run(work, { file }).error()); };
    std::jthread const other([&] { EXPECT_EQ(reason(endless, "a"), "The file is damaged.: it takes too long to read"); });
    EXPECT_EQ(reason(greedy, "b"), "The file is damaged.: it takes too much memory to read");
    EXPECT_EQ(reason([](Given const&) -> Result<Found> { std::abort(); }, "c"), "The file is damaged.: it ends the program that reads it");
    EXPECT_EQ(reason(echo, "c"), "The file is damaged.: it could not be read before") << "none is tried twice";
    for (int i = 0; i < 100; ++i)
        EXPECT_TRUE(run(echo, { std::to_string(i), "" }));
}

}
}
