// The tag tree as objects of the file.
#pragma once

#include "pdf_builder/document.hpp"
#include "pdf_builder/object.hpp"

#include <expected>

namespace folvane::pdf_builder::interchange::tagging {

// While the document is finished, after its pages.
std::expected<void, document::DocumentError> write_structure_tree(serialize::SerializeContext& context);

// Adds what the version of the file knows of the tag's attributes, but for its identifier and its level.
void write_attributes(object::Dictionary& element, Tag const& tag, serialize::SerializeContext& context);

}
