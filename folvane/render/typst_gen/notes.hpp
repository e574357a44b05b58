// The notes of a book in the order in which it prints them.
#pragma once

#include "folvane/render/typst_gen.hpp"

namespace folvane::render::typst_gen {

// The design's word on where notes stand: at the back of the book, or else at the foot of the page.
bool notes_at_end(Design const& design);

bool has_notes(std::vector<ir::Section> const& sections);

using Notes = std::vector<ir::Note const*>;
void notes_in_inlines(ir::Inlines const& inlines, Notes& notes); // without those inside other notes
Notes notes_in_text(TypstContext const& context, SectionList const& sections); // the same

// Adds the notes inside these notes, and those inside them in turn: a list at the back prints them last.
Notes with_inner_notes(TypstContext const& context, Notes notes);

}
