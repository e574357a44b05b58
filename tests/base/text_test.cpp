/*
 * Checks the text functions from the bottom up: UTF-8 decoding, classes and case of characters,
 * graphemes, then trimming, splitting and quoting, and last the direction of a language. Most
 * tests are tables or short calls with literal results. The inputs lean towards the edges: broken
 * bytes, empty text, and characters beyond ASCII.
 */
#include "base/language.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"

#include <gtest/gtest.h>

namespace folvane {
namespace {

TEST(Unicode, ReadsCharactersBothWays)
{
    struct Case {
        std::string_view why, text;
        std::u32string_view characters;
    };
    // A character cut off counts as one bad character however many of its bytes are there: E2 80
    // gives one U+FFFD. Bytes that can begin nothing count singly, so ED A0 80 gives three. The
    // literals are broken before "b" because a hex escape would take it as another digit.
    constexpr Case cases[] = {
        { "one to four bytes", "aé—😀", U"aé—😀" },
        { "a byte that never begins a character", "a\xFF"
                                                  "b",
            U"a\uFFFDb" },
        { "a character cut off by the next", "\xE2\x80"
                                             "b",
            U"\uFFFDb" },
        { "a character cut off by the end", "b\xF0\x9F", U"b\uFFFD" },
        { "a surrogate is no character: each byte is bad", "\xED\xA0\x80", U"\uFFFD\uFFFD\uFFFD" },
        { "five bytes behind each other, all bad", "é\x80\x80\x80\x80\x80", U"é\uFFFD\uFFFD\uFFFD\uFFFD\uFFFD" },
    };
    for (auto const& [why, text, characters] : cases) {
        EXPECT_EQ(characters_of(text), characters) << why;
        EXPECT_EQ(character_count(text), characters.size()) << why;
        EXPECT_EQ(valid_utf8(text), text_of(characters)) << why;
        // This holds because no row has a real U+FFFD in its text.
        EXPECT_EQ(is_utf8(text), characters.find(U'\uFFFD') == characters.npos) << why;
        std::u32string backwards;
        // previous_character moves the position back itself, so the loop has no step. Reading from
        // the end must find the same borders as reading from the start, also among bad bytes.
        for (auto at = text.size(); at > 0;)
            backwards.insert(backwards.begin(), previous_character(text, at));
        EXPECT_EQ(backwards, characters) << why;
    }
    EXPECT_EQ(utf16_of("é😀"), u"é😀");
}

TEST(Unicode, KnowsTheClassesOfCharacters)
{
    // The loop also meets the zero that ends the literal, which must not count as white space.
    for (auto blank : U"\t\v\u0085\u00A0\u1680\u2009\u2028\u202F\u3000 ")
        EXPECT_EQ(is_white_space(blank), blank != 0) << std::hex << static_cast<unsigned>(blank);
    for (auto other : { U'\u001C', U'\u200B', U'\u2060', U'\uFEFF' })
        EXPECT_FALSE(is_white_space(other)) << std::hex << static_cast<unsigned>(other);
    EXPECT_TRUE(is_letter(U'ß') && is_letter(U'א') && is_letter(U'Ⓐ') && !is_letter(U'7') && !is_letter(U'’'));
    EXPECT_TRUE(is_number(U'٣') && is_number(U'½') && is_number(U'Ⅳ') && !is_number(U'x'));
    EXPECT_TRUE(is_punctuation(U'—') && is_punctuation(U'$') && !is_punctuation(U' '));
    EXPECT_TRUE(is_control(U'\u0085') && !is_control(U'\u00AD'));
}

TEST(Unicode, MapsCaseInFullAndForALanguageOnlyWhereAsked)
{
    // One letter may become two, so the result can be longer than the text.
    EXPECT_EQ(upper_case("Straße"), "STRASSE");
    // Without a language, i becomes a plain I; Turkish keeps its dot, and Greek drops the accent
    // in capitals.
    EXPECT_EQ(upper_case("Gizli Işık, Έλλη"), "GIZLI IŞIK, ΈΛΛΗ");
    EXPECT_EQ(upper_case("Gizli Işık", "tr"), "GİZLİ IŞIK");
    EXPECT_EQ(upper_case("Έλλη", "el"), "ΕΛΛΗ");
    // A sigma at the end of a word has a form of its own, so lowering has to look at the
    // neighbours.
    EXPECT_EQ(lower_case("TITLE ΟΔΌΣ"), "title οδός");
    EXPECT_EQ(fold_case("Maß"), "mass");
}

TEST(Unicode, KeepsWhatReadersTakeForOneCharacterTogether)
{
    // The woman, the joiner and the laptop are three characters but one sign to a reader, and a
    // line end of two characters stays whole.
    EXPECT_EQ(graphemes_of("e\u0301a👩‍💻\r\n"), (std::vector<std::string_view> { "e\u0301", "a", "👩‍💻", "\r\n" }));
    EXPECT_TRUE(graphemes_of("").empty());
}

TEST(Text, TrimsAndCollapsesWhiteSpace)
{
    struct Case {
        std::string_view text, trimmed, collapsed;
    };
    // Trimming touches the ends only, while collapsing also makes each run inside one space. The
    // no-break space counts as white space in both.
    constexpr Case cases[] = {
        { "", "", "" },
        { " \u00A0\u3000\n", "", "" },
        { "\u2003one\t\ntwo\u00A0 é ", "one\t\ntwo\u00A0 é", "one two é" },
        { "é", "é", "é" },
    };
    for (auto const& [text, trimmed, collapsed] : cases) {
        EXPECT_EQ(trim(text), trimmed);
        EXPECT_EQ(collapse_whitespace(text), collapsed);
    }
    EXPECT_EQ(letters_and_digits("“Don’t,” she said — TWICE, 2×!"), "dontshesaidtwice2");
}

TEST(Text, CutsAndJoins)
{
    using Pieces = std::vector<std::string_view>;
    // split keeps an empty last piece, whereas lines_of below adds no line after a final line end.
    EXPECT_EQ(split("a, b, ", ", "), (Pieces { "a", "b", "" }));
    EXPECT_EQ(split("", ","), (Pieces { "" }));
    EXPECT_EQ(lines_of("one\r\n\ntwo\n"), (Pieces { "one", "", "two" }));
    EXPECT_EQ(lines_of("\r"), (Pieces { "\r" }));
    EXPECT_EQ(lines_of(""), Pieces {});
    EXPECT_EQ(join({ "", "a", "b" }, "-"), "-a-b");
    EXPECT_EQ(replace_all("--a--", "--", "—"), "—a—");
    // An empty search text would match everywhere, so it leaves the text alone.
    EXPECT_EQ(replace_all("abc", "", "x"), "abc");
    EXPECT_TRUE(equals_ignoring_ascii_case("Utf-8", "uTF-8"));
    EXPECT_FALSE(equals_ignoring_ascii_case("É", "é"));
}

TEST(Text, QuotesForMessages)
{
    EXPECT_EQ(quoted("a\\b \"c\"\t\r\n’é"), R"("a\\b \"c\"\t\r\n’é")");
    // The length is given because the text begins with a zero byte: 1 + 1 + 2 + 3 + 3 = 10 bytes.
    EXPECT_EQ(quoted(std::string_view("\0\x1B\u00A0\u200B\uFEFF", 10)), R"("\0\u{1b}\u{a0}\u{200b}\u{feff}")");
}

TEST(Language, KnowsWhichWayATextRuns)
{
    // Only the part before the first hyphen or underscore decides, in either case; "iw" is the old
    // code for Hebrew.
    for (auto tag : { "he-IL", "AR", "ckb_IQ", "iw" })
        EXPECT_TRUE(is_right_to_left(tag)) << tag;
    for (auto tag : { "en", "", "heb", "-he" })
        EXPECT_FALSE(is_right_to_left(tag)) << tag;
    EXPECT_EQ(primary_subtag("EN-gb"), "en");
}

}
}
