/*
 * Takes chapters of another book as a teaser at the end of this one, then checks the files, their
 * order and their standing. A teaser is an opening page and numbered chapters whose file names
 * share a stem made from the title, and that stem is what holds them together. Its chapters are
 * borrowed pages underneath, but are listed under teasers and not under pages. The last test needs
 * no books and calls the naming and opening functions directly.
 */
#include "folvane/import/markdown.hpp"
#include "folvane/reuse.hpp"
#include "tests/server/borrowed_pages/two_books.hpp"

namespace folvane::gui::server {

using Teasers = TwoBooks;

namespace {

std::string const storm = "manuscript/01-storm.md", morning = "manuscript/02-morning.md";
// The stem is the title in lower case without its signs, so M*A*S*H becomes mash. The opening is
// number 00 and comes before chapter 01.
std::string const opener = "manuscript/zz-teaser-mash-00-opening.md";
std::string const first = "manuscript/zz-teaser-mash-01-arrival.md", second = "manuscript/zz-teaser-mash-02-the-ship.md";

}

TEST_F(Teasers, CloseTheBookAndCountFromOne)
{
    auto const book_file = folder.read("book.toml");
    EXPECT_EQ(json_text(teaser("M*A*S*H")), R"({"chapters":2,"title":"M*A*S*H"})");
    // The teaser is known by its file names alone. Nothing is added to the book's settings.
    EXPECT_EQ(folder.read("book.toml"), book_file);
    auto const sections = project::load_book(project::open(folder.path).value()).value().sections;
    Names last;
    // Chapters of a teaser count from 1 again, whatever number this book's own chapters have
    // reached. The opening has no number.
    for (auto const& section : std::span(sections).last(3))
        last.push_back(std::string(section.kind.name()) + " " + *section.title + (section.numbered ? " " + std::to_string(section.number.value_or(0)) : ""));
    EXPECT_THAT(last, ElementsAre("book M*A*S*H", "chapter Arrival 1", "chapter The Ship 2"));
    // Another title, but the same stem: both would want the same files.
    EXPECT_EQ(refusal(teaser("MASH")), "this book already has a teaser for MASH");
    // A blank title falls back to the lender's own.
    EXPECT_EQ(teaser(" ")["title"], "Night Crossing");
}

TEST_F(Teasers, StayBehindAllThatComesLater)
{
    // In UTF-8 the Cyrillic name sorts after "zz", so order by name alone would put this chapter
    // behind the teaser.
    std::string const russian = "manuscript/глава.md", dedication = "manuscript/95-dedication.md";
    write(russian, "# Глава\n");
    teaser("M*A*S*H");
    EXPECT_THAT(order(), ElementsAre(storm, morning, russian, opener, first, second));

    std::string const added = answer(post("/api/chapter/new", R"({"kind":"chapter","title":"Later"})")).value("created", "");
    lender.write(dedication, "# Dedication\n\nFor Ann.\n");
    EXPECT_EQ(refusal(borrow({ about, dedication })), "");
    // Borrowed pages find their place by kind: the dedication goes to the front despite its 95,
    // the author's page to the back, still ahead of the teaser.
    EXPECT_THAT(order(), ElementsAre(dedication, storm, morning, russian, added, about, opener, first, second));

    // As an afterword, the storm chapter moves behind the others. The same change to a teaser's
    // chapter is accepted but does not move it out of its teaser.
    for (auto const& path : { storm, first })
        EXPECT_EQ(post("/api/element/kind", json_text({ { "path", path }, { "kind", "afterword" } })).status, 200);
    EXPECT_THAT(order(), ElementsAre(dedication, morning, russian, added, storm, about, opener, first, second));

    // Its record goes with a page.
    post("/api/chapter/remove", json_text({ { "path", about } }));
    EXPECT_THAT(folder.read("reuse.toml"), testing::Not(HasSubstr(about)));
    EXPECT_EQ(refusal(update(about)), about + " is not a page this book borrows");
}

TEST_F(Teasers, EachHasItsOwnChaptersAndStandsAsTheWorstOfThem)
{
    teaser("Night Crossing", { ship });
    // The stem "night" is also the start of "night-crossing", so a match on the beginning of a
    // name would mix up the two teasers.
    teaser("Night");
    write("manuscript/zz-teaser-night-01-arrival.md", "Mine.");
    lender.write(ship, "Newer.");
    // An opening page with an empty stem, no title and no chapters still has to be listed without
    // failing.
    write("manuscript/zz-teaser--00-opening.md", "");
    auto const all = shown();
    EXPECT_THAT(all["pages"], IsEmpty());
    Names rows;
    for (auto const& one : all["teasers"])
        rows.push_back(one.value("title", "") + " " + std::to_string(one["chapters"].size()) + " " + one.value("standing", ""));
    // In "Night" one chapter is edited here and the other is newer at the lender. Of the two,
    // "behind" is the worse and stands for the whole.
    EXPECT_THAT(rows, ElementsAre("A teaser 0 in-step", "Night 2 behind", "Night Crossing 1 behind"));
    EXPECT_EQ(order().back(), "manuscript/zz-teaser--00-opening.md");
}

TEST(TeaserFiles, HaveTheirNamesAndReadBackAsTheTitle)
{
    // Signs alone leave no stem, and digits alone leave no chapter name, so both fall back to a
    // fixed word. Number 100 keeps its three digits.
    EXPECT_EQ(reuse::teaser_chapter(reuse::teaser_stem("!!!"), 100, "a/123.md"), "manuscript/zz-teaser-teaser-100-page.md");
    EXPECT_EQ(reuse::opening_page("Tom's Day: 2", "en"), "# Tom's Day: 2 {kind=book .unnumbered}\n\nKeep reading for the opening of *Tom's Day: 2*.\n");
    // Titles that Markdown would read as something else: a closing #, attributes, a link, a tag,
    // an entity. Written and read back, they must give the same words. A line break becomes a
    // space because a heading is one line.
    for (std::string const title : { "M*A*S*H", "C #", "A {b=c}", "[a](b) <i> `c` &amp; \\", "_Why?_", "Two\nLines" }) {
        auto const blocks = import::markdown::read(reuse::opening_page(title, "en"));
        auto const words = title == "Two\nLines" ? "Two Lines" : title;
        // Stops here if the title broke the page into other blocks, since the lines below index
        // both.
        ASSERT_EQ(blocks.size(), 2u) << title;
        auto const& heading = std::get<ir::Heading>(blocks[0].kind);
        EXPECT_EQ(ir::plain_text(heading.c), words);
        EXPECT_TRUE(heading.attrs.contains("kind")) << title;
        EXPECT_EQ(ir::plain_text(std::get<ir::Para>(blocks[1].kind).c), "Keep reading for the opening of " + words + ".");
    }
}

}
