// Room for the samples of a picture, all zero. It comes in large pieces where the system has them: in small ones a photograph
// can take longer to touch for the first time than to decode.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace folvane {

std::vector<std::uint8_t> blank_samples(std::size_t count);

}
