// The attribute block at the end of a heading: "The Storm {#storm .part image=waves.png}".
#pragma once

#include "folvane/import/markdown/events.hpp"

#include <optional>
#include <string_view>

namespace folvane::import::markdown {

std::optional<Attributes> take_attributes(std::string_view& heading); // off the end of the text
void trim_closing_row(std::string_view& heading); // "Title ##"

}
