// The bookmarks that a viewer shows beside the pages.
#pragma once

#include "pdf_builder/interactive.hpp"

#include <string>
#include <vector>

namespace folvane::pdf_builder::serialize {
class SerializeContext;
}

namespace folvane::pdf_builder::interchange::outline {

struct OutlineNode {
    std::string text = {};
    interactive::XyzDestination destination = {};
    bool open = false; // its children show at once
    std::vector<OutlineNode> children = {};
};
using Outline = std::vector<OutlineNode>;

void write_outline(serialize::SerializeContext& context); // while the document is finished

}
