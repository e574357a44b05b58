// What the style sheet of a document says of headings, quotations and emphasis. A sheet that is malformed counts as far as
// it can be read.
#pragma once

#include "folvane/import/docx/package.hpp"

#include <cstdint>
#include <optional>
#include <set>
#include <string>
#include <string_view>

namespace folvane::import::docx {

struct Emphasis { // none: nothing is said
    std::optional<bool> bold = {}, italic = {};

    Emphasis over(Emphasis below) const { return { bold ? bold : below.bold, italic ? italic : below.italic }; }
};

struct StyleEntry {
    std::optional<std::string> name = {}; // in lower case
    std::optional<std::uint32_t> outline_level = {};
    std::optional<std::string> based_on = {};
    Emphasis emphasis = {};
};

ById<StyleEntry> read_styles(std::string_view xml);

ById<std::uint8_t> heading_levels(ById<StyleEntry> const& styles);
std::set<std::string> quote_styles(ById<StyleEntry> const& styles);
ById<Emphasis> emphasis_styles(ById<StyleEntry> const& styles); // with what each takes from the styles that it is based on

}
