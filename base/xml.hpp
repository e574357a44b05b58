// Text on its way into XML or HTML.
#pragma once

#include <string>
#include <string_view>

namespace folvane {

// Safe between tags and in an attribute, with either kind of quotes. What XML 1.0 allows nowhere is left out: most
// control characters, U+FFFE and U+FFFF. Bytes that are not UTF-8 become U+FFFD.
std::string xml_escape(std::string_view text);

}
