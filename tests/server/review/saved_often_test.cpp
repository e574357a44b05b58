// An editor who saves the same copy again and again, while the author answers and writes on.
#include "folvane/render/markdown.hpp"
#include "folvane/versions/pass.hpp"
#include "tests/server/review/book_with_editor.hpp"

#include <set>

namespace folvane::gui::server {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Most of these tests go the same way: a book is written and sent, a copy is brought in, and then
// the cards in suggestions() are taken, left or reopened and the manuscript is read again. The
// helpers here fix a single chapter called One, so that a test can give bare paragraphs and
// compare bare paragraphs.
class SavedOften : public BookWithEditor {
protected:
    void send_one(std::string const& text)
    {
        write_book({ { storm, "# One\n\n" + text } });
        send();
    }
    // The copy gets the same title that send_one wrote, so the title itself is no change. Copies
    // are given without a line end, while the file has one, which is why the tests compare text()
    // with copy + "\n".
    void save(std::string const& copy) const { bring_in(retyped("# One\n\n" + copy)); }

    // Looks for the words in the old and the new text of a card together, so a cut paragraph,
    // which has only a before, is found as well as an added one, which has only an after. The
    // first match in the order of the list wins, so the words have to be peculiar to one card.
    Json find(std::string_view words) const
    {
        auto const all = suggestions();
        auto const found = std::ranges::find_if(all, [&](Json const& one) {
            return (one.value("before", "") + one.value("after", "")).contains(words);
        });
        EXPECT_NE(found, all.end()) << words << " in " << all;
        // A miss has already failed the test above. The empty object only keeps the end iterator
        // from being read, and the test runs on. The card is returned by value because the list it
        // stands in ends with this function.
        return found == all.end() ? Json::object() : *found;
    }
    // The seven characters are "# One" and the two line ends behind it. This holds only while the
    // chapter file begins with that heading; a chapter with its title in metadata has to be read
    // with read(storm).
    std::string text() const { return read(storm).substr(7); }
};

// Every case is played through once for each of its cards and once more without taking one. With
// two cards expected, taken runs over 0, 1 and 2, and at 2 nothing is taken. Whatever was taken
// first, taking the rest must give the copy, and reopening the cards must give back what was sent.
TEST_F(SavedOften, EachCardIsAboutItsOwnWords)
{
    struct Case {
        std::string why, sent, copy;
        Texts changes;
    };
    std::string const rain = "It rained all day on the hills.", road = "The road was long and wet.", sea = "Behind it lay the sea, and it was calm.";
    Case const cases[] = {
        { "one cut, the next reworded", rain + "\n\n" + road + "\n\n" + sea, "The road was long and dry.\n\n" + sea,
            { rain + " → ", road + " → The road was long and dry." } },
        { "one added, the next reworded", road + "\n\n" + sea, rain + "\n\nThe road was long and dry.\n\n" + sea,
            { " → " + rain, road + " → The road was long and dry." } },
        { "one that was split", rain + " " + road + "\n\n" + sea, rain + "\n\n" + road + "\n\n" + sea, { rain + " " + road + " → " + rain + "\n" + road } },
        { "two that were joined", rain + "\n\n" + road + "\n\n" + sea, rain + " " + road + "\n\n" + sea, { rain + "\n" + road + " → " + rain + " " + road } },
        { "one that was moved", rain + "\n\n" + road + "\n\n" + sea, road + "\n\n" + sea + "\n\n" + rain, { rain + " → " + rain } },
    };
    for (auto const& [why, sent_text, copy, expected] : cases) {
        for (std::size_t taken = 0; taken <= expected.size(); ++taken) { // each by itself, and none
            send_one(sent_text + "\n");
            save(copy);
            // This has to stop the test and not merely fail it, because the list of cards is
            // indexed by taken just below, and a shorter list would be read past its end.
            ASSERT_EQ(changes(), expected) << why;
            std::set<std::string> words;
            if (taken < expected.size()) {
                EXPECT_EQ(take(suggestions()[taken]), "");
            }
            // After one card alone, no long word may stand in the chapter twice. A split taken as
            // a bare addition, for example, would leave the rain in the old paragraph and in the
            // new one, and "rained" would be refused by the set. Words of fewer than five bytes,
            // such as "the" and "it", repeat by themselves and are let through.
            auto const now = read(storm);
            for (auto const word : words_of(std::string_view(now)))
                EXPECT_TRUE(words.insert(std::string(word)).second || word.size() < 5) << why << taken << now;
            take_all();
            EXPECT_EQ(text(), copy + "\n") << why;
            // The cards are reopened one after the other from a list that was read once, so a card
            // must still be good after those before it have been reopened.
            for (auto const& one : suggestions())
                EXPECT_EQ(reopen(one), "");
            EXPECT_EQ(text(), sent_text + "\n") << why;
            post("/api/review/give-up", { { "pass", "copyedit" } });
            run("rm -r passes .git"); // the next case is another book
        }
    }
}

// The chapter file has no heading, only a title in its metadata, while the copy shows that title
// as a heading. The two must be matched, so that the heading is not reported as new, and the
// metadata must outlive a change of the whole text.
TEST_F(SavedOften, AChapterWithItsTitleInTheMetadataIsWrittenAnew)
{
    std::string const metadata = "---\ntitle: One\n---\n\n", rain = "It rained all day on the hills.", sea = "Behind it lay the sea, and it was calm.";
    write_book({ { storm, metadata + rain + "\n" }, { "manuscript/9.md", "# Two\n\nThe end.\n" } });
    send();
    bring_in(retyped("# One\n\n" + sea + "\n\n# Two\n\nThe end."));
    ASSERT_EQ(changes(), (Texts { rain + " → ", " → " + sea }));
    // The new paragraph has not been taken yet, so taking this cut leaves the chapter without text
    // for the moment. Reopening must still find the place where the paragraph stood.
    EXPECT_EQ(take(find("rained")), "");
    EXPECT_EQ(reopen(find("rained")), "");
    EXPECT_THAT(read(storm), testing::HasSubstr(rain));
    take_all();
    EXPECT_EQ(read(storm), metadata + sea + "\n");
    // Now the chapter has a heading and nothing under it. That is a chapter whose text was cut,
    // not a chapter that is gone, so One is still among the titles after the pass is finished.
    bring_in(retyped("# One\n\n# Two\n\nThe end."));
    take_all();
    EXPECT_EQ(refusal(finish()), "");
    EXPECT_EQ(titles(), "One, Two");
}

// A later copy is compared with a book in which some of the earlier changes already stand. Taken
// cards must stay in the list as taken, so that they can be reopened, and must not come back as
// open ones.
TEST_F(SavedOften, WhatWasTakenStaysAnswered)
{
    std::string const a = "Anna woke early, as she always did.", b = "It rained all day on the hills.", c = "She rose, and she ate an apple.";
    send_one(a + "\n\n" + b + "\n\n" + c + "\n");
    save(a + "\n\nMuch later the sun came out.\n\n" + "She rose, and she ate a pear.");
    EXPECT_EQ(take(find("rained")), "");
    EXPECT_EQ(take(find("Much later")), "");
    EXPECT_EQ(take(find("apple")), "");

    // The apple became a pear in the book when the third card was taken, so the new card starts
    // from the pear. The cut and the addition are unchanged in this copy and are listed as before.
    save(a + "\n\nMuch later the sun came out.\n\n" + "She rose slowly, and she ate a pear.");
    EXPECT_THAT(changes(), ElementsAre(b + " → ", " → Much later the sun came out.", "She rose, and she ate a pear. → She rose slowly, and she ate a pear."));
    EXPECT_EQ(suggestions()[0]["state"], "took");
    EXPECT_EQ(suggestions()[2]["state"], "open");
    // Reopening the cut puts the rain back between Anna and the sun, its old place, and touches
    // neither the addition nor the pear, which were taken on their own.
    EXPECT_EQ(reopen(suggestions()[0]), "");
    EXPECT_EQ(text(), a + "\n\n" + b + "\n\nMuch later the sun came out.\n\nShe rose, and she ate a pear.\n");
    take_all();
    EXPECT_EQ(text(), a + "\n\nMuch later the sun came out.\n\nShe rose slowly, and she ate a pear.\n");
    EXPECT_EQ(refusal(finish()), "");
}

// An answer belongs to the change and not to its place in the list. The card that was left is the
// first at the start and the second once Anna's paragraph changes too, and it is still left. When
// the editor writes night instead of day there, it is another change and open again.
TEST_F(SavedOften, WhatWasLeftStaysLeftUntilItChanges)
{
    std::string const a = "Anna woke early, as she always did.", b = "It rained all day on the hills.";
    send_one(a + "\n\n" + b + "\n");
    save(a + "\n\nIt rained all day on the moor.");
    EXPECT_EQ(leave(suggestions()[0]), "");
    save("Anna woke late, as she always did.\n\nIt rained all day on the moor.");
    EXPECT_EQ(suggestions()[0]["state"], "open");
    EXPECT_EQ(suggestions()[1]["state"], "left");
    save("Anna woke late, as she always did.\n\nIt rained all night on the moor.");
    EXPECT_EQ(suggestions()[1]["state"], "open");
    take_all();
    EXPECT_EQ(text(), "Anna woke late, as she always did.\n\nIt rained all night on the moor.\n");
}

// An editor can send the chapters one by one, and one of them again.
TEST_F(SavedOften, WhatACopyHasNotGotIsNotTakenBack)
{
    // The same three chapters go out once as three files and once in a single file, so the result
    // cannot hang on how the chapters are divided among files.
    auto const one = [](std::string const& when) { return "# One\n\nIt rained all " + when + " on the hills.\n\nThe road was long and wet.\n"; };
    auto const two = [](std::string const& what) { return "# Two\n\nHe counted the " + what + " along the quay.\n\nBy noon the boat was gone.\n"; };
    std::string const three = "# Three\n\nThe end came soon, and nobody was there to see it.\n", added = "# Four\n\nHere is a chapter that nobody had asked for.\n";
    std::map<std::string, std::string> const files[] = {
        { { storm, one("day") }, { morning, two("lamps") }, { "manuscript/3.md", three } },
        { { storm, one("day") + "\n" + two("lamps") + "\n" + three } },
    };
    for (auto const& book_files : files) {
        write_book(book_files);
        send();
        bring_in(retyped(one("night") + "\n" + added));
        EXPECT_EQ(take(find("rained")), "");
        // This copy holds chapter Two alone. That One and Four are not in it says nothing about
        // them: their cards stay, and the answer to the first one stays taken.
        bring_in(retyped(two("boats")), "", "same");
        bring_in(retyped(three), "", "same");
        // The three are the night in One, the new chapter Four and the boats in Two. Chapter Three
        // came back as it went out and adds none. The ships that follow take the place of the
        // boats and are no fourth change.
        EXPECT_EQ(suggestions().size(), 3) << suggestions();
        EXPECT_EQ(find("rained")["state"], "took");
        bring_in(retyped(two("ships")), "", "same");
        take_all();
        EXPECT_THAT(get("/api/review/plan")["plan"]["from_editor"], ElementsAre("Four"));
        EXPECT_EQ(refusal(finish()), "");
        // Four was saved behind One in the first copy, where nothing followed it, and keeps that
        // place when Two and Three arrive later.
        EXPECT_EQ(titles(), "One, Four, Two, Three");
        // The lines are sorted and the empty ones dropped, since this compares the words alone;
        // the order of the chapters was checked through the titles. The texts are put between
        // single quotes for the shell, so they must not contain a straight one.
        EXPECT_EQ(run("cat manuscript/* | grep . | sort"), run("echo '" + one("night") + added + two("ships") + three + "' | grep . | sort"));
        run("rm -rf passes review .git");
    }
}

// Copies may hold a part of the book, and what is absent from one can be cut or merely not sent.
// The cases show where the difference is drawn, and the finished book must have the same chapters
// and paragraphs in the same order as expected.
TEST_F(SavedOften, ChaptersThatComeInPartsKeepTheirPlacesAndWords)
{
    std::string const rain = "\nIt rained all night on the hills behind the town.\n", road = "\nThe road was long and wet, and nobody walked on it.\n";
    std::string const one = "# One\n", two = "# Two\n\nHe counted the boats along the quay until he was tired.\n", three = "# Three\n\nAnna went home at last with a bag of wood.\n",
                      four = "# Four\n\nThen the night came over the town and its roofs.\n", added = "# New\n\nHere is a chapter that nobody had ever asked her for.\n", later = "# Later\n";
    struct Case {
        std::string why;
        Texts copies;
        std::string book; // in the end
    };
    auto const whole = one + rain + road + two + three + four;
    // A new chapter stays when the next copy holds only the chapter before it, but goes when that
    // copy has both of its neighbours without it. Likewise a copy with all chapters but Two cuts
    // Two after a whole copy came in, while the last case, where the book came in two parts from
    // the start, loses nothing.
    Case const cases[] = {
        { "a new chapter, then the one before it", { one + rain + road + added + two + three + four, one + rain + road }, one + rain + road + added + two + three + four },
        { "then itself and the next", { one + rain + road + added + two + three + four, added + two }, one + rain + road + added + two + three + four },
        { "a new one in front, then the second", { added + whole, two }, added + whole },
        { "a new one that is taken back", { one + rain + road + added + two + three + four, one + rain + road + two }, whole },
        { "a paragraph that went to another chapter, then that one", { one + rain + two + three + road + four, three + road }, one + rain + two + three + road + four },
        { "a chapter alone, with a paragraph of the one before it", { whole, two + road }, one + rain + two + road + three + four },
        { "a corrected chapter, then all the others", { whole, one + rain + road + three + four }, one + rain + road + three + four },
        { "the last one, which was corrected, is cut", { whole, one + rain + road + two + three }, one + rain + road + two + three },
        { "a chapter in two, then its second half alone", { one + rain + later + road + two + three + four, later + road }, one + rain + later + road + two + three + four },
        { "all but one, from somebody who sends parts", { one + rain + road, two + three + four, one + rain + road, two + three + four }, whole },
    };
    for (auto const& [why, copies, expected] : cases) {
        // The book that goes out is made from the corrected one by undoing three corrections, one
        // each in One, Two and Three. It is "night on" that is replaced and not "night", because
        // Four has a night as well and is meant to go out and come back unchanged.
        auto const sent = replace_all(replace_all(replace_all(whole, "night on", "day on"), "boats", "lamps"), "wood", "coal");
        // The four offsets cut the one text into a file for each chapter. With added chapters this
        // would not do, but sent is made from whole, which has none.
        auto const second = sent.find("# Two"), third = sent.find("# Three"), last = sent.find("# Four");
        write_book({ { storm, sent.substr(0, second) }, { morning, sent.substr(second, third - second) }, { "manuscript/3.md", sent.substr(third, last - third) },
            { "manuscript/4.md", sent.substr(last) } });
        send();
        for (auto const& copy : copies)
            bring_in(retyped(copy), "", "same");
        take_all();
        EXPECT_EQ(refusal(finish(say_of_missing("theirs"))), "") << why;
        std::string book_now;
        for (auto const& section : sections())
            book_now += "# " + section.title.value_or("") + "\n\n" + render::markdown::blocks_to_markdown(section.blocks);
        // The expected texts have no empty line between a chapter's end and the next heading,
        // while the joined sections may have one. Folding two line ends into one on both sides
        // leaves only words and their order to compare.
        auto const lines = [](std::string const& text) { return replace_all(text, "\n\n", "\n"); };
        EXPECT_EQ(lines(book_now), lines(expected)) << why;
        run("rm -rf passes review .git manuscript");
    }
}

// Chapters that are much alike, as letters are, and sentences that stand in several of them.
TEST_F(SavedOften, ABookThatComesBackInPartsAsItWentOutStaysAsItIs)
{
    // Nothing is corrected in this book, so every card would be a mistake in matching. The
    // chapters are built to invite such mistakes: the same frame with other names and numbers, and
    // whole sentences that recur.
    constexpr std::size_t count = 24;
    Texts const names = { "Anna", "Ben", "Clara", "Dora", "Emil", "Frida", "Georg", "Hugo", "Irma" };
    Texts chapters;
    std::map<std::string, std::string> files;
    for (std::size_t number = 0; number < count; ++number) {
        // The walker repeats after nine chapters and the one who was not there after seven, so the
        // same pair comes again only after 63, more than the 24 here. Chapter 3 has number 2:
        // Clara walks, and since 2 * 5 % 7 is 3, Dora is absent.
        auto const who = names[number % names.size()], whom = names[number * 5 % 7], day = std::to_string(number + 1);
        auto text = "# Chapter " + day + "\n\n" + who + " walked " + day + " miles to the harbour, and " + whom + " was not there.\n\n";
        // Numbers 2, 7, 12, 17 and 22 are letters, long paragraphs that differ in two names and a
        // day only, and so look more like a reworded paragraph than like another one.
        if (number % 5 == 2)
            text = "# Chapter " + day + "\n\n“My dear " + whom + ", I have had your letter, and I am sorry that I could not write to you before the " + day
                + "th of the month, but you will know from " + who + " what has kept me in the house, and why there is nobody to whom I could have given it.”\n\n";
        // The sentence about the fire stands word for word in six chapters, 2, 6, 10, 14, 18 and
        // 22, so it cannot tell by itself which chapter a paragraph is from.
        if (number % 4 == 1)
            text += "They sat down by the fire, and nobody spoke until the lamps were lit.\n\n";
        chapters.push_back(text + "“Yes.”\n\n" + (number % 3 == 0 ? whom + " went home on day " + day + " with " + who + "’s old dog.\n" : "“No.”\n"));
        // Days 1 to 9 get a zero in front, so that the file names sort in the order of the
        // chapters and 10 does not come before 2.
        files["manuscript/" + std::string(number < 9 ? "0" : "") + day + ".md"] = chapters.back();
    }
    for (std::size_t const parts : { 2, 3, 6 }) {
        // Backwards, the last part of the book is the first to come in, and nothing that stands
        // before it in the book has been seen yet.
        for (auto const is_backwards : { false, true }) {
            write_book(files);
            send();
            // Given several files, tail prints the name of each above its text, so the comparison
            // at the end notices a renamed, split or missing file as well as changed words.
            auto const before = run("tail -n +1 manuscript/*");
            for (std::size_t part = 0; part < parts; ++part) {
                auto const which = is_backwards ? parts - 1 - part : part;
                // The first is the longest.
                auto const cut = [&](std::size_t at) { return count / parts * at + (at % parts > 0 ? count / parts / 3 : 0); };
                std::string copy;
                // For two parts the cuts are at 0, 16 and 24, for three at 0, 10, 18 and 24, and
                // for six at 0, 5, 9, 13, 17, 21 and 24. The shift of a third of a part is left
                // out at both ends, where at % parts is 0, so the parts together hold each chapter
                // once.
                for (auto number = cut(which); number < cut(which + 1); ++number)
                    copy += chapters[number] + "\n";
                // A missing field and a null one count alike here: nothing was left over that has
                // to be done by hand.
                EXPECT_EQ(bring_in(retyped(copy), "", "same").value("by_hand", Json()), Json());
                EXPECT_THAT(changes(), IsEmpty()) << parts << " parts, after part " << which;
            }
            auto const plan = get("/api/review/plan")["plan"];
            EXPECT_THAT(plan["conflicts"], IsEmpty()) << plan;
            EXPECT_EQ(refusal(finish()), "");
            EXPECT_EQ(run("tail -n +1 manuscript/*"), before);
            run("rm -rf passes review .git");
        }
    }
}

// The picture comes in with the first copy only. The second copy holds One alone, and the new
// chapter that it does not mention must keep its place and also the image file it needs.
TEST_F(SavedOften, ANewChapterKeepsItsPictureWhenAnotherIsSentAgain)
{
    auto const one = [](std::string const& when) { return "# One\n\nIt rained all " + when + " on the hills behind the town.\n"; };
    write_book({ { storm, one("day") }, { morning, "# Two\n\nHe counted the lamps along the quay until he was tired.\n" } });
    send();
    book.write("figures/drawn.png", files::read("tests/data/pictures/opaque.png").value());
    auto whole = sections();
    whole.push_back({ .id = "maps", .title = "Maps", .blocks = { { ir::Image { "figures/drawn.png" } } } });
    auto const copy = retyped(whole);
    // The picture had to be in the book while the copy was made from it. It is removed before the
    // copy is brought in, so that the file at the end can only have come out of the copy.
    run("rm -r figures");
    bring_in(copy);
    bring_in(retyped(one("night")), "", "same");
    take_all();
    EXPECT_EQ(refusal(finish()), "");
    EXPECT_EQ(titles(), "One, Two, Maps");
    // All files in the folder are printed together, so the bytes match only if the picture is
    // there once and has not been written a second time under another name.
    EXPECT_EQ(run("cat figures/*"), files::read("tests/data/pictures/opaque.png").value());
}

// The editor's change was taken, then the author wrote over it, and then the editor changed the
// older words again. The words that the new change starts from are no longer in the book, so it
// cannot be put in without losing the author's.
TEST_F(SavedOften, TheAuthorsOwnWordsWinAndTheOthersAreNamed)
{
    send_one("It rained all day on the hills.\n\nThe end.\n");
    save("It rained all day on the moor.\n\nThe end.");
    take_all();
    book.write(storm, "# One\n\nIt poured all day on the moor.\n\nThe end.\n");
    save("It rained all night on the moor.\n\nThe end.");
    auto const card = suggestions()[0];
    // The card finds no place, but shows what the author has there now beside what the editor
    // wanted, so that both can be read.
    EXPECT_EQ(card["anchored"], false);
    EXPECT_EQ(card["mine"], "It poured all day on the moor.");
    EXPECT_EQ(card["after"], "It rained all night on the moor.");
    auto const plan = get("/api/review/plan");
    // Such a change does not hold up the end of the pass. The plan names it under adrift, and
    // finishing leaves the author's paragraph as it is.
    EXPECT_EQ(plan["can_finish"], true);
    EXPECT_EQ(plan["plan"]["adrift"][0]["after"], card["after"]);
    EXPECT_EQ(refusal(finish()), "");
    EXPECT_EQ(text(), "It poured all day on the moor.\n\nThe end.\n");
}

// A move carries the paragraph and not the copy of it that the editor had. The author has made
// poured out of rained, and it is the poured paragraph that goes to the end when the card is taken
// and returns to the front when it is reopened.
TEST_F(SavedOften, AParagraphMovesWithTheWordsThatItHasToday)
{
    std::string const rain = "It rained all day on the hills.", road = "The road was long and wet.", sea = "Behind it lay the sea.";
    std::string const poured = "It poured all day on the hills.";
    send_one(rain + "\n\n" + road + "\n\n" + sea + "\n");
    save(road + "\n\n" + sea + "\n\n" + rain);
    book.write(storm, "# One\n\n" + poured + "\n\n" + road + "\n\n" + sea + "\n");
    EXPECT_EQ(suggestions()[0]["before"], poured);
    take_all();
    EXPECT_EQ(text(), road + "\n\n" + sea + "\n\n" + poured + "\n");
    EXPECT_EQ(reopen(suggestions()[0]), "");
    EXPECT_EQ(text(), poured + "\n\n" + road + "\n\n" + sea + "\n");
}

TEST_F(SavedOften, AParagraphThatMovesWithAnotherWordIsOneCard)
{
    // The editor moves the rain to the end and turns day into night. In the cases, mine is what
    // the author has made of the paragraph meanwhile, taken is what the book has after the card
    // was taken, and told is what the card says the editor wanted.
    std::string const rain = "It rained all day on the hills.", road = "The road was long and wet.", sea = "Behind it lay the sea.";
    std::string const night = "It rained all night on the hills.";
    struct Case {
        std::string why, mine, taken, told;
    };
    std::string const then = "Then it rained all night on the hills.", week = "It rained all week on the hills.";
    // Where the author only put Then in front, both changes fit together and give "Then it rained
    // all night". Where the author made week of the same day, the two touch one word: the
    // paragraph still moves, the author's week stays, and the card goes on telling of night.
    Case const cases[] = {
        { "as it went out", rain, night, night },
        { "another word of the author's", "Then it rained all day on the hills.", then, then },
        { "the same word", week, week, night },
    };
    for (auto const& [why, mine, taken, told] : cases) {
        send_one(rain + "\n\n" + road + "\n\n" + sea + "\n");
        save(road + "\n\n" + sea + "\n\n" + night);
        EXPECT_THAT(changes(), ElementsAre(rain + " → " + night)) << why;
        book.write(storm, "# One\n\n" + mine + "\n\n" + road + "\n\n" + sea + "\n");
        EXPECT_THAT(changes(), ElementsAre(mine + " → " + told)) << why;
        take_all();
        EXPECT_EQ(text(), road + "\n\n" + sea + "\n\n" + taken + "\n") << why;
        EXPECT_EQ(suggestions()[0]["after"], told) << why;
        // The author's words are named on the card only where they differ from what it tells,
        // which is the case with week alone.
        EXPECT_EQ(suggestions()[0].value("mine", ""), taken == told ? "" : taken) << why;
        EXPECT_EQ(reopen(suggestions()[0]), "");
        // Reopening undoes the move and the editor's word but not the author's, so the text is
        // again the one that was written just before the cards were taken.
        EXPECT_EQ(text(), mine + "\n\n" + road + "\n\n" + sea + "\n") << why;
        post("/api/review/give-up", { { "pass", "copyedit" } });
    }
}

TEST_F(SavedOften, AMovedParagraphSaysWhatItComesToFollow)
{
    std::string const rain = "It rained all day on the hills.", road = "The road was long and wet.", sea = "Behind it lay the sea.";
    send_one(rain + "\n\n" + road + "\n\n" + sea + "\n");
    save(road + "\n\nBehind it lay the grey sea.\n\n" + rain);
    // The copy has the grey sea in front of the rain, but that change is still open. Naming the
    // grey sea would point to a paragraph that the book does not have yet.
    EXPECT_EQ(find("rained")["moves_behind"], sea) << "as the book has it today";
    // The sea comes first in this copy, with no paragraph to follow, so the title of the chapter
    // is named instead.
    save(sea + "\n\n" + rain + "\n\n" + road);
    EXPECT_EQ(find("sea")["moves_behind"], "One");
}

// The boat stands between the two paragraphs that are joined, and the copy has it further down.
// Taking the joining without the boat, or the boat without it, would leave one of them without a
// place, so it is one card, in both directions.
TEST_F(SavedOften, WhatStoodBetweenTwoJoinedParagraphsMovesWithThem)
{
    std::string const rain = "It rained all day on the hills behind the town.", road = "The road was long and wet, and nobody walked on it.";
    std::string const boat = "By noon the boat was gone, and so was he.", sea = "Behind it lay the sea, and it was calm.\n\nNobody else was about.", lamps = "He counted the lamps along the quay.";
    std::string const apart = rain + "\n\n" + boat + "\n\n" + road + "\n\n" + sea + "\n\n" + lamps, joined = rain + " " + road + "\n\n" + sea + "\n\n" + boat + "\n\n" + lamps;
    for (auto const& [sent_text, copy] : { std::pair(apart, joined), std::pair(joined, apart) }) {
        send_one(sent_text + "\n");
        save(copy);
        auto const cards = suggestions();
        ASSERT_EQ(cards.size(), 1) << cards;
        EXPECT_TRUE(cards[0].value("before", "").contains(boat) && cards[0].value("after", "").contains(boat)) << cards;
        // Going from apart to joined, the boat comes behind the last paragraph of sea, which is
        // "Nobody else was about." In the other direction nothing is said.
        EXPECT_EQ(cards[0].value("moves_behind", ""), sent_text == apart ? "Nobody else was about." : "");
        take_all();
        EXPECT_EQ(text(), copy + "\n");
        // A reworded last paragraph must add one card of its own and leave the joined one alone.
        // It is not taken, so reopening the first gives the whole sent text, boat and halves
        // included.
        save(copy + " There were nine.");
        EXPECT_EQ(suggestions().size(), 2) << "the first is still there, taken";
        EXPECT_EQ(reopen(suggestions()[0]), "");
        EXPECT_EQ(text(), sent_text + "\n");
        for (auto const& one : suggestions())
            EXPECT_EQ(leave(one), "");
        EXPECT_EQ(refusal(finish()), "");
        EXPECT_EQ(text(), sent_text + "\n");
        run("rm -rf passes review .git");
    }
}

// Two lines about the oven vanish from the end, and one appears between the halves of the split
// paragraph. One of the two is therefore the source of the new one and belongs to the card of the
// split, and the other remains a plain cut. Counting both as moved, or neither, would give other
// cards.
TEST_F(SavedOften, ARefrainThatIsCutInSeveralPlacesMovesFromOneOfThem)
{
    std::string const heat = "Heat the oven to two hundred degrees.", rain = "It rained all day on the hills behind the town.";
    std::string const road = "The road was long and wet, and nobody walked on it.", boat = "By noon the boat was gone, and so was he.";
    std::string const sea = "Behind it lay the sea, and it was calm.\n\nNobody else was about.";
    send_one(rain + " " + road + "\n\n" + sea + "\n\n" + heat + "\n\n" + boat + "\n\n" + heat + "\n");
    save(rain + "\n\n" + heat + "\n\n" + road + "\n\n" + sea + "\n\n" + boat);
    EXPECT_THAT(changes(), ElementsAre(rain + " " + road + "\n" + heat + " → " + rain + "\n" + heat + "\n" + road, heat + " → "));
}

// One copy swaps the road and the short line, which can be read as a move of either. The other
// copy cuts the short line. Both wishes can be met if the road is what moves, and the road, once,
// and no short line between is what the book must have.
TEST_F(SavedOften, AParagraphMovesPastAShortLineThatTheOtherEditorCuts)
{
    std::string const rain = "It rained all day on the hills.\n\n", road = "The road was long and wet.\n\n", who = "“Who?”\n\n", sea = "Behind it lay the sea.\n";
    struct {
        std::string sent, copy;
    } const cases[] = { { rain + road + who + sea, rain + who + road + sea }, { rain + who + road + sea, rain + road + who + sea } };
    // With the same short line at the head of the chapter, that one must survive, though it reads
    // just like the one that is cut.
    for (std::string const& first : { std::string(), who }) { // perhaps another one
        for (auto const& [sent_text, copy] : cases) {
            write_book({ { storm, "# One\n\n" + first + sent_text } });
            send("copyedit", "Mara");
            send("proofread", "Jon");
            bring_in(retyped("# One\n\n" + first + copy), "copyedit");
            bring_in(retyped("# One\n\n" + first + rain + road + sea), "proofread");
            take_all();
            EXPECT_EQ(text(), first + rain + road + sea);
            run("rm -rf passes review .git manuscript");
        }
    }
}

// The author has carried the line about cooling from One to Three, in front of the other oven
// line. It stands beside the same words as before, but those are another paragraph, and Two has a
// third line like it. The editor's cut in One must find none of them and stay without a place.
TEST_F(SavedOften, AShortLineBesideARefrainIsNotTheOneThatStoodBesideAnother)
{
    std::string const heat = "Heat the oven to two hundred degrees.\n\n", cool = "“Let it cool.”\n\n", rain = "It rained all day on the hills.\n\n";
    std::string const road = "The road was long and wet.\n\n", sea = "Behind it lay the sea.\n\n", two = "# Two\n\n" + road + cool + sea;
    send_one(rain + heat + cool + two + "# Three\n\nBy noon he was gone.\n\n" + heat);
    book.write(storm, "# One\n\n" + rain + heat + two + "# Three\n\nBy noon he was gone.\n\n" + cool + heat);
    save(rain + heat + two + "# Three\n\nBy noon he was gone.\n\n" + heat);
    EXPECT_EQ(suggestions().at(0)["anchored"], false) << suggestions();
}

// The two lines differ in one name, as do the places where they stand. With a long paragraph this
// might be a move with another word; with so short a line, Anna's is cut and Ben's is new, on two
// cards.
TEST_F(SavedOften, AShortLineWithAnotherNameIsAnotherLine)
{
    std::string const anna = "“I do not think so,” said Anna.", ben = "“I do not think so,” said Ben.", road = "The road was long and wet.", sea = "Behind it lay the sea.";
    send_one(anna + "\n\n" + road + "\n\n" + sea + "\n");
    save(road + "\n\n" + ben + "\n\n" + sea);
    EXPECT_THAT(changes(), ElementsAre(anna + " → ", " → " + ben));
}

// The editor cuts the sea, and the author has meanwhile put it at the end of the road's paragraph.
// That the sea no longer stands as a paragraph of its own must not pass for the cut being done:
// the card stays open and shows the joined paragraph.
TEST_F(SavedOften, WhatTheAuthorJoinedToAnotherParagraphIsNotCut)
{
    std::string const rain = "It rained all day on the hills.", road = "The road was long and very wet.", sea = "Behind it lay the sea, and it was calm.", lamps = "He counted the lamps along the quay.";
    send_one(rain + "\n\n" + road + "\n\n" + sea + "\n\n" + lamps + "\n");
    save(rain + "\n\n" + road + "\n\n" + lamps);
    book.write(storm, "# One\n\n" + rain + "\n\n" + road + " " + sea + "\n\n" + lamps + "\n");
    auto const card = suggestions().at(0);
    EXPECT_EQ(card["state"], "open") << card;
    EXPECT_EQ(card["mine"], road + " " + sea);
}

// The copy loses the second of three equal lines and has the third behind the new chapter. After
// the chapter has been refused, that third line is simply one of the first chapter's again, and it
// must not be taken for another cut or make the two cards change.
TEST_F(SavedOften, AShortLineStaysWithTheOthersWhoseNewChapterIsNotWanted)
{
    std::string const rain = "It rained all day on the hills behind the town.\n\n", road = "The road was long and wet, and nobody walked on it.\n\n";
    std::string const what = "“What?”\n\n", sea = "Behind it lay the sea, and it was calm at last.\n\n";
    std::string const later = "# Later\n\nHere is a chapter that nobody had ever asked her for.\n\n1. It is much longer\n2. than all that stood here before.\n\n";
    send_one(what + rain + what + road + what + sea);
    save(what + rain + road + later + what + sea);
    EXPECT_EQ(leave(find("Later")), "");
    EXPECT_EQ(leave(suggestions().at(0)), "") << "the first of them is cut";
    EXPECT_THAT(changes(), ElementsAre("“What?” → ", " → Later"));
}

// One editor puts a new chapter before the second short line and another after it, and the other
// editor rewords that line. The reworded line must be found inside Later, while its double at the
// head of the chapter stays untouched.
TEST_F(SavedOften, AShortLineGoesWithTheNewChapterThatIsPutAroundIt)
{
    std::string const rain = "It rained all day on the hills behind the town.\n\n", road = "The road was long and wet, and nobody walked on it.\n\n";
    std::string const what = "“What?”\n\n", sea = "Behind it lay the sea, and it was calm at last.\n";
    write_book({ { storm, "# One\n\n" + what + rain + what + road + sea } });
    send("copyedit", "Mara");
    send("proofread", "Jon");
    bring_in(retyped("# One\n\n" + what + rain + "# Later\n\nMara wrote this.\n\n" + what + "# Last\n\nMara wrote this, too.\n\n" + road + sea), "copyedit");
    bring_in(retyped("# One\n\n" + what + rain + "“What now?”\n\n" + road + sea), "proofread");
    take_all();
    for (auto const* pass : { "copyedit", "proofread" })
        EXPECT_EQ(refusal(finish(Json::object(), pass)), "");
    EXPECT_EQ(text(), what + rain + "# Later\n\nMara wrote this.\n\n“What now?”\n\n# Last\n\nMara wrote this, too.\n\n" + road + sea);
}

// The copy has three lines saying no where two went out, and one of them stands between the new
// chapter's own sentences. It belongs to the card of that chapter, so no card of its own may
// appear for it. The order of the two cards is left open.
TEST_F(SavedOften, ANewChapterBetweenTwoPartsOfAnotherIsOneCardWhateverIsSaidInIt)
{
    std::string const rain = "It rained all day on the hills behind the town.\n\n", road = "The road was long and wet, and nobody walked on it.\n\n";
    std::string const no = "“No.”\n\n", sea = "Behind it lay the sea, and it was calm at last.\n";
    send_one(rain + no + road + no + sea);
    bring_in(retyped("# One\n\n" + rain + no + road + "# Later\n\nMara wrote this.\n\n" + no + "And this.\n\n# Last\n\n" + no + sea));
    EXPECT_THAT(changes(), testing::UnorderedElementsAre(" → Later", " → Last"));
}

// What stands behind it belongs to the new chapter, with all that the other editor has done there.
TEST_F(SavedOften, OneEditorMayPutAChapterWhereTheOtherCorrects)
{
    auto const waited = [](std::string const& who, std::string const& season = "winter") { return who + " had waited all the " + season + " for a letter from the harbour."; };
    Texts const sent_texts = { waited("Anna"), waited("Ben"), waited("Clara"), waited("Dora"), waited("Emil") };
    Texts const new_texts = { "# Later", "Here is a chapter that nobody had ever asked her for.", "It is much longer than all that stood here before, as such chapters are.",
        "There is more in it about the ships and their captains, and about the women who never wrote.", "Then it was over." };
    std::string const end = "\n\n# Two\n\nThe end came soon.\n";
    struct {
        std::string why;
        Texts jon; // his copy
        Texts rest; // what the new chapter has behind its own text
    } const cases[] = {
        { "rewords", { waited("Anna"), waited("Ben"), waited("Clara"), waited("Dora", "summer"), waited("Emil") }, { waited("Clara"), waited("Dora", "summer"), waited("Emil") } },
        { "adds", { waited("Anna"), waited("Ben"), waited("Clara"), "None came.", waited("Dora"), waited("Emil") }, { waited("Clara"), "None came.", waited("Dora"), waited("Emil") } },
        { "cuts", { waited("Anna"), waited("Ben"), waited("Clara"), waited("Emil") }, { waited("Clara"), waited("Emil") } },
        { "moves", { waited("Anna"), waited("Ben"), waited("Clara"), waited("Emil"), waited("Dora") }, { waited("Clara"), waited("Emil"), waited("Dora") } },
        { "puts one there, too", { waited("Anna"), waited("Ben"), waited("Clara"), "# Last", "A letter came.", waited("Dora"), waited("Emil") },
            { waited("Clara"), "# Last", "A letter came.", waited("Dora"), waited("Emil") } },
    };
    // The cards of both editors are taken in the order of the list and then in reverse, so the new
    // chapter goes in once before and once after the corrections to the text behind it. The book
    // must come out the same.
    for (auto const is_first : { true, false }) {
        for (auto const& [why, jon, rest] : cases) {
            write_book({ { storm, "# One\n\n" + join(sent_texts, "\n\n") + "\n" }, { morning, "# Two\n\nThe end came soon.\n" } });
            send("copyedit", "Mara");
            send("proofread", "Jon");
            auto mara = sent_texts;
            // The new chapter goes in behind Ben, so Clara, Dora and Emil come to stand under its
            // heading. In the table, rest is therefore the other editor's text without its first
            // two paragraphs.
            mara.insert(mara.begin() + 2, new_texts.begin(), new_texts.end());
            bring_in(retyped("# One\n\n" + join(mara, "\n\n") + end), "copyedit");
            bring_in(retyped("# One\n\n" + join(jon, "\n\n") + end), "proofread");
            auto cards = suggestions();
            if (!is_first)
                std::ranges::reverse(cards);
            // The cards were read before the first was taken, so each must still be known after
            // others have changed the text around it.
            for (auto const& card : cards)
                EXPECT_EQ(take(card), "") << why << card;
            for (auto const* pass : { "copyedit", "proofread" })
                EXPECT_EQ(refusal(finish(Json::object(), pass)), "") << why;
            auto all = Texts { "# One", waited("Anna"), waited("Ben") };
            all.insert(all.end(), new_texts.begin(), new_texts.end());
            all.insert(all.end(), rest.begin(), rest.end());
            EXPECT_EQ(read(storm), join(all, "\n\n") + "\n") << why;
            run("rm -rf passes review .git manuscript");
        }
    }
}

// Taking the first copy puts a heading into the midst of One, and from then on the rest of One
// stands under Later. The second copy then moves, cuts or renames that chapter, and the rest has
// to go along or come home to One.
TEST_F(SavedOften, AChapterThatWasTakenInTheMidstOfAnotherCanMoveAndLeave)
{
    std::string const one = "# One\n\nIt rained all day on the hills.\n\nThe road was long and wet.\n\n", rest = "Behind it lay the sea, and it was calm.\n\n", two = "# Two\n\nThe end came soon.\n\n";
    std::string const later = "# Later\n\nHere is a chapter that nobody had ever asked her for.\n\nIt is much longer than all that stood here before.\n\n";
    struct {
        std::string why, copy, book;
    } const cases[] = {
        { "to the front, which is no correction of the text", later + rest + one + two, one + later + rest + two },
        { "to the end", one + two + later + rest, one + two + later + rest },
        { "out again", one + rest + two, one + rest + two },
        { "with another title", one + "# Much Later" + later.substr(7) + rest + two, one + "# Much Later" + later.substr(7) + rest + two },
    };
    for (auto const& [why, copy, expected] : cases) {
        write_book({ { storm, one + rest }, { morning, two } });
        send();
        for (auto const& saved : { one + later + rest + two, copy }) {
            bring_in(retyped(saved), "", "same");
            take_all();
        }
        EXPECT_EQ(refusal(finish()), "") << why;
        EXPECT_EQ(run("cat manuscript/* | grep ."), replace_all(expected, "\n\n", "\n")) << why;
        run("rm -rf passes review .git manuscript");
    }
}

// Two paragraphs leave the middle of Two and come back under a new heading before One. They must
// stand there once, and Two must close up over the gap. The shell lists the files by name, so the
// output also shows that the prologue comes first.
TEST_F(SavedOften, ASceneCanBecomeThePrologue)
{
    std::string const one = "# One\n\nIt rained all day on the hills.\n\n", two = "# Two\n\nThe road was long and wet.\n\n";
    std::string const scene = "Behind it lay the sea, and it was calm.\n\nA lamp burned in the empty school.\n\n", end = "Then they went home.\n";
    write_book({ { storm, one }, { morning, two + scene + end } });
    send();
    bring_in(retyped("# Prologue\n\n" + scene + one + two + end));
    take_all();
    EXPECT_EQ(refusal(finish()), "");
    EXPECT_EQ(run("cat manuscript/* | grep ."), replace_all("# Prologue\n\n" + scene + one + two + end, "\n\n", "\n"));
}

// Three cuts that all read the same can be told apart only by the line they follow. An answer must
// therefore cling to its place, even while a newer copy adds an equal cut before or between those
// already answered.
TEST_F(SavedOften, EqualLinesAreAnsweredEachForItself)
{
    auto const with = [](std::string const& first, std::string const& second, std::string const& third) {
        return "Will you come?\n\n" + first + "Are you sure?\n\n" + second + "Quite sure?\n\n" + third + "So they went.";
    };
    std::string const yes = "Yes.\n\n";
    send_one(with(yes, yes, yes) + "\n");
    auto const states = [&] {
        std::string states;
        for (auto const& one : suggestions())
            states += one.value("follows", "") + one.value("state", "") + " ";
        return states;
    };
    save(with(yes, yes, ""));
    EXPECT_EQ(leave(suggestions()[0]), "");
    save(with("", yes, ""));
    EXPECT_EQ(states(), "Will you come?open Quite sure?left ");
    EXPECT_EQ(take(suggestions()[0]), "");
    save(with("", "", ""));
    // The first was taken and the last was left before this copy came, and the one in the middle
    // is new. Had the answers been counted off in order, the middle one would have got the answer
    // of the last.
    EXPECT_EQ(states(), "Will you come?took Are you sure?open Quite sure?left ");
    EXPECT_EQ(take(suggestions()[1]), "");
    EXPECT_EQ(reopen(suggestions()[0]), "");
    EXPECT_EQ(states(), "Will you come?open Are you sure?took Quite sure?left ");
    EXPECT_EQ(text(), with(yes, "", yes) + "\n");
}

// The copy belongs to both lines of work, but what was taken belongs to one. The pear was taken in
// the other line only, so the same second copy is shown there as a change from the pear, and in
// the main line as a change from the apple.
TEST_F(SavedOften, EachLineOfWorkHasItsOwnAnswers)
{
    std::string const at_first = "She rose, and she ate an apple.", first = "She rose, and she ate a pear.", second = "She rose late, and she ate a pear.";
    send_one(at_first + "\n");
    save(first);
    ASSERT_EQ(start("other"), "");
    take_all();
    record();
    ASSERT_EQ(go("main"), "");
    save(second);
    EXPECT_THAT(changes(), ElementsAre(at_first + " → " + second));
    record();
    ASSERT_EQ(go("other"), "");
    EXPECT_THAT(changes(), ElementsAre(first + " → " + second));
    take_all();
    EXPECT_EQ(text(), second + "\n");
}

// The author moved the sea up in front of the first short line. In the text that went out, the sea
// stood before the last one, so the line before is a false guide here. The road behind it shows
// that this is the first, and that one is reworded.
TEST_F(SavedOften, AnEqualLineIsFoundBehindAParagraphThatMoved)
{
    std::string const rain = "It rained all day on the hills.\n\n", road = "The road was long and wet.\n\nNobody came.\n\n", sea = "Behind it lay the sea.\n\n";
    std::string const what = "“What?”\n\n", what_now = "“What now?”\n\n", end = what + "By noon the boat was gone.\n";
    send_one(rain + what + road + sea + end);
    save(rain + what_now + road + sea + end);
    book.write(storm, "# One\n\n" + rain + sea + what + road + end);
    take_all();
    EXPECT_EQ(text(), rain + sea + what_now + road + end);
}

// One of two equal lines is gone. The line that is left stands between the question and the
// weather, so the second was cut, even though the weather was reworded in the same copy. Only the
// cut is taken, and the day stays.
TEST_F(SavedOften, OfEqualLinesTheOneBetweenItsNeighboursIsCut)
{
    auto const with = [](std::string const& first, std::string const& second, std::string const& weather) {
        return "Will you come with us?\n\n" + first + "It rained all " + weather + " on the hills.\n\n" + second + "So they went.";
    };
    send_one(with("No.\n\n", "No.\n\n", "day") + "\n");
    save(with("No.\n\n", "", "night"));
    EXPECT_THAT(changes(), ElementsAre("It rained all day on the hills. → It rained all night on the hills.", "No. → "));
    EXPECT_EQ(take(suggestions()[1]), "");
    EXPECT_EQ(text(), with("No.\n\n", "", "day") + "\n");
}

// The second short line has lost both neighbours: the boy was moved away from before it and the
// road behind it was reworded. It must still be found and cut, and the first, which has the same
// words, must stay.
TEST_F(SavedOften, AShortLineIsFoundThoughAllAroundItWasMovedOrReworded)
{
    std::string const rain = "It rained all day on the hills.\n\n", boy = "Nobody went out but the boy with the dog.\n\n", no = "“No.”\n\n";
    std::string const road = "The road was long and very wet.\n\n", sea = "Behind it lay the sea.\n";
    send_one(no + rain + boy + no + road + sea);
    save(no + rain + boy + road + sea);
    book.write(storm, "# One\n\n" + no + "It snowed all day on the hills.\n\n" + no + "The road was long and very dry.\n\n" + boy + sea);
    take_all();
    EXPECT_EQ(text(), no + "It snowed all day on the hills.\n\nThe road was long and very dry.\n\n" + boy + sea);
}

// The author has already cut the first line and written an equal one further down, before the sea.
// The cut is done, and taking the cards must not go looking for another line with the same words,
// so the text stays as the author left it.
TEST_F(SavedOften, AnEqualLineThatTheAuthorWroteElsewhereIsNotCut)
{
    std::string const rain = "It rained all day on the hills.\n\n", boy = "Nobody went out but the boy with the dog.\n\n", no = "“No.”\n\n";
    std::string const road = "The road was long and very wet.\n\n", sea = "Behind it lay the sea.\n";
    send_one(no + rain + no + boy + road + sea);
    save(rain + no + boy + road + sea);
    book.write(storm, "# One\n\n" + rain + no + boy + road + no + sea);
    take_all();
    EXPECT_EQ(text(), rain + no + boy + road + no + sea);
}

// The two paragraphs change places, one is then joined to the first line, and at last a sentence
// is added, while the author rewords the question. Old answers and new cards meet in the same few
// paragraphs. Answers to take are not looked at here; what counts is that each paragraph stands
// once, with the author's snow.
TEST_F(SavedOften, WhatWasTakenAsTwoChangesAndRewordedSinceStandsOnce)
{
    std::string const what = "“What?”", how = "“How do you know that you were out in the rain?”", dear = "“My dear friend,” said I.";
    std::string const sea = "\n\nBehind it lay the sea.\n";
    send_one(what + "\n\n" + how + "\n\n" + dear + sea);
    save(what + "\n\n" + dear + "\n\n" + how + sea);
    take_all();
    save(what + " " + dear + "\n\n" + how + sea);
    take_all();
    save(what + " " + dear + "\n\n" + how + "\n\nSo I told him." + sea);
    book.write(storm, "# One\n\n" + what + " " + dear + "\n\n“How do you know that you were out in the snow?”" + sea);
    for (auto const& one : suggestions())
        take(one);
    EXPECT_EQ(text(), what + " " + dear + "\n\n“How do you know that you were out in the snow?”\n\nSo I told him." + sea);
}

// Its record knows neither who signed the copies nor which comments stand in them, and counts equal changes in their order.
TEST_F(SavedOften, APassThatAnEarlierProgramBeganCanBeFinished)
{
    std::string const road = "The road was long and wet.", dry = "The road was long and dry.", sea = "Behind it lay the sea.";
    std::string const no = "No.\n\n", late = "It was late.\n\n", later = "It was very late.\n\n";
    send_one(late + no + sea + "\n\n" + no + road + "\n");
    save(later + no + sea + "\n\n" + dry);
    // Both values come from the pass that was just begun, so the record written below fits this
    // repository and this document. The line end of the first is removed because it goes between
    // quotes in the record.
    auto const tip = run("git rev-parse review/copyedit | tr -d '\\n'"), document = get("/api/passes")["passes"][0].value("document", "");
    book.write("passes/copyedit.toml",
        "name = \"copyedit\"\neditor = \"Mara\"\nabout = \"\"\ndocument = \"" + document
            + "\"\nsent_at = \"2025-03-04T09:05:07Z\"\nread_in = \"2025-03-05T09:05:07Z\"\nbase = \"\"\nhead = \"\"\ntaken = 0\nleft = 0\n"
              "draft = \"main\"\nanswers_to = \""
            + tip + "\"\ncovered = [\"01-storm.md\"]\n\n[decisions]\n203521ccf22f2ac3 = false\n\n"
                    "[[queries]]\nid = \"0123456789abcdef\"\nauthor = \"Mara\"\nraised = \"2025-03-05T08:00:00Z\"\nchapter = \"One\"\nabout = \"road\"\n"
                    "passage = \"The road was long and dry.\"\ntext = \"Which?\"\nanswered = \"\"\nsent = false\ndismissed = false\n\n"
                    "[[queries.messages]]\nwho = \"Mara\"\nmine = false\nat = \"2025-03-05T08:00:00Z\"\ntext = \"Which?\"\nsent = true\n");
    EXPECT_THAT(changes(), ElementsAre("It was late. → It was very late.", "No. → ", road + " → " + dry));
    // The record holds a single decision, which is false, and it has to show on the first card as
    // left. The same card must keep that answer after the next copy, which changes only the road.
    EXPECT_EQ(suggestions()[0]["state"], "left");
    EXPECT_EQ(take(suggestions()[2]), "");
    save(later + no + sea + "\n\nThe road was long and very dry.");
    EXPECT_EQ(suggestions()[0]["state"], "left");
    // This takes the card that was left as well, as the very late in the final text shows.
    take_all();
    EXPECT_EQ(get("/api/suggestions")["questions"].size(), 1);
    EXPECT_EQ(refusal(finish()), "");
    EXPECT_EQ(text(), later + no + sea + "\n\nThe road was long and very dry.\n");
}

// It showed a paragraph that was parted, or joined, as two changes.
TEST_F(SavedOften, WhatAnEarlierProgramTookByHalvesCanBeTakenWhole)
{
    std::string const rain = "It rained all day on the hills.", boy = "Nobody went out but the boy with the dog.", road = "The road was long and very wet.";
    auto const parted = rain + "\n\n" + boy, joined = rain + " " + boy;
    struct Case {
        std::string sent, copy, taken_by_halves, before, after; // the half that was taken
    };
    // Here before and after name the change that was taken, and taken_by_halves is the book it led
    // to. In the first case the joined paragraph had become the rain and the boy had not yet been
    // added, so half a paragraph is missing. In the second the boy was added while the joined
    // paragraph still had him, so he stands twice.
    Case const cases[] = {
        { joined, parted, rain, joined, rain },
        { joined, parted, joined + "\n\n" + boy, "", boy },
        { parted, joined, joined + "\n\n" + boy, rain, joined },
        { parted, joined, rain, boy, "" },
    };
    for (auto const& [sent_text, copy, half, before, after] : cases) {
        send_one(sent_text + "\n\n" + road + "\n");
        save(copy + "\n\n" + road);
        book.write(storm, "# One\n\n" + half + "\n\n" + road + "\n");
        // The half is marked as taken under the id of the old change, which is worked out from the
        // chapter, the before and the after.
        post("/api/pass/decide", { { "pass", "copyedit" }, { "ids", Json::array({ pass::id_of({ "One", before, after }) }) } });
        // The book holds neither what was sent nor what the editor wants, so the pass may not be
        // finished until the whole change is taken.
        EXPECT_EQ(get("/api/review/plan")["can_finish"], false) << half;
        take_all();
        EXPECT_EQ(text(), copy + "\n\n" + road + "\n");
        post("/api/review/give-up", { { "pass", "copyedit" } });
    }
}

// The author's words would stand beside the editor's, or what they had cut would come back.
TEST_F(SavedOften, AJoinedOrPartedParagraphIsNotTakenOverTheAuthorsOwnWords)
{
    std::string const rain = "It rained all day on the hills.", boy = "Nobody went out but the boy with the dog.", girl = "Nobody went out but the girl with the dog.";
    std::string const road = "The road was long and very wet.", dry = "The road was long and very dry.";
    auto const parted = rain + "\n\n" + boy, joined = rain + " " + boy;
    struct Case {
        std::string why, sent, copy, mine;
    };
    Case const cases[] = {
        { "joined, and the second reworded", parted, joined, rain + "\n\n" + girl },
        { "joined, and the second cut", parted, joined, rain },
        { "parted by both, and the second half reworded", joined, parted, rain + "\n\n" + girl },
    };
    for (auto const& [why, sent_text, copy, mine] : cases) {
        send_one(sent_text + "\n\n" + road + "\n");
        save(copy + "\n\n" + dry);
        auto const own = mine + "\n\n" + road + "\n";
        book.write(storm, "# One\n\n" + own);
        // The card of the joined or parted paragraph must be refused with a reason, and the
        // refusal must leave the file as it was, since a joining put in by halves would double or
        // lose words. The road is passed over, because its change meets nothing of the author's.
        for (auto const& one : suggestions()) {
            if (one.value("before", "") != road) {
                EXPECT_NE(take(one), "") << why << one;
            }
        }
        EXPECT_EQ(text(), own) << why;
        // A refusal of the one card must not block the others: the road can still be corrected,
        // and the author's paragraphs stay as they are beside it.
        take(find("very wet"));
        EXPECT_EQ(text(), mine + "\n\n" + dry + "\n") << why;
        post("/api/review/give-up", { { "pass", "copyedit" } });
        run("rm -r passes .git");
    }
}

// The same comments stand in each later copy, while the paragraph they hang on is reworded again
// and again. They must be recognised as the questions already asked, and the answer given to the
// first must stay with it.
TEST_F(SavedOften, AQuestionIsAskedOnce)
{
    send_one("It rained all day on the hills.\n\nThe road was long.\n");
    auto const first = saved_by_libreoffice(R"([{ "do": "comment", "at": "rained", "text": "All day?" },
        { "do": "comment", "at": "road", "text": "All day?" }])");
    EXPECT_EQ(bring_in(first)["asked"], 2);
    auto const question = get("/api/suggestions")["questions"][0];
    post("/api/pass/answer", { { "pass", "copyedit" }, { "id", question["id"] }, { "answer", "Yes." } });

    // The second copy is made from the first and the third from the second, so both still carry
    // the two comments, and the paragraph with the rain moves a step further from what was sent
    // each time.
    auto const second = saved_by_libreoffice(R"([{ "do": "replace", "at": "rained", "old": "hills", "new": "moor" }])", first);
    auto const third = saved_by_libreoffice(R"([{ "do": "replace", "at": "rained", "old": "It", "new": "Then it" }])", second);
    for (auto const& copy : { second, third }) {
        // One of the two questions has its answer by now, so the count falls from two to one,
        // though both stay in the list. The first keeps its id and its two messages, the question
        // and the answer.
        EXPECT_EQ(bring_in(copy)["asked"], 1);
        auto const questions = get("/api/suggestions")["questions"];
        ASSERT_EQ(questions.size(), 2);
        EXPECT_EQ(questions[0]["id"], question["id"]);
        EXPECT_EQ(questions[0]["messages"].size(), 2);
    }
}

}
}
