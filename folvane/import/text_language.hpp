// The language that a manuscript is in. What Word says of it is often only the language that Word was installed in.
#pragma once

#include "folvane/ir.hpp"

#include <string>
#include <string_view>

namespace folvane::import {

// By its letters and its commonest words. Where these leave a doubt, what the document says holds, which may be nothing.
std::string text_language(ir::Blocks const& blocks, std::string_view said);

}
