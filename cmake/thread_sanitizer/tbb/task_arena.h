// See task_group.h.
#pragma once

namespace tbb::this_task_arena {

template <typename Work> auto isolate(Work const& work)
{
    return work();
}

}
