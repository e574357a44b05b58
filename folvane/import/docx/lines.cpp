#include "folvane/import/docx/lines.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"

#include <algorithm>

namespace folvane::import::docx {

std::optional<std::string> paragraph_text(ir::Block const& block)
{
    auto const* paragraph = std::get_if<ir::Para>(&block.kind);
    if (!paragraph)
        return std::nullopt;
    return std::string(trim(ir::plain_text(paragraph->c)));
}

// Most paragraphs are long, so it stops counting early.
bool has_at_most_words(std::string_view text, std::size_t most)
{
    std::size_t words = 0;
    bool is_in_word = false;
    for (std::size_t at = 0; at < text.size() && words <= most;) {
        auto const was_in_word = is_in_word;
        is_in_word = !is_white_space(next_character(text, at));
        if (is_in_word && !was_in_word)
            ++words;
    }
    return words <= most;
}

bool ends_with_any(std::string_view text, std::u32string_view characters)
{
    auto end = text.size();
    return !text.empty() && characters.contains(previous_character(text, end));
}

std::string_view without_number_ending(std::string_view text) { return text.substr(0, text.find_last_not_of(".)") + 1); }

std::size_t count_headings(ir::Blocks const& blocks)
{
    return static_cast<std::size_t>(std::ranges::count_if(blocks, [](auto const& block) { return std::holds_alternative<ir::Heading>(block.kind); }));
}

void make_heading(ir::Block& paragraph, std::string id)
{
    auto inlines = std::move(std::get<ir::Para>(paragraph.kind).c);
    paragraph.kind = ir::Heading { .c = std::move(inlines), .id = std::move(id) };
}

}
