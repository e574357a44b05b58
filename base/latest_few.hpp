// The latest few answers to something that takes long and is asked again and again, for all threads.
#pragma once

#include <algorithm>
#include <cstddef>
#include <deque>
#include <mutex>
#include <optional>
#include <utility>

namespace folvane {

template <typename Question, typename Answer> class LatestFew {
public:
    explicit LatestFew(std::size_t most)
        : most_(most)
    {
    }

    std::optional<Answer> find(Question const& question)
    {
        std::lock_guard const lock(mutex_);
        auto const found = std::ranges::find(kept_, question, &Kept::first);
        return found == kept_.end() ? std::nullopt : std::optional(found->second);
    }

    void add(Question question, Answer answer)
    {
        std::lock_guard const lock(mutex_);
        kept_.emplace_front(std::move(question), std::move(answer));
        kept_.resize(std::min(kept_.size(), most_));
    }

private:
    using Kept = std::pair<Question, Answer>;
    std::size_t const most_;
    std::mutex mutex_; // of kept_
    std::deque<Kept> kept_; // the latest first
};

}
