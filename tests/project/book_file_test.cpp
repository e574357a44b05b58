/*
 * Reads a book's settings from TOML and checks what becomes of them: metadata, cover, other
 * titles, stores and Word import settings. Most tests parse a string through project_of and need
 * no files, while those for covers and import settings work in a temporary folder. Some wrong
 * values are refused with an exact message and others are passed over, and the cases fix which is
 * which. The import test also writes settings back and compares the file's text, comments
 * included.
 */
#include "folvane/project.hpp"

#include "base/text.hpp"
#include "folvane/project/details.hpp"
#include "folvane/project/output_folder.hpp"
#include "folvane/project/word_documents.hpp"
#include "tests/temporary_folder.hpp"

namespace folvane::project {
namespace {

// The default root need not exist, since paths are joined to it as text. Text that is not valid
// TOML is a mistake in the test and ends at value().
Project project_of(std::string_view book_file, Path root = "/nowhere") { return { .root = std::move(root), .config = parse_toml(book_file).value() }; }

TEST(BookFile, RefusesWhatItDoesNotKnow)
{
    // Unknown keys are reported before wrong types, so titel hides the bad author. They come out
    // sorted, and contributors is among them because it belongs at the top level, not inside
    // [book]. Of two wrong types, author is reported ahead of title although it is written second.
    std::pair<std::string_view, std::string_view> const cases[] = {
        { "[book]\ntitel = 'x'\nauthor = 1", "unknown [book] keys: titel" },
        { "[book]\nzeta = 1\nAlpha = 1\nbeta = 1\ncontributors = []", "unknown [book] keys: Alpha, beta, contributors, zeta" },
        { "[book]\ntitle = 5\nauthor = true", "reading [book]: invalid type: boolean `true`, expected a string\nin `author`\n" },
        { "[book]\ncopyright_year = 2024", "reading [book]: invalid type: integer `2024`, expected a string\nin `copyright_year`\n" },
        { "[book]\nprice = '12'", "reading [book]: invalid type: string \"12\", expected f64\nin `price`\n" },
        { "[book]\nseries_index = 1.0", "reading [book]: invalid type: floating point `1.0`, expected i64\nin `series_index`\n" },
        { "[book]\nkeywords = 'sea'", "reading [book]: invalid type: string \"sea\", expected a sequence\nin `keywords`\n" },
        { "[book]\nkeywords = ['sea', {}]", "reading [book]: invalid type: map, expected a string\nin `keywords`\n" },
        { "book = 3", "reading [book]: invalid type: integer `3`, expected struct Metadata\n" },
        { "[[contributors]]\nrole = 'editor'", "a [[contributors]] entry has no name" },
        { "contributors = ['Ann']", "a [[contributors]] entry has no name" },
    };
    for (auto const& [book_file, expected] : cases) {
        auto meta = read_metadata(project_of(book_file));
        // Has to stop the test here, because the next line reads an error that a success does not
        // have.
        ASSERT_FALSE(meta) << book_file;
        EXPECT_EQ(full_text(meta.error()), expected);
    }
}

TEST(BookFile, SaysWhatTheBookIs)
{
    // A string in place of the list of contributors is ignored, whereas a list with a bare string
    // in it is refused above.
    auto empty = read_metadata(project_of("contributors = 'Ann'")).value();
    EXPECT_EQ(empty, (ir::Metadata { .title = "Untitled", .author = "Anonymous", .uid = "urn:folvane:untitled-anonymous" }));

    auto full = read_metadata(project_of(R"(
book = { title = "", price = 12, published = 2024-05-01, series_index = 2, keywords = ["sea"], cover = "art/front.png", copyright_year = "2024" }
contributors = [{ name = " Ann ", role = " " }, { name = "Bo", role = "editor" }]
)"))
                    .value();
    // An empty title is kept and not replaced by Untitled, and the uid then uses section in its
    // place. The whole number 12 is accepted as a price, the date becomes text, names are trimmed
    // and a blank role becomes contributor.
    EXPECT_EQ(full, (ir::Metadata { .title = "", .price = 12, .author = "Anonymous", .contributors = { { "Ann", "contributor" }, { "Bo", "editor" } }, .series_index = 2, .published = "2024-05-01", .copyright_year = "2024", .keywords = { "sea" }, .cover = "/nowhere/art/front.png", .uid = "urn:folvane:section-anonymous" }));
}

TEST(BookFile, FindsTheCover)
{
    TemporaryFolder folder;
    folder.write("out/cover-front.png", "");
    folder.write("front.png", "");
    auto cover = [&](std::string_view book_file) {
        auto front = cover_front(project_of(book_file, folder.path));
        return front ? front->lexically_relative(folder.path).string() : "none";
    };
    // A front picture does not count by itself: the book must also name a wrap or a jacket as
    // text. In the next case wrap = 1 is no name, but the jacket is enough.
    EXPECT_EQ(cover("cover.front = 'front.png'"), "none");
    EXPECT_EQ(cover("cover = { wrap = 1, jacket = 'a.pdf', front = 'front.png' }"), "front.png");
    // The named front is not on disk, so the one in the output folder is taken.
    EXPECT_EQ(cover("cover = { wrap = 'a.pdf', front = 'gone.png' }\nbuild.output = 'out'"), "out/cover-front.png");
    EXPECT_EQ(cover("cover.wrap = 'a.pdf'"), "none");
    EXPECT_EQ(read_metadata(project_of("cover = { jacket = 'a.pdf', front = 'front.png' }", folder.path))->cover, (folder.path / "front.png").string());
    EXPECT_EQ(output_folder(project_of("build.output = '/out'")), "/out");
}

TEST(BookFile, ListsOtherTitlesAndStores)
{
    auto project = project_of(R"(
[[also_by]]
title = "A2"
series = "A"
series_index = 2
links = { shop = "https://a", number = 3 }
[[also_by]]
title = "Alone"
[[also_by]]
title = "A1"
series = "A"
series_index = 1
[[also_by]]
title = "B"
series = "B"
this_one = true
[[also_by]]
title = "A last"
series = "A"
series_index = 5000000000
[[also_by]]
title = 3
[stores]
book_shop = { buy_url = "https://b" }
first-pages- = {}
apples = { name = "apples!" }
text = "x"
)");
    std::string titles;
    for (auto const& entry : also_by(project))
        titles += entry.title + (entry.this_one ? " (this), " : ", ");
    // Titles of one series stand together, ordered by index and not by place in the file. The
    // index 5000000000 does not fit in 32 bits and must still sort last. The entry whose title is
    // a number is dropped.
    EXPECT_EQ(titles, "A1, A2, A last, Alone, B (this), ");
    // The link whose value is a number is left out.
    EXPECT_EQ(also_by(project)[1].links, (std::map<std::string, std::string> { { "shop", "https://a" } }));

    std::string names;
    for (auto const& store : stores(project))
        names += store.key + "=" + store.name + ", ";
    // Stores are listed by key, and text is dropped because it is no table. A missing name is made
    // from the key, with hyphens and underscores as spaces and words capitalised, so the final
    // hyphen of first-pages- leaves a space at the end.
    EXPECT_EQ(names, "apples=apples!, book_shop=Book Shop, first-pages-=First Pages , ");
}

TEST(ImportSettingsOfABook, AreKeptWhereTheyAreOff)
{
    TemporaryFolder folder;
    auto const text = "# mine\n[import] # from Word\nfrom = 'imported/a.docx'\nheadings = 'no'\n\n[build]\n";
    folder.write("a.folvane", text);
    auto settings = import_settings(open(folder.path).value());
    // The text 'no' is not a valid value for headings, so the default stands.
    EXPECT_EQ(settings, ImportSettings {});

    EXPECT_TRUE(set_import_setting(settings, "lone_title", false));
    // The key from is in the same table but is not a setting that can be switched, so this must
    // fail and the line must survive the writing below.
    EXPECT_FALSE(set_import_setting(settings, "from", false));
    ASSERT_TRUE(write_import_settings(open(folder.path).value(), settings));
    // Settings equal to their defaults are not written, so the bad headings line goes and
    // lone_title appears. Comments and other keys stay in place.
    EXPECT_EQ(folder.read("a.folvane"), "# mine\n[import] # from Word\nfrom = 'imported/a.docx'\nlone_title = false\n\n[build]\n");
    EXPECT_EQ(import_settings(open(folder.path).value()), settings);

    // Writing the defaults takes lone_title out again, which leaves the first text without its
    // headings line.
    ASSERT_TRUE(write_import_settings(open(folder.path).value(), {}));
    EXPECT_EQ(folder.read("a.folvane"), replace_all(text, "headings = 'no'\n", ""));

    // With no [import] table to edit, one is added at the end after a blank line.
    folder.write("a.folvane", "[build]\n");
    ASSERT_TRUE(write_import_settings(open(folder.path).value(), settings));
    EXPECT_EQ(folder.read("a.folvane"), "[build]\n\n[import]\nlone_title = false\n");
}

}
}
