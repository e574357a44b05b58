// The small texts that an SVG is made of.
#pragma once

#include "typst/document.hpp"

#include <string>
#include <string_view>

namespace folvane::typst::svg {

void add_number(std::string& text, double value); // with at most three decimals
void add_attribute(std::string& text, std::string_view name, double value);
void add_attribute(std::string& text, std::string_view name, std::string_view value); // a value without signs to escape
void add_paint(std::string& text, std::string_view property, Paint const& paint); // as one sRGB colour: fill="#141414"
void add_transform(std::string& text, Transform const& transform);

std::string path_of(Curve const& curve);

// The outline of a glyph in units of its face, y upwards, as steps from the place where it begins; empty for a space.
std::string outline_of(Font const& font, std::uint32_t glyph);

}
