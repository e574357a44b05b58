/*
 * Checks the small functions that turn single values into text: strings and colours for Typst, the
 * decision whether a link target is allowed, and the names of sections, authors and series in
 * several languages. They are called directly, without generating a book; only the section names
 * need a design, which design_of builds from a few settings. The tests share no state, so each can
 * be read and changed alone.
 */
#include "tests/typst_gen/small_books.hpp"

namespace folvane::render::typst_gen {
namespace {

TEST(Texts, BecomeStrings)
{
    // Quotes and backslashes are escaped and a line break becomes a space, while braces and tabs
    // stay as they are.
    EXPECT_EQ(typst_string("“Say \"hi\\there\"\nnow” {}\t"), "\"“Say \\\"hi\\\\there\\\" now” {}\t\"");
    EXPECT_EQ(typst_string(""), "\"\"");
}

TEST(Texts, BecomeColours)
{
    struct Case {
        std::string_view colour, rgb, cmyk;
    };
    // #8a6a3d is 138, 106, 61: black is 1 - 138/255 = 45.9%, magenta 1 - 106/138 = 23.2% and
    // yellow 1 - 61/138 = 55.8%. An alpha pair is dropped in CMYK. Equal channels become luma, 5a
    // giving 90, and the nearly black #1a1613 becomes plain black. A luma() with code inside is
    // quoted within rgb(), so that Typst reads a string and does not run it.
    constexpr Case cases[] = {
        { "#8a6a3d", R"(rgb("#8a6a3d"))", "cmyk(0.0%, 23.2%, 55.8%, 45.9%)" },
        { "#8a6a3d80", R"(rgb("#8a6a3d80"))", "cmyk(0.0%, 23.2%, 55.8%, 45.9%)" },
        { "#ff0000", R"(rgb("#ff0000"))", "cmyk(0.0%, 100.0%, 100.0%, 0.0%)" },
        { " #fff", R"(rgb("#fff"))", "luma(255)" },
        { "#000", R"(rgb("#000"))", "luma(0)" },
        { "#5a5a5a", R"(rgb("#5a5a5a"))", "luma(90)" },
        { "#1a1613", R"(rgb("#1a1613"))", "luma(0)" },
        { "#12345", R"(rgb("#12345"))", R"(rgb("#12345"))" },
        { "red", R"(rgb("red"))", R"(rgb("red"))" },
        { "cmyk(0%, 0%, 0%, 100%)", "cmyk(0%, 0%, 0%, 100%)", "cmyk(0%, 0%, 0%, 100%)" },
        { "  luma(40)  ", "luma(40)", "luma(40)" },
        { "luma(40) + f()", "rgb(\"luma(40) + f()\")", "rgb(\"luma(40) + f()\")" },
        { "luma(read('x'))", "rgb(\"luma(read('x'))\")", "rgb(\"luma(read('x'))\")" },
    };
    for (auto const& [colour, rgb, cmyk] : cases) {
        EXPECT_EQ(typst_colour(colour), rgb);
        EXPECT_EQ(typst_colour(colour, Colours::Cmyk), cmyk);
    }
}

TEST(Texts, BecomeLinksOnlyWhereTheyLeadToPages)
{
    for (auto target : { "HTTPS://example.org", " http://a.b ", "mailto:a@b.c", "tel:1", "#top" })
        EXPECT_TRUE(ir::link_allowed(target)) << target;
    // Refused are other schemes, relative paths, control characters or odd blanks in the scheme,
    // and an allowed scheme with nothing usable behind it.
    for (auto target : { "ftp://a", "file:///etc/passwd", "data:x", "c:\\x", "java\nscript:alert(1)", "\u00a0javascript:x", "x-y.z+1:a", "", "mailto:",
             "../x.html", "calc.exe", "\\\\evil\\share\\x", "//evil.example/x", "http:\\\\evil", "http:///etc" })
        EXPECT_FALSE(ir::link_allowed(target)) << target;
}

TEST(Names, OfSectionsFollowDesignAndLanguage)
{
    struct Case {
        std::string_view why, language, toml, kind;
        std::optional<std::uint32_t> number;
        std::optional<std::string> title;
        NumberLabel number_label;
        std::string_view contents_label;
    };
    std::optional<std::string> const none;
    // The first half of a number label follows the design's format, the second adds the word for
    // the kind where the format lacks it. So ' {n} ' gives " 3 " and "Teil  3 ", with two blanks
    // after the word. "Part {n}" is translated, but any other wording stays untouched. A title
    // equal to the number, whatever its case, is listed once.
    Case const cases[] = {
        { "a plain part", "de", "", "part", 3, none, { "3", "Teil 3" }, "Teil 3" },
        { "the style's English format", "de", "part.number_format = 'Part {n}'", "part", 3, none, { "Teil 3", "Teil 3" }, "Teil 3" },
        { "a format of the author's own", "de", "part.number_format = 'Part the {n}'", "part", 3, none, { "Part the 3", "Part the 3" }, "Part the 3" },
        { "blanks around it", "de", "part.number_format = ' {n} '", "part", 3, none, { " 3 ", "Teil  3 " }, "Teil  3 " },
        { "with a title", "en", "part.number_style = 'roman'", "part", 2, "The Return", { "II", "Part II" }, "Part II: The Return" },
        { "a member book", "fr", "book.number_style = 'roman'", "book", 2, none, { "II", "Livre II" }, "Livre II" },
        { "a chapter has no word", "en", "chapter.number_style = 'word'", "chapter", 1, "the storm", { "One", "One" }, "the storm" },
        { "a title that repeats it", "en", "chapter.number_style = 'word'", "chapter", 1, "ONE", { "One", "One" }, "One" },
        { "words only in English", "he", "chapter.number_style = 'word'", "chapter", 21, none, { "כא", "כא" }, "כא" },
        { "no number, no title", "en", "", "chapter", {}, none, {}, "Untitled" },
        { "numbers switched off", "en", "chapter.number_style = 'none'\nchapter.number_format = 'Chapter {n}'", "epilogue", 4, "After", {}, "After" },
    };
    for (auto const& [why, language, toml, kind, number, title, number_label, contents] : cases) {
        auto const design = design_of(toml);
        ir::Section const section { .id = "x", .kind = ir::SectionKind(kind), .title = title, .number = number };
        EXPECT_EQ(section_number_label(language, design, section), number_label) << why;
        EXPECT_EQ(contents_label(language, design, section), contents) << why;
    }
    // A section can carry a number and still be unnumbered; the flag wins.
    EXPECT_EQ(section_number_label("en", design_of(""), { .id = "x", .number = 1, .numbered = false }), NumberLabel {});
}

TEST(Names, OfAuthorsMakeOnePhrase)
{
    EXPECT_EQ(ir::author_line({ .title = "", .author = "A" }), "A");
    // The list of authors takes precedence over the single author.
    EXPECT_EQ(ir::author_line({ .title = "", .author = "X", .authors = { "A" } }), "A");
    EXPECT_EQ(ir::author_line({ .title = "", .authors = { "A", "B" } }), "A and B");
    EXPECT_EQ(ir::author_line({ .title = "", .authors = { "A", "B", "C" } }), "A, B and C");
    EXPECT_EQ(ir::author_line({ .title = "", .authors = { "A", "B", "C" }, .language = "de" }), "A, B und C");
    // A regional language such as de-CH uses the words of its main language.
    EXPECT_EQ(ir::series_line({ .title = "", .series = "Moorland", .series_index = 2, .language = "de-CH" }), "Moorland Buch 2");
}

}
}
