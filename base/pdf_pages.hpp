// The pages of an existing PDF file, as viewers show them.
#pragma once

#include "base/geometry.hpp"
#include "base/result.hpp"

#include <array>
#include <string>
#include <string_view>
#include <vector>

namespace folvane {

struct PdfPage {
    std::array<double, 4> crop_box = {}; // left, bottom, right, top in the units of the page, which run upwards
    Size size; // of the part that shows, turned as the page asks
    Transform display; // turns the page upright and moves the lower left corner of that part to (0, 0)
};

struct PdfPages {
    std::string version; // "1.4"
    std::vector<PdfPage> pages;
};

Result<PdfPages> read_pdf_pages(std::string_view file);

// The first page drawn anew as viewers show it, with all that they lay over it. Lines and words stay what they are.
Result<std::string> redraw_pdf(std::string_view file);

// A real number as its text in a PDF. qpdf's own numbers follow the locale, which may want a comma.
double pdf_number(std::string_view text);

}
