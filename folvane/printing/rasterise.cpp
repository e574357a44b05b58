#include "folvane/printing/rasterise.hpp"

#include "base/number.hpp"

#include <algorithm>
#include <cmath>

namespace folvane::rasterise {

namespace {

constexpr std::uint32_t longest_side = 14'000;
constexpr double points_per_inch = 72;

// In single precision, so that a side of exactly so many pixels doesn't get one more.
std::uint32_t pixels_for(double points, double resolution)
{
    auto const pixels = std::ceil(static_cast<float>(points) * static_cast<float>(resolution / points_per_inch));
    return pixels >= 1 ? static_cast<std::uint32_t>(std::min<double>(pixels, UINT32_MAX)) : 1;
}

// How much larger than its own size the drawing is printed at most.
double scale_of(Size drawn, Options const& options)
{
    constexpr double units_in_a_point = 96 / points_per_inch;
    auto const [width, height] = options.room;
    if (width <= 0 || height <= 0 || drawn.width <= 0 || drawn.height <= 0)
        return units_in_a_point;
    auto const across = width * points_per_inch / drawn.width, down = height * points_per_inch / drawn.height;
    auto const scale = options.fit == Fit::Covering ? std::max(across, down) : std::min(across, down);
    return std::min(scale, (longest_side - 1) * points_per_inch / options.resolution / std::max(drawn.width, drawn.height)); // a strip over a whole cover
}

}

Result<Pixels> draw(drawing::Drawing const& drawing, Options const& options)
{
    auto const [width, height] = drawing::size(drawing);
    auto const scale = scale_of({ width, height }, options);
    PixelSize const size { pixels_for(width * scale, options.resolution), pixels_for(height * scale, options.resolution) };
    if (std::max(size.width, size.height) > longest_side)
        return fail("the drawing is " + std::to_string(size.width) + "x" + std::to_string(size.height) + " pixels at " + fixed_decimals(options.resolution, 0)
            + "dpi, which is past what Folvane will rasterise; give the press a photograph of it instead");
    return drawing::to_pixels(drawing, size, options.page);
}

}
