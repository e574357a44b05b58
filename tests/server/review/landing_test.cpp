// Whole chapters come and leave when a pass is finished, and nothing else happens to the book.
#include "folvane/versions/pass.hpp"
#include "tests/server/review/book_with_editor.hpp"

namespace folvane::gui::server {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

// Two of the four chapters are called Interlude and both end in "No.", so neither a title nor a
// single paragraph is enough to tell which of them has left. The tests tell them apart by the
// gulls and the seals.
class Landing : public BookWithEditor {
protected:
    std::string const opening = "# Opening\n\nThe boat left at six.\n\nNobody waved.\n";
    // The only chapter with a comment and a footnote. They are not ordinary paragraphs, so they
    // show whether a chapter that leaves is kept with its whole source.
    std::string const gulls = "# Interlude\n\n<!-- birds -->\n\nThe gulls[^g] had the island.\n\nNo.\n\n[^g]: Herring gulls.\n";
    std::string const seals = "# Interlude\n\nThe seals came ashore at dusk.\n\nNo.\n";
    std::string const ending = "# Ending\n\nThe boat came back.\n\nEverybody waved.\n";

    // The editor cuts the first interlude and adds a chapter with a picture, while the author retitles the last.
    void cut_add_and_retitle(std::string const& file_of_ending)
    {
        // Has to come before the author writes: the new title of the last chapter must be a change
        // made after sending, which the landing may not undo.
        send();
        book.write(file_of_ending, replace_all(read(file_of_ending), "# Ending", "# Return"));
        // Three paragraphs from the first "Interlude" on are its title, the line about the gulls
        // and "No.". The new chapter is put after the line about the seals, which stands in the
        // other interlude.
        bring_in(saved_by_libreoffice(R"([{ "do": "cut", "at": "Interlude", "count": 3 },
            { "do": "chapter", "at": "seals", "nth": 0, "title": "Maps", "text": "Here is one.", "picture": "picture.png" }])"));
        // Only the new chapter is taken and each other suggestion is left. The interlude therefore
        // goes because of the answer that finish is given, not because its paragraphs were cut one
        // by one.
        for (auto const& suggestion : suggestions())
            EXPECT_EQ(suggestion.contains("new_chapter") ? take(suggestion) : leave(suggestion), "");
        // Before the author has answered for the missing chapter, the plan brings only Maps. Once
        // "theirs" is given, the finished pass names Interlude as well.
        EXPECT_THAT(get("/api/review/plan")["plan"]["from_editor"], ElementsAre("Maps"));
        // Maps comes and an interlude leaves. The count is the same whether the book is a folder
        // of chapters or a single file, as both kinds of test come through here.
        ASSERT_EQ(finish(say_of_missing("theirs"))["files"], 2);
        EXPECT_THAT(get("/api/pass", "name=copyedit")["landed"]["from_editor"], ElementsAre("Maps", "Interlude"));

        auto const landed = sections();
        EXPECT_EQ(titles(), "Opening, Interlude, Maps, Return");
        EXPECT_THAT(ir::book_to_json({ {}, landed }), testing::AllOf(HasSubstr("seals"), Not(HasSubstr("gulls"))));
        Texts pictures;
        // Index 2 is Maps, the third of the titles checked above.
        ir::collect_picture_sources(landed[2].blocks, pictures);
        ASSERT_EQ(pictures.size(), 1);
        // A picture that cannot be read becomes an empty text and fails the check instead of
        // throwing. The escape ends before the P, which is no hexadecimal digit, so the text
        // compared is the byte 0x89 and then "PNG", as each PNG file begins.
        EXPECT_TRUE(files::read(book.folder.path / pictures[0]).value_or("").starts_with("\x89PNG"));
        // Looks for the comment and the footnote where removed chapters are kept, and makes sure
        // that the other chapter of the same title has not gone there.
        EXPECT_THAT(run("cat removed/*"), testing::AllOf(HasSubstr("<!-- birds -->"), HasSubstr("Herring gulls."), Not(HasSubstr("seals"))));
        // An empty status means that the landing has committed all that it wrote, the removed
        // chapter and the picture included.
        EXPECT_EQ(run("git status --short"), "");
    }

    void write_four() const
    {
        write_book(
            { { "manuscript/1.md", opening }, { "manuscript/2.md", gulls }, { "manuscript/3.md", seals }, { "manuscript/4.md", ending } });
    }
};

TEST_F(Landing, ChaptersComeAndLeaveAsFiles)
{
    write_four();
    cut_add_and_retitle("manuscript/4.md");
    // The file keeps its name and its text to the last character, footnote and comment too. The
    // interlude that stays is not renumbered to fill the gap.
    EXPECT_EQ(read("removed/2.md"), gulls);
    EXPECT_EQ(read("manuscript/3.md"), seals);
}

TEST_F(Landing, ABookInOneFileStaysInIt)
{
    // Each chapter ends in a line break, so the one added between them makes the blank line before
    // the next title.
    write_book({ { "novel.md", opening + "\n" + gulls + "\n" + seals + "\n" + ending } }, "manuscript = \"novel.md\"\n");
    cut_add_and_retitle("novel.md");
    // What nobody changed must keep its exact text although the file around it is written anew.
    EXPECT_THAT(read("novel.md"), testing::StartsWith(opening));
    EXPECT_THAT(read("novel.md"), HasSubstr(seals));
}

TEST_F(Landing, AChapterThatStandsInPlaceOfAnotherIsNew)
{
    // Puts a chapter between the same two neighbours, so that the two books differ in the middle
    // one only.
    auto const book_with = [&](std::string const& middle) { return opening + "\n" + middle + "\n" + ending; };
    write_book({ { "novel.md", book_with("# Summer\n\nThe heat came.\n\nNobody worked.\n") } }, "manuscript = \"novel.md\"\n");
    send();
    // The new chapter shares neither title nor paragraphs with Summer. It must not count as an
    // edited Summer: one chapter is new and another is missing.
    bring_in(retyped(book_with("# The Doctor\n\nHe came over the sea.\n\nNobody knew him.\n")));
    take_all();
    auto const plan = get("/api/review/plan")["plan"];
    EXPECT_THAT(plan["from_editor"], ElementsAre("The Doctor"));
    // The one question is about Summer, which the copy has not got.
    ASSERT_EQ(plan["conflicts"].size(), 1) << plan;
    // Without an answer a missing chapter stays, so both stand in the book afterwards, the new one
    // first.
    EXPECT_EQ(refusal(finish()), "");
    EXPECT_EQ(titles(), "Opening, The Doctor, Summer, Ending");
}

TEST_F(Landing, AChapterThatWasEditedThroughoutStandsOnce)
{
    Texts const sent_texts = { "The heat came early, and it stayed until the autumn.", "Nobody worked, and at night nobody slept.", "The wells ran dry, one after the other." };
    auto const book_with = [&](std::string const& title, Texts const& texts) { return opening + "\n# " + title + "\n\n" + join(texts, "\n\n") + "\n\n" + ending; };
    write_book({ { "novel.md", book_with("Summer", sent_texts) } }, "manuscript = \"novel.md\"\n");
    send();
    Texts edited, expected;
    for (auto const& text : sent_texts) {
        // Each text has at least one comma, so no paragraph comes back as it was sent and the
        // chapter can be known again only by likeness. "The wells ran dry, one after the other."
        // becomes "The wells ran dry one after the other."
        edited.push_back(replace_all(text, ",", ""));
        expected.push_back(text + " → " + edited.back());
    }
    auto const answer = bring_in(retyped(book_with("Summer of 1891", edited)));
    EXPECT_EQ(changes(), expected);
    // A changed title makes no card. It is listed for the author to do by hand, and "follows" is
    // empty because nothing stands before the title in its chapter.
    EXPECT_EQ(json_text(answer["by_hand"]), R"([{"after":"# Summer of 1891","before":"# Summer","chapter":"Summer","follows":""}])");

    // Puts a new chapter in front of Summer. The pattern ends within the title, so it fits "#
    // Summer of 1891" in the copy as well as "# Summer" in the expected book.
    auto const with_letter = [](std::string const& text) { return replace_all(text, "\n# Summer", "\n# The Letter\n\nIt came at night and nobody dared to open it.\n\n# Summer"); };
    // A second copy for the same pass, now with a chapter in front of the edited one. The edits
    // must still be matched to Summer and not bring it in as another new chapter.
    bring_in(retyped(with_letter(book_with("Summer of 1891", edited))));
    take_all();
    EXPECT_EQ(refusal(finish()), "");
    // The edited paragraphs and the new chapter are in, but the title is still "Summer", since
    // that change was left to the author.
    EXPECT_EQ(read("novel.md"), with_letter(book_with("Summer", edited))) << "also behind a new one";
}

// In one file, right behind the same chapter.
TEST_F(Landing, ChaptersThatAuthorAndEditorWriteInTheSamePlaceAreTwo)
{
    auto const book_with = [&](std::string const& middle) { return opening + "\n" + middle + "\n" + ending; };
    std::pair<std::string, std::string> const chapters[] = {
        { "# The Sister\n\nShe had kept the house all summer.\n\nThe key hung beside the door.\n", "# The Doctor\n\nHe came over the sea.\n\nNobody knew him.\n" },
        { "# 姉\n\n彼女は夏のあいだ家を守っていた。\n\n鍵は扉のそばに掛かっていた。\n", "# 医者\n\n彼は海を渡って来た。\n\n誰も彼を知らなかった。\n" }, // no spaces between words
    };
    for (auto const& [sister, doctor] : chapters) {
        // The book is sent with nothing between its two chapters. Both sides then fill the same
        // gap, each without having seen the other's text.
        write_book({ { "novel.md", book_with("") } }, "manuscript = \"novel.md\"\n");
        send();
        book.write("novel.md", book_with(sister));
        bring_in(retyped(book_with(doctor)));
        take_all();
        EXPECT_EQ(refusal(finish()), "");
        EXPECT_THAT(read("novel.md"), HasSubstr(sister));
        // The author's chapter must be there in full; of the editor's, the title line is looked
        // for, "# The Doctor" in the first round.
        EXPECT_THAT(read("novel.md"), HasSubstr(doctor.substr(0, doctor.find('\n'))));
        // The next round sends a new book, which must not meet the pass and the history of this
        // one.
        run("rm -rf passes review .git");
    }
}

// As a synchroniser may at any moment.
TEST_F(Landing, ReplacesNothingThatAnotherProgramHasJustWritten)
{
    write_book({ { "novel.md", opening + "\n" + gulls + "\n" + ending } }, "manuscript = \"novel.md\"\n");
    send();
    // The copy lacks the interlude, so with "theirs" the landing has to write novel.md. A landing
    // with nothing to write there would have nothing to refuse.
    bring_in(retyped(opening + ending));
    auto const project = project::open(book.folder.path).value();
    auto const repo = vcs::open_repository(book.folder.path).value().value();
    // Preparing and landing are called apart here, because the foreign write has to fall between
    // them. The answer for the missing chapter goes in as it would through finish.
    auto const ready = pass::prepare_landing(project, repo, "copyedit", pass::read_choices(say_of_missing("theirs")).value()).value();
    book.write("novel.md", "Words of the other machine.");
    FileChanges changes(book.folder.path);
    // The snapshot and the record of file changes are both made after the foreign write, so
    // neither holds the old text. The refusal has to rest on what was prepared before.
    auto const landed = pass::land(project, repo, ready, vcs::take_snapshot(repo).value(), changes);
    ASSERT_FALSE(landed);
    EXPECT_THAT(full_text(landed.error()), HasSubstr("Another program has just written to novel.md"));
}

TEST_F(Landing, AWordChapterIsNeverWritten)
{
    auto const in_word = word::document(word::heading("Opening") + word::line("The boat left at six.") + word::line("Nobody waved."));
    write_book({ { "manuscript/1.docx", in_word }, { "manuscript/2.md", gulls }, { "manuscript/3.md", seals }, { "manuscript/4.md", ending } },
        "order = [\"1.docx\"]\n");
    // Has a name of its own because cut_add_and_retitle sends another pass later and reads that
    // one back as copyedit.
    send("first");
    bring_in(patched({ { "at six", "at ten" } }));
    // On the editor's line the Word chapter stands as Markdown, which is how the edit can be
    // compared at all. The author's own file is still the Word document.
    EXPECT_EQ(on_line("manuscript/1.md"), "# Opening {#opening}\n\nThe boat left at ten.\n\nNobody waved.\n");
    ASSERT_THAT(changes(), ElementsAre("The boat left at six. → The boat left at ten."));
    EXPECT_EQ(suggestions()[0]["in_word"], true);
    // Taking is refused, as it would have to write into the Word file. The change goes to the list
    // of what is done by hand and does not hold up the pass.
    EXPECT_EQ(take(suggestions()[0]), "only text manuscripts can be edited here");
    auto const plan = get("/api/review/plan");
    EXPECT_EQ(plan["can_finish"], true) << "it holds nothing up";
    EXPECT_EQ(plan["plan"]["by_hand"].size(), 1);
    // Nothing could be written, so the pass ends without changing a file.
    EXPECT_EQ(finish()["files"], 0);

    // A second pass brings, removes and retitles chapters around the Word chapter, which must come
    // through it unchanged to the last byte.
    cut_add_and_retitle("manuscript/4.md");
    EXPECT_EQ(read("manuscript/1.docx"), in_word);
}

// Where the others have changed, it is the only Word document in the copy, but no whole book.
TEST_F(Landing, AWordChapterThatNobodyTouchedStaysAsItIs)
{
    // The two chapters differ in title and name only. Their titles and their parts are all bold,
    // centred paragraphs without a heading style, so looks alone do not tell a chapter's title
    // from "Morning".
    auto const chapter = [](std::string const& title, std::string const& who) {
        auto const looks = [](std::string const& text) { return word::paragraph(word::run(text, "<w:b/>"), "<w:jc w:val='center'/>"); };
        std::string road;
        for (auto times = 0; times < 9; ++times)
            road += who + " went on along the wet road past the mill. ";
        return word::document(looks(title) + looks("Morning") + word::line(road) + looks("Evening") + word::line("Poor " + road));
    };
    write_book({ { "manuscript/1.docx", chapter("Storm", "Anna") }, { "manuscript/2.docx", chapter("Calm", "Ben") } });
    send();
    bring_in(patched({ { "Anna went", "Anna ran" } }));
    // One suggestion, for Anna's chapter. A further one would mean that the chapter about Ben was
    // read differently on its way there and back.
    EXPECT_EQ(suggestions().size(), 1) << suggestions();
    EXPECT_EQ(get("/api/review/plan")["plan"]["by_hand"].size(), 1);
}

TEST_F(Landing, AChapterThatSharesAWordFileIsKept)
{
    write_book({ { "manuscript/all.docx",
        word::document(word::heading("One") + word::line("Late.") + word::heading("Two") + word::line("Early.")) } });
    send();
    bring_in(retyped("# One\n\nLate."));
    // Both chapters are in one Word file, which is not rewritten. Two therefore cannot leave
    // alone: it is named as kept, and finishing changes no file.
    EXPECT_THAT(get("/api/review/plan")["plan"]["kept"], ElementsAre("Two"));
    EXPECT_EQ(finish()["files"], 0);
    EXPECT_EQ(titles(), "One, Two");
}

// What the editor wrote there reads more like the chapter that they cut.
TEST_F(Landing, AShortChapterDoesNotLeaveInPlaceOfAnotherWithItsTitle)
{
    write_book({ { "manuscript/1.md", opening }, { "manuscript/2.md", "# Letter\n\n## Gulls\n" },
        { "manuscript/3.md", "# Letter\n\nThe ship lay in the harbour all night.\n\nDear Anna, write soon.\n" } });
    send();
    // One Letter stands for two here. The subheading is that of 2.md, while the paragraphs are
    // near those of 3.md: "at noon" for "all night", "come soon" for "write soon". Either file
    // could pass for the chapter that was cut.
    bring_in(retyped(opening + "\n# Letter\n\n## Gulls\n\nA ship lay in the harbour at noon.\n\nDear Anna, come soon.\n"));
    take_all();
    EXPECT_EQ(get("/api/review/plan")["plan"]["joined"].size(), 1) << "what is left to the author is named";
    EXPECT_EQ(refusal(finish()), "");
    // Whichever file the copy is matched with, the subheading and both of the editor's paragraphs
    // have to be in the book at the end.
    EXPECT_THAT(run("cat manuscript/*"), testing::AllOf(HasSubstr("## Gulls"), HasSubstr("at noon"), HasSubstr("come soon")));
}

TEST_F(Landing, ATitleThatIsLeftOfAChapterIsNamed)
{
    // The copy below loses the text of the first Letter and keeps one title, that of the second,
    // with a new paragraph in front of its subheading.
    write_book({ { "novel.md", opening + "\n# Letter\n\nShe had a lamp and bread.\n\n" + ending + "\n# Letter\n\n## Gulls\n\nShe wrote.\n" } },
        "manuscript = \"novel.md\"\n");
    send();
    bring_in(retyped(opening + "\n" + ending + "\n# Letter\n\nNobody came this morning.\n\n## Gulls\n\nShe wrote.\n"));
    take_all();
    auto const plan = get("/api/review/plan")["plan"];
    EXPECT_EQ(plan["joined"].size(), 1) << plan;
    EXPECT_EQ(refusal(finish()), "");
    // The new paragraph has to land between the title and the subheading of the second Letter, not
    // in the chapter that lost its text.
    EXPECT_THAT(read("novel.md"), testing::EndsWith("# Letter\n\nNobody came this morning.\n\n## Gulls\n\nShe wrote.\n"));
}

TEST_F(Landing, ChaptersThatWereCountedAnewKeepTheirFiles)
{
    write_book({ { "manuscript/1.md", "# One\n\nAlpha.\n" }, { "manuscript/2.md", "# Two\n\nBeta.\n" },
        { "manuscript/3.md", "# Three\n\nGamma.\n" } });
    send();
    // The title is that of 2.md, but the text is that of 3.md: the second chapter was cut and the
    // third counted as Two. Going by the title would remove 3.md and lose Gamma.
    bring_in(retyped("# One\n\nAlpha.\n\n# Two\n\nGamma."));
    EXPECT_EQ(refusal(finish(say_of_missing("theirs"))), "");
    EXPECT_EQ(run("ls manuscript removed"), "manuscript:\n1.md\n3.md\n\nremoved:\n2.md\n");
}

TEST_F(Landing, AChapterThatTheCopyHasNotGotStaysUntilTheAuthorSaysThatItLeaves)
{
    struct Case {
        std::string why, copy;
        // Titles that the plan must ask about, in order. An empty list also makes the loop below
        // write on in the last chapter.
        Texts asked_about;
        // An empty answer means that finish is given no choice at all, not a choice with an empty
        // value.
        std::string answer, titles;
    };
    std::string const all = "Opening, Interlude, Interlude, Ending";
    Case const cases[] = {
        { "without an answer", opening + seals + ending, { "Interlude" }, "", all },
        { "it stays", opening + seals + ending, { "Interlude" }, "mine", all },
        { "two that leave", opening + ending, { "Interlude", "Interlude" }, "theirs", "Opening, Ending" },
        { "a part of the book, and the author writes on in another one", seals, {}, "theirs", all },
    };
    for (auto const& [why, copy, asked_about, answer, expected] : cases) {
        write_four();
        send();
        bring_in(retyped(copy));
        // The copy has only the seals, so it is taken for a part of the book. Ending, which the
        // author has changed and the copy lacks, must not become a conflict, nor may "theirs"
        // remove it.
        if (asked_about.empty())
            book.write("manuscript/4.md", ending + "\nThe end.\n");
        auto const plan = get("/api/review/plan");
        Texts asked;
        for (auto const& conflict : plan["plan"]["conflicts"])
            asked.push_back(conflict.value("title", ""));
        EXPECT_EQ(asked, asked_about) << why;
        EXPECT_EQ(refusal(finish(answer.empty() ? Json::object() : say_of_missing(answer))), "") << why;
        EXPECT_EQ(titles(), expected) << why;
        // The folder of removed chapters exists exactly when a chapter has left. It is cleared
        // after each round, or the next one would find it there.
        EXPECT_EQ(files::exists(book.folder.path / "removed"), expected != all) << why;
        run("rm -rf passes review removed .git");
    }
}

// Whatever the program takes for the editor's book.
TEST_F(Landing, NoChapterLeavesForAMistakeInReadingTheCopy)
{
    // Each command falsifies what is stored as the editor's book: chapters are dropped from it, or
    // the text of one is put under the name of another. The fourth does both, so that 2.md holds
    // the seals and 3.md is gone.
    for (std::string const mistake : {
             "git rm -q --cached manuscript/2.md", "git rm -q --cached manuscript/1.md manuscript/4.md", "git rm -q --cached manuscript/1.md manuscript/2.md manuscript/3.md",
             "git update-index --cacheinfo 100644,$(git rev-parse main:manuscript/3.md),manuscript/2.md && git rm -q --cached manuscript/3.md",
             "git update-index --cacheinfo 100644,$(git rev-parse main:manuscript/4.md),manuscript/1.md" }) {
        write_four();
        send();
        // The copy comes back as it was sent. Whatever seems to be missing or changed afterwards
        // comes from the mistake alone.
        bring_in(document());
        // With several files, tail prints the name above each text, so the comparison covers names
        // as well as contents.
        auto const before = run("tail -n +1 manuscript/*");
        // Works on an index file of its own, so the real index and the files of the book are not
        // touched. The altered tree is committed on top of the editor's line, which is then moved
        // to that commit.
        ASSERT_EQ(run("export GIT_INDEX_FILE=.git/mistake; git read-tree review/copyedit && " + mistake
                      + " && git update-ref refs/heads/review/copyedit $(git commit-tree -p review/copyedit -m Mistake $(git write-tree)); rm .git/mistake"),
            "");
        // The mistake can look like edits. They are left, so what is tested is whether finishing
        // removes a chapter unasked.
        for (auto const& suggestion : suggestions())
            EXPECT_EQ(leave(suggestion), "");
        EXPECT_EQ(refusal(finish()), "") << mistake;
        EXPECT_EQ(run("tail -n +1 manuscript/*"), before) << mistake;
        run("rm -rf passes review .git");
    }
}

TEST_F(Landing, TheAuthorChoosesWhereOneSideCutWhatTheOtherChanged)
{
    for (std::string const side : { "mine", "theirs" }) {
        write_four();
        send();
        book.write("manuscript/1.md", replace_all(opening, "six", "seven"));
        std::filesystem::remove(book.folder.path / "manuscript/4.md");
        // The copy lacks Opening, which the author has reworded, and has a changed Ending, which
        // the author has deleted. Each side thus cut what the other changed.
        bring_in(retyped(gulls + seals + replace_all(ending, "back", "home")));

        auto const plan = get("/api/review/plan");
        EXPECT_EQ(plan["can_finish"], true);
        // The change in Ending has lost its chapter in the author's book.
        EXPECT_EQ(plan["summary"]["adrift"], 1);
        EXPECT_EQ(plan["plan"]["conflicts"][0]["mine"]["paragraphs_reworded"], 1);
        EXPECT_EQ(plan["plan"]["conflicts"][0]["theirs"]["deleted"], true);
        // Unlike a chapter that is merely missing from the copy, one that both sides touched holds
        // up the finish until there is an answer.
        EXPECT_EQ(refusal(finish()), "you and your editor both changed \"Opening\", \"Ending\". Say which to keep before finishing the pass.");
        // The answers are read with their case, so "Mine" is refused.
        EXPECT_EQ(refusal(finish({ { "opening", "Mine" } })), "opening: choose your version or your editor's");

        EXPECT_EQ(refusal(finish({ { "opening", side }, { "ending", side } })), "");
        // "mine" keeps Opening and leaves Ending deleted; "theirs" lets Opening go and brings
        // Ending back.
        EXPECT_EQ(titles(), side == "mine" ? "Opening, Interlude, Interlude" : "Interlude, Interlude, Ending");
        EXPECT_THAT(get("/api/pass", "name=copyedit")["landed"]["chose_" + side], ElementsAre("Opening", "Ending"));
    }
    // The last round chose "theirs", so the restored file has to hold the editor's wording under
    // its old name.
    EXPECT_THAT(read("manuscript/4.md"), HasSubstr("came home"));
}

TEST_F(Landing, AChapterThatComesBackHasTheParagraphThatItsEditorPutElsewhere)
{
    std::string const rain = "It rained all day on the hills.\n\n", road = "The road was long and wet, and nobody walked on it.\n\n", sea = "Behind it lay the sea, and it was calm.\n\n";
    write_book({ { "manuscript/1.md", "# One\n\n" + rain + road + sea }, { "manuscript/2.md", "# Two\n\nThe end came soon.\n" } });
    send();
    run("rm manuscript/1.md");
    // The paragraph about the road has moved from the first chapter to the end of the second,
    // while the author has deleted the first altogether.
    bring_in(retyped("# One\n\n" + rain + sea + "# Two\n\nThe end came soon.\n\n" + road));
    take_all();
    EXPECT_EQ(refusal(finish({ { "one", "theirs" } })), "");
    // Taking the editor's side brings the first chapter back. If it came as it was sent, the road
    // would stand twice; if the move were half done, it would stand nowhere.
    EXPECT_EQ(run("cat manuscript/* | grep -c 'The road was long'"), "1\n");
}

TEST_F(Landing, ANewChapterComesWhereTheEditorPutIt)
{
    for (auto const is_taken : { true, false }) {
        write_four();
        send();
        auto const chapter = R"([{ "do": "chapter", "at": "Nobody waved", "title": "Maps", "text": "Here is one.", "picture": "picture.png" }])";
        bring_in(saved_by_libreoffice(chapter));
        ASSERT_THAT(changes(), ElementsAre(" → Maps"));
        EXPECT_EQ(suggestions()[0]["new_chapter"], true);
        // The source is the chapter that the new one was put behind.
        EXPECT_EQ(suggestions()[0]["source"], "manuscript/1.md");
        EXPECT_EQ(is_taken ? take(suggestions()[0]) : leave(suggestions()[0]), "");
        EXPECT_EQ(refusal(finish()), "");
        EXPECT_EQ(titles(), is_taken ? "Opening, Maps, Interlude, Interlude, Ending" : "Opening, Interlude, Interlude, Ending");
    }
}

TEST_F(Landing, ParagraphsThatMoveIntoANewChapterStandWhereTheEditorPutIt)
{
    std::string const sea = "The sea was calm, and the moon was up.", rope = "She took the rope and made it fast to the post.";
    for (auto const is_taken : { true, false }) {
        write_four();
        book.write("manuscript/1.md", opening + "\n" + sea + "\n\n" + rope + "\n");
        send();
        auto copy = sections();
        // The two paragraphs are copied before the list is shortened, which destroys them there.
        // Index 3 then puts the new chapter between the second interlude and Ending, far from
        // where its paragraphs were.
        ir::Blocks const moved(copy[0].blocks.end() - 2, copy[0].blocks.end());
        copy[0].blocks.resize(copy[0].blocks.size() - 2);
        copy.insert(copy.begin() + 3, { .id = "at-sea", .title = "At Sea", .blocks = moved });
        bring_in(retyped(copy));
        ASSERT_EQ(suggestions().size(), 3);
        for (auto const& one : suggestions())
            EXPECT_EQ(is_taken ? take(one) : leave(one), "");
        EXPECT_EQ(refusal(finish()), "");
        EXPECT_EQ(titles(), is_taken ? "Opening, Interlude, Interlude, At Sea, Ending" : "Opening, Interlude, Interlude, Ending");
        // grep counts lines and each paragraph is one, so 2 means that both stand once. That has
        // to hold when the move is refused, too.
        EXPECT_EQ(run("cat manuscript/* | grep -c -e 'The sea was calm' -e 'She took the rope'"), "2\n");
    }
}

TEST_F(Landing, WhatDoesNotLandIsCountedAndShown)
{
    struct Case {
        std::string before, after; // in the chapter
    };
    // Changes that make no card: a subheading, emphasis within a quotation, a list, lines of
    // verse, emphasis alone, and a footnote.
    std::vector<Case> const cases = {
        { "## Then", "## Later" },
        { "> He *said* so.", "> He *told* so." },
        { "* one\n* two", "* one\n* three" },
        { "| Rain  \n| Snow", "| Rain  \n| Sleet" },
        { "It was *late*.", "It was late." },
        { "A lamp.[^a]", "A lamp.[^b]" },
    };
    std::string book_text = "# Opening\n\nThe boat left.\n", copy = "# The Opening\n\nThe boat left.\n";
    for (auto const& [before, after] : cases) {
        // The same unchanged paragraph stands between the cases, so neighbouring changes do not
        // run together into one entry.
        book_text += "\n" + before + "\n\nThe boat left.\n";
        copy += "\n" + after + "\n\nThe boat left.\n";
    }
    auto const notes = [](std::string const& label, std::string const& text) { return "\n[^" + label + "]: " + text + "\n"; };
    write_book({ { "manuscript/1.md", book_text + notes("a", "Of brass.") }, { "manuscript/2.md", seals } });
    send();
    auto const answer = bring_in(retyped(copy + notes("b", "Of tin.") + "\n" + seals));
    EXPECT_THAT(changes(), testing::IsEmpty());
    auto const by_hand = answer.value("by_hand", Json());
    // One entry for the changed title and one for each case, 1 + 6 = 7. The title is entry 0, so
    // the fifth case is entry 5 and the footnote entry 6.
    ASSERT_EQ(by_hand.size(), 1 + cases.size()) << by_hand;
    EXPECT_EQ(by_hand[5], parse_json(R"({ "after": "It was late.", "before": "It was *late*.", "chapter": "Opening", "follows": "The boat left." })").value());
    // The text of the note must be shown, since the labels alone do not tell the author what has
    // changed.
    EXPECT_THAT(by_hand[6].dump(), testing::AllOf(HasSubstr("Of brass."), HasSubstr("Of tin.")));

    // What the author has made goes from the list.
    book.write("manuscript/1.md", replace_all(read("manuscript/1.md"), "It was *late*.", "It was late."));
    // One of the seven entries is done, so six are left, as many as there are cases. The finished
    // pass keeps those six on record.
    EXPECT_EQ(get("/api/review/plan")["plan"]["by_hand"].size(), cases.size());
    EXPECT_EQ(refusal(finish()), "");
    EXPECT_EQ(get("/api/pass", "name=copyedit")["by_hand"].size(), cases.size());
}

TEST_F(Landing, WhatTheEditorAddedToAPartOfAChapterIsShownToo)
{
    std::string const boat = "The boat left at six.\n\n", sea = "The sea was calm, and the moon was up.\n\nNobody waved from the pier.\n";
    write_book({ { "manuscript/1.md", "# Opening\n\n" + boat + sea } });
    send();
    auto const answer = bring_in(retyped("# Opening\n\n" + boat + "# At Sea\n\n> Good night.\n\n" + sea));
    EXPECT_THAT(changes(), ElementsAre(" → At Sea"));
    // The card brings the new title only. The quotation below it is listed as an addition to
    // Opening, and "follows" names the last paragraph before it that the author's book has, not
    // the new title.
    EXPECT_EQ(json_text(answer["by_hand"]), R"([{"after":"> Good night.","before":"","chapter":"Opening","follows":"The boat left at six."}])");
}

TEST_F(Landing, AChapterThatTheEditorSplitStandsOnce)
{
    std::string const sea = "The sea was calm, and the moon was up.", rope = "She took the rope and made it fast to the post.";
    for (auto const is_taken : { true, false }) {
        write_four();
        book.write("manuscript/1.md", opening + "\n" + sea + "\n\n" + rope + "\n");
        send();
        // Adds only a title. The paragraphs about the sea and the rope now stand below it without
        // having been changed or moved.
        bring_in(saved_by_libreoffice(R"([{ "do": "add", "at": "Nobody waved", "text": "At Sea", "style": "Heading 1" }])"));
        ASSERT_THAT(changes(), ElementsAre(" → At Sea"));
        EXPECT_EQ(is_taken ? take(suggestions()[0]) : leave(suggestions()[0]), "");
        EXPECT_EQ(refusal(finish()), "");
        EXPECT_EQ(titles(), is_taken ? "Opening, At Sea, Interlude, Interlude, Ending" : "Opening, Interlude, Interlude, Ending");
        // The paragraph goes with the new chapter or stays in Opening; it may be neither copied
        // nor lost.
        EXPECT_EQ(run("cat manuscript/* | grep -c 'The sea was calm'"), "1\n");
    }
}

TEST_F(Landing, AChapterIsDividedThoughTheNextOneHasTheNewTitleStill)
{
    std::string const boat = "The boat left at six, and nobody waved.\n\n", sea = "The sea was calm, and the moon was up.\n\n";
    std::string const gulls_came = "The gulls had the island to themselves.\n\n", seals_came = "The seals came ashore at dusk.\n";
    write_book({ { "manuscript/1.md", "# I\n\n" + boat + sea }, { "manuscript/2.md", "# II\n\n" + gulls_came }, { "manuscript/3.md", "# III\n\n" + seals_came } });
    send();
    // The first chapter is divided and the later ones are counted on: II becomes III and III
    // becomes IV. The new title II is therefore the same as an old one.
    auto const answer = bring_in(retyped("# I\n\n" + boat + "# II\n\n" + sea + "# III\n\n" + gulls_came + "# IV\n\n" + seals_came));
    // The two renumbered titles are left to the author. That is why the finished book has II twice
    // and still ends in III.
    EXPECT_EQ(answer["by_hand"].size(), 2) << answer;
    EXPECT_THAT(changes(), ElementsAre(" → II"));
    take_all();
    EXPECT_EQ(refusal(finish()), "");
    EXPECT_EQ(titles(), "I, II, II, III");
}

TEST_F(Landing, WhatStandsBehindANewTitleAndMuchNewTextStandsOnce)
{
    // What follows the new chapter is not all plain paragraphs: there is a scene break and a list.
    // Together with the long new text this makes it harder to see that the end is unchanged.
    std::string const before = "# Harbour\n\nBen walked along the quay.\n\n", behind = "He had the dog with him.\n\n* * *\n\nThe keeper lit the lamp.\n\n- Two coats\n- One lamp\n";
    std::string autumn = "# Autumn\n\n";
    for (std::string const who : { "Clara", "Emil", "Dora" })
        autumn += who + " had waited all summer for a letter, and none of the ships that came in had brought one.\n\n";
    write_book({ { "manuscript/1.md", before + behind } });
    send();
    bring_in(retyped(before + autumn + behind));
    take_all();
    EXPECT_THAT(get("/api/review/plan")["plan"]["by_hand"], testing::IsEmpty());
    EXPECT_EQ(refusal(finish()), "");
    // An exact comparison, so nothing is doubled or lost and the new chapter stays in the same
    // file.
    EXPECT_EQ(read("manuscript/1.md"), before + autumn + behind);
}

// What no card can bring comes with the whole chapter, when the pass is finished. Until then its rest stays where it is.
TEST_F(Landing, OneAnswerDecidesAboutANewChapterAndTheRestOfTheOneThatItStandsIn)
{
    std::string const before = "# Harbour\n\nBen walked along the quay.\n\n", behind = "He had the dog with him.\n\n“No.”\n\nThe keeper lit the lamp.\n";
    std::string letter = "# The Letter\n\n";
    for (std::string const who : { "Clara", "Emil", "Dora" })
        letter += who + " had waited all summer for a letter, and none of the ships that came in had brought one.\n\n";
    // The new chapter ends in one of these, a block that no card can bring: a scene break, a
    // quotation, a list or a picture.
    for (std::string const other : { "* * *", "> Come home.", "- one coat\n- one lamp", "![A bell](manuscript/bell.png)" }) {
        for (auto const& next : { std::string(), "\n" + ending }) { // in the same file
            for (auto const is_taken : { true, false }) {
                write_book({ { "manuscript/1.md", before + behind + next } });
                // The last kind refers to this picture, so the file has to be in the book before
                // it is sent.
                book.write("manuscript/bell.png", files::read("tests/data/pictures/opaque.png").value());
                send();
                bring_in(retyped(before + letter + other + "\n\n" + replace_all(behind, "the lamp", "the lamps") + next));
                // The change to "the lamps" gets no card of its own: it belongs to the rest of the
                // chapter, about which the same answer decides.
                ASSERT_THAT(changes(), ElementsAre(" → The Letter")) << other;
                EXPECT_EQ(is_taken ? take(suggestions()[0]) : leave(suggestions()[0]), "");
                EXPECT_EQ(read("manuscript/1.md"), before + behind + next);
                EXPECT_EQ(refusal(finish()), "");
                // Each of the three paragraphs must stand once. 'the lamp' also fits "the lamps",
                // so the count is 3 whether or not the editor's wording has landed.
                EXPECT_EQ(run("cat manuscript/*.md | grep -c -e 'had the dog' -e 'No.' -e 'the lamp'"), "3\n") << other;
                // Counts the same paragraphs behind the new title. The last of them is 15 lines
                // below it in the longest copy, so 20 are enough. When the chapter was left there
                // is no such title, and `|| true` covers grep's failure on finding nothing.
                EXPECT_EQ(run("cat manuscript/*.md | grep -A 20 Letter | grep -c -e 'had the dog' -e 'No.' -e 'the lamps' || true"), is_taken ? "3\n" : "0\n") << other;
                run("rm -r passes review .git");
            }
        }
    }
}

// The next copy goes on with a chapter that the author has taken.
TEST_F(Landing, ANewChapterWithinAnotherStaysWhateverStandsBesideItNext)
{
    std::string const before = "# Harbour\n\nThe women stood on the quay.\n\n", behind = "“It’s the Marie,” said the old man.\n\n* * *\n\nBen took the dog and went along the shore.\n\n";
    // The same beginning as the short end, but with six more paragraphs, so that the unchanged
    // part far outweighs the chapter taken before.
    std::string long_end = "“It’s the Marie,” said the old man.\n\n";
    for (std::string const day : { "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday" })
        long_end += "On " + day + " they went out again with lanterns and ropes, and came back without a word.\n\n";
    auto const chapter = [](std::string const& title, Texts const& names) {
        auto text = "# " + title + "\n\n";
        for (auto const& name : names)
            text += name + " had waited all " + title + " for a letter, and none of the ships had brought one to " + name + "’s door.\n\n";
        return text;
    };
    auto const autumn = chapter("Autumn", { "Clara", "Emil", "Dora" }), winter = chapter("Winter", { "Hugo", "Irma" });
    struct Case {
        std::string why, end, next;
        // The first word of each suggestion that must be open after the second copy, in order.
        Texts changes;
    };
    Case const cases[] = {
        { "the rest gets a title", behind, before + autumn + "# Later\n\n" + behind, { "Later" } },
        { "in a long chapter, too", long_end, before + autumn + "# Later\n\n" + long_end, { "Later" } },
        { "another comes before it", behind, before + winter + autumn + behind, { "Winter" } },
        { "another comes behind it", behind, before + autumn + winter + behind, { "Winter", "Hugo", "Irma" } },
    };
    for (auto const& [why, end, next, expected] : cases) {
        write_book({ { "manuscript/1.md", before + end } });
        send();
        // Autumn is brought in and taken first. The second copy below has it too, and it must not
        // be offered again or taken for part of the chapter beside it.
        bring_in(retyped(before + autumn + end));
        take_all();
        bring_in(retyped(next));
        Texts open;
        // Answered suggestions from the first copy are still in the list and are passed over. A
        // title of one word has no space, so the search finds none and the whole word is kept.
        for (auto const& one : suggestions())
            if (one["state"] == "open")
                open.push_back(one["after"].get<std::string>().substr(0, one["after"].get<std::string>().find(' ')));
        EXPECT_EQ(open, expected) << why;
        take_all();
        EXPECT_EQ(refusal(finish()), "");
        // Compares the whole book with the second copy, so a chapter that landed twice fails here.
        // Only blank space at the ends is let off.
        EXPECT_EQ(trim(run("cat manuscript/*.md")), trim(next)) << why;
        run("rm -r passes review .git");
    }
}

TEST_F(Landing, ParagraphsAreFoundInChaptersThatTheAuthorJoinedAndSplit)
{
    write_four();
    send();
    // Made before the author joins and splits, so the editor's changes refer to the chapters as
    // they were sent.
    auto const copy = patched({ { "six", "seven" }, { "came back", "came home" }, { "Everybody waved", "Everybody cheered" } });
    // Ending now stands at the end of 3.md, which is where its two changes have to be found.
    post("/api/chapter/join", { { "path", "manuscript/4.md" } });
    post("/api/chapter/split", { { "path", "manuscript/1.md" }, { "at", 2 }, { "title", "Nobody" } });
    bring_in(copy);
    take_all();
    EXPECT_THAT(read("manuscript/3.md"), HasSubstr("The boat came home.\n\nEverybody cheered."));
    EXPECT_THAT(read("manuscript/1.md"), HasSubstr("The boat left at seven."));
    EXPECT_THAT(get("/api/review/plan")["plan"]["conflicts"], testing::IsEmpty());
    auto const before = titles();
    EXPECT_EQ(refusal(finish()), "");
    EXPECT_EQ(titles(), before);
}

TEST_F(Landing, ChaptersThatTheEditorPutInAnotherOrderAreNamed)
{
    write_four();
    send();
    // The definition of the note goes first. Taking out "[^g]" before it would leave ": Herring
    // gulls." behind as text of the chapter.
    bring_in(retyped(opening + "\n" + ending + "\n" + replace_all(replace_all(gulls, "[^g]: Herring gulls.", ""), "[^g]", "") + "\n" + seals));
    EXPECT_THAT(changes(), testing::IsEmpty());
    // Only the chapter that moved is named, not the two interludes that it passed. Once the author
    // gives the book the same order, nothing is named.
    EXPECT_THAT(get("/api/review/plan")["plan"]["moved"], ElementsAre("Ending"));
    book.write("book.toml", read("book.toml") + "order = [\"1.md\", \"4.md\", \"2.md\", \"3.md\"]\n");
    EXPECT_THAT(get("/api/review/plan")["plan"]["moved"], testing::IsEmpty());
}

TEST_F(Landing, ChaptersThatTheEditorJoinedAreNamed)
{
    write_four();
    send();
    // Cuts the title line of Ending but keeps its line break, so the text still begins as a
    // paragraph of its own behind the seals.
    auto const without_title = opening + "\n" + replace_all(replace_all(gulls, "[^g]: Herring gulls.", ""), "[^g]", "") + "\n" + seals + ending.substr(ending.find('\n'));
    // Two ways to the same book: one is typed anew without the title, in the other the title is
    // cut from the document. Both must be read as a joined chapter and not as a missing one.
    for (auto const& copy : { retyped(without_title), saved_by_libreoffice(R"([{ "do": "cut", "at": "Ending" }])") }) {
        bring_in(copy);
        EXPECT_THAT(changes(), testing::IsEmpty());
        auto const plan = get("/api/review/plan")["plan"];
        EXPECT_EQ(plan["joined"], parse_json(R"([{ "chapter": "Ending", "to": "Interlude" }])").value()) << plan;
        EXPECT_THAT(plan["conflicts"], testing::IsEmpty());
    }
    post("/api/chapter/join", { { "path", "manuscript/4.md" } });
    EXPECT_THAT(get("/api/review/plan")["plan"]["joined"], testing::IsEmpty());
}

TEST_F(Landing, AChapterThatSaysAgainWhatAnotherOneSaysIsCutWhole)
{
    std::string list;
    for (auto const* who : { "Anna", "Ben", "Clara" })
        list += "\n" + std::string(who) + " packed the small bag and wrote a list of all that had to be done.\n";
    // Leaving and Packing share three paragraphs. The copy has only Leaving and At Sea, so half of
    // Packing seems to be still there although the whole chapter was cut.
    write_book({ { "manuscript/1.md", "# Leaving\n" + list }, { "manuscript/3.md", "# At Sea\n\nThe wind rose.\n" },
        { "manuscript/2.md", "# Packing\n" + list + "\nThe rest of the day went by with letters, and with a long walk down to the harbour.\n\n- Two warm coats\n- A lamp\n\n> Travel light.\n" } });
    send();
    bring_in(retyped(read("manuscript/1.md") + "\n" + read("manuscript/3.md")));
    auto const plan = get("/api/review/plan")["plan"];
    EXPECT_EQ(plan["conflicts"][0]["title"], "Packing") << plan;
    // Naming it as joined to Leaving would leave the author no question to answer, and it would
    // never leave.
    EXPECT_THAT(plan["joined"], testing::IsEmpty());
    EXPECT_EQ(refusal(finish(say_of_missing("theirs"))), "");
    EXPECT_EQ(titles(), "Leaving, At Sea");
}

TEST_F(Landing, AChapterLeavesAFileThatIsCalledLikeIt)
{
    // The file is called after the first of its two chapters and sorts before 1.md, so the book
    // begins with The Storm.
    write_book({ { "manuscript/1.md", opening }, { "manuscript/02-the-storm.md", "# The Storm\n\nThe wind rose, and the boat was not back.\n\n# Morning\n\nThe sun came up over the harbour.\n" } });
    send();
    bring_in(retyped("# Morning\n\nThe sun came up over the harbour.\n\n" + opening));
    EXPECT_EQ(refusal(finish(say_of_missing("theirs"))), "");
    EXPECT_EQ(titles(), "Morning, Opening");
    // Only the first chapter is taken out. The file stays, under a name that no longer fits it,
    // because Morning still lives there.
    EXPECT_EQ(read("manuscript/02-the-storm.md"), "# Morning\n\nThe sun came up over the harbour.\n");
}

TEST_F(Landing, ARefusalOnAnotherLineLeavesTheBookThere)
{
    send();
    bring_in(patched({ { "late", "early" } }));
    // From here on the author is on another line of work than the one the pass belongs to. Taking
    // the change there does not answer it on main.
    ASSERT_EQ(start("other"), "");
    take_all();
    auto const plan = get("/api/review/plan");
    EXPECT_EQ(plan["can_finish"], false);
    EXPECT_THAT(plan["stops"], ElementsAre("1 change is still waiting in The Storm, on the line of work main"));
    EXPECT_THAT(refusal(finish()), HasSubstr("have not been answered yet"));
    // The refused finish may not leave the author on main, nor take back the change made on this
    // line.
    EXPECT_EQ(run("git branch --show-current"), "other\n");
    EXPECT_THAT(read(storm), HasSubstr("early"));

    record();
    ASSERT_EQ(go("main"), "");
    take_all();
    auto const landed = finish();
    // The finished pass gives both ends of the comparison, and the difference between them must
    // show the change.
    auto const shown = get("/api/diff", "from=" + landed.value("from", "") + "&to=" + landed.value("version", ""));
    EXPECT_EQ(shown["empty"], false);
}

TEST_F(Landing, IsCheckedBeforeAnythingIsWritten)
{
    auto const new_findings = [&] {
        auto const answer = post("/api/review/checks");
        // The book has findings of its own. There must be more in all than new ones, or the filter
        // below would prove nothing.
        EXPECT_GT(answer.value("findings", Json()).size(), answer.value("new", 0U)) << answer;
        Texts found;
        for (auto const& finding : answer.value("findings", Json())) {
            if (finding["new"] == true)
                found.push_back(finding.value("where", "") + ": " + finding.value("message", ""));
        }
        return join(found, "\n");
    };
    book.write("figures/map.png", files::read("tests/data/pictures/opaque.png").value());
    send();
    bring_in(document());
    EXPECT_EQ(new_findings(), "");

    auto edited = sections();
    // The picture is in the book already, so Maps is in order. Void has no text at all and is the
    // one to be reported.
    edited.push_back({ .id = "maps", .title = "Maps", .blocks = { { ir::Image { "figures/map.png" } } } });
    edited.push_back({ .id = "void", .title = "Void" });
    bring_in(retyped(edited));
    EXPECT_THAT(new_findings(), testing::AllOf(HasSubstr("void: "), Not(HasSubstr("missing")), Not(HasSubstr("folvane-"))));
    // The checks may look at the book as it would be, but the only change on disk is the record of
    // the pass.
    EXPECT_EQ(run("git status --short"), " M passes/copyedit.toml\n");
}

TEST_F(Landing, TheDraftKeepsItsOwnBookFileAndConversations)
{
    send();
    bring_in(patched({ { "late", "early" } }));
    take_all();
    post("/api/comment", { { "text", "On the draft" } });
    // Both are read before the author leaves the draft, to be compared once the pass has landed
    // there.
    auto const draft = run("git branch --show-current"), book_file = read("book.toml");
    ASSERT_EQ(start("other", sent.value("from", "")), "");
    // Left unrecorded on purpose of the case: finishing has to go back to the draft without
    // carrying this book file along or losing it.
    book.write("book.toml", book_file + "\n[build]\ntheme = \"other\"\n");

    EXPECT_EQ(finish().value("onto", "") + "\n", draft);
    // The branch name and nothing after it: the author is back on the draft, and no change is left
    // over.
    EXPECT_EQ(run("git branch --show-current; git status --short"), draft);
    EXPECT_EQ(read("book.toml"), book_file);
    EXPECT_THAT(read("passes/copyedit.toml"), HasSubstr("On the draft"));
    EXPECT_THAT(read(storm), HasSubstr("early"));
    EXPECT_THAT(run("git show other:book.toml"), HasSubstr("other"));
}

TEST_F(Landing, AFailurePutsEverythingBack)
{
    write_four();
    send();
    // The copy lacks Opening and the gulls and adds Maps, so the landing has both to remove and to
    // write files before it fails.
    bring_in(retyped(seals + ending + "# Maps\n\nHere is one."));
    take_all();
    record();
    auto const choices = say_of_missing("theirs");
    auto const line = ".git/refs/heads/" + std::string(trim(run("git branch --show-current")));
    // The first obstacle is a file where the folder of removed chapters has to be made. The second
    // is the lock that git itself sets while it moves a branch, so the branch cannot move. The
    // failures thus come at different steps.
    for (auto const& obstacle : { std::string("removed"), line + ".lock" }) {
        book.write(obstacle, "");
        EXPECT_NE(refusal(finish(choices)), "");
        // Asked while the obstacle still stands, so it is the failed finish itself that has
        // cleaned up.
        EXPECT_EQ(run("git status --short"), "") << obstacle;
        std::filesystem::remove(book.folder.path / obstacle);
        post("/api/save", { { "message", "Cleared" } });
        // The pass must still be open, so that the same choices can be given again once the way is
        // free.
        EXPECT_EQ(get("/api/pass", "name=copyedit")["stage"], "read-in");
    }
    // Two chapters leave and one comes, which makes three. It shows that the failed attempts have
    // used up nothing.
    EXPECT_EQ(finish(choices)["files"], 3);
    EXPECT_EQ(titles(), "Interlude, Ending, Maps");
}

}
}
