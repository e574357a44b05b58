// ICC profiles: what the numbers of a picture mean. Phones and cameras write profiles of their own.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace folvane {

// The same profile in the form of version 2, which is all that older PDFs know. Nothing for one that is no profile, or
// that describes its colours by tables instead of curves.
std::optional<std::string> as_version_2(std::string_view profile);

struct SampleLayout { // of pixels, as pictures.hpp has them
    int channels = 3, bits = 8;
};

// Brings the samples of pixels to those that a screen shows: their colours, which the profile describes, in sRGB. A profile
// that doesn't fit them changes nothing.
void bring_to_srgb(std::span<std::uint8_t> samples, SampleLayout layout, std::string_view profile);

}
