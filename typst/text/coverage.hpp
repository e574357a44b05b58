// Whether a face has a character, told without opening its file.
#pragma once

#include "typst/font.hpp"

#include <algorithm>

namespace folvane::typst {

inline bool covers(FontInfo const& info, char32_t character)
{
    auto const behind = std::ranges::upper_bound(info.coverage, character, {}, &std::pair<char32_t, char32_t>::first);
    return behind != info.coverage.begin() && std::prev(behind)->second >= character;
}

}
