// Drawings that are painted as one: groups, and the soft masks they are seen through.
#pragma once

#include "pdf_builder/geom.hpp"
#include "pdf_builder/object.hpp"
#include "pdf_builder/stream.hpp"

#include <cstdint>
#include <optional>

namespace folvane::pdf_builder::serialize {
class SerializeContext;
}

namespace folvane::pdf_builder::graphics::xobject {

enum class MaskType : std::uint8_t {
    Luminosity,
    Alpha
};

struct Mask { // what is drawn under it shows where the mask is light, or where it is opaque
    stream::Stream content = {}; // from Surface::stream_builder
    MaskType type = MaskType::Luminosity;
    std::optional<geom::Rect> bounds = {}; // none: those of the content
};

struct XObject {
    stream::Stream content = {};
    bool isolated = false;
    bool transparency_group = false; // a content that uses a soft mask makes one in any case
    std::optional<geom::Rect> bounds = {}; // none: those of the content
};

// Equal ones are written once in a document.
object::Ref register_form_xobject(serialize::SerializeContext& context, XObject xobject);
object::Ref register_mask(serialize::SerializeContext& context, Mask mask);

}
