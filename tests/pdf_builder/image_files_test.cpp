/*
 * Puts pictures from disk, and one given as raw RGBA, onto a one-page document and lets pdfimages
 * list what arrived. The listing is compared for size, colour, bit depth and the presence of a
 * soft mask. Damaged input is then followed to the point where it is noticed, either when the
 * picture is read or when the document is finished.
 */
#include "base/text.hpp"
#include "tests/pdf_builder/written_file.hpp"

namespace folvane::pdf_builder::graphics::image {

namespace {

// Keeps the first length bytes, so a test can cut a picture short; the default npos keeps it
// whole.
std::shared_ptr<std::string const> file(std::string const& name, std::size_t length = std::string::npos)
{
    return std::make_shared<std::string const>(files::read("tests/data/pictures/" + name).value().substr(0, length));
}

// Hands back the result of finish unopened, since some tests want the bytes and others the error.
auto page_with(Image const& image, configure::PdfVersion version = configure::PdfVersion::Pdf15)
{
    document::Document document({ .pdf_version = version });
    auto page = document.start_page();
    page.surface().draw_image(image, { 50, 50 });
    page.finish();
    return std::move(document).finish();
}

TEST(ImageFiles, GoInWithTheirDepthAndTheirAlpha)
{
    SKIP_WITHOUT("pdfimages");
    struct {
        Image image;
        std::string_view listed;
        bool has_mask;
    } const cases[] = {
        { Image::from_png(file("deep.png")).value(), "image 16 8 rgb 3 16", false },
        { Image::from_png(file("grey_alpha.png")).value(), "gray 1 8", true },
        { Image::from_gif(file("moving.gif")).value(), "image 16 8 rgb 3 8", true },
        { Image::from_webp(file("clear.webp")).value(), "image 16 8 rgb 3 8", true },
        { Image::from_rgba8({ 1, 2, 3, 4 }, { 1, 1 }), "image 1 1 rgb 3 8", true },
    };
    for (auto const& [image, listed, has_mask] : cases) {
        auto const list = collapse_whitespace(output_of("pdfimages -list FILE", page_with(image).value()));
        EXPECT_TRUE(list.contains(listed)) << list;
        EXPECT_EQ(list.contains("smask"), has_mask) << list;
    }
    // The first case has 16 bits per channel, which PDF 1.4 cannot hold, so finishing must refuse
    // it and not write it shallower.
    EXPECT_TRUE(std::holds_alternative<document::SixteenBitImage>(page_with(cases[0].image, configure::PdfVersion::Pdf14).error()));
}

TEST(ImageFiles, SayWhenTheyAreDamaged)
{
    using namespace std::literals;
    EXPECT_FALSE(Image::from_png(file("deep.png", 20)));
    EXPECT_FALSE(Image::from_png(file("moving.gif")));
    // Only the last 20 bytes are missing, so reading still succeeds and value() may be called. The
    // failure comes up once the pixels are needed for the file.
    auto const cut_off = Image::from_png(file("opaque.png", file("opaque.png")->size() - 20)).value();
    EXPECT_TRUE(std::holds_alternative<document::ImageFailure>(page_with(cut_off).error()));

    // A header for one by one pixel followed at once by the trailer, with no frame between. The s
    // suffix keeps the NUL bytes in the string. The message has to be the same whether reading or
    // finishing reports it.
    auto const empty = Image::from_gif(std::make_shared<std::string const>("GIF89a\1\0\1\0\0\0\0;"s));
    EXPECT_EQ(empty ? std::get<document::ImageFailure>(page_with(*empty).error()).message : empty.error().message, "GIF image seems to be empty");
}

}

}
