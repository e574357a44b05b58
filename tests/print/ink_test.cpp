/*
 * Checks which pictures of a book are held to carry colour, and what their grey copies look like.
 * A survey walks the sections, takes a section's own image before those in its blocks, and gives
 * one entry for each picture. The second test feeds the sections of the grey book back into the
 * same survey to find the copies.
 */
#include "folvane/printing/ink.hpp"

#include "folvane/printing/separate.hpp"
#include "tests/print/small_print.hpp"

namespace folvane::ink {

TEST(Ink, TellsWhichPicturesCarryColour)
{
    struct Case {
        std::string name, file;
        bool carries_colour;
    };
    // A pixel whose samples lie 8 apart is still grey, at 9 it is coloured, and alpha 0 doesn't
    // hide a colour.
    Case const cases[] = {
        { "above.png", png_of({ 120, 129, 124 }), true },
        { "nearly-grey.png", png_of({ 120, 128, 124 }), false },
        { "hidden-red.png", png_of({ 255, 0, 0, 0 }), true },
        { "grey.svg", svg_of("#333 #000000 #ffffffcc #f00f rgb(255,0,0) #"), false },
        { "red.SVG", svg_of("#a00"), true },
        { "damaged.png", "no picture", false },
        { "with-variant.png", png_of({ 255, 0, 0 }), false },
    };
    SmallPrint const book("");
    // This grey variant is judged in place of the red with-variant.png, hence the false above.
    book.write("with-variant.pdf.png", png_of({ 9 }));
    ir::Section section { .id = "one", .image = "above.png" };
    std::vector<PictureInk> expected;
    for (auto const& [name, file, carries_colour] : cases) {
        book.write(name, file);
        expected.push_back({ name, carries_colour });
        if (name != section.image)
            section.blocks.push_back({ ir::Image { name } });
    }
    // The same section twice must not give its pictures twice.
    std::vector const sections { section, section };
    EXPECT_EQ(survey_pictures(sections, book.folder), expected);

    auto const changed = book.write("above.png", png_of({ 9, 9, 9 }));
    // The time is moved on by a second, so that it differs from the first write's even where file
    // times are coarse.
    std::filesystem::last_write_time(changed, std::filesystem::last_write_time(changed) + std::chrono::seconds(1));
    EXPECT_FALSE(survey_pictures(sections, book.folder).front().carries_colour);
}

TEST(Ink, GreyCopiesKeepAlphaAndStayApart)
{
    SmallPrint const book("# One {image=a/map.png}\n\n![](b/map.png)\n\n![](grey.png)\n");
    book.write("a/map.png", png_of({ 255, 0, 0, 100 }));
    book.write("b/map.png", png_of({ 0, 255, 0, 255 }));
    book.write("grey.png", png_of({ 7 }));
    auto const grey = separate::grey_copies(book.book(), book.folder, book.folder / ".grey").value();

    std::vector<Samples> shown;
    for (auto const& picture : survey_pictures(grey.sections, book.folder))
        shown.push_back(open_picture(book.folder / picture.source).value().samples);
    // Red becomes 0.2126 * 255 = 54 and green 0.7152 * 255 = 182. Both sources are called map.png,
    // so one copy must not overwrite the other.
    EXPECT_EQ(shown, (std::vector { filled_with({ 54, 100 }).samples, filled_with({ 182 }).samples, filled_with({ 7 }).samples }));
}

}
