/*
 * Checks the list of carried font families and the rule that decides whether a font may be
 * embedded. The first test walks the families in their stored order and asks for files, permission
 * and features. The second patches single bytes of one carried font through font_with, so that a
 * real file can stand for many licenses and table versions.
 */
#include "base/text.hpp"
#include "folvane/render/carried_fonts.hpp"

#include <gtest/gtest.h>

namespace folvane::render {
namespace {

TEST(CarriedFonts, AreCompleteAndKnowTheirSmallCapitals)
{
    struct Case {
        std::string_view family;
        std::size_t files;
        bool small_capitals;
    };
    constexpr Case cases[] = {
        { "TeX Gyre Pagella", 4, true },
        { "EB Garamond", 4, true },
        { "Baskervville", 4, true },
        { "Vollkorn", 4, true },
        { "Zilla Slab", 4, true },
        { "XCharter", 4, true },
        { "Jost*", 4, false },
        { "Crimson Pro", 4, false },
        { "Cinzel", 2, false },
        { "Source Serif 4", 4, true },
        { "Source Sans 3", 4, true },
    };
    // The loop below reads both lists at the same index, so a difference in length has to stop the
    // test here.
    ASSERT_EQ(render::carried_families().size(), std::size(cases));
    for (std::size_t i = 0; i < std::size(cases); ++i) {
        auto const& [name, files, small_capitals] = cases[i];
        auto const& family = render::carried_families()[i];
        EXPECT_EQ(family.family, name);
        EXPECT_EQ(family.files.size(), files) << name;
        for (auto file : family.files)
            EXPECT_TRUE(render::check_font_embeddable(file, name)) << name;
        // The lower-case name must find the same family, while the answer stays optional: an
        // unknown family fails the comparison instead of passing as false.
        EXPECT_EQ(render::carried_font_has_feature(ascii_lower_case(name), "smcp"), small_capitals) << name;
        EXPECT_EQ(render::carried_font_has_feature(name, "kern"), true) << name;
    }
    // Names match whole: no shortened name, no added size and no leading space finds a family.
    for (auto name : { "Jost", "Garamond", "EB Garamond 12", " Cinzel", "" }) {
        EXPECT_EQ(render::carried_font(name), nullptr) << name;
        // An unknown family answers nullopt, which differs from false, the answer for a family
        // without the feature.
        EXPECT_EQ(render::carried_font_has_feature(name, "smcp"), std::nullopt) << name;
    }
}

// A carried font whose maker says something else about embedding.
std::string font_with(int version, int embedding)
{
    std::string font(render::carried_font("Cinzel")->files.front());
    // The first “OS/2” in the file is the tag in the table directory. Its entry holds four bytes
    // each of tag, checksum, offset and length, so the offset stands at bytes 8 to 11, highest
    // byte first.
    auto entry = font.find("OS/2");
    std::size_t table = 0;
    for (auto i = entry + 8; i < entry + 12; ++i)
        table = table << 8 | static_cast<unsigned char>(font[i]);
    // Just the low byte of the two-byte version is written, which is enough for the small versions
    // used here.
    font[table + 1] = static_cast<char>(version);
    // The license bits take two bytes at offset 8 of the table, high byte first: 0x302 becomes 3,
    // then 2.
    font[table + 8] = static_cast<char>(embedding >> 8);
    font[table + 9] = static_cast<char>(embedding);
    return font;
}

TEST(CarriedFonts, EmbeddingFollowsTheLicenseBits)
{
    // Before version 3 a value other than 0 needs the 4 or the 8 among its bits, so 1 and 3 are
    // refused and 6 passes. Since version 3 just a low digit of exactly 2 forbids: 3 passes, and
    // 0x302 fails because its upper bits don't count.
    struct Case {
        int embedding;
        bool before_version_3, since_version_3;
    };
    constexpr Case cases[] = {
        { 0, true, true },
        { 1, false, true },
        { 2, false, false },
        { 3, false, true },
        { 4, true, true },
        { 6, true, true },
        { 8, true, true },
        { 15, true, true },
        { 0x302, false, false },
    };
    for (auto const& [embedding, before, since] : cases) {
        EXPECT_EQ(render::check_font_embeddable(font_with(2, embedding), "a").has_value(), before) << embedding;
        EXPECT_EQ(render::check_font_embeddable(font_with(3, embedding), "a").has_value(), since) << embedding;
    }
    EXPECT_EQ(full_text(render::check_font_file_embeddable(font_with(4, 2), "fonts/a.ttf").error()),
        "fonts/a.ttf forbids embedding: its license bits say so, and putting it inside a book would breach the foundry's terms");

    // Version 4 with value 2 would be refused. Renaming the tag hides the table, and a font
    // without one may be embedded.
    auto bare = font_with(4, 2);
    bare.replace(bare.find("OS/2"), 4, "OS/3");
    EXPECT_TRUE(render::check_font_embeddable(bare, "a")) << "a font that says nothing";

    // The last of the three begins as a real font but is cut after 100 bytes, so a good start
    // alone must not be enough.
    for (auto no_font : { std::string("a text named like a font"), std::string(), font_with(4, 0).substr(0, 100) })
        EXPECT_TRUE(full_text(render::check_font_embeddable(no_font, "a").error()).starts_with("a: not a font this build can read: it "));
}

}
}
