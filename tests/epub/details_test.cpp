// What an author types about a book is printed, or stands in the ebook.
#include "folvane/project.hpp"
#include "folvane/project/generated_pages.hpp"
#include "folvane/render/typst_gen.hpp"
#include "tests/epub/ebook.hpp"

#include "base/pictures.hpp"
#include "base/text.hpp"

#include <gmock/gmock.h>
#include <set>

namespace folvane::render::epub {
namespace {

// One row is a line of the book file and the text that proves its effect.
struct Field {
    std::string_view key, value; // as TOML
    std::string_view shown; // where the value itself isn't looked for
    bool in_frontmatter = false;
};
// Lets a row end in a word where a bare true would say little.
constexpr bool in_frontmatter = true;
// The texts are unusual enough not to turn up by chance. Where the value could, more is looked
// for: the language in its quotes, the index together with its series. Others are shown in another
// form, such as the year alone of a full date.
constexpr Field fields[] = {
    { "title", "'Zinnia'", "Zinnia" },
    { "subtitle", "'Zephyr'", "Zephyr" },
    { "author", "'Zora'", "Zora" },
    { "authors", "['Zeno', 'Zita']", "Zeno and Zita" },
    { "series", "'Zodiac'", "Zodiac" },
    { "series_index", "77", "Saga Book 77" },
    { "publisher", "'Zenith'", "Zenith" },
    { "imprint_logo", "'zebra.png'", "zebra.png" },
    { "isbn", "'978-0-306-40615-7'", "978-0-306-40615-7" },
    { "language", "'cy'", "\"cy\"" },
    { "published", "'1987-06-05'", "1987" },
    { "copyright_year", "'1988'", "1988" },
    { "copyright_holder", "'Zacharias'", "Zacharias" },
    { "description", "'Zigzag'", "Zigzag" },
    { "keywords", "['zoology']", "zoology" },
    { "cover", "'zone.png'", "zone.png" },
    { "uid", "'urn:zulu'", "urn:zulu" },
    { "rights_statement", "'Zany rights'", "Zany rights", in_frontmatter },
    { "notice", "'nonfiction'", "This is a work of nonfiction", in_frontmatter },
    { "disclaimer", "'Zero truth'", "Zero truth", in_frontmatter },
    { "colophon", "'Set in Zapf'", "Set in Zapf", in_frontmatter },
    { "dedication", "'For Zoe'", "For Zoe", in_frontmatter },
};

// The samples must fill the picture: 9 * 9 pixels of one channel are 81.
std::string png() { return write_png({ .size = { 9, 9 }, .channels = 1, .samples = std::vector<std::uint8_t>(81) }, Packing::Quick).value(); }

// Each text of the print source and of all documents in the ebook.
std::string all_that_is_shown(TemporaryFolder const& folder)
{
    auto const project = project::open(folder.path).value();
    auto const book = project::load_book(project).value();
    auto const design = project::load_design(project).value();
    auto shown = typst_gen::generate({ book, design, project.root, project.root });
    // The ebook is built into a second folder, so the book's own folder stays as the test filled
    // it.
    BookFolder const packed;
    auto const ebook = packed.ebook(folder.path);
    // The names are added along with the contents, since a picture such as the cover can be
    // recognised only by its file name.
    for (auto const& [name, content] : ebook->members)
        shown += "\n" + name + "\n" + content;
    return shown;
}

TEST(Details, AreEachShownSomewhere)
{
    // The views point at string literals, so they stay valid after the loop.
    std::set<std::string_view> known;
    for (auto const& field : fields) {
        known.insert(field.key);
        // Every field gets a fresh folder, or a value from an earlier row could be found in place
        // of a missing one.
        TemporaryFolder const folder;
        folder.write("zebra.png", png());
        folder.write("zone.png", png());
        folder.write("manuscript/01.md", "# One\n\nIt was late.\n");
        auto const line = std::string(field.key) + " = " + std::string(field.value) + "\n";
        // An index is shown only beside a series, so this row needs one more line.
        auto const others = field.key == "series_index" ? "series = 'Saga'\n" : "";
        // The inner brackets matter: two string literals can't be added, so the sum has to begin
        // with the std::string.
        folder.write("book.toml", field.in_frontmatter ? "[frontmatter]\n" + line : "[book]\n" + (others + line));
        EXPECT_TRUE(all_that_is_shown(folder).contains(field.shown)) << field.key;
    }
    // The opposite direction: a field that is added to a form fails here until the table has a row
    // for it.
    for (auto const& page : project::generated_pages())
        for (auto const& field : page.fields)
            EXPECT_TRUE(known.contains(field.key)) << field.key << " is on a form, and no case looks where it is shown";
}

TEST(Details, TheSeriesStandsOnBothTitlePages)
{
    TemporaryFolder const folder;
    folder.write("manuscript/01.md", "# One\n\nIt was late.\n");
    // Unlike the book file of a BookFolder, this one doesn't switch off the title pages.
    folder.write("book.toml", "[book]\ntitle = 'Tides'\nseries = 'Saga'\nseries_index = 2\n");
    BookFolder const packed;
    auto const ebook = packed.ebook(folder.path).value();
    EXPECT_THAT(ebook.faults(), testing::IsEmpty());
    int pages = 0;
    // A bool adds 0 or 1, so this counts documents and not the places within them.
    for (auto const& [name, content] : ebook.members)
        pages += content.contains("<p class=\"book-series\">Saga Book 2</p>");
    EXPECT_EQ(pages, 2);
}

}
}
