// Attributes in braces: at the end of a heading, "The Storm {#storm .part image=waves.png}", and right behind a picture, where
// other programs have them, "![The yard](yard.jpg){#yard width=30%}".
#pragma once

#include "folvane/import/markdown/events.hpp"

#include <optional>
#include <string_view>

namespace folvane::import::markdown {

std::optional<Attributes> take_attributes(std::string_view& heading); // off the end of the text
std::optional<Attributes> read_picture_attributes(std::string_view text, std::size_t& at); // moves behind them
void trim_closing_row(std::string_view& heading); // "Title ##"

}
