// File names travel between systems: a Mac writes "é" as two characters, and many disks take "Map.png" for "map.png".
#pragma once

#include <string>
#include <string_view>

namespace folvane {

std::string folded_name(std::string_view name); // the same for all ways to write one name

}
