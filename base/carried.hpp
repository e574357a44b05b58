// The files that the program carries inside itself: everything below data/, and what web/ builds (below "web/").
#pragma once

#include <optional>
#include <string_view>
#include <vector>

namespace folvane {

struct CarriedFile {
    std::string_view name; // "fonts/jost/Jost-Bold.ttf"
    std::string_view bytes; // a zero byte follows them
};

std::optional<std::string_view> carried_file(std::string_view name);
std::vector<CarriedFile> carried_folder(std::string_view folder); // "fonts/": all below it, sorted by name

}
