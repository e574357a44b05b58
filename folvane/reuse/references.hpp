// A borrowed page may refer to chapters that stay behind. In this book another chapter can bear the same name.
#pragma once

#include "folvane/reuse.hpp"

namespace folvane::reuse {

// The page with every link to a place outside of it as the words that the link shows in the lending book.
std::string resolve_references(std::string page, Path const& lender);

}
