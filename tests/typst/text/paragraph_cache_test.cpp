/*
 * Checks that broken paragraphs are kept and handed out again for equal input, forgotten after
 * enough compiles without use, and shared safely by threads. The proof is the identity of the
 * returned object, as equal lines alone could also have been computed twice.
 */
#include "tests/typst/small_world.hpp"
#include "tests/typst/text/sample_book.hpp"

#include <gtest/gtest.h>

#include <thread>

namespace folvane::typst {

namespace {

Paragraph paragraph(Caches& caches, std::string text, double size = 10)
{
    // Makes a new string object on every call, so a match can only come from the words and the
    // style.
    return { .pieces = { TextPiece { std::make_shared<std::string const>(std::move(text)), caches.text_styles.shared({ .size = size }) } } };
}

}

TEST(ParagraphCache, GivesEqualParagraphsTheSameLines)
{
    Caches caches;
    SmallWorld const world;
    auto const first = break_paragraph(paragraph(caches, "Nobody answered."), 100, world, caches);
    EXPECT_EQ(break_paragraph(paragraph(caches, "Nobody answered."), 100, world, caches), first) << "another text object, the same words";

    auto indented = paragraph(caches, "Nobody answered.");
    indented.first_line_indent = 5;
    // Each differs from the first in one respect: words, size or indent.
    for (auto const& other : { paragraph(caches, "Nobody answers."), paragraph(caches, "Nobody answered.", 11), indented })
        EXPECT_NE(break_paragraph(other, 100, world, caches), first);
    EXPECT_NE(break_paragraph(paragraph(caches, "Nobody answered."), 101, world, caches), first);
}

TEST(ParagraphCache, DropsWhatEightSettingsOfTheBookDidNotUse)
{
    Caches caches;
    SmallWorld const world;
    // Weak pointers watch the results without keeping them alive, so the cache alone decides how
    // long they last.
    std::weak_ptr<BrokenParagraph const> const used = break_paragraph(paragraph(caches, "used"), 100, world, caches);
    std::weak_ptr<BrokenParagraph const> const unused = break_paragraph(paragraph(caches, "unused"), 100, world, caches);
    for (int compile = 0; compile < 8; ++compile) {
        caches.paragraphs.begin_compile(1000);
        break_paragraph(paragraph(caches, "used"), 100, world, caches);
    }
    // Fifty chapters of 10 add up to 500, half a compile of the whole book, so they must not push
    // anything out. The next full compile does, but "used" was asked for in the eighth round and
    // stays.
    for (int chapter = 0; chapter < 50; ++chapter)
        caches.paragraphs.begin_compile(10);
    EXPECT_FALSE(unused.expired()) << "chapters set alone count for their length";
    caches.paragraphs.begin_compile(1000);
    EXPECT_TRUE(unused.expired());
    EXPECT_FALSE(used.expired());
}

TEST(ParagraphCache, ServesManyThreads)
{
    Caches caches;
    SmallWorld const world;
    auto const paragraphs = book_paragraphs(caches.text_styles, book_style());
    std::array<std::vector<std::shared_ptr<BrokenParagraph const>>, 8> broken;
    {
        // Leaving this block joins the threads, so the results are complete before they are
        // compared. Each thread fills a vector of its own and needs no lock for it.
        std::vector<std::jthread> threads;
        for (auto& lines : broken)
            threads.emplace_back([&] {
                for (std::size_t i = 0; i < 200; ++i)
                    lines.push_back(break_paragraph(paragraphs[i], 298.8, world, caches));
            });
    }
    // Compares pointers: threads that ask for a paragraph at the same moment must still end up
    // with one shared result.
    for (auto const& lines : broken)
        EXPECT_EQ(lines, broken[0]);
}

}
