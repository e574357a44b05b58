// What a printed book's colours are written as: what a screen mixes, or the inks of a press that takes nothing else.
#pragma once

namespace folvane::render {

enum class Colours {
    Rgb,
    Cmyk,
};

}
