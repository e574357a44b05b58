/*
 * Reads from a single block the label that references use and the words that can stand for it.
 */
#include "folvane/block_names.hpp"

namespace folvane::block_names {

std::string const* name_of(ir::Block const& block)
{
    auto const* image = std::get_if<ir::Image>(&block.kind);
    auto const* table = std::get_if<ir::Table>(&block.kind);
    auto const* name = image ? &image->label : table ? &table->id
                                                     : nullptr;
    // The pointer leads into the block itself, so it holds only while the block lives unchanged.
    return name && *name ? &**name : nullptr;
}

std::string words_for(ir::Block const& block)
{
    auto const of_picture = [](auto const& picture) { return picture.caption ? ir::plain_text(*picture.caption) : picture.alt; };
    if (auto const* image = std::get_if<ir::Image>(&block.kind))
        return of_picture(*image);
    if (auto const* plate = std::get_if<ir::Plate>(&block.kind))
        return of_picture(*plate);
    auto const* table = std::get_if<ir::Table>(&block.kind);
    // A table has no description to fall back on: without a caption it gives an empty string, as
    // do other kinds of block.
    return table && table->caption ? ir::plain_text(*table->caption) : "";
}

}
