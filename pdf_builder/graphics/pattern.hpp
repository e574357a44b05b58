// Gradients and tiles as objects of the file. Equal ones are written once. A pattern takes no notice of "cm": its matrix
// holds the whole way into the space of the page or the form that uses it.
#pragma once

#include "pdf_builder/graphics/gradient.hpp"
#include "pdf_builder/object.hpp"

namespace folvane::pdf_builder::serialize {
class SerializeContext;
}

namespace folvane::pdf_builder::graphics::pattern {

enum class Shade {
    Colors,
    Opacities
}; // as grey, for a soft mask

object::Ref register_shading(serialize::SerializeContext& context, gradient::GradientProperties const& properties, Shade shade);
object::Ref register_shading_pattern(serialize::SerializeContext& context, gradient::GradientProperties const& properties, Transform const& matrix);
object::Ref register_tiling_pattern(serialize::SerializeContext& context, paint::TilingPattern const& tiling, Transform const& matrix, float opacity);

}
