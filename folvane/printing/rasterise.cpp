#include "folvane/printing/rasterise.hpp"

#include "base/number.hpp"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace folvane::rasterise {

namespace {

constexpr std::uint32_t longest_side = 14'000;
constexpr double points_per_inch = 72;
constexpr double most_pixels = 48e6, coarsest = 150;
constexpr std::size_t work_of_a_filter = 3; // as much as to draw a whole picture so many times

// In single precision, so that a side of exactly so many pixels doesn't get one more.
std::uint32_t pixels_for(double points, double resolution)
{
    auto const pixels = std::ceil(static_cast<float>(points) * static_cast<float>(resolution / points_per_inch));
    return pixels >= 1 ? static_cast<std::uint32_t>(std::min<double>(pixels, UINT32_MAX)) : 1;
}

// A filter goes over all pixels many times. A cover with one shadow at 600 dots to the inch would take longer than any
// picture may, and nobody sees that a large one is drawn with fewer.
PixelSize within_reason(PixelSize size, Options const& options)
{
    auto const work = static_cast<double>(size.width) * size.height * static_cast<double>(1 + work_of_a_filter * options.filters);
    if (work <= most_pixels || options.resolution <= coarsest)
        return size;
    auto const share = std::max(std::sqrt(most_pixels / work), coarsest / options.resolution);
    auto const fewer = [&](std::uint32_t side) { return std::max(1u, static_cast<std::uint32_t>(std::lround(side * share))); };
    return { fewer(size.width), fewer(size.height) };
}

// How often elements of the drawing ask for something, such as a filter.
std::size_t settings_in(std::string_view svg, std::string_view name)
{
    std::size_t count = 0;
    for (auto at = svg.find(name); at != svg.npos; at = svg.find(name, at + 1)) {
        auto const setting = svg.substr(at + name.size());
        if ((setting.starts_with('=') || setting.starts_with(':')) && !setting.substr(0, 7).contains("none"))
            ++count;
    }
    return count;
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

std::size_t filters_in(std::string_view svg) { return settings_in(svg, "filter"); }
std::size_t masks_in(std::string_view svg) { return settings_in(svg, "mask"); }

bool look_alike(drawing::Drawing const& one, drawing::Drawing const& other, drawing::Rgb page, int tolerance)
{
    constexpr std::uint32_t longest_side = 200, finer = 4;
    auto const [width, height] = drawing::size(one);
    auto const side = [&](double length) { return static_cast<std::uint32_t>(std::max(1.0, length / std::max(width, height) * longest_side)); };
    PixelSize const small { side(width), side(height) };
    auto const view = [&](drawing::Drawing const& drawing) -> Result<Pixels> {
        return resampled(TRY(drawing::to_pixels(drawing, { small.width * finer, small.height * finer }, page)), small);
    };
    auto const first = view(one), second = view(other);
    return first && second && std::ranges::equal(first->samples, second->samples, [&](int left, int right) { return std::abs(left - right) <= tolerance; });
}

Result<Pixels> draw(drawing::Drawing const& drawing, Options const& options)
{
    auto const [width, height] = drawing::size(drawing);
    auto const scale = scale_of({ width, height }, options);
    PixelSize const size { pixels_for(width * scale, options.resolution), pixels_for(height * scale, options.resolution) };
    if (std::max(size.width, size.height) > longest_side)
        return fail("the drawing is " + std::to_string(size.width) + "x" + std::to_string(size.height) + " pixels at " + fixed_decimals(options.resolution, 0)
            + "dpi, which is past what Folvane will rasterise; give the press a photograph of it instead");
    return drawing::to_pixels(drawing, within_reason(size, options), options.page, options.fine_lines);
}

}
