// Reads the bodies in the XML of one part: the document's text, or each note, or each comment. It is one pass over the events,
// and no tree is built.
#pragma once

#include "folvane/import/docx/context.hpp"

#include <functional>
#include <string_view>

namespace folvane::import::docx {

struct Body {
    ById<std::string> attributes = {}; // of its element
    ir::Blocks blocks = {};
    WalkRecords records = {};
};

// Hands over each element called `body_element` as soon as it has ended.
Result<void> walk_bodies(std::string_view xml, std::string_view body_element, WalkContext const& context, Allowance& allowance,
    std::function<void(Body&)> const& take);

}
