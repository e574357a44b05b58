// Shapes as the PDF builder takes them: single-precision points, y downwards.
#pragma once

#include "folvane/base/geometry.hpp"
