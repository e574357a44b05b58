#include "tests/docx/reading.hpp"

#include "folvane/import/about.hpp"

#include <gmock/gmock.h>
#include <random>

namespace folvane::import::docx {
namespace {

using namespace word;
using testing::StartsWith;

std::string repeated(std::string const& text, std::size_t times)
{
    std::string all;
    all.reserve(text.size() * times);
    while (times-- > 0)
        all += text;
    return all;
}

std::string numbered_copies(std::string const& text, int times) // with a number in the place of "N"
{
    std::string all;
    for (int number = 0; number < times; ++number)
        all += replace_all(text, "N", std::to_string(number));
    return all;
}

// Its only member says that it has 1,000 bytes.
std::string spaces_that_lie(std::string const& member)
{
    constexpr std::size_t size_in_member = 22, size_in_directory = 24;
    auto bytes = archive({ { member, std::string(120'000'000, ' ') } });
    for (auto const place : { size_in_member, bytes.rfind("PK\1\2") + size_in_directory })
        bytes.replace(place, 4, std::string_view("\xE8\3\0\0", 4));
    return bytes;
}

TEST(BadWordDocument, OneAllowanceEndsAllThatIsTooMuch)
{
    auto const long_text = repeated("word ", 20'000);
    std::pair<std::string_view, std::string> const cases[] = {
        { "spaces", spaces_that_lie("word/document.xml") },
        { "a note", document(paragraph(repeated(note("1"), 100'000)), { { "word/footnotes.xml", element("w:footnotes", element("w:footnote w:id='1'", line(long_text))) } }) },
        { "suggestions", document(paragraph(run(long_text) + numbered_copies("<w:ins w:id='N'><w:r><w:t>a</w:t></w:r></w:ins>", 2'000))) },
        { "open comments", document(numbered_copies("<w:commentRangeStart w:id='N'/>", 2'000) + line(long_text)) },
        { "a chapter's title", document(heading(long_text) + repeated(line("a"), 2'000)) },
    };
    for (auto const& [why, bytes] : cases)
        EXPECT_EQ(outline_of(read_docx(bytes)), "this document unpacks to far more than any manuscript, so Folvane stopped reading it.") << why;
    EXPECT_EQ(about::document_about("a.docx", cases[0].second), about::DocumentAbout {});
}

TEST(BadWordDocument, NoEntityIsExpandedAndNoDepthFollowed)
{
    auto const entities = "<!DOCTYPE d [<!ENTITY a 'aaaa'><!ENTITY b '&a;&a;'><!ENTITY c SYSTEM 'file:///etc/passwd'>]>" + element("w:document", line("&b;&c;"));
    EXPECT_EQ(outline_of(read_docx(archive({ { "word/document.xml", entities } }))), "malformed document.xml: it declares a document type");
    EXPECT_THAT(outline_of(read_docx(document(repeated("<w:p>", 1'000'000) + repeated("</w:p>", 1'000'000)))), StartsWith("malformed document.xml: its elements lie more"));
}

// Well-formed, but with every element in every other.
TEST(BadWordDocument, ElementsInAnyOrderEndInBlocks)
{
    std::vector<std::string> const tags = { "w:p", "w:p", "w:r", "w:r", "w:t", "w:t", "w:rPr", "w:b", "w:tbl", "w:tr", "w:tc", "w:gridSpan w:val='2'", "w:hyperlink", "w:br",
        "w:br w:type='page'", "w:tab", "w:ins w:id='1'", "w:del w:id='2'", "w:fldSimple w:instr='TOC'", "w:fldChar w:fldCharType='end'", "mc:AlternateContent", "mc:Choice",
        "mc:Fallback", "w:rPrChange", "w:framePr w:dropCap='drop'", "w:footnoteReference w:id='1'", "w:commentRangeStart w:id='1'", "w:numId w:val='1'",
        "w:pStyle w:val='Quote'", "w:pStyle w:val='Heading1'" };
    std::mt19937 random(1);
    std::function<std::string(int)> const tree = [&](int depth) {
        std::string content = random() % 2 ? "1. a" : "";
        for (auto count = depth > 0 ? random() % 5 : 0; count > 0; --count)
            content += tree(depth - 1);
        return element(tags[random() % tags.size()], content);
    };
    for (int round = 0; round < 500; ++round) {
        auto const body = tree(6) + element("w:p", tree(5) + tree(5)) + element("w:p", tree(5));
        EXPECT_TRUE(read_docx(document(body), round % 2 ? DecidedChanges {} : DecidedChanges { std::in_place })) << body;
    }
}

}
}
