// An editor who saves the same copy again and again, while the author answers and writes on.
#include "tests/server/review/book_with_editor.hpp"

#include <set>

namespace folvane::gui::server {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class SavedOften : public BookWithEditor {
protected:
    void send_one(std::string const& text)
    {
        write_book({ { storm, "# One\n\n" + text } });
        send();
    }
    void save(std::string const& copy) const { bring_in(retyped("# One\n\n" + copy)); }

    Json find(std::string_view words) const
    {
        auto const all = suggestions();
        auto const found = std::ranges::find_if(all, [&](Json const& one) {
            return (one.value("before", "") + one.value("after", "")).contains(words);
        });
        EXPECT_NE(found, all.end()) << words << " in " << all;
        return found == all.end() ? Json::object() : *found;
    }
    std::string text() const { return read(storm).substr(7); }
};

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
            ASSERT_EQ(changes(), expected) << why;
            std::set<std::string> words;
            if (taken < expected.size()) {
                EXPECT_EQ(take(suggestions()[taken]), "");
            }
            for (auto const word : words_of(std::string_view(read(storm))))
                EXPECT_TRUE(words.insert(std::string(word)).second || word.size() < 5) << why << taken << read(storm);
            take_all();
            EXPECT_EQ(text(), copy + "\n") << why;
            for (auto const& one : suggestions())
                EXPECT_EQ(reopen(one), "");
            EXPECT_EQ(text(), sent_text + "\n") << why;
            post("/api/review/give-up", { { "pass", "copyedit" } });
        }
    }
}

TEST_F(SavedOften, WhatWasTakenStaysAnswered)
{
    std::string const a = "Anna woke early, as she always did.", b = "It rained all day on the hills.", c = "She rose, and she ate an apple.";
    send_one(a + "\n\n" + b + "\n\n" + c + "\n");
    save(a + "\n\nMuch later the sun came out.\n\n" + "She rose, and she ate a pear.");
    EXPECT_EQ(take(find("rained")), "");
    EXPECT_EQ(take(find("Much later")), "");
    EXPECT_EQ(take(find("apple")), "");

    save(a + "\n\nMuch later the sun came out.\n\n" + "She rose slowly, and she ate a pear.");
    EXPECT_THAT(changes(), ElementsAre(b + " → ", " → Much later the sun came out.", "She rose, and she ate a pear. → She rose slowly, and she ate a pear."));
    EXPECT_EQ(suggestions()[0]["state"], "took");
    EXPECT_EQ(suggestions()[2]["state"], "open");
    EXPECT_EQ(reopen(suggestions()[0]), "");
    EXPECT_EQ(text(), a + "\n\n" + b + "\n\nMuch later the sun came out.\n\nShe rose, and she ate a pear.\n");
    take_all();
    EXPECT_EQ(text(), a + "\n\nMuch later the sun came out.\n\nShe rose slowly, and she ate a pear.\n");
    EXPECT_EQ(refusal(finish()), "");
}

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

TEST_F(SavedOften, TheAuthorsOwnWordsWinAndTheOthersAreNamed)
{
    send_one("It rained all day on the hills.\n\nThe end.\n");
    save("It rained all day on the moor.\n\nThe end.");
    take_all();
    book.write(storm, "# One\n\nIt poured all day on the moor.\n\nThe end.\n");
    save("It rained all night on the moor.\n\nThe end.");
    auto const card = suggestions()[0];
    EXPECT_EQ(card["anchored"], false);
    EXPECT_EQ(card["mine"], "It poured all day on the moor.");
    EXPECT_EQ(card["after"], "It rained all night on the moor.");
    auto const plan = get("/api/review/plan");
    EXPECT_EQ(plan["can_finish"], true);
    EXPECT_EQ(plan["plan"]["adrift"][0]["after"], card["after"]);
    EXPECT_EQ(refusal(finish()), "");
    EXPECT_EQ(text(), "It poured all day on the moor.\n\nThe end.\n");
}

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

TEST_F(SavedOften, AQuestionIsAskedOnce)
{
    send_one("It rained all day on the hills.\n\nThe road was long.\n");
    auto const first = saved_by_libreoffice(R"([{ "do": "comment", "at": "rained", "text": "All day?" },
        { "do": "comment", "at": "road", "text": "All day?" }])");
    EXPECT_EQ(bring_in(first)["asked"], 2);
    auto const question = get("/api/suggestions")["questions"][0];
    post("/api/pass/answer", { { "pass", "copyedit" }, { "id", question["id"] }, { "answer", "Yes." } });

    auto const second = saved_by_libreoffice(R"([{ "do": "replace", "at": "rained", "old": "hills", "new": "moor" }])", first);
    auto const third = saved_by_libreoffice(R"([{ "do": "replace", "at": "rained", "old": "It", "new": "Then it" }])", second);
    for (auto const& copy : { second, third }) {
        EXPECT_EQ(bring_in(copy)["asked"], 1);
        auto const questions = get("/api/suggestions")["questions"];
        ASSERT_EQ(questions.size(), 2);
        EXPECT_EQ(questions[0]["id"], question["id"]);
        EXPECT_EQ(questions[0]["messages"].size(), 2);
    }
}

}
}
