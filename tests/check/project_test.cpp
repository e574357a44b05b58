/*
 * Runs the whole set of checks over small books in temporary folders and compares the findings,
 * flattened to lines of text, with what an author should read. A test spoils one thing, asks for
 * the findings, then often repairs or worsens it and asks again, so the steps inside a test depend
 * on their order. Saying new settings replaces the whole book file, and writing the chapter
 * replaces the whole chapter, while other files stay until they are removed. ElementsAre pins the
 * complete list and its order. Contains and IsSupersetOf leave room for findings that the test is
 * not about.
 */
#include "base/carried.hpp"
#include "folvane/file_changes.hpp"
#include "folvane/reuse.hpp"
#include "tests/check/checked_book.hpp"

namespace folvane::check {

// The order is part of what is tested: the manuscript findings, even a mere note, come before the
// metadata error, so the list as a whole is not sorted by severity.
TEST(CheckOfTheProject, FindsSettingsThatDoNothingAndPutsThemFirst)
{
    CheckedBook const book;
    // The isbn stands before the first table header, so it lands in the [book] table that say()
    // leaves open. The pattern reaches the file as more\*.md, because TOML keeps a backslash in
    // single quotes as it is, and the finding shows it doubled.
    book.say("isbn = '1'\n[build]\nmanuscript = ['manuscript/*.md', 'more\\*.md']\n"
             "[import]\nfrom = 'gone.docx'\nquotes = true\ncolour = 1\ntyped_lists = false\nlone_title = false\nheadings = 'no'\n");
    EXPECT_THAT(book.findings(),
        ElementsAre(R"(error manuscript: Nothing matches "more\\*.md". | Whatever those files held is not in the book, and nothing else would have said so.)",
            "warn manuscript: [import] has no setting called \"colour\". | It turns nothing off. The guesses that can be turned off are headings, "
            "named_sections, chapter_numbers, numbers_alone, titles_in_contents, lone_title, lines_above_chapters, typed_lists, lines_alone.",
            "warn manuscript: [import] has no setting called \"quotes\". | quotes is a typography setting, and belongs under [typography].",
            "note manuscript: [import] turns off lone_title, typed_lists, which this book never guesses. | Those are guesses made reading a Word "
            "document, and this book's manuscript is not one and does not keep the one it was started from.",
            StartsWith("error metadata: ISBN '1'")));

    // An empty file is enough: once the document named by `from` exists, the note about guesses
    // that are never made goes away.
    book.write("gone.docx", "");
    EXPECT_THAT(book.findings(), testing::Not(Contains(HasSubstr("turns off"))));
}

TEST(CheckOfTheProject, NamesSettingsThatNothingReads)
{
    CheckedBook const book;
    // Three kinds of mistake are mixed here: misspelt names, names that are real but stand in the
    // wrong table, such as market, and a whole table that nothing reads. One typography line is
    // misspelt and the one after it is right.
    book.say("[build]\noutputs = 'x'\ntitle = 'x'\n[typography]\nquote = false\nquotes = true\n[production]\nprovidr = 'kdp'\n[cover]\nmarket = 'us'\n"
             "[frontmatter]\ndedicaton = 'x'\n[[contributors]]\nname = 'B. Reader'\nrole = 'editor'\nurl = 'x'\n[typografy]\ndashes = true\n[stores.own]\nname = 'x'\n");
    std::string const has_no = "] has no setting called \"";
    // A superset match leaves order and further findings open, so the test does not break over
    // other things these settings may bring about.
    EXPECT_THAT(book.findings(),
        testing::IsSupersetOf({ StartsWith("warn manuscript: [build" + has_no + "outputs\". | Nothing reads it. The settings there are theme, manuscript, "),
            StartsWith("warn manuscript: [build" + has_no + "title\". | Nothing reads it. "),
            StartsWith("warn manuscript: [typography" + has_no + "quote\". | "), StartsWith("warn manuscript: [production" + has_no + "providr\". | "),
            StartsWith("warn manuscript: [cover" + has_no + "market\". | Nothing reads it there. It belongs under [production]."),
            StartsWith("warn manuscript: [frontmatter" + has_no + "dedicaton\". | "), StartsWith("warn manuscript: [[contributors]" + has_no + "url\". | "),
            StartsWith("warn manuscript: The book file has [typografy], which nothing reads. | ") }));
}

// The stages share one manuscript folder. Each puts its files away before the next begins, because
// an exact or empty list would otherwise fail on leftovers.
TEST(CheckOfTheProject, NamesWhatKeepsWordsOutOfTheBook)
{
    CheckedBook const book;
    // This link points nowhere, as does the one made below, but an editor's lock must stay
    // unreported.
    std::filesystem::create_symlink("writer@desk.4711", book.path / "manuscript/.#01-storm.md"); // unsaved changes in Emacs
    EXPECT_THAT(book.findings(), IsEmpty());
    // The target is relative to the manuscript folder, so it means drafts/end.md in the book,
    // which was never written.
    std::filesystem::create_symlink("../drafts/end.md", book.path / "manuscript/02-end.md");
    EXPECT_THAT(book.findings(),
        ElementsAre("error manuscript: manuscript/02-end.md is a link to a file that isn't there, so it is not in the book. | Put the file back, or take the link away."));
    std::filesystem::remove(book.path / "manuscript/02-end.md");

    // Four files are written but three are counted, since the picture is no text. The others miss
    // the book through a subfolder, a capitalised extension and a different format.
    for (auto const* name : { "part-1/02-calm.md", "03-END.MD", "04-notes.odt", "map.png" })
        book.write("manuscript/" + std::string(name), "");
    EXPECT_THAT(book.findings(), ElementsAre(StartsWith("note manuscript: 3 texts in the folder “manuscript” are not in the book: ")));
    // With the chapter named outright instead of matched by a pattern, the same leftover files are
    // no longer worth a note.
    book.say("[build]\nmanuscript = ['manuscript/01-storm.md']"); // one by one
    EXPECT_THAT(book.findings(), IsEmpty());
    // remove_all is needed because part-1 is a folder with a file in it, which a plain remove
    // would refuse.
    for (auto const* name : { "part-1", "03-END.MD", "04-notes.odt", "map.png" })
        std::filesystem::remove_all(book.path / "manuscript" / name);

    // A dedication in the settings is fine alone. The warning comes only when the manuscript
    // brings a page of the same kind, which then wins over the setting.
    book.say("[frontmatter]\ndedication = 'For Anna'\n");
    EXPECT_THAT(book.findings(), IsEmpty());
    book.write("manuscript/00-dedication.md", "# Dedication\n\nFor Tom\n");
    EXPECT_THAT(book.findings(), Contains(StartsWith("warn manuscript: What [frontmatter] says as \"dedication\" is not in the book, because manuscript/00-dedication.md has that page.")));
    std::filesystem::remove(book.path / "manuscript/00-dedication.md");
    book.say("");

    // The first comment is closed and passes. The second never is, and the finding quotes it only
    // as far as its own line, without the paragraph that follows.
    book.write_chapter("One <!-- who? --> two.\n\n<!-- ask Anna\n\nThree.\n");
    EXPECT_THAT(book.findings(),
        ElementsAre("warn structure: A comment is never closed, so its words are in the book: '<!-- ask Anna'. | Put --> at its end, or take <!-- away. @ manuscript/01-storm.md"));
}

TEST(CheckOfTheProject, AsksForTheSampleChapterOfANewBook)
{
    CheckedBook const book;
    // Read from the same carried file that the check is about, so the test keeps up when the
    // sample's wording changes.
    std::string const sample(carried_file("new_book/01-chapter-one.md").value());
    book.write("manuscript/02-sample.md", sample);
    EXPECT_THAT(book.findings(),
        Contains("warn manuscript: manuscript/02-sample.md still says what every new book begins with, and is printed. | Take it out of the book, or write in it. "
                 "@ manuscript/02-sample.md -> remove:manuscript/02-sample.md"));
    // One added sentence makes the page the author's own. The untouched text is then put back to
    // show that it also passes when it is the only chapter.
    book.write("manuscript/02-sample.md", sample + "It rained.\n");
    EXPECT_THAT(book.findings(), testing::Not(Contains(HasSubstr("every new book"))));
    book.write("manuscript/02-sample.md", sample);
    std::filesystem::remove(book.path / "manuscript/01-storm.md");
    EXPECT_THAT(book.findings(), testing::Not(Contains(HasSubstr("every new book")))) << "nothing else is there yet";
}

TEST(CheckOfTheProject, GoesThroughTheOtherTitles)
{
    CheckedBook const book;
    // Each entry claims place 2 in the same series. Whatever is passed as `more` still belongs to
    // that entry's table, since it follows without a new header.
    auto const entry = [](std::string const& title, std::string const& more) {
        return "[[also_by]]\ntitle = '" + title + "'\nseries = 'Rails'\nseries_index = 2\n" + more + "\n";
    };
    // The second title differs only in case and still counts as a repeat; marked this_one, it is
    // not asked for an address. The third is a lone space, which counts as no title, yet it is
    // included in the 3 books that share place 2.
    book.say(entry("Night Train", "") + entry("night train", "this_one = true") + entry(" ", ""));
    EXPECT_THAT(book.findings(),
        ElementsAre("note also_by: 'Night Train' has no address at all. | It will be listed as a title with no link. Add `url`, or a [stores] table "
                    "and per-store links.",
            "warn also_by: 'night train' is listed twice. | A reader would see the same book in the list twice.",
            "error also_by: A book in [[also_by]] has no title. | It is left out of the list.",
            "warn also_by: 3 books are book 2 of 'Rails'. | The list is meant to be in reading order, and this part of it has none."));

    // Store names are matched by exact case: `Kobo` is not the table kobo. One slip therefore
    // gives two findings, a link for an unknown store and a store without a link. The apple link
    // is right and stays silent.
    book.say("[stores.kobo]\n[stores.apple]\n" + entry("Night Train", "links = { apple = 'a', Kobo = 'k' }"));
    EXPECT_THAT(book.findings(),
        ElementsAre("warn also_by: 'Night Train' has a link for \"Kobo\", which is not a store this book is built for. | Check the name against "
                    "[stores] — nothing will use this link.",
            "note also_by: 'Night Train' has no link for Kobo. | It will be listed without one. Folvane never sends a reader to a different shop "
            "than the one they bought from."));
}

// The borrowed page goes through its states in turn: in step, behind, updated, edited here,
// changed on both sides, and cut off from its lender. Every stage starts from the files the last
// one left.
TEST(CheckOfTheProject, TellsOfTeasersAndOfBorrowedPagesThatAreOutOfStep)
{
    CheckedBook const book, lender;
    // The quotation marks are part of the string because the findings print them. The relative
    // path holds only while both temporary folders have the same parent.
    auto const from = "'../" + lender.path.filename().string() + "'";
    // A borrowed page is named after the prefix and its old file name, so 01-storm.md becomes
    // zz-teaser-next-01-storm.md.
    std::string const page = "manuscript/zz-teaser-next-01-storm.md";
    book.write(reuse::teaser_opener("zz-teaser-next"), reuse::opening_page("Next", "en"));
    EXPECT_THAT(book.findings(), Contains(StartsWith("warn teaser: 'zz-teaser-next-00-opening.md' has no chapters under it. | ")));

    FileChanges changes(book.path);
    // Asserted rather than expected, since nothing below means anything without the borrowed page.
    ASSERT_TRUE(reuse::borrow_pages(book.path, changes, lender.path, "", Lines { "manuscript/01-storm.md" }, "zz-teaser-next"));
    EXPECT_THAT(book.findings(), Contains(StartsWith("note teaser: " + from + " comes from a book that keeps no history. | ")));
    lender.write_chapter("Newer.");
    EXPECT_THAT(book.findings(), Contains(StartsWith("warn reuse: '" + page + "' is behind " + from + ". | ")));
    // Updating brings the page level with the lender again, which the next line proves and the
    // edit after it relies on.
    ASSERT_TRUE(reuse::update_page(book.path, changes, page, reuse::Edits::Keep, ""));
    EXPECT_THAT(book.findings(), testing::Not(Contains(HasSubstr(" reuse: "))));

    book.write(page, "Mine.");
    EXPECT_THAT(book.findings(), Contains(StartsWith("note reuse: '" + page + "' has been edited since it was borrowed. | ")));
    lender.write_chapter("Newest.");
    EXPECT_THAT(book.findings(), Contains(StartsWith("warn reuse: '" + page + "' has changed here and in " + from + ". | ")));
    // Without its book file the lender's folder no longer counts as the place the page came from,
    // though the folder and the chapter are still there.
    std::filesystem::remove(lender.path / "book.toml");
    EXPECT_THAT(book.findings(), Contains(StartsWith("note reuse: " + from + " is not where '" + page + "' was borrowed from. | ")));
}

// The set holds only paths to the two books. The page is borrowed first so that both have the same
// words, which passes; changing it in one book alone then makes the two wordings.
TEST(CheckOfTheProject, TellsOfAPageThatASetHasInTwoWordings)
{
    CheckedBook const set, one, two;
    auto const from = [](CheckedBook const& book) { return "../" + book.path.filename().string(); };
    std::string const about = "manuscript/90-about.md";
    one.write(about, "# About the Author\n\nShe lives in Leeds.\n");
    FileChanges changes(two.path);
    ASSERT_TRUE(reuse::borrow_pages(two.path, changes, one.path, "", Lines { about }));
    set.say("[[books]]\npath = '" + from(one) + "'\n[[books]]\npath = '" + from(two) + "'\n");
    EXPECT_THAT(set.findings(), testing::Not(Contains(HasSubstr(" reuse: "))));
    one.write(about, "# About the Author\n\nShe lives in York.\n");
    EXPECT_THAT(set.findings(), Contains(StartsWith("warn reuse: 'About the Author' is in this set more than once, with different words. | ")));
}

TEST(CheckOfTheProject, WeighsTheEbookThatWasBuilt)
{
    CheckedBook const book;
    // Only the size matters, so an empty file is stretched to the wanted length, with a megabyte
    // as 1024 * 1024 bytes. Its name follows from the title, The Long Road. The price stands
    // directly under [book].
    auto const weighing = [&](double megabytes, std::string const& price) {
        book.say(price);
        std::filesystem::resize_file(book.write("build/the-long-road.epub", ""), static_cast<std::uintmax_t>(megabytes * 1024 * 1024));
        return book.findings();
    };
    EXPECT_THAT(weighing(0.9, ""), IsEmpty());
    // A price that is not a number is treated like none, and 4.99 is assumed. Delivery is 3 x 0.15
    // = 0.45, and 70% of 4.99 is 3.493, which leaves 3.04.
    for (auto const* price : { "", "price = nan" })
        EXPECT_THAT(weighing(3, price),
            ElementsAre("note delivery: Delivery takes $0.45 out of every 70% sale. | This ebook is 3.0 MB, charged per megabyte. At $4.99 a copy "
                        "that leaves $3.04. Pictures are almost always what the weight is."));
    // 70% of 0.99 is 0.693, less than the 1.50 of delivery, so the result is shown as 0.00 and not
    // as a loss. 35% gives 0.3465, shown as 0.35.
    EXPECT_THAT(weighing(10, "price = 0.99"),
        ElementsAre("warn delivery: At 0.99 the 35% royalty pays more than the 70% one. | This ebook is 10.0 MB, and Amazon takes $1.50 of delivery "
                    "out of every 70% sale: $0.00 against $0.35. Lighter pictures, or a higher price, changes which side of the line this book is on."));
}

TEST(CheckOfTheProject, WeighsThePrintFileForItsPrinter)
{
    CheckedBook const book;
    auto const weighing = [&](std::uintmax_t megabytes, std::string const& printer) {
        book.say("[cover]\nprinter = '" + printer + "'\n");
        std::filesystem::resize_file(book.write("build/the-long-road.pdf", ""), megabytes * 1024 * 1024);
        return book.findings();
    };
    constexpr auto file = "print: The print file “the-long-road.pdf” has ";
    // The sizes lie one megabyte above each limit: past 40 is a note, past 650 an error. The inner
    // brackets are needed, because two plain character pointers cannot be added; one side has to
    // be a std::string first.
    EXPECT_THAT(weighing(41, "kdp-paperback"), Contains(StartsWith("note " + (file + std::string("41 MB. Amazon KDP paperback advises staying below 40 MB. | ")))));
    EXPECT_THAT(weighing(651, "kdp-paperback"), Contains(StartsWith("error " + (file + std::string("651 MB, and Amazon KDP paperback takes no more than 650 MB. | ")))));
    EXPECT_THAT(weighing(651, "generic"), testing::Not(Contains(HasSubstr("print file"))));
}

// No printer is named in the first book file. The provider alone decides whose demands the cover
// is held against.
TEST(CheckOfTheProject, HoldsTheCoverAgainstThePrinterThatTheProviderBrings)
{
    CheckedBook const book;
    book.say("[production]\nprovider = 'ingramspark'\n[cover]\nfront = 'art.png'\n");
    // The bar is escaped in the pattern, where it would otherwise separate two alternatives. The
    // middle of that message is left open, while the other two lines are compared in full.
    EXPECT_THAT(book.findings(),
        ElementsAre("note cover: IngramSpark publishes no paper thicknesses. | The spine is measured with Folvane's general calipers, which are "
                    "Amazon's. Check it against IngramSpark's own template before you commit the cover, or set caliper under [cover] to the "
                    "figure IngramSpark publishes.",
            testing::MatchesRegex("warn cover: IngramSpark paperback asks for CMYK.+ \\| Send the file as it is only if that printer has said it will take it."),
            "note cover: IngramSpark paperback wants a barcode area left clear. | Keep it clear in the artwork, or set barcode = \"reserve\" under "
            "[cover] and Folvane puts a white field there."));

    book.say("[production]\nbinding = 'hardcover'\n[cover]\n");
    EXPECT_THAT(book.findings(),
        ElementsAre("warn cover: A cover printed straight onto a case is not something Folvane sets yet. | The pages can be printed. Ask the press for a "
                    "template of the cover, or bind the book as a paperback or in a jacket."));
    // An empty [cover] table is enough to be asked for a printer. A book without the table, as in
    // the tests above, hears nothing of it.
    book.say("[cover]\n");
    EXPECT_THAT(book.findings(),
        ElementsAre("note cover: No printer chosen for the cover. | The spine, bleed and margins are Folvane's general formula. Set printer under "
                    "[cover] — generic, kdp-paperback, ingramspark-paperback, lulu-paperback — and they come from what that press asks for."));
}

TEST(CheckOfTheProject, SaysWhyASpineHasNoType)
{
    CheckedBook const book;
    // The page count is handed to the checks directly, so no book has to be typeset to get a spine
    // of a certain width. `cover` continues the [cover] table.
    auto const at = [&](std::uint64_t pages, std::string const& cover = "") {
        book.say("[production]\nprovider = 'lulu'\n[cover]\nfront = 'art.png'\n" + cover);
        return book.findings([](ir::Book&) {}, pages);
    };
    // At 90 pages the spine is about 0.26in. Taking 0.125in off either side leaves 0.01in for the
    // type.
    EXPECT_THAT(at(90),
        ElementsAre("note cover: No type on the spine: it is about 0.26in wide, and the printer wants 0.125in clear on either side of the type, which would "
                    "be too small to read. | Nothing is missing for the printer. Thicker paper or more pages would make the spine wider. -> wrap:"));
    EXPECT_THAT(at(60), IsEmpty()) << "nobody expects any there";
    EXPECT_THAT(at(200), IsEmpty());
    EXPECT_THAT(at(90, "spine_text = false"), IsEmpty());
}

TEST(CheckOfTheProject, MeasuresCoverArtWhereItIsPrinted)
{
    CheckedBook const book;
    // The printer is named only so that the note about choosing one stays out of these exact
    // lists. Keys in `cover` belong to [cover] until the text opens a table of its own.
    auto const with_cover = [&](std::string const& cover) {
        book.say("[theme.page]\ntrim = '6x9in'\n[cover]\nprinter = 'nobody'\n" + cover);
        return book.findings();
    };
    // Just enough for 300 dpi: 6.125 x 300 = 1837.5, rounded up to 1838, and 9.25 x 300 = 2775.
    // The trim in millimetres is 5.98 by 9.02 inches, near enough to 6x9in to pass.
    book.write("ample.png", png(1838, 2775));
    EXPECT_THAT(with_cover("front = 'ample.png'\nflap = '3in'\nsquare = '1in'\n[production]\ntrim = '152x229mm'"), IsEmpty());
    // The weaker direction counts: 1000 / 6.125 is 163 dpi across, while 1600 / 9.25 would be 172
    // down.
    EXPECT_THAT(with_cover("front = 'cover.png'\n[production]\ntrim = '5x8in'"),
        ElementsAre("error cover: [production] says 5x8in and the pages are set at 6x9in. | A cover is cut to the size of the block it wraps. Set the "
                    "style's trim to the one the book is printed at, or take the trim out of [production].",
            "note cover: Cover art is 1000x1600px, about 163 dpi where it is printed. | Print wants about 300. The front of this book is 6.12in by "
            "9.25in with the bleed, which is about 1838x2775 pixels. It is ample for the ebook regardless."));
    // A jacket is judged by its height: 9 + 2 x 0.125 for the square + 2 x 0.125 for the bleed is
    // 9.5in, and 1600 / 9.5 is 168 dpi. The width is given as "and up" because the spine is not in
    // it: 2 x (6 + 3 + 0.25 + 0.125) + 0.25 = 19.
    EXPECT_THAT(with_cover("jacket = 'cover.png'\nflap = '3in'\nhinge = '0.25in'\nsquare = '0.125in'"),
        ElementsAre("note cover: The ebook's cover has not been cut from the jacket yet. | Assemble the print cover, under Publish, and the front "
                    "panel is cut out of it for the ebook to use.",
            "note cover: Cover art is 1000x1600px, about 168 dpi where it is printed. | Print wants about 300. The jacket is 19.00in and up by 9.50in "
            "with the bleed, which wants about 2850 pixels down. It is ample for the ebook regardless."));
}

TEST(CheckOfTheProject, WarnsOfDrawingsThatBecomePixels)
{
    CheckedBook const book;
    book.write("plan.SVG", "<svg width='9' height='9'/>");
    // The same drawing is reached by two paths, from the chapter's folder and from the book's.
    // Both have to be found, in spite of the capitalised extension, or there would be findings
    // already.
    book.write_chapter("![a](../plan.SVG)\n\n![a](plan.SVG)\n");
    EXPECT_THAT(book.findings(), IsEmpty());

    // The printer is a copy of the generic one that differs in a single setting, put right behind
    // its [file] header, so the note below can come only from the PDF standard.
    book.write("mine.toml", replace_all(files::read("data/printers/generic.toml").value(), "[file]\n", "[file]\nwrite = 'PDF/X-1a:2003'\n"));
    book.say("[cover]\nprinter = 'mine.toml'\n");
    // Uses are counted, not files, which is why plan.SVG is named twice.
    EXPECT_THAT(book.findings(),
        ElementsAre("note ink: 2 drawing(s) will be printed as pixels: plan.SVG, plan.SVG. | PDF/X-1a:2003 takes no RGB, and a drawing has nothing "
                    "else, so each one is drawn at 300dpi and separated into ink. Its text stops being text. PDF/X-3 keeps drawings as drawings and "
                    "every press Folvane carries accepts one."));
}

}
