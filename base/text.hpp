// Small work on texts that several modules share. White space is the Unicode property.
#pragma once

#include <concepts>
#include <string>
#include <string_view>
#include <vector>

namespace folvane {

std::string_view trim(std::string_view text);
std::string_view trim_start(std::string_view text);
std::string_view trim_end(std::string_view text);

std::vector<std::string_view> words_of(std::string_view text); // what stands between white space
std::string collapse_whitespace(std::string_view text); // the words, joined by one space

// Letters and digits alone, in lower case: so the program compares passages that were typed and printed differently.
std::string letters_and_digits(std::string_view text);

std::vector<std::string_view> split(std::string_view text, std::string_view separator); // empty pieces count
std::vector<std::string_view> lines_of(std::string_view text); // without their ends; LF and CR LF

// Pieces of a text that ends with the call would point nowhere: "for (auto line : lines_of(read()))".
template <std::same_as<std::string> Text> void words_of(Text&& text) = delete;
template <std::same_as<std::string> Text> void split(Text&& text, std::string_view separator) = delete;
template <std::same_as<std::string> Text> void lines_of(Text&& text) = delete;

std::string join(std::vector<std::string> const& texts, std::string_view separator);
std::string replace_all(std::string_view text, std::string_view old_part, std::string_view new_part);

bool equals_ignoring_ascii_case(std::string_view left, std::string_view right);
std::string ascii_lower_case(std::string_view text);

// A text in double quotes with its quotes, backslashes and unseen characters escaped, as messages show it. Strings of a
// Typst source have a rule of their own: render::typst_gen::typst_string.
// An object and no function: a call with a std::string would reach std::quoted instead.
struct Quoted {
    std::string operator()(std::string_view text) const;
};
inline constexpr Quoted quoted;

}
