// The baseline grid: spaces around blocks, brought to whole lines. A book without a grid keeps them as designed.
// Every length given back is code.
#pragma once

#include "folvane/render/typst_gen.hpp"
#include "folvane/render/typst_gen/source.hpp"

namespace folvane::render::typst_gen {

std::string empty_lines(double count); // between two line boxes

// The same space as whole empty lines, one at least. Only lengths in em are changed.
std::string snap_em(TypstContext const& context, std::string_view length);

// On the grid a snapped block brings its space along, and has none of its own.
struct BlockSpace {
    std::string own, snapped;
};
BlockSpace space_and_snap(TypstContext const& context, std::string_view length);

template <typename Block> void snap_block(TypstContext const& context, Block const& block, std::string_view snapped_space, std::string& out)
{
    if (context.grid_leading > 0)
        fill(out, "#vn-snap([\n{}\n], {})", block, snapped_space);
    else
        append(out, block);
}

// A scene mark, a picture, a letter: empty lines tell where it begins and ends. `layout` lets go of the spaces inside it, so
// this one stands around it. `settings` are further ones of the block: "sticky: true, ".
template <typename Block> void set_off_block(TypstContext const& context, Block const& block, std::string_view length, std::string& out, std::string_view settings = "")
{
    if (context.grid_leading <= 0)
        return append(out, block);
    auto const space = length.ends_with("em") ? snap_em(context, length) : empty_lines(1);
    fill(out, "#block({}spacing: {})[\n#vn-snap([\n{}\n], {})\n]", settings, space, block, space);
}

std::string grid_lines(TypstContext const& context, std::string_view length, std::string_view without_grid);

// The white space above an opening, a fraction of the page's height: v(11 * vn-line).
std::string sink_space(TypstContext const& context, double fraction);

}
