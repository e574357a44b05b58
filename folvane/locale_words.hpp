// The words and numbers of the pages that the program writes itself, in the book's language.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace folvane {

struct LocaleWords {
    std::string_view contents, copyright, dedication, chapter, part, book, prologue, epilogue, acknowledgments, about_the_author, also_by;
    std::string_view figure, table, notes;
    std::string_view between_names, before_last_name; // ", " and " and "
    std::string_view keep_reading; // with "{title}"
    std::string_view rights_statement;
    std::string_view copyright_line; // with "{year}" and "{author}"
    std::string_view fiction_notice, nonfiction_notice;
    std::string_view number_style; // stands in for "word", which only English has
};

LocaleWords const& locale_words(std::string_view language); // English for a language without words of its own

std::string_view number_style_for(std::string_view style, std::string_view language);

// Styles are "numeral", "word", "roman", "roman-lower", "hebrew", "arabic-indic" and "none". Every "{n}" of the format becomes the number.
std::string format_number(std::optional<std::uint32_t> number, std::string_view style, std::string_view format);
std::string number_in_words(std::uint32_t number); // "Twenty-one"; nothing for 0

}
