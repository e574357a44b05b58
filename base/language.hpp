// Language tags such as "en-GB" or "he_IL".
#pragma once

#include <string>
#include <string_view>

namespace folvane {

std::string primary_subtag(std::string_view tag); // before the first "-" or "_", in lower case
bool is_right_to_left(std::string_view tag);

}
