// Books that somebody else made, and perhaps not kindly: each ends in pages or in a sentence.
#include "base/base64.hpp"
#include "base/drawing.hpp"
#include "tests/server/small_book.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

namespace folvane::gui::server {
namespace {

using testing::HasSubstr;

constexpr auto storm = "manuscript/01-storm.md";

// A count of zero or less gives an empty text. Calls are nested for larger books: 100 times (100
// times "a " and a blank line) makes 100 paragraphs of 100 words.
std::string times(int count, std::string_view text)
{
    std::string all;
    while (count-- > 0)
        all += text;
    return all;
}

// Returns the body whatever the status, since a refusal is looked for in the same place as the
// pages.
std::string printed(SmallBook const& book) { return book.get("/api/preview", "device=print&alone=1").body; }

// The lines go to the end of the file. Without a table header of their own they belong to
// whichever table comes last there, as "cover" and "note" do below.
void add_to_book_file(SmallBook const& book, std::string const& lines) { book.write("book.toml", book.folder.read("book.toml") + lines + "\n"); }

// Leaves the first chapter with nothing but this picture. The name goes into the Markdown as it
// is, so it must not contain spaces.
void show_picture(SmallBook const& book, std::string const& name, std::string_view bytes)
{
    book.write(storm, "# The Storm\n\n![](" + name + ")\n");
    book.write(name, bytes);
}

// One book and what has to be found in its printed preview.
struct Received {
    std::string_view name;
    // A plain function pointer, so the lambdas in the table can't capture anything; this is also
    // what lets the table be constexpr.
    void (*make)(SmallBook const& book);
    // Rows that give no answer of their own must end in real pages.
    std::string_view answer = "class=\"page\"";
};
// GoogleTest finds this by its name and uses it for the names of the tests, so each name must be
// unique and made of letters, digits and underscores only.
void PrintTo(Received const& book, std::ostream* out) { *out << book.name; }

// Some rows also ask for the state, the check, the media or a build, because the same file is read
// on those ways too and must not stall them either.
constexpr Received received_books[] = {
    { "EndlessLeading", [](auto& book) { add_to_book_file(book, "[theme.type]\nleading = 1e300"); }, "far too large" },
    { "EndlessSize", [](auto& book) { add_to_book_file(book, "[theme.type]\nsize = 1e308"); }, "far too large" },
    { "PageForEachWord", [](auto& book) {
         add_to_book_file(book, "[theme.type]\nsize = \"500pt\"");
         // Ten thousand words, each far too big to share a line with another.
         book.write(storm, "# The Storm\n\n" + times(100, times(100, "a ") + "\n\n"));
     },
        "no room for their text" },
    { "MarginWiderThanThePage", [](auto& book) { add_to_book_file(book, "[theme.page]\nmargin_inner = \"9in\""); }, "no room for their text" },
    { "EndlessIndent", [](auto& book) { add_to_book_file(book, "[theme.type]\nindent = 1e308"); }, "far too large" },
    { "EndlessMargin", [](auto& book) { add_to_book_file(book, "[theme.page]\nmargin_inner = 1e308"); }, "far too large" },
    { "EndlessCapital", [](auto& book) { add_to_book_file(book, "[theme.chapter]\ndrop_lines = 4294967296"); } },
    { "KeyOfManyParts", [](auto& book) { add_to_book_file(book, "note = '. \"' # .'\n" + times(100'000, "a.") + "a = 1"); }, "line 5: a key has more than 32 parts" },
    { "ThemesInARow", [](auto& book) {
         add_to_book_file(book, "[build]\ntheme = \"0\"");
         // Theme 0 extends 1, 1 extends 2 and so on. The limit of 50 is reached before the chain
         // comes to number 60, which is never written.
         for (int number = 0; number < 60; ++number)
             book.write("themes/" + std::to_string(number) + ".toml", "extends = \"themes/" + std::to_string(number + 1) + ".toml\"");
     },
        "more than 50 themes in a row" },
    { "FoldersThatLinkToAll", [](auto& book) {
         add_to_book_file(book, "[build]\nmanuscript = [\"**/*.md\"]");
         for (int from = 0; from < 12; ++from) {
             auto const folder = book.folder.write(std::to_string(from) + "/x", "").parent_path();
             // Each folder links to all twelve, itself included, so the paths multiply by twelve
             // with every level: 12, 144, 1,728. The real chapters must still be found.
             for (int to = 0; to < 12; ++to)
                 std::filesystem::create_symlink("../" + std::to_string(to), folder / std::to_string(to));
         }
     } },
    { "MazeOfNamedDepth", [](auto& book) {
         // The pattern names its depth, so watching for "**" is not enough. Each link in x leads
         // back to the book, so twelve levels are six rounds through x with twelve choices each,
         // about three million paths to the same few files.
         add_to_book_file(book, "[build]\nmanuscript = [\"" + times(12, "*/") + "*.md\", \"manuscript/*.md\"]");
         for (int number = 0; number < 12; ++number)
             std::filesystem::create_directory_symlink("..", book.folder.write("x/a.md", "").parent_path() / std::to_string(number));
     } },
    { "LongLinkUsedOften", [](auto& book) { book.write(storm, "[a]: http://" + times(50'000, "x") + "\n\n" + times(2'000, times(10, "[a] ") + "\n\n")); } },
    { "LongNoteCalledOften", [](auto& book) { book.write(storm, times(3'000, "word[^1] ") + "\n\n[^1]: " + times(3'000, "note ")); } },
    { "TableOfAMillionCells", [](auto& book) { book.write(storm, "# The Storm\n\n" + times(1'000, "|a") + "|\n" + times(1'000, "|-") + "|\n" + times(1'000, "|\n")); } },
    { "LongTitle", [](auto& book) { book.write(storm, "# " + times(3'000, "title ") + "\n\nLate.\n"); } },
    { "ManyScenes", [](auto& book) { book.write(storm, "# The Storm\n\n" + times(500, "It was late.\n\n* * *\n\n")); } },
    { "PipeAsChapter", [](auto& book) {
         // Opening a pipe for reading waits until somebody writes to it, and here nobody does. It
         // has to be recognised before it is opened.
         mkfifo((book.folder.path / "manuscript/03.md").c_str(), 0600);
         EXPECT_THAT(book.get("/api/check").body, HasSubstr("03.md is not a file"));
     },
        "03.md can’t be read." },
    { "DeviceAsCover", [](auto& book) { add_to_book_file(book, "cover = \"/dev/zero\""); EXPECT_EQ(book.get("/api/state").status, 200); } },
    { "CoverWithoutEnd", [](auto& book) {
         // Files under /proc give their size as zero and still deliver data when read, so a check
         // of the size alone doesn't stop this one.
         add_to_book_file(book, "cover = \"/proc/self/pagemap\"");
         book.write(storm, "# The Storm\n\n![Map](/proc/self/pagemap)\n");
         EXPECT_EQ(book.get("/api/state").status, 200);
     },
        "pagemap" },
    { "DeviceAsFont", [](auto& book) { std::filesystem::create_symlink("/dev/zero", book.folder.write("fonts/x", "").replace_extension("ttf")); } },
    { "DeviceAsMember", [](auto& book) { add_to_book_file(book, "[[books]]\npath = \"/dev/zero\""); }, "/dev/zero is not a file" },
    { "HugeGif", [](auto& book) {
         // The length is given because the bytes contain zeros, at the first of which a plain
         // literal would end.
         show_picture(book, "a.gif", std::string_view("GIF89a\xF0\x55\xF0\x55\x80\0\0\0\0\0\xFF\xFF\xFF,\0\0\0\0\1\0\1\0\0\2\2D\1\0;", 35));
         EXPECT_THAT(book.get("/api/media", "path=a.gif").body, HasSubstr("too large"));
     },
        "a.gif” can't be read. The picture is too large: 22000 × 22000" },
    { "JpegPaintedOverAndOver", [](auto& book) {
         std::string_view const head("\xFF\xD8\xFF\xC2\0\x0B\x08\0\x09\0\x09\1\1\x11\0", 15), scan("\xFF\xDA\0\x08\1\1\0\1\x3F\0", 10);
         // The file stays small, 15 bytes and 3,000 times 10, but each repeated scan asks for work
         // on the picture again.
         show_picture(book, "a.jpg", std::string(head) + times(3'000, scan));
     },
        "a.jpg” can't be read. The picture is damaged" },
    { "DrawingThatEndsItsReader", [](auto& book) {
         // A reader that calls itself for each bracket can run out of stack at this depth. The
         // server has to outlive that and answer with a sentence.
         show_picture(book, "a.svg", R"(<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><style>)" + times(100'000, ":not(") + times(100'000, ")") + "{fill: red}</style></svg>");
     },
        "a.svg” can't be read. The file is damaged" },
    { "WholeDiskAsFonts", [](auto& book) { std::filesystem::create_directory_symlink("/", book.folder.write("fonts/a/b", "").parent_path() / "x"); } },
    { "WholeDiskAsChapters", [](auto& book) {
         add_to_book_file(book, "[build]\nmanuscript = [\"**/*.md\"]");
         // The link makes the pattern above reach everything on the machine. Both the preview and
         // the build have to come to an end.
         std::filesystem::create_directory_symlink("/", book.folder.path / "x");
         EXPECT_EQ(book.post("/api/build", R"({"formats": ["pdf"]})").status, 200);
     } },
    { "EndlessFiles", [](auto& book) {
         for (auto const* name : { "manuscript/03.md", "fonts/a.ttf" })
             std::filesystem::resize_file(book.folder.write(name, ""), 900'000'000'000);
     },
        "is too large to be read" },
    { "PictureShownOverAndOver", [](auto& book) {
         book.write("b.png", "\x89PNG\r\n\x1A\n" + times(50'000, "x"));
         // The picture has 50,008 bytes. Put in once for each of the 20,000 mentions, it would
         // come to about a gigabyte.
         show_picture(book, "a.svg", R"(<svg xmlns="http://www.w3.org/2000/svg">)" + times(20'000, "<image href=\"b.png\"/>") + "</svg>");
     },
        "more than 100 MB" },
    { "DrawingOfManyNames", [](auto& book) {
         std::string parts;
         // With 100,000 names and 100,000 imports, holding each against each would take ten
         // thousand million steps.
         for (int number = 0; number < 100'000; ++number)
             parts += "<g id=\"a " + std::to_string(number) + "\"/>";
         show_picture(book, "a.svg", R"(<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><style>)" + times(100'000, "@import 'a';") + "</style>" + parts + "</svg>");
         EXPECT_EQ(book.post("/api/build", R"({"formats": ["epub"]})").status, 200);
     } },
    { "EndlessNoise", [](auto& book) { show_picture(book, "a.svg", R"(<svg xmlns="http://www.w3.org/2000/svg"><filter><feTurbulence numOctaves = "100000000"/></filter></svg>)"); }, "numOctaves" },
    { "NoPicture", [](auto& book) { show_picture(book, "a.png", "BM a bitmap"); }, "It is no PNG, JPEG, GIF, WebP, SVG or PDF." },
};

class ReceivedBook : public testing::TestWithParam<Received> { };
INSTANTIATE_TEST_SUITE_P(Each, ReceivedBook, testing::ValuesIn(received_books), testing::PrintToStringParamName());

// Each row gets a fresh book, and "make" has done its damage before the first page is asked for.
TEST_P(ReceivedBook, EndsInPagesOrASentence)
{
    SmallBook const book;
    GetParam().make(book);
    auto const answer = printed(book);
    // A failure shows only the beginning, as the whole answer can be very long.
    EXPECT_TRUE(answer.contains(GetParam().answer)) << answer.substr(0, 500);
}

// The colour is pasted in unescaped, so it has to be a plain name or a # value.
std::string drawing(std::string const& colour) { return R"(<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><rect width="9" height="9" fill=")" + colour + "\"/></svg>"; }

TEST(Pictures, AreThoseOfTheBookAsItIsNow)
{
    SmallBook book;
    show_picture(book, "a.svg", drawing("red"));
    book.open_window();
    // Sends the expected drawing through the same reading and plain-SVG steps, then looks for its
    // base64 form in the page. A single different byte makes this false, so red can't pass for
    // blue.
    auto const shows = [&](std::string const& colour) {
        auto const file = std::make_shared<std::string const>(drawing(colour));
        return printed(book).contains(encode_base64(drawing::to_plain_svg(*drawing::read(file).value()).value()));
    };

    TemporaryFolder const outside;
    // The link has the name of a prepared copy of a.svg but leads to a black drawing in another
    // folder. The page must go on showing the red one.
    std::filesystem::create_symlink(outside.write("secret.svg", drawing("black")), book.folder.path / "a.pdf.svg");
    EXPECT_TRUE(shows("red")) << "a prepared copy that leads out of the book is not printed";

    // The watcher has to have seen the picture before it can see it change.
    for (int shade = 100; !book.get("/api/changes", "since=0&wait=1").body.contains("\"a.svg\""); ++shade)
        book.write("a.svg", drawing("#" + std::to_string(shade)));
    // By now a.svg has been reported as changed, so this is a further change to a file that the
    // watcher knows. Pages from an earlier shade must not be served again.
    book.write("a.svg", drawing("blue"));
    EXPECT_TRUE(shows("blue"));
}

}
}
