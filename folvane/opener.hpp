// How the text of a chapter begins: a capital that is set large, then a few words in small capitals. This module takes
// both off the first paragraph; print and ebook each dress them in their own way.
#pragma once

#include "folvane/ir.hpp"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace folvane::opener {

struct LeadWords {
    ir::Inlines lead = {}, rest = {};
    bool operator==(LeadWords const&) const = default;
};

struct Opening {
    std::string capital = {}; // with the punctuation before it; empty when only the lead words stand out
    ir::Inlines lead = {}, rest = {};
    bool operator==(Opening const&) const = default;
};

// `style` is the design's "plain", "smallcaps", "drop" or "raised". Only a paragraph with the role "first" opens a
// chapter, and only when it is no line of pictures, no speaker's name, and nothing but scene breaks and page breaks stands
// before it. The capital is a letter with the quotation mark before it: a paragraph that begins with “24 July” or a dash has
// its lead words alone.
std::optional<Opening> opening(ir::Blocks const& blocks, std::string_view style, std::uint64_t word_count);

Opening split_opening(ir::Inlines const& inlines, std::uint64_t word_count);

// Everything up to the first letter or digit, with its accents. It may reach into the next runs: a quotation mark
// stands before an italic word. Gives nothing, and changes nothing, when there is no text.
std::string take_capital(ir::Inlines& inlines);

// Styled runs and links stay whole, so the lead may hold more words than asked for. Only a long emphasis is parted.
LeadWords lead_words(ir::Inlines const& inlines, std::uint64_t word_count);

}
