// PDF/X, the kind of PDF that a press accepts. An exported file is not written anew: an update at its end names the
// printing condition and the standard, and says where each page is cut.
#pragma once

#include "base/result.hpp"
#include "folvane/render/pdfx_standard.hpp"

#include <array>
#include <optional>
#include <string>
#include <string_view>

namespace folvane::render::pdfx {

// The printing condition: the press and paper for which the file's amounts of ink are meant.
struct OutputIntent {
    std::string identifier; // what a registry calls it
    std::string registry = {}, condition = {}; // the condition in words; each may be empty
    std::optional<std::string> profile = {}; // the bytes of a CMYK profile. None: the condition is only named
    bool operator==(OutputIntent const&) const = default;
};

inline OutputIntent default_output_intent()
{
    return { "CGATS TR 003", "http://www.color.org", "CGATS TR 003 SWOP, US grade 3 coated web" };
}

using Box = std::array<double, 4>; // left, bottom, right, top, in points

struct PdfxOptions {
    bool bleed = false; // without it no bleed box is written
    Box bleed_box = {};
    OutputIntent intent = default_output_intent();
    std::optional<std::string> title = {}; // for a file that has none
    Box trim_recto = {}, trim_verso = {}; // of the first, third … page, and of the others
    PdfxStandard standard = PdfxStandard::X3;
};

// Takes a file of our own export, which must have been given a date. What a press would refuse is refused here, with
// the reasons. Links are taken out: the standard allows none on the printed area.
Result<std::string> convert_to_pdfx(std::string_view pdf, PdfxOptions const& options);

}
