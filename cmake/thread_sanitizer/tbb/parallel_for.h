// See task_group.h.
#pragma once

#include "blocked_range.h"
#include "task_group.h"

#include <algorithm>

namespace tbb {

template <typename T, typename Work> void parallel_for(blocked_range<T> const& range, Work const& work)
{
    task_group group;
    auto const step = static_cast<T>(std::max(range.grainsize(), range.size() / 24 + 1));
    for (auto begin = range.begin(); begin < range.end(); begin += std::min(step, range.end() - begin))
        group.run([&work, begin, end = begin + std::min(step, range.end() - begin)] { work(blocked_range<T>(begin, end)); });
    group.wait();
}

template <typename T, typename Work> void parallel_for(T first, T last, T step, Work const& work)
{
    task_group group;
    for (auto i = first; i < last; i += step)
        group.run([&work, i] { work(i); });
    group.wait();
}

template <typename T, typename Work> void parallel_for(T first, T last, Work const& work)
{
    parallel_for(first, last, T { 1 }, work);
}

}
