// Raw HTML in a chapter: where a tag or a comment ends, and which lines open a block of it.
#pragma once

#include <array>
#include <cstddef>
#include <optional>
#include <string_view>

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

}
