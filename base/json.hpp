// JSON at the edges of the program. Nothing else parses it or prints it.
#pragma once

#include "base/result.hpp"

#include <nlohmann/json_fwd.hpp>
#include <string>
#include <string_view>

namespace folvane {

using Json = nlohmann::json; // its members are sorted by their keys

Result<Json> parse_json(std::string_view text); // at most 128 levels deep; a refusal names line and column
std::string json_text(Json const& value); // compact; bytes that are not UTF-8 go out as U+FFFD
void append_json_string(std::string& out, std::string_view text); // with its quotation marks

}
