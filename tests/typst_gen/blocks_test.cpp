#include "tests/typst_gen/small_books.hpp"

#include <gmock/gmock.h>

namespace folvane::render::typst_gen {
namespace {

constexpr std::string_view no_grid = "type.grid = false";

ir::Block heading(std::uint8_t level, std::string text) { return { ir::Heading { .level = level, .c = { str(std::move(text)) } } }; }
ir::Block scene_break(std::optional<std::string> style = {}) { return { ir::SceneBreak { std::move(style) } }; }
ir::Cell cell(std::string text) { return { para(std::move(text)) }; }

TEST(Blocks, AreWrittenToTheLetter)
{
    struct Case {
        std::string_view toml;
        ir::Block block;
        std::string_view source;
    };
    Case const cases[] = {
        { "", para("Hi"), R"(#(text("Hi")))" },
        { "", para("Hi", "first"), R"(#(text("Hi")))" },
        { "", para("Hi", "noindent"), R"(#par(first-line-indent: 0pt)[#(text("Hi"))])" },

        { no_grid, heading(2, "Notes"), R"(#block(above: 1.6em, below: 0.7em, breakable: false, sticky: true)[#set par(justify: false)
#set text(hyphenate: false)
#text(font: display-font, size: 1.11em, weight: "medium", text("Notes"))])" },
        { "", heading(2, "Notes"), R"(#vn-snap([
#block(above: 0pt, below: vn-line - vn-em, breakable: false, sticky: true)[#set par(justify: false)
#set text(hyphenate: false)
#text(font: display-font, size: 1.11em, weight: "medium", text("Notes"))]
], 2 * vn-line - vn-em))" },
        { "", heading(3, "Notes"), R"(#vn-snap([
#v(vn-line - vn-em)
#block(above: 0pt, below: vn-line - vn-em, breakable: false, sticky: true)[#set par(justify: false)
#set text(hyphenate: false)
#text(font: display-font, size: 0.99em, weight: "medium", text("Notes"))]
], 2 * vn-line - vn-em))" },
        { no_grid, heading(9, "a"), R"(#block(above: 1.6em, below: 0.7em, breakable: false, sticky: true)[#set par(justify: false)
#set text(hyphenate: false)
#text(font: display-font, size: 0.95em, weight: "medium", text("a"))])" },

        { no_grid, scene_break(), R"(#vn-scene("❦", 1.6em, 0.9em))" },
        { "type.grid = false\nscene_break.style = 'rule'", scene_break("Rule"), R"(#vn-scene("❦", 1.6em, 0.9em))" },
        { no_grid, scene_break("rule"), "#block(width: 100%, above: 1.6em, below: 1.6em, align(center, line(length: 14%, stroke: 0.5pt + rule-color)))" },
        { no_grid, scene_break("asterism"), R"(#vn-scene("* * *", 1.6em, 0.9em))" },
        { "type.grid = false\nscene_break.ornament = '§'", scene_break("asterism"), R"(#vn-scene("§", 1.6em, 0.9em))" },
        { "scene_break.style = 'dots'", scene_break(), R"(#block(spacing: 2 * vn-line - vn-em)[
#vn-snap([
#block(width: 100%, above: 0pt, below: 0pt, align(center, stack(dir: ltr, spacing: 8pt, ..(circle(radius: 1.6pt, fill: accent),) * 3)))
], 2 * vn-line - vn-em)
])" },
        { no_grid, scene_break("blank"), "#v(1.6em)" },
        { "", scene_break("blank"), R"(#vn-edge-scene(1 * vn-line, "· · ·", 0.9em))" },
        { "scene_break.edge_mark = ''\nscene_break.space = '3em'", scene_break("blank"), "#v(2 * vn-line)" },
        { "scene_break.space = '3pt'", scene_break("ornament"), R"(#block(spacing: 2 * vn-line - vn-em)[
#vn-snap([
#vn-scene("❦", 0pt, 0.9em)
], 2 * vn-line - vn-em)
])" },

        { no_grid, { ir::BlockQuote { { para("Hi") }, { { str("A") } } } }, R"(#block(width: 100%, above: 1.2em, below: 1.2em, inset: (left: 2em, right: 2em))[
#set text(size: 0.94em, )
#block(sticky: true)[#(text("Hi"))]
#v(0.4em)
#align(right, text(style: "italic", fill: muted, text("— ") + text("A")))
])" },
        { no_grid, { ir::BlockQuote { { para("Hi") }, { { { ir::Strong { { str("— A") } } } } } } }, R"(#block(width: 100%, above: 1.2em, below: 1.2em, inset: (left: 2em, right: 2em))[
#set text(size: 0.94em, )
#block(sticky: true)[#(text("Hi"))]
#v(0.4em)
#align(right, text(style: "italic", fill: muted, text("") + strong(text("— A"))))
])" },
        { "type.paragraph_spacing = '0.9em'", { ir::BlockQuote { { para("Hi") }, { { str("A") } } } }, R"(#block(width: 100%, above: 2 * vn-line - vn-em, below: 2 * vn-line - vn-em, inset: (left: 2em, right: 2em))[
#set text(size: 0.94em, )
#set text(top-edge: 0.75 * vn-em, bottom-edge: -0.25 * vn-em)
#block(below: vn-line - vn-em, sticky: true)[#(text("Hi"))]
#align(right, text(style: "italic", fill: muted, text("— ") + text("A")))
])" },
        { "type.grid = false\ntype.paragraph_spacing = '0.9em'", { ir::BlockQuote { { para("Hi") }, { { str("A") } } } }, R"(#block(width: 100%, above: 1.2em, below: 1.2em, inset: (left: 2em, right: 2em))[
#set text(size: 0.94em, )
#block(below: 0.4em, sticky: true)[#(text("Hi"))]
#v(0.4em)
#align(right, text(style: "italic", fill: muted, text("— ") + text("A")))
])" },
        { "quote.attribution_align = 'center'\nquote.italic = true", { ir::BlockQuote { { para("a"), para("b") }, { { str("A") } } } },
            R"(#block(width: 100%, above: 2 * vn-line - vn-em, below: 2 * vn-line - vn-em, inset: (left: 2em, right: 2em))[
#set text(size: 0.94em, style: "italic", )
#set text(top-edge: 0.75 * vn-em, bottom-edge: -0.25 * vn-em)
#block(sticky: true)[#(text("a"))

#(text("b"))]
#align(center, text(style: "italic", fill: muted, text("— ") + text("A")))
])" },

        { no_grid, { ir::Verse { { { str("a") }, { str("b") }, {}, { str("c") } } } }, R"(#block(above: 1.2em, below: 1.2em, inset: (left: 2em))[
#set text(hyphenate: false)
#set par(justify: false, first-line-indent: 0pt, hanging-indent: 1em, spacing: 1em)
#(text("a") + linebreak() + text("b"))

#(text("c"))
])" },

        { no_grid, { ir::List { .ordered = true, .start = -3, .items = { { para("a") }, { para("b"), para("c") } } } }, R"(#block(above: 1em, below: 1em)[
#enum(start: -3,
[#(text("a"))],
[#(text("b"))

#(text("c"))]
)
])" },
        { "", { ir::List { .items = { { para("a"), { ir::List { .items = { { para("b") } } } } } } } }, R"(#block(above: 2 * vn-line - vn-em, below: 2 * vn-line - vn-em)[
#list(
[#(text("a"))

#block(above: vn-line - vn-em, below: vn-line - vn-em)[
#list(
[#(text("b"))]
)
]]
)
])" },

        { no_grid, { ir::Code { "if a:\n\tb = \"\\n\"\nc\n" } }, R"(#block(above: 1.2em, below: 1.2em)[
#raw("if a:\n	b = \"\\n\"\nc", block: true)
])" },

        { no_grid, { ir::Messages { { { "", { str("1") } }, { "A", { str("2") } }, { "B", { str("3") } }, { "", { str("4") } }, { "A", { str("5") } } } } },
            R"(#block(spacing: 0.6em)[#pad(left: 1.6em)[#par(first-line-indent: 0pt)[#(text("1"))]]
#v(0.25em)
#pad(left: 0em)[#par(first-line-indent: 0pt)[#smallcaps("A")#h(0.5em)#(text("2"))]]
#v(0.25em)
#pad(left: 1.6em)[#par(first-line-indent: 0pt)[#smallcaps("B")#h(0.5em)#(text("3"))]]
#v(0.25em)
#pad(left: 1.6em)[#par(first-line-indent: 0pt)[#(text("4"))]]
#v(0.25em)
#pad(left: 0em)[#par(first-line-indent: 0pt)[#smallcaps("A")#h(0.5em)#(text("5"))]]])" },

        { "", { ir::Written { { para("Dear A,"), { ir::PageBreak {} }, para("Yours, B") } } }, R"(#block(spacing: 2 * vn-line - vn-em)[
#vn-snap([
#pad(x: 1.4em)[#block(spacing: 2 * vn-line - vn-em)[#(text("Dear A,"))

#(text("Yours, B"))]]
], 2 * vn-line - vn-em)
])" },

        { no_grid, { ir::Aligned { "right", { para("a") } } }, R"(#block(above: 1.2em, below: 1.2em, width: 100%)[
#set par(first-line-indent: 0pt, justify: false)
#align(right, [#(text("a"))])
])" },
        { no_grid, { ir::Aligned { "justify", {} } }, R"(#block(above: 1.2em, below: 1.2em, width: 100%)[
#set par(first-line-indent: 0pt, justify: false)
#align(left, [])
])" },

        { "", { ir::Aside { .title = { { str("Tip") } }, .blocks = { para("a") } } },
            R"(#block(above: 2 * vn-line - vn-em, below: 2 * vn-line - vn-em, breakable: true, width: 100%, inset: (x: 1em, y: vn-line), fill: luma(96%), stroke: (left: 2pt + accent))[
#set text(size: 0.94em)
#set text(top-edge: 0.75 * vn-em, bottom-edge: -0.25 * vn-em)
#block(sticky: true)[#text(font: display-font, weight: "medium")[#(text("Tip"))]]
#(text("a"))
])" },

        { "", { ir::PageBreak {} }, "#pagebreak(weak: true)" },
    };
    for (auto const& [toml, block, source] : cases)
        EXPECT_EQ(blocks_source({ block }, toml), source) << toml;
    EXPECT_EQ(blocks_source({ { ir::Verse { { {} } } }, { ir::BlockQuote {} }, para("Hi") }), R"(#(text("Hi")))") << "nothing leaves nothing";
}

TEST(Blocks, HoldNamesAndLeadInsToWhatFollows)
{
    ir::Block const speech { ir::Verse { { { str("To be") } } } };
    EXPECT_EQ(blocks_source({ para("HAMLET"), speech, para("HAMLET"), para("No more."), para("HAMLET"), para("He wrote:"), para("Come.") }), R"(#block(above: vn-line - vn-em, below: vn-line - vn-em, sticky: true)[#par(first-line-indent: 0pt)[#(text("HAMLET"))]]

#block(above: vn-line - vn-em, below: 2 * vn-line - vn-em, inset: (left: 2em))[
#set text(top-edge: 0.75 * vn-em, bottom-edge: -0.25 * vn-em)
#set text(hyphenate: false)
#set par(justify: false, first-line-indent: 0pt, hanging-indent: 1em, spacing: 2 * vn-line - vn-em)
#(text("To be"))
]

#block(above: vn-line - vn-em, below: vn-line - vn-em, sticky: true)[#par(first-line-indent: 0pt)[#(text("HAMLET"))]]

#par(first-line-indent: (amount: 1.4em, all: true))[#(text("No more."))]

#block(above: 2 * vn-line - vn-em, below: vn-line - vn-em, sticky: true)[#par(first-line-indent: 0pt)[#(text("HAMLET"))]]

#[
#set par(sticky: true)
#par(first-line-indent: (amount: 1.4em, all: true))[#(text("He wrote:"))]
]

#(text("Come.")))");
    ir::Block const exit { ir::Para { .c = { { ir::Emph { { str("Exit.") } } } } } };
    EXPECT_THAT(blocks_source({ para("HAMLET"), speech, para("TOM"), speech, para("HAMLET"), speech, para("A MESSENGER"), para(std::string(70, 'a')), exit }),
        testing::EndsWith(R"(#block(above: vn-line - vn-em, below: vn-line - vn-em, sticky: true)[#par(first-line-indent: 0pt)[#(text("A MESSENGER"))]]

#pad(left: 2em)[#par(first-line-indent: (amount: 0pt, all: true))[#(text(")"
            + std::string(70, 'a') + R"("))]]

#block(above: 2 * vn-line - vn-em, below: 2 * vn-line - vn-em)[#par(first-line-indent: 0pt)[#(emph(text("Exit.")))]])"));
    // People answer one another also in turn, past a direction, or once each in a short scene.
    ir::Block const said { ir::Verse { { { str("To be.") } } } }, prose = para(std::string(70, 'a'));
    for (ir::Blocks const& scene : {
             ir::Blocks { para("Anne"), said, para("Tom"), said, para("Kate"), said, para("Anne"), prose },
             ir::Blocks { para("Anne"), said, exit, para("Tom"), said, exit, para("Anne"), prose },
             ir::Blocks { para("ANNE"), said, para("TOM"), said, para("KATE"), prose } })
        EXPECT_THAT(blocks_source(scene), testing::HasSubstr("#pad")) << scene.size();
    // What follows without an answer is no play.
    for (std::vector<std::string> const& names : { std::vector<std::string> { "INGREDIENTS", "FOR THE SAUCE", "METHOD" }, { "Monday", "Tuesday", "Monday" } })
        EXPECT_THAT(blocks_source({ para(names[0]), speech, para(names[1]), speech, para("Late."), para(names[2]), para(std::string(70, 'a')), para("So.") }), testing::Not(testing::HasSubstr("#pad"))) << names[2];
    EXPECT_THAT(blocks_source({ para("I"), said, para("II"), said, para("III"), prose }), testing::Not(testing::HasSubstr("#pad"))) << "a number says nothing";
    EXPECT_THAT(blocks_source({ para("HAMLET", "first"), speech }, "chapter.opener = 'raised'"), testing::Not(testing::HasSubstr("raise"))) << "a name has no capital";
    for (std::string const text : { "HAMLET, aside", "Duke of York." })
        EXPECT_THAT(blocks_source({ para(text), speech }), testing::StartsWith("#block(above: vn-line - vn-em, below: vn-line - vn-em, sticky: true)")) << text;
    for (std::string const text : { "“Where is it?” he asked.", "And then he sang.", "HORATIO. O my dear lord!" })
        EXPECT_THAT(blocks_source({ para(text), speech }), testing::StartsWith("#(text(")) << text;
}

// As many authors type them in Word.
TEST(Blocks, HoldTypedSubheadingsAndCaptions)
{
    auto const bold = [](std::string text) { return ir::Block { ir::Para { .c = { { ir::Strong { { str(std::move(text)) } } } } } }; };
    ir::Block const picture { ir::Image { .src = "figs/map.png" } }, text = para(std::string(200, 'a')), heading { ir::Heading { .level = 2, .c = { str("Soup") } } };
    struct Case {
        std::string_view why;
        ir::Blocks blocks;
        std::size_t held;
    };
    Case const cases[] = {
        { "a subheading", { text, bold("Try This"), text }, 1 },
        { "a cast is no chain: only its last name", { text, bold("Anna"), bold("Ben"), bold("Eve"), text }, 1 },
        { "a sentence", { text, bold("Stop!"), text }, 0 },
        { "with nothing below it", { text, bold("The End") }, 0 },
        { "nor above the next heading, which holds to its text itself", { text, bold("Makes 12"), heading, text }, 1 },
        { "nor above a line that does, too", { text, bold("Day 1"), para("What I did:"), text }, 1 },
        { "nor above a picture, which may show what was cooked", { text, bold("Serves 4"), picture, text }, 0 },
        { "a picture above its caption", { text, picture, para("The school, 1948"), text }, 1 },
        { "which is numbered", { text, picture, para("Figure 5. The yard."), text }, 1 },
        { "a picture above the next subheading", { text, picture, bold("Try This"), text }, 0 },
        { "a picture above the story", { text, picture, para("They waited."), text }, 0 },
        { "however it begins", { text, picture, para("In 1948 " + std::string(200, 'a')), text }, 0 },
        { "or above a letter", { text, picture, para("Dear Anna,"), text }, 0 },
        { "or above another", { text, picture, picture }, 0 },
    };
    for (auto const& [why, blocks, held] : cases)
        for (auto const toml : { std::string_view(), no_grid }) {
            auto const source = blocks_source(blocks, toml);
            EXPECT_EQ(split(source, "sticky: true").size() - 1, held) << why << source;
        }
}

TEST(Blocks, StandInFromTheSideWhereLinesBegin)
{
    auto book = book_of({ { .id = "one", .blocks = { { ir::Verse { { { str("הלילה") } } } }, { ir::BlockQuote { { para("הים") }, { { str("חנה") } } } }, { ir::Messages { { { "חנה", { str("בוא") } } } } } } } });
    book.meta.language = "he";
    auto const source = source_of(book);
    EXPECT_THAT(source, testing::HasSubstr("inset: (right: 2em)"));
    EXPECT_THAT(source, testing::HasSubstr("#align(left, text(style: \"italic\"")) << "the source of a quotation stands where lines end";
    EXPECT_THAT(source, testing::HasSubstr("#\"חנה:\"#h(0.5em)#(text(\"בוא\"))")) << "no small capitals set off the name";
}

// A poem whose lines were ended by hand looks like one with a bar before each line.
TEST(Blocks, TakeTypedPoemsForVerse)
{
    auto const typed = [](std::string_view text, std::string role = "body") {
        ir::Para paragraph { std::move(role), {} };
        for (auto const line : lines_of(text)) {
            if (!paragraph.c.empty())
                paragraph.c.push_back({ ir::Break {} });
            paragraph.c.push_back(str(std::string(line)));
        }
        return ir::Block { std::move(paragraph) };
    };
    auto const verse = [](std::string_view text) {
        ir::Verse poem;
        for (auto const line : lines_of(text))
            poem.lines.push_back(line.empty() ? ir::Inlines {} : ir::Inlines { str(std::string(line)) });
        return ir::Block { std::move(poem) };
    };
    auto const speech = typed(std::string(300, 'a') + "\n" + std::string(300, 'b') + "\nc");
    struct Case {
        std::string_view why;
        ir::Blocks blocks, same_as;
    };
    Case const cases[] = {
        { "quoted verse", { typed("“Who has the triple talent\nto drink and then to fight\nand still to be a lover”") }, { verse("“Who has the triple talent\nto drink and then to fight\nand still to be a lover”") } },
        { "a ballad in which people talk", { typed("“Come in,” she said,\n“the night is long.”\n“I will,” he said,\nand went along.") }, { verse("“Come in,” she said,\n“the night is long.”\n“I will,” he said,\nand went along.") } },
        { "stanzas are paragraphs", { para("He sang."), typed("a\nb"), typed("c\nd"), para("Then") }, { para("He sang."), verse("a\nb\n\nc\nd"), para("Then") } },
        { "three lines are a poem where no story follows that would lose its capital", { typed("a\nb\nc", "first"), para("Kyoto, 1998") }, { verse("a\nb\nc"), para("Kyoto, 1998") } },
        { "all in italics", { { ir::Para { .c = { { ir::Emph { { str("a"), { ir::Break {} }, str("b"), { ir::Break {} }, str("c") } } } } } } },
            { { ir::Verse { { { { ir::Emph { { str("a") } } } }, { { ir::Emph { { str("b") } } } }, { { ir::Emph { { str("c") } } } } } } } } },
        { "in a play short speeches look like long ones", { para("ANNE"), typed("a\nb\nc"), para("TOM"), para("Yes."), para("TOM"), typed("d\ne") },
            { para("ANNE"), verse("a\nb\nc"), para("TOM"), verse("Yes."), para("TOM"), verse("d\ne") } },
        { "whatever a direction or a full stop adds to the names", { para("ANNE."), typed("a\nb\nc"), para("TOM."), para("Yes."), para("TOM (aside)."), para("No.") },
            { para("ANNE."), verse("a\nb\nc"), para("TOM."), verse("Yes."), para("TOM (aside)."), verse("No.") } },
        { "two lines are a poem below a title of their own", { { ir::Heading { 2, { str("I") } } }, typed("a\nb"), { ir::Heading { 2, { str("II") } } } },
            { { ir::Heading { 2, { str("I") } } }, verse("a\nb"), { ir::Heading { 2, { str("II") } } } } },
        { "also below a number", { para("I"), typed("a\nb"), para("II"), typed("c\nd") }, { para("I"), verse("a\nb"), para("II"), verse("c\nd") } },
        { "some stanzas have a single line; the poet's name is none", { typed("a\nb"), para("c"), typed("d\ne"), typed("f\ng"), para("— H") }, { verse("a\nb\n\nc\n\nd\ne\n\nf\ng"), para("— H") } },
        { "a name stands apart from its speech, however it was typed", { typed("ANNE.\na\nb"), typed("TOM (aside).\nc"), typed("ANNE.\n" + std::string(300, 'd')) },
            { para("ANNE."), verse("a\nb"), para("TOM (aside)."), verse("c"), para("ANNE."), para(std::string(300, 'd')) } },
        { "also when it began in the same line", { typed("ANNE. a\nb"), para("TOM. c"), typed("ANNE. d\ne") },
            { para("ANNE."), verse("a\nb"), para("TOM."), verse("c"), para("ANNE."), verse("d\ne") } },
    };
    for (auto const& [why, blocks, same_as] : cases)
        EXPECT_EQ(blocks_source(blocks), blocks_source(same_as)) << why;
    EXPECT_THAT(blocks_source({ typed("ROOMS\nto let"), para("He"), typed("ROOMS\nto let") }), testing::Not(testing::HasSubstr("#block"))) << "a sign names nobody";
    for (auto const& prose : { typed("Yours,\nJohn"), speech })
        EXPECT_THAT(blocks_source({ prose }), testing::Not(testing::HasSubstr("#block"))) << "a signature and long speeches are prose";
    for (auto const* text : {
             "“Who is there?” she asked.\n“Two travellers.”\n“We lost the road.”\nShe thought about it for a while.",
             "‘You’re late,’ said Ann.\n‘The bridge was up.’\n‘Well?’",
             "— Who is there?\n— Two travellers.\n— Come in, then.",
             "She said, “Where is it?”\nHe said, “On the table.”\nShe said, “Then we wait.”\nHe sat down on the step.",
             "I thank my parents, who have carried me through all of the years that it took me to write this. They never asked.\nI thank my sister, who read the first of its many drafts. She was right.\nAnd I thank Tom for the tea.",
             "The road went down into the valley, and we followed it\nbetween the walls until the light was gone. Nobody said\na word, for all of us had seen the smoke." }) {
        EXPECT_THAT(blocks_source({ para("He"), typed(text) }), testing::Not(testing::HasSubstr("#block"))) << text;
        EXPECT_THAT(blocks_source({ typed(text) }), testing::Not(testing::HasSubstr("#block"))) << text;
    }
    auto const rhyme = typed("“Pussy cat, pussy cat, where have you been?”\n“I’ve been to London to look at the Queen.”\n“Pussy cat, pussy cat, what did you there?”\n“I frightened a little mouse under her chair.”");
    EXPECT_THAT(blocks_source({ rhyme }), testing::HasSubstr("hanging-indent")) << "a whole text may be nothing but speeches";
    EXPECT_THAT(blocks_source({ para("He"), rhyme }), testing::Not(testing::HasSubstr("#block"))) << "in a story they are talk";
    ir::Block const licence { ir::Para { .c = { { ir::InlineImage { "sign.png", "" } }, { ir::Break {} }, str("All rights reserved.") } } };
    EXPECT_THAT(blocks_source({ { ir::Heading { 2, { str("Licence") } } }, licence }), testing::Not(testing::HasSubstr("hanging-indent"))) << "a line below a picture is no poem";
    std::string const long_line = "I hear the riggers sing, each one his own, and the boy who holds the other end of the rope sings too,\n";
    for (auto const& text : std::vector<std::string> {
             long_line + "and then\nthe sea.",
             long_line + long_line + "and then\nthe sea is there, and it has asked for nothing,\nand no one sings.",
             "Here they come, and every " + std::string(180, 'a') + ",\nand all of them are walking to the harbour by the road that nobody has mended since the war,\nin rows,\nand they are many, and the lamps go out before them, and the dogs of all the villages fall silent,\nand none of them looks back.",
             "The Lord is my shepherd; I shall not want.\nHe maketh me to lie down in green pastures: he leadeth me beside the still waters.\nHe restoreth my soul: he leadeth me in the paths of righteousness for his name’s sake.",
             "Comrades, leave me here a little, while as yet ’tis early morn:\nLeave me here, and when you want me, sound upon the bugle-horn.\n’Tis the place, and all around it, as of old, the curlews call,\nDreary gleams about the moorland flying over Locksley Hall;",
             "“Who goes there?” said the moon.\n“A friend,” the river said.\n“Then come,” said she, “but soon,\nbefore I go to bed.”",
             "O ship! O harbour! who has called you home?\nWhere is your lamp? Who carries it below?\nCome in! come in! the table has been laid." })
        EXPECT_THAT(blocks_source({ para("For Anna"), typed(text), para("Dover, 1998") }), testing::HasSubstr("hanging-indent")) << text;
    EXPECT_THAT(blocks_source({ { ir::BlockQuote { { typed("a\nb\nc") } } } }), testing::HasSubstr("inset: (left: 0pt)")) << "a quoted poem stands as far in as the quotation";
}

// The folder of these tests holds figs/map.png, and figs/plan.png with figs/plan.pdf.png beside it.
TEST(Blocks, HoldPicturesThatCanBeFound)
{
    struct Case {
        std::string_view toml;
        ir::Block block;
        std::string_view source;
    };
    Case const cases[] = {
        { no_grid, { ir::Image { .src = "figs/map.png", .label = "fig-map", .full_page = true } },
            R"(#block(above: 1.4em, below: 1.4em, width: 100%, align(center, image("/figs/map.png", width: 100%))))" },
        { "", { ir::Image { .src = "figs/../figs/plan.png" } }, R"(#block(spacing: 2 * vn-line - vn-em)[
#vn-snap([
#block(above: 0pt, below: 0pt, width: 100%, align(center, image("/figs/plan.pdf.png", width: 80%)))
], 2 * vn-line - vn-em)
])" },
        { "", { ir::Image { .src = "figs/map.png", .label = "fig-map", .caption = { { str("A map") } } } },
            R"(#figure(image("/figs/map.png", width: 80%), caption: [#(text("A map"))]) <fig-map>)" },
        { "", { ir::Plate { .src = "figs/map.png" } }, R"(#vn-recto-break()
#metadata(none) <vn-blind>
#metadata(none) <vn-ink>
#block(width: 100%, height: 100%)[
#align(center + horizon, image("/figs/map.png", fit: "contain", width: 100%, height: 100%))
]
#pagebreak(weak: true))" },
        { "plate.starts_on = 'any'", { ir::Plate { .src = "figs/map.png", .caption = { { str("A map") } } } }, R"(#pagebreak(weak: true)
#metadata(none) <vn-blind>
#metadata(none) <vn-ink>
#block(width: 100%, height: 100%)[
#grid(rows: (1fr, auto), row-gutter: 1em,
  align(center + horizon, image("/figs/map.png", fit: "contain", width: 100%, height: 100%)),
  align(center, text(size: 0.8em, fill: muted)[#(text("A map"))]),
)
]
#pagebreak(weak: true))" },
    };
    for (auto const& [toml, block, source] : cases)
        EXPECT_EQ(blocks_source({ block }, toml), source) << toml;

    // Side by side they are equally high.
    ir::Inlines const two = { { ir::InlineImage { "figs/map.png", "" } }, str(" "), { ir::Link { "https://example.org", { { ir::InlineImage { "figs/plan.png", "" } } } } } };
    EXPECT_EQ(blocks_source({ { ir::Para { .c = two } } }, no_grid),
        R"(#block(above: 1.4em, below: 1.4em, width: 100%, align(center, grid(columns: (47.37fr, 52.63fr,), column-gutter: 0.8em, image("/figs/map.png", width: 100%), image("/figs/plan.pdf.png", width: 100%)))))");
    EXPECT_THAT(blocks_source({ { ir::Table { .header = { { { ir::Para { .c = two } } } } } } }),
        testing::HasSubstr(R"([#grid(columns: (auto, auto,), column-gutter: 0.8em, image("/figs/map.png"), image("/figs/plan.pdf.png"))])"));

    ir::Cell const photograph { { ir::Para { .c = { { ir::InlineImage { "figs/map.png", "" } } } } } };
    auto const photographs = blocks_source({ { ir::Table { .header = { photograph }, .rows = { { { { ir::Image { "figs/map.png" } }, para("Below") } } } } } });
    EXPECT_THAT(photographs, testing::HasSubstr(R"(table.header([#grid(columns: (auto,), column-gutter: 0.8em, image("/figs/map.png"))]))"));
    EXPECT_THAT(photographs, testing::HasSubstr("[#image(\"/figs/map.png\")\n\n#(text(\"Below\"))]")) << "as wide as its column";

    for (auto source : { "https://example.org/a.png", "data:image/png;base64,AAAA", "", "figs/none.png", "figs", "../../main.cpp" })
        EXPECT_EQ(blocks_source({ { ir::Image { .src = source, .caption = { { str("A map") } } } }, para("Hi") }), R"(#(text("Hi")))") << source;
}

TEST(Blocks, HoldTablesWhoseCellsKeepTheirColumns)
{
    struct Case {
        std::string_view toml;
        ir::Table table;
        std::string_view source;
    };
    Case const cases[] = {
        { no_grid, { .header = { cell("A"), cell("B") }, .rows = { { cell("1"), cell("2") } } }, R"(#block(above: 1.4em, below: 1.4em)[
#set par(first-line-indent: 0pt, justify: false)
#set text(costs: (hyphenation: 1000%))
#set align(center)
#table(columns: 2, align: (left, left), stroke: none,
  inset: (x: 0.6em, y: 0.4em),
  table.hline(stroke: 0.6pt + rule-color),
table.header([#(text("A"))], [#(text("B"))]),
[#(text("1"))],
[#(text("2"))],
  table.hline(stroke: 0.6pt + rule-color, y: 1)
)
])" },
        { "", { .header = { { para("") }, {} }, .rows = { { cell("1"), cell("2") } } }, R"(#block(above: 2 * vn-line - vn-em, below: 2 * vn-line - vn-em, whole-lines: true)[
#set par(first-line-indent: 0pt, justify: false)
#set text(costs: (hyphenation: 1000%))
#set align(center)
#table(columns: 2, align: (left, left), stroke: none,
  inset: (x: 0.6em, y: 0.4em),
  table.hline(stroke: 0.6pt + rule-color),
[#(text("1"))],
[#(text("2"))]
)
])" },
        { no_grid, {}, R"(#block(above: 1.4em, below: 1.4em)[
#set par(first-line-indent: 0pt, justify: false)
#set text(costs: (hyphenation: 1000%))
#set align(center)
#table(columns: 1, align: (left), stroke: none,
  inset: (x: 0.6em, y: 0.4em),
  table.hline(stroke: 0.6pt + rule-color),

)
])" },
        { "type.grid = false\ntype.figures = 'old-style'\nfonts.body.typst = ['Mine', 'EB Garamond']",
            { .header = { cell("A") }, .rows = { { { para("1"), para("one") } }, { cell("2"), cell("3"), cell("4") } }, .align = { { "right", "top" } }, .caption = { { str("Ships") } }, .id = "ships" },
            R"(#figure([#block(above: 1.4em, below: 1.4em)[
#set par(first-line-indent: 0pt, justify: false)
#set text(costs: (hyphenation: 1000%))
#set align(center)
#set text(number-width: "tabular", number-type: "lining")
#table(columns: 3, align: (right, left, left), stroke: none,
  inset: (x: 0.6em, y: 0.4em),
  table.hline(stroke: 0.6pt + rule-color),
table.header([#(text("A"))], [], []),
[#(text("1"))

#(text("one"))],
[],
[],
[#(text("2"))],
[#(text("3"))],
[#(text("4"))],
  table.hline(stroke: 0.6pt + rule-color, y: 1)
)
]], caption: [#(text("Ships"))], kind: table) <ships>)" },
    };
    for (auto const& [toml, table, source] : cases)
        EXPECT_EQ(blocks_source({ { table } }, toml), source);
}

}
}
