// The small library that every source carries: names beginning with "vn-", which the rest of the source calls and
// whose marks typesetting reads. What it does on the page is worked out while the book is laid out.
#pragma once

#include "folvane/render/typst_gen.hpp"

namespace folvane::render::typst_gen {

void define_drop_capitals(TypstContext const& context, std::string& out); // vn-cap
void define_raised_capitals(TypstContext const& context, std::string& out); // vn-raise
void define_breaks(std::string& out); // vn-recto-break, vn-verso-break
void define_paragraph_gaps(LayoutFixes const& fixes, std::string& out); // vn-fill
void define_marks(TypstContext const& context, std::string& out); // vn-on, vn-blank-page, vn-one-line, vn-folio, vn-folio-mark
void define_end_notes(std::string& out); // vn-endnote
void define_grid(TypstContext const& context, std::string& out); // vn-line, vn-em, vn-snap, vn-open, vn-edge-scene
void define_scene_ornament(std::string& out); // vn-scene
void gather_marks(std::string& out); // at the end of the preamble

}
