// The first layout of a run needs a list of all faces, and the patterns that divide the words of its language. Both take as
// long as reading a novel, so that goes on side by side.
#pragma once

#include "folvane/project.hpp"

#include <thread>

namespace folvane::render {

[[nodiscard]] std::jthread warm_up(project::Project const& project);

}
