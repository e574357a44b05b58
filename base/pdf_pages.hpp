// The pages of an existing PDF file, as viewers show them.
#pragma once

#include "base/geometry.hpp"
#include "base/result.hpp"

#include <array>
#include <string>
#include <string_view>
#include <vector>

class QPDF;

namespace folvane {

using PdfBox = std::array<double, 4>; // left, bottom, right, top in the units of the page, which run upwards

struct PdfPage {
    PdfBox crop_box = {};
    PdfBox media_box = {}, bleed_box = {}, trim_box = {}; // all that is there, what is printed, and what of it is left after the cut
    Size size; // of the part that shows, turned as the page asks
    Transform display; // turns the page upright and moves the lower left corner of that part to (0, 0)
};

struct PdfPages {
    std::string version; // "1.4"
    std::vector<PdfPage> pages;
};

Result<PdfPages> read_pdf_pages(std::string_view file);

// The file with no more to see on its first page than this part.
Result<std::string> crop_pdf(std::string_view file, PdfBox const& part);

// A real number as its text in a PDF. qpdf's own numbers follow the locale, which may want a comma.
double pdf_number(std::string_view text);

// What qpdf holds, as a file. The same content gives the same bytes.
std::string write_pdf(QPDF& pdf);

}
