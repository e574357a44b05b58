// The pictures of one export as the PDF builder takes them. Each is converted once, however often it is drawn.
#pragma once

#include "base/geometry.hpp"
#include "base/result.hpp"
#include "pdf_builder/graphics/image.hpp"
#include "pdf_builder/interchange/embed.hpp"
#include "typst/document.hpp"

#include <map>
#include <span>
#include <string>
#include <tuple>
#include <vector>

namespace folvane::pdf_export {

class Pictures {
public:
    struct Raster {
        pdf_builder::graphics::image::Image image;
        int orientation = 1; // 1 to 8, as cameras note it
    };

    explicit Pictures(pdf_builder::configure::SerializeSettings const& settings);

    // A drawing does, unless it is an SVG under a standard: those take no embedded pages, and it goes in as pixels.
    bool goes_in_as_page(typst::Image const& picture) const;

    // Turns the drawings on these pages into pages of PDF, side by side, so that the walk need not wait for each.
    void prepare_drawings(std::span<typst::Page const> pages);

    Result<Raster> raster(typst::ImageItem const& picture);
    Result<pdf_builder::interchange::embed::SourcePdf> drawing(typst::Image const& picture, Size size);

    typst::Span first_span(pdf_builder::graphics::image::Image const& image) const; // where it was first drawn

private:
    using DrawingKey = std::tuple<void const*, double, double>;
    bool under_standard_, without_transparency_;
    std::map<std::pair<DrawingKey, bool>, Result<Raster>> rasters_; // by picture, size if it is a drawing, and smoothness
    std::map<DrawingKey, Result<pdf_builder::interchange::embed::SourcePdf>> drawings_; // by drawing and size
    std::map<Hash128, typst::Span> first_spans_;
};

}
