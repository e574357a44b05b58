// The patterns that divide words. The first paragraph of a language reads them, and all others wait for it. Whoever knows
// the language before has them read meanwhile.
#pragma once

#include <string_view>

namespace folvane::typst {

void read_patterns(std::string_view language); // "en-GB"; nothing happens where there are none

}
