/*
 * Turns books built in memory into Typst source with generate, compiles that with
 * pdf::compile_book and measures the pages that come out. The checks on layout read
 * typst::words_on, whose runs carry text, place and size, so they hold the printed result and not
 * the wording of the source. The Styles suite runs once for each built-in theme. The other tests
 * pick a theme, or a design made from a few settings, that brings out one rule.
 */
#include "base/unicode.hpp"
#include "folvane/render/pdf.hpp"
#include "tests/typst/page_words.hpp"
#include "tests/typst_gen/small_books.hpp"
#include "tests/typst_gen/whole_book.hpp"
#include "typst/svg.hpp"

#include <array>
#include <cmath>
#include <gmock/gmock.h>
#include <set>

namespace folvane::render::typst_gen {
namespace {

std::filesystem::path const data = FOLVANE_SOURCE "/tests/data/typst";

class Styles : public testing::TestWithParam<std::string> { };

TEST_P(Styles, SetTheWholeBook)
{
    auto const design = theme::load(GetParam());
    ASSERT_TRUE(design);
    // The last book is filled with characters that mean something in Typst: a quote and a bracket
    // that would end a string and a content block, a call, a label, a comment and a math sign. If
    // one of them got out of its string, the source could fail to compile.
    for (auto const& book : { whole_book(), hebrew_book(), whole_book_of("\"] #x() \\ <a> // {} $*_") }) {
        auto const document = pdf::compile_book(generate({ book, *design, data, data }), data, data, "test");
        EXPECT_TRUE(document) << full_text(document.error());
    }
}

TEST_P(Styles, KeepTheGridAndTheSpaceBetweenStanzas)
{
    auto const design = theme::load(GetParam()).value();
    ir::Block const stanza { ir::Verse { { { str("Stanza") } } } };
    ir::Table const table { .header = { { para("Cell") } }, .rows = { { { para("Cell") } }, { { para("Cell") } } } };
    auto captioned = table;
    captioned.caption = { { str("Tides") } };
    // The two stanzas stand side by side to measure the space between them. Each block that
    // follows gets a paragraph "On" after it, so a block whose height isn't a whole number of
    // lines shows up in the paragraph below, even where its own words, like "Cell", aren't
    // measured.
    ir::Blocks blocks { stanza, stanza };
    for (ir::Block const& block : ir::Blocks { { table }, { captioned }, { ir::Code { "On\nOn" } }, { ir::SceneBreak {} },
             { ir::BlockQuote { { para("On"), { ir::Verse { { { str("On") } } } } }, { { str("On") } } } },
             { ir::Aside { .title = { { str("On") } }, .blocks = { para("On") } } },
             { ir::Messages { { { "A", { str("On") } }, { "B", { str("On") } } } } } })
        blocks.insert(blocks.end(), { block, para("On") });
    auto const book = book_of({ { .id = "one", .blocks = std::move(blocks) } });
    auto const document = pdf::compile_book(generate({ book, design, data, data }), data, data, "test").value();

    // Heights are divided by the line step of the design, so they count lines and one tolerance
    // serves all styles. Two one-line stanzas with an empty line between them are then 2 apart.
    std::vector<double> stanzas, lines;
    for (auto const& page : document.pages)
        for (auto const& run : typst::words_on(page))
            if (run.text == "Stanza" || run.text == "On")
                (run.text == "On" ? lines : stanzas).push_back(run.y / pdf::line_step(design));
    ASSERT_EQ(stanzas.size(), 2u);
    EXPECT_NEAR(stanzas[1] - stanzas[0], 2, 0.001);
    // The blocks hold "On" sixteen times: seven paragraphs after them, two lines of code, three in
    // the quotation, two in the aside and two messages. The bound lets a style set two of them in
    // another form, but keeps the loop below from passing on too few lines.
    EXPECT_GE(lines.size(), 14u);
    for (auto const line : lines)
        EXPECT_NEAR(std::remainder(line - stanzas[0], 1), 0, 0.001);
}

// GoogleTest takes no hyphen in the name of a parameter.
INSTANTIATE_TEST_SUITE_P(All, Styles, testing::ValuesIn(theme::builtin_names()), [](auto const& style) { return replace_all(style.param, "-", "_"); });

// Each line of type with its place, so that two pages compare as text.
std::string written(typst::Page const& page)
{
    // Places are rounded to whole units, so tiny differences in floating point don't count: "On"
    // at 72.3 and 100.6 becomes "72 101 On".
    std::string lines;
    for (auto const& run : typst::words_on(page))
        lines += std::to_string(std::lround(run.x)) + " " + std::to_string(std::lround(run.y)) + " " + run.text + "\n";
    return lines;
}

TEST(RunningHeads, KeepToOneLine)
{
    std::string title = "Concerning the Voyage to the Islands and All That Befell the Company upon Them and after Their Return";
    for (auto words = 0; words < 3000; ++words) // trying every length of it would take minutes
        title += " Home";
    auto const book = book_of({ { .id = "one", .title = title, .blocks = { para("On the first page."), { ir::PageBreak {} }, para("On the second.") } } });
    auto const document = pdf::compile_book(generate({ book, design_of("page.running_head = 'chapter'"), data, data }), data, data, "test");
    ASSERT_TRUE(document);
    // Runs above 54 belong to the head. The bar after each of them makes a second line or a second
    // run visible, so the expected text, with its one bar at the end, also proves that the head is
    // a single run.
    std::string head;
    for (auto const& run : typst::words_on(document->pages.back()))
        head += run.y < 54 ? run.text + "|" : "";
    EXPECT_EQ(head, "Concerning the Voyage to the Islands and All That Befell the …|");
}

TEST(Titles, HaveTheCapitalsOfTheirLanguage)
{
    struct Case {
        std::string language, title, capitals;
    };
    for (auto const& [language, title, capitals] : { Case { "tr", "Gizli Işık", "GİZLİ IŞIK" }, { "de", "Im Licht", "IM LICHT" }, { "el", "Έλλη", "ΕΛΛΗ" } }) {
        auto book = book_of({ { .id = "one", .title = title, .blocks = { para("On."), { ir::PageBreak {} }, para("On.") } } });
        book.meta.language = language;
        auto const document = pdf::compile_book(generate({ book, theme::load("noir").value(), data, data }), data, data, "test").value();
        for (auto const& page : { document.pages.front(), document.pages.back() }) // the opening and a running head
            EXPECT_THAT(typst::words_on(page), testing::Contains(testing::Field(&typst::WordRun::text, capitals)));
    }
}

TEST(PageNumbers, AreMissingBelowAnEpigraph)
{
    auto const book = book_of({ { .id = "one", .kind = ir::SectionKind::Epigraph, .blocks = { para("The sea has no pity.") } }, { .id = "two", .kind = ir::SectionKind::Foreword, .blocks = { para("It has no hat.") } } });
    auto const document = pdf::compile_book(generate({ book, design_of(""), data, data }), data, data, "test").value();
    // Takes the lowest word of each page, which is the page number where there is one. Empty pages
    // are left out, since std::ranges::max needs at least one element. The foreword's "iii" shows
    // that two pages count before it, though no number is printed below the epigraph.
    std::vector<std::string> last_words;
    for (auto const& page : document.pages) {
        if (auto const words = typst::words_on(page); !words.empty())
            last_words.push_back(std::ranges::max(words, {}, &typst::WordRun::y).text);
    }
    EXPECT_THAT(last_words, testing::ElementsAre(testing::HasSubstr("pity"), "iii"));
}

TEST(RaisedCapitals, AreSmallerWhereATailWouldTouchTheNextLine)
{
    auto const size_of = [](std::string const& letter) {
        auto const book = book_of({ { .id = "one", .blocks = { para(letter + "uite so, she said.", "first") } } });
        auto const document = pdf::compile_book(generate({ book, theme::load("folio").value(), data, data }), data, data, "test").value();
        // The raised capital is the largest type on the page, so the greatest size is its size.
        return std::ranges::max(typst::words_on(document.pages.back()), {}, &typst::WordRun::size).size;
    };
    EXPECT_EQ(size_of("O"), size_of("H"));
    // With an H of size 40, the Q must come out below 38 and above 24: clearly smaller, but still
    // a raised capital.
    EXPECT_LT(size_of("Q"), 0.95 * size_of("H"));
    EXPECT_GT(size_of("Q"), 0.6 * size_of("H"));
}

TEST(DropCapitals, AreAsHighAsTheirParagraphWhereNoOtherStandsBesideThem)
{
    // Gives the largest size on the last page, which is that of the capital if there is one. The
    // verse after the paragraph is what would come to stand beside a capital taller than its
    // paragraph.
    auto const size_below = [](std::string const& text) {
        auto const book = book_of({ { .id = "one", .blocks = { para(text, "first"), { ir::Verse { { { str("Who’s there?") } } } } } } });
        auto const document = pdf::compile_book(generate({ book, theme::load("athenaeum").value(), data, data }), data, data, "test").value();
        return std::ranges::max(typst::words_on(document.pages.back()), {}, &typst::WordRun::size).size;
    };
    std::string const line = "Francisco at his post; enter to him Bernardo. ";
    // The text is repeated once, twice, four times and seven times, whatever the names say. One
    // copy must leave nothing larger than 10.8, two must give more than twice that, four more
    // again, and seven no more than four, so the capital has a greatest height.
    auto const [one, two, three, six] = std::array { size_below(line), size_below(line + line), size_below(line + line + line + line), size_below(line + line + line + line + line + line + line) };
    EXPECT_NEAR(one, 10.8, 0.001);
    EXPECT_GT(two, 2 * one);
    EXPECT_GT(three, 1.3 * two);
    EXPECT_EQ(six, three);
}

TEST(Conversations, KeepTheSpeakerWithThePicture)
{
    auto const design = design_of("");
    ir::Block const messages { ir::Messages { { { "Anna", { { ir::InlineImage { "figs/map.png", "" } } } } } } };
    ir::Blocks blocks;
    std::set<std::size_t> pages;
    std::set<long> beginnings;
    while (pages.size() < 2) { // from one paragraph above it to more than a page of them
        blocks.push_back(para("It rained."));
        // A copy, so that only the rain adds up from round to round: the third has three such
        // paragraphs, the conversation and forty more. The rounds end once the name has been seen
        // on two different pages, which takes in the places near the foot where name and picture
        // could part.
        auto text = blocks;
        text.push_back(messages);
        text.insert(text.end(), 40, para("It cleared up."));
        auto const document = pdf::compile_book(generate({ book_of({ { .id = "one", .title = "One", .blocks = std::move(text) } }), design, data, data }), data, data, "test").value();
        auto const names_anna = [](typst::Page const& page) { return std::ranges::any_of(typst::words_on(page), [](auto const& run) { return lower_case(run.text) == "anna"; }); };
        auto const page = std::ranges::find_if(document.pages, names_anna);
        ASSERT_NE(page, document.pages.end());
        EXPECT_THAT(typst::draw_svg(*page), testing::HasSubstr("<image")) << blocks.size();
        pages.insert(static_cast<std::size_t>(page - document.pages.begin()));
        auto const words = typst::words_on(document.pages[0]);
        auto const rain = std::ranges::find_if(words, [](auto const& run) { return run.text.contains("rained"); });
        ASSERT_NE(rain, words.end());
        beginnings.insert(std::lround(rain->y));
    }
    EXPECT_THAT(beginnings, testing::SizeIs(1)) << "no chapter begins lower for the room that a picture leaves";
}

TEST(Pieces, LookLikeTheWholeBook)
{
    auto chapter = [](std::string id) {
        ir::Inline const note { ir::Note { { para("As " + id + " said.") } } };
        return ir::Section { .id = id, .title = "Chapter " + id, .blocks = {
                                                                     { ir::Image { .src = "figs/map.png", .label = "map-" + id, .caption = { { str("The map") } } } },
                                                                     { ir::Para { .c = { str("It rained."), note, str(" See "), { ir::Link { "#map-" + id, {} } }, str(".") } } },
                                                                 } };
    };
    auto const book = book_of({ { .id = "preface", .kind = ir::SectionKind::Preface }, chapter("one"), chapter("two"), chapter("three") });
    struct Case {
        std::string_view toml;
        std::uint64_t first_page; // of the second piece; the first chapter takes one page
        std::size_t empty_sheets; // at its start, so that an even page is a left one
    };
    // The index of the piece's first page in the whole book is front_pages + first_page - 1. For
    // the first case that is 2 + 3 - 1 = 4. For the last it is 3, which is compared with page 1 of
    // the piece, because an empty sheet comes first there.
    constexpr Case cases[] = {
        { "", 3, 0 },
        { "page.notes = 'end'", 3, 0 },
        { "page.numbering_starts = 'cover'", 3, 0 },
        { "chapter.starts_on = 'any'", 2, 1 },
    };
    for (auto const& [toml, first_page, empty_sheets] : cases) {
        auto const design = design_of(toml);
        TypstContext context(book, design, data, data);
        // The whole book must be generated before the fields below are set, since the same context
        // then makes the piece. Both get the same design, so a difference can only come from how
        // the piece takes up the counts of pages, notes and figures.
        auto const whole = pdf::compile_book(generate(context), data, data, "whole");
        context.piece = { "three", "two" };
        context.first_page = first_page;
        context.front_pages = 2;
        auto const piece = pdf::compile_book(generate(context), data, data, "piece");
        ASSERT_TRUE(whole && piece);

        auto const begin = context.front_pages + first_page - 1;
        // Stops here if the lengths differ, as the loop uses the pages of the whole to index those
        // of the piece.
        ASSERT_EQ(whole->pages.size() - begin, piece->pages.size() - empty_sheets) << toml;
        for (auto page = begin; page < whole->pages.size(); ++page)
            EXPECT_EQ(written(piece->pages[page - begin + empty_sheets]), written(whole->pages[page])) << toml;
    }
}

}
}
