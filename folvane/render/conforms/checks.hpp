// The single checks. Each gives its findings as sentences.
#pragma once

#include "base/text.hpp"
#include "folvane/render/pdf_reader.hpp"
#include "folvane/render/pdfx_standard.hpp"

#include <utility>

namespace folvane::render::conforms {

using namespace pdf_reader;
using Messages = std::vector<std::string>;

struct File {
    PdfTail tail;
    PdfxStandard standard; // that it claims
    std::vector<std::pair<ObjectNumber, std::string_view>> objects = {}; // the text of each

    bool takes_inks_only() const { return standard == PdfxStandard::X1a; }
    std::string standard_name() const { return std::string(render::standard_name(standard)); }
};

inline std::string value_of(std::string_view text, std::string_view key) { return std::string(trim(key_value(text, key).value_or(""))); } // or empty

// What the file says of itself.
Messages check_version(File const& file);
Messages check_encryption(File const& file);
Messages check_metadata(File const& file);
Messages check_trapping(File const& file);
Messages check_claim(File const& file);
Messages check_printing_condition(File const& file);
Messages check_actions(File const& file);

// What is on its pages.
Messages check_page_boxes(File const& file);
Messages check_fonts(File const& file);
Messages check_picture_colours(File const& file);
Messages check_page_colours(File const& file);
Messages check_managed_colour(File const& file);
Messages check_transparency(File const& file);

}
