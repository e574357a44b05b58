// A copy takes out nothing that stands in it. Before its suggestions are shown, the book is worked out as it would be if the author
// took all of them and finished the pass: by their own edits, and by the landing's own plan. Each paragraph of the copy has to
// stand in that book once, and so has all that the author wrote since the document went out. Where one doesn't, the program has
// compared wrongly, whatever the reason. So the suggestions that do it are kept back, and what they stand for is told among the
// corrections by hand.
//
// An example. The editor gave a title to the end of a chapter, and the program took that end for another chapter that comes later:
//     the author's book:   Anna woke.   It rained.   The end.
//     the copy:            Anna woke.   # Later      It rained.   The end.
//     the suggestions:     cut “It rained.”, cut “The end.”
// With both of them taken the book would lack two paragraphs that the copy has. Neither is shown.
#pragma once

#include "folvane/versions/pass.hpp"

namespace folvane::pass {

// Also tells which new chapters come, and what leaves its place with them.
void keep_back_what_loses_words(project::Project const& project, Review const& review, bool has_ended, written_book::Shared const& mine, Offer& offer);

// The author's book with some edits made. The texts of its files stay as they are.
written_book::Shared book_with(project::Project const& project, written_book::Shared const& mine, suggest::Edits const& edits);

}
