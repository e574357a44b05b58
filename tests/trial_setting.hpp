// The suite plays a few random trials. By hand FOLVANE_TRIALS says how many, and FOLVANE_FIRST_TRIAL from which seed on.
#pragma once

#include <cstdlib>

namespace folvane {

inline unsigned trial_setting(char const* name, unsigned usual)
{
    auto const* const text = std::getenv(name);
    return text ? static_cast<unsigned>(std::atoi(text)) : usual;
}

}
