// A small file can unpack to gigabytes, or have one long note copied a million times. So a reading has one allowance of bytes,
// and all that it unpacks, builds or copies is paid from it.
#pragma once

#include "base/result.hpp"

#include <cstddef>

namespace folvane::import::docx {

class Allowance {
public:
    explicit Allowance(std::size_t file_size)
        : left_(100'000'000 + 10 * file_size)
    {
    }

    std::size_t left() const { return left_; }
    bool is_overdrawn() const { return is_overdrawn_; }

    // False when it can't be paid. The reading then ends at its next `check`, so the caller need only leave the copy unmade.
    bool spend(std::size_t bytes)
    {
        is_overdrawn_ = is_overdrawn_ || bytes > left_;
        left_ = is_overdrawn_ ? 0 : left_ - bytes;
        return !is_overdrawn_;
    }

    Result<void> check() const
    {
        if (is_overdrawn_)
            return fail("this document unpacks to far more than any manuscript, so Folvane stopped reading it.");
        return {};
    }

private:
    std::size_t left_;
    bool is_overdrawn_ = false;
};

}
