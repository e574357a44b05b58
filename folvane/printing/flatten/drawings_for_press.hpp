// Drawings without transparency. Nothing for one that is printed as it is.
#pragma once

#include "folvane/printing/book_pictures.hpp"
#include "folvane/printing/rasterise.hpp"

namespace folvane::flatten {

using book_pictures::Copy;
using book_pictures::Path;

Result<Copy> flat_svg(Path const& picture, Path const& folder, rasterise::Options print);

enum class Transparency {
    Kept,
    Refused,
};
// Of a PDF whose page uses what came after PDF 1.4, or mixes with what lies below it.
Result<Copy> flat_pdf(Path const& picture, Path const& folder, rasterise::Options print, Transparency transparency);

}
