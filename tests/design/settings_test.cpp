/*
 * Checks how text typed for a design setting becomes the TOML value that is stored, or the refusal
 * the user reads. The tests climb in layers: check_value judges one value against its key,
 * read_setting_input adds steps and = relative to a shipped style, and option_values turns an
 * option of an Essential into such settings. The last test goes the other way and finds the option
 * from a loaded design. Values and refusals are both compared as text, so they can share a table
 * column.
 */
#include "folvane/design.hpp"

#include "base/text.hpp"
#include "folvane/tomledit.hpp"

#include <gtest/gtest.h>

namespace folvane::design {
namespace {

// The value as TOML writes it, so that 1 and 1.0 differ; or the refusal.
std::string outcome(Result<TomlValue> const& value) { return value ? toml_text(*value) : full_text(value.error()); }

TEST(DesignSettings, ChecksWhatIsTyped)
{
    struct Case {
        std::string_view key, text, expected;
    };
    // A bare number takes the unit of its key, so 11 becomes 11pt and .75 becomes 0.75in, while a
    // typed unit is kept. Limits are converted into the typed unit before they are quoted: the top
    // margin's 14.4 to 180 in points is 5.08 to 63.5 in millimetres, as 14.4 / 72 * 25.4 = 5.08.
    // Both ends are allowed, which the 5.08mm and 63.5mm rows pin down.
    constexpr Case cases[] = {
        { "type.size", "11", "\"11pt\"" },
        { "type.size", " 11.50 pt\u00a0", "\"11.5pt\"" },
        { "type.size", "11.5PT", "\"11.5pt\"" },
        { "type.size", "4mm", "size is measured in pt" },
        { "type.size", "30", "Size is between 7 and 24" },
        { "type.size", "", "“” is not a length" },
        { "type.size", "1.2.3pt", "“1.2.3pt” is not a length" },
        { "type.indent", "1cm", "paragraph indent is measured in em or in or mm" },
        { "type.indent", "34mm", "Paragraph indent is between 0 and 33.8667" },
        { "chapter.image_width", "0.04in", "Its width is between 0.0486 and 4" },
        { "chapter.image_width", "4in", "\"4in\"" },
        { "chapter.title_tracking", "-0.05", "\"-0.05em\"" },
        { "scene_break.space", "144pt", "\"144pt\"" },
        { "page.margin_top", ".75", "\"0.75in\"" },
        { "page.margin_top", "15mm", "\"15mm\"" },
        { "page.margin_top", "5.08mm", "\"5.08mm\"" },
        { "page.margin_top", "63.5mm", "\"63.5mm\"" },
        { "page.margin_top", "2mm", "Top margin is between 5.08 and 63.5" },
        { "page.margin_top", "100mm", "Top margin is between 5.08 and 63.5" },
        { "page.margin_top", "181pt", "Top margin is between 14.4 and 180" },
        { "type.leading", "1.456", "1.46" },
        { "type.leading", "2", "2.0" },
        { "type.leading", "1,5", "“1,5” is not a number" },
        { "type.leading", "2.5", "Line spacing is between 1 and 2.4" },
        { "type.widow_cost", "+50", "50" },
        { "type.widow_cost", "050", "50" },
        { "type.widow_cost", "50.0", "“50.0” is not a whole number" },
        { "type.widow_cost", "+-5", "“+-5” is not a whole number" },
        { "type.widow_cost", "101", "How hard to avoid a widow is between 0 and 100" },
        { "type.justify", "off", "false" },
        { "type.justify", "Yes", "“Yes” is not yes or no" },
        { "colors.text", "#1A1a1a", "\"#1A1a1a\"" },
        { "colors.text", "#1a1a1", "“#1a1a1” is not a colour like #8a6a3d" },
        { "fonts.body", "Jost", "a face is set with its own two fields" },
        { "chapter.image", "art/Leaf.SVG", "\"art/Leaf.SVG\"" },
        { "chapter.image", "", "\"\"" },
        { "chapter.image", "leaf.gif", "“leaf.gif” is not a svg or png or jpg or jpeg or pdf file" },
        { "chapter.starts_on", "Recto", "“Recto” is not one of: recto, verso, any" },
        { "part.number_format", "", "\"\"" },
        { "page.trim", "7x10in", "\"7x10in\"" },
        { "page.trim", "A5", "\"148x210mm\"" },
        { "page.trim", "5,5x8,5in", "“5,5x8,5in” is not a size like 5.5x8.5in" },
        { "epub.max_width", "40", "\"40em\"" },
        { "epub.max_width", "wide", "“wide” is neither a width like 38em nor “none”" },
    };
    // design_key gives a pointer that is dereferenced here, so a key in the table has to be one it
    // knows, even where a refusal is expected.
    for (auto const& [key, text, expected] : cases)
        EXPECT_EQ(outcome(check_value(*design_key(key), text)), expected) << key << " " << text;
    // Keys match exactly, without trimming or folding case. fonts.body is a key, but the typst
    // list inside it is not.
    for (auto key : { "Type.size", " type.size", "type.size.", "fonts.body.typst", "book.sink" })
        EXPECT_EQ(design_key(key), nullptr) << key;
}

TEST(DesignSettings, MovesWhatTheStyleStates)
{
    struct Case {
        std::string_view style, key, input, expected;
    };
    // verso states 10.5pt, so +0.5 gives 11pt. A step past a limit stops there, 10.5 - 100
    // becoming 7pt, whereas a typed 30 is refused. The sign has to be the first character: with a
    // space before it, +12 is read as a plain 12 and not as 10.5 + 12. The moved number still
    // passes the ordinary check, so 100 - 49.5 is refused as 50.5.
    constexpr Case cases[] = {
        { "verso", "type.size", "+0.5", "\"11pt\"" },
        { "verso", "type.size", "-100", "\"7pt\"" },
        { "verso", "type.size", "+100", "\"24pt\"" },
        { "verso", "type.size", "=", "\"10.5pt\"" },
        { "verso", "type.size", " +12", "\"12pt\"" },
        { "verso", "type.size", "+x\"", "\"+x\\\"\" is not a step" },
        { "verso", "type.widow_weight", "+1", "3" },
        { "verso", "type.widow_weight", "=", "2.0" },
        { "verso", "type.widow_cost", "-49.5", "“50.5” is not a whole number" },
        { "verso", "chapter.starts_on", "+1", "chapter.starts_on cannot be moved by +1" },
        { "verso", "type.justify", "-1", "type.justify cannot be moved by -1" },
        { "mine", "type.size", "=", "mine does not state type.size, so there is nothing to move from" },
        { "mine", "type.size", "12", "\"12pt\"" },
        { "verso", "book.sink", "=", "book.sink is not a setting" },
    };
    for (auto const& [style, key, input, expected] : cases)
        EXPECT_EQ(outcome(read_setting_input(style, key, input)), expected) << key << " " << input;
}

TEST(DesignSettings, WritesShortNumbers)
{
    // Four decimals at most are kept, rounded, and zeros at the end are dropped. -0.00004 rounds
    // to zero and has to lose its sign as well, or it would print as -0.
    std::pair<double, std::string_view> const cases[] = { { 10, "10" }, { 0.25, "0.25" }, { 1.23456, "1.2346" }, { 0.00004, "0" }, { -0.05, "-0.05" }, { -0.00004, "0" } };
    for (auto const& [number, text] : cases)
        EXPECT_EQ(number_text(number), text);
}

std::string settings(std::string_view style, std::string_view essential, std::string_view option)
{
    auto const* chosen = find_option(*find_essential(essential).value(), option).value();
    auto values = option_values(style, *chosen);
    if (!values)
        return full_text(values.error());
    std::vector<std::string> texts;
    for (auto const& [key, value] : *values)
        texts.push_back(key + " " + value_text(&value));
    return join(texts, ", ");
}

TEST(Essentials, BecomeSettings)
{
    struct Case {
        std::string_view style, essential, option, expected;
    };
    // An option can hold a step or a fixed value. "larger" is +1 and needs a stated size to start
    // from, 10.5pt + 1 = 11.5pt, so it is refused for "mine"; "large_print" names 16pt and 1.6
    // outright and works there too.
    constexpr Case cases[] = {
        { "verso", "body_size", "larger", "type.size 11.5pt" },
        { "verso", "body_size", "smaller", "type.size 9.75pt" },
        { "verso", "body_size", "large_print", "type.size 16pt, type.leading 1.6" },
        { "verso", "line_spacing", "open", "type.leading 1.62" },
        { "lantern", "chapter_opening", "dramatic", "chapter.sink 0.42, chapter.title_size 2.3em" },
        { "mine", "body_size", "larger", "mine does not state type.size, so there is nothing to move from" },
        { "mine", "body_size", "large_print", "type.size 16pt, type.leading 1.6" },
        { "mine", "first_paragraph", "plain", "chapter.opener plain" },
    };
    for (auto const& [style, essential, option, expected] : cases)
        EXPECT_EQ(settings(style, essential, option), expected) << essential << " " << option;

    auto const& sizes = *find_essential("body_size").value();
    EXPECT_EQ(describe_option("verso", *find_option(sizes, "larger").value()), (std::vector<std::string> { "size: 11.5pt" }));
    // A description does not refuse where the style states no size; it shows the bare step
    // instead.
    EXPECT_EQ(describe_option("mine", *find_option(sizes, "larger").value()), (std::vector<std::string> { "size: +1" }));
    EXPECT_EQ(full_text(find_essential("size").error()), "size is not one of the Essentials");
    EXPECT_EQ(full_text(find_option(sizes, "huge").error()), "\"huge\" is not one of the Body size arrangements");
}

TEST(Essentials, KnowWhichOptionABookHas)
{
    auto const& sizes = *find_essential("body_size").value();
    auto design = theme::load("verso").value();
    // Captures the design by reference, so each call judges it as the lines before have left it. A
    // null option means that no arrangement matches.
    auto current = [&] {
        auto const* option = current_option(sizes, "verso", design);
        return option ? option->id : "adjusted";
    };
    EXPECT_EQ(current(), "standard");
    theme::set_at_path(design, "type.size", { "11.5pt" });
    EXPECT_EQ(current(), "larger");
    // Lies between the standard 10.5pt and the larger 11.5pt; the nearest option is not good
    // enough.
    theme::set_at_path(design, "type.size", { "11.25pt" });
    EXPECT_EQ(current(), "adjusted");
    // The two sides must differ: an Essential without options needs a key that design_key knows,
    // and one with options a key that it does not know. Having both or neither fails.
    for (auto const& essential : ESSENTIALS)
        EXPECT_NE(essential.options.empty(), design_key(essential.key) == nullptr) << essential.id;
}

}
}
