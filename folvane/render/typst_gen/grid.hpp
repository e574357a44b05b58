// The baseline grid: spaces around blocks, brought to whole lines. A book without a grid keeps them as designed.
// Every length given back is code.
#pragma once

#include "base/number.hpp"
#include "folvane/render/typst_gen.hpp"
#include "folvane/render/typst_gen/source.hpp"

namespace folvane::render::typst_gen {

// The same space so that, with the line box beside it, it fills whole lines. Only lengths in em are changed.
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

// A letter or a conversation. Its paragraphs look like those of the book, so an empty line tells where it begins and ends.
// `layout` lets go of the spaces inside it; this one stands around it.
template <typename Block> void set_off_block(TypstContext const& context, Block const& block, std::string& out)
{
    if (context.grid_leading <= 0)
        return append(out, block);
    auto const space = fixed_decimals(2 * context.grid_leading - 1, 4) + "em";
    fill(out, "#block(above: {}, below: {})[\n#vn-snap([\n{}\n], {})\n]", space, space, block, space);
}

std::string grid_lines(TypstContext const& context, std::string_view length, std::string_view without_grid);

// The white space above an opening, a fraction of the page's height: v(11 * vn-line).
std::string sink_space(TypstContext const& context, double fraction);

}
