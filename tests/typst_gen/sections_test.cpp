/*
 * Checks the source of chapter and part openings, of dressed first words and of the pages that the
 * generator fills itself, such as contents, title page and dedication. A case pairs a few TOML
 * settings with a small section; the settings are merged over the defaults of design_of, the whole
 * book is generated, and the piece under test is cut out and compared. Most expected texts are
 * complete, so a change of spacing or order in the generator shows up here. Tests that need page
 * numbers or extra lines build a TypstContext and fill its fixes before they call generate.
 */
#include "tests/typst_gen/small_books.hpp"

namespace folvane::render::typst_gen {
namespace {

// Ends in a newline so that further settings can be appended to it directly.
std::string const no_grid = "type.grid = false\n";

std::string source_with(ir::Section section, std::string toml, std::string language = "en")
{
    // The book holds this one section, so it is also the last one, which is what section_source
    // returns.
    auto book = book_of({ std::move(section) });
    book.meta.language = std::move(language);
    return section_source(book, toml);
}

TEST(Openings, StandOnTheSideAndHaveTheWeightOfTheirDesign)
{
    auto const toml = "chapter.title_align = 'left'\nchapter.title_weight = 'bold'\nchapter.rule = 'dots'\npart.title_align = 'right'";
    auto const chapter = source_with({ .id = "one", .title = "The Storm" }, toml);
    // The rule has to follow the title to its side, so the stack of dots is looked for with its
    // own alignment.
    for (auto const* piece : { "#align(left, block(", "first-line-indent: 0pt", R"(weight: "bold", "The Storm")", "#align(left, stack(" })
        EXPECT_TRUE(chapter.contains(piece)) << piece << " in " << chapter;
    EXPECT_TRUE(source_with({ .id = "one", .kind = ir::SectionKind::Part, .title = "The Return" }, toml).contains("#align(right, block("));
    // The same design says 'left', but in a language written from the right this is taken as the
    // side where lines begin.
    EXPECT_TRUE(source_with({ .id = "one", .title = "הסערה" }, toml, "he").contains("#align(right, block(")) << "where lines begin";
}

// The order of the pieces is part of the check: page break, mark, running head, sink, then
// picture, number, title, subtitle, author and rule inside the aligned block. The running head is
// set even where the title itself is not printed, and it falls back to the title of the book when
// a section has none.
TEST(Openings, AreWrittenToTheLetter)
{
    struct Case {
        std::string_view why;
        std::string toml;
        ir::Section section;
        std::string_view source;
    };
    // On the grid the sink is a count of whole lines, 11 for a chapter and 14 for a part, and the
    // heading is wrapped in vn-open. Without the grid it is a share of the height less 1em, so a
    // sink of 0.1 gives 10% - 1em. Settings for chapters, such as the rule and starts_on, leave a
    // part alone. When a part hides its title, the number takes over the title's size and case and
    // gains its word: 2 becomes "Part II" at 2em in capitals.
    Case const cases[] = {
        { "a chapter on the grid", "", { .id = "one", .title = "The Storm", .number = 1 }, R"(#vn-recto-break()
#metadata("one") <vn-opener>
#chapter-head.update("The Storm")
#v(11 * vn-line)
#vn-open[
#align(center, block(width: 100%)[
#set par(justify: false)
#set text(hyphenate: false)
#text(font: display-font, size: 1em, fill: accent, tracking: 0.06em, "1")
#v(0.45em)
#text(font: display-font, size: 1.8em, tracking: 0.02em, "The Storm")
])
#v(1.6em)
])" },
        { "all that a heading can hold, without a grid",
            R"(type.grid = false
chapter.starts_on = "any"
chapter.sink = 0.1
chapter.number_style = "roman"
chapter.number_case = "uppercase"
chapter.title_case = "smallcaps"
chapter.rule = "thin"
chapter.image_width = "3em")",
            { .id = "one", .kind = ir::SectionKind("Prologue"), .title = "The Storm", .subtitle = "Night", .number = 4, .image = "figs/map.png", .author = "B" }, R"(#pagebreak(weak: true)
#metadata("one") <vn-opener>
#chapter-head.update("The Storm")
#v(10% - 1em)
#align(center, block(width: 100%)[
#set par(justify: false)
#set text(hyphenate: false)
#image("/figs/map.png", width: 3em)
#v(0.6em)
#text(font: display-font, size: 1em, fill: accent, tracking: 0.06em, upper("IV"))
#v(0.45em)
#text(font: display-font, size: 1.8em, tracking: 0.02em, smallcaps("The Storm"))
#v(0.4em)
#text(font: display-font, size: 1em, style: "italic", fill: muted, "Night")
#v(0.5em)
#text(font: display-font, size: 0.9em, fill: muted)[#smallcaps[#text("B")]]
#v(0.7em)
#line(length: 22%, stroke: 0.5pt + rule-color)
])
#v(1.6em))" },
        { "a title that only repeats the number", no_grid + "chapter.number_style = 'word'\nchapter.rule = 'ornament'\nchapter.ornament = ''\nscene_break.ornament = '§'", { .id = "one", .title = "One", .number = 1 }, R"(#vn-recto-break()
#metadata("one") <vn-opener>
#chapter-head.update("One")
#v(26% - 1em)
#align(center, block(width: 100%)[
#set par(justify: false)
#set text(hyphenate: false)
#text(font: display-font, size: 1em, fill: accent, tracking: 0.06em, "One")
#v(0.45em)
#v(0.6em)
#text(font: ornament-font, size: 1.5em, fill: accent, "§")
])
#v(1.6em))" },
        { "a chapter without anything", no_grid, { .id = "one", .numbered = false }, R"(#vn-recto-break()
#metadata("one") <vn-opener>
#chapter-head.update("The Long Road")
#v(26% - 1em)
#align(center, block(width: 100%)[
#set par(justify: false)
#set text(hyphenate: false)
])
#v(1.6em))" },
        { "a part with a title", "part.number_style = 'roman'\npart.title_size = '2em'\nchapter.rule = 'thin'\nchapter.starts_on = 'any'", { .id = "p", .kind = ir::SectionKind::Part, .title = "The Return", .number = 2 }, R"(#vn-recto-break()
#metadata("p") <vn-opener>
#chapter-head.update("The Return")
#v(14 * vn-line)
#vn-open[
#align(center, block(width: 100%)[
#set par(justify: false)
#set text(hyphenate: false)
#text(font: display-font, size: 1em, fill: accent, tracking: 0.06em, "II")
#v(0.45em)
#text(font: display-font, size: 2em, tracking: 0.02em, "The Return")
])
#v(1.6em)
])" },
        { "a part whose number takes the title's place", no_grid + "part.number_style = 'roman'\npart.title_size = '2em'\npart.title_case = 'uppercase'", { .id = "p", .kind = ir::SectionKind::Part, .title = "The Return", .number = 2, .show_title = false }, R"(#vn-recto-break()
#metadata("p") <vn-opener>
#chapter-head.update("The Return")
#v(34% - 1em)
#align(center, block(width: 100%)[
#set par(justify: false)
#set text(hyphenate: false)
#text(font: display-font, size: 2em, fill: accent, tracking: 0.06em, upper("Part II"))
#v(0.45em)
])
#v(1.6em))" },
    };
    for (auto const& [why, toml, section, source] : cases)
        EXPECT_EQ(source_with(section, toml), source) << why;
}

// The fixes hold extra lines by section id. They are written as a spacing of their own after the
// sink, so "one" moves from 11 to 13 lines. Without a grid they have no effect, and the entry for
// "two", which is not in the book, changes nothing.
TEST(Openings, MoveDownInChaptersThatEndTooShort)
{
    auto const book = book_of({ { .id = "one" } });
    for (auto const& [toml, source] : { std::pair { "", "#v(11 * vn-line)\n#v(2 * vn-line)\n" }, std::pair { "type.grid = false", "#v(26% - 1em)\n" } }) {
        auto const design = design_of(toml);
        TypstContext context(book, design, ".", ".");
        context.fixes.chapter_lines = { { "one", 2 }, { "two", 1 } };
        // The section has no title, so the running head with the book's title marks where the cut
        // begins. The test on the first character of toml tells the two designs apart: an empty
        // string keeps the grid, and only then does vn-open follow the spacing.
        EXPECT_EQ(between(generate(context), "#chapter-head.update(\"The Long Road\")\n", "#align"), source + std::string(*toml ? "" : "#vn-open[\n"));
    }
}

TEST(Openings, DressTheFirstWords)
{
    ir::Block const scene_break { ir::SceneBreak {} };
    // The scene break at the start must not keep the next paragraph from being the opening. "He"
    // shows what follows a dressed paragraph, "It" what follows an ordinary one, and "Morning
    // came." what follows a break.
    ir::Blocks const text { scene_break, para("“Well,” she said at last.", "first"), para("He"), para("It"), scene_break, para("Morning came.") };
    struct Case {
        std::string_view why;
        std::string toml;
        std::string_view source; // without the scene breaks
    };
    // After a dressed opening the next paragraph states its indent with all: true, because Typst
    // by default indents only a paragraph that directly follows another. "It" needs nothing of the
    // kind. After a scene break the indent is 0pt unless indent_after is set. A count of 0 for
    // after_words still dresses one word, "Morning". For Crimson Pro small capitals are imitated
    // with capitals at 0.8em.
    Case const cases[] = {
        { "plain", "", R"(#par(first-line-indent: 0pt)[#(text("“Well,” she said at last."))]
#(text("He"))
#(text("It"))
#par(first-line-indent: 0pt)[#(text("Morning came."))])" },
        { "dropped", R"(chapter.opener = "drop"
chapter.lead_words = 2
chapter.drop_lines = 4.0
type.indent = "1.2em"
scene_break.indent_after = true)",
            R"(#vn-cap[#dropcap(height: 4, gap: 5pt, fill: accent, font: display-font)[#(text("“W") + smallcaps(text("ell,” she")) + text(" said at last."))]]
#par(first-line-indent: (amount: 1.2em, all: true))[#(text("He"))]
#(text("It"))
#par(first-line-indent: (amount: 1.2em, all: true))[#(text("Morning came."))])" },
        { "raised", R"(chapter.opener = "raised"
chapter.drop_lines = 2.5
chapter.lead_words = 1
chapter.lead_case = "uppercase"
scene_break.after = "smallcaps"
scene_break.after_words = 0)",
            R"(#par(first-line-indent: 0pt)[#(vn-raise(2.5, "“W") + upper(text("ell,”")) + text(" she said at last."))]
#par(first-line-indent: (amount: 1.4em, all: true))[#(text("He"))]
#(text("It"))
#par(first-line-indent: 0pt)[#(smallcaps(text("Morning")) + text(" came."))])" },
        { "small capitals of a face that has none", R"(chapter.opener = "smallcaps"
fonts.body.typst = "Crimson Pro"
scene_break.after = "smallcaps")",
            R"(#par(first-line-indent: 0pt)[#(text(size: 0.8em, tracking: 0.06em, upper(text("“Well,”"))) + text(" she said at last."))]
#par(first-line-indent: (amount: 1.4em, all: true))[#(text("He"))]
#(text("It"))
#par(first-line-indent: 0pt)[#(text(size: 0.8em, tracking: 0.06em, upper(text("Morning came."))))])" },
    };
    for (auto const& [why, toml, source] : cases) {
        // The fixed style gives every scene break the same form, which the loop below recognises
        // by its first characters.
        auto const written = blocks_source(text, toml + "\nscene_break.style = 'blank'");
        std::vector<std::string> paragraphs;
        // Blocks are parted by blank lines, so this yields one piece for each paragraph or scene
        // break.
        for (auto block : split(written, "\n\n")) {
            if (!block.starts_with("#vn-edge-scene"))
                paragraphs.emplace_back(block);
        }
        EXPECT_EQ(join(paragraphs, "\n"), source) << why;
    }
    // Makes a chapter of one opening paragraph, for texts that are too short to fill a capital, a
    // lead and a rest.
    auto opened = [](ir::Inlines words, std::string_view style) {
        return blocks_source({ { ir::Para { "first", std::move(words) } } }, "chapter.opener = '" + std::string(style) + "'");
    };
    EXPECT_EQ(opened({ str("I") }, "drop"), R"(#vn-cap[#dropcap(height: 3, gap: 5pt, fill: accent, font: display-font)[#(text("I"))]])");
    // The raised letter would stand alone in its paragraph, so a no-break space follows it as
    // ordinary text.
    EXPECT_EQ(opened({ str("I") }, "raised"), "#par(first-line-indent: 0pt)[#(vn-raise(3, \"I\") + text(\"\u00a0\"))]");
    // With no letter to take, both styles fall back to a paragraph without indent; an empty one is
    // written as none, since the code expression cannot be left blank.
    EXPECT_EQ(opened({}, "drop"), R"(#par(first-line-indent: 0pt)[#(none)])");
    EXPECT_EQ(opened({ str("…") }, "raised"), R"(#par(first-line-indent: 0pt)[#(text("…"))])");

    auto const design = design_of("chapter.opener = 'drop'");
    auto const book = book_of({ { .id = "one", .blocks = text } });
    // With drop capitals off the text must be complete and in order, only undressed. The word
    // dropcap may not occur anywhere in the source, which rules out an import as well as a call.
    auto const without_package = generate({ book, design, ".", ".", DropCapitals::Off });
    EXPECT_NE(without_package.find(R"(#par(first-line-indent: 0pt)[#(text("“W") + text("ell,” she said at last."))])"), std::string::npos);
    EXPECT_EQ(without_package.find("dropcap"), std::string::npos);
}

TEST(GeneratedPages, ListWhatTheBookHolds)
{
    auto chapter = [](std::string id, std::string title) { return ir::Section { .id = id, .title = title }; };
    auto part = [](std::uint32_t number) { return ir::Section { .id = "p" + std::to_string(number), .kind = ir::SectionKind::Part, .title = "The Return", .number = number }; };
    auto hidden = chapter("x", "Unlisted");
    hidden.in_toc = false;
    auto ebook_only = chapter("y", "Ebook only");
    ebook_only.in_print = false;
    // Two parts in a row test how they are grouped, and the third stands alone. The hidden and the
    // ebook-only chapter must both be absent from the contents, for different reasons: one is not
    // listed, the other is not printed.
    auto const book = book_of({ part(1), part(2), chapter("a", "The Storm"), hidden, ebook_only, part(3), { .id = "toc", .kind = ir::SectionKind::Contents, .in_toc = false } });

    auto contents = [&](std::string_view toml, TextsById pages = {}, std::string language = "en") {
        // Works on a copy, so that a language set for one call does not reach the next.
        auto translated = book;
        translated.meta.language = std::move(language);
        auto const design = design_of(toml);
        TypstContext context(translated, design, ".", ".");
        // Page numbers known beforehand, by section id. When the map is empty the numbers are left
        // to vn-folio, which is given the id.
        context.fixes.contents_pages = { pages.begin(), pages.end() };
        // The cut ends before the next page break that has a "to" argument, so the weak one that
        // closes the contents page is still included.
        return between(generate(context), "#metadata(\"toc\") <vn-starts>\n#vn-folio-mark()\n", "\n#pagebreak(to");
    };
    EXPECT_EQ(contents("part.number_style = 'roman'"), R"(#metadata("contents") <vn-opener>
#metadata(none) <vn-ink>
#v(12%)
#align(center, text(font: display-font, size: 1.5em, tracking: 0.1em, smallcaps("Contents")))
#v(2em)
#block(width: 100%)[
#set par(justify: false, first-line-indent: 0pt)
#block(above: 1.95em, below: 0em, breakable: false)[
#block(width: 100%, above: 1.95em, below: 0em)[#smallcaps("Part I")#linebreak()#smallcaps("The Return")]
#block(width: 100%, above: 1.95em, below: 0em)[#smallcaps("Part II")#linebreak()#smallcaps("The Return")]
]
#block(width: 100%, above: 0.55em, below: 0em)[#text("The Storm")#h(1em)#h(1fr)#vn-folio("a")]
#block(width: 100%, above: 1.95em, below: 0em)[#smallcaps("Part III")#linebreak()#smallcaps("The Return")]
]
#pagebreak(weak: true))");

    auto const chapter_line = [](std::string const& page) { return between(page, "#text(\"The Storm\")", "]"); };
    // A design without folios leaves the entry with its title alone.
    EXPECT_EQ(chapter_line(contents("page.folio = 'none'")), "");
    EXPECT_EQ(chapter_line(contents("", { { "a", "17" } })), R"(#h(1em)#h(1fr)#text("17"))");
    // Once any page numbers are given, an entry that is missing from them gets none at all,
    // neither a number nor a vn-folio call.
    EXPECT_EQ(chapter_line(contents("", { { "b", "17" } })), "");
    auto const hebrew = contents("", {}, "he");
    // Hebrew has no capitals, so the heading loses its smallcaps, and its letter spacing is set to
    // 0em.
    EXPECT_NE(hebrew.find(R"(size: 1.5em, tracking: 0em, "תוכן העניינים")"), std::string::npos);
    EXPECT_NE(hebrew.find(R"([#"חלק 2"#linebreak()#"The Return"])"), std::string::npos);

    // The introduction is placed after the chapter on purpose: the contents must follow the order
    // of printing and not that of the sections.
    auto const out_of_order = book_of({ chapter("a", "The Storm"), { .id = "i", .kind = ir::SectionKind::Introduction, .title = "Why" }, { .id = "toc", .kind = ir::SectionKind::Contents, .in_toc = false } });
    auto const design = design_of("");
    auto const listed = between(generate(TypstContext(out_of_order, design, ".", ".")), "#metadata(\"contents\")", "\n#pagebreak(weak");
    EXPECT_LT(listed.find("vn-folio(\"i\")"), listed.find("vn-folio(\"a\")")) << "as they are printed";
}

TEST(GeneratedPages, AreWrittenToTheLetter)
{
    // The section has a title unlike the book's, so a page that printed its own title in place of
    // the metadata would fail.
    auto page = [](std::string kind, ir::Blocks blocks = {}, ir::Metadata meta = { .title = "The Long Road", .author = "A. Writer" }) {
        return section_source({ meta, { { .id = "x", .kind = ir::SectionKind(kind), .title = "Another title", .blocks = blocks } } });
    };
    // Drops the switch to the main text that follows these pages; a source without one is kept
    // whole.
    auto upto_body = [](std::string const& source) { return source.substr(0, source.find("\n#pagebreak(to")); };

    EXPECT_EQ(upto_body(page("halftitle")), R"(#vn-recto-break()
#metadata(none) <vn-blind>
#v(32%)
#align(center, block[
#set par(justify: false)
#set text(hyphenate: false)
#text(font: display-font, size: 1.6em, tracking: 0.12em, smallcaps("The Long Road"))
])
#pagebreak(weak: true))");

    EXPECT_EQ(upto_body(page("titlepage")), R"(#vn-recto-break()
#metadata(none) <vn-blind>
#v(20%)
#align(center, block(width: 100%)[
#set par(justify: false)
#set text(hyphenate: false)
#text(font: display-font, size: 2.3em, tracking: 0.02em, "The Long Road")
#v(3.2em)
#text(font: display-font, size: 1.15em, tracking: 0.08em, smallcaps("A. Writer"))
])
#pagebreak(weak: true))");
    // With everything filled in, the order is title, subtitle, series, authors, contributors and
    // publisher. The list of authors is joined to "A and B", and the 1fr of space pushes the
    // publisher to the foot of the page.
    EXPECT_EQ(upto_body(page("titlepage", {}, { .title = "T", .subtitle = "S", .authors = { "A", "B" }, .contributors = { { "C", "editor" } }, .series = "The Road", .series_index = 2, .publisher = "P" })), R"(#vn-recto-break()
#metadata(none) <vn-blind>
#v(20%)
#align(center, block(width: 100%)[
#set par(justify: false)
#set text(hyphenate: false)
#text(font: display-font, size: 2.3em, tracking: 0.02em, "T")
#v(0.7em)
#text(font: display-font, size: 1.15em, style: "italic", fill: muted, "S")
#v(1.1em)
#text(size: 0.9em, tracking: 0.14em, fill: muted, smallcaps("The Road Book 2"))
#v(3.2em)
#text(font: display-font, size: 1.15em, tracking: 0.08em, smallcaps("A and B"))
#v(0.9em)
#text(size: 0.9em, "Editor C")
#v(1fr)
#text(size: 0.8em, tracking: 0.14em, fill: muted, smallcaps("P"))
#v(2em)
])
#pagebreak(weak: true))");

    // The heading is left out, and each paragraph ends in a backslash and a blank, which is a line
    // break in Typst. Inside a paragraph the text becomes plain: the break between "a" and "b"
    // turns into a space and the emphasis is lost. The second literal supplies the blank that has
    // to stand at the end of a line.
    EXPECT_EQ(upto_body(page("copyright", { { ir::Heading {} }, para("© 2024"), { ir::Para { .c = { str("a"), { ir::Break {} }, { ir::Emph { { str("b") } } } } } } })), R"(#vn-verso-break()
#metadata(none) <vn-blind>
#v(1fr)
#block(width: 100%)[
#set par(justify: false, leading: 0.5em, first-line-indent: 0pt)
#set text(size: 0.78em, fill: muted, hyphenate: false)
#text("© 2024")\)"
                                                                                                                                                                         " \n#text(\"a b\")\\ \n]\n#pagebreak(weak: true)");

    EXPECT_EQ(upto_body(page("dedication", { para("For A,"), para("who waited") })), R"(#vn-recto-break()
#metadata(none) <vn-blind>
#v(30%)
#align(center, block(width: 74%)[
#set par(justify: false, first-line-indent: 0pt)
#set text(style: "italic")
#(text("For A,"))

#(text("who waited"))
])
#pagebreak(weak: true))");
}

}
}
