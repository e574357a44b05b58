// Room for the pixels of pictures. Several at once make a job quicker, but a book's photographs all together can take more
// memory than there is: so work that holds a picture's pixels takes room for them first, and waits for it.
#pragma once

#include "base/pictures.hpp"

#include <cstdint>

namespace folvane {

class PictureRoom {
public:
    PictureRoom(PixelSize size, int channels, int bits = 8);
    explicit PictureRoom(PictureInfo const& info);
    explicit PictureRoom(std::string_view file); // none is needed for one that can't be read
    PictureRoom(PictureRoom const&) = delete;
    ~PictureRoom();

private:
    std::uint64_t bytes_;
};

}
