// ICC profiles: what the numbers of a picture mean. Phones and cameras write profiles of their own.
#pragma once

#include "base/pictures.hpp"

#include <optional>
#include <string>
#include <string_view>

namespace folvane {

// The same profile in the form of version 2, which is all that older PDFs know. Nothing for one that is no profile, or
// that describes its colours by tables instead of curves.
std::optional<std::string> as_version_2(std::string_view profile);

// The pixels as a screen shows them: their colours, which the profile describes, in sRGB. A profile that doesn't fit
// them changes nothing.
Pixels in_srgb(Pixels pixels, std::string_view profile);

}
