// Writes what the parser reports as HTML, in the form of the published CommonMark examples.
#pragma once

#include <string>
#include <string_view>

namespace folvane::import::markdown {

std::string html_of(std::string_view text);

}
