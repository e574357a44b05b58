#include "folvane/render/typst_gen/grid.hpp"

#include "base/number.hpp"

#include <cmath>

namespace folvane::render::typst_gen {

static std::optional<double> count_of_em(std::string_view length)
{
    return length.ends_with("em") ? read_decimal(length.substr(0, length.size() - 2)) : std::nullopt;
}

// Never less than one line. A number that is none, or beyond all pages, is a design's mistake and shows as such.
static double whole_lines(double lines) { return std::max(1.0, std::round(lines)); }

// In the sizes of the running text, since a poem may stand inside a quotation of smaller type.
std::string empty_lines(double count) { return (count > 0 ? fixed_decimals(count + 1, 0) + " * " : "") + "vn-line - vn-em"; }

std::string snap_em(TypstContext const& context, std::string_view length)
{
    auto const leading = context.grid_leading;
    auto const size = count_of_em(length);
    if (leading > 0 && size && *size > 0)
        return empty_lines(whole_lines((*size + 1) / leading - 1));
    return design_code(length);
}

BlockSpace space_and_snap(TypstContext const& context, std::string_view length)
{
    if (context.grid_leading > 0)
        return { "0pt", snap_em(context, length) };
    return { design_code(length), "" };
}

std::string grid_lines(TypstContext const& context, std::string_view length, std::string_view without_grid)
{
    if (context.grid_leading <= 0)
        return std::string(without_grid);
    return fixed_decimals(whole_lines(count_of_em(length).value_or(1.6) / context.grid_leading), 0) + " * vn-line";
}

std::string sink_space(TypstContext const& context, double fraction)
{
    auto const leading = context.grid_leading;
    if (leading <= 0)
        return filled("v({}% - 1em)", fixed_decimals(fraction * 100, 0));

    auto const height = theme::trim(context.design).height.points();
    auto const size = theme::length(context.design, "type.size").points();
    auto const lines = std::round(fraction * height / (leading * size));
    return filled("v({} * vn-line)", fixed_decimals(lines > 0 ? lines : 0, 0));
}

}
