// Reports a chapter as a stream of events: CommonMark with pipe tables, notes, strikethrough by two tildes, attributes
// of headings, and lines that begin ":::", which no container takes in.
#pragma once

#include "folvane/import/markdown/inlines.hpp"

#include <string_view>

namespace folvane::import::markdown {

void parse(std::string_view text, Handler const& handle); // in UTF-8

}
