#include "folvane/project/generated_pages.hpp"

#include "base/files.hpp"
#include "base/fill.hpp"

#include <gmock/gmock.h>
#include <map>

namespace folvane::project {
namespace {

ir::Metadata const meta = { .title = "Salt", .subtitle = "A Life", .author = "Ann Ott", .publisher = "Fen Press", .isbn = "978-0", .published = "2024-05-01" };

std::vector<ir::Section> pages(std::string_view book_file, ir::Metadata const& book_meta = meta, ir::SectionKind const& own_kind = ir::SectionKind::Chapter)
{
    ir::Book book { .meta = book_meta, .sections = { ir::new_chapter_section("one") } };
    book.sections.front().kind = own_kind;
    front_matter({ .root = "/nowhere", .config = parse_toml(book_file).value() }, book);
    // The generated pages must all stand before the manuscript's own section. It is then removed,
    // so callers see the generated pages alone.
    EXPECT_EQ(book.sections.back().id, "one");
    book.sections.pop_back();
    // The sections are a member and not a local variable, so without the move they would be
    // copied.
    return std::move(book.sections);
}

std::string outline(std::string_view book_file, ir::SectionKind const& own_kind = ir::SectionKind::Chapter)
{
    std::string text;
    auto const all = pages(book_file, meta, own_kind);
    for (auto const& page : all)
        text += std::string(page.kind.name()) + (page.in_print ? "" : " (ebook)") + (page.in_ebook ? " " : " (print) ");
    return text;
}

TEST(FrontMatter, HasThePagesThatTheBookFileWants)
{
    // Values are compared without regard to case or outer spaces, so 'Neither ' switches
    // everything off. Unknown ones such as 'elsewhere' leave the page in both editions. In the
    // order, 'contents' is another name for 'TOC' and counts once, the number is skipped, and
    // pages that are not named follow in their usual order. A dedication of nothing but white
    // space makes no page.
    std::pair<std::string_view, std::string_view> const cases[] = {
        { "", "halftitle titlepage copyright toc " },
        { "frontmatter = 3", "halftitle titlepage copyright toc " },
        { "frontmatter.enabled = 'Neither '", "" },
        { "frontmatter = { enabled = 'pdf', half_title = ' EBOOK', title_page = 'paper', copyright = false, contents = 'elsewhere' }", "halftitle (ebook) titlepage (print) toc " },
        { "frontmatter = { dedication = 'For Bo', order = ['TOC', 1, 'contents', 'copyright '] }", "toc copyright halftitle titlepage dedication " },
        { "frontmatter.dedication = \" \\n\"", "halftitle titlepage copyright toc " },
    };
    for (auto const& [book_file, expected] : cases)
        EXPECT_EQ(outline(book_file), expected) << book_file;
    EXPECT_EQ(outline("", ir::SectionKind::Contents), "halftitle titlepage copyright ") << "the manuscript has its own";

    auto page = pages("frontmatter.dedication = ' For Bo'").at(3);
    EXPECT_EQ(page.blocks, (ir::Blocks { noindent_paragraph(" For Bo") }));
    auto const two_lines = ir::Para { .role = "noindent", .c = { { ir::Str { "For Bo" } }, { ir::Break {} }, { ir::Str { "and Al" } } } };
    // The line end inside the text becomes a break within one paragraph, while the one at the end
    // is dropped.
    EXPECT_EQ(pages("frontmatter.dedication = \"For Bo\\nand Al\\n\"").at(3).blocks, (ir::Blocks { { two_lines } }));
    EXPECT_EQ(page.title, "Dedication");
    EXPECT_FALSE(page.show_title || page.numbered || page.in_toc);
}

// Each paragraph on a line; a line with one space stands for a blank one.
std::string copyright_page(std::string_view book_file, ir::Metadata const& book_meta)
{
    std::string text;
    auto const page = pages("[frontmatter]\ntitle_page = false\nhalf_title = false\n" + std::string(book_file), book_meta).front();
    for (auto const& block : page.blocks) {
        auto const& paragraph = std::get<ir::Para>(block.kind);
        EXPECT_EQ(paragraph.role, "noindent");
        text += ir::plain_text(paragraph.c) + "\n";
    }
    return text;
}

TEST(FrontMatter, WritesTheCopyrightPage)
{
    // In the rights statement a single line end reads as a space, while several blank lines
    // together make one gap. The colophon follows the publisher without a gap.
    EXPECT_EQ(copyright_page("rights_statement = \"All mine.\\nReally.\\n \\n\\nAsk.\"\nnotice = 'fiction'\ncolophon = \"Set in Jost.\\n\\nRead on.\"", meta),
        "Salt\nA Life\n \nCopyright © 2024 by Ann Ott\n \nAll mine. Really.\n \nAsk.\n"
        " \nThis is a work of fiction. Names, characters, places and incidents are the product of the author’s imagination or are used fictitiously.\n"
        " \nISBN 978-0\n \nFen Press\nSet in Jost.\n \nRead on.\n");

    ir::Metadata const small { .title = "Salz", .authors = { "A", "B", "C" }, .language = "de-AT" };
    // Without a date the year is left out, and the words between the names follow the language,
    // with de-AT served by the German ones. An empty rights statement leaves no text behind.
    EXPECT_EQ(copyright_page("rights_statement = ''\ncolophon = 'X'", small), "Salz\n \nCopyright © bei A, B und C\n \nX\n");
    ir::Metadata const nobody { .title = "Salt", .copyright_year = "", .copyright_holder = "" };
    EXPECT_EQ(copyright_page("rights_statement = ''", nobody), "Salt\n \n");
}

TEST(FrontMatter, PrintsTheNoticeThatWasAskedFor)
{
    struct Case {
        std::string_view table, kind, text;
    };
    // A notice goes before a disclaimer, but a blank one counts as not given. Outer spaces are
    // ignored and case is not: 'Fiction' is unknown and prints nothing.
    constexpr Case cases[] = {
        { "", "none", "" },
        { "disclaimer = ' Mine '", "custom", "Mine" },
        { "notice = ' '\ndisclaimer = 'Mine'", "custom", "Mine" },
        { "notice = 'none'\ndisclaimer = 'Mine'", "none", "" },
        { "notice = 'Fiction'", "none", "" },
        { "notice = ' nonfiction'", "nonfiction", "Dies ist ein Sachbuch. Einige Namen und identifizierende Einzelheiten wurden geändert." },
    };
    // The names are bound by position: "text" is the TOML source here, and "notice" is the wording
    // expected on the page.
    for (auto const& [text, kind, notice] : cases) {
        auto const table = parse_toml(text).value();
        EXPECT_EQ(disclaimer_kind(&table), kind) << text;
        EXPECT_EQ(disclaimer_text("de", &table), notice) << text;
    }
    EXPECT_EQ(disclaimer_kind(nullptr), "none");
}

TEST(FrontMatter, IsDescribedForThePageEditor)
{
    auto const ir_pages = pages("frontmatter.dedication = 'For Bo'");
    for (auto const& page : ir_pages)
        ASSERT_TRUE(generated_page_kind(page.kind)) << page.kind.name();
    // Kinds are matched with regard to case; the contents page is "toc".
    EXPECT_FALSE(generated_page_kind(ir::SectionKind("Toc")));
    auto const& fields = generated_page_kind(ir::SectionKind::Copyright)->fields;
    EXPECT_EQ(fields.size(), 9u);
    // The field is found by its position, so putting another in front of it changes what is
    // checked here.
    EXPECT_TRUE(fields[6].in_frontmatter && fields[6].choices.size() == 4);
}

// The page shows the kinds too. Its list is written from ours: after a change, put there what this test wants.
TEST(SectionKinds, AreTheSameInThePage)
{
    std::map<ir::Matter, std::string_view> const parts { { ir::Matter::Front, "Front matter" }, { ir::Matter::Body, "The book" }, { ir::Matter::Back, "Back matter" } };
    std::string list;
    for (auto const& row : ir::section_kinds()) {
        auto const* page = generated_page_kind(row.kind);
        // True for pages that have a switch in the book file and that the author cannot write in
        // the manuscript instead.
        auto const is_switched_on = page && !page->frontmatter_key.empty() && !page->may_be_written;
        // Names with a hyphen are quoted, because TypeScript does not take them as bare keys. A
        // matter that is not in the map above makes at() throw.
        fill(list, "  {}: { name: \"{}\", part: \"{}\"{} },\n", row.name.contains('-') ? filled("\"{}\"", row.name) : std::string(row.name),
            row.called, parts.at(row.matter), is_switched_on ? ", writtenForYou: true" : "");
    }
    // The whole block has to match to the letter, including order and indentation. On a failure
    // the message contains the text to paste into the page's source.
    EXPECT_THAT(files::read_to_string(FOLVANE_SOURCE "/web/src/text/section-kinds.ts").value(), testing::HasSubstr("{\n" + list + "}"));
}

}
}
