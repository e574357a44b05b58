/*
 * Numbers small books and compares the outcome with a line of text. read_outline turns an outline
 * such as "part A | chapter" into a Book, number_sections then changes that book in place, and
 * numbers_of writes it back as a line like "1 1". The cases differ in their titles, in the
 * language of the book and in where the count begins anew.
 */
#include "base/text.hpp"
#include "folvane/ir.hpp"

#include <gtest/gtest.h>

namespace folvane::ir {
namespace {

// Sections as "kind title", apart from each other by "|"; "-" before the kind: not numbered, "^": without its title shown.
Book read_outline(std::string_view outline, std::string_view language)
{
    Book book = { { .title = "", .language = std::string(language) } };
    for (auto entry : split(outline, "|")) {
        entry = trim(entry);
        // Without a blank, find gives npos and the whole entry is the kind, so a bare "chapter" is
        // a chapter with no title.
        auto kind = entry.substr(0, entry.find(' '));
        auto section = new_chapter_section("");
        section.numbered = !kind.starts_with('-');
        section.show_title = !kind.starts_with('^');
        // One mark at most is cut off: "-chapter" becomes "chapter", but a second mark would stay
        // in the kind.
        section.kind = SectionKind(kind.substr(section.numbered && section.show_title ? 0 : 1));
        // The kind still has its mark here, so its size is where the blank stands. In "-chapter B"
        // that is 8, and the title begins at 9. For a bare "chapter", substr from beyond the end
        // would throw.
        if (kind.size() < entry.size())
            section.title = entry.substr(kind.size() + 1);
        book.sections.push_back(std::move(section));
    }
    return book;
}

// The numbers, in brackets where a section has one but no longer shows it.
std::string numbers_of(Book const& book)
{
    std::string numbers;
    for (auto const& section : book.sections) {
        auto number = section.number ? std::to_string(*section.number) : "-";
        // A number with numbered off means that the title tells it already: "chapter One" gives
        // "(1)". A section marked with "-" gives "-" unless its title counts, as in "-part Part
        // Two".
        numbers += (numbers.empty() ? "" : " ") + (section.number && !section.numbered ? "(" + number + ")" : number);
    }
    return numbers;
}

TEST(Numbering, CountsBooksPartsAndChapters)
{
    constexpr NumberingRestarts usual = {}, continuous = { .at_book = false }, in_parts = { .at_part = true };
    struct Case {
        std::string_view why, outline, numbers;
        // Stands before language, so the German cases have to spell out "usual" to reach that.
        NumberingRestarts restarts = usual;
        std::string_view language = "en";
    };
    // The number in brackets is the section's place in the count, not the one its title names:
    // "chapter 10 | chapter 9" gives "(1) (2)". A title without a number can be in brackets too
    // when those around it count, as "Interlude" after "chapter 5" is "(6)". Where only some
    // titles count, the plain ones keep a shown number, as "chapter Ash" does.
    constexpr Case cases[] = {
        { "front and back matter take none", "preface | chapter A | -chapter B | interlude | chapter C | epilogue", "- 1 - - 2 -" },
        { "chapters run on through parts", "part A | chapter | part B | chapter", "1 1 2 2" },
        { "or begin anew in each, numbered or not", "part A | chapter | chapter | -part B | chapter", "1 1 2 - 1", in_parts },
        { "members of a set begin anew", "book A | part | chapter | -book B | part | chapter | book C", "1 1 1 - 1 1 2" },
        { "or run on", "book A | part | chapter | book B | part | chapter", "1 1 1 2 2 2", continuous },

        { "titles that count", "chapter One | chapter Two | chapter Three", "(1) (2) (3)" },
        { "however few", "chapter 1 | chapter 2", "(1) (2)" },
        { "only some of them", "chapter Ash | chapter 2: Oak | chapter Elm | chapter 7: Yew | chapter Chapter Nine | chapter Fir", "1 (2) 3 4 (5) 6" },
        { "their words stay the author's", "chapter Chapter One | chapter Kapitel 2 – Der Brief | chapter Drittes Kapitel", "(1) (2) (3)" },
        { "words that only begin like a number", "chapter One Fine Day | chapter Two for the Road | chapter Home", "1 2 3" },
        { "Roman numerals", "chapter I | chapter II | chapter III | chapter IV: Return | chapter V | chapter VI | chapter VII | chapter VIII | chapter IX | chapter X", "(1) (2) (3) (4) (5) (6) (7) (8) (9) (10)" },
        { "one title between them", "chapter 1 | chapter 2 | chapter 3 | chapter 4 | chapter 5 | chapter Interlude | chapter 6 | chapter 7 | chapter 8 | chapter 9 | chapter 10", "(1) (2) (3) (4) (5) (6) (7) (8) (9) (10) (11)" },
        { "gaps between them", "chapter 1 | chapter 2 | chapter 3 | chapter 5 | chapter 6 | chapter 7 | chapter 9 | chapter 10 | chapter 11 | chapter 12", "(1) (2) (3) (4) (5) (6) (7) (8) (9) (10)" },
        { "each member counts for itself", "book A | chapter A | chapter B | chapter C | book B | chapter One | chapter Two | chapter Three", "1 1 2 3 2 (1) (2) (3)" },
        { "ways to write a number", "chapter 12. The Storm | chapter +13 | chapter XIV— | chapter Fifteen | chapter xvi. | chapter 17:-", "(1) (2) (3) (4) (5) (6)" },
        { "words that are letters of numerals", "chapter 152 | chapter Civil War | chapter 154", "(1) (2) (3)" },
        { "names that are numerals, too", "chapter Liv | chapter Ben | chapter Liv | chapter Ben | chapter Liv", "1 2 3 4 5" },
        { "the days of a diary", "chapter 1. Mai | chapter 2. Mai | chapter 17. Juni", "1 2 3", usual, "de" },
        { "a countdown", "chapter 3. The Ferry | chapter 2. Salt | chapter 1. Snow", "(1) (2) (3)" },
        { "each voice counts for itself", "chapter 1. Anna | chapter 1. Ben | chapter 2. Anna | chapter 2. May | chapter 3. Anna", "(1) (2) (3) (4) (5)" },
        { "each part has one chapter", "part A | chapter 1. Snow | part B | chapter 1. Salt", "1 (1) 2 (2)" },
        { "numbers that don't count on", "chapter 10 | chapter 9 | chapter 8 | chapter Seven | chapter 6.", "(1) (2) (3) (4) (5)" },
        { "what is no number", "chapter 0 | chapter Zero | chapter Chapter 3 | chapter 4th | chapter -5 | chapter … | chapter", "1 2 (3) 4 5 6 7" },
        { "Twenty-One", "chapter Twenty | chapter Twenty-One | chapter Twenty-two", "(1) (2) (3)" },

        { "a part whose title counts", "part One | -part Part Two | part Book iii | part Part Twenty-One | part Partition | part Part 61", "(1) (2) (3) (4) 5 (6)" },
        { "whose title isn't shown", "^part Part Two", "1" },
        { "in German", "part Teil 2 | part teil II | part Teil Zwei | part Part 2", "(1) (2) (3) (4)", usual, "de-AT" },
        { "a book's title counts", "book Book One | chapter", "(1) 1" },
    };
    for (auto const& [why, outline, numbers, restarts, language] : cases) {
        auto book = read_outline(outline, language);
        number_sections(book, restarts);
        // A failed case doesn't end the loop, so why tells which one it was.
        EXPECT_EQ(numbers_of(book), numbers) << why;
    }
}

}
}
