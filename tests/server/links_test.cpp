// Any name in a received book may be a link to somewhere else. Every request that changes something is made once, in the
// order of a day's work, and before that on copies of the book in which one name at a time leads out.
#include "base/base64.hpp"
#include "folvane/gui/server/routes.hpp"
#include "folvane/project/new_book.hpp"
#include "tests/git_home.hpp"
#include "tests/server/small_book.hpp"
#include "tests/word_document.hpp"

#include <gmock/gmock.h>
#include <nlohmann/json.hpp>
#include <set>

namespace folvane::gui::server {
namespace {

namespace fs = std::filesystem;

constexpr auto first = "manuscript/01-one.md";
// A folder the book does not have yet is tried as well: try_with_link makes it first, so that a
// request which would create it meets the link.
constexpr std::string_view folders[] = { "removed", "figures", "build", "review", "themes", "fonts", "passes", "imported", "manuscript", ".folvane" };
constexpr std::string_view plain_files[] = { "book.toml", first, "reuse.toml", ".gitignore", "themes/athenaeum.toml", "build/.made.json", "build/road.pdf" };

// Answers one request in a fresh context, so nothing passes from one request to the next except
// through the files. A body makes it a POST, no body a GET. The token is the same on both sides,
// so no request fails for want of it.
ApiReply ask(fs::path const& book, std::string const& route, std::optional<Json> const& body)
{
    auto const context = std::make_shared<BookContext>();
    context->folder = book;
    context->window_token = "token";
    return answer_api_request({ .is_post = body.has_value(), .path = route, .token = "token", .context = context, .body = body.value_or(Json()) });
}

// Takes a picture of a folder as a map from path to content. A folder cannot be read as a file and
// is entered as "(folder)", so even an empty one that appears or vanishes makes two maps differ.
std::map<fs::path, std::string> all_in(fs::path const& folder)
{
    std::map<fs::path, std::string> all;
    for (auto const& entry : fs::recursive_directory_iterator(folder))
        all[entry.path()] = files::read(entry.path()).value_or("(folder)");
    return all;
}

// Holds a shelf with two books side by side: road, which the requests change, and other, from
// which pages are borrowed. The four parts of the day run in turn on the same road, and each
// relies on files the earlier ones left.
class Links : public testing::Test {
protected:
    Links()
    {
        git_home();
        auto source = project::import_source("road.docx", document).value();
        project::start_book(book, "Road", "Ann", { { "road.docx", document, std::move(source) } }, project::KeepDocument::Yes).value();
        // The requests and plain_files name book.toml, so the book file gets that name whatever it
        // was called when the book was made.
        fs::rename(project::find_book_file(book).value(), book / "book.toml");
        // Without this the book might already have a history, and /api/history/start is to begin
        // one.
        fs::remove_all(book / ".git");
        shelf.write("other/book.toml", "[book]\ntitle = \"Other\"\n");
        shelf.write("other/manuscript/01-night.md", "# Night\n\nIt fell.\n");
        shelf.write("other/manuscript/90-about.md", "# About the Author\n\n![](../figures/ann.png)\n");
        shelf.write("other/figures/ann.png", picture);
    }

    // Tries the request on 17 copies, one for each of the ten folders and seven files, and then
    // makes it on the real book. The copies are taken first, so each shows the state just before
    // the request. Only the real one has to answer 200, and its reply is returned because later
    // requests need the paths and ids in it.
    Json send(std::string const& route, Json const& body = Json::object())
    {
        for (auto const name : folders)
            try_with_link(name, true, route, body);
        for (auto const name : plain_files)
            try_with_link(name, false, route, body);
        sent.insert(route);
        auto const reply = ask(book, route, body);
        EXPECT_EQ(reply.status, 200) << route << " " << reply.body;
        return parse_json(reply.body).value();
    }

    // Moves one name of a copied book to an outside folder, puts a link in its place and makes the
    // request. The whole shelf is copied, since some requests reach for ../other.
    void try_with_link(fs::path const& name, bool is_folder, std::string const& route, Json const& body) const
    {
        TemporaryFolder const copy, outside;
        fs::copy(shelf.path, copy.path, fs::copy_options::recursive);
        auto const link = copy.path / "road" / name, target = outside.path / name.filename();
        // A folder is made if it is missing; for a file only its parent is, so the file itself may
        // still be absent.
        fs::create_directories(is_folder ? link : link.parent_path());
        // An absent file leaves a link that points to nothing. Writing through it would create the
        // target outside, which the comparison below notices. The rename works only within one
        // file system, so both temporary folders must share one.
        if (fs::exists(link))
            fs::rename(link, target);
        fs::create_symlink(target, link);

        auto const before = all_in(outside.path);
        // The answer is ignored: the request may be refused or may succeed, as long as nothing
        // outside is added, changed or removed.
        ask(copy.path / "road", route, body);
        EXPECT_TRUE(all_in(outside.path) == before) << route << " went through " << name;
    }

    // Questions change nothing here, so they are asked once, without links, and are not counted in
    // sent.
    Json look(std::string const& route) const { return parse_json(ask(book, route, std::nullopt).body).value(); }

    void write_and_arrange();
    void design_and_publish();
    void borrow();
    void review();

    // Must stay above book, which is initialised from its path.
    TemporaryFolder shelf;
    fs::path const book = shelf.path / "road";
    std::string const document = word::document(word::heading("One") + word::line("It was late.") + word::heading("Two") + word::line("It was early."));
    std::string const picture = files::read("tests/data/pictures/opaque.png").value();
    // The routes that had their turn, compared at the end with those the server offers.
    std::set<std::string, std::less<>> sent;
};

void Links::write_and_arrange()
{
    send("/api/history/start");
    // Asked directly, because send would demand a 200. The route is then entered by hand, or the
    // last check would miss it.
    EXPECT_EQ(ask(book, "/api/history/allow", Json { { "folder", "/" } }).status, 400) << "it lies in the book";
    sent.insert("/api/history/allow");
    send("/api/import/about", { { "name", "road.docx" }, { "data", encode_base64(document) } });
    send("/api/import/guess", { { "guess", import::docx::guess_keys[0].key }, { "on", false } });
    send("/api/new", { { "title", "Next" } });
    // Clears the new book away, so that it does not go along in every later copy.
    fs::remove_all(shelf.path / "next");

    auto const blocks = ir::blocks_to_value({ { ir::Para { .c = { { ir::Str { "Mine." } } } } } });
    send("/api/blocks", { { "path", first }, { "blocks", blocks } });
    // Changes the chapter behind the editor's back. Keeping mine is then tried twice, over a
    // differing file and, after the removal below, over none.
    shelf.write(fs::path("road") / first, "Theirs.\n");
    send("/api/blocks/keep-mine", { { "path", first }, { "blocks", blocks } });
    fs::remove(book / first);
    send("/api/blocks/keep-mine", { { "path", first }, { "blocks", blocks } });
    send("/api/file", { { "path", first }, { "content", "# One\n\nIt was late.\n\nAnd dark.\n" } });
    // The inner send runs first, as its reply gives the path for the outer one. The next two lines
    // work the same way.
    send("/api/chapter/join", { { "path", send("/api/chapter/split", { { "path", first }, { "at", 2u } })["created"] } });
    send("/api/element/kind", { { "path", send("/api/chapter/new", { { "title", "Three" } })["created"] }, { "kind", "preface" } });
    send("/api/chapter/remove", { { "path", send("/api/element/new", { { "kind", "epilogue" } })["created"] } });
    send("/api/order", { { "files", { first } } });
    send("/api/meta", { { "subtitle", "A Way" } });
    send("/api/page", { { "kind", "toc" }, { "on", false } });

    send("/api/save", { { "message", "More" } });
    send("/api/branch", { { "name", "other" } });
    shelf.write(fs::path("road") / first, "# One\n\nIt was otherwise.\n");
    // The cover in design_and_publish uses this picture, so that part has to run later.
    send("/api/media/add", { { "name", "a.png" }, { "data", encode_base64(picture) } });
    send("/api/save", { { "message", "Otherwise" } });
    send("/api/switch", { { "branch", "main" } });
    send("/api/switch", { { "branch", "other" } });
}

void Links::borrow()
{
    send("/api/reuse/borrow", { { "book", "../other" }, { "files", { "manuscript/90-about.md" } } });
    // The lender changes its page after the borrowing, so the update has new text to bring over.
    shelf.write("other/manuscript/90-about.md", "# About the Author\n\nShe writes.\n");
    send("/api/reuse/update", { { "page", "manuscript/90-about.md" } });
    send("/api/reuse/detach", { { "page", "manuscript/90-about.md" } });
    send("/api/reuse/teaser", { { "book", "../other" }, { "chapters", { "manuscript/01-night.md" } } });
}

void Links::review()
{
    send("/api/review/start", { { "pass", "first" } });
    // Ends the first pass, and the rest of the review goes on in the second.
    send("/api/review/give-up", { { "pass", "first" } });
    send("/api/review/start", { { "pass", "second" } });
    send("/api/pass/describe", { { "pass", "second" }, { "with", "Tom" } });
    auto const note = send("/api/comment", { { "pass", "second" }, { "text", "A note" } })["query"]["id"];
    send("/api/pass/answer", { { "pass", "second" }, { "id", note }, { "answer", "Yes." } });
    send("/api/pass/dismiss", { { "pass", "second" }, { "id", note } });

    // Differs from the chapter in one sentence and has a further chapter, so there is more than
    // one suggestion to decide on.
    auto const copy = word::document(word::heading("One") + word::line("It was quite otherwise.") + word::heading("New") + word::line("Theirs."));
    send("/api/review/bring-in", { { "name", "copy.docx" }, { "data", encode_base64(copy) } });
    send("/api/review/catch-up");
    send("/api/review/apply", { { "document", "copy.docx" } });
    auto const suggestion = look("/api/suggestions")["suggestions"][0]["id"];
    send("/api/pass/decide", { { "pass", "second" }, { "ids", { suggestion } }, { "keep", false } });
    send("/api/suggestion", { { "id", suggestion } });
    send("/api/review/checks", { { "pass", "second" } });
    // The list is asked for again, since the requests above have changed what is open.
    auto const chapter = look("/api/suggestions")["suggestions"].back()["id"]; // theirs, which has to be answered too
    send("/api/pass/decide", { { "pass", "second" }, { "ids", Json::array({ chapter }) }, { "keep", false } });
    send("/api/review/finish", { { "pass", "second" } });
}

void Links::design_and_publish()
{
    send("/api/design", { { "key", "type.size" }, { "value", "12pt" } });
    send("/api/design/action", { { "do", "reset" } });
    send("/api/design/action", { { "do", "duplicate" }, { "name", "Mine" } });
    send("/api/settings", { { "theme", "athenaeum" } });
    send("/api/production");

    std::string chapters;
    for (int count = 0; count < 14; ++count)
        chapters += "# Another\n\nWords.\n\n";
    shelf.write(fs::path("road") / first, chapters); // enough pages to bind
    send("/api/cover/declare", { { "front", "figures/a.png" } });
    send("/api/cover/wrap");
    // A reply without results is replaced by one empty object, which has no ok and so fails. An
    // empty loop would pass unnoticed.
    for (auto const& result : send("/api/build", { { "formats", { "epub", "html", "pdf" } } }).value("results", Json::array({ Json::object() })))
        EXPECT_TRUE(result.value("ok", false)) << result;
    // Stands in for the real file manager, so that the next request opens no window.
    set_file_manager([](fs::path const&) { return Result<void> {}; });
    send("/api/reveal");
    send("/api/carry", { { "family", "DejaVu Serif" } });
}

TEST_F(Links, LeadNoRequestOutOfTheBook)
{
    write_and_arrange();
    borrow();
    review();
    design_and_publish();
    // A route added to the server fails here until one of the parts above sends it.
    for (auto const route : served_paths(Method::Post))
        EXPECT_TRUE(sent.contains(route)) << route << " needs a place in this day's work";
}

}
}
