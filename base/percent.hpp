// Names as addresses write them: "a%20photo.jpg".
#pragma once

#include <string>
#include <string_view>

namespace folvane {

std::string percent_decoded(std::string_view text); // what is no such sign stays as it is

}
