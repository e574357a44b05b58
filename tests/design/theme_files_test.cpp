/*
 * Checks how a book comes to own and change a theme, and how styles are named, listed and
 * compared. editable_theme_file copies a shipped style into the book's themes folder,
 * write_theme_key edits that copy, and theme::load reads it back. New designs get a slug from
 * style_slug and their text from save_theme_as. Tests that touch files work in temporary folders,
 * and the Styles fixture also redirects the designs folder through an environment variable.
 */
#include "folvane/design.hpp"

#include "base/text.hpp"
#include "tests/temporary_folder.hpp"

namespace folvane::design {
namespace {

TEST(ThemeFiles, ABookGetsItsOwnCopyOnce)
{
    TemporaryFolder book;
    // Asks for the file anew before each edit and so relies on the copy being found, not made
    // again, which would undo the edits before. A failed ASSERT leaves only this lambda; the test
    // itself goes on.
    auto set = [&](std::string_view key, std::optional<TomlValue> value) {
        auto design = editable_theme_file(book.path, "athenaeum");
        ASSERT_TRUE(design) << full_text(design.error());
        auto written = write_theme_key(design->file, key, std::move(value));
        ASSERT_TRUE(written) << full_text(written.error());
    };
    EXPECT_TRUE(editable_theme_file(book.path, "athenaeum")->copied);
    EXPECT_FALSE(editable_theme_file(book.path, "athenaeum")->copied);

    auto const copy = book.read("themes/athenaeum.toml");
    EXPECT_TRUE(copy.starts_with("# athenaeum, copied from the theme bundled with Folvane so this book can change it.\n"));
    EXPECT_TRUE(copy.ends_with("\n\n" + std::string(*theme::builtin_text("athenaeum"))));

    auto const mine = replace_all(copy, "[page]\n", "[page] # mine\n");
    book.write("themes/athenaeum.toml", mine);
    set("page.trim", TomlValue { "6x9in" });
    set("plate.caption_size", TomlValue { "0.7em" });
    set("type.leading", std::nullopt);
    // trim is replaced in place and leading loses its whole line. The style has no plate table, so
    // that one is added at the end. The comment put in by hand must survive all three edits.
    auto expected = replace_all(mine, "trim = \"5.5x8.5in\"", "trim = \"6x9in\"");
    EXPECT_EQ(book.read("themes/athenaeum.toml"), replace_all(expected, "leading = 1.46\n", "") + "\n[plate]\ncaption_size = \"0.7em\"\n");
    // The key is judged before the file is read: the path does not exist, yet the complaint is
    // about the key.
    EXPECT_EQ(full_text(write_theme_key(book.path / "none", "trim", {}).error()), "trim is not a dotted theme key");

    // Steps start from the style as it ships, so "Larger" twice is larger once.
    for (auto [input, size] : { std::pair("+1", "11.8pt"), std::pair("+1", "11.8pt"), std::pair("=", "10.8pt") }) {
        set("type.size", read_setting_input("athenaeum", "type.size", input).value());
        EXPECT_EQ(theme::text(theme::load("themes/athenaeum.toml", nullptr, book.path).value(), "type.size"), size);
    }
}

TEST(ThemeFiles, NothingOutsideTheBookIsTouched)
{
    TemporaryFolder folder;
    folder.write("x.toml", "[type]\n");
    // With this folder in place, book/themes/../../x.toml resolves to the x.toml above, so the
    // first name points at a file that really exists. The second is an absolute path, which would
    // replace the folder it is joined to.
    std::filesystem::create_directories(folder.path / "book/themes");
    for (auto const& name : { std::string("../../x"), (folder.path / "x").string(), std::string("mine"), std::string() }) {
        auto refused = editable_theme_file(folder.path / "book", name);
        ASSERT_FALSE(refused) << name;
        EXPECT_EQ(refused.error().message, "this book's theme is " + name + ", which is not one of the themes Folvane ships. Point `build.theme` at a theme file in the project and its settings can be edited here.");
    }
    EXPECT_EQ(folder.read("x.toml"), "[type]\n");
}

TEST(ThemeFiles, NewDesignsGetANameAndASlug)
{
    auto slug = [](std::string_view name) {
        auto result = style_slug(name);
        return result ? *result : result.error().message;
    };
    std::string const taken = " is the name of a style Folvane ships. Built-in styles stay as they are — give this one a name of its own.";
    // Letters are lowered and each run of other characters becomes one dash, with none left at the
    // ends; é is not an ASCII letter, so Café ends as caf. The clash with shipped styles is tested
    // on the slug, which is why NOIR is refused as noir.
    std::pair<std::string_view, std::string> const slugs[] = { { " Dark & Stormy ", "dark-stormy" }, { "My Noir!", "my-noir" }, { "Café", "caf" },
        { "--", "a design needs a name" }, { "Large Print", "large-print" + taken }, { "NOIR", "noir" + taken } };
    for (auto const& [name, expected] : slugs)
        EXPECT_EQ(slug(name), expected);

    // Only a name above the first table header belongs to the design. Its line is rewritten whole,
    // so the indent and the comment behind it go; without such a line, one is put at the top.
    // name_of must not be taken for name.
    std::pair<std::string_view, std::string_view> const texts[] = {
        { "# mine\n name = \"Noir\" # old\n[x]\nname = 1", "# mine\nname = \"My Noir 2\"\n[x]\nname = 1\n" },
        { "name=\"Noir\"\r\nname_of = 1\n", "name = \"My Noir 2\"\nname_of = 1\n" },
        { "[x]\nname = 1\n", "name = \"My Noir 2\"\n[x]\nname = 1\n" },
    };
    for (auto const& [text, expected] : texts)
        EXPECT_EQ(save_theme_as(text, "my noir 2"), expected);
}

class Styles : public testing::Test {
protected:
    // The folder is declared below but, being a member, exists before this body runs. The variable
    // belongs to the whole process, so the destructor removes it; otherwise later tests would be
    // sent to this fixture's folder.
    Styles() { setenv("FOLVANE_DESIGNS", (folder.path / "designs").c_str(), 1); }
    ~Styles() override { unsetenv("FOLVANE_DESIGNS"); }

    TemporaryFolder folder;
};

TEST_F(Styles, AreListedFromEverywhere)
{
    EXPECT_EQ(theme_names(folder.path), theme::builtin_names());
    // Only Noir and a.b count among the designs: the ending must be .toml in small letters, with a
    // name before it. The book's noir adds nothing, as a shipped style has that name already,
    // while Noir with a capital is a different one.
    for (auto name : { "designs/Noir.toml", "designs/a.b.toml", "designs/c.TOML", "designs/.toml", "designs/d.toml.bak", "themes/noir.toml", "themes/zebra.toml" })
        folder.write(name, "");
    auto expected = theme::builtin_names();
    expected.insert(expected.begin(), { "Noir", "a.b" });
    expected.push_back("zebra");
    EXPECT_EQ(theme_names(folder.path), expected);
}

TEST(StyleList, KnowsCategories)
{
    EXPECT_EQ(theme_category_label("poetry"), "Poetry");
    EXPECT_EQ(theme_category_label("Poetry"), "Other");
    EXPECT_EQ(theme_category_position("literary"), 0u);
    EXPECT_EQ(theme_category_position("Poetry"), 8u);
}

TEST(StyleList, TellsWhatACopyChanged)
{
    auto copy = TomlValue { parse_toml(*theme::builtin_text("verso")).value() };
    EXPECT_EQ(changed_keys(copy, "verso"), std::vector<std::string> {});

    theme::set_at_path(copy, "type.leading", { std::int64_t { 1 } });
    theme::set_at_path(copy, "type.fill_rounds", { std::int64_t { 1 } }); // no setting of the page
    theme::set_at_path(copy, "fonts.mono", { TomlTable { { "typst", { "Jost*" } } } });
    std::get<TomlTable>(std::get<TomlTable>(copy.kind).at("page").kind).erase("trim");
    // The order does not follow the edits: page.trim was changed last but comes before fonts.mono.
    // A removed value counts as a change, and a face counts as one key.
    EXPECT_EQ(changed_keys(copy, "verso"), (std::vector<std::string> { "type.leading", "page.trim", "fonts.mono" }));

    std::string changes;
    for (auto const& [key, was, now] : key_changes({ parse_toml(*theme::builtin_text("verso")).value() }, copy))
        changes += key + ": " + was + " > " + now + "\n";
    EXPECT_EQ(changes, "type.leading: 1.5 > 1\npage.trim: 5.5x8.5in > —\nfonts.mono: — > { typst = \"Jost*\" }\n");
    EXPECT_FALSE(builtin_theme_value("verso", "type.hyphenate"));
}

TEST(StyleList, SortsFamiliesWithoutTheirCase)
{
    std::vector<std::string> names = { "jost", "Éa", "Ink", "JOST" };
    sort_family_names(names);
    // jost stays before JOST, as given, where plain byte order would swap them. É lies beyond
    // ASCII and comes last.
    EXPECT_EQ(names, (std::vector<std::string> { "Ink", "jost", "JOST", "Éa" }));
    EXPECT_EQ(typst_families({ parse_toml("typst = ['A', 1, 'B']").value() }), (std::vector<std::string> { "A", "B" }));
    EXPECT_EQ(typst_families({ "A" }), std::vector<std::string> {});
}

}
}
