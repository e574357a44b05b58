/*
 * Starts books in a temporary folder and imports documents into them, then compares names on disk,
 * file contents and the git log with what is expected. start_book makes the folder and a first
 * commit; given a document that import_source has taken apart, it also writes its chapters and
 * pictures. Tests that start a book read it back through open. Others call single steps directly,
 * so that a refusal or a clash of names can be set up by hand.
 */
#include "folvane/project.hpp"

#include "base/text.hpp"
#include "folvane/file_changes.hpp"
#include "folvane/project/details.hpp"
#include "folvane/project/file_names.hpp"
#include "folvane/project/manuscript.hpp"
#include "folvane/project/new_book.hpp"
#include "tests/temporary_folder.hpp"
#include "tests/word_document.hpp"

namespace folvane::project {
namespace {

class NewBook : public testing::Test {
protected:
    NewBook()
    {
        // git takes the names for a commit from these variables before it looks at its
        // configuration, so the commits also work where no user is set up.
        setenv("GIT_AUTHOR_NAME", "Ann", 1);
        setenv("GIT_AUTHOR_EMAIL", "ann@example.org", 1);
        setenv("GIT_COMMITTER_NAME", "Ann", 1);
        setenv("GIT_COMMITTER_EMAIL", "ann@example.org", 1);
    }

    std::string names(files::Path const& in = "") const
    {
        std::string all;
        auto const entries = files::read_dir(book / in).value();
        for (auto const& entry : entries)
            all += entry.filename().string() + " ";
        return all;
    }
    // The output goes beside the book, not into it, where git status would list it. "(failed)"
    // keeps an error from passing for the empty output of a clean status.
    std::string git(std::string const& arguments) const
    {
        auto command = "git -C '" + book.string() + "' " + arguments + " >'" + (folder.path / "output").string() + "' 2>&1";
        return std::system(command.c_str()) == 0 ? folder.read("output") : "(failed)";
    }

    TemporaryFolder folder;
    // Only a path: start_book refuses a folder with something in it, so nothing is created here.
    // It is built from folder and must be declared after it.
    files::Path book = folder.path / "salt";
};

TEST_F(NewBook, OpensAtOnce)
{
    std::string const title = "Salt: \"A\\Life\"?\nOr two";
    auto started = start_book(book, title, " ");
    ASSERT_TRUE(started) << full_text(started.error());
    EXPECT_EQ(*started, 0u);
    EXPECT_EQ(names(), ".git .gitignore Salt A Life Or two.folvane manuscript ");
    auto meta = read_metadata(open(book).value()).value();
    EXPECT_EQ(meta.title, title);
    // The author given was a single space, which counts as none.
    EXPECT_EQ(meta.author, "Your Name");
    EXPECT_EQ(load_book(open(book).value())->sections.back().title, "The First Chapter");
    EXPECT_EQ(git("log --format=%s"), "Started the book\n");
    EXPECT_EQ(git("status --short"), "");

    EXPECT_EQ(full_text(start_book(book, "Again", "").error()), book.string() + " already exists and is not empty");
}

TEST_F(NewBook, TakesWordAndMarkdownChaptersInTheOrderOfTheirNames)
{
    ASSERT_TRUE(start_book(book, "Salt", "Ann"));
    std::filesystem::remove(book / "manuscript/01-chapter-one.md");
    for (std::string const name : { "01-ferry", "03-lamp" })
        folder.write("salt/manuscript/" + name + ".docx", word::document(word::heading(name) + word::line("It was late.")));
    std::string titles;
    // titles collects both rounds: two names from the Word files alone, then three, with the
    // Markdown file between them.
    for (auto const with_markdown : { false, true }) {
        if (with_markdown)
            folder.write("salt/manuscript/02-storm.md", "# 02-storm\n\nIt was late.\n");
        auto const sections = read_manuscript(open(book).value());
        ASSERT_TRUE(sections) << full_text(sections.error());
        for (auto const& section : *sections)
            titles += section.title.value_or("") + " ";
    }
    EXPECT_EQ(titles, "01-ferry 03-lamp 01-ferry 02-storm 03-lamp ");
}

TEST_F(NewBook, BeginsWithADocument)
{
    std::string const novel = "# Prologue\n\nIt was dark.\n\n![](a.png)\n\n# The End\n\nBright.\n";
    auto content = import_source("novel.md", novel).value();
    // Only text went into import_source, so the picture is added by hand under the name in the
    // link, which becomes figures/a.png in the chapter.
    content.pictures = { { "a.png", "picture" } };
    auto started = start_book(book, "Salt", "Ann", StartingDocument { "/home/ann/novel.md", novel, std::move(content) }, KeepDocument::Yes);
    ASSERT_TRUE(started) << full_text(started.error());
    EXPECT_EQ(*started, 2u);
    EXPECT_EQ(names("manuscript"), "01-prologue.md 02-the-end.md ");
    EXPECT_EQ(files::read(book / "manuscript/01-prologue.md").value(), "# Prologue\n\nIt was dark.\n\n![](figures/a.png)\n");
    EXPECT_EQ(files::read(book / "imported/novel.md").value(), novel);
    EXPECT_EQ(open(book)->config.at("import"), (TomlValue { TomlTable { { "from", { "imported/novel.md" } } } }));
    EXPECT_EQ(git("log --format=%s"), "First draft\nStarted the book\n");
    EXPECT_EQ(git("status --short"), "");
}

TEST_F(NewBook, ReadsDocumentsOfAuthors)
{
    std::string const formats = ". It reads .docx, .md, .markdown, .txt. Most writing programs will save as one of those.";
    struct Case {
        std::string_view name, bytes;
        std::string message;
    };
    // A dot at the end counts as no extension. "P" fails at the first look, while "PK", as zip
    // archives begin, gets as far as the archive reader.
    Case const cases[] = {
        { "novel", "x", "novel has no extension, so Folvane cannot tell what it is." },
        { "novel.", "x", "novel. has no extension, so Folvane cannot tell what it is." },
        { "a.RTF", "x", "Folvane cannot read .rtf" + formats },
        { "a.docx", "P", "a.docx is not a Word document — it is not even a zip archive." },
        { "a.docx", "PK", "reading a.docx: not a .docx archive: Not a zip archive" },
        { "a.md", " \n", "there is nothing Folvane can read in a.md." },
    };
    for (auto const& [name, bytes, message] : cases) {
        auto refused = import_source(name, bytes);
        ASSERT_FALSE(refused) << name;
        EXPECT_EQ(full_text(refused.error()), message);
    }
    // The byte 0xFF cannot occur in UTF-8, so the text is read with one byte to a letter, where
    // 0xFF is ÿ.
    EXPECT_EQ(ir::plain_text(std::get<ir::Para>(import_source("a.TXT", "a\xFF")->sections.at(0).blocks.at(0).kind).c), "aÿ");
}

TEST_F(NewBook, HasTheSubtitleThatAWordDocumentSaysByItsStyle)
{
    // The id of a style follows the language of Word, its name does not: the paragraph says
    // Untertitel, and word/styles.xml tells that this is the Subtitle.
    word::Members const german { { "word/styles.xml", "<w:styles><w:style w:type='paragraph' w:styleId='Untertitel'><w:name w:val='Subtitle'/></w:style></w:styles>" } };
    for (auto const& [style, styles] : { std::pair("Subtitle", word::Members {}), { "Untertitel", german } }) {
        auto const front = word::line("Salt") + word::line("Anna Lee") + word::line("90 Days Across Spain", word::style(style));
        auto const source = import_source("salt.docx", word::document(front + word::heading("Snow") + word::line("It was late."), styles), { .book = { .title = "Salt", .author = "Anna Lee" } }).value();
        EXPECT_EQ(source.details.subtitle, "90 Days Across Spain") << style;
        EXPECT_EQ(source.sections.front().title, "Snow") << style;
    }
}

TEST_F(NewBook, KeepsWhatStandsUnderChapterTitles)
{
    std::string const novel = "# Before {.unnumbered}\n\nIt was dark.\n\n# Chapter One\n\n## The Storm\n\nby Anna Lee\n\nIt was late.\n";
    std::string written;
    // A heading of lower rank above the first chapter comes out as a chapter without a number. The
    // subheading and the by-line under Chapter One come back unchanged.
    for (auto const& [name, text] : imported_chapter_files(import_source("novel.md", replace_all(novel, "# Before {.unnumbered}", "## Before"))->sections))
        written += (written.empty() ? "" : "\n") + text;
    EXPECT_EQ(written, novel);
}

TEST_F(NewBook, LosesNoChapterWhenWritingFails)
{
    std::vector<ir::Section> sections(100, ir::new_chapter_section("x"));
    sections[2].title = "The Third";
    // With two digits, 100-chapter.md would sort before 11-chapter.md.
    EXPECT_EQ(imported_chapter_files(sections).begin()->first, "001-chapter.md") << "the hundredth comes last";

    sections.resize(3);
    folder.write("salt/manuscript/a.md", "a");
    folder.write("salt/manuscript/b.md", "b");
    // A folder under the name of the third chapter makes writing fail when two files are done. The
    // older a.md and b.md must still be there afterwards.
    folder.write("salt/manuscript/03-the-third.md/x", "");
    FileChanges changes(book);
    auto refused = write_imported_chapters(book, sections, changes);
    ASSERT_FALSE(refused);
    EXPECT_TRUE(refused.error().message.ends_with("/03-the-third.md")) << full_text(refused.error());
    EXPECT_EQ(names("manuscript"), "01-chapter.md 02-chapter.md 03-the-third.md a.md b.md ");
}

TEST_F(NewBook, ReplacesNoPicture)
{
    folder.write("salt/images/a.png", "old");
    folder.write("salt/images/a-2.png", "older");
    folder.write("salt/images/same.png", "same");
    std::vector<ir::Section> sections = { ir::new_chapter_section("x") };
    for (auto source : { "media/a.png", "word/same.png", "x:y", "other.png" })
        sections[0].blocks.push_back({ ir::Image { .src = source } });
    // a.png and a-2.png hold other pictures, so the new one becomes a-3.png. same.png has equal
    // contents and is used as it is, the colon gives way to an underscore, and other.png, which
    // comes with no picture, keeps its link.
    ASSERT_TRUE(store_imported_pictures(book, sections, { { "media/a.png", "new" }, { "word/same.png", "same" }, { "x:y", "z" } }));
    std::vector<std::string> sources;
    ir::collect_picture_sources(sections[0].blocks, sources);
    EXPECT_EQ(join(sources, " "), "images/a-3.png images/same.png images/x_y other.png");
    EXPECT_EQ(names("images"), "a-2.png a-3.png a.png same.png x_y ");
    EXPECT_EQ(files::read(book / "images/a.png").value(), "old");
}

TEST_F(NewBook, HasAFileNameThatEverySystemTakes)
{
    // Leading dots go, a title with nothing left becomes Book, and names that Windows reserves for
    // devices get an addition; COM10 is none of them. A name ends at 120 bytes: 112 and the 8 of
    // .folvane. é takes two bytes, so 56 of them fit.
    std::pair<std::string, std::string> const cases[] = {
        { " Salt:  a/life? ", "Salt a life.folvane" },
        { "...Salt", "Salt.folvane" },
        { "??", "Book.folvane" },
        { "con", "con (book).folvane" },
        { "LPT9", "LPT9 (book).folvane" },
        { "COM10", "COM10.folvane" },
        { std::string(200, 'a'), std::string(112, 'a') + ".folvane" },
        { replace_all(std::string(60, 'a'), "a", "é"), replace_all(std::string(56, 'a'), "a", "é") + ".folvane" },
    };
    for (auto const& [title, name] : cases)
        EXPECT_EQ(book_file_name(title), name);
}

}
}
