// One book on two machines. Between them files arrive one after another, in part, with other times, other spellings of their names,
// or as git left them.
#include "base/text.hpp"
#include "folvane/gui/server/changes.hpp"
#include "tests/server/review/book_with_editor.hpp"

namespace folvane::gui::server {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using namespace std::string_literals;

// Files come in through arrive, and the tests then ask the server what it makes of them: findings
// gives the messages of the check, preview_has looks into the preview for a Kindle.
class TwoMachines : public BookWithEditor {
protected:
    // As a synchronising program does it, with a time from the other machine.
    void arrive(std::string const& name, std::string_view bytes) const
    {
        // The bytes are written beside the book's files and renamed into place, so the name goes
        // from the old file to the whole new one in a single step. Both paths lie in the book's
        // folder because a rename can't cross to another disk.
        auto const file = book.folder.path / name, arriving = book.folder.path / ".arriving";
        std::filesystem::create_directories(file.parent_path());
        ASSERT_TRUE(files::write(arriving, bytes));
        // Thirty hours back makes the new file look older than the one it replaces. Whoever looks
        // only for a later time would miss it.
        std::filesystem::last_write_time(arriving, std::filesystem::file_time_type::clock::now() - std::chrono::hours(30));
        std::filesystem::rename(arriving, file);
    }

    bool preview_has(std::string_view words) const { return book.get("/api/preview", "device=kindle").body.contains(words); }

    Texts findings() const
    {
        Texts messages;
        auto const check = get("/api/check");
        for (auto const& finding : check.at("findings"))
            messages.push_back(finding.at("message"));
        return messages;
    }
};

TEST_F(TwoMachines, AChapterThatCannotBeReadKeepsNobodyFromTheOthers)
{
    struct {
        std::string why, bytes, said;
    } const cases[] = {
        { "another program's UTF-16", "\xFF\xFE#\0 \0O\0n\0e\0\n\0"s, "It is UTF-16 text." },
        { "without a mark at its start", "#\0 \0O\0n\0e\0\n\0"s, "It is UTF-16 text." },
        { "arrived in part", "# One\n\nIt was sch\xC3", "It ends in the middle of a letter" },
        { "made room for, and not there yet", std::string(200, '\0'), "It is empty but for its size." },
        { "half of it is there", "# One\n\nIt was late." + std::string(200, '\0'), "A part of it is empty but for its size" },
        { "an old program's letters", "# One\n\nCaf\xE9.\n", "Line 3 is no UTF-8 text." },
    };
    // Each round replaces the same chapter. The book as a whole must still open, list both
    // chapters and say what is wrong, while whatever would write the chapter or build from it is
    // refused for the same reason.
    for (auto const& [why, bytes, said] : cases) {
        arrive(storm, bytes);
        auto const state = get("/api/state");
        ASSERT_EQ(refusal(state), "") << why;
        EXPECT_THAT(state["files"], ElementsAre(storm, morning)) << why;
        EXPECT_TRUE(preview_has(said)) << why;
        EXPECT_THAT(findings(), testing::Contains(HasSubstr(storm + " can’t be read. " + said))) << why;

        auto const chapter = get("/api/blocks", "path=" + storm);
        EXPECT_EQ(chapter["editable"], false) << why;
        EXPECT_THAT(chapter.value("reason", ""), HasSubstr(said)) << why;
        auto const blocks = get("/api/blocks", "path=" + morning)["blocks"];
        // The blocks are good ones from the other chapter, so a refusal can only be about the file
        // they would go to. The join names morning and is refused all the same, since the chapter
        // before it is the one that can't be read.
        std::pair<std::string, Json> const writers[] = {
            { "/api/blocks", { { "path", storm }, { "blocks", blocks } } },
            { "/api/file", { { "path", storm }, { "content", "Other words." } } },
            { "/api/element/kind", { { "path", storm }, { "kind", "prologue" } } },
            { "/api/chapter/split", { { "path", storm }, { "at", 1 } } },
            { "/api/chapter/join", { { "path", morning } } },
            { "/api/build", { { "formats", { "epub" } } } },
        };
        for (auto const& [route, body] : writers)
            EXPECT_THAT(refusal(post(route, body)), HasSubstr(said)) << why << ": " << route;
        // Compared byte for byte after all the refusals: what is there may be the only copy until
        // the rest arrives.
        EXPECT_EQ(read(storm), bytes) << why;
    }
    arrive(storm, "# One\n\nIt was schön.\n");
    EXPECT_EQ(get("/api/blocks", "path=" + storm)["editable"], true);
}

TEST_F(TwoMachines, AChapterOfTheOrderThatHasNotArrivedIsMissed)
{
    // The missing chapter stands between the two that are there, so that its place can be followed
    // when the order changes.
    auto const order = "[book]\ntitle = \"T\"\n[build]\norder = [\"manuscript/02-morning.md\", \"manuscript/03-late.md\", \"manuscript/01-storm.md\"]\n";
    book.write("book.toml", order);
    auto const said = "manuscript/03-late.md can’t be read. The book file names it, but it isn’t there."s;
    auto const is_missed = testing::Contains(HasSubstr(said));
    EXPECT_THAT(findings(), is_missed);
    EXPECT_THAT(refusal(post("/api/build", { { "formats", { "epub" } } })), HasSubstr(said));
    EXPECT_THAT(refusal(get("/api/blocks", "path=manuscript/03-late.md")), HasSubstr("isn’t there"));
    EXPECT_THAT(get("/api/state")["files"], ElementsAre(morning, storm));

    // The new order names only the two files that are there. The missing one stood after morning
    // and is written after morning again, as the last of three, instead of being dropped.
    post("/api/order", { { "files", { storm, morning } } });
    EXPECT_THAT(read("book.toml"), HasSubstr("[\"manuscript/01-storm.md\", \"manuscript/02-morning.md\", \"manuscript/03-late.md\"]")) << "it keeps its place";
    arrive("manuscript/03-late.md", "# Late\n\nAt last.\n");
    EXPECT_THAT(findings(), testing::Not(is_missed));
    EXPECT_THAT(get("/api/state")["files"], ElementsAre(storm, morning, "manuscript/03-late.md"));

    // What the author takes out is not missed, not even when its file is thrown away.
    post("/api/chapter/remove", { { "path", "manuscript/03-late.md" } });
    std::filesystem::remove_all(book.folder.path / "removed");
    EXPECT_THAT(findings(), testing::Not(is_missed));

    book.write("book.toml", order); // by hand it was taken away before
    EXPECT_THAT(findings(), is_missed);
    // Removing works without a file: it is enough that the order names the chapter.
    EXPECT_EQ(refusal(post("/api/chapter/remove", { { "path", "manuscript/03-late.md" } })), "");
    EXPECT_THAT(findings(), testing::Not(is_missed));
}

TEST_F(TwoMachines, TheCheckNamesCopies)
{
    // The copy has a sentence more than the chapter, so it can't be known by equal contents. Its
    // name tells.
    book.write("manuscript/01-storm-LAPTOP.md", read(storm) + "\nIt rained.\n");
    EXPECT_THAT(findings(), testing::Contains("manuscript/01-storm-LAPTOP.md is a copy of manuscript/01-storm.md, so it is not in the book."));
    EXPECT_THAT(get("/api/state")["files"], ElementsAre(storm, morning));

    // It stays one when its chapter leaves.
    post("/api/chapter/remove", { { "path", storm } });
    // With the chapter gone, the copy must not move up into the book in its place. The finding
    // below also has a new name for it: the LAPTOP in it has become "conflicted copy 1".
    EXPECT_THAT(get("/api/state")["files"], ElementsAre(morning));
    EXPECT_THAT(findings(), testing::Contains("manuscript/01-storm (conflicted copy 1).md is a copy of manuscript/01-storm.md, so it is not in the book."));
}

TEST_F(TwoMachines, AnotherSpellingIsTheSameFile)
{
    // They differ in two ways: the first is a capital U with a combining diaeresis after it, the
    // second a small ü as one character. Neither the bytes nor a comparison that only ignores case
    // would match them.
    auto const mac = "U\u0308ber"s, others = "\u00FCber"s; // "Über" and "über"
    book.write("book.toml", "[book]\ntitle = \"T\"\n[build]\norder = [\"02-morning.md\", \"" + others + ".md\", \"01-storm.md\"]\n");
    // The chapter has no heading. Its file has the one spelling, while the order, the link to the
    // picture and the link from the storm use the other.
    arrive("manuscript/" + mac + ".md", "![A map](<" + others + " map.png>)\n\nIt was late.\n");
    arrive("manuscript/" + mac + " map.PNG", files::read("tests/data/pictures/opaque.png").value());
    book.write(storm, "# The Storm\n\nSee [there](#" + others + ").\n");

    EXPECT_THAT(get("/api/state")["files"], ElementsAre(morning, "manuscript/" + mac + ".md", storm));
    EXPECT_THAT(findings(), testing::Not(testing::Contains(HasSubstr("not found"))));
    EXPECT_TRUE(preview_has("map.PNG"));
    // The file is found although its ending is PNG and its first letter is spelt otherwise. %20 is
    // the space in its name.
    EXPECT_EQ(book.get("/api/media", "path=manuscript/" + others + "%20map.png").content_type, "image/png");
    auto const whole = project::load_book(project::open(book.folder.path).value()).value();
    // The id is in small letters and composed, whichever way the file is spelt, and so the link
    // #über finds it.
    EXPECT_NE(std::ranges::find(whole.sections, others, &ir::Section::id), whole.sections.end());

    // With both there, each is itself.
    arrive("manuscript/" + others + " map.png", "another");
    arrive("manuscript/" + mac + ".md", read("manuscript/" + mac + ".md"));
    // A file with exactly the name in the link now goes before the one that only matches by
    // another spelling.
    EXPECT_FALSE(preview_has("map.PNG"));
}

TEST_F(TwoMachines, TheCheckNamesTheMarksOfAMerge)
{
    book.write(morning, "# Morning\n\n<<<<<<< HEAD\nThe sun rose.\n=======\nThe sun set.\n>>>>>>> other\n\n<<<<<<< HEAD\nA.\n=======\n>>>>>>> other\n");
    EXPECT_THAT(findings(), testing::Contains(HasSubstr(morning + " has the marks of an unfinished merge in lines 3, 9")));
    // Four spaces make it a code block, in which the marks are the author's own text.
    book.write(morning, "# Morning\n\n    <<<<<<< HEAD\n\nThat is how git marks it.\n");
    EXPECT_THAT(findings(), testing::Not(testing::Contains(HasSubstr("unfinished merge"))));
}

TEST_F(TwoMachines, AWindowHearsOfTheFirstChapters)
{
    // The whole folder is gone before the window opens, so there is no manuscript folder to watch
    // at first. The first arrival makes it.
    std::filesystem::remove_all(book.folder.path / "manuscript");
    book.open_window();
    // The text has a new number each time, so that every arrival is a change, whenever the
    // watching begins. At the end of the test the jthread asks the loop to stop and waits for it,
    // before the book is taken down.
    std::jthread const other_machine([&](std::stop_token const& stop) {
        for (int time = 0; !stop.stop_requested(); ++time) { // nobody knows when the watcher looks first
            arrive(storm, "# The Storm\n\nIt was " + std::to_string(time) + " o’clock.\n");
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
        }
    });
    EXPECT_THAT(get("/api/changes", "since=0&wait=20")["changed"], testing::Contains(storm));
}

// A pointer is the short text that Git LFS records in place of a large file, with the file's
// SHA-256 and its size. These tests tell apart what the version has, pointer or picture, and what
// lies in the folder.
class LargeFiles : public TwoMachines {
protected:
    // Ids such as aa are no real fingerprints, so nothing can be fetched for them. If the picture
    // in the folder were overwritten, it could not be had back.
    static std::string pointer(std::string const& id) { return "version https://git-lfs.github.com/spec/v1\noid sha256:" + id + "\nsize 12345\n"; }

    // Both lines have the map as git keeps it, and the folder has the picture itself: git has put it there.
    void begin(std::string const& attributes) const
    {
        // The caller chooses the file for these lines. Git heeds them only in one called
        // .gitattributes, so another name gives a book without attributes.
        book.write(attributes, "*.png filter=lfs diff=lfs merge=lfs -text\n");
        book.write(map, pointer("aa"));
        turn_on();
        run("git add -A && git commit -qm Map");
        ASSERT_EQ(start("other"), "");
        book.write(map, pointer("bb"));
        run("git add -A && git commit -qm 'Another map'");
        // Must come after the last commit. No filter is set up here, so git add would record the
        // picture itself in place of the pointer.
        book.write(map, picture);
    }

    void go_there_and_back() const
    {
        // begin ends on other, so this leads away and back. The two lines have different pointers,
        // aa and bb, yet the map is named among the files left alone and keeps its bytes.
        for (std::string const line : { "main", "other" }) {
            auto const answer = post("/api/switch", { { "branch", line } });
            EXPECT_EQ(answer["left"], Json::array({ map })) << answer;
            EXPECT_EQ(read(map), picture) << line;
        }
    }

    std::string const map = "figures/map.png", picture = files::read("tests/data/pictures/opaque.png").value();
};

TEST_F(LargeFiles, StayAsTheyAreAndVersionsKeepWhatGitRecorded)
{
    begin(".gitattributes");
    go_there_and_back();
    book.write(morning, "The sun set.\n");
    record();
    // The folder has the picture, which differs from the pointer in the version. Recording the
    // chapter must not take that for a change of the map.
    EXPECT_EQ(run("git show other:" + map), pointer("bb"));
}

// Another machine would get nothing but the short texts.
TEST_F(LargeFiles, AreRecordedAsTheyAreWhereGitHasNoFilter)
{
    book.write(".gitattributes", "*.png filter=lfs diff=lfs merge=lfs -text\n");
    book.write(map, picture);
    turn_on();
    // cmp prints nothing when both are the same, so an empty answer means that the version has the
    // picture itself.
    EXPECT_EQ(run("git show HEAD:" + map + " | cmp - " + map), "");
    EXPECT_EQ(start("other"), "");
    book.write(map, "another picture");
    record();
    EXPECT_EQ(run("git show HEAD:" + map), "another picture");
    EXPECT_EQ(go("main"), "");
    EXPECT_EQ(read(map), picture);
    // The bytes that came back are those that were recorded, so moving between the lines leaves
    // nothing to record.
    EXPECT_EQ(get("/api/history")["unrecorded"], false);
}

// Git's own filter writes such a text, and keeps the file by its fingerprint.
TEST_F(LargeFiles, AreRecordedAsGitDoesItAndComeBack)
{
    book.write(".gitattributes", "*.png filter=lfs diff=lfs merge=lfs -text\n");
    turn_on();
    // With this setting the filter that the attributes name exists, and the version gets a pointer
    // where the test before had the picture.
    run("git config filter.lfs.clean 'git-lfs clean -- %f'");
    // sha256sum prints 64 hexadecimal digits and then the name.
    auto const fingerprint = [&](std::string const& name) { return run("sha256sum " + name).substr(0, 64); };
    book.write(map, picture);
    record();
    auto const text = "version https://git-lfs.github.com/spec/v1\noid sha256:" + fingerprint(map) + "\nsize " + std::to_string(picture.size()) + "\n";
    EXPECT_EQ(run("git show HEAD:" + map), text);
    EXPECT_EQ(start("other"), "");
    book.write(map, "another picture");
    record();
    EXPECT_EQ(get("/api/history")["unrecorded"], false);
    EXPECT_EQ(go("main"), "");
    // The version on main has only the pointer, so the picture has to come from what was kept
    // under its fingerprint.
    EXPECT_EQ(read(map), picture);
    EXPECT_EQ(go("other"), "");
    EXPECT_EQ(read(map), "another picture");

    // truncate makes a file that is large in size but takes next to no room. It lies in git's own
    // folder, so it must not count as a large file of the book.
    run("truncate -s 600M .git/lfs/objects/recording");
    EXPECT_EQ(get("/api/history")["tracked"], true);
}

TEST_F(LargeFiles, ThatNoVersionTakesInAreNamed)
{
    turn_on();
    run("mkdir -p figures && truncate -s 600M " + map);
    // The map is the one change and no version takes it in, so nothing is saved. The history names
    // it instead.
    EXPECT_EQ(post("/api/save", { { "message", "With the map" } })["saved"], false);
    EXPECT_EQ(get("/api/history")["too_large"], Json({ map }));

    // Git LFS has taken it in, and then it was drawn anew.
    auto const recorded = "version https://git-lfs.github.com/spec/v1\noid sha256:" + std::string(64, 'a') + "\nsize 629145600\n";
    // 629145600 is 600 times 1024 times 1024, the size of the map in the folder. The fingerprint
    // is made up and fits no file, so what follows rests on the size.
    book.write(".gitattributes", "*.png filter=lfs diff=lfs merge=lfs -text\n");
    book.write("text", recorded);
    // Puts the pointer into the index under the map's name without git reading the large file:
    // hash-object stores the text, and update-index enters its hash as an ordinary file. The
    // commit then takes the index as it is.
    run("git add .gitattributes && git update-index --add --cacheinfo 100644,$(git hash-object -w text)," + map + " && rm text && git commit -qm Map");
    EXPECT_FALSE(get("/api/history").contains("too_large"));
    // One megabyte more than the pointer says: the map is no longer the one that was recorded, so
    // it is named again.
    run("truncate -s 601M " + map);
    EXPECT_EQ(get("/api/history")["too_large"], Json({ map }));
    book.write(morning, "The sun set.\n");
    record();
    EXPECT_EQ(run("git show HEAD:" + map), recorded);
}

TEST_F(LargeFiles, StayInAVersionAsGitRecordedThem)
{
    turn_on();
    book.write(map, "A sketch");
    record();
    run("truncate -s 600M " + map);
    book.write(morning, "The sun set.\n");
    record();
    // The map has outgrown what a version takes in. The version keeps the last one recorded,
    // rather than going without the map as if it had been deleted.
    EXPECT_EQ(run("git show HEAD:" + map), "A sketch");
    EXPECT_EQ(get("/api/history")["too_large"], Json({ map }));
}

TEST_F(LargeFiles, StayAsTheyAreWhereAFolderHasTheAttributes)
{
    begin("figures/.gitattributes");
    go_there_and_back();
}

TEST_F(LargeFiles, AreKnownByTheirPointersWhereNoAttributesTell)
{
    // In notes.txt the lines are mere text to git. What is left to tell that the map is a large
    // file is the pointer in the recorded versions.
    begin("notes.txt");
    record();
    EXPECT_EQ(post("/api/switch", { { "branch", "main" } })["left"], Json::array({ map }));
    EXPECT_EQ(read(map), picture);
}

class PassOnTwoMachines : public TwoMachines {
protected:
    // Ben's clone, with a window.
    Json ask_there(std::string path, std::optional<Json> const& body = {}, std::string_view query = "") const
    {
        // A new context for each question, so nothing is remembered from one to the next and the
        // answers come from what the clone has on disk. The request is a POST when there is a
        // body, and a GET otherwise.
        auto const window = std::make_shared<BookContext>();
        window->folder = there.path / "book";
        window->window_token = "token";
        return parse_json(answer_api_request({ .is_post = body.has_value(), .path = std::move(path), .query = parse_query(query), .token = "token", .context = window, .body = body.value_or(Json()) }).body).value();
    }
    std::string run_there(std::string const& command) const { return run_in(there.path / "book", command); }

    TemporaryFolder const there;
};

TEST_F(PassOnTwoMachines, WhatAPassNeedsTravelsOrIsMissed)
{
    send();
    bring_in(retyped("# The Storm\n\nIt was early.\n\nThe sun rose over the hills and all was still in town.\n"));
    ASSERT_EQ(changes(), Texts { "It was late. → It was early." });
    record("With the answers");
    EXPECT_EQ(run("git clone -q . '" + (there.path / "book").string() + "'"), "");

    // A clone makes a local branch for main alone and has the others as origin/ and their name.
    // The pass is known there, but its review branch is not yet a local one.
    auto const elsewhere = ask_there("/api/pass", {}, "name=copyedit");
    EXPECT_EQ(elsewhere["elsewhere"], true) << elsewhere;
    EXPECT_THAT(refusal(ask_there("/api/review/finish", Json { { "pass", "copyedit" } })), HasSubstr("not on this machine"));

    EXPECT_EQ(run_there("git branch -q --no-track review/copyedit origin/review/copyedit"), "");
    EXPECT_EQ(ask_there("/api/suggestions")["suggestions"].size(), 1);
    EXPECT_EQ(ask_there("/api/pass", {}, "name=copyedit")["stage"], "read-in");
    EXPECT_THAT(refusal(ask_there("/api/review/finish", Json { { "pass", "copyedit" } })), HasSubstr("have not been answered yet"));

    // The draft there is older than what went out.
    EXPECT_EQ(run_there("git checkout -q --orphan older && git commit -q -m Older && git branch -q -f main && git checkout -q main"), "");
    EXPECT_THAT(refusal(ask_there("/api/review/finish", Json { { "pass", "copyedit" } })), HasSubstr("went out from a version that main does not have"));
}

TEST_F(PassOnTwoMachines, ACopyIsKnownByWhatItHolds)
{
    auto const catch_up = [&] { return json_text(post("/api/review/catch-up")); };
    std::string const nothing = R"({"read_in":[],"trouble":[]})";
    send();
    auto const name = "review/" + std::filesystem::path(sent.value("path", "")).filename().string();
    arrive(name, document());
    // The same bytes with a time an hour ahead: a later time alone must not count as an answer
    // from the editor.
    std::filesystem::last_write_time(book.folder.path / name, std::filesystem::file_time_type::clock::now() + std::chrono::hours(1));
    EXPECT_EQ(catch_up(), nothing) << "untouched, with a new time";
    EXPECT_EQ(get("/api/history")["stage"]["name"], "sent");

    auto const copy = patched({ { "late", "early" } });
    // A docx is a zip, whose directory is at its end, so the first half can't be opened. The
    // trouble is told once, and the same half is not tried again.
    arrive(name, copy.substr(0, copy.size() / 2));
    EXPECT_THAT(catch_up(), HasSubstr(R"("trouble":[{)"));
    EXPECT_EQ(catch_up(), nothing) << "nothing new since";
    // It has an old time, as the half had, so only its contents show that it is new. Having failed
    // on the half must not keep the whole copy out.
    arrive(name, copy);
    EXPECT_THAT(catch_up(), HasSubstr(R"("changed":true)")) << "complete, with an old time";
    EXPECT_EQ(catch_up(), nothing);
}

}
}
