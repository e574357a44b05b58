/*
 * Reads the number out of section titles in many languages. told calls read and flattens its
 * result into a short line such as "chapter 3: Der Brief", so that titles and results can be
 * compared as strings. Words like "Kapitel" are read even with "en" as the language. The second
 * test holds words that count only in their own language, whether that is passed to read or set
 * around the call by an InTextOf object.
 */
#include "folvane/title_number.hpp"

#include <gtest/gtest.h>
#include <string>

namespace folvane::title_number {
namespace {

// "chapter 3: Der Brief"; "~" for the words where no mark parts them from the number.
std::string told(std::string_view title, std::string_view language)
{
    // Indexed by the value of counts, so the order has to follow that enumeration. The empty entry
    // is for a bare number: "IV." gives "4".
    constexpr std::string_view counted[] = { "chapter ", "part ", "book ", "" };
    auto const read_number = read(title, language);
    if (!read_number)
        return "-";
    auto const& [counts, number, words, is_parted] = *read_number;
    // "Chapter 3 The Storm" gives "chapter 3~ The Storm"; with a dash before the words there would
    // be a colon. Without words neither mark is written, so "PART II." is just "part 2".
    return std::string(counted[static_cast<std::size_t>(counts)]) + std::to_string(number)
        + (words.empty() ? "" : (is_parted ? ": " : "~ ") + std::string(words));
}

TEST(TitleNumber, IsReadHoweverItIsWritten)
{
    struct Case {
        std::string_view title, number, language = "en";
    };
    // A bare number word needs its language: "Sieben" is 7 in "de-AT" but nothing in "en", though
    // "Kapitel Einundzwanzig" is read under "en".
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
        { "Część druga", "part 2" },
        { "Rozdział dwudziesty pierwszy", "chapter 21" },
        { "Druhá kapitola", "chapter 2" },
        { "Kapitola dvaadvacátá", "chapter 22" },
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

TEST(TitleNumber, IsReadBehindSomeWordsOnlyInTextsOfTheirLanguage)
{
    struct Case {
        std::string_view language, title, number;
    };
    constexpr Case cases[] = {
        { "ro", "Capitolul al XII-lea: Barca", "chapter 12: Barca" },
        { "ro", "PARTEA INTAI", "part 1" },
        { "ro", "Partea a doua", "part 2" },
        { "ro", "Capitolul al șaisprezecelea", "chapter 16" },
        { "ro-MD", "Capitolul şapte", "chapter 7" },
        { "hu", "Első fejezet", "chapter 1" },
        { "hu", "Második rész", "part 2" },
        { "tr", "BİRİNCİ KISIM", "part 1" },
        { "tr", "On Altıncı Bölüm", "chapter 16" },
        { "el", "ΚΕΦΑΛΑΙΟ ΠΡΩΤΟ", "chapter 1" },
        { "el", "Μέρος ΣΤ΄", "part 6" },
        { "el", "Κεφάλαιο Όγδοο", "chapter 8" },
        { "el", "Κεφάλαιο 8 Η Θάλασσα", "chapter 8~ Η Θάλασσα" },
        { "uk", "Розділ п’ятий", "chapter 5" },
        { "uk", "Розділ ІХ", "chapter 9" }, // in Cyrillic letters
        { "hr", "Drugi dio", "part 2" },
        { "hr", "Dvadeset treće poglavlje", "chapter 23" },
        { "sk", "ČASŤ DRUHÁ", "part 2" },
        { "sl", "Enaindvajseto poglavje", "chapter 21" },
        { "sr", "Глава двадесет прва", "chapter 21" },
        { "sr-Latn", "Prvi deo", "part 1" },
        { "bg", "Глава единадесета", "chapter 11" },
        { "fi", "Ensimmäinen luku", "chapter 1" },
        { "ca", "Capítol primer", "chapter 1" },
        { "ca", "Capítol vint-i-unè", "chapter 21" },
        { "sv", "Första delen", "part 1" },
    };
    for (auto const& [language, title, number] : cases) {
        EXPECT_EQ(told(title, language), number) << title;
        // The same title in a language that doesn't know its words, read before this round's
        // InTextOf exists.
        EXPECT_EQ(told(title, "it"), "-") << title;
        // Lives until the end of the loop's body, so the next line finds the number although it
        // passes "en". It needs a name: a temporary would be gone by then.
        InTextOf const text(language);
        EXPECT_EQ(told(title, "en"), number) << title;
    }
    // "Drugi dio" counts in Croatian above, but here no InTextOf is alive, and "Dio" is no word
    // for a part even before a digit.
    EXPECT_EQ(told("Dio 1", "en"), "-");

    // Titles that stay plain even in their own language, because the number can be an ordinary
    // word. "Partea a doua" is part 2, but with "zi" behind it nothing is read. "Κεφάλαιο 8 Η
    // Θάλασσα" has a number, but without the digit its "Η" is not taken for one.
    constexpr std::pair<std::string_view, std::string_view> words[] = {
        { "el", "ΜΕΡΟΣ ΜΕ ΘΕΑ" },
        { "el", "Κεφάλαιο Η Θάλασσα" },
        { "hr", "KNJIGA I MORE" },
        { "hu", "Egy könyv" },
        { "ro", "Partea a doua zi" },
        { "uk", "Том Сойєр" },
    };
    for (auto const& [language, title] : words) {
        InTextOf const text(language);
        EXPECT_EQ(told(title, "en"), "-") << title;
    }
}

}
}
