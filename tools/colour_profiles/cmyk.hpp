// The profile of the built-in printing condition. The published one is not ours to hand on, so this is a model of its press.
#pragma once

#include <lcms2.h>

namespace folvane {

cmsHPROFILE cmyk_profile(); // yours to close

}
