#include "typst/compile.hpp"

#include "folvane/base/files.hpp"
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

}

TEST(Compile, SetsTheSampleBook)
{
    auto const document = compiled(sample("plain.typ"));
    ASSERT_EQ(document.pages.size(), 3u);
    EXPECT_TRUE(words_on(document.pages[1]).empty());
    EXPECT_EQ(document.info.title, "The Long Road");

    struct Case {
        std::size_t page;
        std::string_view words;
        double y, size;
    };
    constexpr Case cases[] = {
        { 1, "Contents", 126.63, 16.2 },
        { 1, "Part I", 165.35, 10.8 },
        { 1, "The Return", 181.12, 10.8 },
        { 1, "The Storm", 197.86, 10.8 },
        { 1, "1", 197.86, 10.8 },
        { 1, "i", 581.09, 9.18 },
        { 3, "One", 220.19, 11.34 },
        { 3, "The Storm", 247.83, 19.98 },
        { 3, "“W", 314.39, 10.8 },
        { 3, "Nobody answered.", 345.92, 10.8 },
        { 3, "See ", 361.69, 10.8 },
        { 3, "Notes", 392.93, 11.988 },
        { 3, "Hi", 424.76, 10.152 },
        { 3, "— A", 440.53, 10.152 },
        { 3, "Morning came.", 487.84, 10.8 },
        { 3, "1", 581.09, 9.18 },
    };
    for (auto const& [page, words, y, size] : cases) {
        auto const found = find(document.pages[page - 1], words);
        EXPECT_NEAR(found.y, y, 0.01) << words;
        EXPECT_NEAR(found.size, size, 0.001) << words;
    }

    std::string marks;
    for (auto const& found : find_marks(document.pages))
        if (found.mark->kind != MarkKind::Element || found.mark->label.starts_with("vn-"))
            marks += std::to_string(found.page) + " " + std::to_string(std::lround(found.at.y * 100)) + " "
                + (found.mark->kind == MarkKind::Element ? found.mark->label + " " + found.mark->value : found.mark->kind == MarkKind::Paragraph ? "paragraph"
                                                                                                                                                 : "next")
                + "\n";
    EXPECT_EQ(marks,
        "1 5400 vn-starts contents\n1 5400 vn-folio-at i\n1 5400 vn-opener contents\n1 5400 vn-ink \n"
        "3 5400 vn-starts the-storm\n3 5400 vn-folio-at 1\n3 5400 vn-opener the-storm\n"
        "3 30629 paragraph\n3 33782 next\n3 35359 next\n3 47974 paragraph\n");
}

}
