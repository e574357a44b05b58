/*
 * Checks the Typst code that runs of text turn into, by comparing it with expected strings. Each
 * small input goes through the whole generator as a chapter or a book, and the helpers of
 * small_books.hpp cut the wanted piece out of the result. The first test covers styles, notes and
 * link targets, the second the words and labels of references inside a book.
 */
#include "tests/typst_gen/small_books.hpp"

#include <gmock/gmock.h>

namespace folvane::render::typst_gen {
namespace {

std::string inlines_source(ir::Inlines inlines, std::string_view toml = "")
{
    // The paragraph comes out bare here, as one code expression; one wrapped in #par would be cut
    // in the wrong places. Three characters go in all, two in front and one behind.
    auto const source = blocks_source({ { ir::Para { .c = std::move(inlines) } } }, toml);
    return source.substr(2, source.size() - 3); // without "#(" and ")"
}

ir::Inline link(std::string target, ir::Inlines words = {}) { return { ir::Link { std::move(target), std::move(words) } }; }

TEST(Inlines, BecomeCode)
{
    struct Case {
        ir::Inlines inlines;
        std::string_view source;
    };
    // Notes count as neighbours across nesting: the one that ends the emphasis and the one behind
    // it get a raised comma, or their numbers would read as one. Content that vanishes, such as a
    // missing picture, leaves text(""), so the function around it still has an argument. A refused
    // link target keeps its words.
    Case const cases[] = {
        { { str("One "), { ir::Emph { { str("two") } } } }, R"(text("One ") + emph(text("two")))" },
        { { { ir::Emph { { { ir::Strong { { str("a") } } }, str("b") } } } }, R"(emph(strong(text("a")) + text("b")))" },
        { { str("a"), { ir::Break {} }, str("b") }, R"(text("a") + linebreak() + text("b"))" },
        { { { ir::SmallCaps { { str("a") } } }, { ir::Underline { { str("b") } } }, { ir::Strike { { str("c") } } } }, R"(smallcaps(text("a")) + underline(text("b")) + strike(text("c")))" },
        { { { ir::Sup { { str("a") } } }, { ir::Sub {} } }, R"(super(text("a")) + sub(text("")))" },
        { { { ir::Mono { { { ir::Emph { { str("x") } } } } } } }, R"(raw("x"))" },
        { { { ir::Mono { { str("x"), { ir::Note { { para("n") } } } } } } }, R"(raw("x") + footnote[#(text("n"))])" },
        { { { ir::Emph { { str("a"), { ir::Note {} } } } }, { ir::Note {} } }, R"(emph(text("a") + footnote[]) + super(",") + footnote[])" },
        { {}, R"(text(""))" },
        { { { ir::Emph { { { ir::InlineImage { "figs/none.png", "" } } } } }, str("a") }, R"(emph(text("")) + text("a"))" },
        { { str("a"), { ir::InlineImage { "figs/map.png", "" } } }, R"(text("a") + box(image("/figs/map.png", height: 1em)))" },
        { { { ir::Note { { para("one"), para("two") } } } }, "footnote[#(text(\"one\"))\n\n#(text(\"two\"))]" },

        { { link("https://example.org", { str("site") }) }, R"(link("https://example.org")[#(text("site"))])" },
        { { link("https://example.org") }, R"(link("https://example.org")[#("https://example.org")])" },
        { { link("javascript:x()", { str("site") }) }, R"([#(text("site"))])" },
        { { link("   ", { str("site") }) }, R"([#(text("site"))])" },
        { { link("#top", { str("up") }) }, R"(link("#top")[#(text("up"))])" },
    };
    for (auto const& [inlines, source] : cases)
        EXPECT_EQ(inlines_source(inlines), source);
    EXPECT_EQ(inlines_source({ { ir::Note { { para("n") } } } }, "page.notes = 'end'"), R"(vn-endnote[#(text("n"))])");
    EXPECT_THAT(inlines_source({ { ir::Note { { { ir::BlockQuote { { para("n") } } } } } } }), testing::StartsWith("footnote[#block(width: 100%, above: 1.2em, ")) << "notes have no grid";
}

TEST(Inlines, ReferToWhatIsPrinted)
{
    auto figure = [](std::string picture, std::string id) { return ir::Block { ir::Image { .src = picture, .label = id, .caption = { { str("The " + id) } } } }; };
    // Figures are numbered in print order, not in the order of this list: the preface stands third
    // but holds Figure 1, and the map in ch-2 is Figure 2.
    auto book = book_of({
        { .id = "ebook-only", .in_print = false, .blocks = { figure("figs/map.png", "cover") } },
        { .id = "ch-2", .title = "The Storm", .blocks = { figure("figs/none.png", "lost"), { ir::Written { { figure("figs/map.png", "map") } } } } },
        { .id = "preface", .kind = ir::SectionKind::Preface, .blocks = { figure("figs/map.png", "first") } },
        { .id = "a>b", .title = "Odd", .blocks = { { ir::Table { .caption = { { str("Ships") } }, .id = "ships" } } } },
        { .id = "vn-starts", .title = "A mark" },
        { .id = "last", .title = "Last" },
    });
    auto reference = [&](std::string id) {
        // The link has no words, so the generator must choose them. Each call replaces the blocks
        // of the last section, the one that section_source reads.
        book.sections.back().blocks = { { ir::Para { .c = { link("#" + id) } } } };
        return between(section_source(book), "#v(1.6em)\n]\n", "\n");
    };
    EXPECT_EQ(reference("ch-2"), R"(#(link(<ch-2>)[#("The Storm")]))");
    EXPECT_EQ(reference("first"), R"(#(link(<first>)[#("Figure 1")]))") << "front matter is printed first";
    EXPECT_EQ(reference("map"), R"(#(link(<map>)[#("Figure 2")]))") << "a missing picture has no number";
    EXPECT_EQ(reference("lost"), R"(#(link(<lost>)[#("The lost")]))");
    EXPECT_EQ(reference("cover"), R"(#(link(<cover>)[#("The cover")]))");
    EXPECT_EQ(reference("ships"), R"(#(link(<ships>)[#("Table 1")]))");
    // A > would end a label written as <...>, so this one goes through label().
    EXPECT_EQ(reference("a>b"), R"t(#(link(label("a>b"))[#("Odd")]))t");
    EXPECT_NE(source_of(book).find("#metadata(none) #label(\"a>b\")\n"), std::string::npos) << "the target has the same name";
    // The generator marks the start of sections with <vn-starts>, so a section of that name gets a
    // prefix.
    EXPECT_EQ(reference("vn-starts"), R"(#(link(<book.vn-starts>)[#("A mark")]))") << "no mark of the program";

    // Changes the shared book for good, so the English checks must come first.
    book.meta.language = "de";
    EXPECT_EQ(reference("ships"), R"(#(link(<ships>)[#("Tabelle 1")]))");
    EXPECT_NE(source_of(book).find("caption: [#(text(\"The map\"))], supplement: \"Abbildung\") <map>"), std::string::npos);
}

}
}
