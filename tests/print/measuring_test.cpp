/*
 * Checks the figures worked out before a book is printed: its pages, its inside margin and the
 * date taken from its files. Each book is written to a temporary folder by SmallPrint, so a test
 * can replace book.toml and measure again.
 */
#include "base/time.hpp"
#include "tests/print/small_print.hpp"

namespace folvane::print {

TEST(Measuring, WidensTheInsideMarginAndWritesNothing)
{
    SmallPrint const book("# One\n\nWords.\n\n# Two\n\nMore.\n");
    auto const as_designed = book.measure().value();
    EXPECT_FALSE(as_designed.margin_widened);
    EXPECT_EQ(as_designed.chapter_starts.back().value, "two");
    EXPECT_EQ(as_designed.chapter_starts.back().page, as_designed.pages);

    book.set("[theme]\npage.margin_inner = \"0.25in\"\n");
    auto const widened = book.measure().value();
    EXPECT_TRUE(widened.margin_widened);
    EXPECT_EQ(widened.margin_inner_set, 0.25);
    EXPECT_EQ(widened.margin_inner_used, 0.375);
    // The folder still holds two entries, manuscript and book.toml, so measuring has left no
    // output behind.
    EXPECT_EQ(files::read_dir(book.folder).value().size(), 2u);

    book.set("[theme]\npage.margin_inner = \"2em\"\n");
    EXPECT_EQ(book.measure().value().margin_inner_used, 0.75) << "ems are no length on paper";
}

TEST(Measuring, AThickerBookNeedsAWiderMargin)
{
    for (auto const& [pages, inches] : { std::pair(0, 0.375), { 150, 0.375 }, { 151, 0.5 }, { 500, 0.625 }, { 700, 0.75 }, { 701, 0.875 } })
        EXPECT_EQ(least_inside_margin(pages), inches) << pages;
}

TEST(SourceDate, IsMovedOnlyByTheBooksOwnFiles)
{
    SmallPrint const book("", "[build]\noutput = \"out/dist\"\n");
    auto const write_in = [&](std::string const& name, int year) {
        std::chrono::sys_seconds const day = std::chrono::sys_days(std::chrono::year(year) / 1 / 1);
        std::filesystem::last_write_time(book.write(name, ""), std::chrono::file_clock::from_sys(day));
    };
    // Six folders down still counts and seven does not. This PDF counts too, while book.pdf is
    // passed over, so the date must come out as 2101 and not 2102.
    write_in("2/3/4/5/6/7/notes.PDF", 2101);
    for (auto const* name : { "2/3/4/5/6/7/8/deep.png", "out/dist/book.html", "build/a", ".git/a", "review/a", ".folvane-1-0-book/a", "book.pdf", "book.epub" })
        write_in(name, 2102);
    EXPECT_EQ(date_text(newest_modification(book.folder)), "2101-01-01");
}

}
