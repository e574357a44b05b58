/*
 * Sets text in colour fonts and plain ones, exports it and checks what other programs make of the
 * PDF. pdftotext has to read the same characters back, emoji among them. The first two tests also
 * look at pixels through RenderedPage, in Poppler and in Ghostscript. Their coordinates are points
 * counted from the top left of the page.
 */
#include "base/unicode.hpp"
#include "tests/pdf_builder/color_faces.hpp"
#include "tests/pdf_export/exported.hpp"
#include "tests/pdf_export/samples.hpp"

namespace folvane::pdf_export {

namespace {

Face face_from(char const* path) { return { pdf_builder::Typeface::of(files::read(path).value()) }; }

TEST(Glyphs, HundredsOfEmojiAreText)
{
    SKIP_WITHOUT("gs");
    auto const emoji = face_from(samples::emoji_font);
    std::vector<typst::Item> lines;
    std::string all;
    // The code point runs on from line to line, so no emoji comes twice among the 15 lines of 20.
    for (char32_t next = 0x1F400; lines.size() < 15;) {
        std::string line;
        // A code point without a glyph in the font gets glyph 0 and is passed over, or the page
        // would show blanks or boxes in its place.
        for (; character_count(line) < 20; ++next)
            if (auto const one = text_of({ &next, 1 }); emoji.set(one, 16).glyphs.at(0).id != 0)
                line += one;
        lines.push_back({ { 0, 16 + 20.0 * static_cast<double>(lines.size()) }, emoji.set(line, 16) });
        all += line;
    }
    auto const pdf = exported(page_with(lines, { 420, 320 }), {});
    EXPECT_EQ(without_spaces(output_of("pdftotext -raw FILE -", pdf)), all);
    // The codes of a Type 3 font are single bytes, so one font holds at most 256 glyphs. The 300
    // here need a second.
    EXPECT_EQ(count_of(output_of("pdffonts FILE", pdf), "Type 3"), 2U);
    for (auto const program : RenderedPage::both) {
        RenderedPage const page(pdf, program);
        for (int place = 0; place < 300; ++place) {
            int inked = 0;
            // Looks at a square of 16 by 16 pixels in the cell of each glyph. Place 23 is column 3
            // of row 1, so its square begins at x = 62, y = 22.
            for (int pixel = 0; pixel < 16 * 16; ++pixel)
                inked += page.rgb(place % 20 * 20 + 2 + pixel % 16, place / 20 * 20 + 2 + pixel / 16) != std::array { 255, 255, 255 };
            EXPECT_GT(inked, 20) << place;
        }
        // The 20 columns end at x = 400, so nothing may be drawn at 410.
        EXPECT_EQ(page.at(410, 150), "white");
    }
}

TEST(Glyphs, OfEveryKindStandInTheirPlaces)
{
    SKIP_WITHOUT("gs");
    auto const id = std::to_string(pdf_builder::glyph_of_o());
    Face const layered { pdf_builder::jost_with_layers() }, damaged { pdf_builder::jost_with_svg("<svg") };
    // The upper left square has a green of its own, while currentColor has to take the colour of
    // the text, which is blue below.
    Face const drawn { pdf_builder::jost_with_svg(R"(<svg xmlns="http://www.w3.org/2000/svg"><g id="glyph)" + id
        + R"("><path d="M0-600h300v300H0z" fill="#14a028"/><path d="M300-300h300V0H300z" fill="currentColor"/></g></svg>)") };
    auto const pdf = exported(page_with({
                                            { { 0, 90 }, layered.set("O", 100, red) },
                                            { { 100, 90 }, layered.set("OT", 100, blue) },
                                            { { 300, 90 }, drawn.set("O", 100, blue) },
                                            { { 400, 90 }, damaged.set("O", 100, green) },
                                            { { 500, 90 }, face_from("tests/data/fonts/shapes-cff2.otf").set("A", 100, red) },
                                        },
                                  { 600, 100 }),
        {});
    EXPECT_EQ(without_spaces(output_of("pdftotext -raw FILE -", pdf)), "OOTOOA");
    for (auto const program : RenderedPage::both) {
        RenderedPage const page(pdf, program);
        // The first two points lie on the left side of the O and in its hole. The third is the
        // first one moved by 100, where the same glyph is set in blue.
        EXPECT_THAT((std::array { page.at(8, 55), page.at(39, 55), page.at(108, 55) }), ElementsAre("red", "white", "blue")) << "layers";
        EXPECT_THAT((std::array { page.at(315, 45), page.at(345, 45), page.at(345, 75) }), ElementsAre("green", "white", "blue")) << "an SVG";
        EXPECT_EQ(page.at(408, 55), "green") << "the plain outline of an SVG that can't be read";
        EXPECT_THAT((std::array { page.at(530, 70), page.at(510, 30) }), ElementsAre("red", "white")) << "a triangle";
    }
}

TEST(Glyphs, AnEmojiIsCopiedWithinItsSentence)
{
    Manuscript page;
    page.words("She sent ");
    page.words("😀", {}, face_from(samples::emoji_font));
    page.words(" and left.");
    page.new_line();
    page.words("Then it rained.");
    EXPECT_THAT(collapse_whitespace(output_of("pdftotext FILE -", exported(page.finish()))), HasSubstr("She sent 😀 and left. Then"));
}

}

}
