/*
 * Counts a depth equal to the limit as too deep, reports it and sets `gave_up`.
 */
#include "typst/layout/stage.hpp"

#include <string>

namespace folvane::typst {

bool Stage::too_deep(int depth, int deepest, Span span, std::string_view message)
{
    if (depth < deepest)
        return false;
    workshop.mistakes.add({ span, std::string(message) });
    gave_up = true;
    return true;
}

}
