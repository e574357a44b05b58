// Characters of UTF-8 text and what Unicode says of them. A character is a Unicode scalar value. Bytes that are not
// UTF-8 read as U+FFFD. No function here looks at the locale.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

namespace folvane {

// Reads the character at byte `at` and moves `at` behind it.
char32_t next_character(std::string_view text, std::size_t& at);
// Reads the character that ends before byte `at` and moves `at` to its start.
char32_t previous_character(std::string_view text, std::size_t& at);
void append_character(std::string& text, char32_t character);

std::u32string characters_of(std::string_view text);
std::string text_of(std::u32string_view characters);
std::size_t character_count(std::string_view text);

bool is_utf8(std::string_view text);
std::string valid_utf8(std::string_view text); // bad bytes become U+FFFD
std::u16string utf16_of(std::string_view text);

bool is_white_space(char32_t character); // the Unicode property White_Space
bool is_letter(char32_t character); // Alphabetic
bool is_number(char32_t character); // Nd, Nl, No
bool is_letter_or_digit(char32_t character);
bool is_upper_case(char32_t character);
bool is_lower_case(char32_t character);
bool is_punctuation(char32_t character); // the general categories P and S
bool is_control(char32_t character); // Cc

// Full mappings: "ß" becomes "SS". A language plays a part only where it is named: Turkish makes "İ" of "i".
std::string lower_case(std::string_view text);
std::string upper_case(std::string_view text, std::string_view language = "");
std::string fold_case(std::string_view text);

// What a reader takes for one character, accents and joined emoji included.
std::vector<std::string_view> graphemes_of(std::string_view text);

}
