// Links and the places they lead to, as objects of the file.
#pragma once

#include "pdf_builder/document.hpp"
#include "pdf_builder/interactive.hpp"
#include "pdf_builder/object.hpp"

#include <expected>
#include <optional>

namespace folvane::pdf_builder::interactive {

object::Ref register_xyz_destination(serialize::SerializeContext& context, XyzDestination const& place);
// Nothing when the name stands for another place already.
std::optional<object::Ref> register_named_destination(serialize::SerializeContext& context, NamedDestination const& destination);

std::expected<object::Ref, document::DocumentError> write_link_annotation(serialize::SerializeContext& context, LinkAnnotation const& link, double page_height);
object::Array destination_on_page(serialize::SerializeContext const& context, XyzDestination const& place); // once the pages are known
void write_destinations(serialize::SerializeContext& context); // all that were registered, once the pages are known

}
