/*
 * Checks how lengths and page sizes are read from loosely written text, brought to one spelling
 * and converted between units. Tables pair an input with its normal spelling, where an empty
 * spelling means that the input is refused. Conversions rest on 25.4 millimetres, 2.54 centimetres
 * or 72 points to the inch.
 */
#include "base/length.hpp"

#include "base/internal_fault.hpp"

#include <gtest/gtest.h>

using namespace folvane;

TEST(Length, IsReadWithItsUnit)
{
    struct Case {
        std::string_view text, read_as;
        std::optional<double> inches;
    };
    // A bare number counts as inches. "0.3em" is a valid length but has no inches, as an em
    // depends on the size of the type.
    constexpr Case cases[] = {
        { "0.75in", "0.75in", 0.75 },
        { " 19 mm ", "19mm", 19 / 25.4 },
        { "1.5 CM", "1.5cm", 1.5 / 2.54 },
        { "12pt", "12pt", 12 / 72.0 },
        { "2", "2in", 2 },
        { "2 inches", "2in", 2 },
        { "+.5in", "0.5in", 0.5 },
        { "-3mm", "-3mm", -3 / 25.4 },
        { "0.3em", "0.3em", {} },
        { "0,75in", "", {} },
        { "3px", "", {} },
        { "1e3in", "", {} },
        { "in", "", {} },
        { "", "", {} },
    };
    for (auto const& [text, read_as, inches] : cases) {
        auto const length = read_length(text);
        EXPECT_EQ(length ? length_text(*length) : "", read_as) << text;
        EXPECT_EQ(read_inches(text), inches) << text;
    }
    EXPECT_EQ(read_length("11", LengthUnit::Points), (Length { 11, LengthUnit::Points }));
}

TEST(Length, IsMeasuredInPoints)
{
    EXPECT_EQ((Length { 10.5, LengthUnit::Points }.points()), 10.5);
    // Ems need the type size that is passed in: 2 times 11 gives 22. Inches ignore it: 0.5 times
    // 72 gives 36.
    EXPECT_EQ((Length { 2, LengthUnit::Ems }.points(11)), 22);
    EXPECT_EQ((Length { 0.5, LengthUnit::Inches }.points(11)), 36);
    EXPECT_THROW((Length { 2, LengthUnit::Ems }.inches()), InternalFault);
}

TEST(Length, OfBothSidesMakesATrim)
{
    struct Case {
        std::string_view text, read_as;
    };
    // A unit behind the second side holds for both; sides with different units keep their own.
    constexpr Case cases[] = {
        { "5.5x8.5in", "5.5x8.5in" },
        { "6 x 9 in", "6x9in" },
        { "6x9", "6x9in" },
        { "148×210MM", "148x210mm" },
        { "396x612pt", "396x612pt" },
        { "6in x 9in", "6x9in" },
        { "14.8cm x 210mm", "14.8cmx210mm" },
        { "A5", "148x210mm" },
        { "5,5x8,5in", "" },
        { "148x210", "" }, // millimetres, surely, and no page of 148 inches
        { "0x9in", "" },
        { "6x9em", "" },
        { "6x9px", "" },
        { "5x8x1in", "" },
        { "huge", "" },
    };
    for (auto const& [text, read_as] : cases) {
        auto const trim = read_trim(text);
        EXPECT_EQ(trim ? trim_text(*trim) : "", read_as) << text;
    }
    // 148 / 25.4 is about 5.8268.
    EXPECT_NEAR(read_trim("148x210mm")->inches().width, 5.8268, 0.0001);
}
