/*
 * Asks for the page count of a printed book, which is worked out in the background: an ask without
 * a finished result gives nothing yet, and a later one with the same fingerprint gets the count or
 * the failure. Both tests wait for the job before asking again.
 */
#include "folvane/printing/print.hpp"
#include "tests/server/small_book.hpp"

#include <gmock/gmock.h>

namespace folvane::gui::server {

namespace {

struct PrintJobs : testing::Test {
    Result<std::optional<std::uint64_t>> ask(std::uint64_t fingerprint) const
    {
        auto const project = project::open(book.folder.path).value();
        auto loaded = std::make_shared<ir::Book const>(project::load_book(project).value());
        return print_page_count(slots, { std::move(loaded), project.root, project::load_design(project).value(), fingerprint });
    }

    SmallBook book;
    std::shared_ptr<PrintResult> const& slots = book.context->print_result;
};

}

TEST_F(PrintJobs, TenRequestsStartOneRender)
{
    {
        // Keeps the render from getting on, so all ten requests meet the same unfinished job.
        std::lock_guard const another_window(print::print_lock());
        for (int request = 0; request < 10; ++request)
            EXPECT_EQ(ask(1).value(), std::nullopt);
        EXPECT_EQ(jobs_in_background(), 1);
    }
    wait_for_jobs();
    EXPECT_GT(ask(1).value(), 2u);
    EXPECT_EQ(jobs_in_background(), 0);
    EXPECT_EQ(ask(2).value(), std::nullopt) << "another design";
}

TEST_F(PrintJobs, AFailureIsAnsweredAndLaterTriedAgain)
{
    book.write("manuscript/03.md", "![](map.png)\n");
    book.write("map.png", "\x89PNG\r\n\x1A\n and no more");
    EXPECT_EQ(ask(1).value(), std::nullopt);
    wait_for_jobs();
    // Moves the end of the job ahead, so the failure still counts as recent.
    slots->result->ended += std::chrono::hours(1); // however slow this machine is
    auto const failed = ask(1);
    ASSERT_FALSE(failed);
    EXPECT_THAT(failed.error().message, testing::HasSubstr("map.png"));
    EXPECT_EQ(jobs_in_background(), 0);

    book.write("map.png", files::read("tests/data/pictures/opaque.png").value());
    // A failure eleven seconds old is tried again, now with a whole picture.
    slots->result->ended = std::chrono::steady_clock::now() - std::chrono::seconds(11);
    EXPECT_EQ(ask(1).value(), std::nullopt);
    wait_for_jobs();
    EXPECT_GT(ask(1).value(), 2u);
}

}
