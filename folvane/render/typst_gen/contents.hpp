// The contents page: one line for each printed section that is listed, with its page number.
#pragma once

#include "folvane/render/typst_gen.hpp"

namespace folvane::render::typst_gen {

void contents_page(TypstContext const& context, std::string& out);

}
