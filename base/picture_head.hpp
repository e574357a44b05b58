// What the head of a picture file tells, asked for by its path. Everybody who needs the size of a picture asks here, so
// that none forgets how the camera was held. A photograph has tens of megabytes and is asked for after every save:
// no more than the head is read, and that again only when the file has changed.
#pragma once

#include "base/geometry.hpp"
#include "base/pictures.hpp"

#include <filesystem>

namespace folvane {

struct PictureHead {
    PictureFormat format = {};
    PixelSize size = {}; // as it is seen, after the turn that the camera noted
    std::optional<double> dots_per_inch = {};
};

std::optional<PictureHead> picture_head(std::filesystem::path const& picture); // none of a drawing, or a file that can't be read
std::optional<PixelSize> upright_size(std::filesystem::path const& picture);
std::optional<Size> size_on_screen(std::filesystem::path const& picture); // in points, as a browser shows it; drawings have one too

}
