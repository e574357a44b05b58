/*
 * Checks that rewrite(before, blocks) puts an edited chapter back into its Markdown text and
 * touches only what the edit calls for. Tables of EditCase go through expect_edits: the old text
 * is read into blocks, an edit changes them in place, and rewrite gets both the old text and the
 * changed blocks. The outcome is compared as text and also read again, since a text that looks
 * right may still be read as other blocks. Later tests do this with whole chapters from disk,
 * where paragraphs_of picks what to change and difference shows how far the change has spread.
 */
#include "base/files.hpp"
#include "base/text.hpp"
#include "tests/markdown/random_chapter.hpp"
#include "tests/markdown/round_trip.hpp"
#include "tests/markdown/through_editor.hpp"

#include <algorithm>
#include <functional>
#include <set>

namespace folvane::chapter {
namespace {

// The helpers from here on build nodes of the kind that read returns, so that a case can state its
// edit in one line. Strings come in by value and are moved down to the run that keeps them.
ir::Inline str(std::string text) { return { ir::Str { std::move(text) } }; }
ir::Inlines words(std::string text) { return { str(std::move(text)) }; }
ir::Block para(ir::Inlines c) { return { ir::Para { .c = std::move(c) } }; }
// With "" this gives a paragraph that holds one empty run, while para(ir::Inlines {}) gives one
// without runs. The cases use both, so do not swap one for the other.
ir::Block para(std::string text) { return para(words(std::move(text))); }
ir::Inline note(std::string text) { return { ir::Note { { para(std::move(text)) } } }; }
// Throws std::bad_variant_access if the block is of another kind. An edit that uses it therefore
// also fixes how the old text must have been read. The result refers into the block, so assigning
// through it changes the chapter.
template <typename T> T& as(ir::Block& block) { return std::get<T>(block.kind); }

// One row of a table: the text before, what is done to its blocks, and the whole text expected
// afterwards, down to spaces and line ends. The texts are views that own nothing, so they must
// point to literals or to something else that outlives the table.
struct EditCase {
    std::string_view why, before;
    std::function<void(ir::Blocks&)> edit;
    std::string_view after;
};

// Both checks are needed. The first pins the exact text; the second reads that text again and
// compares it with the edited blocks, so an expected text that was itself written down wrongly is
// also noticed. The edit works on the very blocks that rewrite then gets, and why is printed if
// either check fails.
void expect_edits(std::span<EditCase const> cases)
{
    for (auto const& [why, before, edit, after] : cases) {
        auto blocks = import::markdown::read(before);
        edit(blocks);
        auto text = rewrite(before, blocks);
        EXPECT_EQ(text, after) << why;
        EXPECT_EQ(first_difference(blocks, import::markdown::read(text)), std::nullopt) << why;
    }
}

// What authors do in the editor. If one of these did not come back, no later word of the chapter could be saved.
TEST(Rewrite, HoldsWhatAuthorsType)
{
    // Makes an edit that appends one paragraph. The inner function holds its own copy of the runs,
    // because it is called from expect_edits long after type has returned.
    auto type = [](ir::Inlines c) { return [c](ir::Blocks& blocks) { blocks.push_back(para(c)); }; };
    // Typed words must stay words, so rewrite has to guard what Markdown would take for a sign.
    // "1984. It was cold" would start a numbered list and becomes "1984\. It was cold"; "***"
    // would be a break between scenes and becomes "\***"; "Look!" right before a link would turn
    // it into a picture and becomes "Look\!". Blocks that are still empty are expected to leave a
    // mark of their own where Markdown has one, such as "*" for an item, and nothing where it has
    // none, as with an empty paragraph.
    EditCase const cases[] = {
        { "an abbreviation", "a\n", type(words("Mr. Smith said no.")), "a\n\nMr. Smith said no.\n" },
        { "a bold word in italics", "a\n", type({ { ir::Emph { words("so ") } }, { ir::Strong { { { ir::Emph { words("very") } } } } }, { ir::Emph { words(" late") } } }), "a\n\n*so **very** late*\n" },
        { "italics that take the next space along", "a\n", type({ { ir::Emph { words("so ") } }, str("late") }), "a\n\n*so* late\n" },
        { "Shift+Enter twice, and at the end", "a\n", type({ str("b"), { ir::Break {} }, { ir::Break {} }, str("c"), { ir::Break {} } }), "a\n\nb  \n\\\nc\n" },
        { "a scene break", "a\n", type(words("***")), "a\n\n\\***\n" },
        { "a year", "a\n", type(words("1984. It was cold")), "a\n\n1984\\. It was cold\n" },
        { "a call before a link", "a\n", type({ str("Look!"), { ir::Link { "b", words("c") } } }), "a\n\nLook\\![c](b)\n" },
        { "a picture with a space in its name", "a\n", [](auto& blocks) { blocks.push_back({ ir::Image { "my map.png", "b", {}, words("b") } }); }, "a\n\n![b](<my map.png>)\n" },
        { "a new item, still empty", "* a\n* b\n", [](auto& blocks) { as<ir::List>(blocks[0]).items.insert(as<ir::List>(blocks[0]).items.begin() + 1, { para("") }); }, "* a\n*\n* b\n" },
        { "a new row, still empty", "| a |\n|---|\n", [](auto& blocks) { as<ir::Table>(blocks[0]).rows.push_back({ { para(ir::Inlines {}) } }); }, "| a |\n|---|\n|  |\n" },
        { "code, still empty", "a\n", [](auto& blocks) { blocks.push_back({ ir::Code { "" } }); }, "a\n\n```\n\n```\n" },
        { "a message that has only a speaker", "::: messages\n\nAnna: a\n:::\n", [](auto& blocks) { as<ir::Messages>(blocks[0]).items.push_back({ "Bob", {} }); }, "::: messages\n\nAnna: a\n\n**Bob:**\n\n:::\n" },
        { "a speaker whose name would be words", "::: messages\n\nAnna: a\n\n:::\n", [](auto& blocks) { as<ir::Messages>(blocks[0]).items.push_back({ "Mr. Smith", words("b") }); }, "::: messages\n\nAnna: a\n\n**Mr. Smith:** b\n\n:::\n" },
        { "such a name in another's place", "::: messages\n\nAnna: a\n\n:::\n", [](auto& blocks) { as<ir::Messages>(blocks[0]).items[0].from = "The man in black"; }, "::: messages\n\n**The man in black:** a\n\n:::\n" },
        { "a frame around a picture with a width", "![a](b)\n\n{width=40%}\n\nc\n", [](auto& blocks) { blocks[0] = { ir::Aligned { "center", { blocks[0] } } }; }, "::: center\n\n![a](b)\n\n{width=40%}\n\n:::\n\nc\n" },
        { "a paragraph that is still empty", "a\n\n# b\n", [](auto& blocks) { blocks.insert(blocks.begin() + 1, para(ir::Inlines {})); }, "a\n\n# b\n" },
        { "the first words", "", type(words("a")), "a\n" },
    };
    expect_edits(cases);
}

TEST(Rewrite, KeepsTheLinesAroundAChange)
{
    // Lines that no edit touched must come back as they were, with their line ends, wrapping and
    // indents. Numbers at the start of a line need care: "12. a" above "14. b c" is read as two
    // paragraphs, as the numbers do not follow each other. If the second becomes "13. b c", they
    // would count on and form a list, so its dot is guarded as "13\.". A list below such a day is
    // set apart by its sign instead: "4. d" becomes "4) d".
    EditCase const cases[] = {
        { "nothing changed", "\uFEFF# a\r\n\r\nb\r\nc", [](auto&) {}, "\uFEFF# a\r\n\r\nb\r\nc" },
        { "line ends of another system", "\uFEFF# a\r\n\r\nb\r\nc", [](auto& blocks) { as<ir::Para>(blocks[1]).c = words("d"); }, "\uFEFF# a\r\n\r\nd" },
        { "paragraphs that share a line", "<table><tr><td>a</td><td>b</td></tr></table>\n<h2>c</h2>\n", [](auto& blocks) { as<ir::Para>(blocks[0]).c = words("d"); }, "<table><tr><td>d</td><td>b</td></tr></table>\n<h2>c</h2>\n" },
        { "the only word between tags", "<details><summary>a</summary>\n\nb\n</details>\n", [](auto& blocks) { as<ir::Para>(blocks[0]).c = words("c"); }, "<details><summary>c</summary>\n\nb\n</details>\n" },
        { "a line between tags, above another", "<details><summary>a</summary>\nb\n</details>\n\nc\n", [](auto& blocks) { as<ir::Para>(blocks[0]).c = words("d"); as<ir::Para>(blocks[2]).c = words("e"); }, "<details><summary>d</summary>\nb\n</details>\n\ne\n" },
        { "characters that are written by their names", "&laquo;&nbsp;a&nbsp;&raquo; b &mdash; c\n", [](auto& blocks) { as<ir::Para>(blocks[0]).c = words("«\u00A0d\u00A0» b — c"); }, "&laquo;&nbsp;d&nbsp;&raquo; b &mdash; c\n" },
        { "a heading without an empty line behind it", "# a\nb\nc\n", [](auto& blocks) { as<ir::Heading>(blocks[0]).c = words("d"); }, "# d\nb\nc\n" },
        { "a wrapped item", "* a\n  b\n\n* c\n  * d\n", [](auto& blocks) { as<ir::Para>(as<ir::List>(blocks[0]).items[1][0]).c = words("e"); }, "* a\n  b\n\n* e\n  * d\n" },
        { "a word in a wrapped item", "* a b\n  c d\n* e\n", [](auto& blocks) { as<ir::Para>(as<ir::List>(blocks[0]).items[0][0]).c = words("a b c f"); }, "* a b\n  c f\n* e\n" },
        { "an item more, and one less", "> * a\n>   b\n> * c\n> * d\n", [](auto& blocks) {
             // A reference to the list's own vector, so it stays good while items come and go. The
             // items "a b", "c", "d" lose the last one and get "e" at index 1, which leaves "a b",
             // "e", "c". The wrapped first item must keep its two lines.
             auto& items = as<ir::List>(as<ir::BlockQuote>(blocks[0]).blocks[0]).items;
             items.pop_back();
             items.insert(items.begin() + 1, { para("e") });
         },
            "> * a\n>   b\n> * e\n> * c\n" },
        { "numbers count on", "1) a\n2) b\n   c\n", [](auto& blocks) { as<ir::List>(blocks[0]).items.push_back({ para("d") }); }, "1) a\n2) b\n   c\n3) d\n" },
        { "days without a list", "12. a b\n14. c d\n\n15. e\n", [](auto& blocks) { as<ir::Para>(blocks[1]).c = words("14. c f"); }, "12. a b\n14. c f\n\n15. e\n" },
        { "a day behind other words", "12. a\n14. b c\n15. d\n\n17. e\nf\n", [](auto& blocks) { as<ir::Para>(blocks[1]).c = words("On 14. b c"); }, "12. a\n\nOn 14. b c\n\n15. d\n\n17. e\nf\n" },
        { "another day", "12. a\n14. b c\n15. d\n", [](auto& blocks) { as<ir::Para>(blocks[1]).c = words("13. b c"), blocks.pop_back(); }, "12. a\n\n13\\. b c\n" },
        { "a list right below a day", "12. a\n14. b\n\nc\n", [](auto& blocks) { blocks.insert(blocks.begin() + 2, { ir::List { true, 1, { { para("d") } } } }); }, "12. a\n14. b\n\n1) d\n\nc\n" },
        { "a list that comes below a day", "12. a\n14. b\n\nc\n\n4. d\n5. e\n", [](auto& blocks) { blocks.erase(blocks.begin() + 2); }, "12. a\n14. b\n\n4) d\n5) e\n" },
        { "an item alone", "4.  a\n\n    b\n\nc\n", [](auto& blocks) { as<ir::List>(blocks[0]).items[0].pop_back(); }, "4.\n   a\n\nc\n" },
        { "a list cut in two", "- a\n- b\n  c\n- d\n", [](auto& blocks) {
             auto& items = as<ir::List>(blocks[0]).items;
             // The last item has to be copied before pop_back destroys it. All work on items must
             // also be done before the first push_back on blocks, which may move the blocks and
             // leave the reference dangling.
             ir::List rest { .items = { items.back() } };
             items.pop_back();
             // Nothing in the text can show this empty paragraph, so the two lists end up next to
             // each other. With the same sign they would be read as one list again, hence the "+"
             // that is expected before "d".
             blocks.push_back(para(ir::Inlines {}));
             blocks.push_back({ rest });
         },
            "- a\n- b\n  c\n\n+ d\n" },
        { "the source of a quotation", "> a\n> b\n>\n> -- C\n", [](auto& blocks) { as<ir::BlockQuote>(blocks[0]).attribution = words("D"); }, "> a\n> b\n>\n> -- D\n" },
        { "the last paragraph of a quotation", "> a\n>\n> b\n\nc\n", [](auto& blocks) { as<ir::BlockQuote>(blocks[0]).blocks.pop_back(); }, "> a\n\nc\n" },
        { "headings in a quotation above a list", "> a\n>\n> — b\n\n- c\n", [](auto& blocks) { blocks[0] = { ir::BlockQuote { { { ir::Heading { .c = words("a") } }, { ir::Heading { .c = words("— b") } } } } }; }, "> # a\n>\n> # — b\n\n- c\n" },
        { "a new block behind an indented one", "a\n\n  b\n\nc\n", [](auto& blocks) { blocks.insert(blocks.begin() + 2, para("d")); }, "a\n\n  b\n\nd\n\nc\n" },
        { "one row of a table", "| a   | b |\n|-----|---|\n| 1   | 2 |\n| 3   | 4 |\n", [](auto& blocks) { as<ir::Para>(as<ir::Table>(blocks[0]).rows[1][0][0]).c = words("5"); }, "| a   | b |\n|-----|---|\n| 1   | 2 |\n| 5   | 4 |\n" },
        { "comments and definitions stay", "a\n\n<!-- x -->\n\nb [c]\n\n[c]: /d\n\ne\n", [](auto& blocks) { as<ir::Para>(blocks[0]).c = words("f"), blocks.pop_back(); }, "f\n\n<!-- x -->\n\nb [c]\n\n[c]: /d\n" },
        { "plain spaces behind abbreviations, where others tie them", "Mr. A\n\nMr.\u00A0B\n\nc\u00A0!\n", [](auto& blocks) { as<ir::Para>(blocks[0]).c = words("Mr.\u00A0A d"), as<ir::Para>(blocks[1]).c = words("Mr.\u00A0B e"); }, "Mr. A d\n\nMr.\u00A0B e\n\nc\u00A0!\n" },
        { "a line that only looks different", "*a*\\\n_b_ c\n", [](auto& blocks) { as<ir::Para>(blocks[0]).c.back() = str(" d"); }, "*a*\\\n_b_ d\n" },
        { "a new scene break", "a\n\n<!-- x -->\n\nb\n\nc\n", [](auto& blocks) { blocks.insert(blocks.begin() + 1, { ir::SceneBreak { "blank" } }); }, "a\n\n\nb\n\n<!-- x -->\n\nc\n" },
        { "a new one before another", "a\n\n<!-- x -->\n\nb\n\n\nc\n\nd_\n", [](auto& blocks) { blocks.insert(blocks.begin() + 1, { ir::SceneBreak { "blank" } }); }, "a\n\n\nb\n\n\nc\n\n<!-- x -->\n\nd_\n" },
        { "one that has gone", "a\n\n\n\nb\n", [](auto& blocks) { blocks.erase(blocks.begin() + 1); }, "a\n\nb\n" },
        { "one behind a definition that nobody refers to", "a\n\n[^1]: b\n\n\nc\n", [](auto& blocks) { blocks.erase(blocks.begin() + 1); }, "a\n\n[^1]: b\n\nc\n" },
        { "room that nobody sees stays with its empty paragraph", "> a\n\n\nb\n", [](auto& blocks) { blocks[1] = para(ir::Inlines {}), as<ir::Para>(blocks[2]).c = words("c"); }, "> a\n\n\nc\n" },
        { "and goes with it", "> a\n\n\nb\n", [](auto& blocks) { blocks.erase(blocks.begin() + 1); }, "> a\n\nb\n" },
        { "a comment that never closes hides nothing", "a\n\n<!-- b\n\nc\n", [](auto& blocks) { blocks.push_back(para({ str("d"), note("e") })); }, "a\n\n<!-- b\n\nc\n\nd[^1]\n\n[^1]: e\n" },
        { "an indented paragraph behind a new list", "a\n\n   b\n\n<!-- x -->\n\nc_\n", [](auto& blocks) { blocks[0] = { ir::List { .items = { { para("a") } } } }; }, "- a\n\nb\n\n<!-- x -->\n\nc_\n" },
        { "indented code behind a new list", "a\n\n    b\n\nc\n d\n", [](auto& blocks) { blocks.insert(blocks.begin() + 1, { ir::List { .items = { { para("e") } } } }); }, "a\n\n- e\n\n```\nb\n```\n\nc\n d\n" },
    };
    expect_edits(cases);
}

// No editor shows these, so they must not go when the words around them change.
TEST(Rewrite, KeepsWhatOnlyTheTextSays)
{
    // Makes an edit that replaces words in each run of text it visits, also inside links,
    // emphasis, table cells and notes. Choose old words that occur nowhere else in the case:
    // write("a", "b a c") is meant to hit both sides of the link and would change the link's words
    // too if they had an "a". The views are copied but not their characters, so pass literals.
    auto write = [](std::string_view old_words, std::string_view new_words) {
        return [=](ir::Blocks& blocks) {
            ir::visit_inlines(blocks, [&](ir::Inline& run) {
                if (auto* text = std::get_if<ir::Str>(&run.kind))
                    text->v = replace_all(text->v, old_words, new_words);
            });
        };
    };
    // Comments, link titles, tags and the like have to be found in the old text, as several edits
    // here replace all blocks by new ones that know nothing of them. Their place follows from the
    // words that are left. When "One two three<!-- x --> four." is split behind "One", the comment
    // stays behind "three" in the second paragraph; when "two" is taken out of "One two<!-- x -->
    // three four.", it moves to the end. It is dropped only together with its whole paragraph, as
    // in the case that calls pop_back.
    EditCase const cases[] = {
        { "a comment", "It was\nnight.<!-- which one? -->\n", write("night.", "night. Late."), "It was\nnight.<!-- which one? --> Late.\n" },
        { "a comment on lines of its own", "It was <!-- ask\nAnna --> *night*.\n", write("night", "late"), "It was <!-- ask\nAnna --> *late*.\n" },
        { "links by name, and their titles", "See [it][map] or [that](b \"B\").\n\n[map]: a \"A\"\n", write("See", "Look at"), "Look at [it][map] or [that](b \"B\").\n\n[map]: a \"A\"\n" },
        { "where a picture leads", "[![a](b)](c) d\n", write("d", "e"), "[![a](b)](c) e\n" },
        { "what stands behind a picture", "![a b](c){#fig:d .wide height=2in width=40%}\n\ne\n", [](auto& blocks) { as<ir::Image>(blocks[0]).caption = words("a f"), as<ir::Image>(blocks[0]).alt = "a f"; }, "![a f](c){#fig:d .wide height=2in width=40%}\n\ne\n" },
        { "also where it gets another width", "![a b](c){#fig:d .wide width=40%}\n", [](auto& blocks) { as<ir::Image>(blocks[0]).width = 50; }, "![a b](c){#fig:d .wide width=50%}\n" },
        { "and where it is moved", "![a](b){.wide width=40%}\n\nc\n", [](auto& blocks) { std::swap(blocks[0], blocks[1]); }, "c\n\n![a](b){.wide width=40%}\n" },
        { "in a line that is moved, without its comment", "a ![b](c){.icon} __d__\n\ne <!-- f --> g\n\nh\n", [](auto& blocks) { std::rotate(blocks.begin(), blocks.begin() + 2, blocks.end()); }, "h\n\na ![b](c){.icon} __d__\n\ne <!-- f --> g\n" },
        { "in a line", "a ![b](c){.icon width=1em} d\n", write("d", "e"), "a ![b](c){.icon width=1em} e\n" },
        { "the blanks in a file's name", "![a b](my map.png)\n", [](auto& blocks) { as<ir::Image>(blocks[0]).caption = words("a c"), as<ir::Image>(blocks[0]).alt = "a c"; }, "![a c](my map.png)\n" },
        { "a cell without a column", "a | b\n--|--\n1 | 2 | 3\n", write("1", "4"), "a | b\n--|--\n4 | 2 | 3\n" },
        { "joined to the paragraph before, with half of its words gone", "It was late.\n\nThe sea <!-- which? --> was rough and the wind blew cold.\n",
            [](auto& blocks) { blocks = { para("It was late.The sea was rough") }; }, "It was late.The sea<!-- which? --> was rough\n" },
        { "a comment in a quotation", "> It was <!-- really? -->\n> night.\n", write("night", "late"), "> It was <!-- really? -->\n> late.\n" },
        { "a comment in a note", "a[^1]\n\n[^1]: b <!-- page? --> c\n", write("c", "d"), "a[^1]\n\n[^1]: b <!-- page? --> d\n" },
        { "a paragraph that becomes a heading", "a <!-- b -->\nc\n", [](auto& blocks) { blocks = { { ir::Heading { .c = words("a c") } } }; }, "# a<!-- b --> c\n" },
        { "typed behind a comment at the end", "She left. <!-- date -->\n", [](auto& blocks) { blocks = { para("She left. Then") }; }, "She left. <!-- date -->Then\n" },
        { "and undone after the save", "She left. <!-- date -->Then\n", [](auto& blocks) { blocks = { para("She left.") }; }, "She left.<!-- date -->\n" },
        { "tags", "She <span lang=\"fr\">left</span>. <wbr>\n", [](auto& blocks) { blocks = { para("So she left. Then") }; }, "So she <span lang=\"fr\">left</span>. <wbr>Then\n" },
        { "two changes around a title", "a [left](u \"the title\") a\n", write("a", "b a c"), "b a c [left](u \"the title\") b a c\n" },
        { "its word is gone", "One two<!-- x --> three four.\n", [](auto& blocks) { blocks = { para("One three four.") }; }, "One three four.<!-- x -->\n" },
        { "a title is emptied", "# One <!-- x -->\n\na\n", [](auto& blocks) { as<ir::Heading>(blocks[0]).c.clear(); }, "# <!-- x -->\n\na\n" },
        { "a paragraph is split", "One two three<!-- x --> four.\n", [](auto& blocks) { blocks = { para("One"), para("two three four.") }; }, "One\n\ntwo three<!-- x --> four.\n" },
        { "two are joined", "One.\n\nTwo<!-- x --> three.\n", [](auto& blocks) { blocks = { para("One. Two three.") }; }, "One. Two<!-- x --> three.\n" },
        { "it goes with its whole paragraph", "One.\n\nTwo<!-- x --> three.\n", [](auto& blocks) { blocks.pop_back(); }, "One.\n" },
        { "a paragraph becomes code", "a<!-- x -->\n", [](auto& blocks) { blocks = { { ir::Code { "a\n" } } }; }, "```\na\n```\n\n<!-- x -->\n" },
        { "what code shows is no comment", "a `<!-- x -->` b\n", [](auto& blocks) { blocks = { para("a b") }; }, "a b\n" },
    };
    expect_edits(cases);
}

TEST(Rewrite, LeavesATextAloneThatOnlyPassedThroughTheEditor)
{
    // The files must be there: the results of reading are used without asking whether it worked.
    auto texts = std::vector { *files::read(FOLVANE_SOURCE "/tests/data/chapters/everything.md") };
    auto const paths = files::read_dir(FOLVANE_SOURCE "/tests/data/books/sherlock/manuscript");
    for (auto const& path : *paths)
        texts.push_back(*files::read(path));
    // The seeds are fixed, so each run covers the same 500 numbers, and the chapters are turned
    // into text first, as rewrite needs an old text to start from.
    for (std::uint32_t seed = 0; seed < 500; ++seed)
        texts.push_back(render::markdown::blocks_to_markdown(RandomChapter(seed).blocks()));
    // Nobody has changed a word, so not one byte may differ, even though rewrite gets the blocks
    // as through_editor returns them and not as read made them.
    for (auto const& text : texts)
        EXPECT_EQ(rewrite(text, through_editor(import::markdown::read(text))), text);
}

TEST(Rewrite, KeepsNotesUnderTheirLabels)
{
    // Read as three blocks that the cases pick by index: a quotation whose source has a note, a
    // picture with a note in its caption, and a wrapped paragraph that ends in a note. The labels
    // are words and a number on purpose: 2 is taken and 1 is free, so a new note has to become
    // [^1].
    constexpr std::string_view three = "> a\n>\n> — b[^source]\n\n![](c)[^2]\n\nd\ne[^last]\n\n[^source]: x\n[^2]: y\n[^last]: z\n";
    // Works only if the last block is a paragraph that ends in a note; otherwise std::get throws.
    // The return type is spelled out because plain deduction would return a copy, and edits to
    // that would be lost.
    auto last_note = [](ir::Blocks& blocks) -> ir::Note& { return std::get<ir::Note>(as<ir::Para>(blocks.back()).c.back().kind); };
    // Two references may share a label only as long as their notes say the same. In "a[^x] b[^x]"
    // each reference has a note of its own once read, so changing the last one to "z" leaves "y"
    // under [^x] and puts "z" under a new label, [^1]. The order of definitions is kept, with new
    // ones behind the old.
    EditCase const cases[] = {
        { "words beside them change", three, [](auto& blocks) { as<ir::Para>(blocks[2]).c.front() = str("f"); }, "> a\n>\n> — b[^source]\n\n![](c)[^2]\n\nf[^last]\n\n[^source]: x\n[^2]: y\n[^last]: z\n" },
        { "other words in a note", three, [&](auto& blocks) { last_note(blocks).blocks = { para("f"), para("g") }; }, "> a\n>\n> — b[^source]\n\n![](c)[^2]\n\nd\ne[^last]\n\n[^source]: x\n[^2]: y\n[^last]: f\n\n    g\n" },
        { "a new one takes the lowest free number", three, [](auto& blocks) { blocks.insert(blocks.begin(), para({ str("f"), note("g") })); }, "f[^1]\n\n> a\n>\n> — b[^source]\n\n![](c)[^2]\n\nd\ne[^last]\n\n[^source]: x\n[^2]: y\n[^last]: z\n[^1]: g\n" },
        { "the last reference has gone", three, [](auto& blocks) { blocks.erase(blocks.begin() + 1); }, "> a\n>\n> — b[^source]\n\nd\ne[^last]\n\n[^source]: x\n[^last]: z\n" },
        { "a paragraph moves with its note", "a\n\nb\n\nc[^x]\n\n[^x]: y\n", [](auto& blocks) { std::rotate(blocks.begin(), blocks.begin() + 2, blocks.end()); }, "c[^x]\n\na\n\nb\n\n[^x]: y\n" },
        { "one of two under a label changes", "a[^x] b[^x]\n\n[^x]: y\n", [&](auto& blocks) { last_note(blocks).blocks = { para("z") }; }, "a[^x] b[^1]\n\n[^x]: y\n[^1]: z\n" },
        { "the other one of two, in another paragraph", "a[^x]\n\nb[^x]\n\n[^x]: y\n", [](auto& blocks) { std::get<ir::Note>(as<ir::Para>(blocks[0]).c.back().kind).blocks = { para("z") }; }, "a[^1]\n\nb[^x]\n\n[^x]: y\n[^1]: z\n" },
        { "a note in a note keeps its words in the text", "a[^1]\n\n[^1]: b[^2]\n[^2]: c\n", [&](auto& blocks) { as<ir::Para>(last_note(blocks).blocks[0]).c.front() = str("d"); }, "a[^1]\n\n[^1]: d[^2]\n[^2]: c\n" },
    };
    expect_edits(cases);
    // The same chapter must also survive when it is written from its blocks alone, without the old
    // text to lean on.
    EXPECT_TRUE(comes_back(import::markdown::read(three)));

    // Both chapters count their notes from 1.
    constexpr std::string_view first = "a[^1]\nb\n\n[^1]: x\n", second = "c[^1]\n\n[^1]: y\n";
    // Each chapter is read by itself, so the blocks hold both notes, "x" and "y". In the joined
    // text [^1] is defined twice and cannot stand for both, so one of them needs a new label.
    auto joined = import::markdown::read(first);
    std::ranges::copy(import::markdown::read(second), std::back_inserter(joined));
    // The empty line between the chapters comes from the added "\n". The first chapter's note
    // becomes [^2], the second keeps [^1], and both definitions stay where they stood, one of them
    // in the middle of the text.
    EXPECT_EQ(rewrite(std::string(first) + "\n" + std::string(second), joined), "a[^2]\nb\n\n[^2]: x\n\nc[^1]\n\n[^1]: y\n");
}

// The lines that differ, without those before and behind them that are the same.
std::pair<std::string, std::string> difference(std::string_view before, std::string_view after)
{
    auto const old_lines = lines_of(before), new_lines = lines_of(after);
    // Stops at the first pair of lines that differ, or at the end of the shorter text.
    auto [old_start, new_start] = std::ranges::mismatch(old_lines, new_lines);
    auto old_end = old_lines.end(), new_end = new_lines.end();
    // Goes back from both ends, but not past the start found above, so that no line counts as both
    // front and back. For "a", "a" against a single "a", the front takes one line, the new side is
    // used up, and the result is "a" and "".
    while (old_end != old_start && new_end != new_start && old_end[-1] == new_end[-1])
        --old_end, --new_end;
    // Gives an empty string for a side that has no lines of its own, as when lines were only
    // added. Both sides are empty if the texts are equal.
    auto text = [](auto start, auto end) { return join({ start, end }, "\n"); };
    return { text(old_start, old_end), text(new_start, new_end) };
}

// Notes aside: two places may share one.
std::vector<ir::Para*> paragraphs_of(ir::Blocks& blocks)
{
    // Blocks are known by their address here, so nothing may be added to or taken from the chapter
    // between the two walks. The same holds for the pointers that are returned: they lead into the
    // caller's blocks and last only as long as those stay in place.
    std::set<ir::Block const*> in_notes;
    ir::visit_inlines(blocks, [&](ir::Inline& run) {
        if (auto note = std::get_if<ir::Note>(&run.kind))
            ir::visit_blocks(note->blocks, [&](ir::Block& block) { in_notes.insert(&block); });
    });
    std::vector<ir::Para*> paragraphs;
    ir::visit_blocks(blocks, [&](ir::Block& block) {
        if (auto paragraph = std::get_if<ir::Para>(&block.kind); paragraph && !in_notes.contains(&block))
            paragraphs.push_back(paragraph);
    });
    return paragraphs;
}

// Replaces one paragraph at a time, taking those at 0, step, 2 * step and so on, and expects the
// rest of the text to stay as it was.
void expect_paragraphs_change_alone(std::string const& path, std::size_t step)
{
    auto const text = *files::read(path);
    auto blocks = import::markdown::read(text);
    for (std::size_t at = 0; at < paragraphs_of(blocks).size(); at += step) {
        // A fresh copy for each round, so that changes do not add up. The copy has its paragraphs
        // in the same order, so the index counted in blocks finds the same one in changed.
        auto changed = blocks;
        paragraphs_of(changed)[at]->c = words("New words.");
        auto const result = rewrite(text, changed);
        auto const [before, after] = difference(text, result);
        EXPECT_TRUE(says_the_same(changed, import::markdown::read(result))) << path << ": " << before;
        // The old lines may be several, as a paragraph can be wrapped, but an empty line among
        // them would mean that the change has reached a neighbour. The new words must stand on a
        // single line.
        EXPECT_TRUE(!before.contains("\n\n") && !after.contains('\n') && after.contains("New words.")) << path << ":\n"
                                                                                                       << before << "\nhas become\n"
                                                                                                       << after;
    }
}

// A comment behind the first word of each paragraph, and at the end of every other one.
std::string with_comments(std::string const& text)
{
    // The lines are copied into strings because they are about to grow, while the views only point
    // into text.
    auto const views = lines_of(text);
    std::vector<std::string> lines(views.begin(), views.end());
    auto ends_in_one = false;
    // The sources give line numbers of the unchanged text. They stay right throughout the loop
    // because comments are put into lines that exist and no line is added. Only blocks at the top
    // are visited, not those inside lists or quotations.
    for (auto const& [block, source, notes] : import::markdown::read_with_sources(text).blocks) {
        auto& line = lines[source.lines.first];
        if (!std::holds_alternative<ir::Para>(block.kind) || !line.contains(' '))
            continue;
        // Goes in before the first space: "It was late" becomes "It<!-- who? --> was late". A
        // first line without a space has been skipped above.
        line.insert(line.find(' '), "<!-- who? -->");
        // The assignment is meant: it flips the flag, so the first, third and fifth paragraph that
        // got a comment get a second one. The end of the range is one past the last line, hence
        // the - 1.
        if ((ends_in_one = !ends_in_one))
            lines[source.lines.end - 1] += " <!-- when? -->";
    }
    return join(lines, "\n") + "\n";
}

TEST(Rewrite, ATypedWordIsAllThatChangesBesideComments)
{
    auto paths = files::read_dir(FOLVANE_SOURCE "/tests/data/books/sherlock/manuscript").value();
    paths.push_back(FOLVANE_SOURCE "/tests/data/chapters/everything.md");
    for (auto const& path : paths) {
        auto const text = with_comments(*files::read(path));
        for (auto const where : { 0, 1, 2 }) { // at the start, in the middle, at the end: of all paragraphs at once
            auto blocks = import::markdown::read(text);
            for (auto& block : blocks) {
                // Takes the last run for the end and the first run for the other two places. Other
                // blocks, and paragraphs where that run is a link or emphasis and not plain text,
                // stay unchanged.
                auto* paragraph = std::get_if<ir::Para>(&block.kind);
                auto* run = paragraph ? std::get_if<ir::Str>(where == 2 ? &paragraph->c.back().kind : &paragraph->c.front().kind) : nullptr;
                if (run && where == 2)
                    run->v += run->v.ends_with(' ') ? "Qux" : " Qux";
                else if (run)
                    run->v.insert(where == 0 ? 0 : run->v.find(' ', run->v.size() / 2) + 1, "Qux ");
            }
            auto const result = rewrite(text, blocks);
            EXPECT_TRUE(says_the_same(blocks, import::markdown::read(result))) << path;
            // The order matters: the word is first removed with the space behind it, then with the
            // one before it, and only then bare, as it stands after a run that already ended in a
            // space. Removing it bare first would leave the added spaces behind and show
            // differences that are none.
            auto const without_word = replace_all(replace_all(replace_all(result, "Qux ", ""), " Qux", ""), "Qux", "");
            auto const [before, after] = difference(replace_all(text, "\\:", ":"), replace_all(without_word, "\\:", ":")); // a colon is guarded only at the start
            // Both are empty when nothing but the word was added. The cut keeps the message of a
            // failure short.
            EXPECT_EQ(before.substr(0, 600), after.substr(0, 600)) << path << where;
        }
    }
}

TEST(Rewrite, ChangesOneParagraphAlone)
{
    // Of these files each 25th paragraph is changed, of everything.md each single one. Every
    // change means that the whole text is rewritten and read again.
    auto const paths = files::read_dir(FOLVANE_SOURCE "/tests/data/books/sherlock/manuscript");
    for (auto const& path : *paths)
        expect_paragraphs_change_alone(path.string(), 25);
    expect_paragraphs_change_alone(FOLVANE_SOURCE "/tests/data/chapters/everything.md", 1);
}

}
}
