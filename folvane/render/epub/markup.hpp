// The book model as XHTML that is good HTML too. Writing counts notes and captions, so each thing is written once, in
// reading order.
#pragma once

#include "folvane/picture_rows.hpp"
#include "folvane/render/epub/writer.hpp"

namespace folvane::render::epub {

std::string write_inlines(XhtmlWriter& writer, ir::Inlines const& inlines);
std::string write_picture_rows(XhtmlWriter& writer, ir::Inlines const& inlines, std::span<picture_rows::Row const> rows); // of those inlines

std::string write_block(XhtmlWriter& writer, ir::Block const& block); // nothing for a picture that isn't shown
std::string write_blocks(XhtmlWriter& writer, ir::Blocks const& blocks);

std::string write_section(XhtmlWriter& writer, ir::Section const& section);
std::optional<std::string_view> epub_type(ir::SectionKind const& kind); // what a reading system may look for: "dedication"
std::string_view opening_picture(Design const& design, ir::Section const& section); // its source; empty when it shows none

// The pages that are made from the book's details.
std::string half_title_page(XhtmlWriter& writer, ir::Section const& section);
std::string title_page(XhtmlWriter& writer, ir::Section const& section);
std::string contents_page(XhtmlWriter& writer, ir::Section const& section);
std::string contents_heading(ir::Book const& book);

std::string drawn_ornament(XhtmlWriter const& writer, typst_gen::DrawnOrnament ornament); // in the accent colour

}
