/*
 * Asks for one address after another out of a small book and looks at the answer alone, so no
 * window and no running program is needed. An answer is a status, a list of headers and a body.
 * The helpers boil it down to a few words, which lets one table pair addresses with results. The
 * tests then go from routing and the token, to the nonce that ties a page to its scripts, to
 * bodies that are posted.
 */
#include "folvane-app/interface_requests.hpp"

#include "tests/server/small_book.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <set>

namespace folvane::app {

namespace {

// A header that is missing gives an empty text, so the expectation fails with a readable
// difference instead of reading past the end. The name must match in upper and lower case too.
std::string header(PageAnswer const& answer, std::string_view name)
{
    auto const found = std::ranges::find(answer.headers, name, &std::pair<std::string, std::string>::first);
    return found == answer.headers.end() ? "" : found->second;
}

// What the page asked for, in short.
std::string kind_of(PageAnswer const& answer)
{
    // A page is told by its body, before any header is looked at.
    if (answer.body.starts_with("<!doctype html>"))
        return "page";
    if (header(answer, "Content-Type").starts_with("text/javascript"))
        return "script";
    // What is neither page nor script keeps its status and its body up to the first colon: a 403
    // with {"error":"..."} becomes 403 {"error". A body without a colon is kept whole.
    return std::to_string(answer.status) + " " + answer.body.substr(0, answer.body.find_first_of(":"));
}

}

TEST(InterfaceRequests, FindWhatTheAddressMeans)
{
    gui::server::SmallBook const book;
    struct {
        // The start of each path may name the window or leave it out. The token "tokens" begins
        // with the right one and is still refused, so the whole of it has to match. With the right
        // token an unknown or wrongly capitalised path gives 404 and not 403.
        std::string_view address, kind;
    } const cases[] = {
        { "", "page" },
        { "/", "page" },
        { "/main", "page" },
        { "/main/", "page" },
        { "/index.html?x=1", "page" },
        { "/main/assets/editor.js", "script" },
        { "/api/state?t=token", "200 {\"book_file\"" },
        { "/main/api/state?t=token", "200 {\"book_file\"" },
        { "/api/state", "403 {\"error\"" },
        { "/api/state?t=tokens", "403 {\"error\"" },
        { "/api/nothing?t=token", "404 {\"error\"" },
        { "/API/state?t=token", "404 {\"error\"" },
        { "/api?t=token", "404 {\"error\"" },
        { "/assets/page.js", "404 {\"error\"" },
    };
    for (auto const& [address, kind] : cases) {
        auto const answer = serve_interface_request(book.context, { .window = "main", .method = "GET", .address = std::string(address) });
        EXPECT_EQ(kind_of(answer), kind) << address;
        EXPECT_EQ(header(answer, "Cache-Control"), "no-store") << address;
    }
    // Without a book even the address of the page itself is not found.
    EXPECT_EQ(serve_interface_request(nullptr, { .window = "main", .method = "GET", .address = "/" }).status, 404);
}

TEST(InterfaceRequests, ServeAPageThatRunsItsOwnScriptsOnly)
{
    gui::server::SmallBook const book;
    std::set<std::string> nonces;
    for (int i = 0; i < 2; ++i) {
        auto const answer = serve_interface_request(book.context, { .window = "main", .method = "GET", .address = "/" });
        // The 15 steps over the characters of the tag up to the opening quote. The nonce is the 22
        // characters after it.
        auto const start = answer.body.find("<script nonce=\"") + 15;
        auto const nonce = answer.body.substr(start, 22);
        nonces.insert(nonce);
        // The quote and semicolon after the nonce make this fail too if the nonce is longer than
        // the 22 characters that were cut out.
        EXPECT_THAT(header(answer, "Content-Security-Policy"), testing::HasSubstr("script-src 'self' 'nonce-" + nonce + "';"));
        EXPECT_THAT(answer.body, testing::HasSubstr("= \"token\""));
        for (auto const* unfilled : { "{css}", "{script}", "__FOLVANE_TOKEN__", "<script>" })
            EXPECT_EQ(answer.body.find(unfilled), std::string::npos) << unfilled;
    }
    // A set drops duplicates, so two entries mean that each answer got a nonce of its own.
    EXPECT_EQ(nonces.size(), 2u);
}

TEST(InterfaceRequests, PassOnBodiesAndDownloads)
{
    gui::server::SmallBook const book;
    auto const post = [&](std::string body) {
        // Here the token travels in its own field and not in the query of the address.
        return serve_interface_request(book.context, { .window = "main", .method = "POST", .address = "/api/reveal", .token = "token", .body = std::move(body) }).body;
    };
    EXPECT_THAT(post(R"({"what":"../x"})"), testing::HasSubstr("Choose one of the documents"));
    EXPECT_THAT(post("no json"), testing::HasSubstr("there is nothing at")); // what it shows when nothing is named
}

}
