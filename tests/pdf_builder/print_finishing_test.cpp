// Print finishing reads our files as text, with a handful of searches. These habits keep it right.
#include "tests/pdf_builder/written_file.hpp"

#include "base/number.hpp"
#include "base/text.hpp"
#include "tests/pdf_builder/shaped_line.hpp"

#include <zlib.h>

namespace {

using namespace folvane;
using namespace folvane::pdf_builder;

// Uses one face with CFF outlines (.otf) and one with TrueType outlines (.ttf), since their
// programs are embedded under different keys. Both occur on each of the three pages, yet each
// should be embedded once.
std::string book(configure::SerializeSettings settings)
{
    auto garamond = Typeface::carried("eb-garamond/EBGaramond-Regular.otf"), jost = Typeface::carried("jost/Jost-Regular.ttf");
    document::Document document(std::move(settings));
    for (int pages = 0; pages < 3; ++pages) {
        auto page = document.start_page();
        page.surface().set_fill(graphics::paint::Fill { .paint = graphics::color::Rgb { 9, 9, 9 } });
        for (auto const& face : { garamond, jost }) {
            auto line = face.shape("words");
            page.surface().draw_glyph_run({ 20, 20 }, line.glyphs, face.font, line.text, 10);
        }
        page.finish();
    }
    return finished(std::move(document));
}

// Splitting gives one part more than there are matches.
std::size_t count(std::string_view text, std::string_view part) { return split(text, part).size() - 1; }

// Offers one byte more than the size expected. A program longer than its stated length then comes
// out as size + 1 and fails the comparison, where an exact buffer would hide the surplus.
std::string inflated(std::string_view bytes, std::size_t size)
{
    std::string result(size + 1, '\0');
    auto length = static_cast<uLongf>(result.size());
    uncompress(reinterpret_cast<Bytef*>(result.data()), &length, reinterpret_cast<Bytef const*>(bytes.data()), bytes.size());
    result.resize(length);
    return result;
}

TEST(PrintFinishing, FindsItsWayThroughOurFiles)
{
    auto readable = readable_settings();
    for (auto const& settings : { configure::SerializeSettings {}, readable }) {
        auto file = replace_all(book(settings), "/Type /", "/Type/"); // either will do
        EXPECT_EQ(count(file, "\nxref\n"), 1U);
        EXPECT_EQ(count(file, "\ntrailer\n"), 1U);
        // What follows the name is part of the search, because "/Type/Page" alone would also find
        // "/Type/Pages". Compact files go on with a slash and readable ones with a line break.
        EXPECT_EQ(count(file, "/Type/Page/") + count(file, "/Type/Page\n"), 3U);
        EXPECT_EQ(count(file, "/Type/FontDescriptor"), 2U);
        EXPECT_EQ(count(file, "/FontFile"), 2U) << "no face without its program";
        EXPECT_EQ(count(file, "/Subtype/CIDFontType0C") + count(file, "/Subtype /CIDFontType0C"), 1U);
        EXPECT_FALSE(file.contains("/S/Transparency") || file.contains("/SMask") || file.contains("/ca") || file.contains("/BM"));
        // The whole list of pages has to stand directly in the array and within these 30
        // characters.
        auto kids = file.substr(file.find("/Kids"), 30);
        EXPECT_EQ(count(kids.substr(0, kids.find(']')), " 0 R"), 3U) << kids;
    }
    // The colour is set once per page but written for each run of glyphs: 3 pages with 2 runs make
    // 6.
    EXPECT_EQ(count(book(readable), " rg\n"), 6U);
}

TEST(PrintFinishing, ComparesTheLengthOfTrueTypePrograms)
{
    auto settings = readable_settings();
    auto file = book(settings);
    // Steps over the nine characters of the key; the 7 below does the same for "stream" and its
    // line break.
    auto at = file.find("/Length1 ") + 9;
    auto length = read_unsigned(file.substr(at, file.find('\n', at) - at)).value();
    auto start = file.find("stream\n", at) + 7;
    auto program = inflated(std::string_view(file).substr(start, file.find("\nendstream", start) - start), length);
    EXPECT_EQ(program.size(), length) << "compressed though nothing else is";
    // The explicit length is needed because the string begins with a NUL. These four bytes open a
    // TrueType program.
    EXPECT_TRUE(program.starts_with(std::string_view("\0\1\0\0", 4)));
}

}
