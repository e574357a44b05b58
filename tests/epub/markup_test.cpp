/*
 * Checks the markup that chapters turn into, both in the ebook and on the single HTML page. Each
 * test writes Markdown into a BookFolder, renders it with ebook() or one_page(), and compares the
 * texts or attributes that a selector finds, in document order. Whole lists are compared where the
 * number and order of elements matter as much as their content. The last test leaves out the
 * rendering and walks through the loaded book itself after its store links were resolved.
 */
#include "tests/epub/ebook.hpp"

#include "base/base64.hpp"
#include "base/pictures.hpp"
#include "folvane/project.hpp"
#include "folvane/project/details.hpp"
#include "folvane/render/epub.hpp"

#include <gmock/gmock.h>
#include <utility>

namespace folvane::render::epub {

using testing::ElementsAre, testing::HasSubstr, testing::IsEmpty;

TEST(EpubMarkup, HoldsAllThatAChapterCan)
{
    BookFolder const book;
    book.write("manuscript/01.md", files::read("tests/data/chapters/everything.md").value());
    for (auto const* name : { "my map.png", "bell.png", "figures/island.png", "figures/storm.png" })
        book.write(name, files::read("tests/data/pictures/opaque.png").value());
    auto const ebook = book.ebook().value();
    EXPECT_THAT(ebook.faults(), IsEmpty());

    auto const page = book.one_page();
    // Tables and figures are counted apart, so both captions have the number 1.
    EXPECT_THAT(page.texts(".caption"), ElementsAre(HasSubstr("Table 1: Ships that passed"), "Figure 1: The island from the south"));
    EXPECT_THAT(page.attributes("th", "class"), ElementsAre("align-left", "align-center", "align-right"));
    // The indent of a verse is made of no-break spaces, because ordinary blanks at the start of a
    // line would collapse.
    EXPECT_THAT(page.texts(".verse"), ElementsAre(HasSubstr("\n\u00A0\u00A0\u00A0the tide")));
    EXPECT_THAT(page.texts(".from"), ElementsAre("Anna", "Bob", "Anna"));
    EXPECT_THAT(page.texts(".message-one"), ElementsAre(HasSubstr("Are you still up"), HasSubstr("In the kitchen")));
    EXPECT_THAT(page.texts(".aside-title"), ElementsAre("On lamps"));
    // The page carries its pictures within itself, while the ebook, checked below, refers to a
    // member beside the text folder.
    EXPECT_THAT(page.attributes(".inline-image", "src"), ElementsAre(testing::StartsWith("data:image/png;base64,")));
    EXPECT_THAT(page.all(".chapter-image"), IsEmpty());
    EXPECT_THAT(ebook.markup("text/000-keeper.xhtml").attributes("img", "src"), testing::Contains("../images/001-my-map.png"));
}

TEST(EpubMarkup, ThePageHoldsItsPicturesAndNamesNoFolder)
{
    BookFolder const book;
    book.write("drawer/phone.jpg", files::read("tests/data/pictures/photo.jpg").value());
    book.write("manuscript/01.md", "# One\n\n![](../drawer/phone.jpg)\n");
    auto const project = project::open(book.path).value();
    auto const page = write_book_html(project::load_book(project).value(), project::load_design(project).value(), project.root, { .output_folder = book.path / "build" });
    EXPECT_THAT(page, testing::AllOf(HasSubstr("src=\"data:image/"), testing::Not(HasSubstr("drawer")), testing::Not(HasSubstr(book.path.string()))));
    // The marker has seven letters, so the data starts right behind it and ends at the quote that
    // closes the attribute.
    auto const data = page.find("base64,") + 7;
    auto const picture = decode_base64(std::string_view(page).substr(data, page.find('"', data) - data)).value();
    EXPECT_EQ(picture_info(picture)->size, (PixelSize { 8, 16 })) << "it stands upright for every browser";
}

TEST(EpubMarkup, PicturesWithoutWordsShareTheWidth)
{
    BookFolder const book;
    // The number of samples has to fit the size: 300 * 100 = 30,000 for the flat picture and 100 *
    // 100 = 10,000 for the square one.
    for (auto const* name : { "flat.png", "high.png" })
        book.write(name, write_png({ name[0] == 'f' ? PixelSize { 300, 100 } : PixelSize { 100, 100 }, 1, 8, std::vector<std::uint8_t>(name[0] == 'f' ? 30'000 : 10'000) }).value());
    book.write("manuscript/01.md", "# One\n\n![](flat.png) [![](high.png)](https://a.example)\n\nA ![](high.png) in a line.\n\n::: messages\nAnna: ![](high.png)\n:::\n");
    auto const ebook = book.ebook().value();
    EXPECT_THAT(ebook.faults(), IsEmpty());
    // Pictures in one row get widths in proportion to their shapes, so they come out equally high.
    // Shapes of 3 to 1 and 1 to 1 share 98% as 73.5 and 24.5, and the rest is left between them.
    // The picture within a sentence gets no width at all.
    EXPECT_THAT(ebook.markup("text/000-one.xhtml").attributes("img", "style"), ElementsAre(testing::StartsWith("width: 1em"), "max-width: 73.5%", "max-width: 24.5%", "", "max-width: 100.0%")) << "the first is the ornament";

    book.write("manuscript/01.md", "# One\n\n![The harbour](high.png)\n*The harbour in 1920*\n\nA line\n![](flat.png)\nof text.\n");
    auto const page = book.one_page();
    EXPECT_THAT(page.texts("p"), ElementsAre("", "The harbour in 1920", "A line", "of text.")) << "a picture in a line of its own is no part of the text";
    EXPECT_THAT(page.all(".inline-image"), IsEmpty());

    // The same note hangs on a picture with words, on one without and on one in a table, and each
    // place needs its own mark.
    book.write("manuscript/01.md", "# One\n\n![The quay](high.png)[^1]\n\n![](high.png)[^1]\n\n| ![The quay](high.png)[^1] | b |\n|---|---|\n\n[^1]: Kept in Leith.\n");
    auto const with_notes = book.one_page();
    EXPECT_THAT(with_notes.all(".inline-image"), IsEmpty());
    EXPECT_THAT(with_notes.all(".noteref"), testing::SizeIs(3));
    // The 1 at the end is the mark of the note, as the text of an element includes all that is
    // inside it.
    EXPECT_THAT(with_notes.texts("figcaption"), ElementsAre("Figure 1: The quay1")) << "a note behind a picture belongs to its caption";
    EXPECT_THAT(with_notes.all("figure"), testing::SizeIs(2)) << "in a table a picture is a line of its cell, and as wide";
}

TEST(EpubMarkup, TablesWithoutAHeadBeginWithTheirFirstRow)
{
    BookFolder const book;
    // Markdown demands a head row, so an author leaves its cells empty. No row may be printed for
    // it.
    book.write("manuscript/01.md", "# One\n\n|  |  |\n|---|---|\n| a | b |\n");
    EXPECT_THAT(book.one_page().all("tr"), testing::SizeIs(1));
}

TEST(EpubMarkup, WideTablesFitAPhone)
{
    BookFolder const book;
    // The two tables lie on either side of the limit: three columns stay as they are, and four
    // make the table wide.
    book.write("manuscript/01.md", "# One\n\n| a | b | c |\n|---|---|---|\n| d | e | f |\n\nOr:\n\n| a | b | c | d |\n|---|---|---|---|\n| 1901 | a longer text | ![](a.png) | 9 |\n");
    auto const chapter = book.ebook()->markup("text/000-one.xhtml");
    EXPECT_THAT(chapter.attributes("table", "class"), ElementsAre("", "wide"));
    // Only the wide table has column widths, or there would be more than four here. They are
    // rounded and add up to 99, so they can't exceed the page.
    EXPECT_THAT(chapter.attributes("col", "style"), ElementsAre("width: 22%", "width: 29%", "width: 37%", "width: 11%")) << "as their longest words need";
    // The page for a browser doesn't mark the same table as wide.
    EXPECT_THAT(book.one_page().attributes("table", "class"), ElementsAre("", ""));
}

TEST(EpubMarkup, LinesThatWereEndedByHandAreVerse)
{
    BookFolder const book;
    // Two blanks at the end of a line are Markdown's forced line break. The second verse lies in a
    // quotation, where the same rule has to hold.
    book.write("manuscript/01.md", "# One\n\nIt began so.\n\nThe night is wide,  \nthe water wider,  \nand nobody awake.\n\n> Corn,  \n> corn,  \n> and again corn.\n");
    EXPECT_THAT(book.one_page().texts(".verse-line"), ElementsAre("The night is wide,", "the water wider,", "and nobody awake.", "Corn,", "corn,", "and again corn."));
    // The break is written inside the span, so the lines stay apart in a reading system that
    // ignores the style sheet.
    EXPECT_THAT(book.ebook().value().members.at("text/000-one.xhtml"), HasSubstr("wide,<br/></span>\n<span class=\"verse-line\">the water wider,<br/></span>")) << "also without styles";
}

TEST(EpubMarkup, PlaysHaveTheirNamesAboveTheSpeeches)
{
    BookFolder const book;
    // A long line without a forced break makes this speech prose, beside the two that are verse.
    auto const prose = std::string(70, 'a');
    book.write("manuscript/01.md", "# One\n\n*At sea.*\n\nANNE\n\nWho’s  \nthere  \nnow?\n\nTOM\n\nNobody,  \nstill  \nnobody.\n\nANNE\n\n" + prose + "\n\n*Exit.*\n");
    auto const page = book.one_page();
    EXPECT_THAT(page.texts(".speaker"), ElementsAre("ANNE", "TOM", "ANNE"));
    EXPECT_THAT(page.texts(".verse-line"), ElementsAre("Who’s", "there", "now?", "Nobody,", "still", "nobody."));
    EXPECT_THAT(page.texts(".speech"), ElementsAre(prose));
    // The line before the first speaker is also in italics, but it isn't marked as a direction.
    EXPECT_THAT(page.texts(".direction"), ElementsAre("Exit."));
}

TEST(EpubMarkup, PartsTheMarksOfNotesThatMeet)
{
    BookFolder const book;
    // The marks inside the link have a word between them, yet they are expected to meet: a link
    // can't hold another one, so they can't stay among its words. Each use of the same note gets a
    // number of its own.
    book.write("manuscript/01.md", "# Out\n\nOne[^a][^a] and [two[^a] more[^a]](https://a.example), alone.[^a]\n\n[^a]: So.\n");
    // The commas have the class of the marks, so they appear in the list between 1 and 2 and
    // between 3 and 4. The last mark stands alone and needs none.
    EXPECT_THAT(book.one_page().texts(".noteref"), ElementsAre("1", ",", "2", "3", ",", "4", "5"));
}

TEST(EpubMarkup, CodeNeverRunsFromRightToLeft)
{
    BookFolder const book("title = \"הדלת\"\nlanguage = \"he\"\n");
    book.write("manuscript/01.md", "# הדלת\n\nהוא כתב `x = 1;` ועוד:\n\n    (x)\n");
    // Inline code needs its own direction within a Hebrew sentence, while code in a block takes it
    // from the pre element.
    EXPECT_THAT(book.one_page().attributes("code", "dir"), ElementsAre("ltr", "")) << "the second lies in the block";
    EXPECT_THAT(book.one_page().attributes("pre", "dir"), ElementsAre("ltr"));
}

TEST(EpubMarkup, AParagraphInTheOtherDirectionEndsWithItsPoint)
{
    BookFolder const book;
    // The direction is set only where it differs from the book's. A paragraph that begins in
    // English and ends in Hebrew keeps that of the book.
    book.write("manuscript/01.md", "# One\n\nהוא כתב.\n\nOne word, הדלת.\n\n> הוא כתב.\n>\n> — דנה\n\n| הוא כתב.\n| So.\n\n***\n\nהוא כתב.\n");
    EXPECT_THAT(book.one_page().attributes("p", "dir"), ElementsAre("", "rtl", "", "rtl", "rtl", "", "", "rtl")) << "the first is the chapter's number";
    EXPECT_THAT(book.one_page().attributes("span", "dir"), testing::Contains("rtl")) << "the line's indent stays on the side of the others";

    BookFolder const hebrew("title = \"הדלת\"\nlanguage = \"he\"\n");
    // The same rule the other way round. A paragraph of digits alone has no direction of its own
    // and gets no attribute.
    hebrew.write("manuscript/01.md", "# הדלת\n\nהוא כתב.\n\nHe wrote.\n\n1920\n");
    EXPECT_THAT(hebrew.one_page().attributes("p", "dir"), ElementsAre("", "", "", "ltr", ""));
}

TEST(EpubMarkup, DressesAnOpeningAsTheDesignSays)
{
    // A design is one line of the theme table, and the texts are all that the selector should find
    // with it.
    struct Case {
        std::string_view design, selector;
        Texts texts;
    };
    // An opening quotation mark belongs to the first letter, so the large initial is “N and the
    // raised case goes on with the rest of the two words. A count of 0 still takes one word, both
    // at an opening and after a break. The plain opener leaves no span on the page, and an empty
    // ornament gives way to the asterisks of the style.
    Case const cases[] = {
        { R"(chapter = { opener = "drop", lead_words = 2 })", ".dropcap", { "“N" } },
        { R"(chapter = { opener = "raised", lead_words = 2, lead_case = "uppercase" })", ".lead-upper", { "ot yet,”" } },
        { R"(chapter = { opener = "smallcaps", lead_words = 0 })", ".lead-smallcaps", { "“Not" } },
        { R"(chapter.opener = "plain")", "span", {} },
        { R"(chapter = { number_style = "roman", number_format = "No. {n}" })", ".chapter-number", { "No. I" } },
        { R"(chapter = { rule = "ornament", ornament = "§" })", ".chapter-ornament", { "§" } },
        { R"(scene_break = { style = "asterism", ornament = "" })", ".scene-break", { "* * *" } },
        { R"(scene_break = { after = "smallcaps", after_words = 0 })", ".after-break-lead", { "Then" } },
    };
    for (auto const& [design, selector, texts] : cases) {
        BookFolder const book("title = \"T\"\n[theme]\n" + std::string(design));
        book.write("manuscript/01.md", "# The Storm\n\n“Not yet,” she said.\n\n* * *\n\nThen it came.\n");
        EXPECT_EQ(book.one_page().texts(selector), texts) << design;
    }
}

TEST(EpubMarkup, WhatStandsBelowAHiddenTitleIsRead)
{
    BookFolder const book;
    // The class hides only the chapter's title. A heading and a line right below it could be taken
    // for parts of that title and vanish with it.
    book.write("manuscript/01.md", "# One {.untitled}\n\n## The Harbour\n\nBy Anna Lee\n\nIt was late.\n");
    auto const page = book.one_page();
    EXPECT_THAT(page.texts("h1"), testing::Not(testing::Contains("One")));
    EXPECT_THAT(page.texts("h2"), testing::Contains("The Harbour"));
    EXPECT_THAT(page.texts("p"), testing::Contains("By Anna Lee"));
}

TEST(EpubMarkup, ReferencesAndNotesLeadWhereTheySay)
{
    BookFolder const book;
    book.write("map.png", files::read("tests/data/pictures/opaque.png").value());
    // The note holds a picture too, so the figures have to be counted through notes as well as
    // through the text.
    book.write("manuscript/01.md", "# Out\n\nSee [](#second).[^a]\n\n![Gone](gone.png)\n\n[^a]: As here:\n\n    ![In a note](map.png)\n");
    book.write("manuscript/02.md", "# Back\n\nHome.[^b]\n\n![The way](map.png)\n\n{#second}\n\n[^b]: At last.\n");

    auto const ebook = book.ebook().value();
    auto const links = ebook.markup("text/000-out.xhtml").all("a");
    EXPECT_EQ(links.at(0).text, "Figure 2");
    // The link starts in the first document and its figure lies in the second, so target() has to
    // follow the file and then the fragment.
    EXPECT_THAT(ebook.target("text/000-out.xhtml", links.at(0)["href"]).text, HasSubstr("Figure 2: The way"));
    // Each document of the ebook counts its notes from 1, and the ids can repeat because they lie
    // in different files.
    EXPECT_THAT(ebook.markup("text/001-back.xhtml").attributes("a", "href"), ElementsAre("#note-1", "#note-1-ref"));

    auto const page = book.one_page();
    // On a single page those ids would clash, so the second note gets a further -2 in its id and
    // in both links.
    EXPECT_THAT(page.attributes("a", "href"), ElementsAre("#second", "#note-1", "#note-1-ref", "#note-1-2", "#note-1-2-ref"));
    // Only the id has changed. The reader still sees 1, the mark that leads back, directly before
    // the text.
    EXPECT_THAT(page.texts("#note-1-2"), ElementsAre("1At last."));
    EXPECT_THAT(page.texts("#note-1-2-ref"), ElementsAre("1"));
}

TEST(EpubMarkup, ALinkToAPageForPrintAloneIsItsWords)
{
    BookFolder const book;
    // This replaces the whole book file, and with it the switches that BookFolder sets for the
    // other front matter.
    book.write("book.toml", "[book]\ntitle = \"T\"\n[frontmatter]\ntitle_page = \"print\"\n");
    book.write("manuscript/01.md", "# Out\n\nSee [the title](#titlepage).\n");
    // The ebook has no title page here, so a link that was left in would be reported as leading
    // nowhere. The single page, checked next, keeps both.
    EXPECT_THAT(book.ebook()->faults(), IsEmpty());
    EXPECT_THAT(book.one_page().attributes("a", "href"), ElementsAre("#out", "#titlepage"));
}

TEST(StoreLinks, GetTheAddressAtTheStoreOrLoseTheLink)
{
    BookFolder const folder;
    // One link stands in italics, one in a note, and the third has a capital letter in its scheme
    // and so must be left alone.
    folder.write("manuscript/01.md", "Read *[it](store:the-long-road)*.[^a]\n\n[^a]: Or [it](store:the-long-road), not [that](Store:x).\n");
    project::AlsoByEntry const titles[] = { { .title = "The Long Road", .url = "https://own", .links = { { "corner", "https://corner" } } } };
    auto const resolved = [&](std::optional<std::string> const& store) {
        // The book is loaded anew for each store, because resolving changes its links in place.
        auto book = project::load_book(project::open(folder.path).value()).value();
        resolve_store_links(book, titles, store);
        std::string text;
        // The walk meets a link before its words and goes into emphasis and notes, so the result
        // is a flat text with each address in front of what it links.
        ir::visit_inlines(std::as_const(book.sections.back().blocks), [&](ir::Inline const& run) {
            if (auto const* link = std::get_if<ir::Link>(&run.kind))
                text += "<" + link->href + ">";
            if (auto const* words = std::get_if<ir::Str>(&run.kind))
                text += words->v;
        });
        return text;
    };
    // The slug the-long-road finds the title The Long Road. The store's own address comes first,
    // and without a store the title's general one is used.
    EXPECT_EQ(resolved("corner"), "Read <https://corner>it.Or <https://corner>it, not <Store:x>that.");
    EXPECT_EQ(resolved({}), "Read <https://own>it.Or <https://own>it, not <Store:x>that.");
    // For a store that the title has no address for, the link goes and its words stay.
    EXPECT_EQ(resolved("market"), "Read it.Or it, not <Store:x>that.");
}

}
