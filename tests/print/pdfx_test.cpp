/*
 * Writes small PDF files by hand, converts them with convert_to_pdfx, and judges the outcome by
 * reading the file back, by the refusal text, or by what check_pdfx finds. file_with lays down
 * five fixed objects and numbers further ones from 6, so references such as 7 0 R in the cases
 * depend on their place in the list. The later tests hand the reader broken tables, trees and
 * links that run in circles, and files cut or altered at each byte.
 */
#include "base/text.hpp"
#include "folvane/render/conforms.hpp"
#include "folvane/render/pdf_reader.hpp"
#include "tests/print/small_print.hpp"

namespace folvane::render::pdfx {

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Objects 1 to 5, and more from 6 on.
std::string file_with(std::vector<std::string> const& more = {})
{
    // Page 1 carries an old TrimBox and an annotation that conversion is expected to drop, and
    // page 2 has stray spaces and a narrower sheet. Its contents are object 6, so the first extra
    // object a test passes becomes the content of page 1.
    std::vector<std::string> objects {
        "<</Type/Catalog/Pages 2 0 R>>",
        "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2>>",
        "<</Type/Page/MediaBox[0 0 100 100]/Annots[9 0 R]/TrimBox[1 1 2 2]/Contents 6 0 R>>",
        "<</Type /Page/MediaBox [ 0 0 90 100 ]>>",
        "<</Title(A stream)/CreationDate(D:2000)/ModDate(D:2000)/Trapped/Unknown>>",
    };
    objects.insert(objects.end(), more.begin(), more.end());
    // Size counts object 0, the head of the free list, so five objects give 6.
    auto const size = std::to_string(objects.size() + 1);
    std::string file = "%PDF-1.4\n", table = "xref\n0 " + size + "\n0 65535 f \n";
    for (std::size_t i = 0; i < objects.size(); ++i) {
        // The offset must be taken before the object is appended. The first is 9, the length of
        // the header line, and a reader test looks for exactly that entry.
        table += std::to_string(file.size()) + " 00000 n \n";
        file += std::to_string(i + 1) + " 0 obj\n" + objects[i] + "\nendobj\n";
    }
    // The table is joined to a copy, so file.size() is still the end of the objects, which is
    // where xref begins.
    return file + table + "trailer\n<</Size " + size + "/Root 1 0 R/Info 5 0 R/ID[<A1><B2>]>>\nstartxref\n" + std::to_string(file.size()) + "\n%%EOF";
}

PdfxOptions options_for(PdfxStandard standard)
{
    // The trim reaches the sheet's edge on the binding side: left on a right-hand page, right on a
    // left-hand one.
    return { .bleed = true, .bleed_box = { 0, 0, 100, 100 }, .trim_recto = { 0, 5, 95, 95 }, .trim_verso = { 5, 5, 100, 95 }, .standard = standard };
}

std::vector<std::string> findings_in(std::string const& file, PdfxStandard standard)
{
    std::vector<std::string> messages;
    for (auto const& finding : conforms::check_pdfx(file, standard))
        messages.push_back(finding.message);
    return messages;
}

}

TEST(Pdfx, AppendsBoxesConditionAndClaim)
{
    auto options = options_for(PdfxStandard::X1a);
    options.intent = { "a/b >> (c)", "", "é", "profile" };
    auto const file = convert_to_pdfx(file_with(), options).value();
    // The source bytes stay as they were, and new objects follow from number 6.
    EXPECT_TRUE(file.starts_with(file_with() + "\n6 0 obj\n<</N 4"));

    auto const tail = pdf_reader::read_pdf_tail(file).value();
    auto const object = [&](pdf_reader::ObjectNumber number) { return pdf_reader::object_dictionary(tail, number).value(); };
    EXPECT_EQ(object(3), "/Type/Page/MediaBox[0 0 100 100]/Contents 6 0 R/TrimBox[0.0000 5.0000 95.0000 95.0000]/BleedBox[0.0000 0.0000 100.0000 100.0000]");
    // The verso trim runs to 100, but this page is 90 wide, so it is cut off at 90.
    EXPECT_EQ(pdf_reader::key_box(object(4), "/TrimBox"), (Box { 5, 5, 90, 95 })) << "a left-hand page, and a narrow one";
    EXPECT_EQ(pdf_reader::stream_data(tail, 6), "profile");
    // Slash and angle brackets become octal escapes and parentheses take a backslash, so the text
    // cannot end its string or dictionary early. Text beyond ASCII is written as UTF-16 in hex,
    // after the mark FEFF.
    EXPECT_EQ(object(7), R"(/Type/OutputIntent/S/GTS_PDFX/OutputConditionIdentifier(a\057b \076\076 \(c\))/OutputCondition<FEFF00E9> /DestOutputProfile 6 0 R)");
    EXPECT_TRUE(object(*tail.info).ends_with("(D:2000)/GTS_PDFXVersion(PDF/X-1a:2003)/GTS_PDFXConformance(PDF/X-1a:2003)/Trapped/False"));
    EXPECT_EQ(tail.id, "<A1><B2>");
    // Object 0, the five sources and the new numbers 6 to 9 make ten.
    EXPECT_EQ(tail.size, 10u);
}

TEST(Pdfx, RefusesWhatAPressWould)
{
    using enum PdfxStandard;
    struct Case {
        PdfxStandard standard;
        std::vector<std::string> objects;
        std::string reason;
    };
    // Both strings are fragments: face leaves its dictionary open for more keys, and red begins by
    // closing one. The stream data is 9 bytes, eight characters and a newline.
    std::string const face = "<</Type/FontDescriptor/FontName /ABCDEF+Serif", red = ">>\nstream\n1 0 0 rg\nendstream";
    // A reason of "(none)" means that conversion must succeed. Seven faults of a kind end in
    // "...and 2 more", so five are spelled out.
    Case const cases[] = {
        { X3, { face + ">>" }, "\n  ABCDEF+Serif is not embedded" },
        { X3, { face + "/FontFile2 7 0 R>>", "<</Length1 13" + red }, "says its program is 13 bytes and it is 9" },
        { X3, { face + "/FontFile2 7 0 R>>", "<</Length1 9/Length 9>>\nstream\n1 0 0 rg\n\nendstream" }, "(none)" },
        { X3, { face + "/FontFile2 7 0 R>>", "<<" + red }, "with no /Length1" },
        { X3, { face + "/FontFile3 7 0 R>>", "<<" + red }, "does not say which kind it is" },
        { X3, { "<</Type/FontDescriptor/FontName/ABCDEF+BitstreamVera/FontFile2 7 0 R>>", "<</Length1 9" + red }, "(none)" },
        { X3, { "<</Type/Font/Subtype/Type3/FontDescriptor 7 0 R>>", face + ">>" }, "(none)" },
        { X3, { "<</Subtype/Image/ColorSpace/DeviceRGB>>" }, "a picture is in /DeviceRGB, which PDF/X-3:2003 does not allow" },
        { X3, { "<</Subtype/Image/ColorSpace 7 0 R>>", "[/ICCBased 8 0 R]", "<</BM /Normal/SMask /None/CA 1>>" }, "(none)" },
        { X1a, { "<</Subtype/Image/ColorSpace 7 0 R>>", "[/ICCBased 8 0 R]" }, "/ICCBased, which PDF/X-1a:2003 does not allow\n  1 object(s) are in managed" },
        { X1a, { "<<" + red }, "page 1 asks for a colour in DeviceRGB" },
        { X1a, { "<<>>", "<</Subtype/Form" + red }, "a picture is in /DeviceRGB" },
        { X1a, { "<</ShadingType 2/ColorSpace /DeviceRGB>>" }, "a picture is in /DeviceRGB" },
        { X3, { "<</Group<</S/Transparency>>>>" }, "a transparency group" },
        { X3, { "<</SMask 3 0 R/ca 0.50/BM/Multiply>>" }, "transparency\n  something in the file is 0.5 opaque, and a press has no way to print that\n  a blend mode of /Multiply" },
        { X3, std::vector<std::string>(7, "<</CA 0>>"), "print that\n  ...and 2 more" },
    };
    for (auto const& [standard, objects, reason] : cases)
        EXPECT_THAT(refusal(convert_to_pdfx(file_with(objects), options_for(standard))), HasSubstr(reason));
}

TEST(Pdfx, ChecksWhatAFileSaysOfItself)
{
    struct Case {
        std::string_view sound, faulty, finding; // of equal length, so that no object moves
    };
    // Each change must yield exactly one finding. For the TrimBox, only page 1 starts at 0.0000,
    // so moving that edge to -0.020 puts it outside the BleedBox and leaves page 2 alone.
    constexpr Case cases[] = {
        { "%PDF-1.4", "%PDF-1.7", "the file says it is %PDF-1.7" },
        { "/Title(A stream)", "/Title()        ", "/Title is missing or empty" },
        { "/Trapped/False", "/Trapped/Maybe", "/Trapped is /Maybe" },
        { "X-3:2003", "X-3:2002", "GTS_PDFXVersion says PDF/X-3:2002 and this file was made as PDF/X-3:2003" },
        { "/RegistryName", "/Unregistered", "the condition (CGATS TR 003) is neither in a registry" },
        { "/OutputIntents", "/OtherContents", "names no printing condition" },
        { "/TrimBox[0.0000", "/TrimBox[-0.020", "page 1's BleedBox does not contain its TrimBox" },
        { "/Contents", "/ArtBox  ", "page 1 has both" },
        { "/Type/Catalog", "/AA/Something", "the file has an action attached to it" },
    };
    auto const file = convert_to_pdfx(file_with(), options_for(PdfxStandard::X3)).value();
    for (auto const& [sound, faulty, finding] : cases)
        EXPECT_THAT(findings_in(replace_all(file, sound, faulty), PdfxStandard::X3), ElementsAre(HasSubstr(std::string(finding))));
}

TEST(PdfReader, SaysWhyItCannotRead)
{
    auto const file = file_with();
    auto const changed = [&](std::string_view old_part, std::string_view new_part) {
        return refusal(pdf_reader::read_pdf_tail(replace_all(file, old_part, new_part)));
    };
    EXPECT_EQ(changed("startxref", "x"), "this PDF has no startxref, so it is not one Folvane wrote");
    // The extra digits go in front of the real offset, which sends it far past the end of the
    // file.
    EXPECT_THAT(changed("startxref\n", "startxref\n9999"), HasSubstr("cross-references in a stream"));
    EXPECT_EQ(changed("\n9 00000 n", "\n99999999 00000 n"), "object 1 is not a dictionary");
    // The page tree now names itself as its first child, so a limit on depth has to end the walk.
    EXPECT_EQ(changed("[3 0 R", "[2 0 R"), "this PDF's page tree is deeper than any book");
    EXPECT_EQ(changed("[3 0 R", "[7 0 R"), "object 7 is not in the cross-reference table");

    // Two tables point at each other through /Prev. The added link sits after the first table, so
    // that table's offset holds, and padding to the old size plus 99 puts the second table exactly
    // where the link says. Its startxref is worked out before the append, so it names the same
    // place. The reader must go round once and still find two pages.
    auto const second = "/Prev " + std::to_string(file.size() + 99), first = "/Prev " + std::to_string(file.find("xref"));
    auto circle = replace_all(file, "/Root", second + "/Root");
    circle.resize(file.size() + 99, '\n');
    circle += "xref\ntrailer\n<</Size 6/Root 1 0 R" + first + ">>\nstartxref\n" + std::to_string(circle.size());
    EXPECT_EQ(pdf_reader::read_pdf_tail(circle).value().pages.size(), 2u);
}

TEST(PdfReader, StaysWithinAFileThatIsCutOrDamagedAnywhere)
{
    auto const sound = file_with({ "<</Subtype/Form/Filter/FlateDecode>>\nstream\r\nx\nendstream" });
    auto const file = convert_to_pdfx(sound, options_for(PdfxStandard::X1a)).value();
    for (std::size_t at = 0; at < file.size(); ++at) {
        // The check runs on each cut, even where nothing is expected of it. From the last trailer
        // on, a cut may leave enough to read, so findings are demanded only before that.
        if (auto const findings = findings_in(file.substr(0, at), PdfxStandard::X1a); at < file.rfind("trailer")) {
            EXPECT_FALSE(findings.empty()) << at;
        }
        // These bytes can open a string, open a dictionary or change a number. The result is
        // dropped, since the conversion need only return.
        for (auto const byte : { '(', '<', '9' })
            (void)convert_to_pdfx(std::string(file).replace(at, 1, 1, byte), {});
    }
}

}
