// The part of a face that a PDF carries: the outlines of the glyphs it uses.
#pragma once

#include "base/result.hpp"
#include "pdf_builder/text/face.hpp"

#include <cstdint>
#include <string>
#include <vector>

namespace folvane::pdf_builder::text {

// A TrueType file or a bare CFF table. An error says in a few words what is wrong with the face.
Result<std::string> subset_program(Font::Face const& face, std::vector<std::uint16_t> const& glyphs);

}
