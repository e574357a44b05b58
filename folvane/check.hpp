// Looks over a book before it is published. So far it knows the size of pictures.
#pragma once

#include "base/pictures.hpp"

#include <filesystem>
#include <optional>

namespace folvane::check {

// In pixels, of a PNG or JPEG file. A file is read again only when it has changed: covers are large, and asked for
// after every save.
std::optional<PixelSize> picture_size(std::filesystem::path const& picture);

}
