/*
 * Checks what a book folder yields once opened: which book file is chosen, which design applies,
 * which manuscript files are chapters and in what order, and what a new chapter file is called.
 * The tests write files into a temporary folder, open it and compare plain strings, with refusals
 * compared by their full wording. A change to a message, to the sorting or to the precedence
 * between sources therefore shows up here.
 */
#include "folvane/project.hpp"

#include "base/text.hpp"
#include "folvane/design.hpp"
#include "folvane/project/file_names.hpp"
#include "folvane/project/manuscript.hpp"
#include "tests/temporary_folder.hpp"

namespace folvane::project {
namespace {

// Turns any result into a string, so that success and the full error text can be compared in the
// same way.
std::string outcome(auto const& result) { return result ? "fine" : full_text(result.error()); }

TEST(BookFolder, OpensByFolderOrFile)
{
    TemporaryFolder folder;
    auto root = folder.path.string();
    folder.write("notes/a.md", "It was dark.");
    folder.write("empty/.folvane", "");
    // Neither of these two is a book file: one name is nothing but the extension, and the other
    // has it in capitals.
    folder.write("empty/Book.FOLVANE", "");
    folder.write("broken/x.folvane", "[book");
    // A folder with the right extension is picked like a file, and ahead of x.folvane by name. The
    // error is then about reading it, not about the bad TOML in the other.
    std::filesystem::create_directory(folder.path / "broken/folder.folvane");

    EXPECT_EQ(outcome(open(folder.path / "none/../gone")), "no such path: " + root + "/none/../gone: No such file or directory (os error 2)");
    EXPECT_EQ(outcome(open(folder.path / "empty")), root + "/empty is not a Folvane book: it holds no .folvane file and no book.toml");
    // A path to a file is taken as the book file whatever its extension, so the chapter is parsed
    // as TOML.
    EXPECT_TRUE(outcome(open(folder.path / "notes/a.md")).starts_with(root + "/notes/a.md is not valid TOML: line 1"));
    EXPECT_TRUE(outcome(open(folder.path / "broken")).starts_with("reading " + root + "/broken/folder.folvane: "));

    folder.write("book.toml", "x = 1");
    EXPECT_EQ(open(folder.path / "notes/..")->root, folder.path);
    EXPECT_EQ(find_book_file(folder.path), folder.path / "book.toml");
    folder.write("b.folvane", "x = 2");
    // A .folvane file goes before book.toml, and capitals sort before small letters, so B.folvane
    // wins. Where the disk ignores case, this write replaces the content of b.folvane, and the
    // answer is x = 3 as well.
    folder.write("B.folvane", "x = 3");
    EXPECT_EQ(open(folder.path)->config, parse_toml("x = 3").value());
    // Naming a file outright overrides that choice.
    EXPECT_EQ(open(folder.path / "book.toml")->config, parse_toml("x = 1").value());
}

TEST(BookFolder, SaysWhichLinesGitLeftToChooseFrom)
{
    TemporaryFolder const folder;
    auto const sentence = [&](std::string_view text) {
        folder.write("book.toml", text);
        return outcome(open(folder.path));
    };
    auto const end = ". Take out the others, and the lines that begin with “<<<<<<<”, “=======” and “>>>>>>>”.";
    auto const start = "Two machines have changed " + (folder.path / "book.toml").string() + ", and git has left two texts in it. Choose between ";
    EXPECT_EQ(sentence("[build]\n<<<<<<< HEAD\norder = [\"a.md\"]\n=======\norder = [\"b.md\"]\nx = 1\n>>>>>>> theirs\n"), start + "line 3 and lines 5 to 6" + end);
    EXPECT_EQ(sentence("<<<<<<< HEAD\r\na = 1\r\n||||||| old\r\na = 2\r\n=======\r\n>>>>>>> theirs\r\n\r\n<<<<<<< HEAD\r\n=======\r\nb = 1\r\n>>>>>>> theirs"),
        start + "line 2 and nothing, then between nothing and line 10" + end);
    // Inside a multi-line string the markers are part of valid TOML, so the book opens.
    EXPECT_EQ(sentence("[book]\ndescription = \"\"\"\n<<<<<<< HEAD\n=======\n>>>>>>> theirs\n\"\"\"\n"), "fine") << "a text about git";
}

TEST(BookFolder, HasADesign)
{
    TemporaryFolder folder;
    // Set for the whole process, hence the unsetenv() at the end; otherwise later tests would find
    // these designs too.
    setenv("FOLVANE_DESIGNS", (folder.path / "designs").c_str(), 1);
    // Writes the book file anew, loads the design and gives its type size, or the error. Each
    // design has a size of its own, so the size tells which one was loaded.
    auto size = [&](std::string_view book_file, std::optional<std::string_view> name = {}) {
        folder.write("book/book.toml", book_file);
        auto design = load_design(open(folder.path / "book").value(), name);
        return design ? std::string(theme::text(*design, "type.size")) : full_text(design.error());
    };
    folder.write("designs/noir.toml", "type.size = '8pt'");
    folder.write("designs/folio.toml", "type.size = '9pt'");
    folder.write("book/themes/folio.toml", "type.size = '10pt'");
    folder.write("book/mine.toml", "type.size = '12pt'");
    EXPECT_EQ(size(""), "10.8pt");
    // A theme that is not a string is ignored and the default applies, as with an empty book file.
    EXPECT_EQ(size("build.theme = 3"), "10.8pt");
    EXPECT_EQ(size("build.theme = 'noir'"), "8pt");
    // Both folders hold a folio design; the book's own, with 10pt, goes before the shared one with
    // 9pt.
    EXPECT_EQ(size("build.theme = 'folio'"), "10pt");
    EXPECT_EQ(size("build.theme = 'mine.toml'"), "12pt") << "wherever the program was started";
    // The name passed by the caller replaces the book's theme altogether. The theme 'mine' is
    // unknown, as the last check shows, and yet causes no error here.
    EXPECT_EQ(size("build.theme = 'mine'", "verso"), "10.5pt");
    // Single values in the book file are laid over whichever design was chosen, even one passed by
    // name.
    EXPECT_EQ(size("theme.type.size = '13pt'", "verso"), "13pt");
    EXPECT_TRUE(size("build.theme = 'mine'").starts_with("unknown theme mine. Available: "));

    folder.write("book/themes/broken.toml", "[type");
    // A name that is not a string counts as missing. An unknown category is kept as it is, while
    // its label falls back to "Other".
    folder.write("book/themes/odd.toml", "name = 3\ncategory = 'Poetry'");
    auto book = open(folder.path / "book").value();
    std::string cards;
    // The broken design gets no card and does not stop the others. Designs from the shared folder
    // are marked built_in like the program's own.
    for (auto const& card : design::theme_summary(book, "noir", { "broken", "folio", "noir", "odd", "verso" }))
        cards += card.name + "|" + card.display + "|" + card.category + "|" + card.category_label + "|" + card.whose + (card.current ? "|current\n" : "\n");
    EXPECT_EQ(cards, "folio|Untitled theme|other|Other|book\n"
                     "noir|Untitled theme|other|Other|built_in|current\n"
                     "odd|Untitled theme|Poetry|Other|book\n"
                     "verso|Verso|contemporary|Contemporary fiction|built_in\n");
    unsetenv("FOLVANE_DESIGNS");
}

// The folder's name contains brackets, which have a meaning in patterns. The tests thus also show
// that just the part below the book folder is read as a pattern.
class Manuscript : public testing::Test {
protected:
    // The paths below the book folder, or the refusal.
    std::string list(std::string_view build)
    {
        folder.write("Novel [2024]/book.toml", "[build]\n" + std::string(build));
        auto files = manuscript_files(open(root).value());
        // The temporary path differs from run to run, so it is replaced before the message is
        // compared.
        if (!files)
            return replace_all(full_text(files.error()), root.string(), "ROOT");
        std::string names;
        for (auto const& file : *files)
            names += file.lexically_relative(root).string() + " ";
        return names;
    }
    void add(std::string const& names)
    {
        for (auto name : words_of(names))
            folder.write(root / name, "");
    }

    TemporaryFolder folder;
    // Built from the member above, so the two must stay in this order.
    files::Path root = folder.path / "Novel [2024]";
};

TEST_F(Manuscript, HasAnOrder)
{
    // Hidden files, the "~$" files that Word keeps beside an open document, the "._" files of
    // macOS and an extension in capitals must all be missing from the plain list.
    add("manuscript/10-c.md manuscript/2-b.md manuscript/1-a.md manuscript/.z.markdown manuscript/a.docx manuscript/~$a.docx manuscript/._1-a.md manuscript/ONE.MD "
        "notes[1].md notes1.md extra/a/notes.md extra/b/notes.md extra/b/deep/x.md");
    // A link back to the book folder makes an endless loop for "**". The expected list goes
    // through it once: there are files below extra/round, but none below extra/round/extra.
    std::filesystem::create_directory_symlink(root, root / "extra/round");

    // Names are sorted as text, so 10-c.md comes before 2-b.md. Files named in the order come
    // first, once each, and unknown entries are skipped. A pattern that is also the exact name of
    // a file means that file: notes[1].md finds itself, while notes[12].md, which does not exist,
    // is read as a set of characters and finds notes1.md. With several patterns the files follow
    // the order of the patterns.
    std::pair<std::string_view, std::string_view> const cases[] = {
        { "", "manuscript/1-a.md manuscript/10-c.md manuscript/2-b.md manuscript/a.docx " },
        { "order = ['2-b.md', 'none.md', 'manuscript/a.docx', '2-b.md', 'manuscript\\10-c.md']", "manuscript/2-b.md manuscript/a.docx manuscript/1-a.md manuscript/10-c.md " },
        { "manuscript = 'notes[1].md'", "notes[1].md " },
        { "manuscript = ['notes[12].md', 1, './manuscript//2*.md', 'manuscript\\2-b.md']", "notes1.md manuscript/2-b.md " },
        { "manuscript = 'extra/**/**/*.md'", "extra/a/notes.md extra/b/deep/x.md extra/b/notes.md extra/round/manuscript/1-a.md extra/round/manuscript/10-c.md extra/round/manuscript/2-b.md extra/round/notes1.md extra/round/notes[1].md " },
        { "manuscript = 'extra/?/*.md'\norder = ['extra/b/notes.md', 'notes.md']", "extra/b/notes.md extra/a/notes.md " },
        { "manuscript = 'extra/b/*'", "extra/b/deep extra/b/notes.md " },
        { "manuscript = []", "no manuscript files matched [] under ROOT" },
        { "manuscript = ['x/*.md', 'a\"b']", "no manuscript files matched [\"x/*.md\", \"a\\\"b\"] under ROOT" },
        { "manuscript = 'ch[.md'", "bad manuscript pattern ch[.md: at \"[.md\": this bracket needs at least one character and a closing bracket" },
    };
    for (auto const& [build, expected] : cases)
        EXPECT_EQ(list(build), expected) << build;
    add("manuscript/...or-not.md");
    EXPECT_TRUE(list("").starts_with("manuscript/...or-not.md ")) << "a title, no hidden file";
}

// Whoever wrote the book file may have meant harm.
TEST_F(Manuscript, WithAnOrderThatNamesNothingIsListedAtOnce)
{
    add("manuscript/1-a.md");
    EXPECT_EQ(list("manuscript = ['manuscript/*.md', '" + replace_all("********", "*", "**/a/") + "b']\norder = ['" + replace_all(std::string(60, '*'), "*", "a/") + "c']"), "manuscript/1-a.md ");
    std::string names;
    // A long order must not cost a search through the disk or the whole list for each entry. No
    // time is measured, so slowness would show only as a test that drags on.
    for (auto number = 0; number < 20'000; ++number)
        names += "'manuscript/" + std::to_string(number) + ".md', ";
    EXPECT_EQ(list("order = [" + names + "]"), "manuscript/1-a.md ");
}

TEST_F(Manuscript, StaysInItsFolder)
{
    // Steps upwards, absolute paths, drive letters and backslashes are refused by their form
    // alone, on any system and whether or not such a file exists.
    for (std::string pattern : { "../x/*.md", "/one.md", "a/../../b.md", "C:/one.md", "..\\x\\*.md" })
        EXPECT_EQ(list("manuscript = ['none.md', '" + pattern + "']"), "the manuscript pattern " + pattern + " reaches outside this book. A book's chapters live in its own folder; copy the file in, or gather the two books as a set.");

    auto outside = folder.write("outside.md", "");
    add("manuscript/a.md");
    // The pattern stays inside, but the link leads out. This refuses the whole list, where a link
    // to a missing file is merely left out.
    std::filesystem::create_symlink(outside, root / "manuscript/b.md");
    EXPECT_EQ(list(""), "ROOT/manuscript/b.md is outside this book, so it is not one of its chapters. Copy the file into ROOT, or gather the two books as a set.");
    std::filesystem::remove(outside);
    EXPECT_EQ(list(""), "manuscript/a.md ") << "a link to nowhere costs only itself";
}

TEST_F(Manuscript, NamesNewFiles)
{
    // Leading zeros and a plus sign are accepted. A name without digits in front gives nothing,
    // and neither does 4294967296, which is one more than 32 bits can hold.
    EXPECT_EQ(file_number_prefix({ "03-intro.md", "12_battle.md", "notes.md", "+7-x.md", "-x.md", "4294967296-x.md", "0009-end.md" }), (std::vector<std::uint32_t> { 3, 12, 7, 9 }));
    EXPECT_EQ(default_title(ir::SectionKind::AboutAuthor), "About the Author");
    EXPECT_EQ(default_title(ir::SectionKind("Chapter")), "Chapter");
    add("03-the-long-night.md 03-the-long-night-2.md");
    // The plain name and the one with -2 are taken, so the next free number is used.
    EXPECT_EQ(chapter_file_name(root, "03-", "The Long Night", "chapter"), "03-the-long-night-3.md");
    EXPECT_EQ(chapter_file_name(root, "", "?!", "epilogue"), "epilogue.md");
    // With both words the name would have 3 + 111 + 1 + 200 + 3 = 318 bytes. The second word is
    // dropped whole rather than cut.
    EXPECT_EQ(chapter_file_name(root, "03-", std::string(111, 'a') + " " + std::string(200, 'b'), "chapter"), "03-" + std::string(111, 'a') + ".md") << "no disk takes more than 255 bytes";
}

}
}
