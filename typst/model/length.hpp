// Lengths as the source states them: an em part waits for a text size, a ratio for a container.
#pragma once

namespace folvane::typst {

struct Length {
    double points = 0, em = 0;
    double at(double text_size) const { return points + em * text_size; }
    bool operator==(Length const&) const = default;
};

struct Relative { // 26% - 1em
    double ratio = 0;
    Length length = {};
    double at(double text_size, double whole) const { return ratio * whole + length.at(text_size); }
    bool operator==(Relative const&) const = default;
};

}
