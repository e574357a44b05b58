// A small book, and another one to borrow from.
#pragma once

#include "tests/server/small_book.hpp"

#include <gmock/gmock.h>

namespace folvane::gui::server {

using Names = std::vector<std::string>;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// CRLF, quotation marks and no last newline, to catch any step that does not keep bytes as they
// are.
inline std::string const about = "manuscript/90-about.md", about_text = "# About the Author\r\n\r\nShe lives in \"Leeds\" with a dog.";
inline std::string const arrival = "manuscript/01-arrival.md", ship = "manuscript/2_the-ship.md";

// A whole book in a folder of its own, deleted with it. Tests may make a second one.
struct Lender : TemporaryFolder {
    Lender()
    {
        write("book.toml", "[book]\ntitle = 'Night Crossing'\n");
        write(arrival, "# Arrival\n\nThey came by night.\n");
        write(ship, "# The Ship\n\nIt was old.\n");
        write(about, about_text);
    }
    // The path as seen from the borrowing book, which works because both temporary folders lie
    // side by side.
    std::string from() const { return "../" + path.filename().string(); }
};

// The borrowing book is the fixture itself, so plain write() and folder mean this side, and lender
// the other.
struct TwoBooks : SmallBook, testing::Test {
    Lender lender;

    static Json answer(ApiReply const& reply) { return parse_json(reply.body).value(); }
    // Empty when the reply has no error, so comparing with "" is how tests check for success.
    static std::string refusal(Json const& answer) { return answer.value("error", ""); }

    Json send(std::string const& what, Json const& body) const { return answer(post("/api/reuse/" + what, json_text(body))); }
    Json borrow(Names const& files) const { return send("borrow", { { "book", lender.from() }, { "files", files } }); }
    Json update(std::string const& page, bool anyway = false) const { return send("update", { { "page", page }, { "over_my_edits", anyway } }); }
    Json teaser(std::string const& called, Names const& chapters = { arrival, ship }) const
    {
        return send("teaser", { { "book", lender.from() }, { "called", called }, { "chapters", chapters } });
    }

    Json shown() const { return answer(get("/api/reuse")); }
    // Looks at the first page only, so it suits tests with one borrowed page.
    std::string standing() const { return shown()["pages"][0].value("standing", ""); }
    Names order() const { return answer(get("/api/state"))["files"]; }
    // Replaces the settings whole. What an earlier call added is gone.
    void say(std::string const& toml) const { write("book.toml", "[book]\ntitle = 'The Long Road'\n" + toml); }

    // Files with their bytes, and folders.
    static std::map<std::string, std::string> all_in(TemporaryFolder const& folder)
    {
        std::map<std::string, std::string> all;
        // Links to folders are listed but not entered, so one that leads back up cannot make this
        // run forever. The map sorts by path, as the walk has no fixed order.
        for (auto const& entry : std::filesystem::recursive_directory_iterator(folder.path))
            all[entry.path().string()] = folder.read(entry.path());
        return all;
    }
};

}
