// The functions of PDF that tell the colour at a place in a gradient.
#pragma once

#include "pdf_builder/graphics/gradient.hpp"
#include "pdf_builder/object.hpp"

#include <cstddef>
#include <vector>

namespace folvane::pdf_builder::serialize {
class SerializeContext;
}

namespace folvane::pdf_builder::graphics::function {

struct Step { // a stop, as numbers: the components of its colour, or its opacity
    float offset = 0;
    std::vector<float> values = {};
};
using Steps = std::vector<Step>; // at least one; all have as many values

object::Array unit_ranges(std::size_t count); // 0 1 0 1 …
object::Array domain_of(gradient::PostScript const& program);

object::Ref write_stops_function(serialize::SerializeContext& context, Steps steps);
object::Ref write_postscript_function(serialize::SerializeContext& context, gradient::PostScript const& program, Steps steps);

}
