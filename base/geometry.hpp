// Places and sizes. Lengths are points (1/72 inch), x runs to the right, y downwards.
#pragma once

namespace folvane {

struct Point {
    double x = 0, y = 0;
    bool operator==(Point const&) const = default;
};

struct Size {
    double width = 0, height = 0;
    bool operator==(Size const&) const = default;
};

// x' = sx x + kx y + tx; y' = ky x + sy y + ty
struct Transform {
    double sx = 1, kx = 0, ky = 0, sy = 1, tx = 0, ty = 0;
    bool operator==(Transform const&) const = default;
};

}
