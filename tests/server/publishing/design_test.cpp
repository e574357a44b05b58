/*
 * Sends requests to the server of a small book in a temporary folder and checks the answers
 * together with the files that the requests leave behind. The fixture has a second temporary
 * folder, named by FOLVANE_DESIGNS, where designs kept for more than one book land. The tests
 * write book.toml, a theme or a font, post an action and then read the answer or the folder. What
 * one step leaves on disk is what the next one starts from, so the order of the steps within a
 * test matters.
 */
#include "base/base64.hpp"
#include "base/pictures.hpp"
#include "folvane/printing/print.hpp"
#include "folvane/render/pdf.hpp"
#include "tests/server/small_book.hpp"

#include <gmock/gmock.h>

namespace folvane::gui::server {
namespace {

using testing::Contains;
using testing::HasSubstr;
using testing::Not;

class DesignScreen : public testing::Test {
protected:
    // The members are built before this body runs, so mine.path is ready, but the book was also
    // built before the variable was set. The variable belongs to the whole process, so the
    // destructor takes it away again.
    DesignScreen() { setenv("FOLVANE_DESIGNS", (mine.path / "designs").c_str(), 1); }
    ~DesignScreen() override { unsetenv("FOLVANE_DESIGNS"); }

    // A body that is no JSON makes the parse throw, which fails the test.
    Json get(std::string path, std::string_view query = "") const { return Json::parse(book.get(std::move(path), query).body); }
    // Gives back the raw body, so that a test can compare an answer to the letter or look for a
    // phrase in an error. The name is sent even when it is empty.
    std::string act(std::string_view action, std::string_view name = "") const
    {
        return book.post("/api/design/action", json_text({ { "do", action }, { "name", name } })).body;
    }
    std::string carry(std::string_view family) const { return book.post("/api/carry", json_text({ { "family", family } })).body; }

    // A folder that cannot be read gives an empty list, so IsEmpty holds for a missing folder as
    // well as for an empty one.
    std::vector<std::string> files_in(std::string_view folder) const
    {
        std::vector<std::string> names;
        for (auto const& file : files::read_dir(book.folder.path / folder).value_or(std::vector<files::Path> {}))
            names.push_back(file.filename());
        return names;
    }

    static std::string red_picture() { return write_png({ .size = { 1, 1 }, .channels = 3, .samples = { 255, 0, 0 } }).value(); }

    // Ends inside the [book] table: a bare key added to it belongs to the book, and other settings
    // need a header of their own first.
    std::string const details = "[book]\ntitle = 'The Long Road'\n";
    TemporaryFolder const mine;
    SmallBook const book;
};

TEST_F(DesignScreen, TellsWhatTheBookHasChanged)
{
    // fonts.body.embed is set here too, but is not expected among the changed settings below.
    book.write("book.toml", details + "[theme]\npage.trim = '6x9in'\nfonts.body.embed = true\nfonts.mono.stack = ['Menlo', 'monospace']\n");
    book.write("themes/broken.toml", "[type");
    book.post("/api/design", R"({"essential": "body_size", "value": "larger"})");

    auto const design = get("/api/design");
    // The style keeps the name of the built-in one while own is true, so a book can have its own
    // file for a style that Folvane ships.
    EXPECT_EQ(json_text(design["theme"]), R"({"built_in":true,"display":"Athenaeum","file":"themes/athenaeum.toml","name":"athenaeum","own":true})");
    EXPECT_EQ(design["styles"].size(), 12u) << "a broken style has no card";
    EXPECT_EQ(design["decisions"][0]["now"], "larger");
    EXPECT_EQ(json_text(design["decisions"][0]["touches"]), R"(["type.size","type.leading"])");
    EXPECT_EQ(json_text(design["groups"][0]["settings"][0]["kind"]), R"({"kind":"length","max":24.0,"min":7.0,"step":0.25,"units":["pt"]})");
    // The stack is an array in book.toml, but one string joined with commas in the answer.
    EXPECT_EQ(design["values"]["fonts.mono"]["value"]["stack"], "Menlo, monospace");

    // ElementsAre also checks the order, which here is the order of the keys in the JSON object.
    std::vector<std::string> changed;
    for (auto const& [key, setting] : design["values"].items()) {
        if (setting["changed"])
            changed.push_back(key);
    }
    EXPECT_THAT(changed, testing::ElementsAre("fonts.mono", "page.trim", "type.size"));
}

TEST_F(DesignScreen, IsPutBackWholeOrNotAtAll)
{
    book.write("themes/athenaeum.toml", "[type]\nsize = '9pt'\n");
    // The theme is written in two ways at once, as a dotted key under [theme] and as a table with
    // its own header. The reset has to refuse it before it touches anything: if it removed the
    // theme file first, the check of the folder below would fail.
    auto const half_editable = details + "[theme]\ntype.size = '12pt'\n[theme.page]\ntrim = '6x9in'\n";
    book.write("book.toml", half_editable);
    EXPECT_THAT(act("reset"), HasSubstr("is written in a way that Folvane cannot change"));
    EXPECT_EQ(book.folder.read("book.toml"), half_editable);
    EXPECT_THAT(files_in("themes"), testing::ElementsAre("athenaeum.toml"));

    // Without the dotted key the reset goes through. It takes out trim and the theme file written
    // above, but keeps the author's own key and the header that it stands under.
    book.write("book.toml", details + "[theme.page]\ntrim = '6x9in'\nnote = 'mine'\n");
    EXPECT_EQ(act("reset"), R"({"reset":"Athenaeum"})");
    EXPECT_EQ(book.folder.read("book.toml"), details + "[theme.page]\nnote = 'mine'\n");
    EXPECT_THAT(files_in("themes"), testing::IsEmpty());
}

TEST_F(DesignScreen, OfOnesOwnHasOneFileWhichIsNeverLost)
{
    EXPECT_THAT(act("rename", "Mine"), HasSubstr("Duplicate it first."));
    // The folder part of the name is dropped, so the copy becomes themes/x.toml and does not climb
    // out of themes.
    EXPECT_EQ(act("duplicate", "../x"), R"({"file":"themes/x.toml","name":"x"})");
    book.post("/api/design", R"({"key": "type.size", "value": "13pt"})");
    EXPECT_EQ(act("rename", "Night Road"), R"({"file":"themes/night-road.toml","name":"night-road"})");
    // Both spellings give night-road, so the design is renamed onto its own file. That must
    // neither be refused as a duplicate nor cost the file.
    EXPECT_EQ(act("rename", "Night road"), R"({"file":"themes/night-road.toml","name":"night-road"})");
    EXPECT_THAT(act("reset"), HasSubstr("Night Road is a design of your own"));
    EXPECT_THAT(act("duplicate", "night-road"), HasSubstr("There is already a design called night-road."));
    EXPECT_THAT(act("rename", "Noir"), HasSubstr("is the name of a style Folvane ships"));
    EXPECT_THAT(act("rename", "---"), HasSubstr("a design needs a name"));
    EXPECT_THAT(act("burn"), HasSubstr("burn is not something a design can do"));

    // After two renames and the refusals one file is left, and the size set before the first
    // rename is still in it.
    EXPECT_THAT(files_in("themes"), testing::ElementsAre("night-road.toml"));
    EXPECT_EQ(get("/api/design")["values"]["type.size"]["value"], "13pt");
}

TEST_F(DesignScreen, IsKeptForAllBooks)
{
    book.post("/api/design", R"({"key": "type.size", "value": "13pt"})");
    // Saving the same design twice is no conflict, so both rounds give the same answer. A name
    // counts as taken once the contents differ, as they do after the change to 9pt below.
    for (int time = 0; time < 2; ++time)
        EXPECT_EQ(act("save_to_mine", "House"), json_text({ { "file", (mine.path / "designs/house.toml").string() } }));
    book.post("/api/design", R"({"key": "type.size", "value": "9pt"})");
    EXPECT_EQ(act("save_to_mine", "House"), R"({"taken":"house"})");
    EXPECT_THAT(mine.read("designs/house.toml"), HasSubstr("size = \"13pt\""));
    // Written out by hand because act sends no replace.
    book.post("/api/design/action", R"({"do": "save_to_mine", "name": "House", "replace": true})");
    EXPECT_THAT(mine.read("designs/house.toml"), HasSubstr("size = \"9pt\""));

    // A second book in another folder finds the design by its name alone, as both look in the
    // folder that FOLVANE_DESIGNS names. Its duplicate carries the replaced size, 9pt.
    SmallBook const second;
    second.post("/api/settings", R"({"theme": "house"})");
    second.post("/api/design/action", R"({"do": "duplicate", "name": "Annex"})");
    EXPECT_THAT(second.folder.read("themes/annex.toml"), HasSubstr("size = \"9pt\""));
}

TEST_F(DesignScreen, OutsideTheBookIsLeftAlone)
{
    // The theme is named without its .toml in book.toml, so the extension is taken off the path
    // that was written.
    auto const outside = mine.write("x.toml", "name = 'X'\n").replace_extension();
    // Makes sure that the themes folder exists, since a path that goes through themes/.. can only
    // be followed on disk when it does.
    book.write("themes/other.toml", "");
    book.write("book.toml", details + "[build]\ntheme = '" + outside.lexically_relative(book.context->folder / "themes").string() + "'\n");
    EXPECT_EQ(get("/api/design")["theme"]["own"], false);
    for (auto const* action : { "reset", "rename", "duplicate" })
        EXPECT_THAT(act(action, "y"), HasSubstr("error")) << action;
    EXPECT_EQ(mine.read("x.toml"), "name = 'X'\n");
}

TEST_F(DesignScreen, CarriesAFamilyWholeOrNotAtAll)
{
    EXPECT_THAT(carry("No Such Face"), HasSubstr("No Such Face is not installed on this computer."));
    EXPECT_THAT(carry("DejaVu Sans Mono"), HasSubstr("comes with Folvane"));

    auto const installed = render::pdf::installed_files("DejaVu Serif");
    // The family needs two files or more: one that is blocked below, and another that could
    // wrongly be copied without it.
    ASSERT_GE(installed.size(), 2u);
    auto const in_the_way = book.folder.write("fonts/DejaVuSerif.ttf", "no font");
    EXPECT_THAT(carry("DejaVu Serif"), HasSubstr("fonts/DejaVuSerif.ttf is another font of the same name."));
    // The other files of the family were not copied either, though nothing stood in their way.
    EXPECT_THAT(files_in("fonts"), testing::ElementsAre("DejaVuSerif.ttf"));
    EXPECT_THAT(get("/api/design")["faces"], Contains("DejaVu Serif")) << "a broken font keeps nobody from the design";

    files::remove_file(in_the_way).value();
    // The second round meets the files that the first one copied. The same name with the same
    // bytes is no conflict.
    for (int time = 0; time < 2; ++time)
        EXPECT_THAT(carry("DejaVu Serif"), HasSubstr("\"DejaVuSerif.ttf\""));
    // Compared inside EXPECT_TRUE, so that a failure prints the file's name and not the bytes of
    // two fonts.
    for (auto const& file : installed)
        EXPECT_TRUE(book.folder.read("fonts" / file.filename()) == files::read(file)) << file;
    auto const design = get("/api/design");
    EXPECT_THAT(design["carried"], Contains("DejaVu Serif"));
    EXPECT_THAT(design["bundled"], testing::AllOf(Contains("Libertinus Serif"), Not(Contains("DejaVu Serif"))));
}

TEST_F(DesignScreen, GalleryShowsPicturesAsTheyPrint)
{
    book.write("red.png", red_picture());
    book.write("manuscript/01-storm.md", "# The Storm\n\n![](red.png){width=10%}\n\nIt was late.\n");
    // Asks anew on each call, so it shows the book as it is on disk by then. The unknown style in
    // the query is passed over, which leaves one sample.
    auto const page = [&] {
        auto const samples = get("/api/gallery", "only=noir,unknown")["samples"];
        EXPECT_EQ(samples.size(), 1u);
        EXPECT_EQ(samples[0]["trouble"], "");
        return samples[0]["svg"].get<std::string>();
    };
    // The picture stands in the SVG as base64, so finding this text means that its bytes went in
    // unchanged. With black ink there is still a PNG, but no longer this one.
    auto const red = encode_base64(red_picture());
    EXPECT_TRUE(page().contains(red));
    book.write("book.toml", details + "[theme.page]\nink = 'black'\n");
    auto const grey = page();
    EXPECT_TRUE(grey.contains("data:image/png") && !grey.contains(red));
}

TEST_F(DesignScreen, CoverIsServedWhereverItLiesButOnlyAsAPicture)
{
    auto const cover = [&](std::string const& path) {
        // No header stands between the title and this line, so cover is a key of [book].
        book.write("book.toml", details + "cover = '" + path + "'\n");
        return book.get("/api/cover").body;
    };
    EXPECT_THAT(book.get("/api/cover").body, HasSubstr("This book has no cover picture."));
    // A cover may lie outside the book, here in the other temporary folder, as long as it is a
    // picture.
    EXPECT_EQ(cover(mine.write("front.png", red_picture())), red_picture());
    EXPECT_THAT(cover("art/back.png"), HasSubstr("there is no back.png in this book"));
    EXPECT_THAT(cover("/etc/passwd"), HasSubstr("Folvane shows pictures here, nothing else."));
    // The link has the name of a picture but leads to a text file, so the name alone must not be
    // enough.
    std::filesystem::create_symlink("/etc/passwd", book.folder.path / "link.png");
    EXPECT_THAT(cover("link.png"), HasSubstr("Folvane shows pictures here, nothing else."));
}

TEST_F(DesignScreen, SpreadsAreThoseOfThePrintEdition)
{
    std::string chapter = "# The Storm\n\n";
    // Long enough for more than two spreads, which the check below asks for.
    for (int paragraph = 0; paragraph < 200; ++paragraph)
        chapter += "It was late, and the road was long, and nobody who had set out on it that evening was ever to speak of it again.\n\n";
    book.write("manuscript/01-storm.md", chapter);
    auto const project = open_project(*book.context).value();
    // Sets the same book directly, without the server, to have numbers that the answer must agree
    // with.
    auto const outcome = print::render_print_default(project::load_book(project).value(), project::load_design(project).value(), project.root).value();

    auto const answer = get("/api/spreads");
    EXPECT_EQ(answer["pages"], outcome.pages);
    EXPECT_GT(answer["spreads"], 2);
    EXPECT_EQ(answer["uneven"].size(), outcome.uneven);
    EXPECT_TRUE(answer["settled"]["deepened"].is_object() && answer["settled"]["still_short"].is_array());
}

}
}
