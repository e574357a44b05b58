// Words that a drawing has as HTML. Web browsers set them, and so do readers of ebooks that are browsers inside.
#pragma once

#include "base/svg.hpp"

#include <optional>
#include <string_view>

namespace folvane::svg {

// What was left out of SVG 1.2 is read like HTML, as it has words too.
bool is_set_by_browsers_alone(Node const& node);

// An element within such words. Their programs nest elements as no validator lets them, and all may stand in a "div": so
// each becomes one that looks like it. Nothing for what isn't shown.
std::optional<Node> words_of_html(std::string_view element, char const** attributes);

}
