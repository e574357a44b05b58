// Why the builder has made no file, in words and at its place in the source.
#pragma once

#include "pdf_builder/document.hpp"
#include "pdf_export/context.hpp"

namespace folvane::pdf_export {

Diagnostics diagnostics_of(pdf_builder::document::DocumentError const& error, ExportContext const& context);

}
