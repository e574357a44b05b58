// Laid-out pages as a PDF file.
#pragma once

#include "typst/compile.hpp"

#include <chrono>
#include <expected>
#include <optional>
#include <string>
#include <vector>

namespace folvane::pdf_export::convert {

struct PdfExportOptions {
    std::optional<std::chrono::sys_seconds> date = {}; // of creation, unless the document sets one
    std::optional<std::string> creator = {}; // none: the program and its version
    bool device_colour = false; // for PDF/X-1a, which takes no managed colour
    bool compress = true; // off writes a file that people can read
};

std::expected<std::string, std::vector<typst::Diagnostic>> export_document(typst::Document const& document, PdfExportOptions const& options);

}
