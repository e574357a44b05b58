// Shapes as the PDF builder takes them. Lengths are points, y runs downwards on a page. They are counted in double
// precision and go into the file in single precision.
#pragma once

#include "base/geometry.hpp"

#include <array>
#include <optional>
#include <vector>

namespace folvane::pdf_builder::geom {

struct Rect {
    double left = 0, top = 0, right = 0, bottom = 0;

    // Nothing when a side is not finite in single precision, or when right < left or bottom < top.
    static std::optional<Rect> from_edges(double left, double top, double right, double bottom);

    double width() const { return right - left; }
    double height() const { return bottom - top; }
    bool operator==(Rect const&) const = default;
};

Rect united(Rect const& one, Rect const& other);
Rect grown(Rect const& rect, double by);

constexpr Transform identity = {};
Transform translation(double x, double y);
Transform scale(double x, double y);
Transform flip(double height); // turns y upwards into y downwards, and back, in a box of this height
Transform rotation(double degrees, Point around); // from the x axis towards the y axis
std::optional<Transform> inverse(Transform const& transform); // nothing when it flattens the plane, or is not finite

Transform combined(Transform const& first, Transform const& then);
Point mapped(Point point, Transform const& transform);
Rect mapped(Rect const& rect, Transform const& transform); // the bounds of the turned rectangle

struct Segment {
    enum class Kind {
        Move,
        Line,
        Quad,
        Cubic,
        Close
    } kind;
    std::array<Point, 3> points = {}; // the control points, then the end
};

class Path {
public:
    std::vector<Segment> const& segments() const { return segments_; }
    Rect const& bounds() const { return bounds_; } // of all points, control points included

    std::optional<Path> mapped(Transform const& transform) const; // nothing when the result is not finite

private:
    friend class PathBuilder;
    std::vector<Segment> segments_;
    Rect bounds_;
};

class PathBuilder {
public:
    PathBuilder& move_to(Point to);
    PathBuilder& line_to(Point to);
    PathBuilder& quad_to(Point control, Point to);
    PathBuilder& cubic_to(Point first_control, Point second_control, Point to);
    PathBuilder& close();
    PathBuilder& rect(Rect const& rect);

    std::optional<Path> finish(); // nothing when nothing was added, or a point is not finite

private:
    void add(Segment::Kind kind, Point first = {}, Point second = {}, Point third = {});
    std::vector<Segment> segments_;
};

}
