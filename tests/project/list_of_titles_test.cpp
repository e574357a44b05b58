/*
 * Tests the page that lists an author's other books, from the [[also_by]] tables in book.toml to
 * the section in the loaded book and the shop links in it. Each test writes a small manuscript
 * into a temporary folder and loads it anew for each variant of book.toml, so chapter files pile
 * up within a test while the book file is replaced. The checks read the order of the sections, the
 * page's text, and the links left for a chosen shop.
 */
#include "base/text.hpp"
#include "folvane/project/details.hpp"
#include "folvane/project/generated_pages.hpp"
#include "folvane/render/epub.hpp"
#include "tests/temporary_folder.hpp"

#include <gtest/gtest.h>

namespace folvane::project {
namespace {

// Two of the five entries must not show: the one marked this_one and the one with a blank title.
// The Fen Country books stand as 2, then 1, with Lanterns between them, so a page that neither
// groups nor sorts is caught.
constexpr auto titles = R"(
[[also_by]]
title = "The Salt Road"
series = "Fen Country"
series_index = 2
links = { kobo = "https://kobo.example/salt" }
[[also_by]]
title = "Lanterns"
subtitle = "A Winter's Tale"
url = "https://own.example/lanterns"
[[also_by]]
title = "The Drowned Parish"
series = "Fen Country"
series_index = 1
links = { kobo = "https://kobo.example/parish", nook = "https://nook.example/parish" }
[[also_by]]
title = "This Very Book"
this_one = true
[[also_by]]
title = " "
)";

std::string text_of(ir::Section const& page) // the lines of a group between commas, and a semicolon behind each group
{
    std::string text = page.title.value_or("") + ":";
    for (auto const& block : page.blocks) {
        auto const* group = std::get_if<ir::Aligned>(&block.kind);
        std::vector<std::string> lines;
        for (auto const& line : group ? group->blocks : ir::Blocks { block })
            lines.push_back(ir::plain_text(std::get<ir::Para>(line.kind).c));
        text += " " + join(lines, ", ") + ";";
    }
    return text;
}

struct TitledBook : TemporaryFolder {
    // The text of details follows the keys of [book], so it can add one, as language does, or open
    // a table, as [frontmatter] does. The [[also_by]] tables must come last, or details would land
    // in the last of them.
    ir::Book load(std::string const& details, std::string const& more = titles) const
    {
        write("book.toml", "[book]\ntitle = 'Reeds'\nauthor = 'Ann Ott'\n" + details + more);
        return load_book(open(path).value()).value();
    }
    std::string kinds(ir::Book const& book) const
    {
        std::string kinds;
        for (auto const& section : book.sections)
            if (!ir::is_front_matter_kind(section.kind))
                kinds += std::string(section.kind.name()) + (section.in_print ? "" : " (ebook)") + " ";
        return kinds;
    }
};

TEST(ListOfTitles, IsAPageAmongTheBackMatter)
{
    TitledBook const folder;
    folder.write("manuscript/01.md", "# One\n\nIt was late.\n");
    folder.write("manuscript/02.md", "# Acknowledgments\n\nThanks.\n");
    folder.write("manuscript/03.md", "# Glossary\n\nA word.\n");
    auto const book = folder.load("");
    EXPECT_EQ(folder.kinds(book), "chapter acknowledgments also-by glossary ");
    auto const& page = *std::ranges::find(book.sections, ir::SectionKind::AlsoBy, &ir::Section::kind);
    EXPECT_EQ(text_of(page), "Also by Ann Ott: Fen Country, The Drowned Parish, The Salt Road; Lanterns A Winter’s Tale;");
    EXPECT_FALSE(page.in_toc || page.numbered || page.source);
    auto const german = folder.load("language = 'de'\n");
    EXPECT_EQ(std::ranges::find(german.sections, ir::SectionKind::AlsoBy, &ir::Section::kind)->title, "Vom selben Autor");

    EXPECT_EQ(folder.kinds(folder.load("[frontmatter]\nalso_by = false\n")), "chapter acknowledgments glossary ");
    EXPECT_EQ(folder.kinds(folder.load("[frontmatter]\nalso_by = 'ebook'\n")), "chapter acknowledgments also-by (ebook) glossary ");
    // The only book listed is this one, so no title is left and the page is not made.
    EXPECT_EQ(folder.kinds(folder.load("", "[[also_by]]\ntitle = 'Reeds'\nthis_one = true\n")), "chapter acknowledgments glossary ");
    folder.write("manuscript/04.md", "# An Excerpt {.excerpt}\n\nFrom another book.\n");
    folder.write("manuscript/05.md", "# Its First Chapter\n\nIt was early.\n");
    EXPECT_EQ(folder.kinds(folder.load("")), "chapter acknowledgments also-by glossary excerpt chapter ");
}

TEST(ListOfTitles, FollowsWhatTheAuthorWroteOnThatPage)
{
    TitledBook const folder;
    folder.write("manuscript/01.md", "# One\n\nIt was late.\n");
    folder.write("manuscript/02.md", "# Also by Ann Ott\n\nRead on!\n");
    auto const book = folder.load("");
    EXPECT_EQ(folder.kinds(book), "chapter also-by ");
    EXPECT_TRUE(text_of(book.sections.back()).starts_with("Also by Ann Ott: Read on!; Fen Country")) << text_of(book.sections.back());
}

TEST(ListOfTitles, LeadsToTheShopThatSellsTheBook)
{
    TitledBook const folder;
    folder.write("manuscript/01.md", "# One\n\nIt was late.\n");
    auto const links = [&](std::optional<std::string> const& store) {
        auto book = folder.load("");
        // The book is changed in place, so each shop needs a freshly loaded one.
        render::epub::resolve_store_links(book, also_by(open(folder.path).value()), store);
        std::string addresses;
        ir::visit_inlines(std::as_const(book.sections.back().blocks), [&](ir::Inline const& run) {
            if (auto const* link = std::get_if<ir::Link>(&run.kind))
                addresses += link->href.substr(std::string("https://").size()) + " ";
        });
        return addresses;
    };
    // Parish leads because it is number 1 of its series. Lanterns has a url of its own and is
    // linked whatever the shop.
    EXPECT_EQ(links("kobo"), "kobo.example/parish kobo.example/salt own.example/lanterns ");
    EXPECT_EQ(links("nook"), "nook.example/parish own.example/lanterns ") << "never to another shop";
    EXPECT_EQ(links({}), "own.example/lanterns ") << "nor to one that nobody chose";
}

}
}
