// The ways to the headings of a document: bookmarks for readers, names for links from outside.
#pragma once

#include "pdf_builder/interchange/outline.hpp"
#include "pdf_export/places.hpp"

#include <span>
#include <vector>

namespace folvane::pdf_export {

pdf_builder::interchange::outline::Outline bookmarks(std::span<PlacedHeading const> headings);
std::vector<pdf_builder::interactive::NamedDestination> named_destinations(std::span<PlacedHeading const> headings);

}
