// The comments of a document, each with its place in the text and the thread that it belongs to.
#pragma once

#include "folvane/import/docx.hpp"
#include "folvane/import/docx/anchors.hpp"

namespace folvane::import::docx {

Result<std::vector<ImportedComment>> read_comments(Package& package, CommentAnchors const& anchors);

}
