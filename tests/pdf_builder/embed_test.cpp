/*
 * Checks how pages of other PDF files are placed, copied and judged. small_pdf writes a tiny
 * source by hand, source reads it, and with draws its first page on a new page and returns the
 * finished file, in which the tests search for pieces of text. Others ask the source through needs
 * what the page calls for, such as missing typefaces or screen colours, before anything is drawn.
 * A page that can't be copied shows up when the document is finished. The expected texts rely on
 * compact writing, which with switches on.
 */
#include "tests/pdf_builder/written_file.hpp"

#include "base/drawing.hpp"
#include "base/text.hpp"

#include <zlib.h>

namespace {

using namespace folvane;
using namespace folvane::pdf_builder;
using configure::PdfVersion;
using interchange::embed::SourcePdf;
using surface::Surface;

// A file of one page that leaves out what readers can do without. Its objects count on from 5.
std::string small_pdf(std::string const& page, std::string const& objects = "", std::string const& version = "1.4", std::string const& above = "")
{
    // Objects 1 to 4 are the catalog, the page tree, the page and its contents. page goes into the
    // dictionary of the page, above into that of the tree, from which pages inherit, and objects
    // is added as it stands. The blanks after f fill the stream up to its stated length of 20.
    // There is no table of object positions, so a reader has to find the objects by itself.
    return "%PDF-" + version + "\n1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj\n2 0 obj <</Type/Pages/Count 1/Kids[3 0 R]" + above + ">> endobj\n"
        + "3 0 obj <</Type/Page/Parent 2 0 R/Contents 4 0 R" + page + ">> endobj\n"
        + "4 0 obj <</Length 20>> stream\n0 0 20 10 re f      \nendstream endobj\n" + objects + "\ntrailer <</Root 1 0 R>>\n%%EOF\n";
}

// So many times 16 megabytes, in a few thousand bytes each.
std::string packed_blanks(int times)
{
    // 16 << 20 is 16'777'216. deflate is called a single time, so the room for the packed bytes
    // has to take the whole result.
    std::string blanks(16 << 20, ' '), packed(100'000, '\0');
    z_stream stream = {};
    // A negative window size makes zlib write bare deflate data. The head is added once below,
    // since one in each piece would break the joined stream.
    constexpr int without_head = -15;
    deflateInit2(&stream, 6, Z_DEFLATED, without_head, 8, Z_DEFAULT_STRATEGY);
    stream.next_in = reinterpret_cast<Bytef*>(blanks.data());
    stream.avail_in = static_cast<uInt>(blanks.size());
    stream.next_out = reinterpret_cast<Bytef*>(packed.data());
    stream.avail_out = static_cast<uInt>(packed.size());
    // A full flush ends at a whole byte and forgets what went before, so the piece can be repeated
    // behind itself. Z_FINISH would mark its end as the end of the stream.
    deflate(&stream, Z_FULL_FLUSH);
    packed.resize(stream.total_out);
    deflateEnd(&stream);
    // The head of a zlib stream, which FlateDecode expects.
    std::string all("\x78\x9C");
    while (times-- > 0)
        all += packed;
    // An empty last block closes the stream. The length is given because the second byte is zero
    // and would otherwise be lost.
    return all + std::string("\3\0", 2);
}

// Meant for files that have to be readable, as a failure isn't handled. The test with a text that
// is no PDF calls SourcePdf::read directly.
SourcePdf source(std::string file) { return SourcePdf::read(std::make_shared<std::string const>(std::move(file))).value(); }

std::string with(SourcePdf const& source, configure::SerializeSettings settings = readable_settings())
{
    // Overrides what the caller set, so dictionaries come out without spaces: /Subtype/Form here,
    // but /Subtype /Form in AreCopiedOnce, which calls drawn itself.
    settings.readable_content = false;
    return drawn([&](Surface& surface) { surface.draw_pdf_page(source, { 100, 50 }, 0); }, std::move(settings));
}

TEST(EmbeddedPages, StandUprightInTheirBox)
{
    // form is a piece of the written file and size what page_size reports, before the page is
    // scaled to the 100 by 50 of with.
    struct Case {
        char const* why;
        std::string_view page, form;
        Size size;
    };
    // The matrix brings the turned visible part to the origin. With Rotate 90 it takes (x, y) to
    // (y - 20, 510 - x), so the corner (10, 20) lands on (0, 500) and (510, 720) on (700, 0),
    // which gives 700 by 500. A crop box that is too large keeps its BBox while the size is cut to
    // the media box. Where the two don't meet, the size of A4 stands in, and a width of 0.5 is
    // raised to 1.
    constexpr Case cases[] = {
        { "a visible part", "/MediaBox[0 0 600 800]/CropBox[10 20 510 720]", "/BBox[10 20 510 720]/Matrix[1 0 0 1 -10 -20]", { 500, 700 } },
        { "turned", "/MediaBox[0 0 600 800]/CropBox[10 20 510 720]/Rotate 90", "/Matrix[0 -1 1 0 -20 510]", { 700, 500 } },
        { "turned the other way", "/MediaBox[0 0 60 80]/Rotate -90", "/Matrix[0 1 -1 0 80 0]", { 80, 60 } },
        { "upside down", "/MediaBox[0 0 60 80]/Rotate 180", "/Matrix[-1 0 0 -1 60 80]", { 60, 80 } },
        { "more than there is", "/MediaBox[0 0 60 80]/CropBox[-9 -9 90 90]", "/BBox[-9 -9 90 90]/Matrix[1 0 0 1 0 0]", { 60, 80 } },
        { "nothing visible counts as A4", "/MediaBox[0 0 60 80]/CropBox[90 90 99 99]", "/Matrix[1 0 0 1 -90 -90]", { 595.2756, 841.8898 } },
        { "a hair", "/MediaBox[0 0 0.5 80]", "/Matrix[1 0 0 1 0 0]", { 1, 80 } },
    };
    for (auto const& [why, page, form, size] : cases) {
        auto pdf = source(small_pdf(std::string(page)));
        EXPECT_NEAR(pdf.page_size(0).width, size.width, 0.001) << why;
        EXPECT_NEAR(pdf.page_size(0).height, size.height, 0.001) << why;
        EXPECT_TRUE(with(pdf).contains(form)) << why << with(pdf);
    }
}

TEST(EmbeddedPages, BringTheResourcesThatTheyInherit)
{
    // F2 is set both on the page and in the tree, F10 in the tree alone. Object 5 refers to
    // itself, to an object that doesn't exist and to the page tree.
    auto pdf = source(small_pdf("/MediaBox[0 0 20 10]/Resources<</ExtGState<</F2 5 0 R>>>>", "5 0 obj <</LW 5/Loop 5 0 R/Missing 99 0 R/Tree 2 0 R>> endobj", "1.4",
        "/Resources<</ExtGState<</F2 <</LW 1>>/F10 <</LW 10>>>>>>"));
    auto file = with(pdf);
    // The names of both levels are joined. F2 is followed by a reference and not by <</LW 1>>, so
    // the entry of the page has won over the inherited one.
    EXPECT_TRUE(file.contains("/Resources<</ExtGState<</F10<</LW 10>>/F2 ")) << file;
    // The loop has to end in a reference, as copying the object again each time would never stop.
    EXPECT_TRUE(file.contains("/LW 5/Loop ")) << file;
    // Object 2 of the source becomes object 1 of the new file. Following it would pull the
    // source's own pages along.
    EXPECT_TRUE(file.contains("/Missing null/Tree 1 0 R")) << "the tree is our own";
    EXPECT_FALSE(file.contains("/Transparency"));

    SKIP_WITHOUT("qpdf");
    EXPECT_TRUE(output_of("qpdf --check FILE", file).contains("No syntax or stream encoding errors"));
}

// A press wants to know it.
TEST(EmbeddedPages, SayHowLongTheirTrueTypeProgramsAre)
{
    auto const blanks = packed_blanks(1);
    struct Case {
        char const* why;
        std::string program, length;
    };
    // Each program continues a dictionary that is opened further down. Length1 is the length after
    // unpacking, so the packed blanks give 16 times 1024 times 1024. A length that the file states
    // is kept even where it doesn't match, like 9 for three bytes.
    Case const cases[] = {
        { "left out", "/Length 3>> stream\nabc", "/Length1 3>>" },
        { "packed", "/Filter/FlateDecode/Length " + std::to_string(blanks.size()) + ">> stream\n" + blanks, "/Length1 16777216>>" },
        { "said", "/Length1 9/Length 3>> stream\nabc", "/Length1 9>>" },
        { "damaged", "/Filter/FlateDecode/Length 3>> stream\nabc", "" },
    };
    for (auto const& [why, program, length] : cases) {
        auto const pdf = source(small_pdf("/Resources<</Font<</a <</FontDescriptor <</FontFile2 5 0 R>>>>>>>>", "5 0 obj <<" + program + "\nendstream endobj"));
        auto const file = with(pdf);
        EXPECT_TRUE(file.contains("/FontFile2")) << why;
        // An empty length means that none may be written: the damaged program is still copied, but
        // its length can't be found out.
        EXPECT_TRUE(length.empty() ? !file.contains("/Length1") : file.contains(length)) << why;
    }
}

TEST(EmbeddedPages, AreGroupsOnlyWhenTheyMixWithThePage)
{
    struct Case {
        char const* why;
        std::string_view resources;
        bool is_group;
    };
    // Each page declares a transparency group, yet the first two cases must lose it, because
    // values such as /ca 1 or /BM/Normal leave the page beneath untouched.
    constexpr Case cases[] = {
        { "a group of the page alone", "", false },
        { "states that hide nothing", "/ExtGState<</a<</ca 1/CA 1/SMask/None/BM/Normal>>>>", false },
        { "half see-through", "/ExtGState<</a<</ca 0.5>>>>", true },
        { "a blend mode", "/ExtGState<</a<</BM/Multiply>>>>", true },
        { "a picture with a soft mask", "/XObject<</a 5 0 R>>", true },
    };
    // These objects are part of each source, but only the last case refers to them. A soft mask
    // that the page doesn't reach must not count.
    constexpr char const* picture = "5 0 obj <</Type/XObject/Subtype/Image/Width 1/Height 1/ColorSpace/DeviceGray/BitsPerComponent 8/SMask 6 0 R/Length 1>> stream\nx\nendstream endobj\n"
                                    "6 0 obj <</Type/XObject/Subtype/Image/Width 1/Height 1/ColorSpace/DeviceGray/BitsPerComponent 8/Length 1>> stream\nx\nendstream endobj";
    for (auto const& [why, resources, is_group] : cases) {
        auto pdf = source(small_pdf("/MediaBox[0 0 20 10]/Group<</S/Transparency>>/Resources<<" + std::string(resources) + ">>", picture));
        EXPECT_EQ(with(pdf).contains("/S/Transparency"), is_group) << why;
    }
}

// Ornaments and maps arrive as pages that cairo has written. Only real opacity may cost the print file.
TEST(EmbeddedPages, KeepDrawingsPrintable)
{
    struct Case {
        std::string_view svg;
        bool is_group;
    };
    // The first six are opaque even though they use clips, gradients and markers. The last two let
    // the ground show through, by an opacity of a half and by a grey mask.
    constexpr Case cases[] = {
        { "<path d='M0 0L90 40' stroke='#000' stroke-width='.3'/><rect width='9' height='9' fill='#f60'/>", false },
        { "<text y='30' font-family='EB Garamond'>Old Harbour</text>", false },
        { "<clipPath id='c'><circle r='40'/></clipPath><rect width='90' height='40' clip-path='url(#c)'/>", false },
        { "<linearGradient id='g'><stop stop-color='#f00'/><stop offset='1' stop-color='#00f'/></linearGradient><rect width='90' height='40' fill='url(#g)'/>", false },
        { "<marker id='m' markerWidth='8' markerHeight='8'><path d='M0 0L8 4L0 8z'/></marker><path d='M9 9h40' stroke='#000' marker-end='url(#m)'/>", false },
        { "<style>.a{fill:#060}</style><g transform='rotate(20)'><rect class='a' width='9' height='9'/></g>", false },
        { "<rect width='90' height='40' fill-opacity='.5'/>", true },
        { "<mask id='m'><rect width='40' height='40' fill='#888'/></mask><rect width='90' height='40' mask='url(#m)'/>", true },
    };
    for (auto const& [content, is_group] : cases) {
        auto svg = "<svg xmlns='http://www.w3.org/2000/svg' width='90' height='40'>" + std::string(content) + "</svg>";
        auto drawing = drawing::read(std::make_shared<std::string const>(svg)).value();
        // The drawing goes through a whole PDF of its own, which is read back and embedded, so the
        // result depends on what the writer of that PDF puts into it as well as on the copying.
        auto file = with(source(drawing::to_pdf(*drawing, { 100, 50 }).value()));
        EXPECT_EQ(file.contains("/S/Transparency"), is_group) << content;
    }
}

// Their words can be searched, and lie below the picture of the page.
TEST(EmbeddedPages, AskForTheTypefacesThatTheyShow)
{
    struct Case {
        char const* why;
        std::string content;
        std::vector<std::string> missing;
    };
    // Text mode 3 paints nothing, and it belongs to the graphics state, so Q brings visible text
    // back in the third case. The quote operator shows words just as Tj does. In a Type0 font two
    // bytes can make one character, so the two blanks after /T are a single code and not two
    // spaces.
    Case const cases[] = {
        { "words that are seen", "BT /F 9 Tf (Anna) Tj ET", { "Times-Roman" } },
        { "words that can only be searched", "BT 3 Tr /F 9 Tf 9 9 Td (Dear) Tj (Anna) ' ET 0 0 9 9 re f", {} },
        { "only until the state is taken back", "q BT 3 Tr /F 9 Tf (Dear) Tj ET Q BT /F 9 Tf (Anna) Tj ET", { "Times-Roman" } },
        { "no words at all", "0 0 9 9 re f", {} },
        { "spaces alone", "BT /F 9 Tf (  ) Tj ET", {} },
        { "a dagger, of which both bytes look like spaces", "BT /T 9 Tf (  ) Tj ET", { "Song" } },
        { "words in forms that share their typefaces", "/X Do /Y Do", { "Courier", "Symbol" } },
    };
    for (auto const& [why, content, missing] : cases) {
        // The forms show their words only in the case that draws them. In the others their text
        // has mode 3, so it must not add a typeface to the list.
        auto const form = [&](std::string const& face) { return (content.starts_with("/X") ? "BT /" : "BT 3 Tr /") + face + " 9 Tf (Anna) Tj ET"; };
        auto const stream = [](std::string const& entries, std::string const& data) { return "<<" + entries + "/Length " + std::to_string(data.size()) + ">> stream\n" + data + "\nendstream endobj\n"; };
        // Object 8 holds the content of the case and takes the place of object 4. Both forms use
        // the resources in object 10, which name Courier and Symbol, though each form shows just
        // one of them. No font here carries a program.
        auto const pdf = source(replace_all(small_pdf("/MediaBox[0 0 20 10]/Resources<</Font<</F 5 0 R/T<</Type/Font/Subtype/Type0/BaseFont/Song/DescendantFonts[<</Type/Font/Subtype/CIDFontType0/BaseFont/Song>>]>>>>/XObject<</X 6 0 R/Y 9 0 R>>>>",
                                                "5 0 obj <</Type/Font/Subtype/Type1/BaseFont/Times-Roman>> endobj\n6 0 obj "
                                                    + stream("/Subtype/Form/BBox[0 0 9 9]/Resources 10 0 R", form("G"))
                                                    + "9 0 obj " + stream("/Subtype/Form/BBox[0 0 9 9]/Resources 10 0 R", form("H"))
                                                    + "10 0 obj <</Font<</G 7 0 R/H 11 0 R>>>> endobj\n11 0 obj <</Type/Font/Subtype/Type1/BaseFont/Symbol>> endobj\n"
                                                    + "7 0 obj <</Type/Font/Subtype/Type1/BaseFont/Courier>> endobj\n8 0 obj " + stream("", content)),
            "/Contents 4 0 R", "/Contents 8 0 R"));
        EXPECT_EQ(pdf.needs(0).value().missing_fonts, missing) << why;
        auto settings = readable_settings();
        settings.compress_streams = false;
        // For a screen the fonts stay even if no word is seen, since invisible words are there to
        // be searched.
        EXPECT_TRUE(with(pdf, settings).contains("/BaseFont")) << why << ", on a screen";
        settings.greys_in_black_ink = true;
        // For a press the fonts remain only where a word is seen. An unseen one would ask for a
        // typeface that leaves no mark on the paper.
        EXPECT_EQ(with(pdf, settings).contains("/BaseFont"), !missing.empty()) << why << ", for a press";
    }
}

TEST(EmbeddedPages, StayLinesUnderMarksThatViewersDraw)
{
    struct Case {
        char const* why;
        std::string note;
        bool is_drawn = true; // in red
    };
    // Some marks bring a look of their own in object 5, and of the tick's looks AS picks the one
    // called On. The others give just points or words, from which a look has to be made. Flag 2
    // hides a mark, and the icon of a comment isn't drawn either.
    Case const cases[] = {
        { "a line", "/Subtype/Ink/InkList[[1 1 9 9]]" },
        { "words", "/Subtype/FreeText/DA(/Helv 5 Tf 1 0 0 rg)/Contents(Start)" },
        { "a tick", "/Subtype/Widget/FT/Btn/AS/On/AP<</N<</On 5 0 R>>>>" },
        { "typed words", "/Subtype/Widget/FT/Tx/V(I)/DA(/Helv 5 Tf 1 0 0 rg)" },
        { "typed words with a look", "/Subtype/Widget/FT/Tx/V<FEFF65E5>/AP<</N 5 0 R>>" },
        { "a hidden line", "/Subtype/Ink/InkList[[1 1 9 9]]/F 2", false },
        { "the icon of a comment", "/Subtype/Text/Contents(Is this right?)", false },
    };
    for (auto const& [why, note, is_drawn] : cases) {
        // Each mark gets the same place and the colour red, which the notes may add to with a look
        // or with words.
        auto const file = small_pdf("/MediaBox[0 0 20 10]/Annots[<</Type/Annot/C[1 0 0]/Rect[0 0 20 10]" + note + ">>]",
            "5 0 obj <</Subtype/Form/BBox[0 0 9 9]/Length 23>> stream\n1 0 0 rg 0 0 9 9 re f  \nendstream endobj");
        // The form dictionary is slipped in behind /Catalog and says that the looks of fields have
        // yet to be made.
        auto const needs = source(replace_all(file, "/Catalog", "/Catalog/AcroForm<</NeedAppearances true>>")).needs(0).value();
        // Red is a screen colour, so this tells whether the mark was drawn at all.
        EXPECT_EQ(needs.screen_colours, is_drawn) << why;
        EXPECT_FALSE(needs.transparency) << why;
        EXPECT_EQ(needs.version, PdfVersion::Pdf14) << why;
        // Holds for the words too: /Helv is defined nowhere in the source, and yet no typeface is
        // reported, because the letters become lines.
        EXPECT_TRUE(needs.missing_fonts.empty()) << why;
    }
}

TEST(EmbeddedPages, GetManagedColourWhereItIsAskedFor)
{
    // One picture names the colour space directly, the other as the base of a palette, so a
    // replacement has to look inside arrays too.
    auto pdf = source(small_pdf("/MediaBox[0 0 20 10]/Resources<</XObject<</a 5 0 R/b 6 0 R>>>>",
        "5 0 obj <</Subtype/Image/Width 1/Height 1/ColorSpace/DeviceRGB/BitsPerComponent 8/Length 3>> stream\nxyz\nendstream endobj\n"
        "6 0 obj <</Subtype/Image/Width 1/Height 1/ColorSpace[/Indexed/DeviceRGB 0 <112233>]/BitsPerComponent 8/Length 1>> stream\nx\nendstream endobj"));
    auto const plain = with(pdf);
    // Three pieces mean two matches, one for each picture.
    EXPECT_EQ(split(plain, "/DeviceRGB").size(), 3U);
    auto settings = readable_settings();
    settings.avoid_device_color = true;
    auto managed = with(pdf, settings);
    EXPECT_FALSE(managed.contains("/DeviceRGB")) << managed;
    EXPECT_TRUE(managed.contains("/DefaultRGB "));
}

TEST(EmbeddedPages, AreCopiedOnce)
{
    auto first = small_pdf("/MediaBox[0 0 20 10]"), second = small_pdf("/MediaBox[0 0 30 10]");
    auto file = drawn([&](Surface& surface) {
        // The first file is read twice into strings of their own, so it has to be known again by
        // its bytes and not by its address.
        for (auto const& pdf : { source(first), source(second), source(first) })
            surface.draw_pdf_page(pdf, { 20, 10 }, 0);
    });
    // Two forms for three drawings.
    EXPECT_EQ(split(file, "/Subtype /Form").size(), 3U);
}

TEST(EmbeddedPages, SayWhyTheyCannotBeCopied)
{
    using interchange::embed::EmbeddedPageError;
    // The page is drawn and finished without complaint; the error comes out of the document's
    // finish, along with the location that was set before drawing.
    auto failure = [](std::string file, std::size_t page_index) {
        document::Document document;
        auto page = document.start_page();
        page.surface().set_location(7);
        page.surface().draw_pdf_page(source(std::move(file)), { 10, 10 }, page_index);
        page.finish();
        auto result = std::move(document).finish();
        EXPECT_EQ(std::get<document::EmbeddedPdfFailure>(result.error()).location, 7U);
        return std::get<document::EmbeddedPdfFailure>(result.error()).error;
    };
    EXPECT_EQ(std::get<interchange::embed::InvalidPage>(failure(small_pdf(""), 3)).page_index, 3U);
    // Sixteen bits per component came with PDF 1.5, and a document is written as 1.4 unless told
    // otherwise. The version reported is the one that the picture needs and not the 1.7 of the
    // head.
    auto const deep = small_pdf("/Resources<</XObject<</a 5 0 R>>>>", "5 0 obj <</Subtype/Image/Width 1/Height 1/ColorSpace/DeviceGray/BitsPerComponent 16/Length 2>> stream\nxx\nendstream endobj", "1.7");
    EXPECT_EQ(std::get<interchange::embed::VersionTooHigh>(failure(deep, 0)).version, PdfVersion::Pdf15);
    EXPECT_TRUE(with(source(small_pdf("", "", "1.7"))).contains("/Subtype/Form")) << "what a file says of itself doesn't count";
    EXPECT_FALSE(SourcePdf::read(std::make_shared<std::string const>("no PDF")));

    auto const reason = [&](std::string const& file) { return std::get<interchange::embed::UnreadablePage>(failure(file, 0)).reason; };
    // A 1 with forty zeros is beyond the largest float, about 3.4 times 10 to the 38th, so it
    // turns infinite there.
    auto const vast = small_pdf("/Resources<</ExtGState<</a<</LW 1" + std::string(40, '0') + ".0>>>>>>");
    EXPECT_EQ(reason(vast), "A number for the PDF is not finite.");
    // 200 pieces unpack to 3'355'443'200 bytes, more than a page may take up.
    auto const content = packed_blanks(200);
    auto const endless = small_pdf("", "5 0 obj <</Filter/FlateDecode/Length " + std::to_string(content.size()) + ">> stream\n" + content + "\nendstream endobj");
    // The contents are pointed at object 5. Which bound is met first depends on the machine, so
    // the check stops before the word that names it.
    EXPECT_TRUE(reason(replace_all(endless, "4 0 R", "5 0 R")).starts_with("The file is damaged.: it takes too ")); // much memory, or long
}

TEST(EmbeddedPages, LookAsTheyDid)
{
    SKIP_WITHOUT("pdftoppm");
    auto pdf = source(small_pdf("/MediaBox[0 0 40 20]"));
    // At 72 dots per inch a pixel is a point, so the coordinates below can be read as places on
    // the page.
    auto picture = output_of("pdftoppm -r 72 -gray FILE", with(pdf));
    // The head of the picture varies in length, so the pixels are counted from the end: 200 by 100
    // of one byte each.
    auto pixels = picture.substr(picture.size() - 200 * 100);
    auto is_black = [&](std::size_t x, std::size_t y) { return pixels[200 * y + x] == 0; };
    // The lower left quarter of the source is black, and so is that of its box of 100 by 50.
    EXPECT_TRUE(is_black(2, 47) && is_black(47, 27));
    // The page grows by 2.5, so the black rectangle of 20 by 10 covers x from 0 to 50 and, counted
    // from the top, y from 25 to 50. These three points lie just above it, to its right and below
    // the box.
    EXPECT_FALSE(is_black(2, 22) || is_black(53, 47) || is_black(2, 53));
}

}
