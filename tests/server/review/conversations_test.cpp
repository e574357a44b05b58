// Questions, answers and notes on their way between author and editor, and the document that carries them.
#include "folvane/import/docx.hpp"
#include "folvane/versions/pass.hpp"
#include "tests/server/review/book_with_editor.hpp"

#include <set>
#include <thread>

namespace folvane::gui::server {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

// Follows remarks between author and editor through several passes. A question comes in with an
// editor's copy, or is put into a record by ask(); the author answers it or writes a note through
// the requests, and the next document sent to that editor carries both. talk() shows what the book
// has stored, and comments() what the document that went out holds, so a test can compare the two.
// A pass is mostly finished before the next one is sent, and what was left open may then go along
// again.
class Conversations : public BookWithEditor {
protected:
    // Gives one line for each question, with the name of its pass and then all its messages in
    // order. "(unsent)" marks what has not gone out in a document yet, so "a: Note a" and "a: Note
    // a (unsent)" are different states.
    Texts talk() const
    {
        Texts talk;
        for (auto const& question : get("/api/suggestions").value("questions", Json())) {
            talk.push_back(question.value("pass", "") + ":");
            for (auto const& turn : question["messages"])
                talk.back() += " " + turn.value("text", "") + (turn["sent"] ? "" : " (unsent)");
        }
        return talk;
    }

    // Each comment of the document that went out, with the start of its paragraph.
    Texts comments() const
    {
        // The passage is cut to nine bytes, not nine letters. A printed apostrophe takes three of
        // them, so "It’s Late" is shown as "It’s La".
        Texts comments;
        auto const read = import::docx::read_docx(document()).value();
        for (auto const& comment : read.comments)
            comments.push_back(
                comment.author + (comment.thread.empty() ? ": " : " replies: ") + comment.text + " @" + comment.passage.substr(0, 9));
        return comments;
    }

    // Puts a question into the record without a document. Its text is also its id, so the texts
    // within a pass have to differ, and tests answer or dismiss a question by its text.
    void ask(std::string const& name, std::string const& editor, std::string const& text) const
    {
        auto record = pass::load_pass(book.folder.path, name).value();
        record.editor = editor;
        record.queries.push_back({ .id = text, .author = editor, .text = text, .messages = { { editor, false, "", text, true } } });
        ASSERT_TRUE(pass::save_pass(book.folder.path, record));
    }
};

// Sends a question with its answer, an open one and a note through a second pass, and then reads
// copies in which all of them come back.
TEST_F(Conversations, WhatWentOutDoesNotComeBackAsNew)
{
    write_everything();
    send("first", "Mara Lind");
    auto const asked = bring_in(saved_by_libreoffice(R"([{ "do": "comment", "at": "eleven nights when", "text": "Eleven?" },
        { "do": "comment", "at": "given this night", "text": "Which night?" }])"));
    EXPECT_EQ(asked["asked"], 2);
    auto const question = get("/api/suggestions")["questions"][0];
    EXPECT_THAT(question.value("passage", ""), HasSubstr("who had lit it, and nobody"));
    post("/api/pass/answer", { { "pass", "first" }, { "id", question["id"] }, { "answer", "Yes." } });
    post("/api/comment", { { "chapter", "Interlude" }, { "about", "-- \"all of" }, { "text", "Too many?" } });
    EXPECT_EQ(refusal(finish()), "");

    // The two are the answer and the note. The unanswered question goes out again too, marked
    // "Still open", but is not counted. The editor's name is found although its capitals differ.
    EXPECT_EQ(send("second", "mara lind")["answers_sent"], 2);
    EXPECT_THAT(comments(),
        ElementsAre("Mara Lind: Eleven? @The lamp ", "A. Writer replies: Yes. @The lamp ", "Mara Lind: Still open — Which night? @Nobody ha",
            "A. Writer: Too many? @The seals"));

    // The new remark has the same words as the author's answer but stands at another place, so it
    // has to count as a question and not as the answer coming back.
    auto const from_libreoffice = saved_by_libreoffice(R"([{ "do": "comment", "at": "Tuesday", "text": "Yes." }])");
    // A reply is a comment whose entry in the extended part names a parent. This one hangs on the
    // first thread, so it becomes a further message there and no new question.
    auto const from_word = patched({
        { "</w:comments>",
            R"(<w:comment w:id="9" w:author="Mara Lind" w:date="2001-01-01T00:00:00Z"><w:p w14:paraId="0A">)" + word::run("Good.")
                + "</w:p></w:comment></w:comments>" },
        { "</w15:commentsEx>", R"(<w15:commentEx w15:paraId="0A" w15:paraIdParent="10000001"/></w15:commentsEx>)" },
    });
    // The two copies are read in turn, twice each. Reading one again must add nothing, and a copy
    // without the reply "Good." must not take that reply away.
    for (auto const& copy : { from_word, from_libreoffice, from_word, from_libreoffice })
        EXPECT_EQ(bring_in(copy)["asked"], copy == from_word ? 0 : 1);
    EXPECT_THAT(talk(), ElementsAre("first: Eleven? Yes. Good.", "first: Which night?", "first: Too many?", "second: Yes."));
    EXPECT_EQ(get("/api/pass", "name=second")["editor"], "mara lind");
}

// The same remark stands at several places and two remarks stand at one, so neither words nor
// place alone can tell which question is meant.
TEST_F(Conversations, EachPlaceHasItsQuestionAsLongAsItStandsThere)
{
    Texts const paragraphs { "The lamp was out.", "Yes.", "The lamp was lit.", "Yes.", "The lamp went out again." };
    write_book({ { storm, "# One\n\n" + join(paragraphs, "\n\n") + "\n" } });
    send("first", "Mara");
    auto const copy_with = [&](std::vector<std::pair<int, std::string>> const& remarks) {
        std::vector<render::docx::DocxQuery> comments;
        for (auto const& [at, text] : remarks)
            comments.push_back({ "One", paragraphs[std::size_t(at)], "", { { "Mara", text } } });
        return retyped(sections(), comments);
    };
    auto const asked = [&] {
        Texts asked;
        for (auto const& question : get("/api/suggestions").value("questions", Json()))
            asked.push_back(question.value("text", "") + " @" + question.value("passage", "") + (question["messages"].size() > 1 ? " (answered)" : ""));
        return asked;
    };
    auto const first = copy_with({ { 0, "Rep." }, { 2, "Rep." }, { 4, "Rep." }, { 4, "OK?" } });
    // The second round brings in the same copy again and has to find the four questions that are
    // there.
    for (auto time = 0; time < 2; ++time) {
        EXPECT_EQ(bring_in(first)["asked"], 4);
        EXPECT_THAT(asked(), ElementsAre("Rep. @The lamp was out.", "Rep. @The lamp was lit.", "Rep. @The lamp went out again.", "OK? @The lamp went out again."));
    }
    post("/api/pass/answer", { { "pass", "first" }, { "id", get("/api/suggestions")["questions"][1]["id"] }, { "answer", "On purpose." } });

    auto members = members_of(first);
    members["word/comments.xml"] = replace_all(members["word/comments.xml"], "OK?", "OK then?");
    // Four were asked and one is answered, which leaves three. The reworded remark takes the place
    // of "OK?" and does not join it.
    EXPECT_EQ(bring_in(word::archive(members))["asked"], 3);
    EXPECT_THAT(asked(), testing::Contains("OK then? @The lamp went out again."));
    // This copy has a single comment left. The unanswered questions whose comments are gone are
    // dropped, but the answered one stays, because its answer has not gone out yet.
    EXPECT_EQ(bring_in(copy_with({ { 4, "Rep." } }))["asked"], 1);
    EXPECT_THAT(asked(), ElementsAre("Rep. @The lamp was lit. (answered)", "Rep. @The lamp went out again."));

    // What went out again and is deleted then does not go out a third time.
    EXPECT_EQ(refusal(finish()), "");
    send("second", "Mara");
    EXPECT_THAT(comments(), ElementsAre("Mara: Rep. @The lamp ", "A. Writer replies: On purpose. @The lamp ", "Mara: Still open — Rep. @The lamp "));
    // The copy leaves out the comment on the last paragraph, which had gone out as still open. By
    // deleting it the editor has settled it, so the third document is empty.
    bring_in(copy_with({ { 2, "Rep." } }));
    EXPECT_EQ(refusal(finish()), "");
    send("third", "Mara");
    EXPECT_THAT(comments(), testing::IsEmpty());
}

// Many editors send two files, one with their marks and comments and a clean one; others send the first chapters alone.
TEST_F(Conversations, ACleanCopyAnswersNoQuestion)
{
    write_book({ { storm, "# One\n\nThe lamp was out.\n\nNobody came.\n" }, { morning, "# Two\n\nThe sun rose over the hills.\n" } });
    send("first", "Mara");
    auto const marked = retyped(sections(), { { "One", "The lamp", "", { { "Mara", "Which?" } } }, { "One", "Nobody", "", { { "Mara", "Who?" } } }, { "Two", "hills", "", { { "Mara", "Where?" } } } });
    EXPECT_EQ(bring_in(marked)["asked"], 3);
    // A copy without any comment says nothing about the questions, even where it rewords the
    // paragraph that one of them is about. Compare the test above, where a copy with one comment
    // left drops the others.
    EXPECT_EQ(bring_in(retyped("# One\n\nThe lamp was not lit.\n\nNobody came.\n\n# Two\n\nThe sun rose over the hills."))["asked"], 3);
    EXPECT_EQ(bring_in(retyped("# One\n\nThe lamp was not lit.\n\nNobody came."), "first", "same")["asked"], 3);
    // Here the paragraph "Nobody came." itself is missing, and its question goes with it, so two
    // of three are left.
    EXPECT_EQ(bring_in(retyped("# One\n\nThe lamp was not lit.\n\n# Two\n\nThe sun rose over the hills."), "first", "same")["asked"], 2) << "its words are gone";
}

// The name given at sending stays with the pass, whatever name the copy's own marks carry. The
// second pass is sent to the typed name, and the answer has to find its way there.
TEST_F(Conversations, AnEditorIsKnownByTheNameThatTheAuthorTyped)
{
    send("first", "Mara");
    bring_in(saved_by_libreoffice(R"([{ "do": "replace", "at": "late", "old": "late", "new": "early" }, { "do": "comment", "at": "late", "text": "When?" }])"));
    EXPECT_EQ(get("/api/pass", "name=first")["editor"], "Mara");
    take_all();
    post("/api/pass/answer", { { "pass", "first" }, { "id", get("/api/suggestions")["questions"][0]["id"] }, { "answer", "At night." } });
    EXPECT_EQ(refusal(finish()), "");
    EXPECT_EQ(send("second", "Mara")["answers_sent"], 1);
}

// Three passes, for Mara, Tom and an editor without a name, each have a question and a note. What
// belongs to a named editor waits for that name; what belongs to nobody goes out with the next
// document.
TEST_F(Conversations, EachEditorGetsTheirOwn)
{
    turn_on();
    ask("a", "Mara", "Mara asks");
    ask("b", "Tom", "Tom asks");
    ask("c", "", "Somebody asks");
    for (std::string const name : { "a", "b", "c" })
        post("/api/comment", { { "pass", name }, { "text", "Note " + name } });
    // The blanks around the text are ignored, so this is the same note once more and is refused.
    EXPECT_EQ(refusal(post("/api/comment", { { "pass", "a" }, { "text", " Note a " } })), "you have already said that about this passage");
    post("/api/pass/dismiss", { { "pass", "c" }, { "id", "Somebody asks" } });

    send("d", "MARA");
    // Tom's question and note are held back, and the dismissed question of the third pass stays
    // away, though the note beside it goes out.
    EXPECT_THAT(
        comments(), ElementsAre("Mara: Still open — Mara asks @The Storm", "A. Writer: Note a @The Storm", "A. Writer: Note c @The Storm"));
    EXPECT_THAT(talk(), testing::IsSupersetOf({ "a: Note a", "b: Note b (unsent)" }));

    // An answer brings the dismissed question back, so that the editor can see what it belongs to.
    // With no name in its record, the document calls its writer "Your editor".
    post("/api/pass/answer", { { "pass", "c" }, { "id", "Somebody asks" }, { "answer", "So." } });
    send("e");
    EXPECT_THAT(comments(), ElementsAre("Your editor: Somebody asks @The Storm", "A. Writer replies: So. @The Storm"));
    EXPECT_EQ(refusal(post("/api/comment", { { "text", "For whom?" } })), "say which editor this is for — two passes are open.");
}

// Both windows load, change and save the same record. If those steps could mix, one would write
// over an answer that the other had just saved.
TEST_F(Conversations, TwoWindowsLoseNoAnswerOfEachOther)
{
    constexpr int questions = 40;
    turn_on();
    for (int id = 0; id < questions; ++id)
        ask("a", "Mara", std::to_string(id));
    auto const answer = [](std::shared_ptr<BookContext> const& window, int first) {
        // The ids are shared out by twos: the other window takes the odd ones and this one the
        // even ones, so between them each question is answered once.
        for (int id = first; id < questions; id += 2) {
            Json const body { { "pass", "a" }, { "id", std::to_string(id) }, { "answer", "Yes." } };
            auto const reply = answer_api_request({ .is_post = true, .path = "/api/pass/answer", .token = "token", .context = window, .body = body });
            EXPECT_EQ(reply.status, 200) << reply.body;
        }
    };
    auto const other = std::make_shared<BookContext>();
    // A context of its own on the same folder, as a second window would have; what the two must
    // keep in order is the record on disk.
    other->folder = book.context->folder;
    other->window_token = "token";
    {
        // The thread is joined at the end of this block, so talk() reads the record only after
        // both have finished.
        std::jthread const other_window(answer, other, 1);
        answer(book.context, 0);
    }
    EXPECT_THAT(talk(), testing::Each(testing::EndsWith(" Yes. (unsent)")));
}

// The file has a straight apostrophe in its title and the requests a printed one, and they must
// still meet. "lamp" stands in two paragraphs, so the passage decides. If the words are found
// nowhere, the note goes to the chapter's title, or to the first paragraph where there is no
// title.
TEST_F(Conversations, ANoteStandsAtTheParagraphThatItWasWrittenAt)
{
    write_book({ { storm, "# It's Late\n\nFirst the lamp.\n\n## Then\n\nAgain the lamp.\n" }, { "manuscript/02.md", "No title here.\n" } });
    turn_on();
    post("/api/comment",
        { { "pass", "a" }, { "chapter", "It’s Late" }, { "about", "lamp" }, { "passage", "Again the lamp." }, { "text", "1" } });
    post("/api/comment", { { "pass", "a" }, { "chapter", "It’s Late" }, { "about", "gone" }, { "text", "2" } });
    post("/api/comment", { { "pass", "a" }, { "chapter", "opening" }, { "about", "gone" }, { "text", "3" } });
    send("a");
    EXPECT_THAT(comments(), ElementsAre("A. Writer: 2 @It’s La", "A. Writer: 1 @Again the", "A. Writer: 3 @No title "));
}

TEST_F(Conversations, AStartThatFailsSendsNothing)
{
    turn_on();
    post("/api/comment", { { "pass", "a" }, { "text", "A note" } });
    record();
    // A plain file where the review's folder belongs stops the start at one point, and Git's lock
    // on the branch review/a at another. After either, no document, pass or branch may be left
    // behind, and the note still counts as unsent.
    for (std::string const obstacle : { "review", ".git/refs/heads/review/a.lock" }) {
        book.write(obstacle, "");
        EXPECT_NE(refusal(post("/api/review/start", { { "pass", "a" } })), "");
        std::filesystem::remove(book.folder.path / obstacle);
        EXPECT_THAT(talk(), ElementsAre("a: A note (unsent)"));
        EXPECT_EQ(run("find . -name '*.pass' -o -name '*.docx'; git for-each-ref refs/heads/review"), "");
    }
    // With the obstacles gone the same note goes out, once.
    EXPECT_EQ(send("a")["answers_sent"], 1);
}

TEST_F(Conversations, TheDocumentIsWellFormedAndHoldsOnlyTheBooksPictures)
{
    write_everything();
    TemporaryFolder const elsewhere;
    auto const outside = elsewhere.write("outside.png", "a secret");
    // The title needs escaping in XML, and the two control characters aren't allowed there at all.
    // The picture outside the book is named by its full path and by one that climbs out of the
    // book's folder.
    book.write("manuscript/07-odd.md",
        "# <Odd> & \"so\"\n\nA\vB \x01 [x](javascript:alert) ![](" + outside.string() + ") ![]("
            + outside.lexically_relative(book.folder.path).string() + ")\n");
    turn_on();
    post("/api/comment", { { "pass", "a" }, { "text", "<b>\v&" } });
    send("a");

    TemporaryFolder const unpacked;
    for (auto const& [name, bytes] : members_of(document())) {
        EXPECT_THAT(bytes, Not(testing::AnyOf(HasSubstr("a secret"), HasSubstr("javascript"))));
        unpacked.write(name, bytes);
    }
    // xmllint prints nothing for well-formed parts, and a failure keeps the count from being
    // printed. So "5" says both that the parts can be read and that the outside picture was not
    // added to the book's five.
    EXPECT_EQ(
        run_in(unpacked.path, "find . '(' -name '*.xml' -o -name '*.rels' ')' -exec xmllint --noout {} + && ls word/media | wc -l"), "5\n");
    EXPECT_EQ(bring_in(document())["changed"], false);
}

// Its own bytes stay the same, and what was drawn of them once is kept for all books.
TEST_F(Conversations, ADrawingShowsThePhotographThatItLinksToToday)
{
    TemporaryFolder const kept;
    setenv("FOLVANE_CACHE", kept.path.c_str(), 1);
    write_book({ { storm, "# One\n\n![The ferry](frame.svg)\n" } });
    // The drawing only names the photograph, so its own bytes are the same in both rounds while
    // its look changes.
    book.write("manuscript/frame.svg", "<svg xmlns='http://www.w3.org/2000/svg' width='60' height='40'><image href='photo.png' width='60' height='40'/></svg>");
    std::set<std::string> drawn;
    for (auto const* photo : { "opaque.png", "palette.png" }) {
        book.write("manuscript/photo.png", files::read("tests/data/pictures/" + std::string(photo)).value());
        send(photo);
        for (auto const& [name, bytes] : members_of(document()))
            if (name.starts_with("word/media/"))
                drawn.insert(bytes);
    }
    setenv("FOLVANE_CACHE", "", 1);
    // A set keeps equal bytes once. Had the drawing made in the first round been used again for
    // the second photograph, there would be one entry here.
    EXPECT_EQ(drawn.size(), 2);
}

TEST(PassRecord, IsWrittenInItsLayoutAndReadStrictly)
{
    TemporaryFolder const book;
    pass::Pass record { .name = "Line Edit", .taken = 2, .decisions = { { "b", true }, { "a b", false } }, .covered = { "1.md", "2.md" } };
    record.landed = pass::Landing { "then", "main", { "One" } };
    // Three quotation marks, a carriage return and a backslash at the end are hard to keep in a
    // TOML string, and all of them have to survive the way to the file and back.
    record.queries.push_back({ .id = "q", .text = "Two \"\"\"\r\nlines\\", .messages = { { "Mara", false, "", "Why?", true } } });
    ASSERT_TRUE(pass::save_pass(book.path, record));
    EXPECT_EQ(pass::load_pass(book.path, "line-edit").value(), record);
    // The layout is fixed, so that a record changes only where its content does. Decisions are
    // written in the order of their keys, "a b" before "b", and a key with a space is put in
    // quotation marks.
    EXPECT_THAT(book.read("passes/line-edit.toml"),
        HasSubstr("left = 0\ncovered = [\n    \"1.md\",\n    \"2.md\",\n]\n\n[decisions]\n\"a b\" = false\nb = true\n\n[landed]\nat = \"then\"\n"
                  "on = \"main\"\nfrom_editor = [\"One\"]\nkept = []\n"));

    // An answer may also stand beside the question's text, without a list of messages. It is then
    // read as two messages, the editor's and the author's. An empty name is accepted, while the
    // first row below shows that a missing one is not.
    book.write("passes/old.toml", "name = ''\nqueries = [{ id = 'q', author = 'Tom', text = 'Why?', answer = 'So.' }]");
    EXPECT_THAT(pass::load_pass(book.path, "old")->queries[0].messages,
        ElementsAre(pass::Message { "Tom", false, "", "Why?", true }, pass::Message { "", true, "", "So." }));

    // The error has to name the key at fault, so that an author who edits the file by hand can
    // find it.
    std::pair<std::string, std::string> const broken[] = {
        { "editor = 'Tom'", "missing field `name`" },
        { "name = 'x'\n[landed]\nat = ''", "missing field `on`" },
        { "name = 'x'\ntaken = -1", "`taken`" },
        { "name = 'x'\nsent_at = 2020-01-01T00:00:00Z", "`sent_at`" },
        { "name = 'x'\ndecisions = { a = 1 }", "`a`" },
        { "name = '\xFF'", "reading" },
    };
    for (auto const& [text, why] : broken) {
        book.write("passes/x.toml", text);
        // Describing a pass would write the record, so it must fail while reading and leave the
        // broken file exactly as it is, with whatever can still be saved from it.
        auto const described = pass::describe_pass(book.path, "x", "Tom", {});
        ASSERT_FALSE(described) << text;
        EXPECT_THAT(full_text(described.error()), HasSubstr(why));
        EXPECT_EQ(book.read("passes/x.toml"), text);
    }
}

}
}
