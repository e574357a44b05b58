// What the drawing of all pages shares, and the walk through their frames.
#pragma once

#include "pdf_builder/page.hpp"
#include "pdf_builder/surface.hpp"
#include "pdf_builder/text/font.hpp"
#include "pdf_export/pictures.hpp"
#include "typst/compile.hpp"
#include "typst/document.hpp"

#include <cstdint>
#include <expected>
#include <map>
#include <optional>
#include <unordered_map>
#include <vector>

namespace folvane::pdf_export {

using Diagnostics = std::vector<typst::Diagnostic>;
using Drawn = std::expected<void, Diagnostics>; // a failure ends the walk and is its result

struct Place {
    std::size_t page_index = 0; // counted from 0
    Point at;
};

struct ExportContext {
    std::map<typst::Location, Place> places; // where links can lead
    std::unordered_map<typst::Font const*, pdf_builder::text::Font> fonts; // so that each face is embedded once
    Pictures pictures;
};

struct FrameContext {
    pdf_builder::page::Page& page;
    std::vector<Transform> transforms = { {} }; // never empty; the last one maps the item in hand to the page
};

Drawn draw_frame(FrameContext& frame_context, typst::Frame const& frame, ExportContext& context);

// Takes back one push of a surface, however its scope is left.
class PopGuard {
public:
    explicit PopGuard(pdf_builder::surface::Surface& surface)
        : surface_(surface)
    {
    }
    ~PopGuard() { surface_.pop(); }
    PopGuard(PopGuard const&) = delete;
    PopGuard& operator=(PopGuard const&) = delete;

private:
    pdf_builder::surface::Surface& surface_;
};

// Problems that the builder finds are told apart by where they stand in the source: both ends of the span in one number.
std::uint64_t builder_location(typst::Span span);
typst::Span source_span(std::uint64_t location);

}
