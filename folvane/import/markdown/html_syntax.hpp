// Raw HTML in a chapter: where a tag or a comment ends, and which lines open a block of it.
#pragma once

#include <array>
#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::import::markdown {

// Finds tags, comments and the like in one text. It remembers which of them never close, so that a text of nothing but
// "<!--" is searched only once.
class HtmlScan {
public:
    explicit HtmlScan(std::string_view text)
        : text_(text)
    {
    }
    std::optional<std::size_t> end_of(std::size_t start); // of the piece of HTML that starts at this "<"

private:
    std::optional<std::size_t> end_of_bracketed(std::size_t start);

    std::string_view text_;
    std::array<bool, 4> never_closes_ = {};
};

// Seven kinds of lines open a block, each with its own end.
enum class HtmlBlockKind {
    Verbatim, // <pre>, <script>, <style>, <textarea>
    Comment,
    Instruction,
    Declaration,
    CharacterData,
    BlockTag,
    LoneTag, // any other tag that fills its line. It cannot interrupt a paragraph.
};
std::optional<HtmlBlockKind> html_block_start(std::string_view line); // from its first visible character
bool ends_at_blank_line(HtmlBlockKind kind);
bool ends_html_block(HtmlBlockKind kind, std::string_view line); // for those that do not end at a blank line

std::string tag_name(std::string_view html); // in lower case, also of a closing tag; empty for a comment
std::string attribute_of(std::string_view tag, std::string_view name); // empty when it has none
constexpr bool is_page_break(std::string_view html) { return html.contains("page break"); }

// What a block of HTML has to read. Tags of blocks and empty lines part it into paragraphs; comments, styles and scripts go.
struct HtmlParagraph {
    std::string text = {}; // with the tags that stand within a line, and without indentation
    std::size_t first_line = 0, end_line = 0; // in the block
    bool is_page_break = false;
};
std::vector<HtmlParagraph> paragraphs_of_html(std::string_view text);

}
