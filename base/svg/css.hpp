// The text of style sheets.
#pragma once

#include <cstddef>
#include <string_view>

namespace folvane::svg {

// Where one of these characters first stands outside of brackets and quotation marks, or the end.
std::size_t find_outside_brackets(std::string_view css, std::string_view wanted, std::size_t at = 0);

}
