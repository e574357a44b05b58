#include "folvane/title_number.hpp"

#include <gtest/gtest.h>
#include <string>

namespace folvane::title_number {
namespace {

// "chapter 3: Der Brief"; "~" for the words where no mark parts them from the number.
std::string told(std::string_view title, std::string_view language)
{
    constexpr std::string_view counted[] = { "chapter ", "part ", "book ", "" };
    auto const read_number = read(title, language);
    if (!read_number)
        return "-";
    auto const& [counts, number, words, is_parted] = *read_number;
    return std::string(counted[static_cast<std::size_t>(counts)]) + std::to_string(number)
        + (words.empty() ? "" : (is_parted ? ": " : "~ ") + std::string(words));
}

TEST(TitleNumber, IsReadHoweverItIsWritten)
{
    struct Case {
        std::string_view title, number, language = "en";
    };
    constexpr Case cases[] = {
        { "Chapter One", "chapter 1" },
        { " CHAPTER  12 ", "chapter 12" },
        { "Chapter Twenty-One: The Storm", "chapter 21: The Storm" },
        { "Chapter Twenty One", "chapter 21" },
        { "Chapter 1 – The Letter", "chapter 1: The Letter" },
        { "Chapter 3 The Storm", "chapter 3~ The Storm" },
        { "Chapter the First. In Which", "chapter 1: In Which" },
        { "PART II.", "part 2" },
        { "Book One", "book 1" },
        { "Kapitel 3", "chapter 3" },
        { "Kapitel Einundzwanzig", "chapter 21" },
        { "Erstes Kapitel", "chapter 1" },
        { "3. Kapitel: Der Brief", "chapter 3: Der Brief" },
        { "Chapitre premier", "chapter 1" },
        { "Segunda parte", "part 2" },
        { "BAB IV", "chapter 4" },
        { "Глава первая", "chapter 1" },
        { "פרק ג׳", "chapter 3" },
        { "First Part of the Way", "1~ Part of the Way" },
        { "Chapters of Accidents", "-" },
        { "Part I understood.", "part 1~ understood." },
        { "Partition", "-" },

        { "1", "1" },
        { "IV.", "4" },
        { "XIIII", "14" },
        { "Seven", "7" },
        { "Sieben", "7", "de-AT" },
        { "Sieben", "-" },
        { "2: Snow", "2: Snow" },
        { "II — Snow", "2: Snow" },
        { "One Fine Day", "1~ Fine Day" },
        { "Civil", "-" },
        { "Ill", "-" },
        { "12345", "-" },
        { "—", "-" },
        { "", "-" },
    };
    for (auto const& [title, number, language] : cases)
        EXPECT_EQ(told(title, language), number) << title;
}

}
}
