/*
 * Checks what a theme holds once it is loaded, and that the shipped styles agree with the
 * settings. theme::load follows extends from a style to its parents, lays the result over the
 * defaults and puts the book's overlay on top; names come from the shipped set or, with a .toml
 * ending, from the book's folder. The last test compares the raw texts of the styles with the
 * defaults and with check_value, in both directions.
 */
#include "folvane/design.hpp"

#include "base/text.hpp"
#include "folvane/render/typst_gen.hpp"
#include "tests/temporary_folder.hpp"

namespace folvane {
namespace {

TEST(ThemeLoad, MergesDefaultsParentsStyleAndBook)
{
    struct Case {
        std::string_view style, key, value;
    };
    // The keys are looked up in the merged design, so a style need not state them itself. extends
    // has done its work by then and is gone from the result, which shows as a dash.
    constexpr Case cases[] = {
        { "noir", "name", "Noir" },
        { "noir", "type.hyphenate", "true" },
        { "accessible", "chapter.opener", "plain" },
        { "accessible", "fonts.body.typst", "[\"TeX Gyre Pagella\", \"Libertinus Serif\"]" },
        { "accessible", "extends", "—" },
        { "large-print", "chapter.drop_lines", "3" },
        { "large-print", "epub.justify", "false" },
        { "treatise", "part.blank_verso_after", "false" },
        { "stanza", "part.blank_verso_after", "true" },
        { "stanza", "book.sink", "0.4" },
        { "folio", "book.number_format", "Book {n}" },
        { "lantern", "book.title_size", "3em" },
    };
    for (auto const& [style, key, value] : cases) {
        auto design = theme::load(style);
        ASSERT_TRUE(design) << style << full_text(design.error());
        EXPECT_EQ(design::value_text(theme::lookup(*design, key)), value) << style << " " << key;
    }

    TomlValue const overlay { parse_toml("chapter.opener = 'raised'").value() };
    EXPECT_EQ(theme::text(theme::load("noir", &overlay).value(), "chapter.opener"), "raised");
    // An overlay that is not a table is ignored instead of refused.
    TomlValue const text { "no table" };
    EXPECT_EQ(theme::load("noir", &text).value(), theme::load("noir").value());
}

TEST(ThemeLoad, ReadsFilesFromTheBookFolder)
{
    TemporaryFolder book;
    // The ending decides where a name is sought: 'athenaeum' is the shipped style,
    // 'athenaeum.toml' the file in the book, so this file can extend its namesake without
    // extending itself. From mine.toml the chain gives leading 2 out of that file, size 12pt out
    // of this one, and the indent from beneath both.
    book.write("athenaeum.toml", "extends = 'athenaeum'\n[type]\nsize = '12pt'\n[fonts]\nbody = { typst = ['A', 1, 'B'] }");
    book.write("mine.toml", "extends = 'athenaeum.toml'\n[type]\nleading = 2");
    auto design = theme::load("mine.toml", nullptr, book.path);
    ASSERT_TRUE(design) << full_text(design.error());
    EXPECT_EQ(theme::text(*design, "type.size"), "12pt");
    EXPECT_EQ(theme::number(*design, "type.leading"), 2);
    EXPECT_EQ(theme::text(*design, "type.indent"), "1.35em");
    EXPECT_EQ(render::typst_gen::font_families(*design, "body", "typst"), (std::vector<std::string> { "A", "B" }));
    EXPECT_EQ(render::typst_gen::font_families(*design, "none", "typst"), (std::vector<std::string> { "serif" }));

    // These two extend each other, so following them without a check would never end.
    book.write("round.toml", "extends = './other.toml'");
    book.write("other.toml", "extends = 'round.toml'");
    book.write("broken.toml", "[type");
    book.write("number.toml", "extends = 3");
    std::filesystem::create_directory(book.path / "folder.toml");
    // An extends that is not text does not stop the load.
    EXPECT_TRUE(theme::load("number.toml", nullptr, book.path));

    // Spelled out and not built from builtin_names, so adding or removing a shipped style means
    // changing this line too.
    std::string const available = ". Available: accessible, athenaeum, chapbook, folio, lantern, large-print, noir, quarto, signal, stanza, treatise, verso";
    std::pair<std::string, std::string> const refusals[] = {
        { "Noir", "unknown theme Noir" + available },
        { "noir.toml", "unknown theme noir.toml" + available },
        { "defaults", "unknown theme defaults" + available },
        { ".toml", "unknown theme .toml" + available },
        { "round.toml", "theme round.toml extends itself" },
        { "broken.toml", "theme broken.toml is not valid TOML: line 1, column " },
        { "folder.toml", "reading folder.toml: " },
    };
    for (auto const& [name, message] : refusals) {
        auto refused = theme::load(name, nullptr, book.path);
        ASSERT_FALSE(refused) << name;
        EXPECT_TRUE(full_text(refused.error()).starts_with(message)) << full_text(refused.error());
    }
}

TEST(ShippedStyles, StateOnlyWhatCanBeSet)
{
    std::vector<std::string_view> texts = { theme::defaults_text() };
    for (auto const& name : theme::builtin_names())
        texts.push_back(theme::builtin_text(name).value());

    TomlValue const defaults { parse_toml(theme::defaults_text()).value() };
    int checked = 0;
    for (auto text : texts) {
        TomlValue const style { parse_toml(text).value() };
        auto const* name = toml_member<std::string>(std::get<TomlTable>(style.kind), "name");
        for (auto const& [table_name, member] : std::get<TomlTable>(style.kind)) {
            auto const* table = std::get_if<TomlTable>(&member.kind);
            // Top-level members such as name are no tables and get an empty one here, so only keys
            // inside a table are visited.
            for (auto const& [key, value] : table ? *table : TomlTable {}) {
                auto dotted = table_name + "." + key;
                EXPECT_TRUE(theme::value_at_path(defaults, dotted)) << *name << ": " << dotted;
                auto const* row = design::design_key(dotted);
                // Turns each shipped value back into typed text and checks it, so limits narrower
                // than what a style uses fail here. Keys without a row and values without a typed
                // form are passed over.
                if (auto input = row ? theme::typed_text(value) : std::nullopt) {
                    auto accepted = design::check_value(*row, *input);
                    EXPECT_TRUE(accepted) << *name << ": " << dotted << ": " << full_text(accepted.error());
                    ++checked;
                }
            }
        }
    }
    // Keeps the test from passing with hardly anything checked, should design_key or typed_text
    // start to give nothing.
    EXPECT_GT(checked, 400);
    for (auto const& group : design::GROUPS)
        for (auto const& row : group.keys)
            EXPECT_TRUE(theme::lookup(defaults, row.key)) << row.key << " has no value under every design";
}

}
}
