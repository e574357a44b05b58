/*
 * Packs small books into EPUB files and checks what surrounds the chapters: member names, package
 * document, navigation, style sheet, fonts and refusals. A test fills a temporary BookFolder with
 * a book file and chapters, calls ebook() to build and unpack build/book.epub, and then asks the
 * parsed markup for texts and attributes in document order. Where the result should be sound,
 * faults() checks the members against each other before single facts are looked at. Where an ebook
 * and a page for a browser should differ, one_page() renders the same folder as HTML.
 */
#include "tests/epub/ebook.hpp"

#include "base/carried.hpp"
#include "base/pictures.hpp"
#include "folvane/theme.hpp"

#include <cmath>
#include <gmock/gmock.h>
#include <regex>

namespace folvane::render::epub {

using testing::ElementsAre, testing::HasSubstr, testing::IsEmpty, testing::Not;

TEST(Epub, AnAwkwardBookGivesASoundFile)
{
    // The book is read from the test data, and the temporary folder lends only the place where the
    // packed file goes.
    auto const ebook = BookFolder().ebook("tests/data/books/awkward").value();
    EXPECT_THAT(ebook.faults(), IsEmpty());
    // A ZIP entry begins with a header of 30 bytes, then its name and its data. The 8 letters of
    // the name and the 20 of the media type make 28, and they meet like this only if the entry
    // comes first, is stored without compression and has no extra field between the two.
    EXPECT_EQ(ebook.bytes.substr(30, 28), "mimetypeapplication/epub+zip");
    // Two fonts with the same file name must not overwrite each other, so one gets a number. It
    // comes first here because the names are sorted and a hyphen sorts before a point.
    EXPECT_THAT(ebook.names("fonts/"), ElementsAre("Regular-2.otf", "Regular.otf"));
    EXPECT_THAT(ebook.names("images/"),
        ElementsAre("001-R-D.png", "002-ring.svg", "003-my-map.png", testing::MatchesRegex("004-really-a-jpeg.(png|jpg)"), testing::MatchesRegex("005-photo.(png|jpg)")));

    auto const package = ebook.markup("content.opf");
    EXPECT_THAT(package.texts("dc:title"), ElementsAre("Untitled"));
    EXPECT_THAT(package.texts("dc:language"), ElementsAre("en-GB"));
    EXPECT_THAT(package.texts("dc:identifier"), ElementsAre("urn:folvane:book-author"));
    EXPECT_THAT(package.texts("dc:date"), IsEmpty());

    auto const chapter = ebook.markup("text/005-x.xhtml");
    EXPECT_THAT(chapter.texts("a"),
        ElementsAre("Figure 1", "Figure 3", "link with a note in it", "1", "blanks", "half title", "title page", "contents", "on", "1", "2", "2"));
    // Characters that an address can't hold are escaped byte by byte: the é becomes its two UTF-8
    // bytes, C3 and A9. The first # stays, as it begins the fragment, and the second becomes %23.
    EXPECT_THAT(chapter.attributes("a", "href"), testing::Contains("https://example.org/a%20b/100%25?q=%5B%C3%A9%5D#c%23d"));
    EXPECT_THAT(chapter.texts("p"), testing::Contains(testing::StartsWith("See Figure 1 and Figure 3.")));
    // An id selector that finds exactly one element also shows that the id stands only once in the
    // chapter.
    EXPECT_THAT(chapter.texts("#twice"), ElementsAre(HasSubstr("Figure 1: Research")));
    EXPECT_THAT(chapter.texts("#note-1"), ElementsAre(HasSubstr("Figure 3: In disguise")));
}

TEST(Epub, EachOrnamentIsOneSeeThroughPicture)
{
    BookFolder const book("title = \"T\"\n[theme]\nchapter.rule = \"wing\"\nscene_break.style = \"fleuron\"\ncolors.accent = \"#00f\"\n");
    book.write("manuscript/01.md", "# One\n\nIt was late.\n\n***\n\nLater still.\n\n***\n\nMorning.\n");
    auto const ebook = book.ebook().value();
    EXPECT_THAT(ebook.faults(), IsEmpty());
    // The page shows three ornaments, one wing and two fleurons, but the two scene breaks share a
    // file.
    EXPECT_THAT(ebook.names("ornaments/"), ElementsAre("fleuron.png", "wing.png"));
    auto const chapter = ebook.markup("text/000-one.xhtml");
    EXPECT_THAT(chapter.attributes("img", "style"), ElementsAre("width: 8em; height: 0.75em", "width: 1em; height: 0.8125em", "width: 1em; height: 0.8125em"));
    EXPECT_THAT(chapter.attributes("img", "alt"), testing::Each(""));

    auto const wing = read_pixels(ebook.members.at("ornaments/wing.png")).value();
    ASSERT_EQ(wing.channels, 4);
    // The samples of a pixel lie side by side, so index 3 is the fourth channel, the opacity, of
    // the top left pixel.
    EXPECT_EQ(wing.samples[3], 0) << "a corner";
    // Row times width plus column gives the pixel, and four samples each give its place. In a
    // picture of 10 by 6 that is (3 * 10 + 5) * 4 = 140.
    auto const* middle = &wing.samples[(wing.size.height / 2 * wing.size.width + wing.size.width / 2) * std::size_t { 4 }];
    EXPECT_EQ(middle[3], 255);
    EXPECT_EQ(middle[2], 255);
    // Red and green rise from 0 by the same amount, so the accent gets lighter and stays blue.
    EXPECT_EQ(middle[0], middle[1]);
    EXPECT_GT(middle[0], 60) << "blue, but not too dark for a black page";
    // The page for a browser keeps the accent as it was chosen, since only the ebook has to allow
    // for a page of unknown colour.
    EXPECT_THAT(book.one_page().attributes("path", "fill"), testing::Each("#00f"));
}

TEST(Epub, NamesItsFilesInPlainLetters)
{
    // The three kinds of names are all tried with letters outside ASCII: the font, the pictures
    // and the headings that name the chapter files.
    BookFolder const book("title = \"T\"\n[theme.fonts]\nbody.embed = { regular = \"Шрифт.otf\" }\n");
    book.write("Шрифт.otf", carried_file("fonts/libertinus-serif/LibertinusSerif-Regular.otf").value());
    for (auto const* name : { "Küste.png", "карта.png" })
        book.write(name, files::read("tests/data/pictures/opaque.png").value());
    book.write("manuscript/01.md", "# Die Küche\n\nSee [there](#кухня) and [](#tab:salt).\n\n![](Küste.png)\n");
    book.write("manuscript/02.md", "# Кухня\n\nSee [back](#die-küche).\n\n![](карта.png)\n\n| Salt | 2 |\n|---|---|\n\n{#tab:salt}\n");
    auto const ebook = book.ebook().value();
    EXPECT_THAT(ebook.faults(), IsEmpty());
    // The ü loses its dots, but Cyrillic letters are left out altogether, and then the number
    // alone has to tell the files apart.
    EXPECT_THAT(ebook.names("text/"), ElementsAre("000-die-kuche.xhtml", "001.xhtml"));
    // Only file names are reduced to plain letters. An id keeps its Cyrillic, and a link from the
    // first chapter must name the second file before the fragment.
    EXPECT_THAT(ebook.markup("text/000-die-kuche.xhtml").attributes("a", "href"), ElementsAre("001.xhtml#кухня", "001.xhtml#tab:salt"));
    EXPECT_THAT(ebook.names("images/"), ElementsAre("001-Kuste.png", "002.png"));
    // Nothing remains of this font's name, and a font has no number in front, so a general word
    // takes its place.
    EXPECT_THAT(ebook.names("fonts/"), ElementsAre("font.otf"));
}

TEST(Epub, CanBeReadOnAWhitePageAndOnABlackOne)
{
    // This is the relative luminance of the web's contrast rules with their 0.05 already added, so
    // that a contrast is a plain quotient. White gives 1.05 by this measure, and black counts as
    // 0.05.
    auto const brightness = [](std::string const& colour) {
        auto const rgb = theme::parse_hex_colour(colour).value();
        auto const light = [&](std::size_t channel) { return std::pow((rgb[channel] / 255.0 + 0.055) / 1.055, 2.4); };
        return 0.2126 * light(0) + 0.7152 * light(1) + 0.0722 * light(2) + 0.05;
    };
    for (auto const& style : theme::builtin_names()) {
        BookFolder const book("title = \"T\"\n[build]\ntheme = \"" + style + "\"\n");
        // The sheet is copied out of a temporary ebook, and it has to outlive the iterator below,
        // which points into it. The same holds for the named regex.
        auto const sheet = book.ebook()->members.at("style.css");
        // The blank or semicolon before the word keeps out background-color and its like, where a
        // hyphen stands in that place.
        std::regex const colours("[ ;]color: (#[0-9a-f]+)");
        std::sregex_iterator colour(sheet.begin(), sheet.end(), colours);
        // Without this a sheet that names no colour at all would pass, as the loop would have
        // nothing to check.
        EXPECT_NE(colour, std::sregex_iterator());
        for (; colour != std::sregex_iterator(); ++colour) {
            // The two contrasts multiplied give 1.05 / 0.05 = 21, so a gain on one page is a loss
            // on the other. Both limits together leave a narrow band, from 4.2 * 0.05 = 0.21 to
            // 1.05 / 4.4, about 0.239.
            EXPECT_GE(1.05 / brightness((*colour)[1]), 4.4) << style << (*colour)[0];
            EXPECT_GE(brightness((*colour)[1]) / 0.05, 4.2) << style << (*colour)[0];
        }
    }

    // A text colour that is dropped leaves an empty line before line-height, and the reader's own
    // colour applies. An accent may instead be lightened: #4a1942 becomes #97668f by adding 77 to
    // each channel, so the distances between the channels stay the same, and its contrast is then
    // about 4.6 on white and on black alike.
    std::pair<std::string_view, std::string_view> const cases[] = {
        { "text = \"#703010\"", "  color: #703010;\n  line-height" }, // as its author chose
        { "text = \"#222\"", "  \n  line-height" },
        { "text = \"#f0ead8\"", "  \n  line-height" }, // on a dark page, which an ebook hasn't got
        { "accent = \"#000\"", "color: currentColor;" },
        { "accent = \"#c0a060\"", "color: #c0a060;" }, // bright enough
        { "accent = \"#4a1942\"", "color: #97668f;" }, // lighter, and no louder
        { "rule = \"#222\"", "1px solid currentColor;" },
        { "muted = \"#800000\"", "font-style: italic;\n  color: #" },
    };
    for (auto const& [colour, declaration] : cases)
        EXPECT_THAT(BookFolder("title = \"T\"\n[theme.colors]\n" + std::string(colour)).ebook()->members.at("style.css"), HasSubstr(declaration));
}

TEST(Epub, ListsTheFirstDocumentWhenNothingIsInTheContents)
{
    BookFolder const book;
    // This replaces the chapter that BookFolder writes by itself under the same name, so the book
    // has no listed chapter left.
    book.write("manuscript/01.md", "# Thanks {.afterword .unlisted}\n\nTo all.\n");
    auto const ebook = book.ebook().value();
    EXPECT_THAT(ebook.faults(), IsEmpty());
    // A navigation list may not be empty, so the unlisted chapter is named after all.
    EXPECT_THAT(ebook.markup("nav.xhtml").texts("a"), ElementsAre("Thanks"));
}

TEST(Epub, HasOneLandmarkOfEachType)
{
    BookFolder const book;
    book.write("manuscript/02.md", "# Maps {.appendix}\n\nNorth.\n");
    book.write("manuscript/03.md", "# Tables {.appendix}\n\nHigh water.\n");
    // The links come in document order: three entries of the contents, then the landmarks. Of the
    // two appendices only the first becomes a landmark.
    EXPECT_THAT(book.ebook().value().markup("nav.xhtml").texts("a"), ElementsAre("One", "Maps", "Tables", "Maps", "Start Reading"));
}

TEST(Epub, SaysWhatTheBookIs)
{
    BookFolder const book(R"(title = "גאות & שפל"
language = "he"
authors = ["Ann Lee", "Bo Ek"]
series = "Shores"
series_index = 2
published = "2024-03"
isbn = "9780306406157"
cover = "cover.png"
[[contributors]]
name = "Cy"
role = "translator"
[[contributors]]
name = "Di"
role = "cook"
)");
    book.write("cover.png", files::read("tests/data/pictures/opaque.png").value());
    auto const ebook = book.ebook().value();
    EXPECT_THAT(ebook.faults(), IsEmpty());
    // The second call packs the book anew, so equal bytes mean that neither the clock nor a chance
    // order gets into the file.
    EXPECT_EQ(ebook.bytes, book.ebook()->bytes) << "the same book and time";

    auto const package = ebook.markup("content.opf");
    // The time is the start of the Unix epoch because ebook() passes default options. Four people
    // are named but only three role codes follow, two for the authors and one for the translator,
    // as the cook has none.
    EXPECT_THAT(package.texts("meta"), ElementsAre("main", "1", "1970-01-01T00:00:00Z", "aut", "aut", "trl", "Shores", "series", "2", "", "textual", "textual", "tableOfContents", "structuralNavigation", "none"));
    EXPECT_THAT(package.texts("dc:date"), ElementsAre("2024-03"));
    EXPECT_THAT(package.attributes("#cover-image", "href"), ElementsAre("images/001-cover.png"));
    EXPECT_THAT(package.attributes("spine", "page-progression-direction"), ElementsAre("rtl"));
    // The cover is a document of its own and takes number 000, which moves the chapter to 001.
    EXPECT_THAT(ebook.names("text/"), ElementsAre("000-cover.xhtml", "001-one.xhtml"));
    EXPECT_THAT(ebook.markup("text/001-one.xhtml").attributes("html", "dir"), ElementsAre("rtl"));
    EXPECT_THAT(ebook.markup("nav.xhtml").texts("a"), ElementsAre("One", "Cover", "Start Reading"));
    EXPECT_THAT(ebook.members.at("style.css"), HasSubstr("right to left"));
    EXPECT_THAT(ebook.members.at("style.css"), HasSubstr(".attribution {\n  text-align: left;")) << "where lines end";
    EXPECT_THAT(book.one_page().attributes(".vp-inner", "dir"), ElementsAre("rtl"));
}

TEST(Epub, NoDetailEndsInABlank)
{
    // The blanks come in three ways: typed at the end, as an escape, and as the line break before
    // closing quotes. The break inside the description has to stay.
    BookFolder const book("title = \"Tides \"\nsubtitle = \"A tale\\n\"\ndescription = \"\"\"\nThe sea\nrises.\n\"\"\"\n");
    auto const ebook = book.ebook().value();
    auto const package = ebook.markup("content.opf");
    EXPECT_THAT(package.texts("dc:title"), ElementsAre("Tides", "A tale"));
    EXPECT_THAT(package.texts("dc:description"), ElementsAre("The sea\nrises."));
    EXPECT_THAT(ebook.markup("toc.ncx").texts("docTitle"), ElementsAre("Tides"));
}

TEST(Epub, SaysWhoCanReadIt)
{
    // The last three members are the expected values of the accessibility properties in the
    // package.
    struct Case {
        std::string_view why, text;
        Texts modes, sufficient, hazard;
    };
    Case const cases[] = {
        { "each picture has its description", "![A bell](opaque.png)", { "textual", "visual" }, { "textual" }, { "none" } },
        { "one in a note has none", "![A bell](opaque.png)\n\nSo.[^a]\n\n[^a]: Or ![](opaque.png) so.", { "textual", "visual" }, { "textual,visual" }, { "none" } },
        { "one that isn't there shows nobody anything", "![](gone.png)", { "textual" }, { "textual" }, { "none" } },
        { "it moves, and may flash", "![A ship](moving.gif)", { "textual", "visual" }, { "textual" }, { "unknown" } },
    };
    BookFolder const book("title = \"T\"\n[theme]\nepub.screen_pictures = false\n");
    for (auto const* name : { "opaque.png", "moving.gif" })
        book.write(name, files::read(std::string("tests/data/pictures/") + name).value());
    // All cases share a folder, and each one overwrites the only chapter. The pictures stay, so
    // what is reported must follow from the text and not from the files that lie there.
    for (auto const& [why, text, modes, sufficient, hazard] : cases) {
        book.write("manuscript/01.md", "# One\n\n" + std::string(text) + "\n");
        auto const package = book.ebook().value().markup("content.opf");
        // Gathers the values of one property in document order. Comparing whole lists also catches
        // a value that is given twice.
        auto const said = [&](std::string const& property) {
            Texts values;
            // An accessModeSufficient of "textual,visual" is one value that needs both senses
            // together, and not two that would each do alone.
            for (auto const& meta : package.all("meta"))
                if (meta["property"] == "schema:" + property)
                    values.push_back(meta.text);
            return values;
        };
        EXPECT_EQ(said("accessMode"), modes) << why;
        EXPECT_EQ(said("accessModeSufficient"), sufficient) << why;
        EXPECT_EQ(said("accessibilityHazard"), hazard) << why;
    }
}

TEST(Epub, CarriesABundledFamilyOnceForAllItsRoles)
{
    auto const ebook = BookFolder("title = \"T\"\n[theme.fonts]\nbody.embed = \"libertinus\"\ndisplay.embed = \"libertinus\"\n").ebook().value();
    EXPECT_THAT(ebook.faults(), IsEmpty());
    // The prefix goes on into the file name, so only the endings are compared. Four files for two
    // roles show that the family isn't packed twice.
    EXPECT_THAT(ebook.names("fonts/LibertinusSerif-"), ElementsAre("bold-italic.otf", "bold-normal.otf", "normal-italic.otf", "normal-normal.otf"));
    EXPECT_EQ(ebook.members.at("fonts/LibertinusSerif-normal-italic.otf"), carried_file("fonts/libertinus-serif/LibertinusSerif-Italic.otf"));
    EXPECT_THAT(ebook.members.at("style.css"), HasSubstr(".dropcap {\n  float: left;\n  font-family: \"Libertinus Serif\", "));
    // This file lies outside OEBPS/ and so isn't among the members, but a ZIP holds its names
    // uncompressed, and the raw bytes can be searched.
    EXPECT_THAT(ebook.bytes, HasSubstr("display-options.xml"));
}

TEST(Epub, ChaptersMayFollowOneAnotherOnAScreen)
{
    BookFolder const book("title = \"T\"\n[theme]\nepub = { page_break_before_chapter = false, max_width = \"32em\", respect_reader_fonts = false }\nchapter.image_width = \"9em\"\n");
    // Both chapters call their note a and will share a document, so their ids would clash if they
    // weren't told apart. The check of faults below would find that.
    book.write("manuscript/01.md", "# Out\n\nSee [](#home).[^a]\n\n[^a]: Far.\n");
    book.write("manuscript/02.md", "# Back {#home}\n\nSee [](#out).[^a]\n\n[^a]: Near.\n");
    book.write("manuscript/03-about.md", "# About the Author\n\nShe walks.\n");
    auto const ebook = book.ebook().value();
    EXPECT_THAT(ebook.faults(), IsEmpty());
    // The number counts the sections and not the files: the second chapter went into the first
    // document, and 001 is left out.
    EXPECT_THAT(ebook.names("text/"), ElementsAre("000-out.xhtml", "002-about-the-author.xhtml"));
    // A chapter that begins inside a document needs a fragment, while one that begins a document
    // is addressed by the file alone.
    EXPECT_THAT(ebook.markup("nav.xhtml").attributes("a", "href"), ElementsAre("text/000-out.xhtml", "text/000-out.xhtml#home", "text/002-about-the-author.xhtml", "text/000-out.xhtml"));
    EXPECT_EQ(ebook.target("text/000-out.xhtml", ebook.markup("text/000-out.xhtml").all("a").at(0)["href"]).tag, "section");

    for (auto const* wanted : { "max-width: 32em;", "sans-serif !important;", ".chapter-image img { width: 9em; }" })
        EXPECT_THAT(ebook.members.at("style.css"), HasSubstr(wanted));
}

TEST(Epub, AFontThatCannotGoInLeavesTheEarlierFile)
{
    // A font that forbids embedding is made from one that allows it. The table directory has a
    // record for OS/2 with a tag, a checksum and an offset of four bytes each, highest byte first,
    // so the offset lies at 8 to 11 after the tag's start. Its first byte is left out, as it is
    // zero in a file below 16 MB.
    std::string forbidding(carried_file("fonts/cinzel/Cinzel-Regular.ttf").value());
    // A char may be signed, and a byte above 127 would then spoil the offset when it is widened.
    auto const byte = [&](std::size_t at) { return static_cast<std::size_t>(static_cast<unsigned char>(forbidding[at])); };
    auto const entry = forbidding.find("OS/2");
    // The embedding permissions are the two bytes at 8 and 9 of the table, and the value 2 means a
    // restricted licence. With an offset of 312 the byte that changes is 321.
    forbidding[(byte(entry + 9) << 16 | byte(entry + 10) << 8 | byte(entry + 11)) + 9] = 2;

    constexpr std::pair<std::string_view, std::string_view> cases[] = {
        { "3", "fonts.body.embed should be a name or a table of paths, not 3" },
        { "\"Libertinus\"", "unknown bundled font Libertinus. Available: libertinus, dejavu-mono." },
        { "{ regular = \"gone.otf\" }", "font not found: " },
        { "{ regular = \"book.toml\" }", "not a font" },
        { "{ bold = \"strict.ttf\" }", "strict.ttf forbids embedding" },
    };
    for (auto const& [embed, refusal] : cases) {
        BookFolder const book("title = \"T\"\n[theme.fonts.body]\nembed = " + std::string(embed));
        book.write("strict.ttf", forbidding);
        // This stands where ebook() writes, so a refusal that came too late would show as a lost
        // or damaged file.
        book.write("build/book.epub", "earlier");
        auto const ebook = book.ebook();
        // A book that is packed after all gives an empty text, which holds no refusal, so the case
        // fails then too.
        EXPECT_THAT(ebook ? "" : full_text(ebook.error()), HasSubstr(refusal));
        EXPECT_EQ(book.read("build/book.epub"), "earlier");
    }
}

TEST(Epub, TheSheetHoldsTheDesignAndNothingThatEndsIt)
{
    // The name would end a CSS comment and also a style element, if it were copied into the sheet
    // unchanged.
    BookFolder const book("title = \"T\"\n[theme]\nname = \"*/ </style>\"\ntype.leading = 1.44\nchapter.title_weight = \"bold\"\n"
                          "chapter.drop_lines = 3\nscene_break = { space = \"1.6em\", size = \"0.9em\" }\nepub.justify = false\n");
    auto const sheet = book.ebook()->members.at("style.css");
    EXPECT_THAT(sheet, testing::StartsWith("/* * / \\3c /style> — generated"));
    // An em in a margin counts in the element's own size, so a space of 1.6em around a break of
    // 0.9em is written as 1.6 / 0.9 = 1.78em.
    for (auto const* wanted : { "font-size: 3.46em;", "font-size: 5.11em;", "margin: 1.78em 0;", "font-weight: 700;" })
        EXPECT_THAT(sheet, HasSubstr(wanted));
    EXPECT_THAT(sheet, Not(HasSubstr("justify")));
    EXPECT_THAT(sheet, Not(testing::ContainsRegex("[{][a-z]"))) << "a mark without a value";

    // Each family comes out as a plain name or as a string in double quotes, so no bracket or
    // semicolon in it can end the declaration. A backslash is an ordinary character and gets
    // doubled, a quote that is never closed runs to the end, and an empty place between two commas
    // is dropped.
    std::pair<std::string_view, std::string_view> const stacks[] = {
        { R"('Iowan Old Style', Gill Sans, "A, B", sans-serif)", R"("Iowan Old Style", Gill Sans, "A, B", sans-serif)" },
        { "serif; } p { background: url(http://a.example/) }", R"("serif; } p { background: url(http://a.example/) }")" },
        { "'a\\', b', c } d", R"("a\\", "b', c } d")" },
        { "a/**/, , Source Serif 4", R"("a/**/", "Source Serif 4")" },
    };
    // A TOML literal string in three single quotes passes on quotes and backslashes as they are
    // typed.
    for (auto const& [stack, families] : stacks)
        EXPECT_THAT(BookFolder("title = \"T\"\n[theme]\nfonts.body = { stack = '''" + std::string(stack) + "''' }\n").ebook()->members.at("style.css"),
            HasSubstr("font-family: " + std::string(families) + ";"));
}

}
