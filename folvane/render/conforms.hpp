// Reads a finished file as a printer's upload page would, and lists what it would refuse.
#pragma once

#include "folvane/render/pdfx_standard.hpp"

#include <string>
#include <string_view>
#include <vector>

namespace folvane::render::conforms {

struct Nonconformity {
    std::string message; // for the author
    std::string_view topic; // "fonts", "colour", "transparency" …
};

// Empty when the file conforms, as far as this check can tell. A file that can't be read is itself a finding.
std::vector<Nonconformity> check_pdfx(std::string_view bytes, PdfxStandard standard);

}
