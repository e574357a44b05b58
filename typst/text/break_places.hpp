// All places at which a line of a paragraph may end, in order, and what speaks against each of them.
#pragma once

#include "typst/text/paragraph_text.hpp"

#include <cstdint>
#include <vector>

namespace folvane::typst {

enum class LineEnd : std::uint8_t {
    Free, // between two words, or behind a dash
    Hyphen, // inside a word; the hyphen is added
    WrittenHyphen, // behind a hyphen that is part of the text
    RepeatedHyphen, // the same, and the next line shows it once more
    Forced, // also the end of the paragraph
    ForcedFull // the line is stretched all the same
};

constexpr bool is_forced(LineEnd end) { return end >= LineEnd::Forced; }
constexpr bool has_hyphen(LineEnd end) { return end >= LineEnd::Hyphen && end <= LineEnd::RepeatedHyphen; }

struct BreakPlace {
    std::uint32_t end; // the byte behind the line's last visible character
    std::uint32_t begin; // the first byte of the next line: spaces between the two belong to none
    LineEnd kind;
    float strain = 0; // what speaks against it: of a hyphen 1 for an easy one and more for a bad one, otherwise a charge
    std::uint32_t signs_before = 0, signs_behind = 0; // four bytes each, to see whether lines begin or end alike
    bool after_article = false;
};

enum class Hyphens {
    WhereAsked, // by the style of the text
    UnlessForbidden,
    Always
};
std::vector<BreakPlace> break_places(ParagraphText const& text, Hyphens hyphens);

}
