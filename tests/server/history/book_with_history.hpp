// The small book with the requests of its history, and git to look at what they did.
#pragma once

#include "tests/git_home.hpp"
#include "tests/server/small_book.hpp"

#include <gmock/gmock.h>

namespace folvane::gui::server {

// Wraps the requests so that a test reads as a few moves: turn_on first, then record, start and
// go. start and go return the refusal, which is empty if all went well.
class BookWithHistory : public testing::Test {
protected:
    Json get(std::string path, std::string_view query = "") const { return parse_json(book.get(std::move(path), query).body).value(); }
    Json post(std::string path, Json const& body = Json::object()) const { return parse_json(book.post(std::move(path), json_text(body)).body).value(); }
    static std::string refusal(Json const& answer) { return answer.value("error", ""); }

    void turn_on() const { ASSERT_EQ(refusal(post("/api/history/start")), ""); }
    // at throws if the answer has no id, so a save that failed cannot pass unnoticed.
    std::string record(std::string_view name = "More") const { return post("/api/save", { { "message", name } }).at("id"); }
    // Asks for unrecorded writing to be recorded first. go does not ask for that, and is refused
    // instead.
    std::string start(std::string_view line, std::string_view from = "") const
    {
        return refusal(post("/api/branch", { { "name", line }, { "from", from }, { "record", true } }));
    }
    std::string go(std::string_view line) const { return refusal(post("/api/switch", { { "branch", line } })); }

    std::string run(std::string const& command) const { return run_in(book.folder.path, command); }
    std::string status() const { return run("git status --short --branch"); }
    std::string read(std::string const& name) const { return book.folder.read(name); }

    // Members are built in this order, so git_home is called before the book exists.
    TemporaryFolder const& home = git_home();
    SmallBook book;
    std::string const storm = "manuscript/01-storm.md", morning = "manuscript/02-morning.md";
};

}
