// What the guesses ask of a paragraph, and how they make a heading of it.
#pragma once

#include "folvane/ir.hpp"
#include "folvane/title_number.hpp"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace folvane::import::docx {

std::optional<std::string> paragraph_text(ir::Block const& block); // trimmed; none when it is no paragraph
ir::Block const* lone_item(ir::Block const& block); // Word makes a list of "1. The Ferry" unasked; this is its paragraph
bool has_at_most_words(std::string_view text, std::size_t most);
bool ends_with_any(std::string_view text, std::u32string_view characters);
bool names_author(std::size_t position, std::uint64_t words_above, std::string_view text); // "by Tom Reed" below the book's title
std::string_view without_number_ending(std::string_view text); // "3." and "3)" are "3"
bool is_date(title_number::TitleNumber const& number); // "12. Mai 1944", with its page in a list

bool is_verse(ir::Blocks const& blocks, std::size_t first); // the chapter that begins there has nothing but short lines
std::size_t count_headings(ir::Blocks const& blocks);
void make_heading(ir::Block& paragraph, std::string id);
void make_paragraph(ir::Block& heading);

}
