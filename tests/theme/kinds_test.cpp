/*
 * Loads settings as a book would write them over the athenaeum design and checks in which kind
 * they come out. The first test goes through loaded(), which parses one line of TOML, lays it over
 * the design and gives the value back as text; a value that its key can't take gives way to the
 * design's own. The second test asks a loaded design through the typed readers instead.
 */
#include "folvane/theme.hpp"

#include <gtest/gtest.h>

namespace folvane::theme {
namespace {

// The value as a loaded design holds it under a book's own settings.
std::string loaded(std::string const& setting, std::string_view key)
{
    // Both value() calls throw where parsing or loading fails. The pointer from lookup is followed
    // unchecked, so the key has to stand in the design or in the setting.
    TomlValue const layer { parse_toml(setting).value() };
    return typed_text(*lookup(load("athenaeum", &layer).value(), key)).value_or("none");
}

TEST(LoadedDesign, HoldsEachSettingInItsOwnKind)
{
    struct Case {
        std::string_view key, written, loaded;
    };
    // The single quotes belong to the TOML: with them a text is written, without them a number, a
    // truth value or inf. A bare number takes the unit of its key, so 11 is 11pt for type.size and
    // 2 is 2em for type.indent.
    constexpr Case cases[] = {
        { "page.bleed", "0.25", "0.25in" },
        { "page.margin_outer", "1", "1in" },
        { "type.size", "11", "11pt" },
        { "type.size", "' 11.5 PT '", "11.5pt" },
        { "type.size", "'1em'", "10.8pt" },
        { "type.size", "true", "10.8pt" },
        { "type.indent", "2", "2em" },
        { "type.indent", "'5mm'", "5mm" },
        { "page.margin_inner", "'0.3em'", "0.75in" },
        { "page.margin_inner", "'-1in'", "0.75in" },
        { "page.trim", "'a5'", "148x210mm" },
        { "page.trim", "'6 x 9'", "6x9in" },
        { "page.trim", "'huge'", "5.5x8.5in" },
        { "type.leading", "'1.6'", "1.6" },
        { "type.leading", "inf", "1.46" },
        { "type.widow_cost", "'40'", "40" },
        { "type.justify", "'no'", "false" },
        { "type.justify", "1", "true" },
        { "chapter.starts_on", "'recto'", "recto" },
        { "chapter.starts_on", "'somewhere'", "recto" },
        { "chapter.number_format", "7", "7" },
        { "chapter.image_width", "'50%'", "50%" },
        { "colors.accent", "'#abc'", "#abc" },
        { "colors.accent", "'cmyk(0%, 10%, 20%, 30%)'", "cmyk(0%, 10%, 20%, 30%)" },
        { "colors.accent", "'brownish'", "#8a6a3d" },
        { "epub.max_width", "38", "38em" },
        { "page.notes", "'end'", "end" },
        { "part.number_size", "2", "2em" },
        { "name", "3", "Athenaeum" },
        { "mine.own", "3", "3" },
    };
    for (auto const& [key, written, value] : cases)
        EXPECT_EQ(loaded(std::string(key) + " = " + std::string(written), key), value) << key << " = " << written;
    EXPECT_EQ(loaded("type = 3", "type.size"), "10.8pt") << "a table of settings stays one";
}

TEST(LoadedDesign, IsReadWithoutDefaults)
{
    TomlValue const layer { parse_toml("page = { bleed = 0.25, margin_outer = 1, trim = '150x200mm' }\ntype = { size = 11, paragraph_spacing = '5.5pt' }").value() };
    auto const design = load("athenaeum", &layer).value();
    EXPECT_EQ(length(design, "page.bleed"), (Length { 0.25, LengthUnit::Inches }));
    EXPECT_EQ(length(design, "page.margin_outer").inches(), 1);
    EXPECT_EQ(length(design, "type.size").points(), 11);
    // 5.5pt of spacing at a type size of 11pt makes 0.5 em.
    EXPECT_EQ(ems(design, "type.paragraph_spacing"), 0.5);
    EXPECT_EQ(trim(design).height, (Length { 200, LengthUnit::Millimetres }));
    EXPECT_FALSE(unreadable_trim(design));

    // The trim itself falls back to the design's, as in the table above, yet what was written can
    // still be asked for.
    TomlValue const huge { parse_toml("page.trim = 'huge'").value() };
    EXPECT_EQ(unreadable_trim(load("athenaeum", &huge).value()), "huge");
}

}
}
