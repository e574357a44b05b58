// The first layout of a run needs a list of all faces. Making it takes as long as reading a novel, so the two go on side by
// side.
#pragma once

#include <filesystem>
#include <thread>

namespace folvane::render {

[[nodiscard]] std::jthread list_faces(std::filesystem::path book_folder);

}
