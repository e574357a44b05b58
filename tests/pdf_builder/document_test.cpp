/*
 * Checks the written file as a whole: its frame, its sameness from run to run, and what standards
 * and version limits forbid. The tests build a Document page by page and then either take the file
 * from finished or call finish themselves to look into the error. Breaches of a standard or a
 * limit thus come to light at that last step and not while drawing. The final test finishes
 * nothing and counts instead, through the shared counter of SlowPicture, what is still alive after
 * a document was dropped.
 */
#include "tests/pdf_builder/written_file.hpp"

#include "base/text.hpp"
#include "pdf_builder/graphics/image.hpp"
#include "tests/pdf_builder/shaped_line.hpp"

#include <algorithm>
#include <atomic>
#include <thread>

namespace {

using namespace folvane;
using namespace folvane::pdf_builder;
using configure::PdfALevel;
using configure::PdfVersion;
using configure::Problem;

TEST(Document, IsAFileWithOneBlankPageWhenNothingWasDrawn)
{
    // Without XMP there is no metadata object, which keeps the numbers below fixed: 1 is the page
    // tree, 2 the resources, 3 the page, 4 its contents and 5 the catalog. Size is 6 because
    // object 0 counts too.
    auto file = finished(document::Document({ .write_xmp = false }));
    EXPECT_TRUE(file.starts_with("%PDF-1.4\n%\x80\x80\x80\x80\n\n1 0 obj\n<</Type/Pages/Count 1/Kids[3 0 R]>>")) << file;
    EXPECT_TRUE(file.contains("<</Type/Page/Resources 2 0 R/MediaBox[0 0 595 842]/Parent 1 0 R/Contents 4 0 R>>")) << file;
    EXPECT_TRUE(file.contains("5 0 obj\n<</Type/Catalog/Pages 1 0 R>>")) << file;
    EXPECT_TRUE(file.contains("trailer\n<</Size 6/Root 5 0 R/ID[(")) << file;
    EXPECT_TRUE(file.ends_with("%%EOF\n"));

    SKIP_WITHOUT("qpdf");
    EXPECT_TRUE(output_of("qpdf --check FILE", file).contains("No syntax or stream encoding errors"));
}

TEST(Document, CanBeOfAsciiAlone)
{
    auto settings = readable_settings();
    // The profiles that managed colour brings and the XMP packet are switched on as well, so that
    // they have to pass the same check as the font.
    settings.hex_encode_binary = true;
    settings.avoid_device_color = true;
    settings.write_xmp = true;
    auto jost = Typeface::carried("jost/Jost-Regular.ttf");
    document::Document document(settings);
    auto page = document.start_page();
    auto line = jost.shape("ascii");
    page.surface().draw_glyph_run({ 20, 50 }, line.glyphs, jost.font, line.text, 12);
    page.finish();
    document.set_metadata(metadata::Metadata().with_title("Plain"));
    auto file = finished(std::move(document));
    // char may be signed, and then a byte of 0x80 would be -128 and pass the comparison; the cast
    // prevents that.
    EXPECT_TRUE(std::ranges::all_of(file, [](char byte) { return static_cast<unsigned char>(byte) < 0x80; }));
    // Readers undo filters from left to right, so the data was packed first and written as hex
    // digits after that.
    EXPECT_TRUE(file.contains("/Filter [/ASCIIHexDecode /FlateDecode]"));

    SKIP_WITHOUT("pdftotext");
    EXPECT_TRUE(output_of("pdftotext FILE -", file).starts_with("ascii"));
}

// A page of text, shapes and a picture, with a word that may change.
std::string book(std::string const& word)
{
    // The face is loaded by the first call and then shared by the threads of
    // IsTheSameToTheByteEachTime.
    static auto const garamond = Typeface::carried("eb-garamond/EBGaramond-Regular.otf");
    document::Document document;
    for (int pages = 0; pages < 20; ++pages) {
        auto page = document.start_page();
        auto line = garamond.shape("page " + std::to_string(pages) + " " + word);
        page.surface().draw_glyph_run({ 50, 50 }, line.glyphs, garamond.font, line.text, 12);
        page.finish();
    }
    // The metadata doesn't depend on word, so two books with different words still count as
    // editions of one document.
    document.set_metadata(metadata::Metadata().with_title("Same").with_authors({ "Ann" }));
    return finished(std::move(document));
}

std::vector<std::string_view> identifiers(std::string_view file)
{
    // The last match is the one in the trailer. The first piece keeps the opening of the array,
    // which does no harm as long as pieces are compared with their like.
    auto ids = file.substr(file.rfind("/ID["));
    return split(ids.substr(0, ids.find(']')), " ");
}

TEST(Document, IsTheSameToTheByteEachTime)
{
    auto first = book("alike");
    // The strings exist before the threads start, so each thread writes to a place of its own that
    // doesn't move.
    std::vector<std::string> beside(4);
    {
        // The threads are joined when this vector goes out of scope, and the strings may be read
        // only after that.
        std::vector<std::jthread> threads;
        for (auto& file : beside)
            threads.emplace_back([&file] { file = book("alike"); });
    }
    for (auto const& file : beside)
        EXPECT_EQ(file, first);

    auto changed = book("changed");
    EXPECT_EQ(identifiers(changed)[0], identifiers(first)[0]) << "the document stays";
    EXPECT_NE(identifiers(changed)[1], identifiers(first)[1]) << "the edition is new";
}

TEST(Document, RefusesWhatItsStandardForbids)
{
    // Yields a line of text with the number and the standard of each problem, in the order
    // reported, or an empty one when the file was written. The numbers are the values of the
    // enumerators of Problem, so the expected texts change when those are reordered.
    auto problems_of = [](configure::SerializeSettings settings) {
        document::Document document(std::move(settings));
        for (int pages = 0; pages < 2; ++pages) {
            auto page = document.start_page();
            page.surface().set_fill(graphics::paint::Fill { .opacity = 0.5F });
            page.surface().draw_path(*geom::PathBuilder().rect({ 0, 0, 9, 9 }).finish());
            page.finish();
        }
        // finish is called directly here, because the error is what the test is after.
        auto result = std::move(document).finish();
        std::string found;
        if (!result)
            for (auto const& [error, standard] : std::get<std::vector<document::ConformanceProblem>>(result.error()))
                found += std::to_string(static_cast<int>(error.problem)) + " " + std::string(configure::display_name(standard)) + "; ";
        return found;
    };
    EXPECT_EQ(problems_of({}), "");
    EXPECT_EQ(problems_of({ .pdf_a = PdfALevel::A2b }), "");
    EXPECT_EQ(problems_of({ .pdf_a = PdfALevel::A1b }), "22 PDF/A-1b; ") << "transparency, once for two pages";
    EXPECT_EQ(problems_of({ .pdf_ua = true }), "19 PDF/UA-1; 25 PDF/UA-1; 16 PDF/UA-1; ") << "no outline, no tags, no title";
}

TEST(Document, KeepsTheLimitsOfPdf14)
{
    using document::Pdf14Limit;
    // An empty result means that the file was written; otherwise the error must be a Pdf14Limit,
    // or std::get throws.
    auto limit = [](PdfVersion version, auto draw) -> std::optional<Pdf14Limit> {
        document::Document document({ .pdf_version = version });
        auto page = document.start_page();
        draw(page.surface());
        page.finish();
        auto result = std::move(document).finish();
        return result ? std::nullopt : std::optional(std::get<Pdf14Limit>(result.error()));
    };
    auto far_away = [](double place) {
        // The right edge lies at place, far off the page, and its number has to be written all the
        // same.
        return [=](surface::Surface& surface) { surface.draw_path(*geom::PathBuilder().rect({ 0, 0, place, 9 }).finish()); };
    };
    auto dashed = [](std::size_t dashes) {
        return [=](surface::Surface& surface) {
            // The round brackets matter: they make a list of that many dashes of length 1, where
            // braces would make a list of two numbers.
            surface.set_stroke(graphics::paint::Stroke { .dash = graphics::paint::StrokeDash { std::vector<float>(dashes, 1) } });
            surface.draw_path(*geom::PathBuilder().rect({ 0, 0, 9, 9 }).finish());
        };
    };
    // The pairs stand on both sides of a limit: 32'767 and 8'191 still fit, one more doesn't, and
    // with version 1.5 the large number passes.
    EXPECT_EQ(limit(PdfVersion::Pdf14, far_away(32'767)), std::nullopt);
    EXPECT_EQ(limit(PdfVersion::Pdf14, far_away(32'768)), Pdf14Limit::Real);
    EXPECT_EQ(limit(PdfVersion::Pdf15, far_away(32'768)), std::nullopt);
    EXPECT_EQ(limit(PdfVersion::Pdf14, dashed(8'191)), std::nullopt);
    EXPECT_EQ(limit(PdfVersion::Pdf14, dashed(8'192)), Pdf14Limit::Array);
}

// Decodes slowly and counts who is left.
class SlowPicture : public graphics::image::CustomImageSource {
public:
    explicit SlowPicture(std::uint64_t number)
        : number_(number)
    {
        // Only this constructor counts, so a picture must be shared and not copied, or alive would
        // fall below zero.
        ++alive;
    }
    ~SlowPicture() override { --alive; }
    PixelSize size() const override { return { 200, 200 }; }
    graphics::image::ColorKind color_kind() const override { return graphics::image::ColorKind::Luma; }
    bool may_have_alpha() const override { return false; }
    // The number makes each picture differ from the others, so that twenty of them can't be taken
    // for one.
    Hash128 hash() const override { return { number_, 0 }; }
    Result<Samples> samples() const override
    {
        // The wait makes it likely that work is still to be done when the document goes away.
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
        // 200 by 200 pixels of one grey byte each, all zero.
        return Samples { std::vector<std::uint8_t>(40'000) };
    }

    // Atomic, so that pictures may be released on different threads.
    static inline std::atomic<int> alive = 0;

private:
    std::uint64_t number_;
};

TEST(Document, LeavesNothingBehindWhenItIsDropped)
{
    {
        document::Document document;
        auto page = document.start_page();
        for (std::uint64_t number = 0; number < 20; ++number)
            page.surface().draw_image(graphics::image::Image::from_custom(std::make_shared<SlowPicture>(number)), { 10, 10 });
        // The group, the page and the document are all left open. Dropping them must not fault,
        // unlike finishing them.
        page.surface().push_opacity(0.5F);
    }
    // The count is read right after the block, so whatever still holds a picture has to let go of
    // it before the destructors return.
    EXPECT_EQ(SlowPicture::alive, 0);
}

}
