// The fonts that an ebook carries, as the design asks for them in `fonts.body.embed` and its like.
#pragma once

#include "base/result.hpp"
#include "folvane/theme.hpp"

namespace folvane::render::epub {

struct EbookFontFace {
    std::string bytes;
    std::string file; // below "fonts/"; no two faces of a book have the same
    std::string_view weight, style; // as CSS says them
};

struct EbookFont {
    std::string family;
    std::vector<EbookFontFace> faces = {};
    std::vector<std::string_view> roles = {}; // that asked for it: "body", "display", "mono"
};

Result<std::vector<EbookFont>> embedded_fonts(Design const& design, std::filesystem::path const& book_folder);

}
