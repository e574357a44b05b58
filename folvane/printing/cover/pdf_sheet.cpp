/*
 * Looks on the first page of a PDF for the box that is as high as the sheet has to be, and
 * measures it in inches the way the page is shown.
 */
#include "folvane/printing/cover/pdf_sheet.hpp"

#include <algorithm>
#include <cmath>

namespace folvane::cover {

namespace {

constexpr double points_per_inch = 72;

PdfBox grown(PdfBox const& box, double by) { return { box[0] - by, box[1] - by, box[2] + by, box[3] + by }; }

PdfBox common(PdfBox const& one, PdfBox const& other)
{
    return { std::max(one[0], other[0]), std::max(one[1], other[1]), std::min(one[2], other[2]), std::min(one[3], other[3]) };
}

}

Result<PdfSheet> find_sheet(CoverSheet const& sheet, std::string_view pdf)
{
    auto const pages = TRY(read_pdf_pages(pdf)).pages;
    if (pages.empty())
        return fail("The PDF has no pages.");
    auto const& page = pages.front();
    // On a page shown after a quarter turn, what its boxes call width is the height, so the two
    // change places.
    auto const lies_on_its_side = page.display.sx == 0;
    auto const size_of = [&](PdfBox const& box) {
        auto const across = (box[2] - box[0]) / points_per_inch, up = (box[3] - box[1]) / points_per_inch;
        return lies_on_its_side ? Size { up, across } : Size { across, up };
    };
    // The first fit wins. A cut 648 points high with 0.125 inch of bleed grows to 666 points,
    // which is 9.25 inches. Only heights are compared.
    for (auto const& box : { grown(page.trim_box, sheet.bleed * points_per_inch), page.bleed_box, page.trim_box }) {
        auto const part = common(box, page.media_box);
        if (std::abs(size_of(part).height - sheet_size(sheet).height) <= size_rounding)
            return PdfSheet { part, size_of(part), part == page.crop_box };
    }
    return PdfSheet { page.crop_box, { page.size.width / points_per_inch, page.size.height / points_per_inch }, true };
}

}
