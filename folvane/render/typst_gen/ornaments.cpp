#include "folvane/render/typst_gen/ornaments.hpp"

#include "base/number.hpp"
#include "folvane/render/typst_gen/source.hpp"

#include <utility>

namespace folvane::render::typst_gen {

std::optional<DrawnOrnament> drawn_ornament(std::string_view name)
{
    constexpr std::pair<std::string_view, DrawnOrnament> ornaments[] = {
        { "swelled", DrawnOrnament::Swelled },
        { "diamond", DrawnOrnament::Diamond },
        { "dots", DrawnOrnament::Dots },
        { "wing", DrawnOrnament::Wing },
        { "fleuron", DrawnOrnament::Fleuron },
    };
    for (auto const& [written, ornament] : ornaments) {
        if (written == name)
            return ornament;
    }
    return {};
}

constexpr std::string_view lozenge = "align(horizon, polygon(fill: accent, (0pt, 3pt), (3pt, 0pt), (6pt, 3pt), (3pt, 6pt)))";

enum class Side {
    Left = -1,
    Right = 1,
};

// One leaf: a closed curve of three pieces that begins and ends on the middle line. The left one mirrors the right one.
static std::string fleuron_half(Side side)
{
    constexpr double middle = 8;
    constexpr double pieces[3][3][2] = {
        { { 9.6, 4.2 }, { 13.4, 2.0 }, { 15.2, 1.6 } },
        { { 15.0, 3.8 }, { 13.4, 7.4 }, { 9.8, 8.6 } },
        { { 9.0, 8.9 }, { 8.4, 8.7 }, { 8.0, 8.0 } },
    };
    auto point = [&](double const(&at)[2]) {
        auto const x = (at[0] - middle) * std::to_underlying(side) + middle;
        return filled("({}pt, {}pt)", fixed_decimals(x, 2), fixed_decimals(at[1], 2));
    };
    std::string curve;
    Pieces joined(curve, ", ");
    for (auto const& piece : pieces)
        joined.add(filled("curve.cubic({}, {}, {})", point(piece[0]), point(piece[1]), point(piece[2])));
    return filled("#place(top + left, curve(fill: accent, curve.move((8.00pt, 8.00pt)), {}, curve.close()))", curve);
}

std::string draw_ornament(DrawnOrnament ornament, std::string_view width)
{
    switch (ornament) {
    case DrawnOrnament::Swelled:
        return filled("polygon(fill: accent, (0pt, 1.5pt), (25% * {}, 0pt), (50% * {}, 0pt), (75% * {}, 0pt), "
                      "({}, 1.5pt), (75% * {}, 3pt), (50% * {}, 3pt), (25% * {}, 3pt))",
            width, width, width, width, width, width, width);
    case DrawnOrnament::Diamond: {
        auto const line = filled("align(horizon, line(length: {}, stroke: 0.6pt + accent))", width);
        return filled("stack(dir: ltr, spacing: 7pt, {}, {}, {})", line, lozenge, line);
    }
    case DrawnOrnament::Dots:
        return "stack(dir: ltr, spacing: 8pt, ..(circle(radius: 1.6pt, fill: accent),) * 3)";
    case DrawnOrnament::Wing:
        return filled("stack(dir: ltr, spacing: 6pt, align(horizon, polygon(fill: accent, (0pt, 1.2pt), ({}, 0pt), ({}, 2.4pt))), {}, "
                      "align(horizon, polygon(fill: accent, (0pt, 0pt), ({}, 1.2pt), (0pt, 2.4pt))))",
            width, width, lozenge, width);
    case DrawnOrnament::Fleuron:
        return filled("box(width: 16.00pt, height: 13.00pt)[{}{}#place(top + left, dx: 6.90pt, dy: 9.60pt, circle(radius: 1.10pt, fill: accent))]",
            fleuron_half(Side::Left), fleuron_half(Side::Right));
    }
    std::unreachable();
}

}
