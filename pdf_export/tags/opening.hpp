// Which group an element of the document opens.
#pragma once

#include "pdf_export/tags/groups.hpp"

#include <optional>

namespace folvane::pdf_export::tags {

// With its structure element, as far as that is known before the pages are drawn. `innermost`: the group it stands in.
std::optional<Group> group_for(typst::Element const& element, GroupKind innermost);

}
