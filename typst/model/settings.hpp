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

enum class Slant {
    Normal,
    Italic
};
struct Weight { // 400 is regular, 700 bold
    std::int64_t value = 400;
};
struct CostSettings {
    std::optional<Ratio> widow = {}, orphan = {}, runt = {}, hyphenation = {};
};

struct TextSettings {
    std::optional<std::vector<std::string>> font = {};
    std::optional<Length> size = {}; // its em part multiplies the size outside
    std::optional<Weight> weight = {};
    std::optional<Slant> style = {};
    std::optional<Color> fill = {};
    std::optional<Length> tracking = {};
    std::optional<TextEdge> top_edge = {}, bottom_edge = {};
    std::optional<std::string> language = {}; // a whole tag, as the author typed it
    std::optional<bool> hyphenate = {};
    std::optional<NumberType> number_type = {};
    std::optional<NumberWidth> number_width = {};
    std::optional<CostSettings> costs = {};
    std::optional<bool> capitals = {}; // upper(content)
};

struct FirstLineIndent {
    Length amount = {};
    bool all = false; // else only a paragraph that follows another one
    bool operator==(FirstLineIndent const&) const = default;
};

struct ParagraphSettings {
    std::optional<bool> justify = {};
    std::optional<Length> leading = {}, spacing = {};
    std::optional<FirstLineIndent> first_line_indent = {};
    std::optional<Length> hanging_indent = {};
    std::optional<bool> sticky = {}; // stays on the page of what follows it
};

struct BlockSettings {
    std::optional<Relative> width = {}, height = {}; // empty: automatic
    std::optional<Length> above = {}, below = {}, spacing = {}; // `spacing` already stands in the two others
    Sides<Relative> inset = {};
    std::optional<Color> fill = {};
    Sides<StrokeSetting> stroke = {};
    std::optional<bool> breakable = {}; // true when empty
    std::optional<bool> sticky = {};
    std::optional<bool> whole_lines = {}; // it takes up whole lines of the text around it
};

struct AlignSettings {
    Alignment alignment = {};
};

struct Margins {
    std::optional<Relative> top = {}, bottom = {}, inside = {}, outside = {};
};

struct PageSettings { // layout keeps them: they hold from the next page on
    std::optional<Length> width = {}, height = {};
    std::optional<Margins> margin = {};
    std::optional<Alignment> binding = {};
    std::optional<std::optional<Color>> fill = {}; // the inner one is empty for none
    std::optional<Content> header = {}, footer = {}; // empty content: none
    std::optional<std::string> numbering = {}; // an empty pattern: none
    std::optional<Length> grid = {}; // from baseline to baseline: facing pages shall end on the same line of it …
    std::optional<std::int64_t> last_lines = {}; // … and the last page before a break hold so many
    std::optional<bool> level_notes = {}; // notes end on the last line of the grid, not at the very foot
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
