// A paragraph as Word has it: runs, each in one format, and a few properties.
#pragma once

#include "folvane/ir.hpp"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::import::docx {

struct RunFormat {
    struct Switches {
        bool bold = false, italic = false, small_capitals = false, underline = false, strike = false, superscript = false, subscript = false;
        bool operator==(Switches const&) const = default;
    };

    Switches on = {};
    std::optional<std::uint32_t> size = {}; // in half points
};

struct FormatGroup {
    RunFormat format;
    ir::Inlines inlines = {};
};

struct Prominence { // of a paragraph's words, as far as its runs tell
    std::optional<std::uint32_t> size = {}; // the largest
    bool has_text = false;
    bool all_bold = false;

    void count(std::string_view text, RunFormat const& format);
};

struct WordParagraph {
    std::vector<FormatGroup> groups = {};
    std::optional<std::string> style = {}, numbering = {};
    Prominence prominence = {};
    bool rule = false; // a horizontal one
    bool line_above = false, line_below = false, is_boxed = false; // its borders
    bool break_before = false, break_after = false; // of the page
    std::optional<std::uint32_t> outline_level = {}, list_level = {}; // counted from 0
    std::optional<bool> is_centred = {}, opens_page = {};
    std::uint32_t space_above = 0;
    std::size_t next_section = 0; // the one that begins behind this paragraph, counted from 1
    bool section_opens_page = false; // the one that ends with this paragraph
    std::vector<std::string> pictures_beside = {}; // that its text runs around
};

// What may give a title away: how a paragraph looks, and what lies between it and the one before.
struct Standing {
    std::uint32_t size = 0; // in half points; 0 when nothing is known
    bool is_bold = false, is_centred = false, opens_page = false;
    std::size_t opens_section = 0; // so counted, if it is the first in one
    std::uint32_t blank_lines = 0; // above it
    bool has_style = false; // of a heading
    bool has_only_level = false; // in Word's outline, which shows nowhere in the text
    std::string own_heading_style = {}; // the author's, made from one of Word's
    bool has_title_style = false; // Word's "Title", no heading by itself
    bool has_subtitle_style = false;
    bool is_code = false; // by its style
    bool line_above = false, line_below = false; // drawn from margin to margin
    std::uint32_t space_above = 0; // in twentieths of a point, where the paragraph itself says it
    std::string list_sign = {}; // of the list that it begins: "•"
    bool is_item = false; // of a list whose numbers don't count on, in a Markdown file
    bool is_in_group = false; // of several lines in a text file, where an empty line parts most paragraphs
};

void push_inline(std::vector<FormatGroup>& groups, RunFormat const& format, ir::Inline run);

// Some authors end their paragraphs with two line breaks. Gives at least one.
std::vector<WordParagraph> cut_at_blank_lines(WordParagraph paragraph);

ir::Inlines styled_inlines(std::vector<FormatGroup> groups);
bool trim_inlines(ir::Inlines& inlines); // outside of styles; tells whether there was anything to trim

}
