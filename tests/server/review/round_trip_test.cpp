// The whole way: out to an editor, through a word processor, and back into the author's files.
#include "folvane/chapter.hpp"
#include "folvane/versions/diff.hpp"
#include "tests/server/review/book_with_editor.hpp"

#include <random>

namespace folvane::gui::server {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// Here the copy is made from the real document, often by sending it through LibreOffice. `on_line`
// shows the editor's version as it was read back, `changes` what is offered to the author, and
// `read` the author's file, which keeps its words until something is taken.
class RoundTrip : public BookWithEditor {
protected:
    void expect_untouched()
    {
        send();
        // Both copies are made before the loop begins, so the second comes from the document that
        // was sent and not from one that has been brought in.
        for (auto const& copy : { document(), saved_by_libreoffice() }) {
            auto const answer = bring_in(copy);
            EXPECT_EQ(answer["changed"], false);
            EXPECT_EQ(answer["asked"], 0);
            EXPECT_THAT(changes(), IsEmpty());
            EXPECT_EQ(run("git diff HEAD review/copyedit"), "");
            // Reading a copy in is noted in the pass's record, and that is the only file that may
            // differ.
            EXPECT_EQ(run("git status --short"), " M passes/copyedit.toml\n");
        }
        EXPECT_EQ(finish()["files"], 0);
        EXPECT_EQ(changed_files(), "passes/copyedit.toml\n");
    }

    // The order depends only on the seed, so a failure can be repeated. The list is fetched anew
    // on each call and shows the state of each suggestion at that moment.
    std::vector<Json> shuffled_suggestions(unsigned seed) const
    {
        auto all = suggestions().get<std::vector<Json>>();
        std::ranges::shuffle(all, std::mt19937(seed));
        return all;
    }
};

TEST_F(RoundTrip, AnUntouchedCopyChangesNothing)
{
    write_everything();
    expect_untouched();

    // Each of these commands prints nothing when all is well: no change left, a sound repository,
    // no review branch, and an empty folder of working files. One comparison covers them all.
    EXPECT_EQ(run("git status --short; git fsck --no-dangling; git for-each-ref refs/heads/review; ls .git/folvane"), "");
    // Two parents mean that the pass is finished with a merge, even when it changed nothing.
    EXPECT_EQ(run("git log -1 --format=%s; git log -1 --format=%P | wc -w"), "Finished the copyedit pass\n2\n");
    EXPECT_EQ(get("/api/pass", "name=copyedit")["stage"], "landed");
}

TEST_F(RoundTrip, AnUntouchedNovelChangesNothing)
{
    copy_novel();
    expect_untouched();
}

TEST_F(RoundTrip, AChangedWordLeavesTheRestOfItsParagraph)
{
    // The paragraph holds things that a word processor writes differently or not at all: straight
    // quotes, a double hyphen, a note, a link, code and a picture. The two spaces and the line
    // break in the next paragraph would be lost if it were written anew.
    std::string const text
        = "# One {#one}\n\n<!-- ask -->\n\nIt's \"late\", and the _old_ lamp[^a] burns\nin [the tower](https://example.org) -- low\n"
          "and `blue` ![bell](bell.png) as ever.\n\nOther  words\nstay.\n\n[^a]: It's *oil*.\n";
    write_book({ { storm, text } });
    send();
    auto const answer = bring_in(saved_by_libreoffice(R"([{ "do": "replace", "at": "tower", "old": "burns", "new": "glows" }])"));
    EXPECT_THAT(answer["accepted"], testing::AnyOf(1, 2)) << "newer versions put the new word first, which makes it a change of its own";
    ASSERT_THAT(changes(), ElementsAre("It’s “late”, and the old lamp burns in the tower — low and blue as ever. → "
                                       "It’s “late”, and the old lamp glows in the tower — low and blue as ever."));
    EXPECT_EQ(suggestions()[0]["editor"], "Mara Lind");

    take_all();
    // The changed paragraph may be laid out anew, so it is compared by what it says. The two
    // checks below then hold everything around it to the exact bytes.
    EXPECT_TRUE(chapter::says_the_same(import::markdown::read(read(storm)), import::markdown::read(replace_all(text, "burns", "glows"))))
        << read(storm);
    EXPECT_THAT(read(storm), testing::StartsWith("# One {#one}\n\n<!-- ask -->\n\nIt's \"late\""));
    EXPECT_THAT(read(storm), testing::EndsWith("\n\nOther  words\nstay.\n\n[^a]: It's *oil*.\n"));

    // Reopening a taken suggestion puts the old words back, here with note, link and picture.
    EXPECT_EQ(reopen(suggestions()[0]), "");
    EXPECT_TRUE(chapter::says_the_same(import::markdown::read(read(storm)), import::markdown::read(text))) << read(storm);
}

// A smaller heading can be a chapter's title, and another line can stand above it.
TEST_F(RoundTrip, AnEditorMeetsATitleWhereverItStands)
{
    std::string const dawn = "The first morning came slowly over the hills.\n", noon = "At noon the bells of the harbour rang twice.\n";
    // Against the book this copy has one title changed, a motto added below it, and a third
    // chapter that the author does not have. One copy serves for all five ways of writing the
    // title.
    auto const copy = retyped("# Daybreak\n\nA motto.\n\n" + dawn + "\n# Noon\n\n" + noon + "\n# Night\n\nAll the lamps were lit when she returned.\n");
    for (std::string const title : { "# ", "## ", "# The Long Road\n\n## ", "# The Long Road\n\n# ", "# Part 1\n\n## " }) {
        write_book({ { "manuscript/01-dawn.md", title + "Dawn\n\n" + dawn }, { "manuscript/02-noon.md", title + "Noon\n\n" + noon } });
        send();
        EXPECT_EQ(bring_in(document())["changed"], false) << title;
        bring_in(copy);
        // The level of the heading and the line above it come from the author's file, since the
        // copy knows only that this is a chapter's title.
        EXPECT_EQ(on_line("manuscript/01-dawn.md"), title + "Daybreak\n\nA motto.\n\n" + dawn);
        EXPECT_EQ(on_line("manuscript/02-noon.md"), title + "Noon\n\n" + noon);
        EXPECT_THAT(changes(), ElementsAre(" → A motto.", " → Night")) << title;
        // A new title is not among the suggestions but in the list of things to do by hand. So
        // `take_all` leaves "Dawn" in the file, and it is still there when the pass is finished.
        auto const by_hand = get("/api/review/plan")["plan"]["by_hand"];
        ASSERT_EQ(by_hand.size(), 1u) << title << by_hand;
        EXPECT_THAT(by_hand[0].value("before", ""), testing::EndsWith("# Dawn")) << title;
        take_all();
        EXPECT_EQ(read("manuscript/01-dawn.md"), title + "Dawn\n\nA motto.\n\n" + dawn);
        finish();
        // Taking " → Night" makes a new chapter, which comes last as in the copy.
        EXPECT_THAT(titles(), testing::EndsWith("Dawn, Noon, Night")) << title;
    }
}

TEST_F(RoundTrip, ItalicsThatTheEditorDidNotTouchStay)
{
    struct Case {
        std::string why, text, copy, taken;
    };
    // When all italics of a paragraph are gone, they were lost on the way and are put back. When
    // one of two is left, as with *Titanic*, the other was removed on purpose and stays away.
    // Italics that come back in pieces around a link are joined again.
    Case const cases[] = {
        { "in a link", "As [*The Times*](https://a.example) wrote, it rained all day.", "As [The Times](https://a.example) wrote, it rained all night.",
            "As [*The Times*](https://a.example) wrote, it rained all night." },
        { "around a link", "*See [this](https://a.example) first*, all day.", "*See* [this](https://a.example) *first*, all night.",
            "*See [this](https://a.example) first*, all night." },
        { "pasted back as plain text", "She had *never* seen the *Titanic* before that day.", "She had never seen the Titanic before that night.",
            "She had *never* seen the *Titanic* before that night." },
        { "one word corrected", "She had *never* seen the *Titanic* before that day.", "She had never seen the *Titanic* before that night.",
            "She had never seen the *Titanic* before that night." },
    };
    for (auto const& [why, text, copy, taken] : cases) {
        write_book({ { storm, "# One\n\n" + text + "\n\nThe end.\n" } });
        send();
        // The untouched copy goes first, to show that the italics alone give the author nothing to
        // do by hand.
        bring_in(document());
        EXPECT_THAT(get("/api/review/plan")["plan"]["by_hand"], IsEmpty()) << why;
        bring_in(retyped("# One\n\n" + copy + "\n\nThe end."));
        take_all();
        EXPECT_EQ(read(storm), "# One\n\n" + taken + "\n\nThe end.\n") << why;
        // The next case sends a pass of the same name, which would be refused while this one is
        // open.
        post("/api/review/give-up", { { "pass", "copyedit" } });
    }
}

TEST_F(RoundTrip, AReferenceHasWordsInTheCopyAndNoneInTheBook)
{
    // The empty references get their words from what they point to, so the copy reads "See The
    // great bell". They stand for a picture, for a title in another chapter, and within a note,
    // and must all come back empty.
    std::string const text = "# One {#one}\n\nSee [](#bell), where the lamp[^a] burns.\n\nLook at [](#bell) again.\n\n![The great bell](bell.png)\n\n{#bell}\n\n"
                             "# Two\n\nBack to [](#one).\n\n[^a]: Or [](#one).\n";
    write_book({ { storm, text } });
    send();
    for (auto const& copy : { document(), saved_by_libreoffice() })
        EXPECT_EQ(bring_in(copy)["changed"], false);
    bring_in(saved_by_libreoffice(R"([{ "do": "replace", "at": "See The great bell", "old": "burns", "new": "glows" }])"));
    ASSERT_EQ(changes().size(), 1u);
    take_all();
    // This compares the whole file, including the other references in the paragraph that was
    // changed.
    EXPECT_EQ(read(storm), replace_all(text, "burns", "glows"));
}

TEST_F(RoundTrip, ParagraphsAreSplitJoinedMovedAddedAndCut)
{
    std::string const text
        = "# One\n\nThe first half is *here*.[^a] The second half \"follows\" it.\n\n* * *\n\nShort one.\n\nShort *two*.[^b]\n\n"
          "A wanderer[^c] goes far.\n\nNo.\n\nWill you?\n\nNo.\n\nThe end comes.\n\nAnd after it.\n\n"
          "[^a]: Note A.\n\n[^b]: Note B.\n\n[^c]: Note C.\n";
    // This is the result of the five edits below, written out by hand. The paragraph with note c
    // moves behind "The end comes.", and notes a and b stay with their words through the split and
    // the join.
    auto const edited = import::markdown::read(
        "# One\n\nThe first half is *here*.[^a]\n\nThe second half \"follows\" it.\n\n* * *\n\nShort one. Short *two*.[^b]\n\n"
        "No.\n\nUno.\n\nDos.\n\nTres.\n\nWill you?\n\nThe end comes.\n\nA wanderer[^c] goes far.\n\nAnd after it.\n\n"
        "[^a]: Note A.\n\n[^b]: Note B.\n\n[^c]: Note C.\n");
    write_book({ { storm, text } });
    send();
    // `nth` counts from 0, so it is the second "No." that is cut, the one behind "Will you?". The
    // new lines go behind the first.
    bring_in(saved_by_libreoffice(R"([{ "do": "move", "at": "wanderer", "behind": "The end" }, { "do": "cut", "at": "No.", "nth": 1 },
        { "do": "add", "at": "No.", "text": "Uno.\nDos.\nTres." }, { "do": "join", "at": "Short one" },
        { "do": "split", "at": "first half", "before": "The second" }])"));

    // Leaving everything must not touch the file. The suggestions can still be taken afterwards,
    // as the loop below does without reopening them.
    for (auto const& suggestion : suggestions())
        EXPECT_EQ(leave(suggestion), "");
    EXPECT_EQ(read(storm), text);
    for (unsigned seed = 0; seed < 8; ++seed) {
        for (auto const& suggestion : shuffled_suggestions(seed))
            EXPECT_EQ(take(suggestion), "") << suggestion;
        ASSERT_EQ(chapter::outline(import::markdown::read(read(storm))), chapter::outline(edited));
        // The notes stand on lines of their own, so three lines mean that none was lost or written
        // twice.
        EXPECT_EQ(run("grep -c 'Note [ABC]' " + storm), "3\n");
        // The other seed takes them back in an order that has nothing to do with the one they were
        // taken in.
        for (auto const& suggestion : shuffled_suggestions(seed + 100))
            EXPECT_EQ(reopen(suggestion), "");
        ASSERT_EQ(chapter::outline(import::markdown::read(read(storm))), chapter::outline(import::markdown::read(text)));
    }
}

// One edit at a random paragraph of the running text.
void edit_at_random(ir::Blocks& blocks, std::mt19937& random)
{
    // The last block is never drawn, so `at[1]` exists and a section cannot become empty. The
    // section must have at least two blocks, and a paragraph ending in plain text before the last
    // one, or the search would not end.
    auto const at = blocks.begin() + std::ptrdiff_t(random() % (blocks.size() - 1));
    auto* para = std::get_if<ir::Para>(&at->kind);
    auto* words = para ? std::get_if<ir::Str>(&para->c.back().kind) : nullptr;
    if (!words)
        return edit_at_random(blocks, random);
    // The search starts at the middle, and never before the third character, so a split leaves
    // words in front. In "The end comes." it starts at 7 and finds the space there, which gives
    // "The end" and "comes."
    auto const space = words->v.find(' ', std::max<std::size_t>(words->v.size() / 2, 2));
    auto const* next = std::get_if<ir::Para>(&at[1].kind);
    // Joining and splitting need a paragraph behind or a space to split at. Without them they fall
    // through to the last branch, as do 5, 6 and 7, so adding a word is the commonest edit.
    auto const kind = random() % 8;
    if (kind == 0) {
        blocks.erase(at);
    } else if (kind == 1) {
        // About half of the new paragraphs are the same "No.", so equal paragraphs pile up and
        // cannot be told apart by their words.
        blocks.insert(at, { ir::Para { .c = { { ir::Str { random() % 2 ? "“No.”" : "Line " + std::to_string(random()) } } } } });
    } else if (kind == 2) {
        // The block is copied first, because erasing it makes `at` invalid. The new place is drawn
        // from the shorter list.
        auto const moved = *at;
        blocks.erase(at);
        blocks.insert(blocks.begin() + std::ptrdiff_t(random() % blocks.size()), moved);
    } else if (kind == 3 && next) {
        // The space must be added before the insertion, which can move the elements of `para->c`
        // and leave `words` pointing nowhere. The next paragraph is erased only after its contents
        // have been copied.
        words->v += ' ';
        para->c.insert(para->c.end(), next->c.begin(), next->c.end());
        blocks.erase(at + 1);
    } else if (kind == 4 && space != std::string::npos) {
        // The second half is copied out before the first is cut short.
        ir::Block const second { ir::Para { .c = { { ir::Str { words->v.substr(space + 1) } } } } };
        words->v.resize(space);
        blocks.insert(at + 1, second);
    } else {
        // Without a space behind the middle the word goes to the end: "No." becomes "No. indeed",
        // and "The end comes." becomes "The end indeed comes."
        words->v.insert(std::min(space, words->v.size()), " indeed");
    }
}

TEST_F(RoundTrip, FiveHundredChangesAreTakenInAnyOrder)
{
    copy_novel();
    run("rm manuscript/00[4-9]* manuscript/01*"); // in three chapters they lie closer, and run into each other
    send();
    auto edited = sections();
    std::mt19937 random(27);
    for (auto count = 0; count < 500; ++count)
        edit_at_random(edited[random() % edited.size()].blocks, random);
    bring_in(retyped(edited));

    auto const all = shuffled_suggestions(1);
    // Edits that hit the same or neighbouring paragraphs merge, so there are fewer suggestions
    // than edits. The bound makes sure that enough are left for the order to matter.
    EXPECT_GT(all.size(), 300);
    for (auto const& suggestion : all)
        ASSERT_EQ(take(suggestion), "") << suggestion;
    auto const taken = sections();
    ASSERT_EQ(taken.size(), edited.size());
    for (std::size_t at = 0; at < taken.size(); ++at) {
        // The outlines are put together only when the expectation fails, so `difference` is not
        // read when it is empty.
        auto const difference = chapter::first_difference(edited[at].blocks, taken[at].blocks);
        EXPECT_FALSE(difference) << chapter::outline({ edited[at].blocks.at(*difference) })
                                 << chapter::outline({ taken[at].blocks.at(*difference) });
    }
    EXPECT_EQ(refusal(finish()), "");
}

TEST_F(RoundTrip, ChaptersAreKnownWithoutTheirTitles)
{
    write_everything();
    send();
    // The edits fall in chapters with and without a title, and one of them changes a title. The
    // comment goes into a chapter that has no name of its own.
    bring_in(saved_by_libreoffice(R"([{ "do": "replace", "at": "given this night", "old": "night", "new": "evening" },
        { "do": "replace", "at": "seals", "old": "dusk", "new": "dawn" }, { "do": "replace", "at": "Spring", "old": "Spring", "new": "Thaw" },
        { "do": "replace", "at": "Tuesday", "old": "Tuesday", "new": "Friday" }, { "do": "comment", "at": "middle of a file", "text": "Why?" }])"));

    Texts places;
    for (auto const& suggestion : suggestions())
        places.push_back(suggestion.value("chapter", "") + " in " + suggestion.value("source", ""));
    // The places still say "Spring", the author's title, although the editor's version already has
    // "Thaw".
    EXPECT_THAT(places, ElementsAre("opening in manuscript/03.md", "Interlude in manuscript/04-interlude.md", "Spring in manuscript/later/06-spring.md"));
    EXPECT_EQ(get("/api/suggestions", "source=manuscript/05-letters.md")["questions"][0]["chapter"], "nameless");
    EXPECT_EQ(on_line("manuscript/later/06-spring.md"), "# Thaw\n\n![A gull](gull.png)\n\nThe ice went out on a Friday.\n");

    take_all();
    // The chapters got their new words when the suggestions were taken, so finishing has no files
    // of its own to report. The title "Spring" stays, as it was never taken.
    EXPECT_EQ(finish()["files"], 0);
    EXPECT_EQ(changed_files(), "manuscript/03.md\nmanuscript/04-interlude.md\nmanuscript/later/06-spring.md\npasses/copyedit.toml\n");
    EXPECT_EQ(read("manuscript/04-interlude.md"), "# Interlude {#second}\n\nThe seals came ashore at dawn -- \"all of them\"...\n\nNo.\n");
    EXPECT_EQ(read("manuscript/later/06-spring.md"), "# Spring\n\n![A gull](gull.png)\n\nThe ice went out on a Friday.\n");
}

TEST_F(RoundTrip, ChangedBlocksStayWhatTheyWere)
{
    write_everything();
    send();
    std::pair<std::string, std::string> const words[] = { { "tide is in the hall", "tide is at the door" },
        { "twice on Sundays", "thrice on Sundays" }, { "An old proverb", "A new proverb" }, { "a loaf of bread", "a loaf of rye" },
        { "Grey Widow", "Grey Goose" }, { "Ships that passed", "Boats that passed" }, { "Where else would", "Where on earth would" },
        { "It may even pause", "It may even stop" }, { "that nobody signed", "that all signed" }, { "No Entry", "No Exit" },
        { "Dear keeper", "Dear sir" }, { "What the almanac said", "What the almanac knew" }, { "Or a young one", "Or a newer one" } };
    // The expected text is made from the author's file with the same pairs that change the
    // document. They are applied one after another, so no new wording may contain an old one that
    // comes later.
    auto expected = read(keeper);
    for (auto const& [old_words, new_words] : words)
        expected = replace_all(expected, old_words, new_words);
    bring_in(patched({ std::begin(words), std::end(words) }));

    EXPECT_EQ(chapter::outline(import::markdown::read(on_line(keeper))), chapter::outline(import::markdown::read(expected)));
    EXPECT_THAT(on_line(keeper), HasSubstr("<!-- The reefs have numbers in chapter three. -->"));
    // The editor's version has all the new words, yet none of them is offered as a suggestion to
    // take.
    EXPECT_THAT(changes(), IsEmpty());

    // The ">" ties the match to the start of a piece of text in the document's XML, so the same
    // words within a sentence are left alone.
    bring_in(patched({ { ">The island from the south", ">The island from the west" } }), "", "same");
    // The expected text has none of the thirteen changes from before: a copy that is brought in
    // replaces the one before it.
    EXPECT_EQ(on_line(keeper), replace_all(read(keeper), "from the south", "from the west"));

    // The third cell of this row is empty already. With the other two emptied as well, the row
    // counts as cut and disappears from the table.
    bring_in(patched({ { ">Grey Widow<", "><" }, { ">3<", "><" } }), "", "same");
    auto const without_row = replace_all(read(keeper), "| Grey Widow  | 3     |                 |\n", "");
    EXPECT_EQ(chapter::outline(import::markdown::read(on_line(keeper))), chapter::outline(import::markdown::read(without_row)));
}

TEST_F(RoundTrip, TheCopyIsLinedUpByItsWords)
{
    struct Case {
        std::string why, sent, copy, on_line;
    };
    // A word processor counts on from the first number, so the days 12, 14, 16 and 20 cannot be
    // trusted to return as written. Lined up by their words, "We went" and "to town." both stay
    // under 14, "Sunshine." takes the place of "Snow." at 16, and "Frost." keeps 20 although the
    // copy calls it 16. In the same way a picture that never went out keeps its place before "B.",
    // even when the paragraph above it is rewritten.
    Case const cases[] = {
        { "a word typed within italics", "A *very old* mare.", "A *very, very old* mare.", "A *very, very old* mare." },
        { "the editor's own italics", "A mare ran off today.", "A *grey* mare ran off today.", "A *grey* mare ran off today." },
        { "brackets that are no note", "He was rite.", "He was rite \\[sic\\].", "He was rite \\[sic\\]." },
        { "a note that is cut", "One[^a] two three.\n\n[^a]: Gone.", "One two three.", "One two three." },
        { "a note that moves", "One[^a] two.\n\nThree four.\n\n[^a]: Ibid.", "One two.\n\nThree four.[^a]\n\n[^a]: Ibid.",
            "One two.\n\nThree four.[^a]\n\n[^a]: Ibid." },
        { "a note written anew", "One[^a] two.\n\n[^a]: Old.", "One[^a] two.\n\n[^a]: Quite new", "One[^a] two.\n\n[^a]: Quite new" },
        { "the word beside a picture", "Ring ![b](gone.png) the bell.", "Ring a bell.", "Ring a ![b](gone.png) bell." },
        { "a line of verse written anew", "| One  \n| Two  \n| Three", "One\n\nZwei\n\nThree", "| One  \n| Zwei  \n| Three" },
        { "a new line of verse", "| One  \n| Two", "One\n\nAnd\n\nTwo", "| One  \n| And  \n| Two" },
        { "a speaker with a long name", "::: messages\n\n**Mr. Smith:** Yes.\n\nAnna: No.\n\n:::", "::: messages\n\n**Mr. Smith:** Yes.\n\nAnna: Never.\n\n:::",
            "::: messages\n\n**Mr. Smith:** Yes.\n\nAnna: Never.\n\n:::" },
        { "a new item", "* one\n* two\n\nEnd.", "* one\n* two\n* three\n\nEnd.", "* one\n* two\n* three\n\nEnd." },
        { "days that a word processor counts", "12. It *rained* all day.\n\n14. We went to town.\n\n16. Snow.\n\n20. Frost.\n\nEnd.",
            "12. It *rained* all night.\n13. We went\n14. to town.\n15. Sunshine.\n16. Frost.\n17. A new line.\n\nEnd.",
            "12. It *rained* all night.\n\n14. We went\n\nto town.\n\n16. Sunshine.\n\n20. Frost.\n\n12)\n    A new line.\n\nEnd." },
        { "two such days joined", "12. Rain.\n\n14. We went to town.", "12.\n    Rain. We went to town.", "12. Rain. We went to town." },
        { "a day with both numbers", "12. It rained all day.", "1. 12\\. It rained all night.", "12. It rained all night." },
        { "a number typed into a list", "1. 1\\. Mix it well.\n2. Bake it.", "1. Mix it well.\n2. Bake it.", "1. Mix it well.\n2. Bake it." },
        { "a paragraph where a quotation was", "A.\n\n> Said.\n\nB.", "A.\n\nTold\n\nB.", "A.\n\nTold\n\nB." },
        { "a picture that never went out", "A.\n\n![](gone.png)\n\nB.", "New.\n\nB.", "New.\n\n![](gone.png)\n\nB." },
        { "a script without spaces", "今日は*雨*です。", "明日は*雨*です。", "明日は*雨*です。" },
    };
    for (auto const& [why, text, copy, expected] : cases) {
        write_book({ { storm, "# One\n\n" + text + "\n" } });
        // No pass is finished in this loop, so each needs a name of its own, and the copy has to
        // say which one it belongs to.
        send(why);
        bring_in(retyped("# One\n\n" + copy), why);
        EXPECT_EQ(
            chapter::outline(import::markdown::read(on_line(storm))), chapter::outline(import::markdown::read("# One\n\n" + expected)))
            << why;
    }
}

// Runs of the document are cut, repeated and moved about, without regard for notes, cells or titles.
TEST_F(RoundTrip, ACopyThatWasCutAboutCanBeTakenAndTakenBack)
{
    write_everything();
    send();
    // Only the words of the paragraphs are compared, since taking and reopening may lay out the
    // Markdown anew.
    auto const passages = [&] {
        Texts texts;
        for (auto const& section : sections())
            diff::paragraph_texts(section.blocks, texts);
        std::erase(texts, "[scene break]"); // one that is only an empty line goes with the paragraph beside it
        return texts;
    };
    auto const at_first = passages();
    for (unsigned seed = 0; seed < 10; ++seed) {
        std::mt19937 random(seed);
        auto members = members_of(document());
        auto& body = members["word/document.xml"];
        auto const some_run = [&] {
            constexpr std::string_view start = "<w:r>";
            auto const runs = split(std::string_view(body), start); // behind what stands before the first
            // The piece begins just behind its "<w:r>", and stepping back over those five
            // characters gives the offset of the run itself. The pieces look into `body`, so they
            // are split anew on every call, after `body` has changed.
            return static_cast<std::size_t>(runs[1 + random() % (runs.size() - 1)].data() - body.data()) - start.size();
        };
        for (auto count = 0; count < 12; ++count) {
            // The 6 is the length of the closing tag. With a run at 100 and its end tag at 140,
            // the length is 46.
            auto const start = some_run(), length = body.find("</w:r>", start) + 6 - start;
            auto const run = random() % 4 == 0 ? word::run(" [new] ") : body.substr(start, length);
            // Two draws decide what happens. Erased and inserted elsewhere, the run moves;
            // inserted without being erased, it is repeated; erased without being inserted, it is
            // cut. In one of four cases new words are inserted in its stead.
            body.erase(start, random() % 4 == 0 ? 0 : length);
            body.insert(some_run(), random() % 4 == 0 ? "" : run);
        }
        bring_in(word::archive(members), "", "same");
        auto const all = shuffled_suggestions(seed);
        for (auto const& suggestion : all)
            EXPECT_EQ(take(suggestion), "") << seed << suggestion;
        for (auto const& suggestion : all)
            EXPECT_EQ(reopen(suggestion), "") << seed << suggestion;
        auto const now = passages();
        // This serves only the message below. One list may be the beginning of the other, so both
        // ends are checked before anything is read.
        auto const [one, other] = std::ranges::mismatch(now, at_first);
        ASSERT_EQ(now, at_first) << seed << (one == now.end() ? "" : *one) << "\n"
                                 << (other == at_first.end() ? "" : *other);
        // The words are back, but their layout may not be. Restoring the files gives each seed the
        // same start.
        run("git checkout -q manuscript");
    }
}

TEST_F(RoundTrip, TextThatWordMovedKeepsItsNote)
{
    write_book({ { storm, "# One\n\nFirst.[^a]\n\nSecond.\n\nThird.\n\n[^a]: A note.\n" } });
    send();
    // The paragraph mark carries the same tag as the run, so the paragraph moves as a whole and
    // leaves no empty one behind. The note is there only as words in brackets, and must become
    // [^a] again at the new place.
    auto const moved = [](std::string const& tag, std::string const& id) {
        auto const mark = tag + " w:id='" + id + "' w:author='Tom'";
        return word::paragraph(word::element(mark, word::run("First. [A note.]")), word::element("w:rPr", "<" + mark + "/>"));
    };
    bring_in(word::document(
        word::heading("One") + moved("w:moveFrom", "1") + word::line("Second.") + moved("w:moveTo", "2") + word::line("Third.")));
    take_all();
    EXPECT_EQ(chapter::outline(import::markdown::read(read(storm))),
        chapter::outline(import::markdown::read("# One\n\nSecond.\n\nFirst.[^a]\n\nThird.\n\n[^a]: A note.\n")));
}

TEST_F(RoundTrip, TheWrongCopyDoesNoHarmToTheRightOne)
{
    write_everything();
    send();
    auto half = sections();
    half.resize(3);
    // The copies hold another book's words, no chapter at all, and the first three sections of
    // this one. Each is read in without a refusal, so the last part must show that the right copy
    // then replaces it completely.
    for (auto const& wrong : { retyped("Some other words.\n\n# Elsewhere\n\nNothing of ours."), retyped("No chapter at all."), retyped(half) }) {
        bring_in(wrong, "", "same");
        EXPECT_THAT(get("/api/review/plan")["plan"]["conflicts"], IsEmpty()) << "no chapter is in question";
    }
    bring_in(patched({ { "Tuesday", "Friday" } }), "", "same");
    EXPECT_THAT(changes(), ElementsAre("The ice went out on a Tuesday. → The ice went out on a Friday."));
    // Nothing that the wrong copies brought may still be listed as coming from the editor.
    EXPECT_THAT(get("/api/review/plan")["plan"]["from_editor"], IsEmpty());
}

TEST_F(RoundTrip, ABookInASubfolderWithDeeperChapters)
{
    write_book({ { "manuscript/all.md", "# Part One\n\n## One {#a}\n\nIt was late.\n\n## Two\n\nIt was early.\n" } }, "split_level = 2\n");
    // The book now lies one folder below the root of the repository, so paths in Git begin with
    // novel/ while the book's own do not. The chapters start at the second level, below "# Part
    // One".
    run("mkdir novel && mv book.toml manuscript novel && git init -q");
    book.context->folder /= "novel";
    send();
    bring_in(patched({ { "early", "noon" }, { ">One<", ">First<" } }));
    // The label {#a} does not appear in the copy and must stay with the title, even when the
    // editor changes its words.
    EXPECT_EQ(on_line("novel/manuscript/all.md"), "# Part One\n\n## First {#a}\n\nIt was late.\n\n## Two\n\nIt was noon.\n");
    take_all();
    EXPECT_EQ(refusal(finish()), "");
    EXPECT_EQ(read("novel/manuscript/all.md"), "# Part One\n\n## One {#a}\n\nIt was late.\n\n## Two\n\nIt was noon.\n");
}

}
}
