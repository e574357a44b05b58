// The second half of reading: the text of one block becomes words, styled runs, links, pictures and notes.
#pragma once

#include "folvane/import/markdown/events.hpp"
#include "folvane/import/markdown/references.hpp"

#include <functional>
#include <string_view>

namespace folvane::import::markdown {

using Handler = std::function<void(Event const&)>;

void parse_inlines(std::string_view text, References const& references, Handler const& handle);

}
