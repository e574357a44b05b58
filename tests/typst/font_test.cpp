/*
 * Checks how a font file is read into a face, and how a book of faces picks one. The first test
 * reads a face from the bytes of a file; the others ask a book by family and style or by letter,
 * and get an index into its faces or nothing.
 */
#include "tests/typst/small_world.hpp"

#include <gtest/gtest.h>

namespace folvane::typst {

namespace {

std::string described(std::optional<std::size_t> face)
{
    if (!face)
        return "none";
    // The index counts in the faces of this one book, so only what its own find gave may be passed
    // in.
    auto const& [family, style, coverage, monospaced] = carried_faces().book.faces()[*face];
    return family + " " + std::to_string(style.weight) + (style.italic ? " italic" : "");
}

}

TEST(Font, ReadsWhatAFaceSaysOfItself)
{
    auto const file = std::make_shared<std::string const>(*carried_file("fonts/libertinus-serif/LibertinusSerif-SemiboldItalic.otf"));
    auto const font = read_font(file, 0);
    ASSERT_TRUE(font);
    EXPECT_EQ(font->info.family, "Libertinus Serif");
    EXPECT_EQ(font->info.style, (FontStyle { true, 600, 1 }));
    EXPECT_EQ(font->units_per_em, 1000);

    EXPECT_FALSE(read_font(file, 1)) << "the file has one face";
    EXPECT_FALSE(read_font(std::make_shared<std::string const>("This is no font."), 0));
}

TEST(Font, BookGivesTheNearestFace)
{
    struct Case {
        std::string_view why, family;
        FontStyle style;
        std::string_view face;
    };
    // Medium, 500, is 100 away from 400 but 200 from 700, hence the face of 400.
    constexpr Case cases[] = {
        { "letter case plays no part", "tex gyre PAGELLA", {}, "TeX Gyre Pagella 400" },
        { "medium lies nearer to regular than to bold", "TeX Gyre Pagella", { false, 500 }, "TeX Gyre Pagella 400" },
        { "slant comes before weight", "TeX Gyre Pagella", { true, 900 }, "TeX Gyre Pagella 700 italic" },
        { "a family without italics", "Cinzel", { true, 400 }, "Cinzel 400" },
        { "an unknown family", "Zapf Dingbats", {}, "none" },
    };
    for (auto const& [why, family, style, face] : cases)
        EXPECT_EQ(described(carried_faces().book.find(family, style)), face) << why;
}

TEST(Font, FirstOfEqualFacesWins)
{
    auto const letters = std::vector<std::pair<char32_t, char32_t>> { { U'A', U'Z' } };
    // For “Z”, face 0 drops out as it covers nothing and face 1 as it is monospaced; 2 and 3 serve
    // equally, and the earlier one wins.
    FontBook const book({ { "Own", {}, {}, false }, { "Code", {}, letters, true }, { "Own", {}, letters, false }, { "Other", {}, letters, false } });
    EXPECT_EQ(book.find("own", {}), 0u);
    EXPECT_EQ(book.find_for(U'Z', {}), 2u) << "not in the face for code, though it stands first";
    EXPECT_EQ(book.find_for(U'a', {}), std::nullopt);
}

}
