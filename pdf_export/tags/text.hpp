// How a run of text is styled, as far as the structure tree tells.
#pragma once

#include "pdf_builder/interchange/tagging.hpp"
#include "typst/structure.hpp"

#include <optional>
#include <vector>

namespace folvane::pdf_export::tags {

struct TextDeco {
    typst::structure::Decoration::Kind kind = {};
    std::optional<pdf_builder::graphics::color::Rgb> color = {};
    std::optional<float> thickness = {};
    bool operator==(TextDeco const&) const = default;
};

struct TextAttributes {
    bool strong = false, emph = false;
    std::optional<float> baseline_shift = {};
    std::optional<pdf_builder::graphics::color::Rgb> background = {};
    std::optional<TextDeco> deco = {}; // the first one met
    bool operator==(TextAttributes const&) const = default;

    bool add(typst::Element const& style, double text_size); // false: a decoration of another kind, which can't be told too
    std::vector<pdf_builder::interchange::tagging::Tag> tags() const; // the elements around such text, from the inside out
};

}
