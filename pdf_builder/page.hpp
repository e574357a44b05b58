// One page under construction: draw on its surface, add its links, finish it. A page that is dropped instead is lost,
// and so is its document.
#pragma once

#include "pdf_builder/geom.hpp"
#include "pdf_builder/interactive.hpp"
#include "pdf_builder/surface.hpp"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace folvane::pdf_builder::document {
class Document;
}

namespace folvane::pdf_builder::page {

enum class NumberingStyle : std::uint8_t {
    Arabic,
    LowerRoman,
    UpperRoman,
    LowerAlpha,
    UpperAlpha
};

struct PageLabel { // what a viewer calls the page: "A-iv"
    std::optional<NumberingStyle> style = {};
    std::optional<std::string> prefix = {};
    std::optional<std::int32_t> offset = {}; // the number, from 1 on; none: one more than the page before
    bool operator==(PageLabel const&) const = default;
};

struct PageSettings {
    Size surface_size = { 595, 842 };
    std::optional<geom::Rect> media_box = geom::Rect { 0, 0, 595, 842 }; // none: around all that is drawn
    std::optional<geom::Rect> crop_box = {}, bleed_box = {}, trim_box = {}, art_box = {};
    PageLabel label = {};

    static PageSettings of_size(Size size); // surface and media box alike
};

class Page {
public:
    Page(Page&&) noexcept = default;

    surface::Surface& surface() { return surface_; }
    void add_annotation(interactive::LinkAnnotation annotation) { annotations_.push_back(std::move(annotation)); }
    // For a link that is a leaf of the tag tree.
    interchange::tagging::AnnotationIdentifier add_tagged_annotation(interactive::LinkAnnotation annotation);
    void finish();

private:
    friend class document::Document;
    Page(serialize::SerializeContext& context, PageSettings settings);

    serialize::SerializeContext* context_;
    PageSettings settings_;
    surface::Surface surface_;
    std::vector<interactive::LinkAnnotation> annotations_;
};

}
