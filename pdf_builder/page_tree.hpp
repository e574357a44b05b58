// The pages as the file lists them: their objects, the tree above them, and the labels that viewers show.
#pragma once

#include "pdf_builder/document.hpp"

#include <expected>

namespace folvane::pdf_builder::page_tree {

void write_page_labels(serialize::SerializeContext& context);
std::expected<void, document::DocumentError> write_pages(serialize::SerializeContext& context);

}
