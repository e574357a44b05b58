/*
 * Exports small documents to PDF and checks them in three ways: by the colour at chosen points of
 * the rendered page, by what Poppler's tools report, and by text in the file itself. The documents
 * are either put together from single items or compiled from Typst source. `exported` turns both
 * into bytes and reports a failed export, while the case about a broken picture calls the export
 * directly to read its diagnostics. The table of page labels needs no document at all.
 */
#include "base/drawing.hpp"
#include "pdf_export/page_label.hpp"
#include "tests/pdf_export/exported.hpp"
#include "tests/typst/small_world.hpp"

#include <future>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace folvane::pdf_export {

namespace {

// A source that doesn't compile fails the test with its first message and yields an empty
// document, so the rest of the test still runs.
typst::Document typeset(std::string source, std::map<std::string, std::string, std::less<>> files = {})
{
    auto const document = typst::compile(typst::SmallWorld(std::move(source), std::move(files)));
    EXPECT_TRUE(document) << document.error().at(0).message;
    return document.value_or(typst::Document {});
}

// The span is an arbitrary mark, by which an error can be traced back to this picture.
typst::Item picture(Point at, Size size, std::string file) { return { at, picture_of(std::move(file), size, { 3, 9 }) }; }

}

TEST(PdfExport, DrawsShapesWhereTheyStand)
{
    SKIP_WITHOUT("gs");
    // Placed with a matrix that sends (x, y) to (-y, x): the box of 30 by 10 then covers -10 to 0
    // across and 0 to 30 down, before it moves to (60, 20). The frames have no size of their own,
    // which must not hide what is in them.
    auto const turned = std::make_shared<typst::Frame const>(typst::Frame { {}, { box({ 0, 0 }, { 30, 10 }, red) } });
    auto const wide = std::make_shared<typst::Frame const>(typst::Frame { {}, { box({ 0, 0 }, { 60, 60 }, blue) } });
    // A square of 20 in the coordinates of the group. Of the blue box it leaves 100 to 120 across
    // and 10 to 30 down, so (130, 40) lies in the box but outside the clip.
    typst::Curve const clip { { typst::Segment::Kind::Move, { { { 0, 0 } } } }, { typst::Segment::Kind::Line, { { { 20, 0 } } } }, { typst::Segment::Kind::Line, { { { 20, 20 } } } },
        { typst::Segment::Kind::Line, { { { 0, 20 } } } }, { typst::Segment::Kind::Close } };
    auto document = page_with({
        { { 60, 20 }, typst::Group { turned, { .sx = 0, .kx = -1, .ky = 1, .sy = 0 } } }, // a quarter turn: from (50, 20) to (60, 50)
        { { 100, 10 }, typst::Group { .frame = wide, .clip = clip } },
        box({ 180, 60 }, { -20, 10 }, green), // runs to the left
        { { 0, 90 }, typst::ShapeItem { .shape = typst::Line { { 100, 0 } }, .stroke = typst::Stroke { .paint = red, .thickness = 6, .dash = { 20, 20 } } } },
        { { 120, 60 }, typst::ShapeItem { .shape = typst::Rect { { 20, 20 } }, .stroke = typst::Stroke { .thickness = 0 } } }, // nothing to see
    });
    document.pages[0].fill = typst::Color { typst::ColorSpace::Luma, { 1 } };

    auto const pdf = exported(document);
    for (auto const program : { RenderedPage::Program::Poppler, RenderedPage::Program::Ghostscript }) {
        RenderedPage const page(pdf, program);
        // The line at y = 90 is painted from 0 to 20 and left out from 20 to 40, hence the points
        // 10 and 30. The last point lies on the left edge of the square without thickness: PDF
        // draws a width of 0 as the thinnest possible line, so such a stroke has to be dropped.
        struct {
            std::string_view why;
            int x, y;
            std::string_view colour;
        } const places[] = {
            { "the turned box", 55, 45, "red" },
            { "where it would lie unturned", 80, 25, "white" },
            { "inside the clip", 110, 20, "blue" },
            { "outside the clip", 130, 40, "white" },
            { "a box with a negative side", 165, 65, "green" },
            { "a dash", 10, 90, "red" },
            { "between two dashes", 30, 90, "white" },
            { "a line without thickness", 120, 70, "white" },
        };
        for (auto const& [why, x, y, colour] : places)
            EXPECT_EQ(page.at(x, y), colour) << why;
    }
}

TEST(PdfExport, TurnsPhotosUpright)
{
    // Stored, the left half is red and the right half blue. The orientation stands at byte 0x31.
    constexpr std::string_view red_side[] = { "left", "right", "right", "left", "top", "top", "bottom", "bottom" };
    // Takes a fresh copy of the photo for each orientation and changes one byte of it.
    for (int orientation = 1; orientation <= 8; ++orientation) {
        auto photo = fixture("photo.jpg");
        photo.at(0x31) = static_cast<char>(orientation);
        RenderedPage const page(exported(page_with({ picture({ 20, 20 }, { 60, 60 }, photo) })), RenderedPage::Program::Poppler);
        // Says where the red half came to lie, and wants blue on the opposite side too. Halves
        // can't show a flip along their border, so 1 and 4 both give "left"; 6, a quarter turn
        // clockwise, brings the left side to the top.
        auto const side = page.at(25, 50) == "red" && page.at(75, 50) == "blue" ? "left"
            : page.at(75, 50) == "red" && page.at(25, 50) == "blue"             ? "right"
            : page.at(50, 25) == "red" && page.at(50, 75) == "blue"             ? "top"
            : page.at(50, 75) == "red" && page.at(50, 25) == "blue"             ? "bottom"
                                                                                : "nowhere";
        EXPECT_EQ(side, red_side[orientation - 1]) << orientation;
    }
    RenderedPage const page(exported(page_with({ picture({ 20, 20 }, { 60, 60 }, fixture("photo.webp")) })), RenderedPage::Program::Poppler);
    EXPECT_TRUE(page.at(50, 25) == "blue" && page.at(50, 75) == "red") << "not only in JPEG";
}

TEST(PdfExport, StoresPicturesOnceAndAsTheyAre)
{
    SKIP_WITHOUT("pdfimages");
    auto const photo = fixture("photo.jpg");
    // One image object for all thirty items, so that the export can tell they are the same.
    auto const file = std::make_shared<typst::Image const>(typst::Image { std::make_shared<std::string const>(photo) });
    std::vector<typst::Item> items;
    for (int i = 0; i < 30; ++i)
        items.push_back({ { 5.0 * i, 0 }, typst::ImageItem { file, { 5, 5 } } });
    // Empty braces stand for the export's own default options, not for the uncompressed ones that
    // `exported` uses by default.
    auto const pdf = exported(page_with(items), {});
    TemporaryFolder const folder;
    // The folder is passed along so that the extracted pictures outlive the call and can be read
    // in the next line.
    pdf_builder::output_of("pdfimages -all FILE " + (folder.path / "picture").string(), pdf, folder);
    // Byte for byte: the JPEG data must go in as it is, without being decoded and packed again.
    EXPECT_EQ(folder.read("picture-000.jpg"), photo);
    std::size_t stored = 0;
    for (auto at = pdf.find("/Subtype/Image"); at != pdf.npos; at = pdf.find("/Subtype/Image", at + 1))
        ++stored;
    EXPECT_EQ(stored, 1u);
}

TEST(PdfExport, SaysWhichPictureIsBroken)
{
    // Forty bytes keep the start of a JPEG but no picture. Building the item still works, so the
    // failure comes from the export.
    auto const broken = convert::export_document(page_with({ picture({}, { 10, 10 }, fixture("photo.jpg").substr(0, 40)) }), {});
    ASSERT_FALSE(broken);
    EXPECT_THAT(broken.error().at(0).message, testing::StartsWith("failed to process image ("));
    EXPECT_EQ(broken.error().at(0).span, (typst::Span { 3, 9 }));
}

TEST(PdfExport, LeadsLinksToTheirPlaces)
{
    auto const pdf = exported(typeset(R"(#set page(width: 200pt, height: 100pt, margin: 10pt)
#link(<there>)[#("A place")] #link("https://example.org/a")[#("a site")] #link(<nowhere>)[#("lost")]
#pagebreak(weak: true)
#metadata(none) <there>
Here.)"));
    // The slashes stand in the PDF string as octal escapes: `\057` is "/".
    EXPECT_THAT(pdf, HasSubstr("https:\\057\\057example.org\\057a"));
    // Stands for the link within the document, which leads to a position on a page.
    EXPECT_THAT(pdf, HasSubstr("/XYZ"));
    std::size_t links = 0;
    for (auto at = pdf.find("/Link"); at != pdf.npos; at = pdf.find("/Link", at + 1))
        ++links;
    EXPECT_EQ(links, 2u) << "a link to nowhere is plain text";
}

TEST(PdfExport, TellsAboutTheBook)
{
    SKIP_WITHOUT("pdfinfo");
    // `>>` would end a dictionary if it got into the file unescaped, and "ffi" is likely to become
    // a single glyph that must still be read as three letters.
    auto document = typeset("#set document(title: \"A >> B\", author: \"Ann Lee\")\n#set text(lang: \"en-GB\")\nWords with “ffi” in office.");
    document.info.description = "A subtitle & more";
    using namespace std::chrono;
    auto const pdf = exported(document, { .date = sys_days(2026y / March / 1) + hours(9) });
    // pdfinfo prints times in the local zone, so it is set to UTC to get 09:00 everywhere.
    auto const info = pdf_builder::output_of("TZ=UTC pdfinfo FILE", pdf);
    for (auto const* line : { "A >> B", "Ann Lee", "Folvane ", "Sun Mar  1 09:00:00 2026", "PDF version:     1.4", "A subtitle & more" })
        EXPECT_THAT(info, HasSubstr(line));
    EXPECT_THAT(pdf_builder::output_of("pdftotext FILE -", pdf), HasSubstr("Words with “ffi” in office."));
    auto const alone = exported(document, {});
    // Runs in a thread of its own while the next line exports the same document. State shared
    // between exports, such as a running counter, could make the results differ.
    auto beside = std::async(std::launch::async, [&] { return exported(document, {}); });
    EXPECT_EQ(exported(document, {}), alone) << "the same again, to the byte";
    EXPECT_EQ(beside.get(), alone) << "also while another is written";
}

TEST(PdfExport, LabelsPagesAsTheyArePrinted)
{
    using pdf_builder::page::NumberingStyle;
    using pdf_builder::page::PageLabel;
    // A PDF label has a prefix, one counter and nothing behind it. "p. I" fits that, but "A-1" and
    // "(1)" don't, so their finished text becomes the prefix. Letters also go in as text: after
    // "aa" PDF continues with "bb". A counter starts at 1 or above, so 0 is text too.
    struct {
        std::string_view numbering;
        std::uint64_t number;
        PageLabel label;
    } const cases[] = {
        { "", 3, {} },
        { "1", 3, { NumberingStyle::Arabic, {}, 3 } },
        { "i", 4, { NumberingStyle::LowerRoman, {}, 4 } },
        { "A-1", 2, { {}, "B-1", {} } },
        { "p. I", 2, { NumberingStyle::UpperRoman, "p. ", 2 } },
        { "a", 27, { {}, "aa", {} } },
        { "(1)", 3, { {}, "(3)", {} } },
        { "1", 0, { {}, "0", {} } },
    };
    for (auto const& [numbering, number, label] : cases)
        EXPECT_EQ(page_label(numbering, number), label) << numbering << ' ' << number;
}

TEST(PdfExport, KeepsInkAndTransparencyApart)
{
    auto const ink = exported(page_with({ box({}, { 10, 10 }, typst::Color { typst::ColorSpace::Cmyk, { 0, 0.2, 0.5, 0.4 } }),
                                  box({ 20, 0 }, { 10, 10 }, typst::Color { typst::ColorSpace::Luma, { 0.5 } }) }),
        { .colours = convert::Colours::InksOnly, .compress = false });
    // With inks alone, neither a colour profile nor the RGB operator `rg` may turn up; the CMYK
    // box is filled with `k`.
    EXPECT_THAT(ink, Not(HasSubstr("ICCBased")));
    EXPECT_THAT(ink, Not(HasSubstr(" rg\n")));
    EXPECT_THAT(ink, HasSubstr(" k\n"));

    EXPECT_THAT(exported(page_with({ picture({}, { 10, 10 }, fixture("opaque.png")) })), Not(HasSubstr("/SMask")));
    EXPECT_THAT(exported(page_with({ picture({}, { 10, 10 }, fixture("grey_alpha.png")) })), HasSubstr("/SMask"));

    auto const svg = std::make_shared<std::string const>(R"(<svg xmlns="http://www.w3.org/2000/svg" width="20" height="10"><rect width="10" height="10" fill="#dc141e"/></svg>)");
    auto const drawing = std::make_shared<typst::Image const>(typst::Image { svg, drawing::read(svg).value() });
    // The drawing of 20 by 10 is shown at twice its size from (50, 20). Its red half ends at x =
    // 70, so (60, 30) is red and (80, 30) shows the bare page.
    auto const drawn = exported(page_with({ { { 50, 20 }, typst::ImageItem { drawing, { 40, 20 } } } }), {});
    EXPECT_THAT(drawn, Not(HasSubstr("/S/Transparency")));
    RenderedPage const page(drawn, RenderedPage::Program::Poppler);
    EXPECT_EQ(page.at(60, 30), "red");
    EXPECT_EQ(page.at(80, 30), "white");
}

}
