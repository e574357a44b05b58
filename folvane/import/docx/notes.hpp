// Footnotes and endnotes. They are read before the text, which takes a copy wherever it refers to one.
#pragma once

#include "folvane/import/docx/context.hpp"

namespace folvane::import::docx {

// `kind` is "footnote" or "endnote". Of the document's context a note gets the lists and the emphasis.
Result<ById<ir::Blocks>> read_notes(Package& package, std::string const& kind, WalkContext const& of_document);

}
