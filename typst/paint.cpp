/*
 * Converts colours between spaces, mixes them and reduces paints to one colour. sRGB is the hub:
 * rgb_parts leads to it from each space and parts_in leads from it to each, so a new space needs a
 * case in both. Mixing brings both colours into one space and goes along a straight line there,
 * with hues treated apart. Spot colours stay inks only while both ends are tints of the same one
 * and no space is asked for. Gradients are sampled by mixing the two stops around an offset.
 */
#include "typst/paint.hpp"

#include "base/match.hpp"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace folvane::typst {

namespace {

using Parts = std::array<double, 4>;
using Matrix = double[3][3];

// Between linear sRGB, the answers of the eye's three kinds of cones, and Oklab, as CSS Color 4 has them.
constexpr Matrix rgb_to_cones = {
    { 0.4122214708, 0.5363325363, 0.0514459929 },
    { 0.2119034982, 0.6806995451, 0.1073969566 },
    { 0.0883024619, 0.2817188376, 0.6299787005 },
};
// Works on the cube roots of the cones' answers. For equal roots the last two rows add up to 0 or
// very nearly so, which leaves a grey with a tiny rest of colour; is_grey allows for that.
constexpr Matrix cones_to_oklab = {
    { 0.2104542553, 0.7936177850, -0.0040720468 },
    { 1.9779984951, -2.4285922050, 0.4505937099 },
    { 0.0259040371, 0.7827717662, -0.8086757660 },
};
// Undoes cones_to_oklab, as cones_to_rgb undoes rgb_to_cones. Change the two of a pair together,
// or a colour drifts on its way there and back.
constexpr Matrix oklab_to_cones = {
    { 1, 0.3963377774, 0.2158037573 },
    { 1, -0.1055613458, -0.0638541728 },
    { 1, -0.0894841775, -1.2914855480 },
};
constexpr Matrix cones_to_rgb = {
    { 4.0767416621, -3.3077115913, 0.2309699292 },
    { -1.2684380046, 2.6097574011, -0.3413193965 },
    { -0.0041960863, -0.7034186147, 1.7076147010 },
};

constexpr double degree = std::numbers::pi / 180;

Parts times(Matrix const& matrix, Parts const& parts)
{
    auto const row = [&](double const(&factors)[3]) { return factors[0] * parts[0] + factors[1] * parts[1] + factors[2] * parts[2]; };
    return { row(matrix[0]), row(matrix[1]), row(matrix[2]) };
}

// The fourth part comes out as 0, whatever it was.
Parts each(Parts const& parts, auto change) { return { change(parts[0]), change(parts[1]), change(parts[2]) }; }

double to_linear(double part)
{
    // Colours beyond sRGB may have negative parts, for which pow would give no number. The curve
    // is applied to the size and the sign put back.
    auto const size = std::abs(part);
    return std::copysign(size <= 0.04045 ? size / 12.92 : std::pow((size + 0.055) / 1.055, 2.4), part);
}

double from_linear(double part)
{
    auto const size = std::abs(part);
    return std::copysign(size <= 0.0031308 ? size * 12.92 : 1.055 * std::pow(size, 1 / 2.4) - 0.055, part);
}

// floor rounds downwards for negative angles too: -30 becomes 330, and 360 becomes 0.
double within_turn(double degrees) { return degrees - 360 * std::floor(degrees / 360); }

Parts oklab_to_rgb(Parts const& lab)
{
    auto const cones = each(times(oklab_to_cones, lab), [](double root) { return root * root * root; });
    return each(times(cones_to_rgb, cones), from_linear);
}

Parts rgb_to_oklab(Parts const& rgb)
{
    return times(cones_to_oklab, each(times(rgb_to_cones, each(rgb, to_linear)), [](double cone) { return std::cbrt(cone); }));
}

// The colour of a hue whose largest part is `highest` and whose smallest lies `chroma` below it.
Parts hue_to_rgb(double hue, double highest, double chroma)
{
    // The numbers shift one curve for red, green and blue. With hue 120, highest 1 and chroma 1
    // the places are 1, 5 and 3, the clamped values 1, 0 and 1, and the colour is 0, 1, 0.
    return each({ 5, 3, 1 }, [&](double sixths) {
        auto const place = std::fmod(sixths + within_turn(hue) / 60, 6);
        return highest - chroma * std::clamp(std::min(place, 4 - place), 0.0, 1.0);
    });
}

double hue_of(Parts const& rgb, double highest, double chroma)
{
    auto const [red, green, blue, unused] = rgb;
    // A grey has no hue, and the divisions below would be by zero.
    if (chroma == 0)
        return 0;
    // Here the angle can be negative: 1, 0, 0.5 gives -30, so 330. The other two cases stay within
    // 60 degrees of 120 and 240 and need no turning.
    if (highest == red)
        return within_turn(60 * (green - blue) / chroma);
    return highest == green ? 120 + 60 * (blue - red) / chroma : 240 + 60 * (red - green) / chroma;
}

Parts rgb_parts(Color const& color)
{
    auto const [first, second, third, fourth] = color.parts;
    switch (color.space) {
    case ColorSpace::Luma:
        return { first, first, first };
    case ColorSpace::Rgb:
        break;
    case ColorSpace::Cmyk:
        // Each ink and the black let through what they don't cover, and the two shares multiply.
        return each(color.parts, [&](double ink) { return (1 - ink) * (1 - fourth); });
    case ColorSpace::Oklab:
        return oklab_to_rgb(color.parts);
    case ColorSpace::Oklch:
        return oklab_to_rgb({ first, second * std::cos(third * degree), second * std::sin(third * degree) });
    case ColorSpace::LinearRgb:
        return each(color.parts, from_linear);
    case ColorSpace::Hsl: {
        // Near black and white there is less room for colour. Lightness 0.25 with full saturation
        // gives chroma 0.5, so the parts run from 0 to 0.5.
        auto const chroma = 2 * second * std::min(third, 1 - third);
        return hue_to_rgb(first, third + chroma / 2, chroma);
    }
    case ColorSpace::Hsv:
        return hue_to_rgb(first, third, third * second);
    }
    return color.parts;
}

Parts parts_in(ColorSpace space, Parts const& rgb)
{
    auto const [lowest, highest] = std::minmax({ rgb[0], rgb[1], rgb[2] });
    auto const chroma = highest - lowest;
    // Black, and white in Hsl, would divide by zero; they get 0 instead.
    auto const share = [](double part, double whole) { return whole > 0 ? part / whole : 0; };
    switch (space) {
    case ColorSpace::Luma:
        // The weights hold for linear light, so the parts are decoded before the sum and the sum
        // is encoded again.
        return { from_linear(0.2126 * to_linear(rgb[0]) + 0.7152 * to_linear(rgb[1]) + 0.0722 * to_linear(rgb[2])) };
    case ColorSpace::Rgb:
        break;
    case ColorSpace::Cmyk:
        // Black takes up what the largest part lacks, and the inks the rest: 0.5, 0.25, 0 becomes
        // 0, 0.5, 1 with black 0.5.
        return { share(highest - rgb[0], highest), share(highest - rgb[1], highest), share(highest - rgb[2], highest), 1 - highest };
    case ColorSpace::Oklab:
        return rgb_to_oklab(rgb);
    case ColorSpace::Oklch: {
        auto const lab = rgb_to_oklab(rgb);
        return { lab[0], std::hypot(lab[1], lab[2]), within_turn(std::atan2(lab[2], lab[1]) / degree) };
    }
    case ColorSpace::LinearRgb:
        return each(rgb, to_linear);
    case ColorSpace::Hsl:
        return { hue_of(rgb, highest, chroma), share(chroma, 1 - std::abs(highest + lowest - 1)), (highest + lowest) / 2 };
    case ColorSpace::Hsv:
        return { hue_of(rgb, highest, chroma), share(chroma, highest), highest };
    }
    return rgb;
}

std::optional<std::size_t> place_of_hue(ColorSpace space)
{
    if (space == ColorSpace::Oklch)
        return 2;
    return space == ColorSpace::Hsl || space == ColorSpace::Hsv ? std::optional<std::size_t>(0) : std::nullopt;
}

// In all three spaces with a hue, the second part says how much of it there is.
bool is_grey(Color const& color) { return color.parts[1] < 1e-4; }

}

Color to_srgb(Color const& color) { return { ColorSpace::Rgb, rgb_parts(color), color.alpha }; }

Color to_space(Color const& color, ColorSpace space)
{
    // A colour already in the space is returned as it stands. The way through sRGB would lose the
    // hue of a grey and the split between black and the other inks.
    return color.space == space ? color : Color { space, parts_in(space, rgb_parts(color)), color.alpha };
}

Color lightened(Color const& color, double by)
{
    // White gets the colour's own alpha, so the mix leaves transparency alone. In a space with a
    // hue, white counts as grey and takes the colour's hue.
    return mixed(color, { ColorSpace::Luma, { 1 }, color.alpha }, by, color.space);
}

Color mixed(Color const& first, Color const& second, double share_of_second, ColorSpace space)
{
    auto from = to_space(first, space), to = to_space(second, space);
    auto const hue = place_of_hue(space);
    if (hue) {
        auto &start = from.parts[*hue], &end = to.parts[*hue];
        if (is_grey(from)) // it has no hue to give
            start = end;
        // The end may leave the turn so that the way is short: from 350 to 10 the remainder is 20
        // and the end 370. Halfway lies 360, which within_turn makes 0 below.
        end = is_grey(to) ? start : start + std::remainder(end - start, 360);
    }
    Color mix { space, {}, std::lerp(from.alpha, to.alpha, share_of_second) };
    for (std::size_t i = 0; i < mix.parts.size(); ++i)
        mix.parts[i] = std::lerp(from.parts[i], to.parts[i], share_of_second);
    if (hue)
        mix.parts[*hue] = within_turn(mix.parts[*hue]);
    return mix;
}

Color plain(SolidColor const& color)
{
    auto const* spot = std::get_if<SpotColor>(&color);
    // A tint of 0.3 is the fallback lightened by 0.7. A tint that is not a number gives white,
    // before it can spread into the parts.
    return spot ? lightened(spot->fallback, std::isnan(spot->tint) ? 1 : 1 - spot->tint) : std::get<Color>(color);
}

SolidColor mixed(SolidColor const& first, SolidColor const& second, double share_of_second, std::optional<ColorSpace> space)
{
    auto const *from = std::get_if<SpotColor>(&first), *to = std::get_if<SpotColor>(&second);
    // An ink survives when no space is asked for and both sides have the same colorant and name.
    // The result then keeps the first one's fallback, and the tint alone is mixed.
    if (space || !from || !to || from->colorant != to->colorant || from->name != to->name)
        return mixed(plain(first), plain(second), share_of_second, space.value_or(ColorSpace::Rgb));
    auto ink = *from;
    ink.tint = std::lerp(from->tint, to->tint, share_of_second);
    return ink;
}

SolidColor sampled(Gradient const& gradient, double offset)
{
    auto const& stops = gradient.stops;
    // Needs the stops in rising order. Of several at one offset it finds the first, while a later
    // offset starts from the last of them, which gives a sharp edge.
    auto const next = std::ranges::lower_bound(stops, offset, {}, &Gradient::Stop::offset);
    if (next == stops.begin())
        return next->color;
    auto const& before = *std::prev(next);
    if (next == stops.end())
        return before.color;
    // The stop before lies strictly below the offset, so the divisor is above 0. Between stops at
    // 0.2 and 0.6, offset 0.5 gives a share of 0.75.
    return mixed(before.color, next->color, (offset - before.offset) / (next->offset - before.offset), gradient.space);
}

std::optional<Color> representative_color(Paint const& paint)
{
    using Answer = std::optional<Color>;
    auto const color = Match {
        [](Color const& itself) -> Answer { return itself; },
        [](std::shared_ptr<SpotColor const> const& spot) -> Answer { return plain(*spot); },
        [](std::shared_ptr<Gradient const> const& gradient) -> Answer {
            // sampled needs at least one stop, hence the check. It may return an ink, which plain
            // turns into a colour.
            return gradient->stops.empty() ? Answer() : plain(sampled(*gradient, 0.5));
        },
        [](std::shared_ptr<Tiling const> const&) -> Answer { return std::nullopt; },
    };
    return std::visit(color, paint);
}

}
