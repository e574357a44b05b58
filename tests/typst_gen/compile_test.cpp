#include "folvane/render/pdf.hpp"
#include "tests/typst/page_words.hpp"
#include "tests/typst_gen/small_books.hpp"
#include "tests/typst_gen/whole_book.hpp"

#include <cmath>

namespace folvane::render::typst_gen {
namespace {

std::filesystem::path const data = FOLVANE_SOURCE "/tests/data/typst";

class Styles : public testing::TestWithParam<std::string> { };

TEST_P(Styles, SetTheWholeBook)
{
    auto const theme = theme::load(GetParam());
    ASSERT_TRUE(theme);
    for (auto const& book : { whole_book(), hebrew_book(), whole_book_of("\"] #x() \\ <a> // {} $*_") }) {
        auto const document = pdf::compile_book(generate({ book, *theme, data, data }), data, data, "test");
        EXPECT_TRUE(document) << full_text(document.error());
    }
}

INSTANTIATE_TEST_SUITE_P(All, Styles, testing::ValuesIn(theme::builtin_names()), [](auto const& style) { return replace_all(style.param, "-", "_"); });

// Each line of type with its place, so that two pages compare as text.
std::string written(typst::Page const& page)
{
    std::string lines;
    for (auto const& run : typst::words_on(page))
        lines += std::to_string(std::lround(run.x)) + " " + std::to_string(std::lround(run.y)) + " " + run.text + "\n";
    return lines;
}

TEST(RunningHeads, KeepToOneLine)
{
    auto const title = "Concerning the Voyage to the Islands and All That Befell the Company upon Them and after Their Return";
    auto const book = book_of({ { .id = "one", .title = title, .blocks = { para("On the first page."), { ir::PageBreak {} }, para("On the second.") } } });
    auto const document = pdf::compile_book(generate({ book, design("page.running_head = 'chapter'"), data, data }), data, data, "test");
    ASSERT_TRUE(document);
    std::string head;
    for (auto const& run : typst::words_on(document->pages.back()))
        head += run.y < 54 ? run.text + "|" : "";
    EXPECT_EQ(head, "Concerning the Voyage to the Islands and All That Befell the …|");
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
    auto const book = book_of({ { .id = "preface", .kind = "preface" }, chapter("one"), chapter("two"), chapter("three") });
    struct Case {
        std::string_view toml;
        std::uint64_t first_page; // of the second piece; the first chapter takes one page
        std::size_t empty_sheets; // at its start, so that an even page is a left one
    };
    constexpr Case cases[] = {
        { "", 3, 0 },
        { "page.notes = 'end'", 3, 0 },
        { "page.numbering_starts = 'cover'", 3, 0 },
        { "chapter.starts_on = 'any'", 2, 1 },
    };
    for (auto const& [toml, first_page, empty_sheets] : cases) {
        auto const theme = design(toml);
        TypstContext context(book, theme, data, data);
        auto const whole = pdf::compile_book(generate(context), data, data, "whole");
        context.piece = { "three", "two" };
        context.first_page = first_page;
        context.front_pages = 2;
        auto const piece = pdf::compile_book(generate(context), data, data, "piece");
        ASSERT_TRUE(whole && piece);

        auto const begin = context.front_pages + first_page - 1;
        ASSERT_EQ(whole->pages.size() - begin, piece->pages.size() - empty_sheets) << toml;
        for (auto page = begin; page < whole->pages.size(); ++page)
            EXPECT_EQ(written(piece->pages[page - begin + empty_sheets]), written(whole->pages[page])) << toml;
    }
}

}
}
