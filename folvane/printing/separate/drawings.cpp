#include "base/number.hpp"
#include "folvane/printing/separate.hpp"

#include <algorithm>
#include <cmath>

namespace folvane::separate {

// In single precision, so that a side of exactly so many pixels doesn't get one more.
static std::uint32_t pixels_for(double points, double resolution)
{
    constexpr double units_in_a_point = 96.0 / 72; // each of which is printed as a point
    auto const pixels = std::ceil(static_cast<float>(points * units_in_a_point) * static_cast<float>(resolution / 72));
    return pixels >= 1 ? static_cast<std::uint32_t>(std::min<double>(pixels, UINT32_MAX)) : 1;
}

Result<Pixels> rasterise_drawing(std::string text, RasterOptions const& options)
{
    constexpr std::uint32_t longest_side = 14'000;
    static auto const carried_faces = drawing::faces({}, drawing::Installed::LeftOut); // every machine prints the same
    auto const drawn = TRY(in_context("reading the drawing", drawing::read(std::make_shared<std::string const>(std::move(text)), carried_faces)));
    auto const [width, height] = drawing::size(*drawn);
    PixelSize const size { pixels_for(width, options.resolution), pixels_for(height, options.resolution) };
    if (std::max(size.width, size.height) > longest_side)
        return fail("the drawing is " + std::to_string(size.width) + "x" + std::to_string(size.height) + " pixels at " + fixed_decimals(options.resolution, 0)
            + "dpi, which is past what Folvane will rasterise; give the press a photograph of it instead");
    return drawing::to_pixels(*drawn, size, options.page);
}

}
