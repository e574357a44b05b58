// What the program has found out about a file and could find out again: verdicts on photographs, smaller copies of them. It
// is kept in the user's cache folder, for the next start too, until the file's content changes or nobody has asked for two months.
// $FOLVANE_CACHE names another folder; an empty name keeps nothing on disk.
#pragma once

#include "base/files.hpp"

#include <functional>
#include <string>
#include <string_view>

namespace folvane::cache {

std::string state_of(files::Path const& file); // another one when the file has changed

struct Answer {
    std::string text = {};
    bool is_certain = true; // else the next start asks again: a file that couldn't be read may have been lacking memory
};

// What `find_out` gives for this file, or gave before. `question` names all else that the answer depends on, with a number to
// be raised when the program answers otherwise.
std::string about(files::Path const& file, std::string_view question, std::function<Answer()> const& find_out);

}
