/*
 * Builds complete books as input for tests of a whole document. whole_book is an English novel
 * whose two chapters, storm and north, bring together many kinds of blocks and runs, with
 * references between them. whole_book_of takes that same book and puts one given text in place of
 * its words, names and ids, so that difficult strings reach many places at once. hebrew_book is a
 * short book written from right to left. All of them return fresh values, so a caller may change
 * its copy freely.
 */
#include "tests/typst_gen/whole_book.hpp"

#include "tests/typst_gen/small_books.hpp"

namespace folvane::render::typst_gen {

static ir::Inline emph(std::string text) { return { ir::Emph { { str(std::move(text)) } } }; }
// Without words the link leaves its text to the generator, which writes for example a figure
// number or a section title.
static ir::Inline link(std::string target, ir::Inlines words = {}) { return { ir::Link { std::move(target), std::move(words) } }; }
static ir::Inline note(std::string text) { return { ir::Note { { para(std::move(text)) } } }; }
// Sets no role, so a paragraph made here never asks to be dressed as an opening.
static ir::Block runs(ir::Inlines inlines) { return { ir::Para { .c = std::move(inlines) } }; }
// Without a style the break follows the design; a name given here applies to this one break.
static ir::Block scene_break(std::optional<std::string> style = {}) { return { ir::SceneBreak { std::move(style) } }; }
static ir::Block heading(std::uint8_t level, std::string text) { return { ir::Heading { .level = level, .c = { str(std::move(text)) } } }; }

// The ids in this chapter are tied together: "fig-coast" and "tides" are named both by a link and
// by the picture or table it leads to, and "the-north" is the id of a section in whole_book.
// Rename them in pairs, or the references lose their targets. The link to the picture stands
// before the picture, so it must be resolved ahead of its target.
static ir::Blocks storm()
{
    // The three scene breaks take the style of the design, "blank" and "rule" in turn. In the
    // table, the row for Tuesday has two cells under three headings, and the last cell for
    // Wednesday holds two paragraphs, so short rows and tall cells are both covered. The note sits
    // in the middle of a paragraph, with text running on after it.
    return {
        para("“Well,” she said, “there it is again.” It was late, and the rain had not stopped since noon. The lamp over the door swung "
             "in the wind and threw the shadow of the sign across the yard, now long, now short, as if somebody were walking up and down out there.",
            "first"),
        para("Nobody answered. Her brother sat by the stove with the almanac open on his knees, and her father was asleep or wished to be "
             "thought so. The clock on the shelf had been wrong for years; they had grown used to taking ten minutes off whatever it said."),
        runs({ str("“If it is the mail,” said her brother at last, “it is "), emph("three days"), str(" late.”"),
            note("The mail came by sea until the road over the ridge was finished. In winter it often did not come at all."),
            str(" He turned a page. "), { ir::SmallCaps { { str("Storms") } } }, str(", it said there, "),
            { ir::Strong { { str("are to be expected") } } }, str(" between the 4"), { ir::Sup { { str("th") } } }, str(" and the 9"),
            { ir::Sup { { str("th") } } }, str(". Somebody had "), { ir::Underline { { str("underlined") } } }, str(" the words and "),
            { ir::Strike { { str("crossed out") } } }, str(" the rest.") }),
        scene_break(),
        para("Morning came grey and without wind. The yard was a lake with a gate standing in it."),
        scene_break("blank"),
        para("She found the bag on the step. It was dry."),
        scene_break("rule"),
        para("The letter lay on top, and under it a sheet that had been folded many times."),
        { ir::Written { { para("Dear Anna,"), para("I have drawn you the coast as I remember it. Do not trust the north."), para("Your uncle, J.") } } },
        runs({ str("The sheet was a map ("), link("#fig-coast"), str("). She turned it until the cross stood where the lighthouse had to be.") }),
        { ir::Image { .src = "figs/map.png", .alt = "A coast with a cross", .label = "fig-coast", .caption = { { str("The coast, drawn from "), emph("memory") } } } },
        heading(2, "What the almanac said"),
        { ir::BlockQuote {
            { para("Whoever sails north after the first frost does so at his own risk."),
                para("The harbour master keeps no list of those who did.") },
            { { str("The Almanac, p. 12") } },
        } },
        para("They read it aloud, twice, and then her brother fetched the tide table and his pencil and made room on the table between the cups."),
        { ir::Table {
            .header = { { para("Day") }, { para("High water") }, { para("Low water") } },
            .rows = { { { para("Monday") }, { para("6.10") }, { para("12.25") } }, { { para("Tuesday") }, { para("7.02") } },
                { { para("Wednesday") }, { para("7.51") }, { para("14.08"), para("and a spring tide") } } },
            .align = { { "left", "right", "right" } },
            .caption = { { str("The tides of that week") } },
            .id = "tides",
        } },
        runs({ str("By "), link("#tides"), str(" they had until Wednesday. The rest is told in "), link("#the-north"), str("; what became of the map can be read at "),
            link("https://example.org/map", { str("the museum") }), str(".") }),
    };
}

// Collects the blocks that storm does not use, from lists and messages to verse, code and plates.
// It ends with a page break inside the chapter, followed by one more paragraph, so the break is
// neither first nor last among the blocks.
static ir::Blocks north()
{
    // The ordered list starts at 3, so its items count 3 and 4, and the second item holds two
    // paragraphs and an unordered list. One message has an empty sender. In the verse, the second
    // line begins with two blanks and the third is far longer than the others, to test indents and
    // turned lines. The code keeps blanks at the start of a line and ends in a newline. The
    // picture of the plan appears twice, once within a line and once as a full page.
    return {
        para("I have often been asked why we went. There was no reason that would have stood up in daylight, and we did not wait for daylight to look at it.", "first"),
        { ir::List {
            .ordered = true,
            .start = 3,
            .items = { { para("Bread, and the good knife.") },
                { para("Two blankets."), para("A third, if there was one."), { ir::List { .items = { { para("wool") }, { para("not cotton") } } } } } },
        } },
        { ir::Messages { { { "Anna", { str("Are you awake?") } }, { "Tom", { str("No.") } }, { "", { str("Is it time?") } },
            { "Anna", { str("It is four. The wind has turned.") } } } } },
        { ir::Verse { { { str("The north has neither house nor tree,") }, { str("  the north has neither shore nor sea,") },
            { str("and he who asks the gulls the way will hear the same from all of them until the end of day.") } } } },
        { ir::Aligned { "center", { para("NO LANDING"), para("by order of the harbour master") } } },
        runs({ str("The sign had been painted on a door. Behind it somebody had scratched a line of figures, "), { ir::Mono { { str("7-1-4-4") } } }, str(", and a small fish "),
            { ir::InlineImage { "figs/plan.png", "a fish" } }, str(" that looked like a house. H"), { ir::Sub { { str("2") } } }, str("O, said Tom, and laughed."), { ir::Break {} }, str("I did not.") }),
        { ir::Code { "7  1\n4  4\n   = north, then twice the lamp\n" } },
        { ir::Aside { .title = { { str("How to read a lamp") } }, .blocks = { para("Count the flashes, then count the dark."), para("Only the dark is the same for every ship.") } } },
        { ir::Image { .src = "figs/plan.png", .alt = "A plan of two rooms", .full_page = true } },
        { ir::Plate { .src = "figs/map.png", .alt = "The coast", .caption = { { str("The coast, as it is now") } } } },
        para("When the fog went up we saw that the house had two rooms, and that a lamp was burning in the second."),
        { ir::PageBreak {} },
        para("Nobody had been there for a year."),
    };
}

ir::Book whole_book()
{
    // Has two authors, so that they must be joined, and a regional language, en-GB, whose words
    // have to be found through plain English. The ampersand in the publisher's name must come
    // through as ordinary text.
    ir::Metadata meta {
        .title = "The Long Road",
        .subtitle = "A Story of the Coast",
        .authors = { "Ann Lee", "Tom Hale" },
        .series = "The Harbour",
        .series_index = 2,
        .publisher = "Lamp & Anchor",
        .language = "en-GB",
    };
    // The kind serves as the id too, so each kind can be used once in a book; a second use would
    // give two sections the same id. These pages have neither a number nor a line in the contents.
    auto generated = [](std::string kind, ir::Blocks blocks = {}) { return ir::Section { .id = kind, .kind = ir::SectionKind(kind), .numbered = false, .in_toc = false, .blocks = std::move(blocks) }; };
    // The sections already stand in the order of a printed book: the pages before the text, the
    // part, its two chapters and the epilogue. Only the second chapter names an author of its own,
    // and only the first has a subtitle, so both forms of heading occur. Designators must follow
    // the order of the members in C++, which is why the author comes after the blocks.
    return { std::move(meta), {
                                  generated("halftitle"),
                                  generated("titlepage"),
                                  generated("copyright", { para("Copyright © 2024 by Ann Lee and Tom Hale", "noindent"), para("All rights reserved.", "noindent"), para("ISBN 978-0-00-000000-2", "noindent") }),
                                  generated("dedication", { para("For those who waited"), para("and for the one who did not") }),
                                  generated("toc"),
                                  { .id = "preface", .kind = ir::SectionKind::Preface, .title = "Preface", .numbered = false, .blocks = { para("This is a true story in every part that matters."), runs({ str("The map is real."), note("It hangs in the museum.") }) } },
                                  { .id = "part-one", .kind = ir::SectionKind::Part, .title = "The Return", .number = 1 },
                                  { .id = "the-storm", .title = "The Storm", .subtitle = "in which nothing arrives", .number = 1, .blocks = storm() },
                                  { .id = "the-north", .title = "The North", .number = 2, .blocks = north(), .author = "Tom Hale" },
                                  { .id = "epilogue", .kind = ir::SectionKind::Epilogue, .title = "Epilogue", .numbered = false, .blocks = { para("The lamp is still there.", "first"), { ir::Para { "noindent", { str("So is the dark.") } } } } },
                              } };
}

// Meant for texts that are hard to write out, such as ones with quotes or brackets. As ids and
// labels get the same text as well, the sections, pictures and tables all end up with one shared
// name, and duplicates are part of the test. Sources of pictures, kinds, numbers and alignments
// are left alone, so the structure of the book stays as it was.
ir::Book whole_book_of(std::string const& text)
{
    auto book = whole_book();
    // One author is kept, so that the replacement below covers the whole list and nothing is
    // joined to it.
    book.meta.authors.resize(1);
    // Without an index no word or number for the volume is added to the series.
    book.meta.series_index.reset();
    // Assigns the text to every argument in turn. Fields that were unset are filled too, so each
    // section gains a title, a subtitle and an author.
    auto change = [&](auto&... texts) { ((texts = text), ...); };
    change(book.meta.title, book.meta.subtitle, book.meta.authors[0], book.meta.series, book.meta.publisher, book.meta.language);
    for (auto& section : book.sections) {
        change(section.id, section.title, section.subtitle, section.author);
        ir::visit_inlines(section.blocks, [&](ir::Inline& run) {
            // Only the words of a run change and its style stays. A link without words has none to
            // replace, so the generator still has to choose its text.
            if (auto* words = std::get_if<ir::Str>(&run.kind))
                change(words->v);
            if (auto* link = std::get_if<ir::Link>(&run.kind))
                link->href = "#" + text;
        });
        ir::visit_blocks(section.blocks, [&](ir::Block& block) {
            if (auto* paragraph = std::get_if<ir::Para>(&block.kind))
                paragraph->role = "body";
            if (auto* code = std::get_if<ir::Code>(&block.kind))
                change(code->text);
            if (auto* image = std::get_if<ir::Image>(&block.kind))
                change(image->label);
            if (auto* table = std::get_if<ir::Table>(&block.kind))
                change(table->id);
            // Senders are plain strings and not runs, so the visit of the inlines does not reach
            // them. The empty sender gets the text as well.
            if (auto* messages = std::get_if<ir::Messages>(&block.kind))
                for (auto& message : messages->items)
                    change(message.from);
        });
    }
    return book;
}

// Covers what changes with the direction of the script: contents, a part, a chapter with an
// opening paragraph, a note, a scene break and a reference.
ir::Book hebrew_book()
{
    // The chapter's id is Hebrew too and must match the link in its last paragraph, so labels
    // beyond ASCII are tested. Its number is 15, which Hebrew letters write as nine and six and
    // not as ten and five, a special case where a design sets numbers in letters.
    return { { .title = "הדרך הארוכה", .author = "חנה לוי", .language = "he" }, {
                                                                                    { .id = "toc", .kind = ir::SectionKind::Contents, .numbered = false, .in_toc = false },
                                                                                    { .id = "part-one", .kind = ir::SectionKind::Part, .title = "השיבה", .number = 1 },
                                                                                    { .id = "הסערה", .title = "הסערה", .number = 15, .blocks = {
                                                                                                                                         para("הגשם לא פסק מאז הצהריים. איש לא ענה.", "first"),
                                                                                                                                         runs({ str("בבוקר היה שקט."), note("כך נאמר ביומן.") }),
                                                                                                                                         scene_break(),
                                                                                                                                         runs({ str("ראו "), link("#הסערה"), str(".") }),
                                                                                                                                     },
                                                                                        .author = "תום" },
                                                                                } };
}

}
