/*
 * Writes documents without pages, only with metadata, and checks both places where it can appear:
 * the Info dictionary and the XMP packet. Titles are read back with pdfinfo, while dates, authors
 * and archive identifiers are searched for in the file text. The PDF version and the archive level
 * decide which of the two places carries what.
 */
#include "tests/pdf_builder/written_file.hpp"

#include "base/text.hpp"

namespace {

using namespace folvane;
using namespace folvane::pdf_builder;
using configure::PdfALevel;
using configure::PdfVersion;
using metadata::Metadata;

std::string with(Metadata metadata, configure::SerializeSettings settings = { .write_xmp = true })
{
    document::Document document(std::move(settings));
    document.set_metadata(std::move(metadata));
    return finished(std::move(document));
}

TEST(Metadata, ShowsTheNameOfTheBook)
{
    SKIP_WITHOUT("pdfinfo");
    for (std::string title : { "Amélie (2)", "A \\ B", "A >> B", "A << B", "AC/DC", "Tom & Jerry", "/Encrypt", "😀" }) {
        auto file = with(Metadata().with_title(title));
        EXPECT_TRUE(output_of("pdfinfo FILE", file).contains("Title:           " + title + "\n")) << title;
        // The ampersand has to be replaced first, or those of the later entities would be escaped
        // again. The slash becomes an entity too, which keeps "/Encrypt" out of the packet.
        EXPECT_TRUE(output_of("pdfinfo -meta FILE", file).contains(replace_all(replace_all(replace_all(replace_all(title, "&", "&amp;"), "<", "&lt;"), ">", "&gt;"), "/", "&#47;"))) << title;
        EXPECT_FALSE(file.contains("/Encrypt")) << "print finishing would take the file for a locked one";
    }
}

TEST(Metadata, ListsWhatIsKnown)
{
    // The second, empty title does not replace "T", as the expected Info dictionary shows.
    auto metadata = Metadata().with_title("T").with_title("").with_authors({ "Ann", "Bo" }).with_keywords({ "a", "b" }).with_language("en-GB");
    // In the Info dictionary month 13 is held at 12 and hour 25 at 23, and the missing day, minute
    // and second become 01, 00 and 00. No modification date is set, so ModDate repeats this one.
    metadata.creation_date = metadata::DateTime { .year = 2024, .month = 13, .hour = 25, .utc_offset_hour = -5, .utc_offset_minute = 30 };
    auto file = with(metadata);
    EXPECT_TRUE(file.contains("<</Title(T)/Keywords(a, b)/Author(Ann, Bo)/ModDate(D:20241201230000-05'30)/CreationDate(D:20241201230000-05'30)>>")) << file;
    EXPECT_TRUE(file.contains("/Lang(en-GB)"));
    EXPECT_TRUE(file.contains("<dc:creator><rdf:Seq><rdf:li>Ann, Bo</rdf:li></rdf:Seq></dc:creator>"));
    EXPECT_TRUE(file.contains("<xmp:CreateDate>2024-13-01T25:00:00-05:30</xmp:CreateDate>"));

    auto newest = with(metadata, { .pdf_version = PdfVersion::Pdf20 });
    // From PDF 2.0 on the authors are expected in XMP alone, each as an entry of its own and no
    // longer joined by a comma.
    EXPECT_FALSE(newest.contains("/Author"));
    EXPECT_TRUE(newest.contains("<rdf:li>Ann</rdf:li><rdf:li>Bo</rdf:li>"));
    EXPECT_FALSE(with(Metadata().with_language("de")).contains("/Info")) << "a language alone is no information";
}

TEST(Metadata, NamesTheArchiveStandard)
{
    auto metadata = Metadata().with_title("T").with_creator("Folvane");
    metadata.creation_date = metadata::DateTime { .year = 2024 };
    auto b = with(metadata, { .pdf_a = PdfALevel::A2b, .pdf_version = PdfVersion::Pdf17 });
    EXPECT_TRUE(b.contains("<pdfaid:part>2</pdfaid:part>\n<pdfaid:conformance>B</pdfaid:conformance>"));
    // Three parts, so two matches: one instance for each event in the history.
    EXPECT_EQ(split(b, "_source</stEvt:instanceID>").size(), 3U) << "saved and converted";
    auto f = with(metadata, { .pdf_a = PdfALevel::A4f, .pdf_version = PdfVersion::Pdf20 });
    EXPECT_TRUE(f.contains("<pdfaid:rev>2020</pdfaid:rev>\n<pdfaid:conformance>F</pdfaid:conformance>"));
    EXPECT_FALSE(f.contains("/Info "));
    EXPECT_FALSE(f.contains("<pdfaExtension:schemas>"));
    // The name tree for embedded files is expected at this level even when nothing is embedded.
    EXPECT_TRUE(f.contains("/Names<</EmbeddedFiles<</Names[]>>>>"));

    SKIP_WITHOUT("xmllint");
    // With --noout xmllint prints only complaints, so no output means well-formed XML.
    EXPECT_EQ(output_of("pdfinfo -meta FILE | xmllint --noout -", b), "");
}

}
