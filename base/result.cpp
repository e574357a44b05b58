/*
 * Adds the causes in stored order; without any, the message stands alone.
 */
#include "base/result.hpp"

namespace folvane {

std::string full_text(Error const& error)
{
    auto text = error.message;
    for (auto const& cause : error.causes)
        text += ": " + cause;
    return text;
}

}
