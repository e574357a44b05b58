// What the style sheet of a document says of its paragraphs and runs. A sheet that is malformed counts as far as it can be read.
#pragma once

#include "folvane/import/docx/package.hpp"

#include <cstdint>
#include <optional>
#include <set>
#include <string>
#include <string_view>

namespace folvane::import::docx {

struct Look { // of words; none: nothing is said
    std::optional<bool> bold = {}, italic = {}, hidden = {};
    std::optional<std::uint32_t> size = {}; // in half points

    Look over(Look const& below) const;
};

struct StyleEntry {
    std::optional<std::string> name = {}; // in lower case
    std::optional<std::uint32_t> outline_level = {};
    std::optional<std::string> based_on = {};
    Look look = {};
    std::optional<bool> is_centred = {}, opens_page = {};
    std::optional<std::string> numbering = {};
    std::optional<std::uint32_t> list_level = {};
};

struct StyleSheet {
    ById<StyleEntry> styles = {};
    std::string usual_paragraph = {}; // the style of paragraphs that name none
    std::optional<std::uint32_t> usual_size = {};
    std::string language = {}; // as a tag: "de-AT"
};
StyleSheet read_styles(std::string_view xml);

// A paragraph style with what it takes from the styles that it is based on.
struct ParagraphStyle {
    std::optional<std::uint8_t> heading_level = {};
    Look look = {};
    bool is_centred = false, opens_page = false;
    std::optional<std::string> numbering = {};
    std::uint32_t list_level = 0;
    bool inherits_heading = false; // its level is that of the style below
    bool is_title = false, is_subtitle = false; // Word's "Title" and "Subtitle"
};
class ParagraphStyles {
public:
    ParagraphStyles() = default;
    explicit ParagraphStyles(StyleSheet const& sheet);

    ParagraphStyle const& of(std::optional<std::string> const& id) const;

private:
    ById<ParagraphStyle> styles_;
    ParagraphStyle usual_;
};

std::set<std::string> quote_styles(ById<StyleEntry> const& styles);
ById<Look> run_styles(ById<StyleEntry> const& styles); // those that make words bold, italic or hidden

// The styles "List Bullet" and "List Number" make lists even where the sheet names no numbering for them.
inline constexpr std::string_view bullet_list = "list bullet", numbered_list = "list number";

}
