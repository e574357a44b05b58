// From the request to the finished files, and what is said of them afterwards.
#include "base/text.hpp"
#include "tests/git_home.hpp"
#include "tests/pdf_builder/written_file.hpp"
#include "tests/print/small_print.hpp"
#include "tests/server/small_book.hpp"

#include <gmock/gmock.h>

namespace folvane::gui::server {
namespace {

using testing::HasSubstr;
using testing::StartsWith;

// A small book with helpers that write its files and ask the server about them. They are const
// because what they change lies on disk and not in the object.
struct BookToExport : SmallBook {
    // Writes book.toml afresh, so settings from an earlier call are gone. What is in more follows
    // the author line: a bare key such as price belongs to [book], up to the first header in it.
    // An empty title leaves the title out altogether.
    void describe(std::string const& title, std::string const& more = "") const
    {
        write("book.toml", "[book]\n" + (title.empty() ? "" : "title = '" + title + "'\n") + "author = 'A. Writer'\n" + more);
    }
    // Adds to the chapter as it stands, so each call changes the text once more.
    void add_a_word() const { write("manuscript/01-storm.md", folder.read("manuscript/01-storm.md") + "\nLater.\n"); }

    Json ask(std::string const& path) const { return parse_json(get(path).body).value(); }
    // The results stand in the order in which the formats were asked for: with the default body
    // the EPUB is 0 and the PDF is 1.
    Json build(std::string_view body = R"({"formats": ["epub", "pdf"]})") const
    {
        return parse_json(post("/api/build", body).body).value()["results"];
    }

    std::string listed() const // "build/a.epub build/a.pdf!", where the second is out of date
    {
        std::vector<std::string> paths;
        // Kept in a variable because the loop runs over a part of it, and a temporary could be
        // gone before the first round.
        auto const built = ask("/api/built");
        for (auto const& file : built["files"])
            paths.push_back(file.value("path", "") + (file["kind"] == "cover" ? "(cover)" : "") + (file["stale"] == true ? "!" : ""));
        return join(paths, " ");
    }

    // Asks again and again until the print part is no longer being set, and returns the last
    // answer. A missing setting reads as null, which is not true either and so ends the wait.
    Json publish_view() const // once the book is set
    {
        Json view;
        wait_until([&] { return (view = ask("/api/publish"))["print"]["setting"] != true; });
        return view;
    }

    void lengthen() const // beyond what every printer wants at least
    {
        std::string chapters;
        for (int chapter = 0; chapter < 16; ++chapter)
            chapters += "# Day " + std::to_string(chapter) + "\n\nIt rained.\n\n";
        write("manuscript/03-days.md", chapters);
    }
};

TEST(Export, ReplacesNothingOfTheAuthorsOutsideTheBook)
{
    BookToExport const book;
    TemporaryFolder const documents;
    documents.write("road.pdf", "the author's own");
    book.describe("Road", "[build]\noutput = '" + documents.path.string() + "'\n");
    // The first round has to go around the author's road.pdf and makes road-2.pdf. The second has
    // to know that file as the book's own and replace it, instead of going on to road-3.pdf.
    for (int round = 0; round < 2; ++round) {
        auto const results = book.build();
        EXPECT_TRUE(results[0]["ok"] == true && results[1]["ok"] == true) << results;
        EXPECT_EQ(documents.read("road.pdf"), "the author's own");
        // The -A also shows .made.json, the record that lies beside the built files.
        EXPECT_EQ(run_in(documents.path, "ls -A"), ".made.json\nroad-2.pdf\nroad.epub\nroad.pdf\n");
        EXPECT_EQ(book.ask("/api/built")["files"].size(), 2u);
    }
}

TEST(Export, FilesAreCurrentUntilWhatTheyShowChanges)
{
    BookToExport const book;
    EXPECT_EQ(book.get("/api/built").body, R"({"any":false,"changed":[],"files":[],"missing":["epub","pdf"],"stale":false,"stores":[]})");
    book.describe("Road");
    // The format that cannot be made fails in its own place, and the PDF after it is still built.
    auto const results = book.build(R"({"formats": ["epub", "docx", "pdf"]})");
    EXPECT_EQ(results[1]["error"], "Folvane makes epub, pdf and html, not docx.");
    EXPECT_EQ(results[2]["pages"], book.publish_view()["print"]["pages"]);
    EXPECT_THAT(book.folder.read("build/road.pdf"), HasSubstr("PDF/X-3:2003"));
    // Lies in the output folder but was not built by the book, so it is not listed.
    book.write("build/mine.pdf", "The author's own.");
    EXPECT_EQ(book.listed(), "build/road.epub build/road.pdf");

    // The trim size concerns the printed page, so the PDF goes out of date and the EPUB does not.
    book.describe("Road", "[theme.page]\ntrim = '6x9in'\n");
    EXPECT_EQ(book.listed(), "build/road.epub build/road.pdf!");
    // Going back to the earlier settings makes both files current again without a build, so what
    // counts is what they were made from and not when book.toml was last written.
    book.describe("Road");
    EXPECT_EQ(book.ask("/api/built")["stale"], false);
    book.describe("Road", "price = 4.99\n");
    EXPECT_EQ(book.ask("/api/built")["stale"], false) << "it stands in no file";
    // The description is the reverse of the trim size: it makes the EPUB out of date and leaves
    // the PDF current.
    book.describe("Road", "description = 'A walk.'\n");
    EXPECT_EQ(book.listed(), "build/road.epub! build/road.pdf");
    EXPECT_EQ(book.ask("/api/built")["changed"].dump(), R"(["the book’s details"])");
    book.describe("Road");
    book.add_a_word();
    EXPECT_EQ(book.listed(), "build/road.epub! build/road.pdf!");
    EXPECT_EQ(book.ask("/api/publish")["exports"]["changed"].dump(), R"(["the text"])");

    book.build();
    // Without a readable record the files are still listed, but both count as out of date until
    // the next build.
    book.write("build/.made.json", "no JSON");
    EXPECT_EQ(book.listed(), "build/road.epub! build/road.pdf!");
    book.build();
    book.describe("Lane", "[build]\nformats = ['epub']\n");
    EXPECT_EQ(book.listed(), "build/road.epub! build/road.pdf!");
    // An empty request builds the formats that book.toml names, here the EPUB alone. It takes the
    // place of road.epub under the new title, while road.pdf was not made again and stays, out of
    // date.
    book.build("{}");
    EXPECT_EQ(book.listed(), "build/lane.epub build/road.pdf!");
}

TEST(Export, TheBooksOwnFileIsNeverItsCover)
{
    BookToExport const book;
    // This title gives deep-cover.pdf, which ends just as the file of a cover does. It must still
    // be listed as the book, and it must go when the title changes.
    book.describe("Deep Cover");
    book.build();
    book.describe("Shallow");
    book.build();
    EXPECT_EQ(book.listed(), "build/shallow.epub build/shallow.pdf");

    // A cover is wrapped around a number of pages that the printer accepts, so the book is made
    // longer first.
    book.lengthen();
    book.write("front.png", png_of({ 200, 0, 0 }));
    book.describe("Deep Cover", "[cover]\nfront = 'front.png'\n");
    book.build();
    EXPECT_EQ(book.post("/api/cover/wrap").status, 200);
    EXPECT_EQ(book.listed(), "build/deep-cover-cover.pdf(cover) build/deep-cover.epub build/deep-cover.pdf");
    // The build makes the book's files again but not the cover, so the cover alone is marked out
    // of date. The answer for the whole, stale, does not count it.
    book.add_a_word();
    book.build();
    EXPECT_EQ(book.listed(), "build/deep-cover-cover.pdf(cover)! build/deep-cover.epub build/deep-cover.pdf");
    EXPECT_EQ(book.ask("/api/built")["stale"], false);
}

TEST(Export, EachStoreGetsItsOwnAddresses)
{
    BookToExport const book;
    book.describe("Road", "[[also_by]]\ntitle = 'Lane'\nlinks = { kobo = 'https://k.example/1', apple = 'https://a.example/1', cover = 'x' }\n");
    book.write("manuscript/03-more.md", "# More\n\nRead [the other](store:lane).\n");
    EXPECT_EQ(book.post("/api/build", R"({"store": "nook"})").body, R"({"error":"This book knows no store called nook."})");
    // A store called cover would give road-cover.pdf, which is the name that the book's cover has.
    // It is refused although links has such a key.
    EXPECT_EQ(book.build(R"({"formats": ["pdf"], "store": "cover"})")[0]["ok"], false);
    // Neither of the two refused builds has left as much as an empty folder.
    EXPECT_FALSE(files::exists(book.folder.path / "build"));

    // Each store's key goes into the file names, so the build for the second store leaves the
    // files of the first in place.
    book.build(R"({"formats": ["epub", "html"], "store": "kobo"})");
    book.build(R"({"formats": ["epub", "html"], "store": "apple"})");
    EXPECT_EQ(book.listed(), "build/road-apple.epub build/road-apple.html build/road-kobo.epub build/road-kobo.html");
    // The link store:lane names the other title, and each file gets the address that this title
    // has in its store.
    EXPECT_TRUE(book.folder.read("build/road-kobo.html").contains("https://k.example/1\">the other"));
    EXPECT_TRUE(book.folder.read("build/road-apple.html").contains("https://a.example/1\">the other"));
}

TEST(Export, TheShopsAreThoseThatOtherTitlesAreSoldIn)
{
    BookToExport const book;
    book.describe("Road", "[stores.kobo]\n");
    EXPECT_EQ(book.ask("/api/built")["stores"], Json::array()) << "without other titles its ebooks would all be the same";
    // One shop is known only from the links and the other only from its own table. The first gets
    // its name from its key, apple_books becoming Apple Books, and the second has the name that
    // the table gives.
    book.describe("Road", "[[also_by]]\ntitle = 'Lane'\nlinks = { apple_books = 'https://a.example/1' }\n[stores.kobo]\nname = 'Kobo'\n");
    EXPECT_EQ(book.ask("/api/built")["stores"].dump(), R"([{"key":"apple_books","name":"Apple Books"},{"key":"kobo","name":"Kobo"}])");
    // No formats are named here, yet a build for a store leaves out the PDF.
    book.build(R"({"store": "kobo"})");
    EXPECT_EQ(book.listed(), "build/road-kobo.epub") << "a printer's file would be the same";
}

TEST(Export, SaysThatTheInsideMarginWasWidened)
{
    BookToExport const book;
    book.describe("Road", "[theme]\npage.margin_inner = '0.25in'\n");
    // The PDF alone carries the note, as an EPUB has no binding. The number of pages is left open
    // in the pattern, so that a change in the typesetting does not break the test.
    auto const results = book.build();
    EXPECT_FALSE(results[0].contains("note"));
    EXPECT_THAT(results[1].value("note", ""), testing::MatchesRegex("The inside margin is 0.375in instead of 0.250in, as the binding of [0-9]+ pages needs it."));
}

TEST(Export, ThePagesHaveTheSizeThatTheirPrinterWants)
{
    SKIP_WITHOUT("pdfinfo");
    BookToExport const book;
    // The trimmed page is 5.5 by 8.5 inches, which is 396 by 612 points at 72 to the inch. A bleed
    // of 0.125 inches is 9 points. On three edges it adds 9 to the width and 18 to the height,
    // giving 405 by 630; on four edges the width grows by 18 as well, to 414.
    std::string const three_edges = "405 x 630 pts", four_edges = "414 x 630 pts", no_bleed = "396 x 612 pts";
    // The printer decides the edges unless the theme says otherwise: lulu has four but gets three
    // with 'outside', and kdp has three but gets four with 'all'. The printer of the cover counts
    // too when no provider is named.
    struct {
        std::string settings, size;
    } const cases[] = {
        { "", three_edges },
        { "[production]\nprovider = 'kdp'", three_edges },
        { "[production]\nprovider = 'ingramspark'", three_edges },
        { "[production]\nprovider = 'lulu'", four_edges },
        { "[production]\nprovider = 'lulu'\nbinding = 'hardcover'", four_edges },
        { "[cover]\nprinter = 'lulu-paperback'", four_edges },
        { "[production]\nprovider = 'lulu'\n[theme]\npage.bleed = 0", no_bleed },
        { "[production]\nprovider = 'lulu'\n[theme]\npage.bleed_edges = 'outside'", three_edges },
        { "[production]\nprovider = 'kdp'\n[theme]\npage.bleed_edges = 'all'", four_edges },
    };
    for (auto const& [settings, size] : cases) {
        book.describe("Road", settings);
        book.build(R"({"formats": ["pdf"]})");
        // pdfinfo pads its columns with spaces, which are collapsed so that the text can be
        // compared.
        EXPECT_THAT(collapse_whitespace(pdf_builder::output_of("pdfinfo FILE", book.folder.read("build/road.pdf"))), HasSubstr("Page size: " + size)) << settings;
        EXPECT_EQ(book.listed(), "build/road.pdf") << settings;
    }
    // The last case left a PDF with bleed on all four edges, 414 by 630. That is what lulu wants,
    // so the file is current for it. For kdp without the theme's setting the page would be 405 by
    // 630, so there it is out of date.
    book.describe("Road", "[production]\nprovider = 'lulu'");
    EXPECT_EQ(book.listed(), "build/road.pdf") << "it has that printer's size";
    book.describe("Road", "[production]\nprovider = 'kdp'");
    EXPECT_EQ(book.listed(), "build/road.pdf!");
}

TEST(Export, NoFormatIsMadeWithoutAPictureThatIsNone)
{
    BookToExport const book;
    book.write("manuscript/03-map.md", "# The Map\n\n![The coast](../coast.jpg)\n\n![The town](../town.jpg)\n");
    book.write("coast.jpg", ""); // what a cloud folder leaves
    book.write("town.jpg", "<!DOCTYPE html><html><body>Not found</body></html>");
    // Every format has to fail, and each error has to name both pictures, so that the author need
    // not build again to learn of the second.
    for (auto const& result : book.build(R"({"formats": ["epub", "pdf", "html"]})")) {
        EXPECT_EQ(result["ok"], false) << result;
        EXPECT_THAT(result.value("error", ""), HasSubstr("The picture “coast.jpg” in “The Map” is empty."));
        EXPECT_THAT(result.value("error", ""), HasSubstr("The picture “town.jpg” in “The Map” can't be read"));
    }
}

TEST(Export, APdfForNoPressLeadsToOtherTitles)
{
    SKIP_WITHOUT("pdfinfo");
    BookToExport const book;
    // A printer described in the book's own folder. It has a bleed, but asks for no press file.
    book.write("printer.toml", "geometry.bleed = '0.125in'\nfile.write = 'none'\n");
    book.write("manuscript/03-more.md", "# More\n\nRead [the other](store:lane).\n");
    // Builds the PDF with the given settings and returns the addresses that its links lead to, as
    // pdfinfo lists them.
    auto const links = [&](std::string const& more) {
        book.describe("Road", "[[also_by]]\ntitle = 'Lane'\nurl = 'https://lane.example/'\n" + more);
        book.build(R"({"formats": ["pdf"]})");
        return pdf_builder::output_of("pdfinfo -url FILE", book.folder.read("build/road.pdf"));
    };
    // The default PDF is meant for a press, so the link to the other title is left out of it.
    EXPECT_THAT(links(""), testing::Not(HasSubstr("lane.example")));
    EXPECT_THAT(links("[cover]\nprinter = 'printer.toml'\n"), HasSubstr("lane.example"));
}

TEST(Export, EveryTitleGivesFilesInTheOutputFolder)
{
    BookToExport const book;
    // A title that climbs out of the folder and leaves no letters, one longer than the 255 bytes
    // that common file systems allow for a name, one without Latin letters, and none at all.
    for (auto const& title : std::vector<std::string> { "../../", std::string(300, 'a'), "吾輩は猫である", "" }) {
        book.describe(title);
        for (auto const& result : book.build()) {
            // The parent has to be exactly build, so a title can neither lead elsewhere nor make a
            // folder of its own.
            files::Path const path = result.value("path", "");
            EXPECT_TRUE(path.parent_path() == "build" && files::is_file(book.folder.path / path)) << result;
        }
        EXPECT_EQ(book.ask("/api/built")["stale"], false) << title;
    }
}

TEST(Export, AFormatThatFailsLeavesItsEarlierFile)
{
    BookToExport const book;
    book.describe("Road");
    book.build();
    book.add_a_word();
    // Sets the changed text for print while the fonts are still good. A result kept from here must
    // not hide the bad font when the view is asked for again below.
    book.publish_view();
    auto const earlier = book.folder.read("build/road.pdf");
    book.write("fonts/bad.ttf", "x");
    EXPECT_THAT(book.build()[1].value("error", ""), HasSubstr("bad.ttf"));
    // The failed PDF has left the bytes of the earlier one alone. In the same build the EPUB was
    // made, so it is current and the PDF is not.
    EXPECT_TRUE(book.folder.read("build/road.pdf") == earlier);
    EXPECT_EQ(book.listed(), "build/road.epub build/road.pdf!");

    auto const view = book.publish_view();
    EXPECT_THAT(view["print"].value("refused", ""), HasSubstr("bad.ttf"));
    EXPECT_THAT(view["ready"][4]["findings"].back().value("message", ""), StartsWith("The book could not be set for print: "));

    TemporaryFolder const outside;
    std::filesystem::create_symlink(outside.path, book.folder.path / "link");
    // One output is a file, where no folder can be made, and the other is a link inside the book
    // that leads out of it. An outside folder written out in full is accepted, as the first test
    // shows, but a link to one is not.
    for (std::string const output : { "book.toml", "link" }) {
        book.describe("Road", "[build]\noutput = '" + output + "'\n");
        for (auto const& result : book.build(R"({"formats": ["epub", "pdf", "html"]})"))
            EXPECT_THAT(result.value("error", ""), HasSubstr(output));
    }
    EXPECT_TRUE(std::filesystem::is_empty(outside.path));
}

TEST(Export, OnlyWhatTheBookBuiltIsHandedOut)
{
    BookToExport const book;
    // The path is counted from the output folder, here dist, and not from the book.
    auto const download = [&](std::string const& path) { return book.get("/api/download", "path=" + path); };
    book.describe("Road", "[build]\noutput = 'dist'\nformats = ['epub']\n");
    EXPECT_THAT(download("road.epub").body, HasSubstr("nothing has been built yet"));
    book.build("{}");
    EXPECT_TRUE(download("road.epub").body == book.folder.read("dist/road.epub"));
    EXPECT_EQ(download("road.epub").content_type, "application/epub+zip");
    // HTML is a format that the book could have, so the answer is that it is not there yet. The
    // paths below get another answer.
    EXPECT_THAT(download("road.html").body, HasSubstr("there is no such file yet"));

    book.write("dist/mine.pdf", "The author's own.");
    // The link has the name that a built PDF would have, but the book never built one, so it is
    // neither listed nor handed out.
    std::filesystem::create_symlink(book.folder.write("road.pdf", "Elsewhere."), book.folder.path / "dist/road.pdf");
    EXPECT_EQ(book.listed(), "dist/road.epub");
    for (auto const* path : { "../book.toml", ".made.json", "road.pdf", "mine.pdf", "/etc/passwd", "", "road.epub%00.pdf" })
        EXPECT_THAT(download(path).body, HasSubstr("that is not a file this book built")) << path;
    // With the root as the output folder this path does lie inside it. It is refused all the same,
    // because the book did not build it.
    book.describe("Road", "[build]\noutput = '/'\n");
    EXPECT_THAT(download("etc/passwd").body, HasSubstr("that is not a file this book built"));
}

TEST(Publish, AShortBookIsNotReadyAndLeadsToItsTypeSize)
{
    BookToExport const book;
    // Asked before the book has been set, so the check of the pages has no result yet.
    auto const at_once = book.ask("/api/publish");
    EXPECT_EQ(at_once["ready"][4]["state"], "unchecked");
    EXPECT_EQ(at_once["ready"][6]["unchecked_why"], "Its size is known once it is exported.");

    auto const view = book.publish_view();
    auto const finding = view["ready"][4]["findings"].back();
    EXPECT_THAT(finding.value("message", ""), HasSubstr("under its 24-page minimum."));
    // The finding and the print view give the same reason word for word.
    EXPECT_EQ(finding["message"], view["print"]["refused"]);
    EXPECT_EQ(finding["rule"], "Amazon KDP paperback, black ink: between 24 and 828 pages");
    EXPECT_EQ(finding["fix"], "design:type.size");
    // The totals for the whole have to be the sums over the groups. A group without such a number
    // counts as 0.
    for (auto const* counted : { "errors", "items" }) {
        int sum = 0;
        for (auto const& group : view["ready"])
            sum += group.value(counted, 0);
        EXPECT_EQ(sum, view[counted]);
    }

    book.build();
    // Replaces the built PDF with a few bytes that name a font and carry none. The finding shows
    // that the file on disk is read, and not only the record of the build.
    book.write("build/the-long-road.pdf", "/BaseFont /Helvetica");
    EXPECT_EQ(book.publish_view()["ready"][4]["findings"].back()["message"], "Fonts not carried in the PDF: Helvetica.");
}

TEST(Publish, MissesTheCoverOfThePrintedBook)
{
    BookToExport const book;
    // Joins each message and the label of its fix without a space, which is why the expected text
    // runs on as "yet.Print Cover…".
    auto const messages = [&] {
        std::string all;
        auto const view = book.ask("/api/publish");
        for (auto const& finding : view["ready"][1]["findings"])
            all += finding.value("message", "") + finding.value("fix_label", "");
        return all;
    };
    EXPECT_THAT(messages(), HasSubstr("The printed book has no cover yet.Print Cover…"));
    // A book that is made only as an EPUB needs no cover for print.
    book.describe("Road", "[build]\nformats = ['epub']\n");
    EXPECT_THAT(messages(), testing::Not(HasSubstr("printed book")));
}

TEST(Publish, PricesTheBookAsItIsMade)
{
    BookToExport const book;
    book.lengthen();
    book.describe("Road", "price = 4.99\n[production]\nmarket = 'uk'\n");
    auto view = book.publish_view();
    EXPECT_EQ(view["print"]["currency"], "GBP");
    EXPECT_GT(view["print"].value("a_copy", 0.0), 1);
    // Only the market is set, so the other three choices are assumed and have to be named as such.
    EXPECT_EQ(view["print"]["assumed"].dump(), R"(["provider","binding","paper"])");
    EXPECT_EQ(view["print"]["setup"][7]["value"], "4.99");
    // Seventy percent of 4.99 is 3.493.
    EXPECT_NEAR(view["ebook"]["royalty"].value("at_seventy", 0.0), 3.493, 1e-6);

    // TOML allows nan as a number. Such a price gives no ebook figures at all, and a printer
    // without published prices is reported as unpriced, not as a refusal.
    book.describe("Road", "price = nan\n[production]\nprovider = 'ingramspark'\n");
    view = book.publish_view();
    EXPECT_EQ(view["print"]["unpriced"], "it publishes no printing prices");
    EXPECT_FALSE(view["print"].contains("refused"));
    EXPECT_EQ(view["ebook"], Json::object());

    book.describe("Road");
    book.write("map.png", png_of({ 200, 0, 0 }));
    book.write("manuscript/04-map.md", "# The Map\n\n![A map](../map.png)\n");
    // Even an empty request settles the production: afterwards nothing is assumed any more, and
    // there is a price for a copy.
    book.post("/api/production", "{}");
    view = book.publish_view();
    EXPECT_EQ(view["print"]["paper"], "white");
    EXPECT_TRUE(view["print"]["assumed"].empty() && view["print"].contains("a_copy")) << view["print"];
}

}
}
