/*
 * Checks the fingerprints that tell which formats a change affects, the .made.json record that
 * keeps a value for each built file, and the names given to those files. The fingerprint test
 * compares a fixed book and design with altered copies; the record tests write to temporary
 * folders and read the result back.
 */
#include "folvane/release/build_records.hpp"

#include "folvane/project.hpp"
#include "folvane/project/output_folder.hpp"
#include "tests/temporary_folder.hpp"

#include <nlohmann/json.hpp>
#include <thread>

namespace folvane::build_records {

TEST(BuildRecords, AChangeConcernsItsFormatsAlone)
{
    ir::Book const book { { .title = "Storm" }, { { .id = "one", .blocks = { { ir::Para { .c = { { ir::Str { "Rain." } } } } } } } } };
    auto const design = theme::load("athenaeum").value();
    // Gives the names of the formats whose fingerprint differs from that of the unchanged book and
    // design, each followed by a space, in the order of formats::all(). The design is copied on
    // each call, so settings do not add up.
    auto const changed_formats = [&](ir::Book const& other_book, std::string_view key, std::string value) {
        auto other_design = design;
        theme::set_at_path(other_design, key, { value });
        std::string names;
        for (auto const& row : formats::all())
            if (made_fingerprint(row.format, book, design) != made_fingerprint(row.format, other_book, other_design))
                names += std::string(row.name) + " ";
        return names;
    };
    auto reworded = book;
    reworded.sections[0].blocks = { { ir::Para { .c = { { ir::Str { "Snow." } } } } } };

    EXPECT_EQ(changed_formats(book, "page.trim", "7x10in"), "pdf cover ");
    EXPECT_EQ(changed_formats(book, "colors.link", "#010203"), "epub html ");
    EXPECT_EQ(changed_formats(book, "type.indent", "3em"), "epub pdf html cover ");
    // This key alters no fingerprint, so in the next check the differences come from the reworded
    // text alone.
    EXPECT_EQ(changed_formats(book, "description", "No setting"), "");
    EXPECT_EQ(changed_formats(reworded, "description", "No setting"), "epub pdf html cover ");
}

TEST(BuildRecords, ReplacesWhatIsNoRecordAndKeepsOtherEntries)
{
    TemporaryFolder const folder;
    // Valid JSON but not an object, so it must read as an empty record and then be replaced.
    folder.write(".made.json", "[1]");
    EXPECT_EQ(read_made_record(folder.path), Json::object());
    made_record(folder.path, "b.pdf", "1");
    made_record(folder.path, "a.epub", "2");
    made_record(folder.path, "b.pdf", "3");
    // The second "b.pdf" replaces the first, and entries are sorted by name, not by time of
    // writing.
    EXPECT_EQ(folder.read(".made.json"), "{\n  \"a.epub\": \"2\",\n  \"b.pdf\": \"3\"\n}");
}

TEST(BuildRecords, TwoThreadsBothFindTheirEntries)
{
    TemporaryFolder const folder;
    auto const write_ten = [&](std::string const& ending) {
        for (int number = 0; number < 10; ++number)
            made_record(folder.path / "build", std::to_string(number) + ending, "made");
    };
    {
        // Each jthread joins when this block closes, so both writers are done before the count.
        // Their names differ by ending, and an update lost between the threads would leave fewer
        // than 20.
        std::jthread const one(write_ten, ".pdf"), other(write_ten, ".epub");
    }
    EXPECT_EQ(read_made_record(folder.path / "build").size(), 20u);
}

TEST(BuildRecords, NamesOfBuiltFiles)
{
    using formats::Format, formats::built_file_name;
    EXPECT_EQ(built_file_name("Deep Cover", Format::Ebook), "deep-cover.epub");
    // Slashes and dots of the shop name are dropped, so it cannot lead out of the folder. A title
    // with nothing usable, like "//" below, becomes "book", and the cover's name leaves the shop
    // out.
    EXPECT_EQ(built_file_name("Deep Cover", Format::OnePage, "../Corner Shop"), "deep-cover-corner-shop.html");
    EXPECT_EQ(built_file_name("//", Format::Cover, "shop"), "book-cover.pdf");
}

}
