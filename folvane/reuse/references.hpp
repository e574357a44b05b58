// What a borrowed page leaves behind. It may refer to other chapters, and in this book another one can bear the same name.
#pragma once

#include "folvane/reuse.hpp"

namespace folvane::reuse {

// The page without the lending book's title above its own, and with every link to a place outside of it as the words that the link
// shows in that book.
std::string as_lent(std::string page, Path const& lender, std::string const& name);

}
