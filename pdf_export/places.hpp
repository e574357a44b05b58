// Where in the file the marks and the elements of a document stand, for all that leads there.
#pragma once

#include "pdf_builder/interactive.hpp"
#include "pdf_export/convert.hpp"
#include "typst/document.hpp"

#include <map>
#include <optional>
#include <vector>

namespace folvane::typst::structure {
struct Heading;
}

namespace folvane::pdf_export {

using Place = std::optional<pdf_builder::interactive::XyzDestination>; // none: on a page that is left out

struct PlacedHeading {
    typst::Location location;
    typst::structure::Heading const* heading;
    Place place;
};

struct Places {
    std::vector<typst::Page> pages; // those that go into the file
    std::map<typst::Location, Place> of_locations; // where each shows first
    std::vector<PlacedHeading> headings; // each once, in the order of the pages
};

Places find_places(typst::Document const& document, std::optional<std::vector<convert::PageRange>> const& ranges);

}
