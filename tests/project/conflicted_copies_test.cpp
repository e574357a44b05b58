/*
 * Writes small manuscripts into a temporary book folder and checks which files are taken for stray
 * copies of another. A file can be left out of the chapters and reported by conflicted_copies()
 * beside its original, or stay a chapter and merely be named by chapters_with_common_text(). The
 * verdict rests on the file name and the text together, so the cases vary one against the other: a
 * telling name with foreign words, or the same words under a name that says nothing. The book is
 * opened again for each check, because the files on disk change between checks.
 */
#include "folvane/project/conflicted_copies.hpp"

#include "base/text.hpp"
#include "folvane/project/manuscript.hpp"
#include "tests/temporary_folder.hpp"
#include "tests/word_document.hpp"

#include <gtest/gtest.h>

namespace folvane::project {
namespace {

class Copies : public testing::Test {
protected:
    // The empty book file is what makes the folder a book. Without it open() would return an error
    // and the value() calls below would have nothing to give.
    void SetUp() override { folder.write("book.toml", ""); }

    // The files beside the first chapter. A copy names its original.
    std::string list() const
    {
        // Opened on each call, so the result reflects what the test has written or removed since
        // the last one.
        auto const project = open(folder.path).value();
        auto const files = manuscript_files(project).value();
        std::string names;
        for (auto const& file : files)
            names += file.filename().string() + "\n";
        // Chapters come first, then the copies as "copy of original". A file that was reported as
        // a copy but also kept as a chapter would show up twice, so one string comparison checks
        // both. The original is given with its path below the root, such as manuscript/01-one.md.
        for (auto const& [file, original] : conflicted_copies(project))
            names += file.filename().string() + " of " + original.lexically_relative(project.root).string() + "\n";
        return names;
    }

    TemporaryFolder folder;
};

constexpr std::string_view one = "# One\n\nThe train had left without her. She sat down on the bench and counted what money there was, and then she counted it again.\n";
// Differs from the first text by one inserted word, "wet", and a short sentence at the end, so
// long runs of words stay the same.
constexpr std::string_view revised = "# One\n\nThe train had left without her. She sat down on the wet bench and counted what money there was, and then she counted it again. It rained.\n";
// Shares the word "One" in its heading with the first text, but no sentence.
constexpr std::string_view evening = "# One: Evening\n\nNobody met him at the station. He asked for the way to the harbour, and was told that there was none.\n";

// Most of it is the form that its author fills in.
std::string interview(std::string const& who, std::string const& first, std::string const& second, std::string const& third)
{
    // The headings and the quoted instruction are the same in each interview; just the name and
    // the three answers vary. Two filled forms therefore have much text in common without one
    // being a copy of the other.
    return "# " + who + "\n\n> Ask this in a quiet place, and write down what was said word for word.\n\n## Where were you when the war came to the harbour?\n\n" + first
        + "\n\n## Who told you that the boats would leave, and what did you take along?\n\n" + second + "\n\n## What do you still have of that time?\n\n" + third + "\n";
}
std::string const anna = interview("Anna Lee", "At my aunt's, peeling potatoes.", "The priest. I took the cat.", "A spoon.");
std::string const tom = interview("Tom Reed", "In school.", "Nobody told us; we heard the bells and ran.", "Nothing at all, only the songs.");

TEST_F(Copies, AreKnownByWhatTheyAre)
{
    // The endings are a number, a machine's name, a date or a word for "copy" in several
    // languages, and one name carries its mark in front. Some differ from the original in case as
    // well, as 01-One does.
    for (std::string const name : { "01-one 2", "01-one (1)", "01-one-LAPTOP", "01-one-LAPTOP-safeBackup-0001", "01-One (Copie en conflit de Léa 2026-12-01)", "01-one (conflicted copy 2026-12-01)",
             "01-one.sync-conflict-20261201-101500-ABCDEFG", "01-one_conf(1)", "Copy of 01-one", "01-one.md (1)", "01-one - Kopie (2)", "01-one - עותק", "01-one Duplikat", "01-one のコピー", "01-one-Annas-MacBook-Pro",
             "01-one_ANNA_Dec-01-1015-2026_Conflict" }) {
        auto const copy = folder.write("manuscript/" + name + ".md", revised);
        // Written again in each round, because the round before left the longer text in this file.
        folder.write("manuscript/01-one.md", one);
        EXPECT_EQ(list(), "01-one.md\n" + name + ".md of manuscript/01-one.md\n");

        // The original is now about twice as long as the copy, so the words in common are a much
        // smaller share of it. The copy must still be recognised.
        folder.write("manuscript/01-one.md", std::string(one) + std::string(evening)); // the author wrote on
        EXPECT_EQ(list(), "01-one.md\n" + name + ".md of manuscript/01-one.md\n");
        // Without this the next round would list two copies instead of one.
        std::filesystem::remove(copy);
    }
}

TEST_F(Copies, AreNoChaptersOfTheirOwn)
{
    std::string const title_alone = "# The End\n\n", letter = "Dear Anna,\n\nThe winter is over.\n", other = "Dear Anna,\n\nThe train was late.\n";
    // Each case is a pair that must remain two chapters. In the first ten the name could mark a
    // copy, or nearly so, but the texts are different, mere forms or hardly begun. In the last six
    // the text is the same or nearly so, and the name must not be read as a copy's: "chapter 10"
    // is no copy of "chapter 1", and letter-2.md is how chapter_file_name() avoids a name that is
    // taken.
    struct {
        std::string why, first, first_text, second, second_text;
    } const cases[] = {
        { "other words", "01-one.md", std::string(one), "01-one-evening.md", std::string(evening) },
        { "the second half", "one.md", std::string(one), "one-2.md", "# One\n\nAnd so the second half begins, which has its own words.\n" },
        { "only begun", "the-end.md", title_alone, "the-end-2.md", title_alone },
        { "begun from one template", "day.md", "# Monday\n\nTo be written.\n", "day-2.md", "# Tuesday\n\nTo be written.\n" },
        { "begun like another letter", "Letter.md", letter, "Letter 2.md", other },
        { "a form that was filled in again", "Interview.md", anna, "Interview (2).md", tom },
        { "copied for that", "Interview.md", anna, "Interview - Copy.md", tom },
        { "with answers in the same lines", "Interview.md", replace_all(anna, "?\n\n", "? "), "Interview 2.md", replace_all(tom, "?\n\n", "? ") },
        { "planned", "Anna.md", "# Anna\n", "Anna 2.md", "# Anna\n\n" + std::string(one) },
        { "a form with nothing but metadata", "Scene.md", "---\nplace: the old harbour, late in the evening of that day in May\n---\n", "Scene 2.md",
            "---\nplace: the old harbour, late in the evening of that day in May\n---\n" + std::string(one) },
        { "another number", "chapter 1.md", std::string(one), "chapter 10.md", std::string(one) },
        { "another word", "storm.md", std::string(one), "storms.md", std::string(one) },
        { "a name that this program gives", "letter.md", std::string(one), "letter-2.md", std::string(one) },
        { "another one, for a longer title", "20-caching-headers.md", std::string(one), "21-gdata-20-caching-headers.md", std::string(one) },
        { "a name that says nothing", "one.md", std::string(one), "one_draft.md", std::string(one) },
        { "another one", "one.md", std::string(one), "one (revised).md", std::string(revised) },
    };
    for (auto const& [why, first, first_text, second, second_text] : cases) {
        folder.write("manuscript/" + first, first_text);
        folder.write("manuscript/" + second, second_text);
        // Two files went in, so a count of one would mean that the second was taken for a copy.
        EXPECT_EQ(manuscript_files(open(folder.path).value())->size(), 2) << why;
        // The cases use different file names, so leftovers would raise the next count.
        std::filesystem::remove_all(folder.path / "manuscript");
    }
}

// Two chapters by one author share hardly any run of words, so a third of them is enough.
TEST_F(Copies, StayCopiesWhenTheirOriginalIsRevised)
{
    // A relative path, so the tests have to run from the folder that contains tests/data.
    auto const* novel = "tests/data/books/sherlock/manuscript";
    auto chapters = files::read_dir(novel).value();
    // Sorted so that the first and second chapter are the same files whatever order the folder is
    // read in.
    std::ranges::sort(chapters);
    auto const text = files::read(chapters[0]).value();
    std::string revised;
    // Replaces each fifth word by one that occurs nowhere else: words 1 to 4 stay, the fifth
    // becomes "word5", the tenth "word10". No run of more than four original words survives.
    for (int count = 0; auto const word : split(std::string_view(text), " "))
        revised += ++count % 5 == 0 ? "word" + std::to_string(count) + " " : std::string(word) + " ";
    folder.write("manuscript/one.md", revised);
    folder.write("manuscript/one 2.md", text);
    // Named like a copy but with another chapter's text, so it must stay a chapter. It is listed
    // ahead of one.md because a space sorts before a dot.
    folder.write("manuscript/one 3.md", files::read(chapters[1]).value());
    EXPECT_EQ(list(), "one 3.md\none.md\none 2.md of manuscript/one.md\n");
}

TEST_F(Copies, AreKnownInEveryScriptAndFormat)
{
    // The first pair is written without spaces between words, so spaces cannot be relied on to
    // find what two texts share. In the Word pair the copy also differs in its formatting, so the
    // words have to be compared and not the bytes.
    struct {
        std::string name, text, copy;
    } const cases[] = {
        { "第一章.md", "# 第一章\n\n火车已经开走了，她坐在长椅上数钱。\n", "# 第一章\n\n火车早就已经开走了，她坐在长椅上数钱。\n" },
        { "one.docx", word::document(word::heading("One") + word::line(std::string(one))), word::document(word::heading("One") + word::bold_line(std::string(revised))) },
    };
    for (auto const& [name, text, copy] : cases) {
        files::Path const file = name;
        folder.write("manuscript/" + name, text);
        // The number goes between stem and extension: one.docx gives "one 2.docx".
        auto const beside = file.stem().string() + " 2" + file.extension().string();
        folder.write("manuscript/" + beside, copy);
        EXPECT_EQ(list(), name + "\n" + beside + " of manuscript/" + name + "\n");
        std::filesystem::remove_all(folder.path / "manuscript");
    }
}

TEST_F(Copies, MayHaveSpacesAtTheEndsOfTheirLines)
{
    std::string original = "# One\n\n", copy = original;
    // The number makes the twelve lines distinct from each other. In the copy each ends in two
    // spaces, which Markdown reads as a line break, so a comparison of raw lines would find none
    // of them in common.
    for (int line = 0; line < 12; ++line) {
        auto const words = "In year " + std::to_string(line) + " the ferry left the old harbour late in the evening.";
        original += words + "\n\n";
        copy += words + "  \n\n";
    }
    // The closing sentences differ, so the two files are not equal even when the spaces are
    // ignored.
    folder.write("manuscript/one.md", original + "The last winter was long and nobody came.\n");
    folder.write("manuscript/one 2.md", copy + "Then spring was there at once.\n");
    EXPECT_EQ(list(), "one.md\none 2.md of manuscript/one.md\n");
}

// A name that says so itself needs no original.
TEST_F(Copies, StayCopiesWhenTheOriginalIsRenamed)
{
    for (std::string const added : { "Ann's conflicted copy 2026-12-01", "Copie en conflit de Léa 2026-12-01", "конфликтующая копия" }) {
        folder.write("manuscript/01-first.md", one);
        // The file 01-one.md does not exist here. The original in the expected text is worked out
        // from the copy's name, although 01-first.md holds the very same words.
        auto const copy = folder.write("manuscript/01-one (" + added + ").md", one);
        EXPECT_EQ(list(), "01-first.md\n01-one (" + added + ").md of manuscript/01-one.md\n");
        std::filesystem::remove(copy);
    }
}

// An author who never meant to have an old copy in the book hears of it.
TEST_F(Copies, ThatCameIntoTheBookAreNamed)
{
    auto const* novel = "tests/data/books/sherlock/manuscript";
    auto chapters = files::read_dir(novel).value();
    std::ranges::sort(chapters);
    auto const text = files::read(chapters[0]).value(), other = files::read(chapters[1]).value();
    // The first fifth of one chapter followed by the last four fifths of another. With 5000 bytes
    // in each, 1000 come from the first and 4000 from the second.
    auto const rewritten = text.substr(0, text.size() / 5) + other.substr(other.size() / 5);
    // The last field holds the pair to be reported, the suspected copy first, or nothing. A shared
    // fifth is enough when the name looks like a copy's, as in "storm 2", but not for
    // storm_draft.md, which is reported only when the whole text is the same.
    struct {
        std::string why, first, first_text, second, second_text, pairs;
    } const cases[] = {
        { "the original was rewritten", "storm.md", rewritten, "storm 2.md", text, "storm 2.md, storm.md" },
        { "or renamed", "03-storm.md", text, "storm 2.md", text, "storm 2.md, 03-storm.md" },
        { "a name that says nothing", "storm.md", text, "storm_draft.md", text, "storm_draft.md, storm.md" },
        { "of a poem", "Salt.md", std::string(one), "Salt (old).md", std::string(revised), "Salt (old).md, Salt.md" },
        { "two chapters", "storm.md", text, "storm 2.md", other, "" },
        { "a fifth is the same, under a name that says nothing", "storm.md", rewritten, "storm_draft.md", text, "" },
        { "a form that was filled in again", "interview.md", anna, "interview 2.md", tom, "" },
        { "yet to be written", "storm.md", "# Chapter\n\nTo be written.\n", "calm.md", "# Chapter\n\nTo be written.\n", "" },
    };
    for (auto const& [why, first, first_text, second, second_text, expected] : cases) {
        folder.write("manuscript/" + first, first_text);
        folder.write("manuscript/" + second, second_text);
        // Both files must still be chapters; being named as a pair does not take either of them
        // out of the book.
        EXPECT_EQ(manuscript_files(open(folder.path).value())->size(), 2) << why;
        std::string pairs;
        // Pairs are joined without a separator, so a second, unexpected pair would spoil the
        // comparison too.
        for (auto const& [file, beside] : chapters_with_common_text(open(folder.path).value()))
            pairs += file.filename().string() + ", " + beside.filename().string();
        EXPECT_EQ(pairs, expected) << why;
        std::filesystem::remove_all(folder.path / "manuscript");
    }
}

TEST_F(Copies, AreNoWeeksOfAWorkbook)
{
    auto const form = files::read("tests/data/books/sherlock/manuscript/001-a-scandal-in-bohemia.md").value();
    // The four chapters differ in nothing but the number in their heading. A text that recurs like
    // this is not to be reported, however much of it is shared.
    for (std::string const number : { "1", "2", "3", "4" })
        folder.write("manuscript/week-" + number + ".md", "# Week " + number + "\n\n" + form);
    EXPECT_TRUE(chapters_with_common_text(open(folder.path).value()).empty());
}

TEST_F(Copies, OfABookFileAreNotOpened)
{
    folder.write("The Long Year.folvane", "");
    // In plain byte order all of these come before the original, because a space and a hyphen sort
    // before the dot of the extension. Taking the first name would open a copy.
    for (auto const* copy : { "The Long Year 2.folvane", "The Long Year (1).folvane", "The Long Year-LAPTOP.folvane", "The Long Year backup.folvane", "The Long Year (Large Print).folvane" })
        folder.write(copy, "");
    EXPECT_EQ(find_book_file(folder.path)->filename(), "The Long Year.folvane");
    std::filesystem::remove(folder.path / "The Long Year.folvane");
    EXPECT_EQ(find_book_file(folder.path)->filename(), "The Long Year (1).folvane") << "all that is left is the book";
}

}
}
