// An author's lines can say more than their blocks: a comment, the title of a link, a cell without a column. No editor
// shows it, so when lines are written anew, it has to be taken over from the old ones.
#pragma once

#include "folvane/chapter/edits.hpp"

#include <string>
#include <vector>

namespace folvane::chapter {

// Gives the edit a second form: the old lines with the change that leads from what was written of their blocks to what is
// written now. None when they say no more than their blocks. Whether it reads as it should is for the caller to check.
void take_over_unseen_text(Edit& edit, std::vector<std::string> const& old_lines, std::vector<std::string> const& written_before);

}
