// A book that goes to an editor, and three ways to play that editor.
#pragma once

#include "base/base64.hpp"
#include "base/text.hpp"
#include "base/zip.hpp"
#include "folvane/import/markdown.hpp"
#include "folvane/import/sections.hpp"
#include "folvane/project/manuscript.hpp"
#include "folvane/render/docx.hpp"
#include "tests/server/history/book_with_history.hpp"
#include "tests/word_document.hpp"

namespace folvane::gui::server {

// Carries a book to an editor and back. A test writes a book, send() starts a pass and keeps the
// answer in "sent", one of the editors makes a changed copy, bring_in() hands it to the server,
// and the suggestions are settled before finish(). The document, patched copies, changed files and
// the pass's branch are all found through "sent", so send() has to come first.
class BookWithEditor : public BookWithHistory {
protected:
    using Texts = std::vector<std::string>;

    // ---- Books ----

    void write_book(std::map<std::string, std::string> const& files, std::string const& build = "") const
    {
        // Chapters of an earlier book would otherwise be read along with the new ones. Files
        // elsewhere, such as figures, stay.
        std::filesystem::remove_all(book.folder.path / "manuscript");
        // The text in "build" directly follows its table header, so it can hold plain keys and,
        // behind them, further tables.
        book.write("book.toml", "[book]\ntitle = \"The Long Road\"\nauthor = \"A. Writer\"\n\n[build]\n" + build);
        for (auto const& [name, text] : files)
            book.write(name, text);
    }

    // Small, and with all that a book can have.
    void write_everything() const
    {
        // Holds what is hard to match again after editing: two chapters called Interlude that both
        // end in "No.", a file without a heading, several chapters in one file, one without a
        // title, a soft hyphen and a non-breaking one, and a folder inside the folder.
        write_book(
            {
                { keeper, files::read("tests/data/chapters/everything.md").value() },
                { "manuscript/02-interlude.md", "# Interlude\n\nThe gulls had the island to themselves.\n\nNo.\n" },
                { "manuscript/03.md", "Nobody had given this night a name, and it went by all the same.\n" },
                { "manuscript/04-interlude.md", "# Interlude {#second}\n\nThe seals came ashore at dusk -- \"all of them\"...\n\nNo.\n" },
                { "manuscript/05-letters.md",
                    "# Letters\n\n## A subtitle\n\nby Anna Lee\n\nNotes\n\nA soft\u00ADly non\u2011breaking line\\\n\\\nin two.\n\n"
                    "# {#nameless}\n\nA second chapter without a title stands in the middle of a file.\n\n"
                    "#### Deep\n\n# Replies\n\nNone came before the winter was over.\n" },
                { "manuscript/later/06-spring.md", "# Spring\n\n![A gull](gull.png)\n\nThe ice went out on a Tuesday.\n" },
            },
            "manuscript = [\"manuscript/**/*.md\"]\n");
        // All pictures have the same bytes, so only their paths tell them apart.
        for (auto const* name :
            { "manuscript/bell.png", "figures/island.png", "figures/storm.png", "figures/wave.png", "manuscript/later/gull.png" })
            book.write(name, files::read("tests/data/pictures/opaque.png").value());
    }

    void copy_novel() const
    {
        // Removes the manuscript folder first, since copying onto chapters that already exist
        // would fail. The path of the novel is relative, so the tests must run from the top of the
        // source tree.
        write_book({});
        std::filesystem::copy("tests/data/books/sherlock/manuscript", book.folder.path / "manuscript");
    }

    // Opens the project anew each time and so shows what is on disk now.
    std::vector<ir::Section> sections() const { return project::read_manuscript(project::open(book.folder.path).value()).value(); }

    std::string titles() const
    {
        Texts titles;
        for (auto const& section : sections())
            titles.push_back(section.title.value_or("-"));
        return join(titles, ", ");
    }

    // ---- The way out ----

    Json send(std::string const& name = "copyedit", std::string const& editor = "")
    {
        // A pass needs the history. It is turned on only once, so a test can send several passes
        // of the same book.
        if (!files::exists(book.folder.path / ".git"))
            turn_on();
        // The latest pass replaces the one before, and the methods that use "sent" then speak of
        // the new one.
        sent = post("/api/review/start", { { "pass", name }, { "editor", editor } });
        EXPECT_EQ(refusal(sent), "");
        return sent;
    }
    std::string document() const { return files::read(sent.at("path").get<std::string>()).value(); }

    // Unpacks the whole archive into a map sorted by name, which word::archive can pack again
    // after changes.
    static word::Members members_of(std::string const& archive)
    {
        auto const reader = zip::Reader::open(archive).value();
        word::Members members;
        for (auto const& name : reader.names())
            members[name] = reader.read(name, 100'000'000).value();
        return members;
    }

    // ---- Editors ----

    std::string saved_by_libreoffice(std::string_view edits = "[]", std::string const& copy = "") const
    {
        // The editing takes place in a folder of its own, where the script finds the document, the
        // list of edits and a picture to insert. Without a copy it starts from the document last
        // sent; with one, a second editor can go on from the first.
        TemporaryFolder const desk;
        desk.write("sent.docx", copy.empty() ? document() : copy);
        desk.write("edits.json", edits);
        desk.write("picture.png", files::read("tests/data/pictures/palette.png").value());
        // The script's path is made absolute because the command runs in the other folder, and
        // quoted in case it contains spaces.
        auto const said
            = run_in(desk.path, "'" + std::filesystem::absolute("tools/play_editor.py").string() + "' sent.docx copy.docx edits.json");
        EXPECT_FALSE(said.ends_with("(failed)")) << said;
        return desk.read("copy.docx");
    }

    // Without tracking anything.
    std::string retyped(std::vector<ir::Section> const& sections, std::vector<render::docx::DocxQuery> const& comments = {}) const
    {
        // Every call writes over this same file. The bytes are returned, so copies made earlier
        // stay as they were.
        auto const file = book.folder.path / "review" / "~retyped";
        EXPECT_TRUE(render::docx::write_pass_docx(sections, file, book.folder.path, comments));
        return files::read(file).value();
    }
    // Takes the way of a chapter through the Markdown reader and the classifier, so a test can
    // write the editor's text as Markdown.
    std::string retyped(std::string_view markdown) const
    {
        return retyped(import::sections::classify(import::markdown::read(markdown), 1, {}, {}));
    }

    // By hand, in the document's own XML: each text is replaced where it first stands.
    std::string patched(std::vector<std::pair<std::string, std::string>> const& changes) const
    {
        // The changes are made in order, each on the result of those before. A text is looked for
        // in the members by name order and has to stand there in one piece: words that the XML
        // divides between two runs are not found.
        auto members = members_of(document());
        for (auto const& [old_text, new_text] : changes) {
            auto const member = std::ranges::find_if(members, [&](auto const& member) { return member.second.contains(old_text); });
            EXPECT_NE(member, members.end()) << old_text;
            // The expectation above doesn't end the method, so a text that wasn't found must not
            // be followed here.
            if (member != members.end())
                member->second.replace(member->second.find(old_text), old_text.size(), new_text);
        }
        return word::archive(members);
    }

    // ---- The way back ----

    Json try_to_bring_in(
        std::string const& copy, std::string const& name = "copy.docx", std::string const& pass = "", std::string const& whose = "") const
    {
        // The copy goes as base64, as JSON can't carry raw bytes. The answer comes back unjudged,
        // for tests that expect a refusal.
        return post("/api/review/bring-in", { { "name", name }, { "data", encode_base64(copy) }, { "pass", pass }, { "whose", whose } });
    }
    // Where it can't be told whose copy it is, the answer says so, and nothing is read.
    Json bring_in(std::string const& copy, std::string const& pass = "", std::string const& whose = "") const
    {
        auto const answer = try_to_bring_in(copy, "copy.docx", pass, whose);
        EXPECT_EQ(refusal(answer), "");
        return answer;
    }

    Json suggestions() const { return get("/api/suggestions").at("suggestions"); }
    // One line for each suggestion, such as "grey → gray", with " (adrift)" behind it when its
    // place in the book is no longer found.
    Texts changes() const
    {
        Texts changes;
        for (auto const& one : suggestions())
            changes.push_back(one.value("before", "") + " → " + one.value("after", "") + (one.at("anchored") ? "" : " (adrift)"));
        return changes;
    }

    // Returns the refusal, which is empty when all went well. The answer is passed by value
    // because the id is added to it.
    std::string settle(Json const& suggestion, Json answer) const
    {
        answer["id"] = suggestion.at("id");
        return refusal(post("/api/suggestion", answer));
    }
    std::string take(Json const& suggestion) const { return settle(suggestion, { { "keep", true } }); }
    std::string leave(Json const& suggestion) const { return settle(suggestion, { { "keep", false } }); }
    std::string reopen(Json const& suggestion) const { return settle(suggestion, { { "reopen", true } }); }
    void take_all() const
    {
        for (auto const& suggestion : suggestions()) {
            // One that was taken before and has lost its place since is passed over. All others
            // must be taken without a refusal, even those already taken that still have their
            // place.
            auto const was_changed_since = suggestion["state"] == "took" && suggestion["anchored"] == false;
            EXPECT_EQ(was_changed_since ? "" : take(suggestion), "") << suggestion;
        }
    }

    Json finish(Json const& choices = Json::object(), std::string const& pass = "") const
    {
        return post("/api/review/finish", { { "choices", choices }, { "pass", pass } });
    }

    // For all chapters that the copy hasn't got: "mine" keeps them, "theirs" takes them out.
    Json say_of_missing(std::string const& side) const
    {
        auto choices = Json::object();
        auto const plan = get("/api/review/plan");
        // Conflicts that must be settled are left out, so that a test has to decide on them
        // itself.
        for (auto const& conflict : plan["plan"]["conflicts"])
            if (conflict["must_be_settled"] == false)
                choices[conflict.value("id", "")] = side;
        return choices;
    }

    std::string changed_files() const
    {
        // "add -AN" only announces new files, which is enough for the diff to list them, and the
        // reset takes that back. Without renames, a moved chapter appears under both its names.
        return run("git add -AN . && git diff --name-only --no-renames " + sent.value("from", "") + "; git reset -q");
    }
    // Reads the file from the branch of the pass and not from the folder, where it may differ.
    std::string on_line(std::string const& name) const { return run("git show '" + sent.value("branch", "") + ":" + name + "'"); }

    std::string const keeper = "manuscript/01-keeper.md";
    // Null until send() has been called.
    Json sent;
};

}
