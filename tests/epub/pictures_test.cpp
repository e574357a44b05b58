// Pictures as other programs write them, in an ebook.
#include "base/base64.hpp"
#include "base/drawing.hpp"
#include "base/files.hpp"
#include "base/pictures.hpp"
#include "base/text.hpp"
#include "tests/epub/ebook.hpp"
#include "tests/pdf_builder/written_file.hpp"

#include <gmock/gmock.h>

namespace folvane::render::epub {

using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

// The path is relative, so the program has to be started in the folder that holds tests/.
std::string const pictures_folder = "tests/data/pictures/";

// Expects book.ebook() to have run before, as that leaves build/book.epub in the folder. Both
// streams of the checker go into the report, so if Java or the jar can't be started, its complaint
// comes back as the judgement and the comparison fails with it.
std::string judgement_of(BookFolder const& book)
{
    auto const report = book.path / "report.txt";
    static_cast<void>(std::system(("java -XX:-UsePerfData -jar /usr/share/java/epubcheck.jar --failonwarnings " + (book.path / "build/book.epub").string() + " > " + report.string() + " 2>&1").c_str()));
    return book.read("report.txt");
}

}

TEST(EpubPictures, HoldNothingThatReadingSystemsRefuse)
{
    // The first round keeps the default for screen copies, the second switches them off, so both
    // ways into the ebook meet the same pictures.
    for (auto const* settings : { "", "[theme]\nepub.screen_pictures = false\n" }) {
        BookFolder const book("title = \"Tides\"\nauthor = \"Ann Lee\"\n" + std::string(settings));
        // opaque.png stands inside a sentence here and gets a paragraph of its own below: two uses
        // that must give one file.
        std::string manuscript = "# One\n\nA bell ![bell](opaque.png) rang.\n";
        auto const add = [&](std::string const& name, std::string const& file) {
            book.write(name, file);
            manuscript += "\n![Words](" + name + ")\n";
        };
        auto const drawings = files::read_dir(pictures_folder + "programs").value();
        for (auto const& file : drawings)
            add(file.filename().string(), files::read(file).value());
        for (auto const* name : { "phone.jpg", "photo.jpg", "inks.jpg", "photo.webp", "moving.gif", "opaque.png" })
            add(name, files::read(pictures_folder + name).value());
        auto const red = drawing::read(std::make_shared<std::string const>("<svg xmlns='http://www.w3.org/2000/svg' width='96' height='48'><rect width='96' height='48' fill='red'/></svg>"));
        // 96 by 48 pixels of a drawing, at 96 to the inch, are 72 by 36 points in a PDF.
        add("figure.pdf", drawing::to_pdf(**red, { 72, 36 }).value());
        book.write("a photo.png", files::read(pictures_folder + "opaque.png").value());
        book.write("manuscript/01.md", manuscript);

        auto const ebook = book.ebook().value();
        EXPECT_THAT(ebook.faults(), IsEmpty());
        auto const pictures = ebook.names("images/");
        // The seven are the six names in the list above and the figure. The second use of
        // opaque.png adds none, and neither does "a photo.png", which the manuscript doesn't
        // mention.
        EXPECT_EQ(pictures.size(), drawings.size() + 7) << "each is there";
        EXPECT_THAT(join(pictures, " "), testing::AllOf(Not(HasSubstr(".webp")), Not(HasSubstr(".pdf")), HasSubstr("figure.png")));
        for (auto const& name : pictures) {
            // Both checks read as "if the name has this word, then": ink pictures may not keep
            // four channels, and a drawing that links to a picture must carry it within itself.
            auto const& picture = ebook.members.at("images/" + name);
            EXPECT_TRUE(!name.contains("inks") || picture_info(picture)->channels != 4);
            EXPECT_TRUE(!name.contains("linked") || picture.contains("data:image/png;base64,"));
        }
        // Only the second round is judged, and only where Java starts. Without Java the test
        // passes on the checks above alone.
        if (!std::string_view(settings).empty() && std::system("java -XX:-UsePerfData -version > /dev/null 2>&1") == 0) { // it takes its time
            EXPECT_THAT(judgement_of(book), HasSubstr("No errors or warnings detected."));
        }
    }
}

// Words along a path don't change what else is in the drawing.
TEST(EpubPictures, KeepTheScansThatDrawingsLinkTo)
{
    BookFolder const book("title = \"Tides\"\nlanguage = \"de\"\n");
    Pixels scan { .size = { 2000, 2000 }, .channels = 3 };
    // Noise hardly compresses, so the PNG stays near its 12,000,000 bytes of samples. The fixed
    // start makes it the same in every run: the first sum is 1015568748, whose top byte is 60. The
    // sum wraps at 32 bits, as unsigned numbers may.
    for (std::uint32_t at = 0, noise = 1; at < 2000 * 2000 * 3; ++at)
        scan.samples.push_back(static_cast<std::uint8_t>((noise = noise * 1664525 + 1013904223) >> 24));
    book.write("scan.png", write_png(scan, Packing::Quick).value());
    book.write("map.svg", "<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 100 100'><image width='100' height='100' href='scan.png'/><path id='way' d='M0 50H100'/>"
                          "<text><textPath href='#way'>Vale</textPath></text><switch><text systemLanguage='en'>Sea</text><text systemLanguage='de'>Meer</text></switch></svg>");
    book.write("manuscript/01.md", "# One\n\n![](map.svg)\n");
    // The page holds the picture as a data address, and what follows its first comma is the base64
    // text of the drawing.
    auto const source = book.one_page().attributes("img", "src").at(0);
    auto const map = decode_base64(source.substr(source.find(',') + 1)).value();
    // The scan has to be inside as a JPEG, the words along the path must still be text, and of the
    // switch only the branch in the book's language may be left.
    EXPECT_THAT(map, testing::AllOf(HasSubstr("href=\"data:image/jpeg;base64,"), HasSubstr(">Vale</textPath>"), HasSubstr(">Meer<"), Not(HasSubstr(">Sea<"))));
    EXPECT_LT(map.size(), files::read(book.path / "scan.png").value().size() / 2) << "as light as other pictures";
}

// Follows four drawings through one ebook: without words, with words, with words that only a
// browser sets, and far wider than the pixels allowed.
TEST(EpubPictures, DrawingsShowOnADarkPageWithAllTheirWords)
{
    BookFolder const book("title = \"T\"\n[theme]\nepub.picture_pixels = 400\nepub.picture_quality = 100\ncolors.page = \"#ffeedd\"\n");
    // Starts inside the open svg tag, so it has to follow the attributes. The corner at -50,-20
    // shows that the background begins where the view does and not at 0,0.
    std::string const lines = "viewBox='-50,-20 100 40'><path d='M-45 15H45' stroke='black'/>";
    book.write("roof.svg", "<svg xmlns='http://www.w3.org/2000/svg' " + lines + "</svg>");
    book.write("bay.svg", "<svg xmlns='http://www.w3.org/2000/svg' width='200' height='80' " + lines + "<text y='9' font-size='9'>Bay</text></svg>");
    book.write("wall.svg", "<svg xmlns='http://www.w3.org/2000/svg' width='9000' height='3600' " + lines + "<text y='9' font-size='9'>Wall</text></svg>");
    book.write("harbour.svg", files::read(pictures_folder + "programs/drawio_notice.svg").value());
    book.write("manuscript/01.md", "# One\n\n![A roof](roof.svg)\n\n![A bay](bay.svg)\n\n![A harbour](harbour.svg)\n\n![A wall](wall.svg)\n");
    auto const ebook = book.ebook().value();
    // A drawing without words stays an SVG. The rectangle must come before the path, or it would
    // cover the line.
    EXPECT_THAT(ebook.members.at("images/001-roof.svg"), HasSubstr("><rect width=\"100%\" height=\"100%\" style=\"fill:rgb(255,238,221);stroke:none\" x=\"-50\" y=\"-20\"/><path"));
    // Words turn this one into pixels: 400 wide, and 40/100 of that, 160, high.
    auto const bay = read_pixels(ebook.members.at("images/002-bay.png")).value();
    EXPECT_EQ(bay.size, (PixelSize { 400, 160 }));
    EXPECT_EQ(std::vector(bay.samples.begin(), bay.samples.begin() + 3), (std::vector<std::uint8_t> { 255, 238, 221 }));
    EXPECT_THAT(ebook.members.at("images/003-harbour.svg"), HasSubstr(">harbour<")) << "which only a browser sets";
    // The roof has no width of its own, the bay keeps its 200, and the wall's 9000 come down to
    // its 400 pixels. The harbour's width is left open, hence a superset.
    EXPECT_THAT(ebook.markup("text/000-one.xhtml").attributes("img", "width"), testing::IsSupersetOf({ "", "200", "400" })) << "as wide as it was, or as it has pixels";
    EXPECT_THAT(book.one_page().attributes("img", "src"), testing::Each(testing::StartsWith("data:image/svg+xml")));
}

// The PDF is a bare header with no page to draw, so the ebook can only get its picture from the
// SVG of the same name.
TEST(EpubPictures, APictureBesideAPdfStandsForIt)
{
    BookFolder const book;
    book.write("plan.pdf", "%PDF-1.4 for the printer");
    book.write("plan.svg", "<svg xmlns='http://www.w3.org/2000/svg' width='9' height='9'/>");
    book.write("manuscript/01.md", "# One\n\n![](plan.pdf)\n");
    EXPECT_THAT(book.ebook().value().names("images/"), testing::ElementsAre("001-plan.svg"));
}

TEST(EpubIdentifier, NamesAllAuthorsAndStaysOnceItIsOut)
{
    BookFolder const book("title = \"Tides\"\nauthors = [\"Ann Lee\", \"Bo Li\"]\n");
    // Builds the ebook anew on each call, and so also replaces build/book.epub. The order of the
    // steps below depends on that.
    auto const identifier = [&] { return book.ebook().value().markup("content.opf").texts("#bookid").at(0); };
    EXPECT_EQ(identifier(), "urn:folvane:tides-ann-lee-bo-li");
    BookFolder const other("title = \"Tides\"\n");
    EXPECT_EQ(other.ebook().value().markup("content.opf").texts("#bookid").at(0), "urn:folvane:tides-anonymous");
    // Another book's ebook takes the place of this one's, with an identifier that this title and
    // these authors would not give. If it comes back, it was read from the file; the second call
    // shows that it also survives being written again.
    book.write("build/book.epub", other.read("build/book.epub"));
    EXPECT_EQ(identifier(), "urn:folvane:tides-anonymous");
    EXPECT_EQ(identifier(), "urn:folvane:tides-anonymous") << "and again";
}

}
