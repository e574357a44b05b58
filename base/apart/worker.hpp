// The other side: what a process does that works beside the program.
#pragma once

#include "base/apart.hpp"
#include "base/apart/channel.hpp"

namespace folvane::apart {

struct Order {
    Work work;
    std::size_t pieces; // that follow
    std::uint64_t most_bytes;
    double most_seconds; // of the processor's: another program may be busy
};

// How work ended, the first thing that an answer says. A process that says nothing died of the file.
enum class Ending : std::uint8_t {
    Found,
    Failed,
    TookTooLong,
    TookTooMuchMemory
};

bool is_worker(); // this is such a process

[[noreturn]] void serve(Channel line); // until the program is gone

}
