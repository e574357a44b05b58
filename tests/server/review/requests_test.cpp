// Suggestions beside the author's own writing, and what the requests about passes answer and refuse.
#include "tests/server/review/book_with_editor.hpp"

namespace folvane::gui::server {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// These tests follow one pass at a time: a chapter goes out, a copy comes back, and the
// differences wait as suggestions that are taken, left or reopened. The requests answer with an
// empty text when they succeed and with the reason when they refuse, so most checks compare
// against "".
class Review : public BookWithEditor {
protected:
    // Both texts get the same heading, so they differ only below it, and whatever waits afterwards
    // comes from the difference between `text` and `copy`. The pass is named on both sides of the
    // trip because several may be open at once.
    void send_and_get_back(std::string const& text, std::string const& copy, std::string const& name = "copyedit")
    {
        write_book({ { storm, "# One\n\n" + text } });
        send(name);
        bring_in(retyped("# One\n\n" + copy), name);
    }

    void save_in_review(std::string const& copy) const
    {
        std::filesystem::path const file = sent.value("path", "");
        // The time has to be read before the write, since writing changes it.
        auto const before = std::filesystem::last_write_time(file);
        ASSERT_TRUE(files::write(file, copy));
        // Two saves can fall within one tick of the file clock. Setting the time five seconds past
        // the old one makes each save look newer than the last, also when a test saves twice in a
        // row.
        std::filesystem::last_write_time(file, before + std::chrono::seconds(5));
    }
};

// The same change is made to two equal paragraphs. Taking the second must not touch the first, so
// the words alone cannot tell which one is meant.
TEST_F(Review, SuggestionsHaveIdsOfTheirOwn)
{
    send_and_get_back("It was late.\n\nSo.\n\nIt was late.\n", "It was very late.\n\nSo.\n\nIt was very late.\n");
    auto const both = suggestions();
    EXPECT_EQ(both[0]["id"], "203521ccf22f2ac3");
    EXPECT_EQ(both[1]["follows"], "So.");
    EXPECT_EQ(take(both[1]), "");
    // Taking a suggestion that is already taken is no error and changes nothing more: the file
    // below has a single "very", and one suggestion is still open.
    EXPECT_EQ(take(both[1]), "");
    EXPECT_EQ(read(storm), "# One\n\nIt was late.\n\nSo.\n\nIt was very late.\n");
    EXPECT_EQ(get("/api/suggestions", "source=manuscript/01-storm.md")["open"], 1);
    EXPECT_THAT(get("/api/suggestions", "source=other.md")["suggestions"], IsEmpty());
    EXPECT_EQ(take({ { "id", "x " } }), "there is no suggestion \"x \" open on this book");
}

TEST_F(Review, WhatTheAuthorWroteSinceIsNeverOverwritten)
{
    // `sent` goes out, `copy` comes back, and `since` is what the author has in the file by the
    // time the suggestion is taken.
    struct Case {
        std::string why, sent, copy, since, taken; // nothing taken: it has no place
    };
    // Where the paragraph that was to change has itself been changed, nothing is taken. Where only
    // its surroundings changed, a place is still found: "New." was added behind "A.", which is
    // gone, so it goes in front of "B.", the paragraph it preceded.
    Case const cases[] = {
        { "rewritten", "A.\n\nB b.\n", "A.\n\nB c.\n", "A.\n\nMine.\n", "" },
        { "new italics", "A.\n\nB b.\n", "A.\n\nB c.\n", "A.\n\n*B* b.\n", "" },
        { "a new note", "A.\n\nB b.\n", "A.\n", "A.\n\nB b.[^1]\n\n[^1]: Mine.\n", "" },
        { "rewritten, and cut", "A.\n\nB.\n\nC.\n", "A.\n\nC.\n", "A.\n\nMine.\n\nC.\n", "" },
        { "what it follows is gone", "A.\n\nB.\n", "A.\n\nNew.\n\nB.\n", "B.\n", "New.\n\nB.\n" },
        { "moved", "A a.\n\nB.\n\nC.\n", "A b.\n\nB.\n\nC.\n", "B.\n\nC.\n\nA a.\n", "B.\n\nC.\n\nA b.\n" },
        { "moved, and cut", "A paragraph that moves.\n\nB.\n\nC.\n", "B.\n\nC.\n\nA paragraph that moves.\n", "B.\n\nC.\n", "B.\n\nC.\n" },
        { "an equal paragraph above", "A.\n\nNo.\n\nB.\n", "A.\n\nB.\n", "No.\n\nA.\n\nNo.\n\nB.\n", "No.\n\nA.\n\nB.\n" },
        { "added at the start", "A.\n", "New.\n\nA.\n", "A.\n\nMine.\n", "New.\n\nA.\n\nMine.\n" },
        { "added behind a break", "A.\n\n***\n\nB.\n", "A.\n\n***\n\nNew.\n\nB.\n", "A.\n\n***\n\nMine.\n", "A.\n\n***\n\nNew.\n\nMine.\n" },
    };
    for (auto const& [why, text, copy, since, taken] : cases) {
        send_and_get_back(text, copy, why);
        // The author writes after the copy was read in, so the suggestion has to find its place in
        // a text that neither side of the comparison has seen.
        book.write(storm, "# One\n\n" + since);
        ASSERT_EQ(suggestions().size(), 1) << why;
        // What the list says about a suggestion having a place must agree with what happens on
        // taking it.
        EXPECT_EQ(suggestions()[0]["anchored"], !taken.empty()) << why;
        EXPECT_EQ(take(suggestions()[0]),
            taken.empty() ? "the passage this was about is not in manuscript/01-storm.md any more; it has been rewritten since the pass went out"
                          : "");
        EXPECT_EQ(read(storm), "# One\n\n" + (taken.empty() ? since : taken)) << why;
        // A suggestion that has lost its place does not hold up the end of its pass, unlike one
        // that is still waiting and could be taken.
        EXPECT_EQ(refusal(finish()), "") << why;
    }
}

TEST_F(Review, OnlyWhatWasTakenIsTakenBack)
{
    send_and_get_back("A.\n", "A.\n\nNo.\n");
    // The author has typed the very paragraph that the editor added. Leaving and reopening the
    // suggestion must not remove it, because it did not get there by taking.
    book.write(storm, "# One\n\nA.\n\nNo.\n");
    EXPECT_EQ(leave(suggestions()[0]), "");
    EXPECT_EQ(reopen(suggestions()[0]), "");
    EXPECT_EQ(read(storm), "# One\n\nA.\n\nNo.\n");
}

TEST_F(Review, ASceneComesBackWithItsBreaks)
{
    // The second empty line between paragraphs is a scene break. The scene stands between two
    // breaks, then at the end, then at the start, so the breaks on either side of it are tried.
    for (std::string const text : { "A.\n\n\nScene.\n\n\nB.\n", "A.\n\n\nScene.\n", "Scene.\n\n\nB.\n" }) {
        send_and_get_back(text, replace_all(text, "Scene.", ""), text);
        take_all();
        EXPECT_THAT(read(storm), testing::Not(HasSubstr("Scene")));
        // Leaving a suggestion that was taken also takes it back, and the whole file must be as
        // before to the last empty line.
        EXPECT_EQ(leave(suggestions().at(0)), "");
        EXPECT_EQ(read(storm), "# One\n\n" + text);
        EXPECT_EQ(refusal(finish()), "");
    }
}

TEST_F(Review, WaitingSuggestionsStopTheirOwnPass)
{
    send_and_get_back("A a.\n\nB b.\n", "A x.\n\nB x.\n", "Line Edit");
    send("other");
    // The file name fits neither pass, so the copy is refused rather than given to one of them. In
    // the next line the end of the name, "other", decides it.
    EXPECT_THAT(refusal(try_to_bring_in(document(), "whose.docx")), HasSubstr("any of the passes that are open (line-edit, other)"));
    EXPECT_EQ(try_to_bring_in(patched({ { "A a.", "A x." } }), "the-long-road-other.docx")["pass"], "other");

    EXPECT_THAT(get("/api/review/plan", "pass=Line%20Edit")["stops"], ElementsAre("2 changes are still waiting in One"));
    EXPECT_EQ(get("/api/pass", "name=Line%20Edit")["outstanding"], Json::parse(R"([{ "chapter": "One", "open": 2 }])"));
    EXPECT_THAT(
        refusal(post("/api/review/finish", { { "pass", "Line Edit" } })), HasSubstr("2 suggestion(s) in One have not been answered yet."));
    EXPECT_EQ(refusal(finish()), "there is no pass called editorial");

    // Both editors made the first one.
    EXPECT_EQ(take(suggestions()[0]), "");
    // One answer settles the change in both passes. The other pass had nothing else in it, so it
    // can finish, while line-edit still waits for an answer about "B b."
    EXPECT_EQ(get("/api/review/plan", "pass=other")["can_finish"], true);
    // The 3 is not an id and is passed over: only one suggestion is counted as settled. The pass
    // may be given as line-edit here and by its written name below.
    EXPECT_EQ(post("/api/pass/decide", { { "pass", "line-edit" }, { "ids", { suggestions()[1]["id"], 3 } }, { "keep", false } })["settled"], 1);
    EXPECT_THAT(read("passes/line-edit.toml"), HasSubstr(R"(name = "Line Edit")")) << "an answer renames no pass";
    EXPECT_EQ(refusal(post("/api/review/finish", { { "pass", "Line Edit" } })), "");
    EXPECT_EQ(read(storm), "# One\n\nA x.\n\nB b.\n");
}

TEST_F(Review, ACopySavedInItsFolderIsReadInOnce)
{
    auto const stage = [&] { return get("/api/history")["stage"].value("name", ""); };
    auto const catch_up = [&] { return json_text(post("/api/review/catch-up")); };
    std::string const nothing = R"({"read_in":[],"trouble":[]})";
    EXPECT_EQ(catch_up(), nothing);
    send();
    // The document that has just been sent lies in the same folder, but nobody has saved it since,
    // so there is nothing to read in.
    EXPECT_EQ(catch_up(), nothing);
    EXPECT_EQ(stage(), "sent");

    auto const copy = patched({ { "late", "early" } });
    // This begins like a zip archive and then breaks off, as a half-written file might.
    save_in_review("PK and no more");
    EXPECT_EQ(stage(), "waiting");
    EXPECT_THAT(catch_up(), HasSubstr(R"("trouble":[{"pass":"copyedit","why":"reading )"));
    // Trouble with a file is told once. The same broken file stays silent until it is saved again,
    // which is what the next step does.
    EXPECT_EQ(catch_up(), nothing);
    save_in_review(copy);
    EXPECT_EQ(catch_up(), R"({"read_in":[{"accepted":0,"changed":true,"pass":"copyedit"}],"trouble":[]})");
    EXPECT_EQ(catch_up(), nothing);
    EXPECT_EQ(stage(), "read-in");

    book.write("outside.docx", copy);
    // The copy is readable and looks an hour newer than anything else, so the only reason left for
    // not reading it is that the record points out of the review folder.
    std::filesystem::last_write_time(book.folder.path / "outside.docx", std::chrono::file_clock::now() + std::chrono::hours(1));
    book.write("passes/copyedit.toml", "name = 'copyedit'\ndocument = '../outside.docx'\n");
    EXPECT_EQ(catch_up(), nothing);
}

TEST_F(Review, ACopyWaitsForItsDraft)
{
    send();
    // The author now works on another draft than the one the pass went out from. The copy is
    // accepted but not read in, and catching up does nothing until main is back.
    ASSERT_EQ(start("other"), "");
    auto const first = patched({ { "late", "early" } });
    EXPECT_EQ(bring_in(first)["waits_for"], "main");
    EXPECT_EQ(json_text(post("/api/review/catch-up")), R"({"read_in":[],"trouble":[]})");
    // A copy that waits must leave no change uncommitted, or moving between drafts could get in
    // its way.
    EXPECT_EQ(run("git status --short"), "");

    ASSERT_EQ(go("main"), "");
    EXPECT_EQ(post("/api/review/catch-up")["read_in"].size(), 1);
    EXPECT_THAT(changes(), ElementsAre("It was late. → It was early."));
}

TEST_F(Review, ASecondRoundStartsAfresh)
{
    send_and_get_back("It was late.\n", "It was very late.");
    auto const marked = document();
    EXPECT_EQ(leave(suggestions()[0]), "");
    EXPECT_EQ(refusal(finish()), "");

    // The next `send` replaces `sent`, so the first path is kept here to show that the second
    // round writes a new file and leaves the old one alone.
    auto const first_path = sent.value("path", "");
    send();
    EXPECT_NE(sent["path"], first_path);
    EXPECT_EQ(files::read(first_path).value(), marked);
    bring_in(retyped("# One\n\nIt was very late."));
    // The same change was left in the first round. That answer does not carry over: in a new pass
    // it is open again.
    EXPECT_EQ(suggestions()[0]["state"], "open");
}

TEST_F(Review, ABadCopyLeavesThePassAsItWas)
{
    send();
    auto const good = document();
    struct Case {
        std::string name, bytes, refusal;
    };
    // The rows go from the name to the contents: no name once the folder is taken off, the wrong
    // kind of file, no bytes, half an archive, an archive without a Word document, and a Word
    // document without a chapter.
    Case const cases[] = {
        { "mail/.docx", good, "that file has no name Folvane can use" },
        { "Copy.PAGES", good, "Copy.PAGES is a Pages file" },
        { "copy.pdf", good, "copy.pdf is not a Word document. A pass comes back as .docx" },
        { "copy.docx", "", "copy.docx is not a Word document — it is not even a zip archive." },
        { "copy.docx", good.substr(0, good.size() / 2), "not a .docx archive" },
        { "copy.docx", word::archive({ { "a.txt", "text" } }), "is it really a .docx?" },
        { "copy.docx", word::document(word::line(" ")), "copy.docx has no chapters in it" },
    };
    for (auto const& [name, bytes, expected] : cases)
        EXPECT_THAT(refusal(try_to_bring_in(bytes, name)), HasSubstr(expected));
    EXPECT_EQ(refusal(post("/api/review/bring-in", { { "name", "a.docx" }, { "data", "UEs" } })), "that file did not arrive in one piece");
    // Neither an uncommitted change nor a commit on the pass's own branch may remain from any of
    // the refused copies.
    EXPECT_EQ(run("git status --short; git log --oneline HEAD..review/copyedit"), "");

    // Away from main the copies are kept without being read in, which shows where they land.
    // Folders in front of the name are dropped for both kinds of slash, so x.docx and y.docx end
    // up in the review folder itself.
    ASSERT_EQ(go("review/copyedit"), "");
    EXPECT_EQ(try_to_bring_in(good, "../../x.docx")["waits_for"], "main");
    try_to_bring_in(good, "C:\\Mail\\y.docx");
    EXPECT_EQ(run("ls review"), "the-long-road-copyedit.docx\nx.docx\ny.docx\n");
}

TEST_F(Review, TrackedChangesAreListedAndDecidedOneByOne)
{
    send();
    auto const tracked = [](std::string const& tag, std::string const& id, std::string const& text) {
        return word::element(tag + " w:id='" + id + "' w:author='Tom'", word::run(text));
    };
    // The deletion 1 and the insertion 2 stand side by side and count as one rewrite, listed under
    // the first id. Insertion 3 is a paragraph of its own. That is why three marks make two
    // suggestions.
    book.write("review/tom.docx",
        word::document(word::heading("The Storm")
            + word::paragraph(word::run("It was ") + tracked("w:del", "1", "late") + tracked("w:ins", "2", "early") + word::run("."))
            + word::paragraph(tracked("w:ins", "3", "Rain fell.")) + word::heading("Morning")
            + word::line("The sun rose over the hills and all was still in town.")));

    auto const listed = get("/api/review/suggestions", "document=tom.docx");
    EXPECT_EQ(listed["suggestions"][0], Json::parse(R"({ "author": "Tom", "chapter": "The Storm", "id": "1", "ids": ["1", "2"], "insert": true,
        "kind": "rewrite", "replacement": "early", "text": "late", "with": "It was early.", "without": "It was late." })"));
    EXPECT_EQ(listed["marked"].size(), 3);
    EXPECT_EQ(listed["marks"][1]["runs"][2], Json::parse(R"({ "change": "ins", "id": "1", "text": "early" })"));
    EXPECT_EQ(refusal(get("/api/review/suggestions", "document=../book.toml")), "Choose one of the documents in the review folder.");

    // Without decisions everything is accepted.
    EXPECT_EQ(post("/api/review/apply", { { "document", "tom.docx" } })["accepted"], 2);
    EXPECT_EQ(changes().size(), 2);
    auto const note = post("/api/comment", { { "text", "A note" } })["query"].value("id", "");
    // Refusing "1" refuses both halves of the rewrite. Insertion 3 has no decision and is
    // accepted. The second apply replaces the result of the first, so "early" is gone from the
    // changes. The blank answer to an unknown question does no harm.
    auto const applied = post("/api/review/apply",
        { { "document", "tom.docx" }, { "decisions", { { "1", false } } }, { "answers", { { note, "More" }, { "x", " " } } } });
    EXPECT_EQ(applied["rejected"], 1);
    EXPECT_EQ(applied["queries"][0]["messages"][1]["text"], "More");
    EXPECT_THAT(changes(), ElementsAre(" → Rain fell."));
}

TEST_F(Review, APassIsGivenUpWhollyOrNotAtAll)
{
    EXPECT_THAT(refusal(post("/api/review/start", { { "pass", "a" } })), HasSubstr("This book is not keeping history yet."));
    send_and_get_back("A a.\n", "A b.\n");
    EXPECT_THAT(refusal(post("/api/review/start", { { "pass", "CopyEdit" } })), HasSubstr("there is already a pass called \"CopyEdit\"."));
    post("/api/comment", { { "text", "A note" } });
    auto const give_up = [&] { return refusal(post("/api/review/give-up", { { "pass", "copyedit" } })); };

    // Git will not delete a branch while a lock file stands beside its ref. The removal fails, and
    // the pass must not be marked as given up when its branch is still there.
    auto const lock = book.folder.write(".git/refs/heads/review/copyedit.lock", "");
    EXPECT_THAT(give_up(), HasSubstr("removing review/copyedit"));
    EXPECT_FALSE(get("/api/passes")["passes"][0].contains("given_up"));

    std::filesystem::remove(lock);
    EXPECT_EQ(give_up(), "");
    EXPECT_TRUE(get("/api/passes")["passes"][0].contains("given_up"));
    EXPECT_THAT(changes(), IsEmpty());
    // Giving up drops the editor's changes, but the author's own question stays.
    EXPECT_EQ(get("/api/suggestions")["questions"].size(), 1);
    EXPECT_EQ(give_up(), "there is no pass called copyedit open on this book.");
}

}
}
