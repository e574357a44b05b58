// Laid-out pages become the file for the press.
#pragma once

#include "folvane/printing/print.hpp"

namespace folvane::print {

// The day on which the book says it is published, else the date of its sources.
std::chrono::sys_seconds date_of_file(ir::Metadata const& book, Path const& book_folder);

Result<std::string> finish_pdfx(std::string pdf, Design const& design, ir::Metadata const& about, PrintOptions const& options);

}
