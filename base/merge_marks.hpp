// When two machines have changed the same lines of a file, git leaves both texts in it, between marks.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace folvane {

std::optional<std::string> choice_left_by_git(std::string_view text); // which lines to choose between; none without such marks

}
