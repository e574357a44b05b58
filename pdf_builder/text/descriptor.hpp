// What a PDF says about a face as a whole.
#pragma once

#include "pdf_builder/object.hpp"
#include "pdf_builder/text/font.hpp"

#include <string>
#include <string_view>

namespace folvane::pdf_builder::text {

std::string plain_name(std::string_view name); // of letters, digits and hyphens
object::Dictionary font_descriptor(Font::Face const& face, std::string const& name); // without a program

}
