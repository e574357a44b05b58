// Words whose letters stand at places of their own: along a path, where the drawing says for each of them, or spread to a
// length. librsvg sets words in one straight piece only. So each letter becomes a text for itself.
#pragma once

#include "base/svg.hpp"

#include <cstddef>
#include <functional>
#include <string>
#include <vector>

namespace folvane::drawing {

// How wide the texts with the ids "w0", "w1" … of a drawing are.
using Measure = std::function<std::vector<double>(std::string drawing, std::size_t texts)>;

void place_letters(svg::Node& root, Measure const& measure);

}
