// Numbers as pages, notes and lists show them.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace folvane::typst {

// The pattern holds a "1", "a", "A", "i" or "I" for the number, and what stands around it: "(i)".
std::string number_text(std::string_view pattern, std::int64_t number);

}
