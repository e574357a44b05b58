// The Word document that an editor gets.
#include "folvane/render/docx.hpp"

#include "base/drawing.hpp"
#include "base/files.hpp"
#include "base/pictures.hpp"
#include "base/zip.hpp"
#include "folvane/import/markdown.hpp"
#include "folvane/import/sections.hpp"
#include "tests/temporary_folder.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <regex>
#include <set>

namespace folvane::render::docx {
namespace {

using testing::HasSubstr;
using testing::Not;

struct EditorsCopy {
    EditorsCopy(TemporaryFolder const& book, std::string_view markdown, std::string_view language, std::span<DocxQuery const> queries = {})
    {
        auto const sections = import::sections::classify(import::markdown::read(markdown), 1, {}, {});
        file = files::read(write_pass_docx(sections, book.path / "copy.docx", book.path, queries, language).value()).value();
    }
    std::string part(std::string const& name) const { return zip::Reader::open(file).value().read(name, 10'000'000).value(); }

    std::string file;
};

// What the group of the pattern holds, wherever it fits.
std::vector<std::string> all_in(std::string const& xml, std::string const& pattern)
{
    std::regex const regex(pattern);
    std::vector<std::string> all;
    for (std::sregex_iterator found(xml.begin(), xml.end(), regex); found != std::sregex_iterator(); ++found)
        all.push_back((*found)[1]);
    return all;
}

std::size_t different(std::vector<std::string> const& all) { return std::set(all.begin(), all.end()).size(); }

}

TEST(EditorsCopy, SaysInWhichDirectionItRuns)
{
    TemporaryFolder const book;
    EditorsCopy const hebrew(book, "הוא פגש את *John* Smith **היום**.\n\nNot a word of it.\n", "he");
    auto const text = hebrew.part("word/document.xml");
    auto const run = [](std::string const& properties, std::string const& words) {
        return "<w:r>" + (properties.empty() ? "" : "<w:rPr>" + properties + "</w:rPr>") + "<w:t xml:space=\"preserve\">" + words + "</w:t></w:r>";
    };
    EXPECT_THAT(text, HasSubstr("<w:p>" + run("<w:rtl/>", "הוא פגש את ") + run("<w:i/><w:iCs/>", "John") + run("", " Smith") + run("<w:rtl/>", " ") + run("<w:b/><w:bCs/><w:rtl/>", "היום") + run("<w:rtl/>", ".") + "</w:p>"));
    EXPECT_THAT(text, HasSubstr("<w:p><w:pPr><w:bidi w:val=\"0\"/></w:pPr>" + run("", "Not a word of it.")));
    EXPECT_THAT(hebrew.part("word/styles.xml"), HasSubstr("w:styleId=\"Normal\"><w:name w:val=\"Normal\"/><w:pPr><w:bidi/>"));

    EditorsCopy const english(book, "He said שלום to *them*.\n\nשלום, חברים.\n", "en");
    EXPECT_THAT(english.part("word/document.xml"), HasSubstr("<w:p>" + run("", "He said ") + run("<w:rtl/>", "שלום") + run("", " to ")));
    EXPECT_THAT(english.part("word/document.xml"), HasSubstr("<w:p><w:pPr><w:bidi/></w:pPr>" + run("<w:rtl/>", "שלום, חברים.")));
    EXPECT_THAT(english.part("word/styles.xml"), Not(HasSubstr("<w:bidi/>")));
}

TEST(EditorsCopy, HoldsDrawingsAsPicturesInTheirOwnShape)
{
    TemporaryFolder const book;
    std::string const drawing = "<svg xmlns='http://www.w3.org/2000/svg' width='400' height='100'><rect width='400' height='100' fill='red'/></svg>";
    book.write("plan.svg", drawing);
    book.write("plan.pdf", drawing::to_pdf(*drawing::read(std::make_shared<std::string const>(drawing)).value(), { 100, 50 }).value());
    EditorsCopy const copy(book, "![](plan.svg)\n\n![](plan.pdf)\n", "en");
    EXPECT_EQ(picture_info(copy.part("word/media/image1.png")).value().size, (PixelSize { 1600, 400 }));
    EXPECT_EQ(picture_info(copy.part("word/media/image2.png")).value().size, (PixelSize { 1600, 800 }));
    EXPECT_THAT(copy.part("word/document.xml"), testing::AllOf(HasSubstr("cx=\"5486400\" cy=\"1371600\""), HasSubstr("cx=\"5486400\" cy=\"2743200\"")));
}

// LibreOffice opens a document that breaks them.
TEST(EditorsCopy, KeepsTheRulesThatWordHasForItsDocuments)
{
    // The schema of Word documents orders the properties of a paragraph so. One that is written for the first time takes its place here.
    constexpr std::string_view order[] = { "pStyle", "pageBreakBefore", "numPr", "ilvl", "numId", "bidi", "spacing", "ind", "jc", "outlineLvl" };

    TemporaryFolder const book;
    for (auto const* name : { "bell.png", "figures/island.png", "figures/storm.png", "figures/wave.png" })
        book.write(name, files::read("tests/data/pictures/opaque.png").value());
    auto const text = files::read("tests/data/chapters/everything.md").value()
        + "\n# אחרי הסערה\n\n## And after it\n\n![](figures/storm.png)\n\n![](figures/storm.png)\n\n| One |\n|---|\n| a |\n";
    DocxQuery const query { .about = "lamp", .turns = { { "Ed", "Lit?" }, { "Ann", "Yes." } } };
    for (auto const* language : { "en", "he" }) {
        EditorsCopy const copy(book, text, language, { &query, 1 });

        auto const document = copy.part("word/document.xml");
        for (auto const& properties : all_in(document + copy.part("word/styles.xml") + copy.part("word/numbering.xml"), "<w:pPr>(.*?)</w:pPr>")) {
            std::vector<std::ptrdiff_t> places;
            for (auto const& name : all_in(properties, "<w:(\\w+)"))
                places.push_back(std::ranges::find(order, name) - order);
            EXPECT_TRUE(std::ranges::is_sorted(places) && std::ranges::count(places, std::ssize(order)) == 0) << properties;
        }
        EXPECT_THAT(all_in(all_in(document, "<w:pgMar(.*?)/>").at(0), " w:(\\w+)"), testing::UnorderedElementsAre("top", "right", "bottom", "left", "header", "footer", "gutter"));

        auto const pictures = all_in(document, "<wp:docPr id=\"(\\d+)\"");
        EXPECT_EQ(pictures.size(), 6u);
        EXPECT_EQ(different(pictures), pictures.size());

        std::vector<std::size_t> columns;
        for (auto const& grid : all_in(document, "</w:tblPr>\\s*<w:tblGrid>(.*?)</w:tblGrid>"))
            columns.push_back(all_in(grid, "(<w:gridCol )").size());
        EXPECT_THAT(columns, testing::ElementsAre(3, 1));

        EXPECT_THAT(copy.part("word/settings.xml"), HasSubstr(R"(<w:compatSetting w:name="compatibilityMode" w:uri="http://schemas.microsoft.com/office/word" w:val="15"/>)"));
        auto const relationships = copy.part("word/_rels/document.xml.rels"), types = copy.part("[Content_Types].xml");
        auto const ids = all_in(relationships, " Id=\"(\\w+)\"");
        EXPECT_EQ(different(ids), ids.size());
        for (std::string const part : { "styles", "numbering", "settings", "comments", "commentsExtended", "commentsIds" }) {
            EXPECT_THAT(relationships, HasSubstr("/" + part + "\" Target=\"" + part + ".xml\""));
            EXPECT_THAT(types, HasSubstr("\"/word/" + part + ".xml\" ContentType=\"application/vnd.openxmlformats-officedocument.wordprocessingml." + part + "+xml\""));
        }
    }
}

}
