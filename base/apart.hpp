// Work on files that come from anybody: pictures, drawings, fonts. The libraries that read them can end the program, with
// all its windows, or never come to an end themselves. So that work is done in processes beside the program, which may use
// only so much time and memory. One that dies is replaced; the file that ended it is refused.
#pragma once

#include "base/result.hpp"

#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

namespace folvane::apart {

// To be called first in main, while the program has one thread and no window. What all these processes need is made ready
// meanwhile, once for all of them. A program that never calls this does the work itself.
void start(void (*make_ready)() = nullptr);

struct Found {
    std::string text = {};
    std::vector<std::uint8_t> samples = {}; // of pixels, which are too many to be copied needlessly
};
using Given = std::vector<std::string>;
using Work = Result<Found> (*)(Given const& given);

// Several at once make a job quicker, but all of them together could take more memory than there is. So work that turns
// out to need much is begun anew, one after the other.
struct MemoryLimits {
    std::uint64_t usual = 350'000'000; // a photograph of 50 megapixels, turned
    std::uint64_t much = 1'200'000'000;
};

// Sends the pieces to a process beside this one, and waits for what the function there makes of them. Work that calls this
// again goes on in its own process. Work that is known to need much memory is not begun with little. A file that takes too
// long for its size fails with the code std::errc::timed_out.
Result<Found> run(Work work, std::vector<std::string_view> const& given, std::uint64_t needed_memory = 0, MemoryLimits const& limits = {});

// Numbers travel as they lie in memory: both sides are the same program.
template <typename T> std::string_view bytes_of(T const& value)
{
    static_assert(std::is_trivially_copyable_v<T>);
    return { reinterpret_cast<char const*>(&value), sizeof value };
}
template <typename T> T value_of(std::string_view bytes)
{
    T value {};
    std::memcpy(&value, bytes.data(), std::min(bytes.size(), sizeof value));
    return value;
}

}
