// The baseline grid: spaces around blocks, brought to whole lines. A book without a grid keeps them as designed.
// Every length given back is code.
#pragma once

#include "folvane/render/typst_gen.hpp"
#include "folvane/render/typst_gen/source.hpp"

namespace folvane::render::typst_gen {

// The same space so that, with the line box beside it, it fills whole lines. Only lengths in em are changed.
std::string snap_em(TypstContext const& context, std::string_view length);

double lines_between_paragraphs(TypstContext const& context); // from baseline to baseline

// Above and below a block. Never less than between two paragraphs, or it would cling to one of them.
std::string space_around(TypstContext const& context, std::string_view length, double least_lines = 1);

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

// A letter, a conversation or a picture, with an empty line above and below. `layout` lets go of the spaces inside it, so
// they stand around it once more.
template <typename Block> void set_off_block(TypstContext const& context, Block const& block, std::string_view length, std::string& out)
{
    auto const space = space_around(context, length, 2);
    auto const snapped = [&](std::string& out) { snap_block(context, block, space, out); };
    if (context.grid_leading > 0)
        fill(out, "#block(above: {}, below: {})[\n{}\n]", space, space, snapped);
    else
        snapped(out);
}

std::string grid_lines(TypstContext const& context, std::string_view length, std::string_view without_grid);

// The white space above an opening, a fraction of the page's height: v(11 * vn-line).
std::string sink_space(TypstContext const& context, double fraction);

}
