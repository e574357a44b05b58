// Reports a chapter as a stream of events: CommonMark with pipe tables, notes, strikethrough by two tildes, attributes
// of headings, and lines that begin ":::", which no container takes in.
#pragma once

#include "folvane/import/markdown/inlines.hpp"

#include <string_view>

namespace folvane::import::markdown {

enum class Numbers {
    Counted, // each list counts on from its first number
    AsWritten, // and is none where that would change what its author wrote
};
void parse(std::string_view text, Handler const& handle, Numbers numbers = Numbers::Counted); // in UTF-8

}
