// What shapes and text are painted with, and the arithmetic of colours. The language makes plain colours in the first
// three spaces; all else is for documents that are built by hand.
#pragma once

#include "base/geometry.hpp"

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <variant>
#include <vector>

namespace folvane::typst {

enum class ColorSpace {
    Luma,
    Rgb,
    Cmyk,
    Oklab, // lightness, a, b
    Oklch, // lightness, chroma, hue
    LinearRgb,
    Hsl, // hue, saturation, lightness
    Hsv
}; // hue, saturation, value

struct Color { // parts run from 0 to 1, as the source states them; a hue is in degrees, a and b lie around 0
    ColorSpace space = {};
    std::array<double, 4> parts = {};
    double alpha = 1;
    bool operator==(Color const&) const = default;
};

struct SpotColor { // an ink of its own on the press
    enum class Colorant {
        Named,
        All,
        None
    };
    Colorant colorant = {};
    std::string name = {};
    double tint = 1;
    Color fallback = {}; // the full tint, for those who don't have the ink
    bool operator==(SpotColor const&) const = default;
};

using SolidColor = std::variant<Color, SpotColor>;

enum class RelativeTo {
    Auto, // the parent for text, else the shape itself
    Self,
    Parent
}; // the nearest container

// Places and radii are fractions of the painted box. Angles are degrees, clockwise: with 0, colours begin on the left.
namespace gradient {

struct Linear {
    double angle = 0;
};
struct Radial {
    Point center = { 0.5, 0.5 };
    double radius = 0.5;
    Point focal_center = { 0.5, 0.5 };
    double focal_radius = 0;
};
struct Conic {
    Point center = { 0.5, 0.5 };
    double angle = 0;
};

}

struct Gradient {
    struct Stop {
        SolidColor color = {};
        double offset = 0;
    };
    std::variant<gradient::Linear, gradient::Radial, gradient::Conic> kind = {};
    std::vector<Stop> stops = {}; // offsets rise from 0 to 1
    std::optional<ColorSpace> space = ColorSpace::Oklab; // in which the stops are mixed; none: as tints of one ink
    RelativeTo relative = {};
    bool anti_alias = true;
};

struct Frame;

struct Tiling {
    std::shared_ptr<Frame const> frame; // of one tile
    Size size = {}, spacing = {};
    Point offset = {};
    RelativeTo relative = {};
};

using Paint = std::variant<Color, std::shared_ptr<SpotColor const>, std::shared_ptr<Gradient const>, std::shared_ptr<Tiling const>>;

enum class FillRule {
    NonZero,
    EvenOdd
};
enum class LineCap {
    Butt,
    Round,
    Square
};
enum class LineJoin {
    Miter,
    Round,
    Bevel
};

struct Stroke {
    Paint paint = {};
    double thickness = 1, miter_limit = 4;
    LineCap cap = {};
    LineJoin join = {};
    std::vector<double> dash = {};
    double dash_phase = 0;
    bool operator==(Stroke const&) const = default;
};

Color to_srgb(Color const& color); // what sRGB can't show has parts beyond 0 to 1
Color to_space(Color const& color, ColorSpace space);
Color lightened(Color const& color, double by); // 0 leaves it, 1 gives white
Color mixed(Color const& first, Color const& second, double share_of_second, ColorSpace space); // hues go the short way round

Color plain(SolidColor const& color); // a spot colour is its fallback, lightened to its tint
SolidColor mixed(SolidColor const& first, SolidColor const& second, double share_of_second, std::optional<ColorSpace> space);
SolidColor sampled(Gradient const& gradient, double offset); // of a gradient that has a stop

// The one colour that stands for a paint where there is room for no more: of a gradient its middle. A tiling has none.
std::optional<Color> representative_color(Paint const& paint);

}
