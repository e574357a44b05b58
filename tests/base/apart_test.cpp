#include "base/apart.hpp"

#include "base/apart/channel.hpp"
#include "base/drawing.hpp"
#include "base/pictures.hpp"
#include "tests/temporary_folder.hpp"

#include <algorithm>
#include <array>
#include <chrono>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <sys/socket.h>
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

// A virtual machine may have given back the memory that it didn't use. To get a gigabyte again can take it ten seconds.
constexpr MemoryLimits little { .usual = 30'000'000, .much = 60'000'000 };

Result<Found> greedy(Given const&)
{
    for (std::vector<std::string> all;; std::this_thread::sleep_for(std::chrono::milliseconds(1)))
        all.emplace_back(1'000'000, 'x');
}

struct Span {
    std::chrono::steady_clock::time_point from, to;
};

// Given a file's name. The first process that works on it needs more memory than usual, and leaves the file.
Result<Found> large(Given const& given)
{
    auto const from = std::chrono::steady_clock::now();
    if (!std::filesystem::exists(given[0])) {
        std::ofstream const mark(given[0]);
        return greedy(given);
    }
    std::this_thread::sleep_for(std::chrono::milliseconds(200)); // long enough for another to begin meanwhile
    return Found { std::string(bytes_of(Span { from, std::chrono::steady_clock::now() })) };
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

// A file may have got hold of the process that reads it, and would have the program take all the memory there is.
TEST(Apart, BelievesNoLengthThatAnAnswerCannotHave)
{
    auto const line = make_channel();
    auto const length = std::uint64_t { 1 } << 60;
    ASSERT_EQ(send(line->theirs.socket(), &length, sizeof length, 0), std::ssize(bytes_of(length)));
    EXPECT_FALSE(line->ours.receive_samples());
}

// Whatever a file does to the library that reads it, the program goes on, and other work beside it as well.
TEST(Apart, OutlivesEveryFile)
{
    auto const reason = [](Work work, std::string_view file) { return full_text(run(work, { file }, 0, little).error()); };
    std::jthread const other([&] { EXPECT_EQ(reason(endless, "a"), "The file is damaged.: it takes too long to read");
        EXPECT_EQ(run(endless, { "a" }).error().code, std::errc::timed_out) << "known from before"; });
    EXPECT_EQ(reason(greedy, "b"), "The file is damaged.: it takes too much memory to read");
    EXPECT_EQ(reason([](Given const&) -> Result<Found> { std::abort(); }, "c"), "The file is damaged.: it ends the program that reads it");
    EXPECT_EQ(reason(echo, "c"), "The file is damaged.: it could not be read before") << "none is tried twice";
    for (int i = 0; i < 100; ++i)
        EXPECT_TRUE(run(echo, { std::to_string(i), "" }));
}

// A book has many pictures, and the next one comes before anybody could see that the last has ended.
TEST(Apart, CountsTheTimeOfEachFileAlone)
{
    auto const six_seconds = [](Given const&) -> Result<Found> {
        for (auto const start = std::clock(); std::clock() - start < 6 * CLOCKS_PER_SEC;) { }
        return Found {};
    };
    EXPECT_TRUE(run(six_seconds, { "first" }));
    EXPECT_TRUE(run(six_seconds, { "second" }));
}

// Each alone is within its limit. All drawings of a book together would take what the computer has.
TEST(Apart, DoesLargeWorkOneAfterTheOther)
{
    TemporaryFolder const folder;
    std::array<Span, 3> spans;
    std::array<std::string, 3> failures; // thrown in a thread, one would end all tests without a word
    {
        std::vector<std::jthread> threads;
        for (std::size_t i = 0; i < spans.size(); ++i) {
            threads.emplace_back([&, i] {
                if (auto const found = run(large, { (folder.path / std::to_string(i)).native() }, 0, little))
                    spans[i] = value_of<Span>(found->text);
                else
                    failures[i] = full_text(found.error());
            });
        }
    }
    ASSERT_EQ(failures, (std::array<std::string, 3> {}));
    std::ranges::sort(spans, {}, &Span::from);
    for (std::size_t i = 1; i < spans.size(); ++i)
        EXPECT_GE(spans[i].from, spans[i - 1].to);
}

}
}
