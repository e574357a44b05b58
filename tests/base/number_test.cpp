/*
 * Checks the small helpers for numbers, hashes, Base64, random text and UTC time, mostly against
 * fixed expected texts. The readers are strict: they take a whole text or refuse it, with no
 * spaces or leftovers allowed. Where there is a writer and a reader, values are sent through both.
 */
#include "base/base64.hpp"
#include "base/hash.hpp"
#include "base/number.hpp"
#include "base/random.hpp"
#include "base/time.hpp"

#include <gtest/gtest.h>

#include <limits>

namespace folvane {
namespace {

TEST(Number, WritesWhateverTheLocale)
{
    EXPECT_EQ(fixed_decimals(1.46, 4), "1.4600");
    EXPECT_EQ(fixed_decimals(-0.5, 0), "-0");
    EXPECT_EQ(shortest_decimal(100000.0), "100000");
    EXPECT_EQ(shortest_decimal(5.5), "5.5");
    EXPECT_EQ(shortest_decimal(0.1f), "0.1");
    EXPECT_EQ(shortest_decimal(-1e-7), "-0.0000001");
    // The largest double is about 1.8e308, which takes 309 digits when written without an
    // exponent.
    EXPECT_EQ(shortest_decimal(std::numeric_limits<double>::max()).size(), 309u);
}

TEST(Number, WritesJson)
{
    struct Case {
        double value;
        std::string_view text;
    };
    // Whole values keep a ".0" so that they still read as decimals. Plain digits serve from
    // 0.00001 up to 1e15, while 0.000001 and 1e16 take an exponent. JSON has no infinity or NaN,
    // so these become null.
    constexpr Case cases[] = {
        { 15, "15.0" },
        { 14.99, "14.99" },
        { 1500, "1500.0" },
        { 0.00001, "0.00001" },
        { 0.000001, "1e-6" },
        { 1.5e-7, "1.5e-7" },
        { 123456789012345678e0, "1.2345678901234568e+17" },
        { 1e15, "1000000000000000.0" },
        { 1e16, "1e+16" },
        { -2.5e100, "-2.5e+100" },
        { 0.0, "0.0" },
        { -0.0, "-0.0" },
        { std::numeric_limits<double>::infinity(), "null" },
        { std::numeric_limits<double>::quiet_NaN(), "null" },
    };
    for (auto const& [value, text] : cases)
        EXPECT_EQ(json_number(value), text);
}

TEST(Number, ReadsWholeTextsOrNothing)
{
    EXPECT_EQ(read_integer("-9223372036854775808"), std::numeric_limits<std::int64_t>::min());
    EXPECT_EQ(read_unsigned("18446744073709551615"), std::numeric_limits<std::uint64_t>::max());
    EXPECT_EQ(read_decimal("1e3"), 1000);
    EXPECT_EQ(read_decimal("-5.5"), -5.5);
    for (auto text : { "", " 1", "1 ", "+1", "1,5", "0x10", "nan", "inf", "1e999", "99999999999999999999999999x" })
        EXPECT_FALSE(read_integer(text) || read_unsigned(text) || read_decimal(text)) << text;
    EXPECT_FALSE(read_unsigned("-1"));
    EXPECT_FALSE(read_integer("9223372036854775808"));
}

TEST(Hash, GivesThePublishedValues)
{
    EXPECT_EQ(hex_16(fnv1a_64("")), "cbf29ce484222325");
    EXPECT_EQ(hex_16(fnv1a_64("foobar")), "85944171f73967e8");
    // A former hash can be passed as the start, so hashing "foo" and then "bar" equals hashing
    // "foobar" in one go.
    EXPECT_EQ(fnv1a_64("bar", fnv1a_64("foo")), fnv1a_64("foobar"));
    EXPECT_EQ(hex_16(255), "00000000000000ff");

    EXPECT_EQ(hex_16(siphash_64("", { 2, 4 })), "1e924b9d737700d7");
    auto hash = siphash_128("abc");
    EXPECT_EQ(hex_16(hash.low) + hex_16(hash.high), "64b4eeb45bb5ba18f62f6f431c20d2cd");
    // The length goes in front as eight bytes, lowest first: 3 and seven zeros, then "abc", 11
    // bytes in total.
    EXPECT_EQ(siphash_128_with_length("abc"), siphash_128(std::string_view("\3\0\0\0\0\0\0\0abc", 11)));
    // A zero byte at the end must change the hash, so the text is not simply padded with zeros.
    EXPECT_NE(siphash_64("eight by"), siphash_64(std::string_view("eight by\0", 9)));
}

TEST(Base64, IsStrict)
{
    struct Case {
        std::string_view bytes, text;
    };
    // The literal is split before "a", which would otherwise be read as another digit of the
    // escape \xFE.
    constexpr Case cases[] = { { "", "" }, { "f", "Zg==" }, { "fo", "Zm8=" }, { "foo", "Zm9v" }, { "\xFB\xFF\xFE"
                                                                                                   "a",
                                                                                                     "+//+YQ==" } };
    for (auto const& [bytes, text] : cases) {
        EXPECT_EQ(encode_base64(bytes), text);
        EXPECT_EQ(decode_base64(text), bytes);
    }
    // "Zh==" decodes to the same byte as "Zg==" but has a stray bit set in the unused part of its
    // second character, so it is refused.
    for (auto text : { "Zg", "Zg=", "Zh==", "Zm9=", "Z===", "====", "Zg==Zg==", "Zm9v\n", "Zm-_", " Zm9v" })
        EXPECT_FALSE(decode_base64(text)) << text;
}

TEST(Random, HasTheLengthAndTheAlphabet)
{
    auto text = random_text(1000);
    EXPECT_EQ(text.size(), 1000u);
    EXPECT_EQ(text.find_first_not_of("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_"), text.npos);
    EXPECT_NE(random_text(22), random_text(22));
}

TEST(Time, WritesAndReadsUtc)
{
    // The third time lies one second before the epoch, so negative counts must work too.
    for (auto text : { "1970-01-01T00:00:00Z", "2024-02-29T23:59:59Z", "1969-12-31T23:59:59Z", "0999-01-01T00:00:00Z" }) {
        auto time = read_utc_time(text);
        ASSERT_TRUE(time) << text;
        EXPECT_EQ(utc_time_text(*time), text);
    }
    // These seconds fall at 09:30 UTC on that day; the time of day is cut off.
    EXPECT_EQ(date_text(std::chrono::sys_seconds(std::chrono::seconds(1772357400))), "2026-03-01");
    for (auto text : { "2023-02-29T00:00:00Z", "2024-01-01T24:00:00Z", "2024-01-01 00:00:00Z", "2024-01-01T00:00:00", "" })
        EXPECT_FALSE(read_utc_time(text)) << text;
}

}
}
