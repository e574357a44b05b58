/*
 * Sends edits of a book's look to the server and checks both its reply and the TOML files left on
 * disk. An edit goes into the book's copy of its style under themes, made when first needed, and
 * the same setting is taken out of book.toml. Refused edits must leave both files as they were.
 * The fixture holds one small book and reads settings back by loading the design again, so it sees
 * what was saved and not what the reply claims.
 */
#include "tests/server/small_book.hpp"

#include <gmock/gmock.h>

namespace folvane::gui::server {
namespace {

using testing::HasSubstr;

class DesignEdits : public testing::Test {
protected:
    // Gives the body whether or not the edit went through, so refusals are checked by their
    // sentence.
    std::string change(std::string_view body) const { return book.post("/api/design", body).body; }

    // Looks in the design as loaded from the files, and gives TOML text. A string therefore comes
    // with its quotes, and an unset key as "none".
    std::string value_of(std::string_view key) const
    {
        auto const design = project::load_design(open_project(*book.context).value()).value();
        auto const* value = theme::lookup(design, key);
        return value ? toml_text(*value) : "none";
    }

    // The start of each book file that a test writes whole, so that only the style's part differs.
    std::string const details = "[book]\ntitle = 'The Long Road'\n";
    SmallBook const book;
};

TEST_F(DesignEdits, GoIntoTheBooksCopyOfItsStyle)
{
    // A step such as larger is worked out from the present value, here 10.8pt to 11.8pt. Forked is
    // true only for the edit that makes the copy, and the reset after it finds the copy there.
    EXPECT_EQ(change(R"({"essential": "body_size", "value": "larger"})"), R"({"file":"themes/athenaeum.toml","forked":true,"freed":false})");
    EXPECT_EQ(value_of("type.size"), "\"11.8pt\"");
    EXPECT_EQ(change(R"({"key": "type.size", "reset": true})"), R"({"file":"themes/athenaeum.toml","forked":false,"freed":false})");
    EXPECT_EQ(value_of("type.size"), "\"10.8pt\"");
    change(R"({"key": "scene_break.ornament", "value": "+"})");
    EXPECT_EQ(value_of("scene_break.ornament"), "\"+\"") << "what is typed is never a step";
}

TEST_F(DesignEdits, AreCheckedBeforeAnythingIsWritten)
{
    // A number is refused for type.size even at a size within the range, as a length has to be
    // text with its unit.
    constexpr std::pair<std::string_view, std::string_view> cases[] = {
        { R"({"key": "type.size", "value": "6.5pt"})", "is between 7 and 24" },
        { R"({"key": "type.mood", "reset": true})", "type.mood is not a setting" },
        { R"({"key": "fonts.body", "stack": "serif", "typst": []})", "a face needs at least one family" },
        { R"({"essential": "mood", "value": "dark"})", "mood is not one of the Essentials" },
        { R"({"key": "type.size", "value": 12})", "Say which setting to change, and to what." },
    };
    for (auto const& [body, refusal] : cases)
        EXPECT_THAT(change(body), HasSubstr(std::string(refusal)));
    // The copy of the style is the first thing an edit would write, so its absence shows that the
    // checks came before.
    EXPECT_FALSE(files::exists(book.folder.path / "themes"));
}

TEST_F(DesignEdits, TakeTheSettingOutOfTheBookFileOrLeaveAllAsItWas)
{
    auto const larger = R"({"key": "type.size", "value": "14pt"})";
    // The dotted key under [theme] cannot be taken out. The edit has to find that out before it
    // forks the style, or the two files would disagree about the size.
    book.write("book.toml", details + "[theme]\ntype.size = '12pt'\n");
    EXPECT_THAT(change(larger), HasSubstr("is written in a way that Folvane cannot change"));
    EXPECT_FALSE(files::exists(book.folder.path / "themes"));

    // The same again with a copy already there, which must keep its 9pt.
    book.write("themes/athenaeum.toml", "[type]\nsize = '9pt'\n");
    EXPECT_THAT(change(larger), HasSubstr("is written in a way that Folvane cannot change"));
    EXPECT_EQ(book.folder.read("themes/athenaeum.toml"), "[type]\nsize = '9pt'\n");

    book.write("book.toml", details + "[theme.type]\nsize = '12pt'\nleading = 1.5\n");
    EXPECT_THAT(change(larger), HasSubstr(R"("freed":true)"));
    // Only the one line goes, and the other setting in the table stays.
    EXPECT_EQ(book.folder.read("book.toml"), details + "[theme.type]\nleading = 1.5\n");
    EXPECT_EQ(value_of("type.size"), "\"14pt\"");
}

TEST_F(DesignEdits, OfAFaceKeepItsOtherMembers)
{
    // A face is set through stack and typst together, and embed belongs to neither. The rows write
    // it as an inline table, as a table of its own with a remark to keep, and not at all. In the
    // book file those two members go and embed stays. A table left empty keeps its heading.
    struct {
        std::string design, overlay, theme_after, overlay_after;
    } const cases[] = {
        { "[fonts]\nbody = { stack = 'a', embed = true }\n", "[theme.fonts]\nbody = { stack = 'b', embed = false }\n",
            "[fonts]\nbody = { embed = true, stack = \"serif\", typst = [\"Jost\"] }\n", "[theme.fonts]\nbody = { embed = false }\n" },
        { "[fonts.body]\nstack = 'a' # mine\nembed  = true\n", "[theme.fonts.body]\ntypst = ['b']\nembed = false\n",
            "[fonts.body]\nstack = \"serif\" # mine\nembed  = true\ntypst = [\"Jost\"]\n", "[theme.fonts.body]\nembed = false\n" },
        { "", "[theme.fonts]\nbody = { typst = ['b'] }\n", "[fonts]\nbody = { stack = \"serif\", typst = [\"Jost\"] }\n", "[theme.fonts]\n" },
    };
    for (auto const& [design, overlay, theme_after, overlay_after] : cases) {
        book.write("themes/athenaeum.toml", design);
        book.write("book.toml", details + overlay);
        EXPECT_THAT(change(R"({"key": "fonts.body", "stack": "serif", "typst": ["Jost"]})"), HasSubstr(R"("freed":true)"));
        EXPECT_EQ(book.folder.read("themes/athenaeum.toml"), theme_after);
        EXPECT_EQ(book.folder.read("book.toml"), details + overlay_after);
    }
}

TEST_F(DesignEdits, AnotherStyleMustLoadButNotThePresentOne)
{
    auto const settings = [&](std::string_view body) { return book.post("/api/settings", body); };
    // The book starts on a style that does not parse. If the present style had to load first, the
    // author could never get away from it.
    book.write("book.toml", details + "[build]\ntheme = 'broken'\n");
    book.write("themes/broken.toml", "[type");
    EXPECT_EQ(settings(R"({"theme": "broken"})").status, 400);
    // A name that is a path is refused as an unknown style and not followed out of the folder.
    EXPECT_THAT(settings(R"({"theme": "../x"})").body, HasSubstr("Folvane has no style called ../x."));
    EXPECT_THAT(settings(R"({"split_level": 256})").body, HasSubstr("Say which setting to change, and to what."));
    EXPECT_EQ(settings(R"({"theme": "noir", "split_level": 2})").body, R"({"updated":["split_level","theme"]})");
    // The theme is replaced on its own line and the new key comes after it, though the reply names
    // them the other way round.
    EXPECT_EQ(book.folder.read("book.toml"), details + "[build]\ntheme = \"noir\"\nsplit_level = 2\n");
}

}
}
