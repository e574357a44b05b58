#include "tools/colour_profiles/press_model.hpp"

#include <algorithm>
#include <cmath>

namespace folvane::press_model {

namespace {

// Solid areas as they are measured. The bits of the index say which inks lie there: 1 cyan, 2 magenta, 4 yellow.
constexpr cmsCIELab solids[8] = { { 93, 0, 0 }, { 57, -37, -44 }, { 47, 72, -4 }, { 26, 18, -43 }, { 87, -5, 88 }, { 51, -62, 26 }, { 46, 66, 43 }, { 24, 0, 0 } };
constexpr cmsCIELab solid_black { 18, 0, 0 };
constexpr double darkest = 0.008; // what the surface of any ink throws back
constexpr Inks dot_gain { 0.3, 0.15, 0.05, 0.3 };
constexpr double most_ink = 2.99; // 300 %, with room for the rounding to bytes

using Reflectance = std::array<double, 3>; // X, Y and Z as parts of the paper's

cmsCIEXYZ xyz_of(cmsCIELab const& colour)
{
    cmsCIEXYZ xyz;
    cmsLab2XYZ(nullptr, &xyz, &colour);
    return xyz;
}

Reflectance reflectance_of(cmsCIELab const& colour)
{
    auto const xyz = xyz_of(colour), white = paper();
    return { xyz.X / white.X, xyz.Y / white.Y, xyz.Z / white.Z };
}

// Of the eight solids, and of the same with black on top. Light spreads in paper, so it is their square roots that mix.
std::array<Reflectance, 16> roots_of_overprints()
{
    std::array<Reflectance, 16> roots;
    auto const black = reflectance_of(solid_black);
    for (std::size_t solid = 0; solid < 8; ++solid) {
        auto const plain = reflectance_of(solids[solid]);
        for (std::size_t i = 0; i < 3; ++i) {
            roots[solid][i] = std::sqrt(plain[i]);
            roots[solid + 8][i] = std::sqrt(darkest + (black[i] - darkest) * plain[i]);
        }
    }
    return roots;
}

// Only dark and dull colours get some.
double black_for(cmsCIELab const& colour)
{
    auto const darkness = std::clamp((60 - colour.L) / 50, 0.0, 1.0);
    return std::pow(darkness, 1.5) * std::clamp(1 - std::hypot(colour.a, colour.b) / 90, 0.0, 1.0);
}

double distance(Inks const& inks, cmsCIELab const& wanted)
{
    auto const printed = colour_of(inks);
    return cmsDeltaE(&printed, &wanted);
}

// The best of all that lie one step away in cyan, magenta and yellow, or the inks themselves.
Inks best_neighbour(Inks const& inks, double step, cmsCIELab const& wanted)
{
    auto best = inks;
    auto least = distance(inks, wanted);
    for (int direction = 0; direction < 27; ++direction) {
        auto near = inks;
        for (int ink = 0, rest = direction; ink < 3; ++ink, rest /= 3)
            near[ink] = std::clamp(near[ink] + (rest % 3 - 1) * step, 0.0, 1.0);
        if (near[0] + near[1] + near[2] + near[3] > most_ink)
            continue;
        if (auto const off = distance(near, wanted); off < least) {
            best = near;
            least = off;
        }
    }
    return best;
}

}

cmsCIEXYZ paper() { return xyz_of(solids[0]); }

cmsCIELab colour_of(Inks const& inks)
{
    static auto const roots = roots_of_overprints();
    Inks covered;
    for (std::size_t ink = 0; ink < 4; ++ink)
        covered[ink] = inks[ink] + dot_gain[ink] * inks[ink] * (1 - inks[ink]);

    Reflectance mixed {};
    for (std::size_t overprint = 0; overprint < 16; ++overprint) {
        double area = 1;
        for (std::size_t ink = 0; ink < 4; ++ink)
            area *= overprint >> ink & 1 ? covered[ink] : 1 - covered[ink];
        for (std::size_t i = 0; i < 3; ++i)
            mixed[i] += area * roots[overprint][i];
    }
    cmsCIEXYZ const xyz { mixed[0] * mixed[0] * cmsD50X, mixed[1] * mixed[1] * cmsD50Y, mixed[2] * mixed[2] * cmsD50Z };
    cmsCIELab colour;
    cmsXYZ2Lab(nullptr, &colour, &xyz);
    return colour;
}

Inks inks_for(cmsCIELab colour)
{
    colour.L = 10 + 0.9 * colour.L;
    Inks inks { 0, 0, 0, black_for(colour) };
    for (double step = 0.25; step > 0.001;) {
        auto const next = best_neighbour(inks, step, colour);
        if (next == inks)
            step /= 2;
        inks = next;
    }
    return inks;
}

}
