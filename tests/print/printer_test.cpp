/*
 * Reads printer profiles, both those carried by name and those a book keeps in a TOML file, and
 * checks which one a book ends up with. load_profile_from reports why a profile fails, while
 * load_printer_profile turns the same failure into the generic profile. A value of the wrong kind
 * mostly counts as absent and takes a default, but a profile without a usable bleed is refused.
 */
#include "folvane/printing/printer.hpp"

#include "tests/print/small_print.hpp"

namespace folvane::printer {

using render::PdfxStandard;
using testing::StartsWith;

TEST(Printer, CarriesFourProfiles)
{
    for (auto const& name : profile_names())
        EXPECT_EQ(parse_printer_profile(name).value().notes.size(), name == "generic" ? 0u : 3u) << name;

    auto const ingram = parse_printer_profile("ingramspark-paperback").value();
    EXPECT_EQ(ingram.barcode.value().reserve, (Extent { 1.75, 1 }));
    EXPECT_EQ(ingram.geometry.spine_safe_under.value().spine, 0.35);
    EXPECT_EQ(colour_warning(ingram),
        "IngramSpark paperback asks for CMYK and PDF/X-1a:2001. Folvane writes PDF/X-3:2003, in managed colour rather than ink. "
        "Send the file only if the printer has said it will take it.");
    EXPECT_EQ(colour_warning(parse_printer_profile("generic").value()), std::nullopt);
}

TEST(Printer, FollowsThePrintServiceThatTheBookChose)
{
    // A printer named under [cover] wins over the production provider. A provider's paperback
    // profile is not used for a hardcover, which falls back to generic.
    std::pair<std::string, std::string> const cases[] = {
        { "", "generic" },
        { "[production]\nprovider = \"ingramspark\"", "ingramspark-paperback" },
        { "[production]\nprovider = \"kdp\"\nbinding = \"hardcover\"", "generic" },
        { "[production]\nprovider = \"kdp\"\n[cover]\nprinter = \"lulu-paperback\"", "lulu-paperback" },
    };
    for (auto const& [settings, name] : cases)
        EXPECT_EQ(profile_name_for_book(SmallPrint("", settings).project()), name) << settings;
}

TEST(Printer, TakesWhatIsWrongInAProfileAsAbsent)
{
    SmallPrint const book("", "[cover]\nprinter = \"mine.toml\"\n");
    // Among the wrong values are a date where text belongs, true for a standard and a unit of
    // feet. The barcode has a width without a height, so it reserves nothing. The sound values
    // must survive beside them: 2.54 cm becomes 1 inch, and 600 stays.
    auto const file = book.write("mine.toml", "read_on = 2026-01-01\n[file]\nwrite = true\nresolution = 600\n[barcode]\nreserve_width = \"1in\"\n"
                                              "[geometry]\nbleed = \"2.54 cm\"\nsafe = \"1ft\"\n[spine]\ntext_minimum_pages = -4\n");
    auto const profile = load_printer_profile(book.project());
    EXPECT_EQ(profile.name, file.string());
    EXPECT_EQ(profile.read_on, "");
    EXPECT_EQ(profile.file.write, PdfxStandard::X3);
    EXPECT_EQ(profile.file.resolution, 600);
    EXPECT_EQ(profile.barcode.value().reserve, std::nullopt);
    EXPECT_EQ(profile.geometry.bleed, 1);
    EXPECT_EQ(profile.geometry.safe, 0.25);
    EXPECT_EQ(profile.spine.text_minimum_pages, 0u);
    EXPECT_EQ(profile.intent.identifier, "CGATS TR 003");
}

TEST(Printer, SaysWhyAProfileDoesNotLoadAndFallsBack)
{
    SmallPrint const book("", "[cover]\nprinter = \"mine.toml\"\n");
    // The file has not been written yet, so its name is taken for that of an unknown profile.
    EXPECT_EQ(refusal(load_profile_from(book.folder, "mine.toml")),
        "no printer profile called \"mine.toml\". Folvane has generic, kdp-paperback, ingramspark-paperback, lulu-paperback, or give the path to one.");
    // A bleed in em gives no length, so it counts as missing. The standard's name must match in
    // case as well.
    std::pair<std::string, std::string> const cases[] = {
        { "bleed =", " is not valid TOML: " },
        { "[geometry]\nbleed = \"1em\"", " says no [geometry] bleed" },
        { "geometry.bleed = \"3mm\"\nfile.write = \"pdf/x-3:2003\"", " asks for \"pdf/x-3:2003\", and Folvane writes PDF/X-1a:2003 or PDF/X-3:2003" },
    };
    for (auto const& [text, reason] : cases) {
        auto const file = book.write("mine.toml", text);
        EXPECT_THAT(refusal(load_profile_from(book.folder, "mine.toml")), StartsWith("printer profile " + file.string() + reason));
        EXPECT_EQ(load_printer_profile(book.project()).id, "generic");
    }
    // A carried name comes before a file of the same name, so this text is never parsed as a
    // profile.
    book.write("generic", "no profile");
    EXPECT_EQ(load_profile_from(book.folder, "generic").value().name, "No printer chosen");
}

}
