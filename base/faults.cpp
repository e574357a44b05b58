#include "base/faults.hpp"

#include <atomic>
#include <exception>
#include <iostream>
#include <malloc.h>
#include <memory>
#include <thread>
#include <time.h>

namespace folvane {

void log_fault(std::string_view doing) noexcept
{
    try {
        std::cerr << "Fault while " << doing << ": ";
        throw;
    } catch (std::exception const& fault) {
        std::cerr << fault.what() << std::endl;
    } catch (...) {
        std::cerr << "something that is no exception was thrown" << std::endl;
    }
}

static std::atomic<int> jobs = 0;

void in_background(std::string doing, std::move_only_function<void()> work)
{
    ++jobs;
    auto const count = std::shared_ptr<void>(nullptr, [](void*) { --jobs; }); // also when no thread is to be had
    std::thread([count, doing = std::move(doing), work = std::move(work)]() mutable {
        try {
            work();
        } catch (...) {
            log_fault(doing);
        }
        work = nullptr;
        // A book that was set on this thread leaves hundreds of megabytes that the allocator would keep. Other jobs only wait.
        timespec worked {};
        ::clock_gettime(CLOCK_THREAD_CPUTIME_ID, &worked);
        if (worked.tv_sec >= 1)
            malloc_trim(0);
    }).detach();
}

int jobs_in_background() { return jobs; }

}
