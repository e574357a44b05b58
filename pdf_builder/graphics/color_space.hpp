// The colour spaces in which colours go into the file. A book for a press that takes no managed colour has plain
// device spaces; all other files name a profile.
#pragma once

#include "pdf_builder/graphics/color.hpp"
#include "pdf_builder/object.hpp"

#include <memory>

namespace folvane::pdf_builder::serialize {
class SerializeContext;
}

namespace folvane::pdf_builder::graphics::color_space {

enum class DeviceSpace {
    Rgb,
    Gray,
    Cmyk
};
using ColorSpace = std::variant<DeviceSpace, object::Ref>; // a name, or an object that is written once
object::Value value_of(ColorSpace const& space);

ColorSpace register_device_color(serialize::SerializeContext& context, DeviceSpace space); // as the settings ask
ColorSpace register_color(serialize::SerializeContext& context, color::Color const& color);
object::Ref register_icc_based(serialize::SerializeContext& context, color::IccProfile const& profile);

// The archive standards want to know which colours a file was made for. Ours are made for sRGB.
void write_output_intent(serialize::SerializeContext& context);

}
