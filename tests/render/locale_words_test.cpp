/*
 * Checks how a part of a book is named and numbered in different languages. locale_words picks the
 * word, number_style_for turns the wanted style into one the language has, and format_number
 * writes the number into a template.
 */
#include "folvane/locale_words.hpp"

#include <gtest/gtest.h>

namespace folvane::render::typst_gen {
namespace {

TEST(LocaleWords, FollowTheLanguage)
{
    // Tags are matched without regard to case, region or kind of separator: “DE_ch” is German, and
    // “iw” is the older code for “he”. Italian and Greek fall back to the English word, but not to
    // spelled-out numbers.
    struct Case {
        std::string_view language, part, number;
    };
    constexpr Case cases[] = {
        { "en-GB", "Part", "Twenty-one" },
        { "", "Part", "Twenty-one" },
        { "english", "Part", "Twenty-one" },
        { "it", "Part", "21" },
        { "el-GR", "Part", "21" },
        { "DE_ch", "Teil", "21" },
        { "fr", "Partie", "21" },
        { "es-MX", "Parte", "21" },
        { "ar", "\u0627\u0644\u062C\u0632\u0621", "\u0662\u0661" },
        { "iw-IL", "\u05D7\u05DC\u05E7", "\u05DB\u05D0" },
        { "he", "\u05D7\u05DC\u05E7", "\u05DB\u05D0" },
    };
    for (auto const& [language, part, number] : cases) {
        EXPECT_EQ(locale_words(language).part, part) << language;
        // Each language is asked for words. Where they aren't spelled out, the same 21 comes back
        // in digits or letters of that language.
        EXPECT_EQ(format_number(21, number_style_for("word", language), "{n}"), number) << language;
    }
    // A style other than “word” passes through unchanged, whatever the language.
    EXPECT_EQ(number_style_for("roman", "de"), "roman");
}

TEST(LocaleWords, WriteNumbers)
{
    // A missing number or the style “none” empties the whole text, while a 0 in roman or words
    // empties just its place in the template. In Hebrew 15 and 16 are 9 + 6 and 9 + 7, not 10 and
    // a digit, and 1000 is 400 + 400 + 100 + 100.
    struct Case {
        std::optional<std::uint32_t> number;
        std::string_view style, format, text;
    };
    constexpr Case cases[] = {
        { 0, "roman", "Part {n}", "Part " },
        { 1994, "roman", "{n}", "MCMXCIV" },
        { 14, "roman-lower", "Canto {n}", "Canto xiv" },
        { 4000, "roman", "{n}", "MMMM" },
        { 7, "other", "{n} of {n}", "7 of 7" },
        { 7, "word", "Day", "Day" },
        { 7, "none", "Day", "" },
        { {}, "numeral", "Day", "" },
        { 0, "hebrew", "{n}", "0" },
        { 15, "hebrew", "{n}", "טו" },
        { 16, "hebrew", "{n}", "טז" },
        { 17, "hebrew", "{n}", "יז" },
        { 115, "hebrew", "{n}", "קטו" },
        { 121, "hebrew", "{n}", "קכא" },
        { 1000, "hebrew", "{n}", "תתקק" },
        { 0, "word", "{n}", "" },
        { 40, "word", "{n}", "Forty" },
        { 101, "word", "{n}", "One Hundred One" },
        { 342, "word", "{n}", "Three Hundred Forty-two" },
        { 1000, "word", "{n}", "One Thousand" },
        { 21001, "word", "{n}", "Twenty-one Thousand One" },
    };
    for (auto const& [number, style, format, text] : cases)
        EXPECT_EQ(format_number(number, style, format), text);
}

}
}
