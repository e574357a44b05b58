// Books from their text to balanced pages, set by the real engine.
#include "folvane/project.hpp"
#include "folvane/render/pdf.hpp"
#include "folvane/render/pdf/gaps.hpp"
#include "pdf_export/convert.hpp"
#include "tests/temporary_folder.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <malloc.h>
#include <mutex>
#include <thread>

namespace folvane::render::pdf {
namespace {

using testing::Each;
using testing::HasSubstr;
using testing::IsEmpty;

ir::Inline words(std::string text) { return { ir::Str { std::move(text) } }; }
ir::Block para(std::string text) { return { ir::Para { .c = { words(std::move(text)) } } }; }
ir::Block heading(std::string text) { return { ir::Heading { .level = 2, .c = { words(std::move(text)) } } }; }

// Makes the same sentence for the same count, with words of different lengths so that lines break
// unevenly. Six words give “It so so seldom so rained.”
std::string some_words(std::size_t count)
{
    std::string text = "It";
    for (std::size_t i = 1; i < count; ++i)
        text += i % 3 == 0 ? " seldom" : i % 5 == 0 ? " rained"
                                                    : " so";
    return text + ".";
}

// Paragraphs of one to eight lines, each with a name at its end; every seventh calls a note there.
ir::Section chapter_with_notes(std::string const& id, std::size_t paragraphs)
{
    ir::Section chapter { .id = id, .title = "Chapter " + id };
    for (std::size_t i = 0; i < paragraphs; ++i) {
        auto const name = id + std::to_string(i);
        // The remainder runs from 0 to 89, so paragraphs get 5 to 94 words before their name;
        // paragraph 3 gets 5 + 111 % 90 = 26.
        ir::Inlines text { words(some_words(5 + i * 37 % 90) + " P" + name) };
        // Paragraphs 3, 10, 17 and so on call a note, with 30 words for odd numbers and 6 for even
        // ones. The note begins with N and the same name as its paragraph, so a test can find
        // both.
        if (i % 7 == 3)
            text.push_back({ ir::Note { { para("N" + name + " " + some_words(i % 2 == 0 ? 6 : 30)) } } });
        chapter.blocks.push_back({ ir::Para { .c = text } });
    }
    return chapter;
}

// The book, its design and all that one setting needs. Every layout's label is noted.
class Book {
public:
    // The typesetter's callback keeps a pointer to this object, so a Book must stay where it was
    // made.
    explicit Book(std::vector<ir::Section> sections, std::string_view style = "athenaeum")
        : book { { .title = "The Long Road", .author = "A. Writer" }, std::move(sections) }
        , design(theme::load(style).value())
    {
        theme::set_at_path(design, "page.bleed", { "0in" });
        typesetter = { generate_with_fixes, [this](SettingInputs const& inputs, std::string const& source, std::string_view label) {
                          {
                              // The inner block releases the lock before the layout starts, so
                              // that layouts on several threads needn't wait for each other.
                              std::lock_guard const lock(mutex);
                              labels.emplace_back(label);
                          }
                          return compile_book(source, inputs.root_folder, inputs.book_folder, label);
                      } };
    }

    // Points at the members instead of copying them: a change to design counts from the next
    // layout on, and the Book must outlive the inputs.
    SettingInputs inputs() { return { .book = &book, .measure_cache = &cache, .design = &design, .book_folder = folder.path, .root_folder = folder.path, .typesetter = &typesetter }; }
    Setting set(LayoutFixes fixes = {}) { return set_book(inputs(), std::move(fixes), "test").value(); }

    TemporaryFolder folder;
    ir::Book book;
    Design design;
    ChapterMeasureCache cache;
    Typesetter typesetter;
    std::mutex mutex; // of labels
    std::vector<std::string> labels;
};

// Keeps what stands before the first chapter, that chapter and the one section after it, which
// makes a real but short book.
ir::Book two_stories()
{
    auto book = project::load_book(project::open(FOLVANE_SOURCE "/tests/data/books/sherlock").value()).value();
    auto const first = std::ranges::find(book.sections, ir::SectionKind::Chapter, &ir::Section::kind);
    book.sections.erase(first + 2, book.sections.end());
    return book;
}

// One text for each page. The bar after every run marks its end, so a search for “Pa1|” doesn't
// find “Pa10|”.
std::vector<std::string> texts_of(std::vector<typst::Page> const& pages)
{
    std::vector<std::string> texts;
    for (auto const& page : page_baselines(pages)) {
        std::string text;
        for (auto const& run : page.runs)
            text += std::string(run.text) + '|';
        texts.push_back(text);
    }
    return texts;
}

// Counts pages from 1 and returns the first that holds the name, or 0 if none does.
std::size_t page_with(std::vector<std::string> const& texts, std::string_view name)
{
    for (std::size_t i = 0; i < texts.size(); ++i) {
        if (texts[i].find(name) != std::string::npos)
            return i + 1;
    }
    return 0;
}

}

TEST(TypesetBook, TellsWhatStandsOnEachPage)
{
    // Noir opens its chapters with a figure that is four times as large as the text.
    auto design = theme::load("noir").value();
    // Without a bleed the page size checked at the end is just the trimmed page, 5.25 by 8 inches.
    theme::set_at_path(design, "page.bleed", { "0in" });
    auto const typeset = typeset_book(two_stories(), design, FOLVANE_SOURCE "/tests/data/books/sherlock").value();
    auto const& pages = typeset.document.pages;
    ASSERT_EQ(typeset.folios.size(), pages.size());
    ASSERT_EQ(typeset.openers.size(), 3u) << "the contents and two chapters";
    // Skips the contents page. Pages count from 1, so page − 1 is the index of the opening page
    // and page that of the one after it.
    for (auto const& [page, id] : std::span(typeset.openers).last(2)) {
        EXPECT_EQ(typeset.folios[page - 1], std::to_string(pages[page - 1].number)) << id;
        EXPECT_EQ(typeset.folios[page], std::to_string(pages[page].number)) << id;
    }
    auto const opening = typeset.openers[2].page - 1;
    EXPECT_THAT(typeset.excerpts[opening], testing::StartsWith("I had called upon my friend, Mr. Sherlock Holmes"));
    EXPECT_THAT(typeset.texts[opening], HasSubstr("THE REDHEADED LEAGUE"));
    EXPECT_EQ(typeset.page_size, (Size { 5.25 * 72, 8 * 72 }));
}

TEST(TypesetBook, GivesTheSameBytesAlsoBesideAnotherBook)
{
    auto const book = two_stories();
    auto const set = [&](std::string_view style) {
        auto const typeset = typeset_book(book, theme::load(style).value(), FOLVANE_SOURCE "/tests/data/books/sherlock").value();
        return pdf_export::convert::export_document(typeset.document, {}).value();
    };
    // Set with nothing else running, as the measure for the layout that shares its time with
    // another thread.
    auto const alone = set("athenaeum");
    std::string other;
    std::thread beside([&] { other = set("quarto"); });
    auto const again = set("athenaeum");
    // The thread writes to other, so it must have ended before that is read.
    beside.join();
    // A comparison inside EXPECT_TRUE keeps two whole PDF files out of the message if it fails.
    EXPECT_TRUE(again == alone);
    EXPECT_TRUE(other == set("quarto"));
}

TEST(TypesetBook, KeepsNothingAfterwards)
{
    auto const book = two_stories();
    auto const design = theme::load("athenaeum").value();
    // Adds the blocks handed out from the heap to those mapped on their own, as large ones are;
    // either number alone would miss memory.
    auto const in_use = [] { return mallinfo2().uordblks + mallinfo2().hblkhd; };
    auto const set = [&] { return typeset_book(book, design, FOLVANE_SOURCE "/tests/data/books/sherlock").value(); };
    (void)set(); // what the whole program shares is loaded once
    auto const before = in_use();
    (void)set();
    // The second run may leave less than a million bytes behind. Some slack is needed because the
    // heap is never exactly as before.
    EXPECT_LT(in_use(), before + 1'000'000);
}

TEST(TypesetBook, SaysWhyThereAreNoPages)
{
    Book wide({ { .id = "one", .blocks = { para("It rained.") } } });
    // The theme takes the word without complaint, so the mistake shows up only when the page is
    // set.
    theme::set_at_path(wide.design, "colors.text", { "wide" });
    auto const typeset = typeset_book(wide.book, wide.design, wide.folder.path);
    ASSERT_FALSE(typeset);
    EXPECT_THAT(typeset.error().message, testing::ContainsRegex("^typesetting failed:\n  .* — line [0-9]+: .*rgb\\(.wide"));
}

TEST(PageEnds, NeedNoGapsAndAreTheSameForAChapterAlone)
{
    for (auto side : { "recto", "any" }) {
        // A new Book for each side, so that the list of labels starts empty.
        Book book(two_stories().sections);
        theme::set_at_path(book.design, "chapter.starts_on", { side });
        auto setting = book.set();
        ASSERT_TRUE(balance(setting, book.inputs(), {}));
        // The one label comes from set above: balance must not have asked for another layout.
        EXPECT_EQ(book.labels.size(), 1u) << "nothing was left to mend: " << side;
        // All other counts keep their defaults, so just the number of pages may differ from an
        // empty report.
        EXPECT_EQ(setting.measures.counts, (SpreadCounts { .pages = setting.document.pages.size() })) << side;

        auto const& last = setting.measures.openers.back();
        auto inputs = book.inputs();
        inputs.chapter_ids = { last.id };
        // The chapter alone gets the page number it has in the whole book, because left or right
        // side depends on it.
        inputs.first_page = setting.document.pages[last.opener_page - 1].number;
        auto alone = set_book(inputs, {}, "alone").value().document.pages;
        // A piece that begins on an even page is preceded by a blank page. The comparison yields 1
        // or 0, so just that blank page is removed.
        alone.erase(alone.begin(), alone.begin() + (inputs.first_page % 2 == 0));
        // Drops everything before the chapter's opening page, which is counted from 1, so both
        // lists begin with the same page.
        setting.document.pages.erase(setting.document.pages.begin(), setting.document.pages.begin() + last.opener_page - 1);
        EXPECT_EQ(texts_of(alone), texts_of(setting.document.pages)) << side;
    }
}

TEST(PageEnds, ComeAsTheyFallUnlessSpreadsAreBalancedOnAGrid)
{
    for (auto const& [key, value] : { std::pair("type.balance", TomlValue { "lines" }), std::pair("type.grid", TomlValue { false }) }) {
        Book book({ chapter_with_notes("a", 1) });
        // With the style unchanged the grid is in the source, so its absence below is due to the
        // one changed value.
        EXPECT_THAT(book.set().source, HasSubstr("#set page(grid:"));
        theme::set_at_path(book.design, key, value);
        EXPECT_THAT(book.set().source, testing::Not(HasSubstr("#set page(grid:"))) << key;
    }
}

TEST(Notes, StandOnThePageOfTheirNumber)
{
    Book book({ chapter_with_notes("a", 160), chapter_with_notes("b", 160) });
    auto const setting = book.set();
    auto const texts = texts_of(setting.document.pages);
    for (std::string id : { "a", "b" }) {
        // The same paragraphs that chapter_with_notes gives a note: 3, 10, 17 and onwards.
        for (std::size_t i = 3; i < 160; i += 7) {
            // The bar and the space close the names, or “Pa3” would also be found in “Pa31”.
            auto const name = id + std::to_string(i);
            EXPECT_EQ(page_with(texts, "P" + name + "|"), page_with(texts, "N" + name + " ")) << name;
        }
    }
    EXPECT_EQ(setting.measures.counts.uneven, 0u) << "they end level with the text of the facing page";
}

TEST(Notes, AreLiftedWherePagesEndAsTheyCome)
{
    Book book({ chapter_with_notes("a", 160) });
    theme::set_at_path(book.design, "type.balance", { "lines" });
    auto setting = book.set();
    // Taken before balance, which replaces the measures in setting.
    auto const uneven_before = setting.measures.counts.uneven;
    ASSERT_TRUE(balance(setting, book.inputs(), {}));
    // The lift has to be the cause: with spreads balanced by lines it raises the notes so that
    // their pages end closer to the facing ones.
    EXPECT_GT(setting.fixes.notes_lift, 0);
    EXPECT_LT(setting.measures.counts.uneven, uneven_before);
}

TEST(Gaps, MoveExactlyTheirParagraph)
{
    // Paragraphs in headings, lists, quotations and notes have no number of their own.
    ir::Blocks const blocks {
        para("An opening paragraph."),
        para("P1"),
        heading("A heading"),
        para("After the heading."),
        { ir::Para { .c = { words("P2"), { ir::Note { { para("A note."), para("Its second paragraph.") } } } } } },
        { ir::BlockQuote { { para("A quotation."), para("Its second paragraph.") } } },
        para("After the quotation."),
        { ir::List { .items = { { para("An item."), para("Its second paragraph.") } } } },
        para("After the list."),
        para("P3"),
    };
    // The preface adds P0, so the numbering has to run on from one section into the next.
    Book book({ { .id = "contents", .kind = ir::SectionKind("contents") }, { .id = "preface", .kind = ir::SectionKind::Preface, .blocks = { para("First."), para("P0") } }, { .id = "one", .title = "One", .blocks = blocks } });
    theme::set_at_path(book.design, "chapter.sink", { 0.0 }); // so that all of it stays on one page
    auto const before = book.set().measures.paragraphs;
    std::size_t tried = 0;
    for (auto const& start : before) {
        // Just a paragraph that directly follows another can take a gap; P0 to P3 are the ones
        // that do.
        if (!start.follows_paragraph)
            continue;
        ++tried;
        // Each round sets the book anew with a single gap, 20 points larger than the usual one, so
        // the paragraph must move down by exactly 20.
        auto const after = book.set({ .fills = { { start.number, paragraph_gap(book.design) + 20 } } }).measures.paragraphs;
        ASSERT_EQ(after.size(), before.size());
        // Paragraphs with smaller numbers must not move at all, which shows that a gap hit no
        // other paragraph.
        for (std::size_t i = 0; i < after.size(); ++i) {
            if (before[i].number > start.number)
                continue; // what stands below may move on with it
            auto const moved = before[i].number == start.number ? 20 : 0;
            EXPECT_NEAR(after[i].y, before[i].y + moved, 0.01) << "gap " << start.number << ", paragraph " << before[i].number;
        }
    }
    // Guards against a loop that passes because it tried nothing: P0, P1, P2 and P3 make four.
    EXPECT_EQ(tried, 4u);
}

TEST(Balance, OfLinesAloneSetsTheBookOnce)
{
    Book book({ chapter_with_notes("a", 100) });
    theme::set_at_path(book.design, "type.balance", { "lines" });
    auto setting = book.set();
    ASSERT_TRUE(balance(setting, book.inputs(), {}));
    // Apart from the first layout, just the steps for notes and short pages may set anything. A
    // label from mending gaps would fail here.
    EXPECT_THAT(book.labels, Each(testing::AnyOf("test", "notes", "short pages", "short pages, one chapter")));
    EXPECT_THAT(setting.fixes.fills, IsEmpty());
}

TEST(Pieces, HaveThePagesOfTheWholeBook)
{
    // Notes and a captioned table in each chapter bring in text that could come out differently
    // when a chapter is set without those before it.
    auto const illustrated = [](std::string const& id) {
        auto chapter = chapter_with_notes(id, 40);
        chapter.blocks.push_back({ ir::Table { .rows = { { { para("Cell") } } }, .caption = { { words("Table of " + id) } }, .id = "table-" + id } });
        return chapter;
    };
    Book book({ { .id = "preface", .kind = ir::SectionKind::Preface, .title = "Preface", .blocks = { para("A word before.") } }, illustrated("a"), illustrated("b"), { .id = "part", .kind = ir::SectionKind::Part, .title = "Part" }, illustrated("c"), illustrated("d") });
    // Together the pieces name each section once and in the order of the book. They differ in
    // length, and one begins with a part instead of a chapter.
    std::vector<Piece> const pieces { { "preface", "a" }, { "b" }, { "part", "c", "d" } };
    // Where numbering starts and on which side chapters open both affect the blank pages between
    // pieces, so all four combinations are tried.
    for (auto starts : { "body", "cover" }) {
        for (auto side : { "recto", "any" }) {
            theme::set_at_path(book.design, "page.numbering_starts", { starts });
            theme::set_at_path(book.design, "chapter.starts_on", { side });
            // Starts empty in each round, so no fix carries over from another design.
            std::vector<LayoutFixes> fixes;
            auto const joined = set_in_pieces(book.inputs(), pieces, fixes, false, {});
            ASSERT_TRUE(joined) << full_text(joined.error());
            // The whole book is set again with the same design. Pages are compared by their text,
            // so a piece that is one page too long or too short shows up too.
            EXPECT_EQ(texts_of(joined->pages), texts_of(book.set().document.pages)) << starts << ", " << side;
        }
    }
}

}
