// The texts in which SVG writes numbers, turns and lines.
#pragma once

#include "base/geometry.hpp"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::drawing {

std::vector<double> numbers_in(std::string_view list); // up to the first thing that is none
std::optional<double> length_in_units(std::string_view length); // none for one that depends on the type or the page

Transform combined(Transform const& outer, Transform const& inner);
Transform transform_of(std::string_view list); // "translate(10 20) rotate(45)"
std::string written(Transform const& transform); // "matrix(…)", which attributes and styles both take
Point applied(Transform const& transform, Point point);

// A line to walk along: the curves of a path in short straight pieces.
class Track {
public:
    explicit Track(std::string_view path_data, Transform const& transform = {});

    double length() const { return steps_.empty() ? 0 : steps_.back().end; }
    struct Place {
        Point at;
        double angle = 0; // in degrees
    };
    Place at(double distance) const;

private:
    struct Step {
        Point from, to;
        double end; // from the start of the track
    };
    std::vector<Step> steps_;
};

}
