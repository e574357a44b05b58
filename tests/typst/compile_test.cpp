#include "typst/compile.hpp"

#include "base/files.hpp"
#include "base/number.hpp"
#include "tests/typst/page_words.hpp"
#include "tests/typst/small_world.hpp"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

namespace folvane::typst {

namespace {

WordRun find(Page const& page, std::string_view begin)
{
    for (auto const& word : words_on(page))
        if (word.text.starts_with(begin))
            return word;
    ADD_FAILURE() << "There is no “" << begin << "”.";
    return {};
}

std::string sample(std::string_view name) { return *files::read(std::string(FOLVANE_SOURCE "/tests/data/typst/") + std::string(name)); }

Document compiled(std::string source)
{
    auto document = compile(SmallWorld(std::move(source)));
    if (document)
        return *std::move(document);
    for (auto const& mistake : document.error())
        ADD_FAILURE() << mistake.span.begin << ": " << mistake.message;
    return {};
}

// “3 54 vn-starts the-storm”: page, height, name and value.
std::string marks_of(Document const& document)
{
    std::string marks;
    for (auto const& found : find_marks(document.pages)) {
        constexpr std::string_view kinds[] = { "", "paragraph", "next", "" }; // of other text nothing is told
        auto const name = found.mark->label.starts_with("vn-") ? found.mark->label : std::string(kinds[static_cast<std::size_t>(found.mark->kind)]);
        if (!name.empty())
            marks += std::to_string(found.page) + " " + shortest_decimal(std::round(found.at.y * 100) / 100) + " " + name
                + (found.mark->value.empty() ? "" : " " + found.mark->value) + "\n";
    }
    return marks;
}

}

// The same book with a dropped capital and without.
TEST(Compile, SetsTheSampleBook)
{
    auto const dropped = compiled(sample("sample.typ")), plain = compiled(sample("plain.typ"));
    struct Case {
        std::size_t page;
        std::string_view words;
        double size, y, plain_y; // 0: not there
    };
    constexpr Case cases[] = {
        { 1, "Contents", 16.2, 126.63, 126.63 },
        { 1, "Part I", 10.8, 165.35, 165.35 },
        { 1, "The Return", 10.8, 181.12, 181.12 },
        { 1, "The Storm", 10.8, 197.86, 197.86 },
        { 1, "1", 10.8, 197.86, 197.86 },
        { 1, "i", 9.18, 581.09, 581.09 },
        { 3, "One", 11.34, 220.19, 220.19 },
        { 3, "The Storm", 19.98, 247.83, 247.83 },
        { 3, "ell,” she said", 10.8, 314.39, 0 },
        { 3, "“Well", 10.8, 0, 314.39 },
        { 3, "stopped since", 10.8, 330.16, 0 },
        { 3, "Nobody answered.", 10.8, 345.92, 345.92 },
        { 3, "See ", 10.8, 361.69, 361.69 },
        { 3, "Notes", 11.988, 392.93, 392.93 },
        { 3, "Hi", 10.152, 424.76, 424.76 },
        { 3, "— A", 10.152, 440.53, 440.53 },
        { 3, "Morning came.", 10.8, 487.84, 487.84 },
        { 3, "Nobody ever did.", 9.18, 555.71, 0 },
    };
    for (auto const* document : { &dropped, &plain }) {
        ASSERT_EQ(document->pages.size(), 3u);
        EXPECT_TRUE(words_on(document->pages[1]).empty());
        EXPECT_EQ(words_on(document->pages[2]).back().text, "1");
        EXPECT_NEAR(words_on(document->pages[2]).back().y, 581.09, 0.01);
        EXPECT_EQ(document->info.title, "The Long Road");
        for (auto const& [page, words, size, y, plain_y] : cases) {
            auto const expected = document == &plain ? plain_y : y;
            if (expected == 0)
                continue;
            auto const found = find(document->pages[page - 1], words);
            EXPECT_NEAR(found.y, expected, 0.01) << words;
            EXPECT_NEAR(found.size, size, 0.001) << words;
        }
    }

    auto const capital = find(dropped.pages[2], "“W");
    EXPECT_NEAR(capital.size, 54.33, 0.01);
    EXPECT_NEAR(capital.y, 345.44, 0.01) << "its ink reaches half a point lower, to the line beside it";

    EXPECT_EQ(marks_of(plain),
        "1 54 vn-starts contents\n1 54 vn-folio-at i\n1 54 vn-opener contents\n1 54 vn-ink\n"
        "3 54 vn-starts the-storm\n3 54 vn-folio-at 1\n3 54 vn-opener the-storm\n"
        "3 306.29 paragraph\n3 337.82 next\n3 353.59 next\n3 479.74 paragraph\n");
    EXPECT_EQ(marks_of(dropped).substr(marks_of(dropped).find("3 306.29")), "3 306.29 paragraph\n3 337.82 next\n3 353.59 next\n3 479.74 paragraph\n3 548.82 vn-foot\n") << "the second paragraph goes on beside the capital";
}

// Notes at the back come from one piece of code that asks for all of them and begins a page of its own.
TEST(Compile, GathersNotesAtTheBack)
{
    auto const document = compiled(sample("plain.typ") + R"(
#let vn-endnote(body) = {
  counter("vn-note").step()
  context super(str(counter("vn-note").get().first()))
  [#metadata(body)<vn-note>]
}
#(text("It rained.") + vn-endnote[#(text("It did."))] + vn-endnote[#(text("And how."))])

#context {
  let notes = query(<vn-note>)
  vn-recto-break()
  [#metadata(none) <vn-opener>]
  for (n, note) in notes.enumerate() { block(above: 0.8em, below: 0.8em)[#super(str(n + 1))#h(0.4em)#note.value] }
}
)");
    ASSERT_EQ(document.pages.size(), 5u);
    EXPECT_TRUE(words_on(document.pages[3]).empty());
    std::string notes;
    for (auto const& word : words_on(document.pages[4]))
        notes += word.text + "|";
    EXPECT_EQ(notes, "1|It did.|2|And how.|3|");
}

// Two pieces of one book, compiled apart: their pages join by standing in one list.
TEST(Compile, SetsBooksInPieces)
{
    constexpr std::string_view head = R"(#set page(width: 200pt, height: 150pt, margin: 20pt, footer: context align(center, numbering("1", ..counter(page).at(here()))))
)";
    auto const text = R"(
#metadata("part") <vn-starts>
#link(<vn-starts>)[A link] and a note#footnote[below].
#figure(rect(width: 20pt, height: 10pt), caption: [A])
)";
    auto pages = compiled(std::string(head) + text).pages;
    auto const second = compiled(std::string(head) + R"(#pagebreak(to: "even", weak: true)
#counter(page).update(12)
#counter(footnote).update(7)
#counter(figure.where(kind: image)).update(3)
)" + text)
                            .pages;
    ASSERT_EQ(second.size(), 2u);
    pages.push_back(second[1]);

    auto const words = [&](std::size_t page) {
        std::string text;
        for (auto const& word : words_on(pages[page]))
            text += word.text + "|";
        return text;
    };
    EXPECT_EQ(words(0), "A link and a note1.|Figure 1: A|1|below|1|");
    EXPECT_EQ(words(1), "A link and a note8.|Figure 4: A|8|below|12|");
    EXPECT_EQ(pages[1].number, 12u);

    std::vector<Location> starts;
    for (auto const& found : find_marks(pages))
        if (found.mark->label == "vn-starts")
            starts.push_back(found.mark->location);
    ASSERT_EQ(starts.size(), 2u);
    EXPECT_NE(starts[0].source, starts[1].source) << "so links stay in their own piece";
}

}
