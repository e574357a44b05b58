/*
 * Holds the checks of a book to their exact words. A test writes files into a temporary book or
 * changes the book once it is loaded, runs the checks, and compares the findings as lines of text.
 * Such a line reads: severity, area, message, then a hint behind the bar, the file behind the at
 * sign, and the place to mend it behind the arrow. ElementsAre also pins the order and number of
 * findings, so a new check that speaks up on these small books shows in many tests at once.
 */
#include "base/fill.hpp"
#include "folvane/design.hpp"
#include "tests/check/checked_book.hpp"
#include "tests/word_document.hpp"

#include <sys/stat.h>

namespace folvane::check {

// Builds the block directly, so that straight quotes and hyphens reach the checks as typed and are
// not turned into curly ones by the Markdown import.
static ir::Block paragraph(std::string text) { return { ir::Para { .c = { { ir::Str { std::move(text) } } } } }; }

TEST(CheckOfTheBook, FindsNothingInASoundBookOfAnyStyle)
{
    for (auto const& style : theme::builtin_names()) {
        // A new book for each style, so that the copy written below is not lying in the folder
        // when the next style is checked.
        CheckedBook const book;
        book.say("[build]\ntheme = '" + style + "'\n");
        EXPECT_THAT(book.findings(), IsEmpty()) << style;
        // The second round reads the same style from a file in the book's folder. It fails if a
        // built-in style holds a key or a value that the check of design files would complain
        // about.
        book.write("themes/" + style + ".toml", *theme::builtin_text(style));
        EXPECT_THAT(book.findings(), IsEmpty()) << "a copy of " << style;
    }
}

TEST(CheckOfTheBook, AsksForWhatAShopWants)
{
    CheckedBook const book;
    // This replaces the whole book file, so the title is missing as well as the author being
    // empty. The findings come with errors first, then warnings, then notes.
    book.write("book.toml",
        "[book]\nauthor = ''\nlanguage = 'en-gb'\nisbn = \"O'1\"\n[[contributors]]\nname = 'B. Reader'\nrole = 'Editor'\n"
        "[frontmatter]\ncopyright = false\n");
    EXPECT_THAT(book.findings(),
        ElementsAre("error metadata: The book has no title. | Set title under [book] in the book's file.",
            "error metadata: The book has no author. | Set author under [book] in the book's file.",
            "error metadata: Language 'en-gb' is not a BCP-47 code. | Use e.g. 'en', 'en-GB', 'fr'.",
            "error metadata: ISBN \"O'1\" fails checksum. | Check the digits, or remove it for an ebook-only release.",
            "warn cover: No cover image. | KDP and Apple Books both require one.",
            "warn metadata: B. Reader is credited as 'Editor', which Folvane does not know. | The name reaches the title page and not the "
            "book's metadata, so no catalogue will read it. Known roles: editor, translator, illustrator, photographer, designer, narrator, "
            "foreword, introduction, contributor.",
            "note metadata: No description set. | Stores use it for the book's detail page."));

    // Each line goes with the number of findings it should cause. For 0-306-40615-2 the digits
    // weighted from 10 down to 1 add up to 132, which is 12 × 11; with 3 at the end they make 133
    // and fail. An x at the end counts as 10. Twelve zeros add up well but are neither 10 nor 13
    // digits.
    std::pair<std::string, std::size_t> const cases[] = {
        { "isbn = 'ISBN 978-0-306-40615-7'", 0 }, { "isbn = '0-306-40615-2'", 0 }, { "isbn = '0-8044-2957-x'", 0 }, //
        { "isbn = '978-0-306-40615-8'", 1 }, { "isbn = '0-306-40615-3'", 1 }, { "isbn = '000000000000'", 1 }, //
        { "language = 'pt-BR'", 0 }, { "language = 'eng'", 1 }, { "language = 'en-'", 1 }, { "language = 'en-GB-x'", 1 }
    };
    for (auto const& [line, faults] : cases) {
        // The cases that expect 0 need the faulty book file from above to be gone, so this also
        // relies on say putting a sound one in its place.
        book.say(line);
        EXPECT_EQ(book.findings().size(), faults) << line;
    }
}

TEST(CheckOfTheBook, MeasuresTheCover)
{
    CheckedBook const book;
    book.write("cover.png", png(1500, 1500));
    EXPECT_THAT(book.findings(),
        ElementsAre("warn cover: Cover is 1500×1500px. | 1600×2560 is the usual minimum for ebook stores.",
            "warn cover: Cover aspect ratio is 1:1.00. | Stores expect roughly 1:1.6 (e.g. 1600×2560)."));

    // The file is stretched to its size without writing so many bytes. 50,400,000 bytes are
    // reported as 50 MB, so a megabyte is a million here; counted by 1024 × 1024 it would be 48.
    // The first bytes belong to no picture format, so the dimensions can't be read either.
    std::filesystem::resize_file(book.write("cover.png", "no picture"), 50'400'000);
    EXPECT_THAT(book.findings(),
        ElementsAre("error cover: Cover is 50 MB. | Most stores cap the whole file at 50 MB.",
            "error figures: The picture “cover.png” can't be read: It is no PNG, JPEG, GIF, WebP, SVG or PDF. | Save it anew from the program it comes from. -> ",
            "warn cover: Could not read the cover's dimensions. | Supported here: PNG, JPEG."));

    std::filesystem::remove(book.path / "cover.png");
    // A cover that is gone gives one finding: its size, shape and format are not complained about
    // on top.
    EXPECT_THAT(book.findings(), ElementsAre("error cover: Cover not found: cover.png | "));
}

TEST(CheckOfTheBook, WantsPraiseAsQuotationsWithNames)
{
    CheckedBook const book;
    book.write("manuscript/00-praise.md", "# Praise\n\nA fine book.\n");
    EXPECT_THAT(book.findings(),
        ElementsAre("warn blurbs: 'Praise' is set as prose, not as quotations. | Write each one as a block quotation with its source on a line "
                    "of its own after it — `> …` then `> — The Fen Review`. It will be set as praise, and a reader who cannot see the page "
                    "will be told who said it. @ manuscript/00-praise.md"));
    // Two quotations, of which the first ends in a line naming its source. The prose between them
    // no longer matters once there are quotations, and the count in the message is 1.
    book.write("manuscript/00-praise.md", "# Praise\n\n> Fine.\n>\n> — The Times\n\nAnd:\n\n> Finer.\n");
    EXPECT_THAT(book.findings(),
        ElementsAre("note blurbs: 1 of the quotations in 'Praise' do not say who said them. | Praise from nobody in particular is worth less "
                    "than praise from somebody. Add `— The Fen Review` as the last line of the quotation. @ manuscript/00-praise.md"));
}

TEST(CheckOfTheBook, LooksAtItsStructure)
{
    CheckedBook const book;
    // The function changes the book after loading, which reaches states that are awkward to write
    // as files. Without sections there is a single finding, and the missing chapters and contents
    // are not reported again.
    EXPECT_THAT(book.findings([](ir::Book& loaded) { loaded.sections.clear(); }),
        ElementsAre("error structure: The book has no sections. | Check the manuscript glob in the book's file."));
    EXPECT_THAT(book.findings([](ir::Book& loaded) { loaded.sections = { { .id = "for", .kind = ir::SectionKind::Dedication, .in_toc = false } }; }),
        ElementsAre("error structure: No section appears in the table of contents. | Stores reject books with an empty navigation document.",
            "warn structure: No chapters were detected. | Chapters split on level-1 headings; set build.split_level if your manuscript uses "
            "a different level."));

    // The last chapter is copied out first, because inserting may move the sections and leave a
    // reference dangling. The book then holds the same title twice, with the start of another book
    // between the two.
    auto const add_second_book = [](ir::Book& loaded) {
        auto const storm = loaded.sections.back();
        loaded.sections.insert(loaded.sections.end(), { { .id = "two", .kind = ir::SectionKind::Book }, storm });
    };
    EXPECT_THAT(book.findings(add_second_book), IsEmpty()) << "two books of a set may share a title";

    // The limit is 50 words, so 49 fall just under it. Cover, THE STORM, Calm and Wind make 4
    // short chapters, of which the message names the first three. THE STORM shares its title with
    // the chapter already in the book, as case is ignored.
    book.write("manuscript/02-more.md", "# Cover\n\n# THE STORM\n\n" + words(49) + "# Calm\n\nYes.\n\n# Wind\n\nNo.\n");
    EXPECT_THAT(book.findings(),
        ElementsAre("warn cover: Section 'Cover' is empty. |  @ manuscript/02-more.md -> ",
            "note structure: 2 sections share the title 'the storm'. | Readers navigating by the table of contents will see duplicates.",
            "note structure: 4 chapter(s) under 50 words: 'Cover', 'THE STORM', 'Calm'. | Often a heading that was meant to be body text. "
            "@ manuscript/02-more.md"));
}

TEST(CheckOfTheBook, TellsWhereFilesStandInTheOrderOfTheirNames)
{
    constexpr std::string_view hint = " | Files are read in the order of their names. Drag the chapters into their order in the contents, or name the files 01, 02 and so on. @ manuscript/";
    CheckedBook const book;
    // By name, Chapter 10 comes before Chapter 2, because the character 1 sorts before 2. The
    // second heading has no number, so its place in the count must come from the name of its file.
    book.write("manuscript/Chapter 10.md", "# Chapter 10\n\n" + words(50));
    book.write("manuscript/Chapter 2.md", "# The Ferry\n\n" + words(50));
    EXPECT_THAT(book.findings(), ElementsAre("warn structure: 'Chapter 10' stands before 'The Ferry'." + std::string(hint) + "Chapter 10.md"));
    // With the file called Chapter 3 the order is right, though its heading still says 10. What
    // remains is the prologue, whose name sorts behind the chapters.
    std::filesystem::rename(book.path / "manuscript/Chapter 10.md", book.path / "manuscript/Chapter 3.md");
    book.write("manuscript/Prologue.md", "# Prologue\n\n" + words(50));
    EXPECT_THAT(book.findings(), ElementsAre(StartsWith("warn structure: 'Prologue' stands behind ")));
}

TEST(CheckOfTheBook, TellsWhereFilesCountOtherwiseThanTheBook)
{
    // Gives the first message about the order of files, or an empty string if there is none. The
    // chapters share one title, so a message can tell them apart by their file names alone. The
    // order, if given, lands under [build], which is why that table is opened last.
    auto const finding = [](Lines const& names, std::string const& order = "") {
        TemporaryFolder const folder;
        folder.write("book.toml", "[book]\ntitle = 'The Long Road'\n[build]\n" + order);
        for (auto const& name : names)
            folder.write("manuscript/" + name, name.ends_with(".docx") ? word::document(word::heading("Salt") + word::line(words(50))) : "# Salt\n\n" + words(50));
        auto const project = project::open(folder.path).value();
        for (auto const& found : check_all(project, project::load_book(project).value(), project::load_design(project).value()))
            if (found.message.contains(" stands "))
                return found.message;
        return std::string();
    };
    struct Case {
        Lines names;
        std::string message;
    };
    // Makes eleven names numbered from 1, with the number put where the braces stand. It takes at
    // least ten for the order by name to part from the order by number.
    auto const counted = [](std::string const& name) {
        Lines names;
        for (auto number = 1; number <= 11; ++number)
            names.push_back(replace_all(name, "{}", std::to_string(number)));
        return names;
    };
    // The Roman names sort as I, II, IV, IX, V, VI, so 9 stands before 5. In the mixed cases the
    // Markdown files are read before the Word files, which is wrong for 02.docx and right for
    // 03.docx. Numbers that belong to a title, as in 10 Things, 12 May and 7 Brides, must not be
    // taken for a count, though 12 stands before 7.
    Case const cases[] = {
        { counted("{}. Salt.md"), "10. Salt.md stands before manuscript/2. Salt.md." },
        { counted("{}.docx"), "10.docx stands before manuscript/2.docx." },
        { counted("Chapter ({}).md"), "Chapter (10).md stands before manuscript/Chapter (2).md." },
        { counted("Episode {}.md"), "Episode 10.md stands before manuscript/Episode 2.md." },
        { { "I.md", "II.md", "IV.md", "V.md", "VI.md", "IX.md" }, "IX.md stands before manuscript/V.md." },
        { { "01.md", "02.docx", "03.md" }, "03.md stands before manuscript/02.docx." },
        { { "01.md", "02.md", "03.docx" }, "" },
        { { "10 Things.md", "12 May.md", "7 Brides.md" }, "" },
        { { "1984.md", "A Night.md", "One Day.md", "Two Doors.md" }, "" },
    };
    for (auto const& [names, message] : cases)
        EXPECT_EQ(finding(names), message.empty() ? "" : "manuscript/" + message) << names.front();
    // The same kind of disorder is left alone once the book file spells the order out.
    EXPECT_EQ(finding({ "01.md", "02.md", "03.md" }, "order = ['03.md', '01.md', '02.md']"), "") << "so the author wants them";
}

TEST(CheckOfTheBook, CountsHabitsOfTyping)
{
    CheckedBook const book;
    // Adds the block to the last chapter of the loaded book and returns the findings, so no case
    // sees the block of another.
    auto const with = [&](ir::Block const& block) { return book.findings([&](ir::Book& loaded) { loaded.sections.back().blocks.push_back(block); }); };
    // Holds two straight quotes, one run of three spaces, one tab, and two double hyphens, one
    // between words and one between spaces with a letter outside ASCII before it. These are the
    // counts in the messages below.
    auto const habits = paragraph("'Yes,' she said.   A\tword--word, é -- 1.");
    // The paragraph lies in a list within a quotation, so the check has to go down through nested
    // blocks to find it.
    EXPECT_THAT(with({ ir::BlockQuote { { { ir::List { .items = { { habits } } } } } } }),
        ElementsAre("warn typography: 2 straight quote(s) or apostrophe(s) remain. | Curly quotes are expected in a typeset book; Markdown input "
                    "is converted on import, but text pasted from a code editor may not be. @ manuscript/01-storm.md",
            "warn typography: 1 tab character(s) in the text. | Indentation comes from the theme, not from the manuscript. @ manuscript/01-storm.md",
            "note typography: 1 run(s) of multiple spaces between words. | Double spaces after a full stop are a typewriter habit; they show "
            "as gaps in justified text. @ manuscript/01-storm.md",
            "note typography: 2 double hyphen(s) that may want to be em dashes. |  @ manuscript/01-storm.md"));
    // The same paragraph in an aside counts for nothing.
    EXPECT_THAT(with({ ir::Aside { .blocks = { habits } } }), IsEmpty());
    // Looks like a bad habit but isn't counted: feet and inches behind digits, spaces at the ends
    // of the text, spaces next to a no-break space, three hyphens, and hyphens that lack a word on
    // one side.
    for (auto const* text : { "5'10\" tall", "  at the ends  ", "a\u00a0  b", "word---word", "--a", " --a", "a--", "a-- " })
        EXPECT_THAT(with(paragraph(text)), IsEmpty()) << text;
    // The reference has no words of its own yet, so the spaces on its two sides meet in the plain
    // text. They must not be counted as a run.
    EXPECT_THAT(with({ ir::Para { .c = { { ir::Str { "As " } }, { ir::Link { "#stove", {} } }, { ir::Str { " shows" } } } } }), Not(Contains(HasSubstr("spaces"))));
}

TEST(CheckOfTheBook, FindsAMissingPictureWhereverItStands)
{
    CheckedBook const book;
    // A picture is put in each place where one can stand: in a line, a note, a table cell, an
    // aside, a plate and a paragraph. One file name begins with http without being an address, and
    // must be reported as a missing file.
    book.write("manuscript/02-more.md",
        "# More\n\n" + words(50)
            + "See ![a](line.png) here.[^1]\n\n| a |\n|---|\n| ![a](cell.png) |\n\n::: note\n![a](aside.png)\n:::\n\n![a](plate.png)\n\n{.plate}\n\n"
              "![a](http-map.png)\n\n![a](https://example.org/map.png)\n\n[^1]: ![a](note.png)\n");
    Lines expected;
    // This is the order in which the pictures are met. The note comes second, though it is written
    // at the end, because it is visited where its sign stands.
    for (std::string const name : { "line", "note", "cell", "aside", "plate", "http-map" })
        expected.push_back("error figures: Image not found: " + name + ".png | The figure and its caption are dropped from the book, silently. @ manuscript/02-more.md");
    std::string const without_a_file = " | It lies on the web, or is written into the chapter, and is in neither book. Save it beside the chapter, and put it in from there. @ manuscript/02-more.md -> ";
    expected.push_back("error figures: Image without a file: https://example.org/map.png" + without_a_file);
    EXPECT_EQ(book.findings(), expected);

    // Two more ways to ask for a picture: the design names one for chapter openings, and a heading
    // names its own. Their findings differ in where they lead, to the design setting or to the
    // chapter.
    book.say("[theme.chapter]\nimage = 'design.png'\n");
    book.write("manuscript/02-more.md", "# More {image=heading.png}\n\n" + words(50) + "![](data:,)\n\n![a](map.png)\n");
    book.write("map.png", png(2000, 2000));
    std::string const hint = " | The chapter opening is set without it, silently, on every chapter that asks for it.";
    // The last line counts two pictures, the data address without a description and the map with
    // one. The pictures of the chapter opening are not part of that count.
    EXPECT_THAT(book.findings(),
        ElementsAre("error figures: Image without a file: data:," + without_a_file, "error figures: Image not found: design.png" + hint + " -> design:chapter.image",
            "error figures: Image not found: heading.png" + hint + " @ manuscript/02-more.md -> ",
            "warn figures: 1 of 2 image(s) have no alt text. | A reader using a screen reader is told nothing about them, and some stores check."));
}

TEST(CheckOfTheBook, FindsReferencesWithoutATarget)
{
    CheckedBook const book;
    book.write("map.png", png(1200, 800));
    // The map and the chapter can be found, the chapter by a name made from its title. The other
    // two lead nowhere: harbor has no words either and is an error, while gone still prints its
    // own words and is a warning. Errors come first, although gone stands earlier in the text.
    book.write_chapter("See [](#map), [](#the-storm), [the coast](#gone) and [](#harbor).\n\n![A map](map.png)\n\n{#map}\n");
    std::string const nowhere = "A reference in “The Storm” leads nowhere: no chapter, picture or table is called “",
                      hint = "”. | The name stands below the picture or table, in a paragraph of its own: ", source = " @ manuscript/01-storm.md";
    EXPECT_THAT(book.findings(), ElementsAre("error figures: " + nowhere + "harbor" + hint + "{#harbor}" + source, "warn figures: " + nowhere + "gone" + hint + "{#gone}" + source));

    // Now the target exists but offers nothing to print. The second reference brings its own
    // words, so the complaint is about the first.
    book.write_chapter("See [](#map) and [the map](#map).\n\n![](map.png)\n\n{#map}\n");
    EXPECT_THAT(book.findings(), Contains("error figures: A reference in “The Storm” has no words, and “map” has neither a caption nor a description. | "
                                          "Give it one of them, or write the words into the reference: [the map](#map)"
                                     + source));
}

TEST(CheckOfTheBook, FindsNotesWhoseWordsAreElsewhere)
{
    CheckedBook const book;
    // Three signs and one note: b has its words, 1 lacks them, and 3 stands in code, where it is
    // meant to be printed as it is.
    book.write_chapter("One[^1] two[^b], `three[^3]`.\n\n[^b]: Four.\n");
    EXPECT_THAT(book.findings(),
        ElementsAre("error structure: “The Storm” has a note without its words, and prints the sign as it stands: [^1]. | "
                    "The words stand in the same file as the sign, in a paragraph that begins with [^1]: and a space. @ manuscript/01-storm.md"));
}

TEST(CheckOfTheBook, NamesLettersThatNoTypefaceHas)
{
    CheckedBook const book;
    book.write_chapter("Soft\u00ADly, \u1E17, “naïve”.\n"); // the second is put together from others
    EXPECT_THAT(book.findings(), IsEmpty());
    book.write_chapter("One[^1].\n\n[^1]: *\U0010FFFD*\n"); // nobody draws this one
    // The details of the book are searched too, and listed apart from the chapter. The letters
    // come out in the order of their code points, FFFC before FFFD, and not as they stand in the
    // dedication.
    book.say("[frontmatter]\ndedication = 'For \U0010FFFD and \U0010FFFC'\n");
    EXPECT_THAT(book.findings(),
        ElementsAre("error print: Print shows empty boxes, because no typeface has \U0010FFFC (U+10FFFC), \U0010FFFD (U+10FFFD) in the book's details; "
                    "\U0010FFFD (U+10FFFD) in “The Storm”. | Install a typeface that has these letters and start Folvane again, or put its file into the "
                    "book's folder “fonts”. @ manuscript/01-storm.md -> "));
}

TEST(CheckOfTheBook, MeasuresPicturesAtTheSizeTheyArePrinted)
{
    CheckedBook const book;
    // The text area is 5.5 − 0.75 − 0.6 = 4.15in wide and 8.5 − 1.5 = 7in high. A figure takes
    // four fifths of the width, 3.32in, so 900 pixels give 271 dpi and 300 dpi want 996. A plate
    // takes the whole area: 1200 / 4.15 = 289. The device is 2.2 × 10.5 = 23.1pt or 0.32in wide,
    // so its 90 pixels give 281.
    book.say("[theme]\nchapter = { image = 'device.png', image_width = '2.2em' }\ntype.size = '10.5pt'\n"
             "page = { trim = '5.5x8.5in', margin_inner = '0.75in', margin_outer = '0.6in', margin_top = '0.75in', margin_bottom = '0.75in' }\n");
    book.write("figures/map.png", png(900, 600));
    book.write("plate.png", png(1200, 2000));
    book.write("device.png", png(90, 90));
    book.write_chapter("![a](../figures/map.png)\n\n![a](plate.png)\n\n{.plate}\n");
    EXPECT_THAT(book.findings(),
        ElementsAre("note figures: 3 image(s) may be too small for print: figures/map.png (900x600px, about 271 dpi), plate.png (1200x2000px, about "
                    "289 dpi as a plate), device.png (90x90px, about 281 dpi as a chapter device). | Print wants about 300 dpi. On this page a "
                    "figure wants around 996 pixels across; a plate — printed over the whole page — around 1245 by 2100; a device above a chapter "
                    "opening is printed 0.32in wide, so around 97 pixels. They will look right in the ebook regardless."));

    // A picture with .pdf before its ending is measured in place of the one it is named after. At
    // 3.32in its 1200 pixels give 361 dpi, so the map leaves the list and two pictures remain.
    book.write("figures/map.pdf.png", png(1200, 800));
    EXPECT_THAT(book.findings(), ElementsAre(StartsWith("note figures: 2 image(s) may be too small for print: plate.png")));
}

TEST(CheckOfTheBook, KnowsWhatAPressStocksAndBinds)
{
    CheckedBook const book;
    // The comma makes the setting reach the file before the findings are asked for.
    auto const with_page = [&](std::string const& page) { return book.say("[theme.page]\n" + page), book.findings(); };
    // Sizes are compared with some leeway and in several units: 152×229mm is 5.98×9.02in,
    // 432x648pt is exactly 6×9in, and a size without a unit is taken in inches. A5 is known by its
    // name.
    for (std::string const trim : { "6.005 X 9in", "152×229mm", "15.2x22.9cm", "6x9", "432x648pt", "A5", "8.5x8.5in" })
        EXPECT_THAT(with_page("trim = '" + trim + "'"), IsEmpty()) << trim;
    for (std::string const production : { "binding = 'hardcover'", "provider = 'lulu'" }) {
        book.say("[production]\n" + production + "\n[theme.page]\ntrim = '4.5x7in'");
        EXPECT_THAT(book.findings(), ElementsAre(StartsWith("warn print: Trim 4.50×7.00in is non-standard."))) << production;
    }
    EXPECT_THAT(with_page("trim = 'huge'"), ElementsAre("error print: Unreadable trim size 'huge'. | Use e.g. '5.5x8.5in'."));
    // The width comes first, so 11×8.5 is not the 8.5×11 of the list: a page may not be turned to
    // make it fit.
    EXPECT_THAT(with_page("trim = '11x8.5in'"),
        ElementsAre("warn print: Trim 11.00×8.50in is non-standard. | Print-on-demand services stock a fixed list; a custom size may not be "
                    "printable. = Print-on-demand trim sizes: 5×8in, 5.06×7.81in, 5.25×8in, 5.5×8.5in, 6×9in, 6.14×9.21in, 6.69×9.61in, 7×10in, "
                    "7.44×9.69in, 7.5×9.25in, 8×10in, 8.25×6in, 8.25×8.25in, 8.5×8.5in, 8.5×11in"));

    // Pages are estimated at 280 words each: 42,200 / 280 = 150.7, so 151. At that length the
    // binding needs 0.5in, which the first margin just meets and the second misses by 0.05in.
    book.write_chapter(words(42'200));
    EXPECT_THAT(with_page("margin_inner = '0.5in'"), IsEmpty());
    EXPECT_THAT(with_page("margin_inner = '0.45in'"),
        ElementsAre("note print: Inside margin is 0.450in; at roughly 151 pages the binding needs 0.500in. | The print build widens it to the "
                    "printer's minimum and says so. Set page.margin_inner deliberately if you want the design to own that decision. "
                    "-> design:page.margin_inner"));
}

TEST(CheckOfTheBook, WantsTypeThatCanBeRead)
{
    CheckedBook const book;
    // Exactly 9pt still passes, so the limit itself belongs to the good sizes.
    book.say("[theme.type]\nsize = '9pt'");
    EXPECT_THAT(book.findings(), IsEmpty());
    book.say("[theme.type]\nsize = '8.8pt'");
    EXPECT_THAT(book.findings(),
        ElementsAre("warn print: The text is set in 8.8pt. | Below 9pt a printed book is tiring to read. Trade paperbacks are set between 10 and 11.5pt. "
                    "-> design:type.size"));
}

TEST(CheckOfTheBook, SaysWhatColourCosts)
{
    CheckedBook const book;
    // The picture is a strip 10 pixels high, but wide enough not to be called too small for print,
    // which would add a finding.
    book.write("map.png", png(1200, 10, Tint::Red));
    book.write("FIG.SVG", "<svg width='9' height='9' fill='#a00'/>");
    // Three references lead to two files, since ../map.png and map.png are the same picture. The
    // ending in capitals must still be known as a drawing.
    auto const pictures = "![a](../map.png)\n\n![a](FIG.SVG)\n\n![a](map.png)\n";
    book.write_chapter(pictures);
    std::string const start = "note ink: 2 image(s) carry colour: map.png, FIG.SVG. | A printer charges the colour rate for the whole book, "
                              "whichever picture asked for it. ",
                      end = "Set page.ink = \"black\" to print grey copies and keep the ebook in colour.";
    EXPECT_THAT(book.findings(), ElementsAre(start + end)) << "too thin to have a price";
    // 56,000 words at 280 a page make the 200 pages of the message. The short chapter above gave
    // no price at all.
    book.write_chapter(words(56'000) + pictures);
    EXPECT_THAT(book.findings(), ElementsAre(start + "At about 200 pages that is 14.00 USD a copy rather than 3.40 USD. " + end));
    // The number of pages handed in, 256, takes the place of the estimate.
    EXPECT_THAT(book.findings([](ir::Book&) {}, 256), ElementsAre(HasSubstr("At about 256 pages"))) << "somebody has set it";

    // In a black book the red PNG is no longer mentioned, because photographs can be turned to
    // grey. The drawing remains, and the note becomes a warning.
    book.say("[theme.page]\nink = 'black'\n");
    EXPECT_THAT(book.findings(),
        ElementsAre("warn ink: 1 drawing(s) still carry colour: FIG.SVG. | This book prints in black, but an SVG names its own colours and Folvane "
                    "will not rewrite one. Edit the drawing, or the printer will charge the colour rate for the whole book."));
}

TEST(CheckOfTheBook, ReadsDesignFilesAsTheyWereWritten)
{
    CheckedBook const book;
    // The bracket is left open, so the file can't be parsed. The text file beside it holds the
    // same words and must go unread because of its ending.
    book.write("themes/broken.toml", "[page\n");
    book.write("themes/notes.txt", "[page\n");
    // The first three settings are known and fit. The misspelled one is said to have no effect,
    // while the sink of 2 is outside its usual range and is used all the same, so the two need
    // different messages.
    book.write("themes/mine.toml", "name = 'Mine'\npage.notes = 'end'\npart.image_width = '2em'\ntype.sise = '10pt'\nchapter.sink = 2\n");
    book.say("[theme]\ntipe = 1\n");
    std::string const unknown = ", which Folvane does not know. | It has no effect. Check the spelling against the settings in the app, under "
                                "Adjust this style. -> design:";
    // The first two lines are matched by pattern, as the words of the parser and the limits of the
    // range may change without the check being wrong.
    EXPECT_THAT(book.findings(),
        ElementsAre(testing::MatchesRegex("error theme: themes/broken.toml is not valid TOML: .+ \\| The book cannot be built until it parses. -> design:"),
            testing::MatchesRegex("warn theme: themes/mine.toml sets chapter.sink, and .+ is between .+\\. \\| Folvane uses it all the same. "
                                  "Look at the pages to see whether it is what you want. -> design:chapter.sink"),
            "warn theme: themes/mine.toml sets type.sise" + unknown, "warn theme: book.toml [theme] sets tipe" + unknown));
}

TEST(CheckOfTheBook, KnowsABookThatNamesNoAuthor)
{
    CheckedBook const book;
    // The first pair is written with its type, from which the bare braces behind it take theirs.
    // The sample name and a blank count as no author; Anonymous is accepted as a choice, and so is
    // a list of authors.
    for (auto const& [author, is_missing] : { std::pair("", true), { "author = 'Your Name'", true }, { "author = ' '", true }, { "author = 'Anonymous'", false }, { "authors = ['Ann']", false } }) {
        // The book file is written anew each time, so no author from the case before is left in
        // it.
        book.write("book.toml", "[book]\ntitle = 'Road'\ndescription = 'A walk.'\ncover = 'cover.png'\n" + std::string(author) + "\n");
        EXPECT_EQ(join(book.findings(), "\n").contains("The book has no author."), is_missing) << author;
    }
}

TEST(CheckOfTheBook, NamesALanguageThatIsPlainlyAnother)
{
    CheckedBook const book;
    auto const written = [](std::string_view sentence, int times) { return join(std::vector<std::string>(times, std::string(sentence)), " ") + "\n\n"; };
    constexpr auto english = "It was late when the travellers came down from the hills, and he said that it was not far to the house with the lamp.",
                   german = "Es war spät, und sie sagte, dass die Brücke nicht weit ist und er mit der Laterne zu ihr kommen soll.",
                   danish = "Det var sent, da de rejsende kom ned fra bakkerne, og han sagde, at der var et hus for enden af vejen, og at det ikke var langt.";
    // The language is set on the loaded book, not in its file. An empty result means that no check
    // at all had something to say about the chapter.
    auto const of_language = [&](std::string const& said, std::string const& text) {
        book.write_chapter(text);
        return join(book.findings([&](ir::Book& loaded) { loaded.meta.language = said; }), "\n");
    };
    EXPECT_EQ(of_language("en", written(german, 40)),
        "warn metadata: The chapters read as German, but the book's language is English. | Its words are divided as English ones, and shops list it as "
        "English. Write 'de' as “Language” in the book's details.");
    EXPECT_EQ(of_language("de-AT", written(german, 40)), "");
    EXPECT_EQ(of_language("en-GB", written(english, 40)), "");
    EXPECT_EQ(of_language("nb", written(danish, 40)), "") << "hardly to be told apart";
    // The German sentence has 21 words, so 40 of them make 840 and are enough to judge by, while 5
    // make 105 and are not.
    EXPECT_EQ(of_language("en", written(german, 5)), "") << "too little to judge by";
    // The English sentence has 25 words. Ten of them are 250 among 1,090, less than a quarter, and
    // that already keeps the check from calling the book German.
    EXPECT_EQ(of_language("en", written(german, 40) + written(english, 10)), "") << "a book in two languages";
    EXPECT_EQ(of_language("fr", written(german, 40) + written(english, 40)), "") << "a book in two languages";
}

TEST(CheckOfTheBook, ReadsWhoPraisedTheBookInTheNextLine)
{
    CheckedBook const book;
    // The source follows the praise without an empty line, so both are one paragraph. It still
    // counts as named, and the one quotation at fault is the second.
    book.write("manuscript/00-praise.md", "# Praise\n\n> A triumph.\n> — The Fen Review\n\n> Long.\n");
    EXPECT_THAT(book.findings(), Contains(HasSubstr("1 of the quotations in 'Praise' do not say who said them.")));
}

// What a key can't take is left to the layer below, and then the author is told so.
TEST(CheckOfTheBook, NamesEveryDesignValueThatDoesNotCount)
{
    CheckedBook const book;
    for (std::string const value : { "'odd'", "'0.3'", "11", "-2", "0.25", "nan", "true", "2024-05-06", "[1]", "{ x = 1 }" }) {
        // The value is parsed by itself, so that it can be compared with what the design has kept.
        auto const design = parse_toml("value = " + value).value().at("value");
        std::string settings = "[theme]\n";
        // Gives the same value to all the settings in the groups at once. Most of them can't take
        // it, and one run then covers each key with each kind of value.
        for (auto const& group : design::GROUPS)
            for (auto const& row : group.keys)
                settings += std::string(row.key) + " = " + value + "\n";
        book.say(settings);
        auto const found = join(book.findings(), "\n");
        auto const loaded = project::load_design(project::open(book.path).value()).value();
        // This style is the layer below: a key whose value was refused should still hold what
        // stands here.
        auto const usual = theme::load("athenaeum").value();
        for (auto const& group : design::GROUPS) {
            for (auto const& row : group.keys) {
                auto const* kept = theme::lookup(loaded, row.key);
                // Stops the test if the key is gone, because the lines below read through the
                // pointer.
                ASSERT_TRUE(kept) << row.key;
                auto const counts = theme::in_its_kind(row.key, design);
                // A value that fits must be the one kept. Tables are let off the comparison, and
                // the trim goes to the next branch, since a string there may still be no size.
                if (counts && row.key != "page.trim")
                    EXPECT_TRUE(std::holds_alternative<TomlTable>(counts->kind) || *kept == *counts) << row.key << " = " << value;
                else if (*kept == *theme::lookup(usual, row.key))
                    EXPECT_TRUE(found.contains(filled(" sets {}", row.key)) || (row.key == "page.trim" && found.contains("Unreadable trim"))) << row.key << " = " << value;
                else
                    ADD_FAILURE() << row.key << " = " << value << " neither counts nor leaves what was there";
            }
        }
    }
}

TEST(CheckOfTheBook, MissesOldStyleFiguresButNeverLiningOnes)
{
    CheckedBook const book;
    auto const with_figures = [&](std::string const& style) {
        // The first typeface isn't installed, so the face that is judged must be the next in the
        // list, and the message names that one.
        book.say("[theme]\nfonts.body.typst = ['Nobody Has It', 'Jost*']\ntype.figures = '" + style + "'\n");
        return book.findings();
    };
    // The same face and setting pass with lining figures, so the warning hangs on the figures
    // asked for and not on the missing first typeface.
    EXPECT_THAT(with_figures("lining"), IsEmpty());
    EXPECT_THAT(with_figures("old-style"),
        ElementsAre("warn typography: Jost* has no old-style figures. | The style asks for them and the face cannot draw them, so the book is set in "
                    "the figures it has. Choose a face that carries them, or set type.figures to \"auto\" so the book says what it does."));
}

TEST(CheckOfTheBook, NamesTheBookFileThatIsRead)
{
    CheckedBook const book;
    // The same text under a second name: the file ending in .folvane is read and book.toml is left
    // aside.
    book.write("road.folvane", book.read("book.toml"));
    // The folder called .folvane looks like a book file by its ending, but must not be counted as
    // one.
    book.write(".folvane/reuse/page.md", "");
    EXPECT_THAT(book.findings(),
        ElementsAre("warn book: This folder holds more than one file saying what the book is: Folvane is reading road.folvane, and leaving "
                    "book.toml. | Keep the one you are editing and move the rest out of the folder."));
}

TEST(CheckOfTheBook, TakesAnythingInThePlaceOfAFile)
{
    CheckedBook const book;
    // Settings of the wrong kind, a page without any size and margins wider than the page.
    // Dividing by such lengths gives infinities or no number at all.
    book.write("book.toml", "cover = 3\nimport = 'no'\n[book]\ncover = 'pipe'\n[theme.page]\ntrim = '0x0in'\nmargin_inner = '90in'\n");
    std::filesystem::create_directory(book.path / "themes");
    for (auto const* name : { "pipe", "themes/pipe.toml" })
        ASSERT_EQ(mkfifo((book.path / name).c_str(), 0600), 0);
    book.write("empty.png", "");
    // 60 bytes reach past the signature and the header of a PNG, which take 33, so the size can be
    // read but the pixels are cut off.
    book.write("cut.png", png(200, 200, Tint::Red).substr(0, 60));
    book.write("small.png", png(10, 10));
    // The first picture is a device that never runs out of bytes, and reading it to its end would
    // not finish.
    book.write_chapter("![a](/dev/zero)\n\n![a](pipe)\n\n![a](themes)\n\n![a](empty.png)\n\n![a](cut.png)\n\n![a](small.png)\n");

    auto const found = book.findings();
    // What is no regular file is reported as not found, just like a missing one.
    for (std::string const start : { "cover: Cover not found: pipe", "figures: Image not found: /dev/zero", "figures: Image not found: pipe",
             "figures: Image not found: themes" })
        EXPECT_THAT(found, Contains(StartsWith("error " + start)));
    // No measure may reach the author as inf or nan, whatever the page of no size did to the sums.
    EXPECT_THAT(found, testing::Not(Contains(testing::ContainsRegex("[ (×-](inf|nan)"))));
}

}
