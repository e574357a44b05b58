// Tests wait for a state, however long a busy machine takes over it. One that never comes ends in the time limit of ctest.
#pragma once

#include "base/faults.hpp"

#include <chrono>
#include <thread>

namespace folvane {

void wait_until(auto const& holds)
{
    while (!holds())
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
}

inline void wait_for_jobs()
{
    wait_until([] { return jobs_in_background() == 0; });
}

}
