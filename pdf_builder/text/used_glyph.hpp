// A glyph as a font of the file knows it, with the width that places the next one and the characters that searching and
// copying give back.
#pragma once

#include "pdf_builder/geom.hpp"
#include "pdf_builder/object.hpp"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace folvane::pdf_builder::text {

enum class CodeSize {
    OneByte,
    TwoBytes
};

struct UsedGlyph {
    object::Ref font = {}; // of the file
    CodeSize code_size = {};
    std::uint16_t id = 0;
    std::uint16_t code = 0; // its name in the text of a PDF
    float width = 0; // in thousandths of the font size, as the file states it
    std::optional<geom::Rect> box = {}; // in font sizes, y downwards; nothing for a blank
    std::string text = {}; // what it stands for; empty as long as nobody said
};

void append_code(std::string& text, std::uint16_t code, CodeSize size); // in hexadecimal digits

std::string to_unicode(std::vector<UsedGlyph> const& by_code, CodeSize size); // the map from codes to text

}
