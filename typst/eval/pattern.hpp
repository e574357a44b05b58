// Patterns to find in texts, with the classes of Unicode: regex("[\p{Ps}\p{Pi}]").
#pragma once

#include "base/result.hpp"
#include "typst/model/value.hpp"

#include <optional>
#include <string_view>

namespace folvane::typst {

Result<Pattern> compile_pattern(Text const& source);

struct PatternMatch { // bytes of the text
    std::size_t begin = 0, end = 0;
};
std::optional<PatternMatch> find_pattern(Pattern const& pattern, std::string_view text);

}
