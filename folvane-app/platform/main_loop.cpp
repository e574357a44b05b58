#include "folvane-app/platform/main_loop.hpp"

#include <deque>
#include <mutex>

namespace folvane::app {

namespace {

// The work waits here and not inside GLib, whose locks the thread sanitizer doesn't see.
std::mutex mutex; // of `posted`
std::deque<std::function<void()>> posted;

std::function<void()> take_oldest()
{
    std::lock_guard const lock(mutex);
    auto work = std::move(posted.front());
    posted.pop_front();
    return work;
}

gboolean run_oldest(gpointer)
{
    take_oldest()();
    return G_SOURCE_REMOVE;
}

}

void post(std::function<void()> work)
{
    {
        std::lock_guard const lock(mutex);
        posted.push_back(std::move(work));
    }
    g_idle_add_full(G_PRIORITY_DEFAULT, run_oldest, nullptr, nullptr);
}

}
