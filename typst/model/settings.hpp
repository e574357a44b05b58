// What set rules say, each for its kind of element. An empty field says nothing: what held before goes on.
#pragma once

#include "typst/model/text_style.hpp"
#include "typst/model/value.hpp"

#include <cstdint>
#include <optional>
#include <string>
#include <variant>
#include <vector>

namespace folvane::typst {

template <typename T> struct Sides {
    std::optional<T> left = {}, top = {}, right = {}, bottom = {};
    bool operator==(Sides const&) const = default;
};

struct TextSettings {
    std::optional<std::vector<std::string>> font = {};
    std::optional<Length> size = {}; // its em part multiplies the size outside
    std::optional<std::int64_t> weight = {};
    std::optional<bool> italic = {};
    std::optional<Color> fill = {};
    std::optional<Length> tracking = {};
    std::optional<TextEdge> top_edge = {}, bottom_edge = {};
    std::optional<std::string> language = {}; // a whole tag, as the author typed it
    std::optional<bool> hyphenate = {};
    std::optional<NumberType> number_type = {};
    std::optional<NumberWidth> number_width = {};
    std::optional<bool> capitals = {}; // upper(content)
    std::optional<double> widow = {}, orphan = {}, runt = {}, hyphenation = {}; // costs; 1 is 100 %
};

struct ParagraphSettings {
    std::optional<bool> justify = {};
    std::optional<Length> leading = {}, spacing = {};
    std::optional<Length> first_line_indent = {};
    std::optional<bool> indent_all = {}; // (amount: …, all: true); comes with every first_line_indent
    std::optional<Length> hanging_indent = {};
};

struct BlockSettings {
    std::optional<Relative> width = {}, height = {}; // empty: automatic
    std::optional<Length> above = {}, below = {}; // `spacing` sets both
    Sides<Relative> inset = {};
    std::optional<Color> fill = {};
    Sides<StrokeSetting> stroke = {};
    std::optional<bool> breakable = {}; // true when empty
    std::optional<bool> sticky = {};
};

struct AlignSettings {
    Alignment alignment = {};
};

struct PageSettings { // layout keeps them: they hold from the next page on
    std::optional<Length> width = {}, height = {};
    std::optional<Relative> top = {}, bottom = {}, inside = {}, outside = {}; // margins
    std::optional<std::optional<Color>> fill = {};
    std::optional<Content> header = {}, footer = {}; // empty content: none
    std::optional<std::string> numbering = {}; // an empty pattern: none
};

struct DocumentSettings { // layout hands them on
    std::optional<std::string> title = {}, author = {};
};

// `show link: set text(…)` and `show par: it => …`.
struct ShowRule {
    Selector selector = {};
    std::variant<std::shared_ptr<struct Change const>, Value> what = {}; // settings; a function of the element; or what stands in its place
};

struct Change {
    std::variant<TextSettings, ParagraphSettings, BlockSettings, AlignSettings, PageSettings, DocumentSettings, ShowRule> kind;
};

}
