// Whether a line of a manuscript may be somebody's name.
#pragma once

#include <string_view>

namespace folvane::import::written_names {

bool looks_like_name(std::string_view text);
bool is_written_like_name(std::string_view text); // "Anna van Lee": only then does it count without a "by" before it

}
