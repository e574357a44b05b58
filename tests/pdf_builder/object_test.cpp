/*
 * Checks the lowest layer of the builder, which turns values into PDF syntax. Single values go
 * through written; a Chunk collects whole objects, can be appended to another one under new
 * numbers, and keeps the largest sizes it has seen. The expected strings are exact, down to spaces
 * and the order of keys.
 */
#include "pdf_builder/object.hpp"

#include "base/internal_fault.hpp"

#include <gtest/gtest.h>
#include <limits>

namespace {

using namespace folvane;
using namespace folvane::pdf_builder::object;

TEST(Objects, AreWrittenAsText)
{
    struct Case {
        char const* why;
        Value value;
        std::string_view text;
    };
    // Text in printable ASCII stays a literal string, with structural characters as octal escapes,
    // so ">" becomes \076. Anything else turns into UTF-16 behind the mark FEFF: 😀 lies above FFFF
    // and takes the pair D83D DE00. Byte strings get no such mark and keep their bytes, in
    // hexadecimal if need be.
    Case const cases[] = {
        { "whole numbers have no point", 595.0, "595" },
        { "the shortest text of single precision", 0.1, "0.1" },
        { "one that has no short text", 210 / 25.4 * 72, "595.2756" },
        { "zero has no sign", -0.0, "0" },
        { "never an exponent", 1e-7, "0.0000001" },
        { "nor for large numbers", 3e9, "3000000000" },
        { "bytes count as numbers", std::uint8_t { 7 }, "7" },
        { "a name", Name { "A B/C#(é" }, "/A#20B#2FC#23#28#C3#A9" },
        { "plain text", TextString { "Am\\elie (2)" }, "(Am\\\\elie \\(2\\))" },
        { "text that looks like structure", TextString { "A >> B << C/BM" }, "(A \\076\\076 B \\074\\074 C\\057BM)" },
        { "other text, with surrogates", TextString { "é😀" }, "<FEFF00E9D83DDE00>" },
        { "broken UTF-8", TextString { "a\xFF" }, "<FEFF0061FFFD>" },
        { "a line break is no plain text", TextString { "a\nb" }, "<FEFF0061000A0062>" },
        { "an address", ByteString { "https://a.b/?q=(1)\n" }, "(https:\\057\\057a.b\\057?q=\\(1\\)\\012)" },
        { "other bytes", ByteString { "a\x80" }, "<6180>" },
        { "a list", Array { 1, true, Null {}, Ref { 12 }, Name { "X" } }, "[1 true null 12 0 R /X]" },
        { "a dictionary keeps its order", Dictionary { { "Type", Name { "Page" } }, { "A", 1 }, { "B", Array {} }, { "C", Dictionary {} } }, "<</Type/Page/A 1/B[]/C<<>>>>" },
        { "a space behind a hexadecimal string", Dictionary { { "Title", TextString { "é" } } }, "<</Title<FEFF00E9> >>" },
    };
    for (auto const& [why, value, text] : cases)
        EXPECT_EQ(written(value), text) << why;

    EXPECT_EQ(written(Dictionary { { "Type", Name { "Page" } }, { "Kids", Array { Dictionary { { "A", 1 } } } } }, Layout::Readable),
        "<<\n  /Type /Page\n  /Kids [<<\n    /A 1\n  >>]\n>>");
    EXPECT_THROW(written(std::numeric_limits<double>::infinity()), InternalFault);
    // Finite as a double, but far beyond the range of single precision.
    EXPECT_THROW(written(1e300), InternalFault);
}

TEST(Objects, GetNewNumbersWithoutASearchForThem)
{
    Chunk chunk;
    // The text only looks like a reference. Renumbering must change Next and leave these
    // characters alone, and the same holds for the stream below.
    chunk.write({ 12 }, Dictionary { { "Next", Ref { 5 } }, { "Text", TextString { "12 0 R" } } });
    chunk.write_stream({ 5 }, { { "Back", Ref { 12 } } }, "5 0 R and 12 0 obj");

    Chunk file(Layout::Compact, "%PDF\n");
    // One number gets shorter, 12 to 1, and the other longer, 5 to 100000, so everything behind
    // them moves. Objects stay in the order of writing.
    file.append(chunk, [](Ref old) { return Ref { old.number == 12 ? 1 : 100'000 }; });
    EXPECT_EQ(file.bytes(), "%PDF\n"
                            "1 0 obj\n<</Next 100000 0 R/Text(12 0 R)>>\nendobj\n"
                            "100000 0 obj\n<</Length 18/Back 1 0 R>>\nstream\n5 0 R and 12 0 obj\nendstream\nendobj\n");
    ASSERT_EQ(file.objects().size(), 2U);
    // Offsets must fit the renumbered bytes and include the header: the first object begins at 5,
    // behind "%PDF\n".
    for (auto const& [offset, ref] : file.objects())
        EXPECT_TRUE(file.bytes().substr(offset).starts_with(std::to_string(ref.number) + " 0 obj"));
}

TEST(Objects, RememberTheLargestOfAll)
{
    Chunk chunk;
    // The real counts by its absolute value, and the string by its encoded bytes: FE FF 00 E9
    // makes 4. The array has four elements and the inner dictionary two entries.
    chunk.write({ 1 }, Array { -40'000.5, Name { "Four" }, TextString { "é" }, Dictionary { { "A", 1 }, { "B", 2 } } });
    EXPECT_EQ(chunk.limits().real, 40'000.5);
    EXPECT_EQ(chunk.limits().name, 4U);
    EXPECT_EQ(chunk.limits().string, 4U);
    EXPECT_EQ(chunk.limits().array, 4U);
    EXPECT_EQ(chunk.limits().dictionary, 2U);
}

}
