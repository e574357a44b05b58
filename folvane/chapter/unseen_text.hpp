// An author's lines can say more than their blocks: a comment, a tag, the title of a link, a cell without a column. No
// editor shows it, so when lines are written anew, it has to be taken over from the old ones.
#pragma once

#include "folvane/chapter/edits.hpp"

#include <functional>
#include <string>
#include <vector>

namespace folvane::chapter {

// What is unseen stays beside the word that it stood beside, in whichever of the edits that is now; where the word is gone,
// at the end of its paragraph. It goes only with the whole paragraph. Each step is tried on the edits themselves, and
// taken back unless they still read as they should.
void keep_unseen_text(std::vector<Edit>& edits, std::vector<std::string> const& old_lines, std::function<bool()> const& read_right);

}
