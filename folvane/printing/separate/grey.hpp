// Pixels in one ink.
#pragma once

#include "base/pictures.hpp"
#include "folvane/printing/book_pictures.hpp"

namespace folvane::separate {

enum class Alpha {
    Dropped,
    Kept
};

// Takes pixels of 8 bits, and the format that they came in. Only those that have alpha can keep it.
Result<book_pictures::Copy> store_in_grey(Pixels const& pixels, Alpha alpha, PictureFormat format, book_pictures::Path const& picture, book_pictures::Path const& folder);

}
