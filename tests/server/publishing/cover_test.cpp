// The cover for print, from the book file to the sheet that other programs read.
#include "base/number.hpp"
#include "folvane/printing/cover.hpp"
#include "folvane/release/build_records.hpp"
#include "tests/git_home.hpp"
#include "tests/print/small_print.hpp"
#include "tests/server/small_book.hpp"

#include <nlohmann/json.hpp>

namespace folvane::gui::server {
namespace {

using testing::AllOf;
using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

// Three samples make one pixel, in the order red, green, blue, so a pixel cut out of a drawn page
// can be compared with these directly.
Samples const red { 255, 0, 0 }, green { 0, 255, 0 }, white { 255, 255, 255 };

// A sheet is made for any page count, without setting a book of that length.
struct Covered : SmallPrint {
    // The red picture is written after the base has its settings, so that a table can name a.png
    // as its art. Tests that need other art write over it or add files of their own.
    explicit Covered(std::string const& settings)
        : SmallPrint("Words.", settings)
    {
        write("a.png", png_of(red));
    }
    // The project, the book and the design are asked for at the time of the call, so settings that
    // a test changes in between count for the next sheet. The page count comes from the caller and
    // not from the few words of the manuscript.
    Result<cover::CoverSheet> sheet(std::uint64_t pages) const { return cover::read_cover_sheet(project(), book(), design(), pages); }
    // A refusal from sheet() is passed on by TRY before anything is drawn, so refusal(make(n))
    // shows faults of the table as well as those of the art.
    Result<cover::CoverMadeFor> make(std::uint64_t pages) const { return cover::cover_wraparound(TRY(sheet(pages)), book().meta, design(), file, folder); }
    // Commands run in the folder of the PDF, which lets them name cover.pdf without a path. The
    // text that they print is the result.
    std::string run(std::string const& command) const { return run_in(file.parent_path(), command); }

    // Needs a cover that has been made. The page is drawn at 20 dots to the inch and measured from
    // its top left corner, so (9, 4) is column 180 of row 80. A point has to lie on the sheet,
    // since the index is not checked against the picture's end.
    Samples colour_at(double x, double y) const // inches
    {
        run("pdftoppm -r 20 -png -singlefile cover.pdf drawn");
        auto const drawn = to_rgb(read_pixels(files::read(file.parent_path() / "drawn.png").value()).value());
        auto const pixel = drawn.samples.begin() + 3 * (int(y * 20) * int(drawn.size.width) + int(x * 20));
        return { pixel, pixel + 3 };
    }
    // The output lies beside the book's folder and not in it. cover.toml and cover-front.png are
    // written next to this file.
    files::Path file = around.path / "out/cover.pdf";
};

// A pixel matches when its samples are less than 70 away from those wanted. That leaves room for a
// change of colour space and for blending at 20 dots to the inch, yet still tells red from teal.
// The colour is captured by value because the matcher outlives the temporary that it is often
// given.
auto near(Samples const& colour)
{
    return testing::Truly([colour](Samples const& found) { return std::ranges::equal(found, colour, [](int a, int b) { return std::abs(a - b) < 70; }); });
}

TEST(Cover, SaysWhatIsWrongWithItsTable)
{
    // The jacket rows go from one missing length to the next: with flap given it asks for board or
    // square, and with those it asks for hinge. A number where text is wanted counts as missing,
    // as flap = 3 shows. Only the start of a sentence is compared, so the advice after it may
    // change.
    constexpr std::pair<std::string_view, std::string_view> cases[] = {
        { "back = 'a.png'", "[cover] needs a front = \"...\", or a wrap" },
        { "jacket = 'a.png'\nwrap = 'a.png'", "[cover] declares both jacket and wrap." },
        { "jacket = 'a.png'\nflap = 3", "[cover] needs flap = " },
        { "jacket = 3\nsquare = '1'", "[cover] says square or board" },
        { "jacket = 'a.png'\nflap = '3'\nsquare = '1'", "[cover] needs board = " },
        { "jacket = 'a.png'\nflap = '3'\nboard = '1'", "[cover] needs square = " },
        { "jacket = 'a.png'\nflap = '3'\nboard = '1'\nsquare = '1'", "[cover] needs hinge = " },
        { "wrap = 'a.png'\nfit = 'Spine'", "unknown cover fit Spine — try spine, stretch, exact" },
        { "front = 'a.png'\npaper = 'parchment'\ncaliper = 1", "unknown paper parchment — try " },
        { "front = 'a.png'\nprinter = 'mine.toml'", "no printer profile called" },
        { "jacket = 'a.png'\nflap = 'wide'", "[cover] says flap = \"wide\", which is no length." },
    };
    for (auto const& [table, sentence] : cases)
        EXPECT_THAT(refusal(Covered("[cover]\n" + std::string(table)).sheet(100)), StartsWith(std::string(sentence)));
}

TEST(Cover, IsAsWideAsTheBookIsThick)
{
    // The width is two trims of 5.5 inches, two bleeds and the spine. An odd page count goes up to
    // the next even one, since a leaf has two sides: 301 pages are as thick as 302, at 0.0025
    // inches a page. In the second row the paper under [production] wins over the one under
    // [cover]. In the third, 25.4 mm is a bleed of one inch, which makes 11 + 2 = 13 wide and 8.5
    // + 2 = 10.5 tall.
    struct {
        std::string settings;
        std::uint64_t pages;
        double wide, tall;
    } const cases[] = {
        { "", 301, 11.25 + 302 * 0.0025, 8.75 },
        { "paper = 'cream'\n[production]\npaper = 'white'", 300, 11.25 + 300 * 0.002252, 8.75 },
        { "caliper = 0.003\nbleed = '25.4 mm'\n[production]\nprovider = 'lulu'", 100, 13 + 0.3 + 0.06, 10.5 },
        { "jacket = 'a.png'\nflap = '3in'\nhinge = '18pt'\nsquare = '0.125'\nboard = '0.1 inches'", 200, 18.7, 9 },
    };
    for (auto const& [settings, pages, wide, tall] : cases) {
        // For the jacket: 6 inches of flaps, two panels of 5.5 + 0.125, two hinges of 18pt or
        // 0.25, a spine of 200 × 0.0025 with two boards of 0.1, and 0.25 of bleed. That is 6 +
        // 11.25 + 0.5 + 0.7 + 0.25 = 18.7. The height has the square twice: 8.5 + 0.25 + 0.25 = 9.
        auto const size = cover::sheet_size(Covered("[cover]\nfront = 'a.png'\n" + settings).sheet(pages).value());
        EXPECT_NEAR(size.width, wide, 1e-9) << settings;
        EXPECT_NEAR(size.height, tall, 1e-9) << settings;
    }
}

TEST(Cover, IsASheetThatAPressTakes)
{
    // Both pictures are half transparent over a blue background, so that a colour shows whether
    // the art was laid over the background or in place of it. The back is taken from outside the
    // book's folder, by way of the parent folder.
    Covered const book("authors = ['Ann Ott', 'Bo Li']\n[cover]\nfront = 'front/art.png'\nback = '../art.png'\nbackground = '#0000ff'\n"
                       "barcode = 'reserve'\nprinter = 'ingramspark-paperback'");
    book.write("front/art.png", png_of({ 255, 0, 0, 128 }));
    book.around.write("art.png", png_of({ 0, 255, 0, 128 }));
    ASSERT_EQ(refusal(book.make(301)), "(none)");
    // The spine is 302 × 0.0025 = 0.755 inches, and the sheet 11.25 + 0.755 = 12.005. These are
    // the numbers that another program reads instead of measuring the PDF.
    EXPECT_EQ(book.around.read("out/cover.toml"),
        "pages = 301\ntrim = \"5.5x8.5in\"\npaper = \"" + book.sheet(1)->paper + "\"\nspine = 0.755\nbleed = 0.125\nsheet = \"12.005x8.750in\"\n");
    // The trim lies 0.125 inches, or 9 points, inside the sheet: 12.005 × 72 − 9 = 855.36 across
    // and 8.75 × 72 − 9 = 621 up.
    EXPECT_THAT(book.run("qpdf --check cover.pdf && pdfinfo -box cover.pdf && pdftotext cover.pdf -"),
        AllOf(Not(HasSubstr("(failed)")), HasSubstr("PDF/X-3"), ContainsRegex("TrimBox: +9.00 +9.00 +855.36 +621.00"), HasSubstr("Ann Ott and Bo Li")));
    // Red at 128 of 255 over blue gives 128, 0, 127. The back ends at 5.625 inches and the front
    // starts at 6.38, so x = 9 is on the front and x = 2 on the back.
    EXPECT_THAT(book.colour_at(9, 4), near({ 128, 0, 127 }));
    EXPECT_THAT(book.colour_at(2, 4), near({ 0, 128, 127 }));
    EXPECT_THAT(book.colour_at(3.7, 7.45), near(white)) << "the barcode's field";
    // Near the lower corner of the back by the spine, where the barcode's field must have ended
    // and the art must show again.
    EXPECT_THAT(book.colour_at(5.45, 8.45), near({ 0, 128, 127 }));

    // The same book has to give the same bytes, so nothing such as the time of making may get into
    // the PDF.
    auto const first = book.around.read("out/cover.pdf");
    ASSERT_TRUE(book.make(301));
    EXPECT_TRUE(book.around.read("out/cover.pdf") == first);

    // A printer may be a profile in the book's own folder. This one asks for PDF/X-1a, which has
    // no room for RGB, so the red picture must have been turned into CMYK.
    book.write("inks.toml", "[file]\nwrite = 'PDF/X-1a:2003'\n[geometry]\nbleed = '0.125in'");
    book.set("[cover]\nfront = 'front/art.png'\nprinter = 'inks.toml'");
    ASSERT_EQ(refusal(book.make(301)), "(none)");
    EXPECT_THAT(book.run("pdfimages -list cover.pdf"), AllOf(HasSubstr("cmyk"), Not(HasSubstr("rgb"))));

    // The page is 55 by 85 points, the proportions of the trim at a small scale. Its grey is
    // written as three equal RGB values, and the two spaces before the line's end bring the stream
    // to the 28 bytes that Length declares.
    book.write("grey.pdf", "%PDF-1.4\n1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj\n2 0 obj <</Type/Pages/Count 1/Kids[3 0 R]>> endobj\n"
                           "3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 55 85]/Contents 4 0 R>> endobj\n"
                           "4 0 obj <</Length 28>> stream\n.5 .5 .5 rg 0 0 55 85 re f  \nendstream endobj\ntrailer <</Root 1 0 R>>\n%%EOF\n");
    book.set("[cover]\nfront = 'grey.pdf'\nprinter = 'inks.toml'");
    EXPECT_EQ(refusal(book.make(301)), "(none)") << "its greys take black ink";
}

TEST(Cover, IsOneColourAllOverWhereItsFrontHasThatOfTheBackground)
{
    Covered const book("");
    // The picture on the front and the painted background reach the PDF by different ways, and a
    // conversion that treats them differently would show as a seam at the fold. Dark colours are
    // tried, and both standards, one of which forces the change to CMYK.
    for (auto const& [colour, background] : { std::pair(Samples { 15, 36, 24 }, "#0f2418"), { { 28, 28, 28 }, "#1c1c1c" }, { { 0, 0, 0 }, "#000000" } }) {
        book.write("a.png", png_of(colour));
        for (std::string const standard : { "PDF/X-3:2003", "PDF/X-1a:2003" }) {
            book.write("inks.toml", "[file]\nwrite = '" + standard + "'\n[geometry]\nbleed = '0.125in'");
            book.set("[cover]\nfront = 'a.png'\nprinter = 'inks.toml'\nbackground = '" + std::string(background) + "'");
            ASSERT_EQ(refusal(book.make(300)), "(none)");
            // With no art for the back, x = 2 shows the background alone, while x = 9 shows the
            // picture. They may differ by 4 at most, far less than near() allows, because the eye
            // sees them side by side.
            auto const back = book.colour_at(2, 1), front = book.colour_at(9, 1);
            EXPECT_TRUE(std::ranges::equal(back, front, [](int a, int b) { return std::abs(a - b) <= 4; })) << background << " " << standard << ": " << testing::PrintToString(back) << testing::PrintToString(front);
        }
    }
}

TEST(Cover, HasItsFrontOnTheLeftWhereABookReadsFromRightToLeft)
{
    Covered const book("");
    book.write("b.png", png_of({ 0, 128, 127 }));
    // The language is what turns the sheet round, as no setting under [cover] says so. The back
    // has a colour of its own to tell the two sides apart.
    book.write("book.toml", "[book]\ntitle = 'הדלת'\nauthor = 'Ann'\nlanguage = 'he'\n[cover]\nfront = 'a.png'\nback = 'b.png'\nbarcode = 'reserve'\nprinter = 'ingramspark-paperback'");
    ASSERT_EQ(refusal(book.make(300)), "(none)");
    EXPECT_THAT(book.colour_at(2, 4), near(red));
    EXPECT_THAT(book.colour_at(9, 4), near({ 0, 128, 127 }));
    // The field is mirrored with the back. The spine is 300 × 0.0025 = 0.75 inches, so the back
    // starts at 6.375 and this point is 1.925 from the fold. In the book that reads from left to
    // right, 3.7 is as far from its fold at 5.625.
    EXPECT_THAT(book.colour_at(8.3, 7.45), near(white)) << "the barcode's field, beside the spine";
}

TEST(Cover, ItsSpineHoldsAnyTitleOrSaysSo)
{
    Covered const book("");
    // Rewrites the whole book file with a new title and gives the refusal, or "(none)" when the
    // cover was made.
    auto const make = [&](std::string const& title) {
        book.write("book.toml", "[book]\ntitle = '" + title + "'\nauthor = 'Ann'\n[cover]\nfront = 'a.png'");
        return refusal(book.make(300));
    };
    // Marks that could be markup to a typesetter have to come out as plain text, both in the
    // document's title and in the type on the sheet.
    ASSERT_EQ(make("C# & $5: [A] *Tale*"), "(none)");
    EXPECT_THAT(book.run("pdfinfo cover.pdf; pdftotext cover.pdf -"), ContainsRegex("Title: +C# & \\$5: \\[A\\] \\*Tale\\*\n.*\\*Tale\\*"));

    ASSERT_EQ(make(std::string(120, 'n')), "(none)");
    // The fourth field between quotes is the word's yMin, its distance from the top of the sheet
    // in points. When no such word is found the value is 0, which fails the lower bound. 27 points
    // are 0.375 inches.
    auto const top = read_decimal(book.run("pdftotext -bbox cover.pdf - | grep -m1 '<word.*nnn' | cut -d'\"' -f4 | tr -d '\\n'")).value_or(0);
    EXPECT_THAT(top, AllOf(testing::Ge(27), testing::Lt(35))) << "just inside the safe area";
    // Type is made smaller only to a point. Past that the cover is refused, and the title is not
    // cut short.
    EXPECT_THAT(make(std::string(300, 'n')), StartsWith("The title and the author are too long for this spine."));
}

// From the type on the spine to the nearer fold, in inches. None when there is no type.
std::optional<double> clear_beside_type(Covered const& book, std::uint64_t pages)
{
    // One dot is about 0.0008 inches, fine enough for the smallest clearance tested, 0.03125,
    // which is 37.5 dots.
    constexpr double dots = 1200; // to the inch
    auto const size = cover::sheet_size(book.sheet(pages).value());
    auto const left = std::lround(size.spine_x * dots), width = std::lround(size.spine * dots);
    // Only the spine is drawn. It starts 150 dots or 0.125 inches down, below the bleed, and is
    // 10200 dots or 8.5 inches high, the height of the trim. The cover must have been made with
    // the same page count, or the window would miss the spine.
    book.run("pdftoppm -gray -png -singlefile -r 1200 -x " + std::to_string(left) + " -y 150 -W " + std::to_string(width) + " -H 10200 cover.pdf spine");
    auto const drawn = read_pixels(files::read(book.file.parent_path() / "spine.png").value()).value();
    std::optional<double> nearest;
    // Steps from pixel to pixel and looks at the first channel. A dark one counts as type, which
    // holds only when the art and the background are light.
    for (std::size_t at = 0; at < drawn.samples.size(); at += drawn.channels)
        if (drawn.samples[at] < 128) {
            auto const x = static_cast<long>(at / drawn.channels % drawn.size.width);
            // The distance is taken to whichever edge of the window is nearer. The first dark
            // pixel is compared with 1200, larger than a distance in inches can be here.
            nearest = std::min(nearest.value_or(dots), std::min(x, width - 1 - x) / dots);
        }
    return nearest;
}

TEST(Cover, TypeOnAThinSpineStaysAsFarFromTheFoldsAsItsPrinterWants)
{
    constexpr bool bare = false, with_type = true;
    // The rows come in pairs around the point where a spine gets too thin for type. 79 pages stay
    // bare on white but carry type on cream, which is the thicker paper. The clearance is what the
    // printer wants at each fold.
    struct {
        std::string production;
        std::uint64_t pages;
        double clear;
        bool has_type;
    } const cases[] = {
        { "provider = 'kdp'\npaper = 'white'", 79, 0.0625, bare },
        { "provider = 'kdp'\npaper = 'white'", 88, 0.0625, with_type },
        { "provider = 'kdp'\npaper = 'cream'", 79, 0.0625, with_type },
        { "provider = 'kdp'\npaper = 'white'", 110, 0.0625, with_type },
        { "provider = 'ingramspark'", 48, 0.03125, bare },
        { "provider = 'ingramspark'", 56, 0.03125, with_type },
        { "provider = 'lulu'", 81, 0.125, bare },
        { "provider = 'lulu'", 118, 0.125, with_type },
        { "provider = 'lulu'", 160, 0.125, with_type },
    };
    Covered const book("");
    book.write("a.png", png_of(white));
    for (auto const& [production, pages, clear, has_type] : cases) {
        // The title has an accent, a capital with a tail and brackets, so the type reaches as far
        // up and down as it is likely to. Black on white lets the measurement see nothing but the
        // type.
        book.write("book.toml", "[book]\ntitle = 'Égypte (Q)'\nauthor = 'Guy Élan'\n[cover]\nfront = 'a.png'\nbackground = '#ffffff'\nink = '#000000'\n[production]\n" + production);
        ASSERT_EQ(refusal(book.make(pages)), "(none)");
        auto const found = clear_beside_type(book, pages);
        EXPECT_EQ(found.has_value(), has_type) << production << ", " << pages;
        // A bare spine has no distance and passes here by taking the wanted one. The 0.001
        // forgives the rounding to a dot.
        EXPECT_GE(found.value_or(clear), clear - 0.001) << production << ", " << pages;
        // bare_spine has something to say exactly when nothing is printed there, so a reader is
        // told of it.
        EXPECT_EQ(cover::bare_spine(book.sheet(pages).value()).has_value(), !has_type);
    }
}

TEST(Cover, ARefusalLeavesTheEarlierOne)
{
    Covered const book("[cover]\nfront = 'a.png'");
    // The cover that must survive is made at 24 pages, and the rest of the test tries 100, so a
    // file replaced by mistake would have another size.
    ASSERT_TRUE(book.make(24));
    // One checksum over the PDF and its cover.toml, so that a change to either one is seen.
    auto const before = book.run("cat cover.* | cksum");
    // Forty bytes hold the signature and the header of a PNG, so its size can be read though its
    // picture cannot.
    book.write("cut.png", png_of(red).substr(0, 40));
    constexpr std::pair<std::string_view, std::string_view> cases[] = {
        { "front = 'none.png'", "no cover art at " },
        { "front = 'cut.png'", "The picture “cut.png” is damaged: it ends too early." },
        { "front = 'a.png'\nbackground = 'navy'", "typesetting the cover: " },
        { "front = 'a.png'\n[production]\nbinding = 'hardcover'", "A cover printed straight onto a case is not something Folvane sets yet." },
        { "wrap = 'a.png'", "the wraparound is 8.75in wide where the wrap is 11.50in. Draw it 11.500in by 8.750in — 3450 by 2625 pixels at 300 dpi" },
    };
    for (auto const& [table, sentence] : cases) {
        book.set("[cover]\n" + std::string(table));
        EXPECT_THAT(refusal(book.make(100)), HasSubstr(sentence));
    }
    // The last table still names the wrong wrap, yet the sheet can be read: its measures do not
    // depend on how the art fits. wrap_quarrel judges that, and accepts the very pixels that the
    // refusal asked for.
    auto const sheet = book.sheet(100);
    ASSERT_TRUE(sheet) << full_text(sheet.error());
    EXPECT_EQ(cover::wrap_quarrel(*sheet, PixelSize { 3450, 2625 }, cover::CoverFit::Exact), std::nullopt);
    // Thickness is judged before the art, or the ill-fitting wrap would be named instead. The 24
    // pages above were accepted.
    EXPECT_EQ(refusal(book.make(23)), "a book of 23 pages is too thin to bind");
    EXPECT_EQ(book.run("cat cover.* | cksum"), before);
}

TEST(Cover, IsTheSheetOnTheArtistsPage)
{
    struct Case {
        char const* why;
        std::string page; // in points; the sheet is 828 by 630, and lies 36 from each side where there are crop marks
        std::string refusal = "(none)";
    };
    std::string const marked = "/MediaBox[0 0 900 702]", asked_for = "in wide where the wrap is 11.50in. Draw it 11.500in by 8.750in";
    // 828 by 630 points are 11.5 by 8.75 inches. A trim box at 45 is the 36 of the margin and 9 of
    // bleed. Whole millimetres, 292 by 222, miss the sheet by less than a point and still pass.
    // With no box the whole page counts, 900 / 72 = 12.50. For the thicker book the trim is 910
    // points and gets its bleed back: 928 / 72 = 12.89.
    Case const cases[] = {
        { "a trim box", marked + "/TrimBox[45 45 855 657]" },
        { "a bleed box alone", marked + "/BleedBox[36 36 864 666]" },
        { "its program calls all of it the trim", marked + "/TrimBox[36 36 864 666]/CropBox[9 9 891 693]" },
        { "only the trim shows", marked + "/CropBox[45 45 855 657]" },
        { "no crop marks", "/MediaBox[36 36 864 666]" },
        { "in whole millimetres", "/MediaBox[36 36 863.717 665.291]" },
        { "on its side", "/MediaBox[0 0 702 900]/TrimBox[45 45 657 855]/Rotate 90" },
        { "nobody says where it is", marked, "12.50" + asked_for },
        { "for a thicker book", "/MediaBox[0 0 1000 702]/TrimBox[45 45 955 657]", "12.89" + asked_for },
        { "too wide", "/MediaBox[36 36 1044 666]", "14.00" + asked_for },
    };
    Samples const teal { 0, 128, 127 };
    Covered const book("[cover]\nwrap = 'art.pdf'");
    for (auto const& [why, page, refused] : cases) {
        // Turns the drawing by a quarter to fit the narrow page, and the page's Rotate turns it
        // back when shown. The same colours must then be found in the same places.
        auto const turn = page.contains("Rotate") ? "0 1 -1 0 702 0 cm " : "";
        // Black everywhere, then red over the sheet, then teal from 459 to its right edge. Black
        // in a corner would mean that the margin was printed. Teal starts (459 − 36) / 72 = 5.875
        // inches in, at the fold between spine and front.
        auto const content = turn + std::string("0 g 0 0 1100 702 re f 1 0 0 rg 36 36 828 630 re f 0 0.5 0.5 rg 459 36 405 630 re f");
        book.write("art.pdf", "%PDF-1.4\n1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj\n2 0 obj <</Type/Pages/Count 1/Kids[3 0 R]>> endobj\n3 0 obj <</Type/Page/Parent 2 0 R" + page + "/Contents 4 0 R>> endobj\n4 0 obj <</Length " + std::to_string(content.size()) + ">> stream\n" + content + "\nendstream endobj\ntrailer <</Root 1 0 R>>\n%%EOF\n");
        // Without this, a front left by the row before could be read as the result of this one.
        std::filesystem::remove(book.file.parent_path() / "cover-front.png");
        EXPECT_THAT(refusal(book.make(100)), HasSubstr(refused)) << why;
        if (refused != "(none)")
            continue;
        auto exact = book.sheet(100).value();
        // The fit is changed on a copy of the sheet, to show that the page is the right size even
        // under the strictest rule and was not just stretched into place.
        std::get<cover::WholeSheet>(exact.art).fit = cover::CoverFit::Exact;
        EXPECT_EQ(cover::wrap_quarrel(exact), std::nullopt) << why;
        EXPECT_THAT(book.run("qpdf --check cover.pdf && pdfinfo cover.pdf"), AllOf(Not(HasSubstr("(failed)")), HasSubstr("828 x 630 pts"))) << why;
        EXPECT_THAT(book.colour_at(0.05, 0.05), near(red)) << why;
        // The spine ends at 5.875, so these two points lie a pixel or so to either side of the
        // fold. A small shift of the art would change one of them.
        EXPECT_THAT(book.colour_at(5.8, 4), near(red)) << why;
        EXPECT_THAT(book.colour_at(5.95, 4), near(teal)) << why;
        EXPECT_THAT(book.colour_at(11.45, 8.7), near(teal)) << why;
        auto const front = read_pixels(book.around.read("out/cover-front.png")).value();
        // The ebook's front is the trim without bleed, 5.5 by 8.5 inches at 300 dots to the inch.
        EXPECT_NEAR(front.size.width, 1650, 1) << why;
        EXPECT_NEAR(front.size.height, 2550, 1) << why;
        EXPECT_THAT((Samples { front.samples.end() - 3, front.samples.end() }), near(teal)) << why;
    }
}

TEST(Cover, TheEbooksFrontIsCutFromAJacket)
{
    Covered const book("[cover]\njacket = 'jacket.png'\nflap = '3'\nhinge = '0.25'\nsquare = '0.125'\nboard = '0.1'");
    // 748 by 360 pixels are 18.7 by 9 inches. The front is green from 9.95 inches, past bleed,
    // flap, back, spine and both hinges, to 15.575, where the flap folds. It is 5.625 by 8.75, the
    // trim with its squares. Equal samples mean that the cut neither touches the red around it nor
    // resizes the picture.
    auto jacket = filled_with(red, { 748, 360 }); // 40 to the inch
    for (std::size_t y = 5; y < 355; ++y) {
        for (std::size_t x = 398; x < 623; ++x)
            std::ranges::copy(green, &jacket.samples[3 * (y * 748 + x)]);
    }
    book.write("jacket.png", write_png(jacket).value());
    ASSERT_EQ(refusal(book.make(200)), "(none)");
    EXPECT_TRUE(read_pixels(book.around.read("out/cover-front.png"))->samples == filled_with(green, { 225, 350 }).samples);

    auto sheet = book.sheet(200).value();
    // In this direction the front is the left panel, columns 125 to 350, where the jacket is red.
    sheet.right_to_left = true;
    ASSERT_TRUE(cover::cover_wraparound(sheet, book.book().meta, book.design(), book.file, book.folder));
    EXPECT_TRUE(read_pixels(book.around.read("out/cover-front.png"))->samples == filled_with(red, { 225, 350 }).samples);
}

TEST(Cover, TheEbooksFrontIsCutFromADrawingAsItIsPrinted)
{
    Covered const book("[cover]\nwrap = 'a.svg'\nbackground = '#00ff00'");
    // Spread over 11.5 inches, the red bar runs from 5.75 to 8.625. The front runs from 5.875 to
    // 11.375, so it starts in red and ends where only the background is.
    book.write("a.svg", "<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 100 100'><rect x='50' width='25' height='100' fill='red'/></svg>");
    ASSERT_EQ(refusal(book.make(100)), "(none)");
    auto const front = read_pixels(book.around.read("out/cover-front.png")).value();
    EXPECT_NEAR(front.size.width, 1650, 1);
    EXPECT_NEAR(front.size.height, 2550, 1) << "a drawing fills the sheet";
    EXPECT_EQ((Samples { front.samples.begin(), front.samples.begin() + 3 }), red);
    EXPECT_EQ((Samples { front.samples.end() - 3, front.samples.end() }), green) << "where nothing is drawn";
}

// Needs a reply whose body is JSON.
Json answer_of(ApiReply const& reply) { return parse_json(reply.body).value(); }

TEST(Cover, IsDeclaredWithAPictureOfTheBook)
{
    SmallBook const book;
    TemporaryFolder const outside;
    book.write("a.png", png_of(red));
    // The bytes are those of a GIF under a PNG's name, so a check by the name alone would let it
    // through. The link below lies in the book but leads out of it.
    book.write("moving.png", "GIF89a");
    std::filesystem::create_symlink(outside.write("x.png", png_of(red)), book.folder.path / "link.png");
    book.write("book.toml", "[book]\ntitle = \"Road\"\n\n[production]\npaper = \"white\"\n");
    EXPECT_EQ(answer_of(book.get("/api/cover/wrap"))["paper"], "white");
    EXPECT_EQ(answer_of(book.get("/api/cover/wrap"))["front"], "");
    book.write("book.toml", "[book]\ntitle = \"Road\"\ncover = \"a.png\"\n\n[production]\npaper = \"white\"\n");
    EXPECT_EQ(answer_of(book.get("/api/cover/wrap"))["front"], "a.png") << "the ebook's cover is offered";
    book.write("book.toml", "[book]\ntitle = \"Road\"\n\n[production]\npaper = \"white\"\n");

    // Gives the error's sentence, or an empty string when the declaration went through.
    auto const declare = [&](std::string_view front, std::string_view paper) {
        return answer_of(book.post("/api/cover/declare", json_text({ { "front", front }, { "paper", paper } }))).value("error", "");
    };
    EXPECT_EQ(declare(" ", "cream"), "Choose the picture for the front of the cover.");
    EXPECT_EQ(declare("link.png", "cream"), "The cover has to be a picture inside the book, not link.png");
    EXPECT_EQ(declare("moving.png", "cream"), "A cover picture has to be a PNG or a JPEG. moving.png is neither.");
    EXPECT_THAT(declare("a.png", "parchment"), StartsWith("Folvane does not know a paper called parchment — try "));
    // None of the refusals above may have left a part of a [cover] table behind.
    EXPECT_THAT(book.folder.read("book.toml"), Not(HasSubstr("cover")));
    EXPECT_EQ(declare("./a.png", "cream"), "");
    // One declaration changes three places: the ebook's cover, the paper for production and the
    // new table. The path is written without its leading dot.
    EXPECT_EQ(book.folder.read("book.toml"), "[book]\ntitle = \"Road\"\ncover = \"a.png\"\n\n[production]\npaper = \"cream\"\n\n[cover]\nfront = \"a.png\"\npaper = \"cream\"\n")
        << "the ebook had none";
    EXPECT_EQ(answer_of(book.get("/api/cover/wrap"))["bindable"], false);

    // The inline table cannot be edited in place. Since the declaration touches several tables, a
    // failure in one has to leave the others unwritten too.
    constexpr auto hard_to_edit = "production = { paper = \"white\" }\n\n[book]\ntitle = \"Road\"\n";
    book.write("book.toml", hard_to_edit);
    EXPECT_NE(declare("a.png", "cream"), "");
    EXPECT_EQ(book.folder.read("book.toml"), hard_to_edit) << "the cover is not declared by half";
}

TEST(Cover, IsOnePictureUntilTheAuthorGivesTwo)
{
    SmallBook const book;
    for (auto const* name : { "a.png", "b.png", "c.png" })
        book.write(name, png_of(red));
    book.write("moving.gif", "GIF89a");
    // "of the ebook, in print"
    auto const covers_after = [&](std::string const& path, Json const& body) {
        EXPECT_EQ(book.post(path, json_text(body)).status, 200) << body;
        auto const state = answer_of(book.get("/api/state"));
        auto const& printed = state["printed_cover"];
        return state["meta"]["cover"].get<std::string>() + ", " + printed["path"].get<std::string>() + (printed["same"] ? ", the same" : "");
    };
    book.write("book.toml", "[book]\ntitle = 'Road'\ncover = 'a.png'\n[cover]\nfront = './a.png'\n");
    // "./a.png" and "a.png" are the same picture, so the printed cover follows the ebook's.
    EXPECT_EQ(covers_after("/api/meta", { { "cover", "b.png" } }), "b.png, b.png, the same");
    EXPECT_EQ(covers_after("/api/cover/declare", { { "front", "c.png" } }), "c.png, c.png, the same");
    EXPECT_EQ(covers_after("/api/meta", { { "cover", "moving.gif" } }), "moving.gif, c.png") << "no press takes that";
    EXPECT_EQ(covers_after("/api/meta", { { "cover", "a.png" } }), "a.png, c.png") << "two pictures stay two";
    // Now that there are two, declaring one for print leaves the ebook's alone. Declaring the
    // ebook's own picture makes them one again.
    EXPECT_EQ(covers_after("/api/cover/declare", { { "front", "b.png" } }), "a.png, b.png");
    EXPECT_EQ(covers_after("/api/cover/declare", { { "front", "a.png" } }), "a.png, a.png, the same");

    book.write("book.toml", "[book]\ntitle = 'Road'\ncover = 'a.png'\n[cover]\nwrap = 'a.png'\n");
    EXPECT_EQ(covers_after("/api/meta", { { "cover", "b.png" } }), "b.png, a.png") << "the front of a whole sheet is part of it";
}

TEST(Cover, AFirstWraparoundIsCurrentThoughItChangesTheBook)
{
    SmallBook const book;
    // Fourteen more chapters, so that the book has enough pages to bind.
    for (int chapter = 10; chapter < 24; ++chapter)
        book.write("manuscript/" + std::to_string(chapter) + ".md", "# Another\n\nWords.\n");
    book.write("a.png", png_of(red, { 90, 70 }));
    book.write("book.toml", "[book]\ntitle = \"Road\"\n[cover]\nwrap = \"a.png\"\n");
    EXPECT_EQ(book.post("/api/cover/wrap").body, R"({"built":"build/road-cover.pdf"})");

    auto const project = open_project(*book.context).value();
    auto const design = project::load_design(project).value();
    auto const loaded = current_book(*book.context, project).value();
    // The book names no cover, so the front cut from the wrap becomes the ebook's. The key
    // recorded for the wraparound must therefore match the book as it is afterwards, or the sheet
    // would count as out of date at once.
    EXPECT_EQ(loaded->meta.cover, (book.folder.path / "build/cover-front.png").string());
    EXPECT_EQ(build_records::read_made_record(book.folder.path / "build")["road-cover.pdf"], cover::made_key(project, *loaded, design));
}

TEST(Cover, FitsThePaperThatABookInColourIsPricedOn)
{
    SmallBook const book;
    book.write("a.png", png_of(red));
    EXPECT_EQ(answer_of(book.get("/api/cover/wrap"))["paper"], "cream");
    book.write("manuscript/03-map.md", "# The Map\n\n![](../a.png)\n");
    EXPECT_EQ(answer_of(book.get("/api/cover/wrap"))["paper"], "white") << "the form starts on a paper that takes colour";

    auto const spine_on = [&](std::string const& paper) {
        book.write("book.toml", "[book]\ntitle = 'Road'\n[cover]\nfront = 'a.png'\n" + paper);
        return answer_of(book.get("/api/cover/wrap"))["spine"];
    };
    // With no paper named, the spine is that of white, because the picture in the chapter needs
    // colour.
    EXPECT_EQ(spine_on(""), spine_on("paper = 'white'"));
    EXPECT_LT(spine_on(""), spine_on("paper = 'cream'"));
    auto const in_colour = spine_on("").get<double>();
    // The same file is in the chapter and on the cover, so making it grey takes the colour out of
    // both. White is then 0.002252 a page and not 0.002347, which is why the earlier spine was
    // kept first.
    book.write("a.png", png_of({ 99, 99, 99 })); // then it needs no such ink, which has a thicker paper
    EXPECT_NEAR(in_colour / spine_on("paper = 'white'").get<double>(), 0.002347 / 0.002252, 0.0001);
}

TEST(Cover, TakesAPaperThatOnlyItsPressHasAndIsThenOutOfDate)
{
    SmallBook const book;
    for (int chapter = 10; chapter < 24; ++chapter)
        book.write("manuscript/" + std::to_string(chapter) + ".md", "# Another\n\nWords.\n");
    book.write("a.png", png_of(red));
    book.write("book.toml", "[book]\ntitle = 'Road'\n[production]\nprovider = 'lulu'\n[cover]\nfront = 'a.png'\n");
    // Looks at the first built file, which is the wraparound here as nothing else has been made.
    auto const is_stale = [&] { return answer_of(book.get("/api/built"))["files"][0]["stale"]; };
    ASSERT_EQ(book.post("/api/cover/wrap").status, 200);
    EXPECT_EQ(is_stale(), false);
    // The paper is accepted because this provider has it. It changes the spine's sheet after the
    // fact, and so the file that was built before is stale.
    ASSERT_EQ(book.post("/api/cover/declare", R"({"front":"a.png","paper":"coated"})").status, 200);
    EXPECT_EQ(is_stale(), true);
}

}
}
