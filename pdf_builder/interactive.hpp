// Places in a document, and the links that lead there or to an address outside.
#pragma once

#include "base/geometry.hpp"
#include "pdf_builder/geom.hpp"
#include "pdf_builder/graphics/color.hpp"

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <variant>
#include <vector>

namespace folvane::pdf_builder::interactive {

struct XyzDestination {
    std::size_t page_index = 0; // pages count from 0
    Point point = {}; // from the top left corner of the page
};

struct NamedDestination { // one name stands for one place in the whole document
    std::string name = {};
    XyzDestination place = {};
};

using Destination = std::variant<XyzDestination, NamedDestination>;

struct Action {
    struct GoTo {
        Destination destination;
    };
    struct Uri {
        std::string address;
    };
    std::variant<GoTo, Uri> kind;
};

using Target = std::variant<Destination, Action>;

struct LinkAnnotation {
    struct Border {
        float width = 1;
        graphics::color::DeviceColor color = {};
    };

    geom::Rect rect = {}; // where a click counts, from the top left corner of the page
    std::vector<std::array<Point, 4>> quad_points = {}; // the same more exactly; from PDF 1.6 on
    Target target = {};
    std::optional<Border> border = {};
    std::optional<std::string> alt = {}; // read aloud in place of the link
    std::uint64_t location = 0; // where it stands in the source, 0 for nowhere
    std::optional<std::size_t> struct_parent = {}; // Page::add_tagged_annotation sets it
};

}
