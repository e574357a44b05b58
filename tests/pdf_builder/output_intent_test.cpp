/*
 * Draws a red square into documents with and without an archive level and looks for the output
 * intent. With a level, its profile must be the same object that the colour space of the square
 * refers to. Without one there must be no intent.
 */
#include "base/text.hpp"
#include "tests/pdf_builder/written_file.hpp"

namespace folvane::pdf_builder {

// Device colours are avoided in every case, so the level and the version are all that differs
// between the files.
static std::string red_square(std::optional<configure::PdfALevel> level, configure::PdfVersion version)
{
    document::Document document({ .pdf_a = level, .pdf_version = version, .avoid_device_color = true });
    auto about = metadata::Metadata().with_title("T");
    about.creation_date = metadata::DateTime { .year = 2024 };
    document.set_metadata(about);
    auto page = document.start_page();
    page.surface().set_fill(graphics::paint::Fill { .paint = graphics::color::Rgb { 255, 0, 0 } });
    page.surface().draw_path(geom::PathBuilder().rect({ 0, 0, 9, 9 }).finish().value());
    page.finish();
    return finished(std::move(document));
}

TEST(OutputIntent, OfAnArchiveFileIsTheProfileOfItsColours)
{
    auto const file = red_square(configure::PdfALevel::A2b, configure::PdfVersion::Pdf17);
    auto const around_key = split(file, "/DestOutputProfile ");
    ASSERT_EQ(around_key.size(), 2u);
    // Takes the text up to the next key, which is the reference to the profile. Searching for it
    // inside ICCBased proves that the profile is shared and not written twice.
    auto const profile = std::string(around_key[1].substr(0, around_key[1].find('/')));
    EXPECT_TRUE(file.contains("[/ICCBased " + profile + "]"));
    EXPECT_TRUE(file.contains("/OutputIntents "));
    EXPECT_TRUE(file.contains("/S/GTS_PDFA1/OutputConditionIdentifier(Custom)/OutputCondition(sRGB)/RegistryName()/Info(sRGB v4.2)"));

    EXPECT_TRUE(red_square(configure::PdfALevel::A1b, configure::PdfVersion::Pdf14).contains("/Info(sRGB v2.1)"));
    EXPECT_FALSE(red_square(std::nullopt, configure::PdfVersion::Pdf17).contains("/OutputIntent"));
}

}
