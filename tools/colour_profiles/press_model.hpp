// A web offset press on coated paper, in a few lines of arithmetic: which colour four amounts of ink give, and which
// amounts come nearest to a colour. Colours are relative to the paper, which is white.
#pragma once

#include <array>
#include <lcms2.h>

namespace folvane::press_model {

using Inks = std::array<double, 4>; // cyan, magenta, yellow, black, from 0 to 1

cmsCIEXYZ paper(); // as it is measured
cmsCIELab colour_of(Inks const& inks);
Inks inks_for(cmsCIELab colour); // shadows are lifted to what ink can reach

}
