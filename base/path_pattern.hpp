// Patterns for one part of a path: "?" is any character, "*" any run of them, "[a-z]" one of a set and "[!a-z]" one
// outside of it. Beside such a sign "{md,docx}" is, once, one of these words. Letter case counts, and a name that begins
// with a point is a name like any other.
#pragma once

#include "base/result.hpp"

#include <string_view>

namespace folvane {

bool has_wildcards(std::string_view pattern);
bool matches_pattern(std::string_view name, std::string_view pattern); // the pattern has passed the check below
Result<void> check_pattern(std::string_view pattern); // a refusal says where it is at fault

}
