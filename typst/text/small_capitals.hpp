// Whether the small capitals of a face suit the language of a text. Some faces have them for a part of its alphabet only,
// or one for two letters. Capitals in a smaller size then take their place.
#pragma once

#include "typst/model/text_style.hpp"
#include "typst/world.hpp"

#include <cstdint>
#include <map>
#include <mutex>
#include <utility>

namespace folvane::typst {

class SmallCapitals {
public:
    bool suit(TextStyle const* style, World const& world); // a style that the caches share; from any thread

private:
    std::mutex lock_; // guards what is known
    std::map<std::pair<TextStyle const*, std::uint64_t>, bool> known_; // by the style and the number of the font book
};

}
