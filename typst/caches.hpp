// What compiles of one run take over from one another. Every part locks for itself, so many compiles use it at once.
#pragma once

#include "typst/layout/picture_cache.hpp"
#include "typst/model/text_styles.hpp"
#include "typst/text/paragraph_cache.hpp"
#include "typst/text/small_capitals.hpp"

namespace folvane::typst {

struct Caches {
    TextStyles text_styles;
    ParagraphCache paragraphs;
    SmallCapitals small_capitals;
    PictureCache pictures;
};

}
