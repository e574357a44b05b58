// The pass over the tags before anything is drawn. It makes the groups, and notes which one is current after each tag.
#pragma once

#include "pdf_export/tags/tree.hpp"

namespace folvane::pdf_export::tags {

Tree build_tree(typst::Document const& document, convert::PdfExportOptions const& options);

}
