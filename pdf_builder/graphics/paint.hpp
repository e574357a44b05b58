// What shapes and text are painted with, and how that mixes with what lies below.
#pragma once

#include "base/geometry.hpp"
#include "pdf_builder/graphics/color.hpp"
#include "pdf_builder/stream.hpp"

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <variant>
#include <vector>

namespace folvane::pdf_builder::graphics::paint {

struct Stop {
    color::Color color = {};
    float offset = 0; // 0 to 1
    float opacity = 1;
};
using Stops = std::vector<Stop>; // in one colour space, with offsets that never fall

enum class SpreadMethod : std::uint8_t {
    Pad, // beyond its ends a gradient keeps their colours
    Reflect,
    Repeat
};

struct LinearGradient {
    float x1 = 0, y1 = 0, x2 = 1, y2 = 0;
    Transform transform = {};
    SpreadMethod spread_method = {};
    Stops stops = {};
    bool anti_alias = false;
};

struct RadialGradient { // from the circle f to the circle c
    float fx = 0, fy = 0, fr = 0, cx = 0, cy = 0, cr = 1;
    Transform transform = {};
    SpreadMethod spread_method = {}; // it pads in any case
    Stops stops = {};
    bool anti_alias = false;
};

struct SweepGradient { // angles are degrees from the x axis towards the y axis
    float cx = 0, cy = 0, start_angle = 0, end_angle = 360;
    Transform transform = {};
    SpreadMethod spread_method = {};
    Stops stops = {};
    bool anti_alias = false;
};

struct TilingPattern {
    stream::Stream stream = {}; // one tile, from Surface::stream_builder
    Transform transform = {};
    float width = 0, height = 0; // from one tile to the next
};

// Visit it without a catch-all case: then the compiler names every place that a new kind of paint concerns.
using Paint = std::variant<color::Color, LinearGradient, RadialGradient, SweepGradient, std::shared_ptr<TilingPattern const>>;

std::span<Stop const> stops_of(Paint const& paint); // none unless it is a gradient
bool is_translucent(std::span<Stop const> stops);

enum class FillRule : std::uint8_t {
    NonZero,
    EvenOdd
};
enum class LineCap : std::uint8_t {
    Butt,
    Round,
    Square
};
enum class LineJoin : std::uint8_t {
    Miter,
    Round,
    Bevel
};

enum class BlendMode : std::uint8_t {
    Normal,
    Multiply,
    Screen,
    Overlay,
    Darken,
    Lighten,
    ColorDodge,
    ColorBurn,
    HardLight,
    SoftLight,
    Difference,
    Exclusion,
    Hue,
    Saturation,
    Color,
    Luminosity
};

struct Fill {
    Paint paint = color::Luma { 0 };
    float opacity = 1;
    FillRule rule = FillRule::NonZero;
};

struct StrokeDash {
    std::vector<float> lengths = {};
    float offset = 0;
};

struct Stroke {
    Paint paint = color::Luma { 0 };
    float width = 1;
    float miter_limit = 10;
    LineCap cap = LineCap::Butt;
    LineJoin join = LineJoin::Miter;
    float opacity = 1;
    std::optional<StrokeDash> dash = {};
};

bool is_plain_fill(std::optional<Fill> const& fill, std::optional<Stroke> const& stroke); // no gradient, no tiles, no stroke

}
