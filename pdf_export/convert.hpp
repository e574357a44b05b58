// Laid-out pages as a PDF file.
#pragma once

#include "pdf_builder/configure.hpp"
#include "typst/compile.hpp"

#include <chrono>
#include <cstddef>
#include <expected>
#include <limits>
#include <optional>
#include <string>
#include <vector>

namespace folvane::pdf_export::convert {

struct PageRange { // pages count from 1; both ends belong to it
    std::size_t first = 1, last = std::numeric_limits<std::size_t>::max();
};

enum class Colours {
    Managed,
    ForPress, // managed colour, and greys in black ink alone
    InksOnly, // for PDF/X-1a, which takes no managed colour
};

struct PdfExportOptions {
    std::optional<std::chrono::sys_seconds> date = {}; // of creation, unless the document sets one
    std::optional<std::string> creator = {}; // none: the program and its version
    Colours colours = Colours::Managed;
    bool type_alone_in_black_ink = false; // on a cover, where surfaces lie beside photographs
    bool compress = true; // off writes a file that people can read
    std::optional<std::string> identifier = {}; // stays the same from one edition to the next; none: title and authors do
    std::optional<std::vector<PageRange>> page_ranges = {}; // none: all pages
    bool tagged = false; // with the structure that screen readers follow; a standard that needs it gets it anyway
    bool pdf_ua = false;
    std::optional<pdf_builder::configure::PdfALevel> pdf_a = {};
    pdf_builder::configure::PdfVersion pdf_version = pdf_builder::configure::PdfVersion::Pdf14;
};

std::expected<std::string, std::vector<typst::Diagnostic>> export_document(typst::Document const& document, PdfExportOptions const& options);

}
