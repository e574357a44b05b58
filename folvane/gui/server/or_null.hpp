// In an answer, what is not there is null.
#pragma once

#include "base/json.hpp"

#include <nlohmann/json.hpp>

namespace folvane::gui::server {

Json or_null(auto const& value) { return value ? Json(*value) : Json(); }

}
