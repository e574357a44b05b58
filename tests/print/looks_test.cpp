// Pictures as programs, phones and cameras write them, in finished files: each must look as it does on the page that the author
// saw. The page is drawn by ourselves, the file by other programs.
#include "base/base64.hpp"
#include "base/carried.hpp"
#include "base/drawing.hpp"
#include "base/svg.hpp"
#include "base/text.hpp"
#include "folvane/printing/cover.hpp"
#include "folvane/printing/picture_faults.hpp"
#include "folvane/render/pdf.hpp"
#include "tests/pdf_builder/written_file.hpp"
#include "tests/print/small_print.hpp"
#include "typst/svg.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <tbb/parallel_for.h>

namespace folvane::print {

using pdf_builder::output_of;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

constexpr std::uint32_t dots_per_inch = 48;

std::string const pictures_folder = "tests/data/pictures/";

// Prints the book to dist/book.pdf in its folder and gives back the bytes. They are read at once
// because the next call, for another standard, prints to the same path. A refusal is passed on as
// an error, which some tests look at.
Result<std::string> print_file(SmallPrint const& book, render::PdfxStandard standard)
{
    PrintOptions options { .standard = standard };
    options.intent = { "FOGRA39", "http://www.color.org", "" }; // with a profile in the file, viewers would imitate its press
    auto const outcome = TRY(render_print(book.book(), book.design(), book.folder / "dist/book.pdf", book.folder, physical_memory(), options));
    return files::read(outcome.output);
}

// At 48 dots per inch this is 270 by 420 pixels, or 5.625 by 8.75 inches. The helpers below cut
// and index pixels by this size, so pictures given to them must have it.
constexpr PixelSize page_size { dots_per_inch * 45 / 8, dots_per_inch * 35 / 4 }; // with its bleed

Pixels shown_by_a_browser(std::string const& html, PixelSize size)
{
    TemporaryFolder const folder;
    auto const page = folder.write("page.html", "<!DOCTYPE html><style>body { margin: 0 }</style>" + html).string(), picture = (folder.path / "page.png").string();
    // The window is as large as the wanted picture, so the screenshot needs no cutting. The
    // browser gets its page by path, therefore the FILE that other commands read from stands
    // behind a shell comment sign.
    output_of("chromium-headless-shell --no-sandbox --hide-scrollbars --screenshot=" + picture + " --window-size=" + std::to_string(size.width) + "," + std::to_string(size.height) + " " + page + " # FILE", "");
    return to_rgb(read_pixels(folder.read("page.png")).value());
}

// All pages, one below the other.
Pixels as_author_saw(typst::Document const& document)
{
    // Block display leaves no gaps between the drawings, and the fixed size makes page n, counted
    // from 0, start at exactly n * 420 pixels. The tests cut single pages out of the tall picture
    // by that rule.
    std::string html = "<style>svg { display: block; width: " + std::to_string(page_size.width) + "px; height: " + std::to_string(page_size.height) + "px }</style>";
    for (auto const& page : document.pages)
        html += typst::draw_svg(page);
    return shown_by_a_browser(html, { page_size.width, static_cast<std::uint32_t>(page_size.height * document.pages.size()) });
}

std::vector<Pixels> as_printed(std::string const& pdf, std::uint32_t resolution = dots_per_inch)
{
    TemporaryFolder const folder;
    output_of("pdftoppm -png -r " + std::to_string(resolution) + " FILE " + (folder.path / "page").string(), pdf, folder);
    std::vector<Pixels> pages;
    auto const files = files::read_dir(folder.path).value();
    // Callers take the place in the list for the page number, so the files have to come in the
    // order of their names. pdftoppm pads its numbers to one length, which makes that the order of
    // the pages. The folder may hold more than the pages, hence the look at the extension.
    for (auto const& file : files) {
        if (file.extension() == ".png")
            pages.push_back(to_rgb(read_pixels(files::read(file).value()).value()));
    }
    return pages;
}

// The largest difference of a colour, where it is the same all around. How the edges of shapes and letters are drawn is each program's own.
int difference(Pixels const& one, Pixels const& other)
{
    // A point is compared with others 3 pixels away, so the loops keep 3 pixels from the border.
    // That also keeps the unsigned sums below from falling under 0.
    constexpr std::uint32_t reach = 3;
    auto largest = 0;
    for (auto y = reach; y < page_size.height - reach; ++y) {
        for (auto x = reach; x < page_size.width - reach; ++x) {
            auto const part = [&](Pixels const& pixels, std::uint32_t px, std::uint32_t py, std::size_t i) -> int { return pixels.samples[(std::size_t { py } * page_size.width + px) * 3 + i]; };
            auto const is_flat = [&](Pixels const& pixels, std::size_t i) {
                auto const here = part(pixels, x, y, i);
                auto changes = 0;
                // Visits a grid of three by three points around the pixel, itself included. For
                // corner 5, 5 % 3 = 2 gives x + 6 - 3 and 5 / 3 = 1 gives y + 3 - 3, the point 3
                // to the right. The changes are added up, so a faint slope across several points
                // counts as an edge too.
                for (std::uint32_t corner = 0; corner < 9; ++corner)
                    changes += std::abs(part(pixels, x + corner % 3 * reach - reach, y + corner / 3 * reach - reach, i) - here);
                return changes < 10;
            };
            for (std::size_t i = 0; i < 3; ++i) {
                // The costly look at the surroundings comes last and is made only for a difference
                // that would raise the result. Both pictures have to be flat here, or an edge
                // drawn half a pixel apart would count as a wrong colour.
                if (auto const apart = std::abs(part(one, x, y, i) - part(other, x, y, i)); apart > largest && is_flat(one, i) && is_flat(other, i))
                    largest = apart;
            }
        }
    }
    return largest;
}

std::string see_through_pdf()
{
    auto const drawn = drawing::read(std::make_shared<std::string const>(svg_of("<rect width='50' height='60' fill='#06c'/><rect x='30' width='42' height='60' fill='#fa0' opacity='.5'/>")));
    // The version stands right after the five characters of “%PDF-”. Three characters replace
    // three, so the byte offsets in the file's table of objects stay right.
    return drawing::to_pdf(**drawn, { 72, 72 }).value().replace(5, 3, "1.7");
}

// What a test adds to the small PDF of pdf_of: entries for the dictionary of its page, entries for
// its catalog, and further objects. The entries refer to these objects by number, so their order
// matters.
struct WrittenByHand {
    std::string of_page = {}, of_file = {}; // entries
    std::vector<std::string> others = {}; // the first one is object 5
};

// Builds a PDF of one page, 300 by 200 points, with a pale green ground under the content. Objects
// are numbered by their place: 1 is the catalog, 2 the page tree, 3 the page, 4 its content, and
// those of the caller follow from 5. There is no table of offsets, so a reader has to find the
// objects by searching the file.
std::string pdf_of(std::string const& content, WrittenByHand const& more)
{
    auto const stream = [](std::string const& text, std::string const& entries = "") { return "<<" + entries + "/Length " + std::to_string(text.size()) + ">>stream\n" + text + "\nendstream"; };
    std::vector<std::string> objects = { "<</Type/Catalog/Pages 2 0 R" + more.of_file + ">>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 200]/Contents 4 0 R" + more.of_page + ">>", stream("0.8 0.9 0.7 rg 0 0 300 200 re f " + content) };
    // Text that starts with a dictionary is taken as it stands; other text becomes the stream of a
    // form. The form's box of 200 by 90 has the size of the rectangle from 50 50 to 250 140 that
    // the annotations use, so an appearance is moved but not scaled: a bar at 40 20 lands at 90 70
    // on the page.
    for (auto const& other : more.others)
        objects.push_back(other.starts_with("<<") ? other : stream(other, "/Type/XObject/Subtype/Form/BBox[0 0 200 90]/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica-Bold>>>>>>"));
    std::string file = "%PDF-1.5\n";
    for (std::size_t at = 0; at < objects.size(); ++at)
        file += std::to_string(at + 1) + " 0 obj\n" + objects[at] + "\nendobj\n";
    return file + "trailer\n<</Root 1 0 R>>\n%%EOF\n";
}

// A book with one heading and one picture per name, shared by the tests of inside pages and
// covers. The constructor first writes the pictures, then a manuscript from the collected names,
// so a picture added after the manuscript would get no page.
struct Pictures : SmallPrint {
    Pictures()
        : SmallPrint("")
    {
        auto const drawings = files::read_dir(pictures_folder + "programs").value();
        for (auto const& file : drawings)
            add(file.filename().string(), files::read(file).value());
        for (auto const* name : { "phone.jpg", "photo.jpg", "grey.jpg", "opaque.png", "deep.png", "palette.png", "grey_alpha.png", "small_depth.png", "photo.webp" })
            add(name, files::read(pictures_folder + name).value());
        add("figure.pdf", see_through_pdf());
        // Object 5 is the annotation and object 6 its ready-made appearance, which has to be
        // printed along with the page, as for the form field below.
        add("drawn_on.pdf", pdf_of("", { "/Annots[5 0 R]", "", { "<</Type/Annot/Subtype/Ink/F 4/Rect[50 50 250 140]/AP<</N 6 0 R>>>>", "0.9 0 0 rg 40 20 120 50 re f" } }));
        add("filled_in.pdf", pdf_of("", { "/Annots[5 0 R]", "/AcroForm<</Fields[5 0 R]>>", { "<</Type/Annot/Subtype/Widget/FT/Tx/T(name)/V(I)/F 4/Rect[50 50 250 140]/AP<</N 6 0 R>>>>", "BT 0.1 0 0.6 rg /F 120 Tf 80 2 Td (I) Tj ET" } }));
        std::string const mark = "<</Type/Annot/Subtype/Ink/C[0.9 0 0]/BS<</W 40>>/Rect[50 50 250 140]/InkList[[70 95 230 95]]"; // as usual viewers save it
        add("marked.pdf", pdf_of("", { "/Annots[5 0 R]", "", { mark + ">>" } }));
        // Also without an appearance. The highlight covers a dark blue box, which shows whether
        // the yellow is laid over it as viewers do or hides it.
        add("highlit.pdf", pdf_of("0 0 0.6 rg 60 60 90 70 re f", { "/Annots[5 0 R]", "", { "<</Type/Annot/Subtype/Highlight/C[1 1 0]/Rect[50 50 250 140]/QuadPoints[50 140 250 140 50 50 250 50]>>" } }));
        // The field has a value but no appearance, so its look has to be built from the font, size
        // and colour in its DA entry. That font is named in the form's resources, not in those of
        // the page.
        add("typed.pdf", pdf_of("", { "/Annots[5 0 R]", "/AcroForm<</Fields[5 0 R]/DR<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica-Bold>>>>>>>>", { "<</Type/Annot/Subtype/Widget/FT/Tx/T(name)/V(I)/DA(/F 120 Tf 0.1 0 0.6 rg)/Rect[50 50 250 140]>>" } }));
        // The mark has an appearance, but belongs to a layer, object 7, that the catalog switches
        // off. It must stay unseen in print too. The next file does the same with a part of the
        // page's content.
        add("hidden_mark.pdf", pdf_of("", { "/Annots[5 0 R]", "/OCProperties<</OCGs[7 0 R]/D<</OFF[7 0 R]>>>>", { mark + "/OC 7 0 R/AP<</N 6 0 R>>>>", "0.9 0 0 rg 40 20 120 50 re f", "<</Type/OCG/Name(Corrections)>>" } }));
        add("switched_off.pdf", pdf_of("/OC /A BDC 0.9 0 0 rg 60 60 180 90 re f EMC", { "/Resources<</Properties<</A 5 0 R>>>>", "/OCProperties<</OCGs[5 0 R]/D<</OFF[5 0 R]>>>>", { "<</Type/OCG/Name(Draft)>>" } }));
        // The file names a font that it doesn't hold, but shows nothing except a space with it.
        // This must not lead to a refusal, unlike the visible letters in the test of damaged
        // pictures.
        add("spaces.pdf", pdf_of("BT /F 12 Tf 20 100 Td ( ) Tj ET", { "/Resources<</Font<</F 5 0 R>>>>", "", { "<</Type/Font/Subtype/TrueType/BaseFont/TimesNewRomanPSMT/Encoding/WinAnsiEncoding>>" } }));
        add("cited.pdf", pdf_of("", { "/Annots[5 0 R]", "", { "<</Type/Annot/Subtype/Link/Rect[50 50 250 140]/Border[0 0 40]/C[1 0 0]>>" } }));
        // The form's resources and those of the appearance are plain numbers where dictionaries
        // belong. The book must be printed all the same.
        add("damaged_field.pdf", pdf_of("", { "/Annots[5 0 R]", "/AcroForm<</Fields[5 0 R]/DR 7>>", { "<</Type/Annot/Subtype/Widget/FT/Tx/T(name)/F 4/Rect[50 50 250 140]/AP<</N 6 0 R>>>>", "<</Subtype/Form/BBox[0 0 9 9]/Resources 5/Length 1>>stream\n \nendstream" } }));
        // Written without add, so it gets no heading and no cover panel of its own.
        write("a photo.png", png_of({ 190, 60, 20 }, { 60, 60 }));
        std::string manuscript;
        for (auto const& name : names)
            manuscript += "# Of " + name + "\n\n![](" + name + ")\n\n";
        write("manuscript/01.md", manuscript);
    }

    void add(std::string const& name, std::string const& file)
    {
        write(name, file);
        names.push_back(name);
    }

    // The order is shared: the cover test sets one panel per name and finds the panel of a name by
    // its index here.
    std::vector<std::string> names;
};

}

// Typesets the book once, has a browser draw its pages, and compares them with the pages that
// Poppler draws from the finished file of each standard. Faults that refuse a picture are reported
// first, since they would stop the printing below.
TEST(FinishedPictures, LookAsOnThePageThatTheAuthorSaw)
{
    SKIP_WITHOUT("pdftoppm");
    SKIP_WITHOUT("chromium-headless-shell");
    Pictures const book;
    for (auto const& fault : picture_faults::find(book.book(), book.design(), book.folder, picture_faults::Edition::Print))
        EXPECT_FALSE(fault.is_refused) << fault.message;
    auto const seen = render::pdf::typeset_book(book.book(), book.design(), book.folder).value().document;

    auto const seen_pages = as_author_saw(seen);

    // A tolerance is the largest step, out of 255, that one colour channel may differ in a flat
    // area.
    constexpr std::pair<render::PdfxStandard, int> standards_and_tolerances[] = {
        { render::PdfxStandard::None, 12 },
        { render::PdfxStandard::X3, 16 },
        { render::PdfxStandard::X1a, 120 }, // Poppler guesses how inks look
    };
    for (auto const& [standard, tolerance] : standards_and_tolerances) {
        auto const file = print_file(book, standard);
        ASSERT_EQ(refusal(file), "(none)");
        auto const printed = as_printed(*file);
        // Has to hold before the loop, which uses the same index for the printed page and the one
        // in the tall picture.
        ASSERT_EQ(printed.size(), seen.pages.size());
        for (std::size_t page = 0; page < printed.size(); ++page) {
            auto const seen_page = cropped(seen_pages, 0, static_cast<std::uint32_t>(page) * page_size.height, page_size);
            // The tools count pages from 1. The text of the page goes into the message because its
            // heading names the picture.
            auto const number = std::to_string(page + 1);
            EXPECT_LE(difference(seen_page, printed[page]), tolerance)
                << standard_name(standard) << ", page " << number << ": " << output_of("pdftotext -f " + number + " -l " + number + " FILE -", *file);
        }
        EXPECT_THAT(output_of("qpdf --check FILE", *file), HasSubstr("No syntax or stream encoding errors"));
        // The missing first letter lets the search find both “Error” and “error”.
        EXPECT_THAT(output_of("gs -q -dBATCH -dNOPAUSE -sDEVICE=nullpage FILE", *file), Not(HasSubstr("rror")));
    }
}

// The window draws pages with our own drawings, so it would hide what these lack.
TEST(FinishedPictures, ShowWhatABrowserShowsOfADrawing)
{
    SKIP_WITHOUT("chromium-headless-shell");
    constexpr std::uint32_t width = 240, height = 160, coarse = 10;
    auto const drawings = files::read_dir(pictures_folder + "programs").value();
    std::string html = "<style>img { display: block; float: left; width: 240px; height: 160px; object-fit: contain }</style>";
    std::vector<std::string> compared;
    for (auto const& file : drawings) {
        auto const text = files::read(file).value();
        // Leaves out drawings where a difference is expected or can't be judged: words that get
        // lost, links to other files, which a browser doesn't load for a picture in an img
        // element, and movement, which a single screenshot catches at some moment.
        if (svg::loses_words(text) || svg::links_to_pictures(text) || text.contains("<animate"))
            continue;
        compared.push_back(file.stem().string());
        // Two pictures of 240 pixels fill the window's width of 480, so each drawing gets a row of
        // its own: the file as it is on the left, our plain version on the right.
        for (auto const& shown : { text, drawing::to_plain_svg(*drawing::read(std::make_shared<std::string const>(text)).value()).value() })
            html += "<img src='data:image/svg+xml;base64," + encode_base64(shown) + "'>";
    }
    // Keeps the test from passing with hardly a drawing compared, should the folder be empty or
    // the conditions above skip too much.
    EXPECT_GE(compared.size(), 40u);
    auto const page = shown_by_a_browser(html, { 2 * width, height * static_cast<std::uint32_t>(compared.size()) });
    for (std::uint32_t at = 0; at < compared.size(); ++at) {
        // Shrinks a view from 240 by 160 pixels to 24 by 16. Small differences in how edges are
        // smoothed then weigh little, while a missing or wrongly coloured shape still stands out.
        auto const view = [&](std::uint32_t left) { return resampled(cropped(page, left, at * height, { width, height }), { width / coarse, height / coarse }).samples; };
        auto const theirs = view(0), ours = view(width);
        auto largest = 0;
        for (std::size_t i = 0; i < ours.size(); ++i)
            largest = std::max(largest, std::abs(theirs[i] - ours[i]));
        EXPECT_LE(largest, 90) << compared[at];
    }
}

TEST(FinishedPictures, LookTheSameOnACover)
{
    SKIP_WITHOUT("pdftoppm");
    SKIP_WITHOUT("chromium-headless-shell");
    // At 3 * 48 = 144 dots per inch, a panel of 135 by 210 points has 270 by 420 pixels. That is
    // page_size, so difference and the cutting work here unchanged.
    constexpr auto finer = 3; // a small cover is made faster, and has as many pixels here
    Pictures const book;
    // The panel is the trim of 126 by 192 points with a bleed of 9 points, an eighth of an inch,
    // at the top, the bottom and the outer side: 126 + 9 = 135 and 192 + 18 = 210.
    std::string panels = "#set page(width: 135pt, height: 210pt, margin: 0pt)\n";
    for (auto const& name : book.names)
        panels += "#image(\"/" + name + "\", width: 100%, height: 100%, fit: \"cover\")\n";
    auto const seen = as_author_saw(render::pdf::compile_book(panels, book.folder, book.folder, "panels").value());

    struct Cover {
        cover::CoverSheet sheet;
        std::string what;
        int tolerance;
        std::size_t front, back;
    };
    std::vector<Cover> covers;
    for (auto const& [standard, tolerance] : { std::pair("PDF/X-3:2003", 16), { "PDF/X-1a:2003", 120 } }) {
        book.write("printer.toml", "geometry.bleed = \"0.125in\"\nintent.identifier = \"FOGRA39\"\nfile.write = \"" + std::string(standard) + "\"\n");
        // Takes the names in pairs, one for the front and one for the back, to need half as many
        // covers. Comparing front + 1 avoids subtracting from an unsigned size.
        for (std::size_t front = 0; front + 1 < book.names.size(); front += 2) {
            auto const &on_front = book.names[front], &on_back = book.names[front + 1];
            book.set("[theme]\npage.trim = \"126pt x 192pt\"\n[cover]\nbackground = \"#ffffff\"\nspine_text = false\nprinter = \"printer.toml\"\nfront = \"" + on_front + "\"\nback = \"" + on_back + "\"\n");
            // The sheet is read within the loop because the next turn overwrites the book's
            // settings, and the next standard printer.toml. Only the making of the covers can
            // therefore run in parallel.
            auto sheet = cover::read_cover_sheet(book.project(), book.book(), book.design(), 300).value();
            covers.push_back({ std::move(sheet), std::string(standard) + ": " + on_front + ", " + on_back, tolerance, front, front + 1 });
        }
    }

    // Fetched once before the threads start, which then share them and only read them.
    auto const meta = book.book().meta;
    auto const design = book.design();
    tbb::parallel_for(std::size_t { 0 }, covers.size(), [&](std::size_t i) {
        auto const& [sheet, what, tolerance, front, back] = covers[i];
        // A folder for each cover keeps threads from writing to the same file.
        auto const file = book.around.path / "covers" / std::to_string(i) / "cover.pdf";
        // Inside the lambda, a failed assertion ends the work on this cover only; the others go
        // on.
        ASSERT_EQ(refusal(cover::cover_wraparound(sheet, meta, design, file, book.folder)), "(none)") << what;

        auto const pdf = files::read(file).value();
        auto const printed = as_printed(pdf, dots_per_inch * finer).at(0);
        // The sheet shows the back on the left, starting at 0, then the spine, then the front. The
        // front's place is given in inches and rounded to the nearest pixel.
        auto const front_x = static_cast<std::uint32_t>(std::lround(cover::sheet_size(sheet).front_x * dots_per_inch * finer));
        for (auto const& [picture, x] : { std::pair(front, front_x), { back, 0u } }) {
            auto const seen_panel = cropped(seen, 0, static_cast<std::uint32_t>(picture) * page_size.height, page_size);
            EXPECT_LE(difference(seen_panel, cropped(printed, x, 0, page_size)), tolerance) << what << " at " << x;
        }
        EXPECT_THAT(output_of("qpdf --check FILE", pdf), HasSubstr("No syntax or stream encoding errors")) << what;
    });
}

TEST(FinishedPictures, KeepWhatIsDrawnLastAsLinesAndText)
{
    SKIP_WITHOUT("pdftotext");
    SmallPrint const book("![](map.svg)\n");
    // The half-transparent box divides the drawing: the word under it has to be merged with it
    // into pixels, so pdftotext no longer finds it, while the word drawn afterwards can stay text.
    book.write("map.svg", svg_of("<text y='20'>Under</text><rect width='72' height='40' fill='gold' opacity='.5'/><text y='60'>Harbour</text>"));
    auto const file = print_file(book, render::PdfxStandard::X3).value();
    EXPECT_THAT(output_of("pdftotext FILE -", file), HasSubstr("Harbour"));
    EXPECT_THAT(output_of("pdftotext FILE -", file), Not(HasSubstr("Under")));
}

TEST(FinishedPictures, TakeBlackInkAloneForWhatIsNeutralOrNearlyBlack)
{
    SKIP_WITHOUT("gs");
    // The colours are dark but not neutral, such as #0b1024 with its 36 of blue against 11 of red.
    // They come by way of the theme, a drawing and a PDF, and the overlapping boxes add a part
    // that has to be flattened.
    SmallPrint const book("# One\n\nWords, [linked](https://example.org/), and *more*.\n\n![](plan.svg)\n\n![](venn.svg)\n\n![](chart.pdf)\n", "[theme]\ncolors.text = \"#1a1613\"\ncolors.muted = \"#141414\"\ncolors.accent = \"#333333\"");
    book.write("plan.svg", svg_of("<rect width='40' height='40' fill='#101418'/><text y='60' fill='#0b1024'>Plan</text>"));
    auto const chart = drawing::read(std::make_shared<std::string const>(svg_of("<text y='30' fill='#0b1024'>Sales</text><path d='M0 50H60' stroke='#0b1024'/>")));
    book.write("chart.pdf", drawing::to_pdf(**chart, { 72, 72 }).value());
    book.write("venn.svg", svg_of("<rect width='40' height='40'/><rect x='20' width='40' height='40' fill='gray' opacity='.5'/>"));
    for (auto const standard : { render::PdfxStandard::X3, render::PdfxStandard::X1a }) {
        auto const plates = output_of("gs -q -dBATCH -dNOPAUSE -r72 -sDEVICE=pamcmyk32 -sOutputFile=- FILE", print_file(book, standard).value());
        std::array<int, 4> most = {};
        // Ghostscript writes one picture after the other, each with a header that starts with P7
        // and ends with ENDHDR, then four bytes per pixel: cyan, magenta, yellow, black. In the
        // empty piece before the first P7, find gives npos, and adding 7 wraps it to 6, which is
        // beyond the end, so the loop doesn't run.
        for (auto const page : split(plates, "P7\n")) {
            for (auto at = page.find("ENDHDR\n") + 7; at + 4 <= page.size(); at += 4) {
                // The cast is needed where char is signed, since full ink would otherwise count as
                // -1.
                for (std::size_t ink = 0; ink < 4; ++ink)
                    most[ink] = std::max<int>(most[ink], static_cast<unsigned char>(page[at + ink]));
            }
        }
        // Not a trace of coloured ink on any page, and full black at least once, which also shows
        // that something was printed.
        EXPECT_EQ(most, (std::array { 0, 0, 0, 255 })) << render::standard_name(standard);
    }
}

TEST(FinishedPictures, KeepSharpEdgesAmongPixels)
{
    SKIP_WITHOUT("pdftoppm");
    SmallPrint const book("![](moon.svg)\n");
    // The mask lets the left half of a black square through, so the straight edge in the middle
    // comes from the mask and not from a shape.
    book.write("moon.svg", "<svg xmlns='http://www.w3.org/2000/svg' width='24' height='24'><mask id='m'><rect width='12' height='24' fill='white'/></mask><rect width='24' height='24' mask='url(#m)'/></svg>");
    constexpr std::uint32_t resolution = 300;
    auto const page = as_printed(print_file(book, render::PdfxStandard::X1a).value(), resolution).back();
    std::size_t greys = 0, blacks = 0;
    // Looks at the first of the three samples per pixel. White, at 200 or more, counts for neither
    // side; the greys between are what a blurred edge would add.
    for (std::size_t at = 0; at < page.samples.size(); at += 3) {
        blacks += page.samples[at] < 80;
        greys += page.samples[at] >= 80 && page.samples[at] < 200;
    }
    EXPECT_GT(blacks, 1000u);
    // With 2000 black pixels, fewer than 100 grey ones are allowed: enough for a thin smoothed
    // border, too few for a mask stored in coarse pixels.
    EXPECT_LT(greys, blacks / 20);
}

TEST(FinishedPictures, SpeakTheLanguageOfTheirBook)
{
    SKIP_WITHOUT("pdftotext");
    SmallPrint const book("![](cycle.svg)\n", "language = 'de'\n");
    // The English text comes first, so a program that simply took the first choice would print the
    // wrong word.
    book.write("cycle.svg", svg_of("<switch><text systemLanguage='en' y='20'>Rain</text><text systemLanguage='de' y='20'>Regen</text></switch>"));
    auto const words = output_of("pdftotext FILE -", print_file(book, render::PdfxStandard::X3).value());
    EXPECT_THAT(words, testing::AllOf(HasSubstr("Regen"), Not(HasSubstr("Rain"))));
}

// Each picture fails in its own way, and the faults are expected in the order of the manuscript.
TEST(FinishedPictures, AreRefusedByNameWhenTheyAreDamaged)
{
    SmallPrint const book("# The Harbour\n\n![](map.jpg)\n\n![](plan.png)\n\n![](scan.tif)\n\n![](figure.pdf)\n\n![](empty.svg)\n");
    book.write("empty.svg", "<svg xmlns='http://www.w3.org/2000/svg' width='0' height='0'/>");
    auto photo = filled_with({ 0, 0, 0 }, { 200, 200 });
    // Uneven samples compress badly, which makes the JPEG long. Half of it then ends among the
    // pixel data rather than in the header. The remainder stays below 251 and so fits into a byte.
    for (std::size_t i = 0; i < photo.samples.size(); ++i)
        photo.samples[i] = static_cast<std::uint8_t>(i * i % 251);
    auto const jpeg = write_jpeg(photo, 90).value();
    book.write("map.jpg", jpeg.substr(0, jpeg.size() / 2));
    auto plan = png_of({ 9, 99, 9 });
    // A PNG ends with 12 bytes of IEND, and before them stand the 4 bytes of the previous chunk's
    // checksum. The 20th byte from the end thus lies in that chunk's data, and one changed bit
    // makes the checksum wrong.
    plan[plan.size() - 20] ^= 1;
    book.write("plan.png", plan);
    // The length is given because the zero byte would otherwise end the text. These four bytes are
    // how a little-endian TIFF starts.
    book.write("scan.tif", std::string("II*\0", 4) + "more");
    book.write("figure.pdf", "%PDF-1.4\n1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj\n2 0 obj <</Type/Pages/Count 1/Kids[3 0 R]>> endobj\n"
                             "3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Contents 4 0 R/Resources<</Font<</F <</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>>> endobj\n"
                             "4 0 obj <</Length 22>> stream\nBT /F 9 Tf (One) Tj ET\nendstream endobj\n"
                             "trailer <</Root 1 0 R>>\n%%EOF\n");
    auto const faults = picture_faults::find(book.book(), book.design(), book.folder, picture_faults::Edition::Print);
    std::vector<std::string> messages;
    std::ranges::transform(faults, std::back_inserter(messages), &picture_faults::Fault::message);
    EXPECT_THAT(messages,
        testing::ElementsAre("The picture “map.jpg” in “The Harbour” is damaged: it ends too early.",
            "The picture “plan.png” in “The Harbour” is damaged: a part of it has another sum than it should.",
            "The picture “scan.tif” in “The Harbour” is in the format TIFF, which no book can hold.",
            "The picture “figure.pdf” in “The Harbour” uses the font Helvetica and doesn't hold it, and a press has no copy of it.",
            "The picture “empty.svg” in “The Harbour” can't be read: It has no width or no height."));
    // Printing stops with the same words as the first fault found, so both ways have to share
    // their messages.
    EXPECT_THAT(refusal(print_file(book, render::PdfxStandard::X3)), HasSubstr(messages.front()));
}

TEST(FinishedPictures, AreNamedWhenWordsOfADrawingAreLost)
{
    SmallPrint const book("# The Harbour\n\n![](plan.svg)\n");
    book.write("plan.svg", svg_of("<foreignObject><p xmlns='http://www.w3.org/1999/xhtml'>Start</p></foreignObject><rect width='9' height='9'/>"));
    // Lost words are reported for paper and screen alike, but only as a warning: the last check
    // shows that the book is still printed.
    for (auto const edition : { picture_faults::Edition::Print, picture_faults::Edition::Screen }) {
        auto const faults = picture_faults::find(book.book(), book.design(), book.folder, edition);
        ASSERT_EQ(faults.size(), 1u);
        EXPECT_EQ(faults[0].message, "The picture “plan.svg” in “The Harbour” has words that only web browsers or its own program set, so paper and some ebooks are without them.");
    }
    EXPECT_TRUE(print_file(book, render::PdfxStandard::X3)) << "the rest of it is there";
}

}
