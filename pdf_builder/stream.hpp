// The data of stream objects: how it is encoded for the file, and what a finished drawing hands to its owner.
#pragma once

#include "pdf_builder/configure.hpp"
#include "pdf_builder/geom.hpp"
#include "pdf_builder/object.hpp"
#include "pdf_builder/resource.hpp"
#include "pdf_builder/text/ready_text.hpp"

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::pdf_builder::stream {

struct Stream { // a drawing as operators, with all they refer to
    std::string bytes = {};
    text::ReadyText text = {}; // still missing from the bytes, but only in those of a page
    geom::Rect bounds = { 0, 0, 1, 1 };
    resource::ResourceDictionary resources = {};
    std::vector<configure::ValidationError> problems = {};
    bool uses_soft_mask = false;
};

std::string deflate(std::string_view bytes);

enum class Filter : std::uint8_t {
    Flate,
    AsciiHex,
    Dct
};

struct StreamData {
    std::string bytes;
    std::vector<Filter> filters = {}; // in the order in which they were applied
};

// Operators and other text: compressed when the settings ask for it.
StreamData encoded_text(std::string bytes, configure::SerializeSettings const& settings);
// Bytes that stay as their maker gives them; `filter` says how they are compressed.
StreamData encoded_bytes(std::string bytes, std::optional<Filter> filter, configure::SerializeSettings const& settings);

void add_filters(object::Dictionary& dictionary, StreamData const& data);

}
