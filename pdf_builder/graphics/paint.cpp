/*
 * Answers questions about a paint that decide how it is written: which stops it has, whether they
 * need a soft mask, and whether a shape has nothing but a flat colour.
 */
#include "pdf_builder/graphics/paint.hpp"

#include "base/match.hpp"

#include <algorithm>

namespace folvane::pdf_builder::graphics::paint {

// The span points into the paint, which must outlive it.
std::span<Stop const> stops_of(Paint const& paint)
{
    using Answer = std::span<Stop const>;
    auto stops = Match {
        [](color::Color const&) { return Answer(); },
        [](LinearGradient const& gradient) { return Answer(gradient.stops); },
        [](RadialGradient const& gradient) { return Answer(gradient.stops); },
        [](SweepGradient const& gradient) { return Answer(gradient.stops); },
        [](std::shared_ptr<TilingPattern const> const&) { return Answer(); },
    };
    return std::visit(stops, paint);
}

// False for an empty span, so also for colours and tiles.
bool is_translucent(std::span<Stop const> stops)
{
    return std::ranges::any_of(stops, [](Stop const& stop) { return stop.opacity != 1; });
}

// Also true when there is neither fill nor stroke.
bool is_plain_fill(std::optional<Fill> const& fill, std::optional<Stroke> const& stroke)
{
    return !stroke && (!fill || std::holds_alternative<color::Color>(fill->paint));
}

}
