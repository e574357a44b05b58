// The Word document that an editor gets.
#include "folvane/render/docx.hpp"

#include "base/drawing.hpp"
#include "base/files.hpp"
#include "base/pictures.hpp"
#include "base/zip.hpp"
#include "folvane/import/markdown.hpp"
#include "tests/temporary_folder.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace folvane::render::docx {
namespace {

using testing::HasSubstr;
using testing::Not;

struct EditorsCopy {
    EditorsCopy(TemporaryFolder const& book, std::string_view markdown, std::string_view language)
    {
        ir::Section const section { .id = "one", .blocks = import::markdown::read(markdown) };
        file = files::read(write_pass_docx({ &section, 1 }, book.path / "copy.docx", book.path, {}, language).value()).value();
    }
    std::string part(std::string const& name) const { return zip::Reader::open(file).value().read(name, 10'000'000).value(); }

    std::string file;
};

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

}
