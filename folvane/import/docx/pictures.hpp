// The pictures that a document carries. The blocks name them by their members of the archive.
#pragma once

#include "folvane/import/docx.hpp"
#include "folvane/import/docx/package.hpp"

namespace folvane::import::docx {

// Fills `media` and counts the pictures. Where one can't be printed, its name stands in the text instead: one such picture would
// keep the whole book from being typeset.
Result<void> collect_pictures(Package& package, ImportedDocument& document);

}
