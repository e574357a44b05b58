// The settings of text and of paragraphs. Equal settings are one object wherever they are in force, so comparing
// is comparing pointers.
#pragma once

#include "typst/document.hpp"
#include "typst/font.hpp"
#include "typst/model/length.hpp"

#include <optional>
#include <string>
#include <variant>
#include <vector>

namespace folvane::typst {

enum class Edge {
    Ascender,
    CapHeight,
    XHeight,
    Baseline,
    Descender,
    Bounds
}; // Bounds: the ink itself
using TextEdge = std::variant<Edge, Length>; // a length counts upwards from the baseline, in the run's own size

enum class NumberType {
    Automatic,
    Lining,
    OldStyle
};
enum class NumberWidth {
    Automatic,
    Proportional,
    Tabular
};
enum class Script {
    Normal,
    Super,
    Sub
}; // raised and lowered text keeps the baseline of its line

struct TextStyle {
    std::vector<std::string> families = { "Libertinus Serif" }; // tried in order for each character
    double size = 11;
    FontStyle face = {};
    Color fill = {}; // luma(0)
    Length tracking = {};
    TextEdge top_edge = Edge::CapHeight, bottom_edge = Edge::Baseline;
    std::string language = "en", region = {};
    std::optional<bool> hyphenate = {}; // none: in justified text
    NumberType number_type = {};
    NumberWidth number_width = {};
    bool small_caps = false;
    Script script = {};
    bool underline = false, strike = false;
    bool capitals = false; // whoever makes the pieces of a paragraph writes them in capitals
    bool raw = false; // code: spaces and tabs stay, nothing is hyphenated, and it runs from left to right
    bool operator==(TextStyle const&) const = default;
};

struct Costs { // 1 is 100 %
    double widow = 1, orphan = 1, runt = 1, hyphenation = 1;
    bool operator==(Costs const&) const = default;
};

}
