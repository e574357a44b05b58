/*
 * Checks that picture work waits while others hold too much room, and goes on once they let go.
 * The main thread holds a room while a second thread asks for another; the test then looks whether
 * that thread got it or fell asleep.
 */
#include "base/picture_room.hpp"

#include <atomic>
#include <fstream>
#include <gtest/gtest.h>
#include <thread>
#include <unistd.h>

namespace folvane {
namespace {

// The third field of the stat line is the state, and "S" means sleeping. Splitting at spaces needs
// a thread name without any.
bool is_asleep(pid_t thread)
{
    std::ifstream stat("/proc/self/task/" + std::to_string(thread) + "/stat");
    std::string number, name, state;
    stat >> number >> name >> state;
    return state == "S";
}

// Each picture alone would pass: what counts is all that a job holds at the same time.
TEST(PictureRoom, IsSharedByAllPictures)
{
    constexpr PixelSize photograph { 10'000, 7'500 }, poster { 11'000, 11'000 };
    struct Case {
        std::string_view why;
        PixelSize held, wanted;
        bool waits;
    };
    constexpr Case cases[] = {
        { "two photographs are too much at once", photograph, photograph, true },
        { "a small picture fits beside one", photograph, { 1'000, 1'000 }, false },
        { "one that is too large for the room is worked on alone", poster, { 1'000, 1'000 }, true },
    };
    for (auto const& [why, held, wanted, waits] : cases) {
        std::atomic<pid_t> asking = 0;
        std::atomic<bool> has_room = false;
        // Declared outside the block, so that the held room is released before the join; joining
        // earlier would wait forever.
        std::jthread other;
        {
            PictureRoom const room(held, 3);
            other = std::jthread([&] {
                asking = gettid();
                PictureRoom const room(wanted, 3);
                has_room = true;
            });
            while (!has_room && !(asking && is_asleep(asking)))
                std::this_thread::yield();
            EXPECT_EQ(has_room, !waits) << why;
            PictureRoom const for_its_copy(held, 3); // no work waits for itself
        }
        other.join();
        EXPECT_TRUE(has_room) << why;
    }
}

}
}
