// One layout for each item of a list, side by side. The results keep the order of the list; of several failures the
// first to occur counts, and no further item is begun after it.
#pragma once

#include "folvane/render/pdf.hpp"

#include <atomic>
#include <cstddef>
#include <mutex>
#include <optional>
#include <tbb/parallel_for.h>
#include <vector>

namespace folvane::render::pdf {

template <typename Output, typename Input, typename Work> Result<std::vector<Output>> in_parallel(std::vector<Input> const& items, Work const& work)
{
    std::vector<std::optional<Output>> outputs(items.size());
    std::optional<Error> failure;
    std::mutex failure_mutex; // of failure
    std::atomic<bool> failed = false;
    auto const work_on = [&](std::size_t i) {
        if (failed)
            return;
        CompileMemoPause const pause;
        auto output = work(items[i]);
        if (output) {
            outputs[i] = *std::move(output);
            return;
        }
        std::lock_guard const lock(failure_mutex);
        if (!failed.exchange(true))
            failure = std::move(output).error();
    };
    tbb::parallel_for(std::size_t { 0 }, items.size(), std::size_t { 1 }, work_on);

    if (failure)
        return std::unexpected(*std::move(failure));
    std::vector<Output> results;
    for (auto& output : outputs)
        results.push_back(*std::move(output));
    return results;
}

}
