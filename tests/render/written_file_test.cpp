// What lies on disk after a print edition: the file itself, and its sources for those who want to read them.
#include "folvane/render/pdf.hpp"
#include "tests/render/toy_typesetter.hpp"
#include "tests/temporary_folder.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace folvane::render::pdf {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// The finder pairs a font name with embedded programs by counting. A name with six capitals and a
// plus is a subset, any other name is reported as it stands.
TEST(WrittenFile, NamesTheFacesThatItDoesNotHold)
{
    struct Case {
        std::string_view why, file;
        std::vector<std::string> missing;
    };
    // With three subset names and one font program, nothing tells which two are missing, so the
    // answer is a count: 3 - 1 = 2. A name seen twice counts once. ABCDE+Short has only five
    // letters before the plus, so it is listed by name like Helvetica.
    Case const cases[] = {
        { "all are there", "/BaseFont /ABCDEF+Pagella /BaseFont/GHIJKL+Cinzel /FontFile2 5 0 R /FontFile3 6 0 R", {} },
        { "one face, named twice", "/BaseFont /ABCDEF+Pagella /BaseFont /ABCDEF+Pagella /FontFile3 6 0 R", {} },
        { "two programs are missing", "/BaseFont /AAAAAA+A /BaseFont /BBBBBB+B /BaseFont /CCCCCC+C /FontFile 1 0 R", { "2 of 3 subsetted faces" } },
        { "faces that every reader should have", "/BaseFont /Helvetica /BaseFont /Helvetica\n/BaseFont /ABCDE+Short", { "Helvetica", "ABCDE+Short" } },
        { "a name at the end of the file", "/BaseFont /Courier", { "Courier" } },
    };
    TemporaryFolder const folder;
    for (auto const& [why, file, missing] : cases)
        EXPECT_EQ(missing_font_files(folder.write("book.pdf", file)), missing) << why;
    // This replaces the last case's file. With 128 spaces between them, the key and the name no
    // longer count as a pair.
    folder.write("book.pdf", "/BaseFont" + std::string(128, ' ') + "/Helvetica");
    EXPECT_THAT(missing_font_files(folder.path / "book.pdf"), IsEmpty()) << "too far away to belong together";
    // A file that is not there gives an empty list, not an error.
    EXPECT_THAT(missing_font_files(folder.path / "other.pdf"), IsEmpty());
}

TEST(WrittenFile, HasItsSourcesBesideIt)
{
    TemporaryFolder const folder;
    Toy toy({ { "one", { 6, 10, 2 } }, { "two", { 26 } } });
    auto setting = set_book(toy.inputs(), {}, "first").value();
    ASSERT_TRUE(balance(setting, toy.inputs(), { folder.path / "book.pdf" }));
    // Read after balancing, so the file must match the source that the setting holds by then.
    EXPECT_EQ(folder.read("book.typ"), setting.source);

    std::vector<LayoutFixes> fixes;
    // Two pieces give two sources, numbered from 1 before the extension.
    ASSERT_TRUE(set_in_pieces(toy.inputs(), { { "one" }, { "two" } }, fixes, true, folder.path / "book.pdf"));
    EXPECT_THAT(folder.read("book.1.typ"), testing::HasSubstr("[\"one\"]"));
    EXPECT_THAT(folder.read("book.2.typ"), testing::HasSubstr("[\"two\"]"));
}

}
}
