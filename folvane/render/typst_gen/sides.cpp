/*
 * Swaps left and right for a right-to-left language and hands back any other side, such as "top",
 * unchanged.
 */
#include "base/language.hpp"
#include "folvane/render/typst_gen.hpp"

namespace folvane::render::typst_gen {

std::string_view side_in(std::string_view language, std::string_view side)
{
    if (!is_right_to_left(language))
        return side;
    return side == "left" ? "right" : side == "right" ? "left"
                                                      : side;
}

}
