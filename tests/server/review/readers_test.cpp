// Several people read the same book: each with a pass of their own, or all of them one document.
#include "tests/server/review/book_with_editor.hpp"

namespace folvane::gui::server {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class Readers : public BookWithEditor {
protected:
    // With tracked changes: "It was {late|early}."
    static std::string copy_by(std::string const& who, Texts const& paragraphs)
    {
        auto body = word::heading("One");
        auto changes = 0;
        auto const tracked = [&](std::string const& tag, std::string const& text) {
            return word::element(tag + " w:id='" + std::to_string(++changes) + "' w:author='" + who + "'", word::run(text));
        };
        for (auto const& paragraph : paragraphs) {
            std::string runs;
            for (auto const piece : split(std::string_view(paragraph), "{")) {
                auto const middle = piece.find('|'), end = piece.find('}');
                if (end == piece.npos) {
                    runs += word::run(std::string(piece));
                    continue;
                }
                runs += tracked("w:del", std::string(piece.substr(0, middle))) + tracked("w:ins", std::string(piece.substr(middle + 1, end - middle - 1)));
                runs += word::run(std::string(piece.substr(end + 1)));
            }
            body += word::paragraph(runs);
        }
        return word::document(body);
    }
    void send_one(Texts const& paragraphs, std::string const& name = "copyedit")
    {
        write_book({ { storm, "# One\n\n" + join(paragraphs, "\n\n") + "\n" } });
        send(name);
    }
    Texts cards() const
    {
        Texts cards;
        for (auto const& one : suggestions())
            cards.push_back(one.value("editor", "") + ": " + one.value("before", "") + " → " + one.value("after", "") + " (" + one.value("state", "") + ")");
        return cards;
    }
    std::string text() const { return read(storm).substr(7); }

    std::string const rain = "It rained all day on the hills.", road = "The road was long and very wet.", sea = "Behind it lay the sea, and it was calm.";
    std::string const night = "It rained all night on the hills.", dry = "The road was long and very dry.", rough = "Behind it lay the sea, and it was rough.";
};

TEST_F(Readers, TheSecondCopyOfOneDocumentTakesNothingBack)
{
    send_one({ rain, road, sea });
    bring_in(copy_by("Anna", { "It rained all {day|night} on the hills.", road, "Behind it lay the sea, and it was {calm|rough}." }));
    EXPECT_EQ(take(suggestions()[0]), "");

    EXPECT_EQ(bring_in(copy_by("Ben", { rain, "The road was long and very {wet|dry}.", sea }), "copyedit")["pass"], "Ben");
    EXPECT_THAT(cards(), testing::UnorderedElementsAre("Anna: " + rain + " → " + night + " (took)", "Anna: " + sea + " → " + rough + " (open)", "Ben: " + road + " → " + dry + " (open)"));
    EXPECT_THAT(get("/api/history")["stages"].dump() + get("/api/passes").dump(), HasSubstr("Ben"));

    // Each goes on with their own, whichever pass the author names.
    EXPECT_EQ(bring_in(copy_by("Ben", { rain, "The road was long and very {wet|dry}, they say.", sea }), "copyedit")["pass"], "Ben");
    EXPECT_EQ(bring_in(copy_by("Anna", { "It rained all {day|night} on the hills.", road, "Behind it lay the sea, and it was {calm|wild}." }), "ben")["pass"], "copyedit");
    take_all();
    EXPECT_EQ(text(), night + "\n\nThe road was long and very dry, they say.\n\nBehind it lay the sea, and it was wild.\n");
    EXPECT_EQ(refusal(finish(Json::object(), "copyedit")), "");
    EXPECT_EQ(refusal(finish(Json::object(), "Ben")), "");
    EXPECT_EQ(text(), night + "\n\nThe road was long and very dry, they say.\n\nBehind it lay the sea, and it was wild.\n");
}

TEST_F(Readers, TheAuthorIsAskedWhoseAnUnsignedCopyIs)
{
    send_one({ rain, road, sea });
    bring_in(retyped("# One\n\n" + night + "\n\n" + road + "\n\n" + sea));
    take_all();
    auto const before = run("git status --short; git for-each-ref; ls review");
    auto const second = retyped("# One\n\n" + rain + "\n\n" + dry + "\n\n" + sea);
    auto const asked = try_to_bring_in(second);
    EXPECT_EQ(asked.value("doubt", Json()), parse_json(R"({ "lacks": 1, "older": false })").value()) << asked;
    EXPECT_EQ(run("git status --short; git for-each-ref; ls review"), before);

    EXPECT_EQ(bring_in(second, "", "another")["pass"], "Another reader");
    EXPECT_THAT(changes(), testing::UnorderedElementsAre(rain + " → " + night, road + " → " + dry));
    // It is known again: of these two readers only one can have it.
    EXPECT_EQ(bring_in(retyped("# One\n\n" + rain + "\n\n" + dry + "\n\n" + rough), "copyedit")["pass"], "Another reader");

    post("/api/review/give-up", { { "pass", "Another reader" } });
    EXPECT_EQ(bring_in(second, "", "same")["pass"], "copyedit");
    EXPECT_THAT(changes(), ElementsAre(night + " → " + rain, road + " → " + dry));
}

// Both copies come back under the name that the document had, and word processors sign alike for everybody who told them no name.
TEST_F(Readers, WhoSignsAlikeAndChangesSomethingElseMayBeSomebodyElse)
{
    for (std::string const name : { "Unknown Author", "Author", "Anna" }) {
        send_one({ rain, road, sea });
        bring_in(copy_by(name, { "It rained all {day|night} on the hills.", "The road was long and very {wet|dry}.", sea }));
        EXPECT_EQ(take(suggestions()[0]), "");
        auto const before = cards();
        auto const second = copy_by(name, { rain, road, "Behind it lay the sea, and it was {calm|rough}." });
        EXPECT_EQ(bring_in(second).value("doubt", Json()), parse_json(R"({ "lacks": 2, "older": false })").value()) << name;
        EXPECT_EQ(cards(), before) << name;
        EXPECT_EQ(bring_in(second, "", "another")["pass"], name);
        EXPECT_EQ(changes().size(), 3) << name;
        for (std::string const pass : { "copyedit", name.c_str() })
            EXPECT_EQ(refusal(post("/api/review/give-up", { { "pass", pass } })), "") << name;
    }
}

TEST_F(Readers, WhoMakesAllChangesOfAnotherOneIsStillSomebodyElse)
{
    send_one({ rain, road, sea });
    std::string const night_too = "It rained all {day|night} on the hills.", dry_too = "The road was long and very {wet|dry}.";
    bring_in(copy_by("Mara", { night_too, dry_too, sea }));
    EXPECT_EQ(bring_in(copy_by("Jon", { night_too, dry_too, "Behind it lay the sea, and it was {calm|rough}." }), "copyedit")["pass"], "Jon");
    bring_in(copy_by("Mara", { night_too, "The road was {long|steep} and very {wet|dry}.", sea }), "copyedit");
    EXPECT_THAT(cards(), testing::Contains("Jon: " + sea + " → " + rough + " (open)"));
}

TEST_F(Readers, AnOlderCopyIsNotTakenForTheNewest)
{
    send_one({ rain, road, sea });
    auto const as_it_went_out = document(), first = copy_by("Anna", { "It rained all {day|night} on the hills.", road, sea });
    bring_in(first);
    auto const second = copy_by("Anna", { "It rained all {day|night} on the hills.", "The road was long and very {wet|dry}.", "Behind it lay the sea, and it was {calm|wild}." });
    bring_in(second);
    bring_in(copy_by("Anna", { "It rained all {day|night} on the hills.", "The road was long and very {wet|dry}.", "Behind it lay the sea, and it was {calm|rough}." }));
    take_all();
    auto const expect_doubt = [&](std::string const& copy) {
        auto const versions = run("git for-each-ref; git status --short"), words = read(storm);
        auto const answer = try_to_bring_in(copy);
        EXPECT_EQ(answer.value("doubt", Json::object()).value("older", false), true) << answer;
        EXPECT_EQ(run("git for-each-ref; git status --short"), versions);
        EXPECT_EQ(read(storm), words);
    };
    for (auto const& copy : { as_it_went_out, first, second })
        expect_doubt(copy);
    EXPECT_EQ(get("/api/suggestions")["open"], 0);

    // One of an earlier round lacks what the author has written since.
    EXPECT_EQ(refusal(finish()), "");
    book.write(storm, read(storm) + "\nA ship came in at dawn.\n");
    send();
    expect_doubt(as_it_went_out);
    expect_doubt(first);
    EXPECT_EQ(bring_in(copy_by("Anna", { night, dry, rough, "A ship came in at {dawn|dusk}." }))["changed"], true);
    expect_doubt(first);
}

TEST_F(Readers, ADocumentOfAnEarlierRoundIsKnownHoweverMuchWasWrittenInIt)
{
    std::string const ship = "A ship came in at dawn.", tower = "Nobody saw it from the tower.", gull = "A gull sat on the gate and slept.";
    std::string const mill = "The mill stood still that week.", boat = "Two boats lay on the sand.";
    struct Case {
        std::string why;
        Texts copy;
        bool is_older;
    };
    Case const cases[] = {
        { "the old one, as it was", { rain, road, sea }, true },
        { "the old one, and more was written than the author wrote", { rain, gull, mill, road, sea, boat }, true },
        { "the old one, and she tracked what she wrote in the same place", { rain, road, "{|" + gull + "}", sea }, true },
        { "the new one", { rain, road, ship, tower, sea, gull }, false },
        { "there she struck out what the author wrote", { rain, gull, road, "{" + ship + "|}", "{" + tower + "|}", sea }, false },
        { "there she wrote something else in its place", { night, road, gull, sea }, false },
    };
    for (auto const& [why, copy, is_older] : cases) {
        run("rm -rf .git review passes");
        send_one({ rain, road, sea });
        bring_in(copy_by("Anna", { "It rained all {day|night} on the hills.", road, sea }));
        EXPECT_EQ(leave(suggestions()[0]), "");
        EXPECT_EQ(refusal(finish()), "");
        send_one({ rain, road, ship, tower, sea });
        auto const answer = try_to_bring_in(copy_by("Anna", copy));
        EXPECT_EQ(answer.value("doubt", Json::object()).value("older", false), is_older) << why << answer;
        if (is_older) { // once it has been said, she may go on
            bring_in(copy_by("Anna", copy), "", "same");
            EXPECT_FALSE(bring_in(copy_by("Anna", { rain, road, sea, "It was {a calm|another} day." })).contains("doubt")) << why;
        }
    }
}

TEST_F(Readers, ATextThatIsNoCopyIsOnlyReadIfTheAuthorSaysSo)
{
    std::string const gull = "A gull sat on the gate and slept.", mill = "The mill stood still that week.", fair = "Nobody went to the fair without a hat.";
    std::string const one = "# One\n\n" + join(Texts { rain, gull, road, mill, sea }, "\n\n") + "\n\n", two = "# Two\n\n" + join(Texts { fair, night, rough }, "\n\n") + "\n";
    struct Case {
        std::string why, text;
        bool is_copy;
    };
    Case const cases[] = {
        { "a letter that quotes a sentence", "Dear Anna,\n\nI have read your book with joy. You write:\n\n" + gull + "\n\nDo gulls sleep there? Yours, Mara", false },
        { "another book", "# One\n\nCall it a beginning, if you like; the horses had left before anybody woke.\n\n# Two\n\nThey came back in spring, all but the grey one.", false },
        { "a new chapter by itself", "# Winter\n\nSnow lay on the roofs until the end of March, and the baker gave up his shop.", false },
        { "one chapter", two, true },
        { "one chapter, and much that is new", two + "\n" + join(Texts(9, "Snow lay on the roofs until the end of March, and the baker gave up."), "\n\n"), true },
        { "all of it, with other words everywhere", "# One\n\nIt rained all week on the hills.\n\nA gull sat on the wall and slept.\n\nThe road was long and dry.\n\n" + mill + "\n\nBehind it lay the lake, and it was calm.\n\n" + two, true },
    };
    write_book({ { storm, one }, { "manuscript/02.md", two } });
    send();
    auto const before = run("git status --short; git for-each-ref; ls review");
    for (auto const& [why, text, is_copy] : cases) {
        auto const answer = try_to_bring_in(retyped(text));
        EXPECT_EQ(answer.value("doubt", Json::object()).contains("another_text"), !is_copy) << why << answer;
        if (!is_copy) {
            EXPECT_EQ(replace_all(run("git status --short; git for-each-ref; ls review"), "~retyped\n", ""), before) << why;
        }
    }
    EXPECT_EQ(bring_in(retyped(cases[2].text), "", "same")["changed"], true);
}

TEST_F(Readers, ACopyInTheReviewFolderIsAskedAboutToo)
{
    send_one({ rain, road, sea });
    std::filesystem::path const place = sent.value("path", "");
    auto const save = [&](std::string const& copy) {
        ASSERT_TRUE(files::write(place, copy));
        std::filesystem::last_write_time(place, std::filesystem::last_write_time(place) + std::chrono::seconds(5));
    };
    auto const catch_up = [&](Json const& body = Json::object()) { return post("/api/review/catch-up", body); };
    auto const as_it_went_out = document();
    save(copy_by("Anna", { "It rained all {day|night} on the hills.", road, sea }));
    EXPECT_EQ(catch_up()["read_in"][0]["pass"], "copyedit");
    save(as_it_went_out);
    for (auto time = 0; time < 2; ++time) // as long as nobody has answered
        EXPECT_THAT(json_text(catch_up()), HasSubstr(R"("older":true)"));
    catch_up({ { "pass", "copyedit" }, { "whose", "nobody" } });
    EXPECT_FALSE(catch_up().contains("doubts"));
    EXPECT_THAT(changes(), ElementsAre(rain + " → " + night));

    save(copy_by("Ben", { rain, "The road was long and very {wet|dry}.", sea }));
    EXPECT_EQ(catch_up()["read_in"][0]["pass"], "ben");
    EXPECT_THAT(catch_up()["read_in"], IsEmpty());
}

TEST_F(Readers, OneWhoSignsWithAnotherNameIsKnownByTheirChanges)
{
    send_one({ rain, road, sea });
    bring_in(copy_by("Mara Lind", { "It rained all {day|night} on the hills.", "The road was long and very {wet|dry}.", sea }));
    EXPECT_EQ(leave(suggestions()[0]), "");
    auto const next = copy_by("Author", { "It rained all {day|night} on the hills.", "The road was long and very {wet|dry}.", "Behind it lay the sea, and it was {calm|rough}." });
    EXPECT_EQ(bring_in(next)["pass"], "copyedit");
    EXPECT_THAT(cards(), ElementsAre("Mara Lind: " + rain + " → " + night + " (left)", "Mara Lind: " + road + " → " + dry + " (open)", "Mara Lind: " + sea + " → " + rough + " (open)"));
}

TEST_F(Readers, OneWhoSavesInTheSamePlaceMayThinkAgain)
{
    send_one({ rain, road, sea });
    std::filesystem::path const place = sent.value("path", "");
    for (auto const& copy : { copy_by("Anna", { "It rained all {day|night} on the hills.", "The road was long and very {wet|dry}.", sea }),
             copy_by("Anna", { rain, road, "Behind it lay the sea, and it was {calm|rough}." }) }) {
        ASSERT_TRUE(files::write(place, copy));
        EXPECT_EQ(post("/api/review/catch-up")["read_in"].size(), 1);
    }
    EXPECT_THAT(changes(), ElementsAre(sea + " → " + rough));
}

TEST_F(Readers, ACopyThatIsDroppedTakesThePlaceInWhichTheEditorSaves)
{
    send_one({ rain, road, sea });
    std::filesystem::path const place = sent.value("path", "");
    auto const first = copy_by("Anna", { "It rained all {day|night} on the hills.", road, sea });
    ASSERT_TRUE(files::write(place, first));
    EXPECT_EQ(post("/api/review/catch-up")["read_in"].size(), 1);
    auto const answer = try_to_bring_in(copy_by("Anna", { "It rained all {day|night} on the hills.", "The road was long and very {wet|dry}.", sea }), place.filename().string());
    EXPECT_EQ(answer["document"], place.filename().string());
    EXPECT_EQ(files::read(place.parent_path() / (place.stem().string() + "-2.docx")), first);

    ASSERT_TRUE(files::write(place, copy_by("Anna", { "It rained all {day|night} on the hills.", "The road was long and very {wet|dry}.", "Behind it lay the sea, and it was {calm|rough}." })));
    EXPECT_EQ(post("/api/review/catch-up")["read_in"].size(), 1);
    EXPECT_EQ(changes().size(), 3);
}

TEST_F(Readers, WhatAnEditorSavedLastIsReadBeforeThePassIsFinished)
{
    send_one({ rain, road, sea });
    auto const save = [&](std::string const& copy) { ASSERT_TRUE(files::write(sent.value("path", ""), copy)); };
    save(copy_by("Anna", { "It rained all {day|night} on the hills.", road, sea }));
    post("/api/review/catch-up");
    take_all();
    save(copy_by("Anna", { "It rained all {day|night} on the hills.", "The road was long and very {wet|dry}.", sea }));
    EXPECT_THAT(refusal(finish()), HasSubstr("copyedit.docx has been saved again, and not been read yet."));
    EXPECT_EQ(start("elsewhere"), "");
    EXPECT_THAT(refusal(finish()), HasSubstr("go to main first."));
    EXPECT_EQ(go("main"), "");
    EXPECT_EQ(post("/api/review/catch-up")["read_in"].size(), 1);
    take_all();
    save("no document"); // which can't be read, and stands in nobody's way once that has been said
    EXPECT_EQ(post("/api/review/catch-up")["trouble"].size(), 1);
    EXPECT_EQ(refusal(finish()), "");
    EXPECT_EQ(text(), night + "\n\n" + dry + "\n\n" + sea + "\n");
}

TEST_F(Readers, ACopyThatNobodyHasReadYetIsReadThoughAnotherOneComes)
{
    auto const by_mara = copy_by("Mara", { "It rained all {day|night} on the hills.", road, sea });
    auto const by_jon = copy_by("Jon", { rain, "The road was long and very {wet|dry}.", sea });
    for (std::string const place : { "main", "elsewhere" }) {
        for (std::string const name : { "the-long-road-copyedit.docx", "jon.docx" }) {
            send_one({ rain, road, sea });
            ASSERT_TRUE(files::write(sent.value("path", ""), by_mara));
            if (place != "main") {
                EXPECT_EQ(start(place), "");
            }
            EXPECT_EQ(refusal(try_to_bring_in(by_jon, name)), "");
            EXPECT_EQ(go("main"), "");
            EXPECT_EQ(refusal(post("/api/review/catch-up")), "");
            EXPECT_THAT(cards(), testing::UnorderedElementsAre("Mara: " + rain + " → " + night + " (open)", "Jon: " + road + " → " + dry + " (open)")) << place << ", " << name;
            EXPECT_THAT(post("/api/review/catch-up")["read_in"], IsEmpty()) << place << ", " << name;
            run("rm -rf .git review passes");
        }
    }
}

TEST_F(Readers, ACopyMayBeCalledAsOneLikes)
{
    send_one({ rain, road, sea });
    EXPECT_EQ(refusal(try_to_bring_in(copy_by("Anna", { "It rained all {day|night} on the hills.", road, sea }), "Long Road..docx")), "");
    EXPECT_EQ(json_text(post("/api/review/catch-up")), R"({"read_in":[],"trouble":[]})");
}

TEST_F(Readers, WhatWasLeftMayComeAgainInTheNextRound)
{
    send_one({ rain, road, sea });
    bring_in(copy_by("Anna", { "It rained all {day|night} on the hills.", road, sea }));
    EXPECT_EQ(leave(suggestions()[0]), "");
    EXPECT_EQ(refusal(finish()), "");
    book.write(storm, read(storm) + "\nA ship came in at dawn.\n");
    send();
    auto const answer = bring_in(copy_by("Anna", { "It rained all {day|night} on the hills.", road, sea, "{A ship came in at dawn.|Nobody saw when the first boat left again.}" }));
    EXPECT_FALSE(answer.contains("doubt")) << answer;
    EXPECT_THAT(changes(), testing::Contains(rain + " → " + night));
}

TEST_F(Readers, WhatTwoEditorsCorrectIsAskedOnce)
{
    send_one({ rain, road });
    bring_in(copy_by("Anna", { "It rained all {day|night} on the hills.", road }));
    take_all();
    bring_in(copy_by("Ben", { "It rained all {day|night} on the hills.", "The road was long and very {wet|dry}." }), "copyedit");
    auto const all = suggestions();
    auto const find = [&](std::string const& before) {
        return *std::ranges::find_if(all, [&](Json const& one) { return one["editor"] == "Ben" && one["before"] == before; });
    };
    EXPECT_TRUE(find(rain).contains("in_book")) << all;
    EXPECT_EQ(leave(find(road)), "");
    EXPECT_EQ(get("/api/review/plan", "pass=ben")["can_finish"], true);
    EXPECT_EQ(refusal(finish(Json::object(), "ben")), "");
    EXPECT_EQ(text(), night + "\n\n" + road + "\n");
}

TEST_F(Readers, OfARefrainTheAuthorAndTheEditorMayEachChangeOne)
{
    struct Case {
        Texts editor, author;
        std::string card;
    };
    for (auto const& [editor, author, card] : {
             Case { { rain, road, sea, night, sea }, { rain, sea, road, sea, night }, sea + " → " },
             Case { { rain, sea, road, sea, sea, night, sea }, { sea, rain, sea, road, sea, night, sea }, " → " + sea },
         }) {
        send_one({ rain, sea, road, sea, night, sea });
        bring_in(retyped("# One\n\n" + join(editor, "\n\n")));
        book.write(storm, "# One\n\n" + join(author, "\n\n") + "\n");
        EXPECT_THAT(changes(), ElementsAre(card));
        take_all();
        EXPECT_EQ(refusal(finish()), "");
    }
}

TEST_F(Readers, DifferentWordsOfOneParagraphAreTakenTogether)
{
    struct Case {
        std::string why, first, second, both; // none: they touch
    };
    Case const cases[] = {
        { "far apart", "{It|Then it} rained all day on the hills.", "It rained all day on the {hills|moor}.", "Then it rained all day on the moor." },
        { "one word between", "It {rained|poured} all day on the hills.", "It rained all {day|night} on the hills.", "It poured all night on the hills." },
        { "the same word", "It rained all {day|night} on the hills.", "It rained all {day|week} on the hills.", "" },
        { "neighbours", "It rained {all|every} day on the hills.", "It rained all {day|night} on the hills.", "" },
    };
    for (auto const& [why, first, second, both] : cases) {
        send_one({ rain, road });
        bring_in(copy_by("Anna", { first, road }));
        bring_in(copy_by("Ben", { second, road }), "copyedit");
        auto const all = suggestions();
        ASSERT_EQ(all.size(), 2) << why;
        EXPECT_EQ(take(all[0]), "");
        auto const taken = text();
        if (both.empty()) {
            auto const card = suggestions()[1];
            EXPECT_EQ(card["anchored"], false) << why;
            EXPECT_EQ(card.value("mine_by", ""), all[0].value("editor", "")) << why;
        } else {
            EXPECT_EQ(take(all[1]), "") << why;
            EXPECT_EQ(text(), both + "\n\n" + road + "\n") << why;
            EXPECT_EQ(reopen(all[1]), "") << why;
            EXPECT_EQ(text(), taken) << why;
            EXPECT_EQ(take(all[1]), "") << why;
            EXPECT_EQ(reopen(all[0]), "") << why;
            EXPECT_EQ(reopen(all[1]), "") << why;
            EXPECT_EQ(text(), rain + "\n\n" + road + "\n") << why;
        }
        for (std::string const pass : { "copyedit", "Ben" })
            post("/api/review/give-up", { { "pass", pass } });
        run("rm -f passes/ben.toml");
    }
}

}
}
