// What shapes and text are painted with, and how that mixes with what lies below.
#pragma once

#include "pdf_builder/graphics/color.hpp"

#include <cstdint>
#include <optional>
#include <variant>
#include <vector>

namespace folvane::pdf_builder::graphics::paint {

// Visit it without a catch-all case: then the compiler names every place that a new kind of paint concerns.
using Paint = std::variant<color::Color>;

enum class FillRule : std::uint8_t { NonZero,
    EvenOdd };
enum class LineCap : std::uint8_t { Butt,
    Round,
    Square };
enum class LineJoin : std::uint8_t { Miter,
    Round,
    Bevel };

enum class BlendMode : std::uint8_t { Normal,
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
    Luminosity };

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

}
