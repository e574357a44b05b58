// What of one sequence is still there in another, and what has taken the place of the rest.
#pragma once

#include <cstddef>
#include <functional>
#include <optional>
#include <vector>

namespace folvane::chapter {

struct Match { // one without a partner has gone, or is new
    std::optional<std::size_t> before = {}, now = {};
    bool is_same = false;
};

// In the order of both. As many as possible are the same.
std::vector<Match> align(std::size_t before, std::size_t now, std::function<bool(std::size_t before, std::size_t now)> const& is_same);

}
