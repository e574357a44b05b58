// A whole sheet as cover artists deliver it: a page of a PDF, on which it may lie among crop marks.
#pragma once

#include "base/pdf_pages.hpp"
#include "folvane/printing/cover.hpp"

namespace folvane::cover {

constexpr double size_rounding = 1.0 / 32; // of inches to millimetres, and of those to points

struct PdfSheet {
    PdfBox part; // of the page
    Size size; // in inches
    bool is_whole_page;
};

// Where the boxes for bleed and cut that the file names fit the height of this sheet, they say where it lies. Else all that
// shows is taken for it.
Result<PdfSheet> find_sheet(CoverSheet const& sheet, std::string_view pdf);

}
