// What the drawing of all pages shares, and the walk through their frames.
#pragma once

#include "pdf_builder/text/font.hpp"
#include "pdf_export/convert.hpp"
#include "pdf_export/frame_context.hpp"
#include "pdf_export/pictures.hpp"
#include "pdf_export/places.hpp"
#include "pdf_export/tags.hpp"

#include <cstdint>
#include <set>
#include <unordered_map>
#include <vector>

namespace folvane::pdf_export {

struct ExportContext {
    convert::PdfExportOptions const& options;
    Places places;
    Pictures pictures;
    tags::Tagger tags = {};
    std::unordered_map<typst::Font const*, pdf_builder::text::Font> fonts = {}; // so that each face is embedded once
    std::vector<pdf_builder::text::Glyph> glyphs = {}; // of the text in hand, once its paint is ready: that may be a tile with text of its own
    std::set<std::uint64_t> picture_spans = {}; // as the builder names them
};

Drawn draw_frame(FrameContext& frame_context, typst::Frame const& frame, ExportContext& context);

}
