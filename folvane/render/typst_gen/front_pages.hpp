// Pages at the front that are no chapters: half title, title page, copyright page, dedication. They are counted, but
// show neither page number nor running head.
#pragma once

#include "folvane/render/typst_gen.hpp"

namespace folvane::render::typst_gen {

void half_title_page(TypstContext const& context, std::string& out);
void title_page(TypstContext const& context, ir::Section const& section, std::string& out);
void copyright_page(TypstContext const& context, ir::Section const& section, std::string& out);
void dedication_page(TypstContext const& context, ir::Section const& section, std::string& out);

}
