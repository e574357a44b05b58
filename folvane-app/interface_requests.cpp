/*
 * Turns a request from a window's page into an answer made of plain values.
 * serve_interface_request takes the window's label and the query off the address and picks by
 * path: the API of the window's book, the editor's script or the page itself. Their replies pass
 * through to_answer, which builds the headers and refuses broken ones. A window without a book
 * gets its 404 before the address is looked at.
 */
#include "folvane-app/interface_requests.hpp"

#include "base/carried.hpp"
#include "base/text.hpp"

#include <algorithm>
#include <nlohmann/json.hpp>

namespace folvane::app {

using namespace gui::server;

namespace {

// A page may ask below its window's label, as in /main/api/state.
std::string_view without_window(std::string_view address, std::string_view window)
{
    // The min keeps substr in range for an empty address. An address without the label, such as
    // /api/state, comes back unchanged.
    auto const rest = address.substr(std::min<std::size_t>(1, address.size()));
    if (address.starts_with('/') && rest.starts_with(window))
        address = rest.substr(window.size());
    return address;
}

// Everything comes from the window itself, and only the page's own scripts run.
std::string page_policy(std::string const& nonce)
{
    return "default-src 'self'; script-src 'self' 'nonce-" + nonce
        + "'; style-src 'self' 'unsafe-inline'; img-src 'self' data:; font-src 'self' data:; connect-src 'self'; frame-src 'self'; "
          "object-src 'none'; base-uri 'none'; form-action 'none'; frame-ancestors 'none'";
}

ApiReply book_page(BookContext const& context)
{
    // Fresh for each page, and the same in the policy as in the tags: an inline script without it
    // would not run.
    auto const nonce = random_nonce();
    auto page = replace_all(carried_file("web/page.html").value(), "{css}", carried_file("web/page.css").value());
    page = replace_all(page, "__FOLVANE_TOKEN__", window_token(context));
    // Matches the bare tag only. An inline script whose tag has attributes gets no nonce here, and
    // the policy would block it.
    auto reply = html_reply(replace_all(page, "<script>", "<script nonce=\"" + nonce + "\">"));
    reply.content_security_policy = page_policy(nonce);
    return reply;
}

}

PageAnswer json_error_response(std::uint16_t status, std::string_view sentence)
{
    return {
        .status = status,
        .headers = { { "Content-Type", "application/json; charset=utf-8" }, { "Cache-Control", "no-store" } },
        .body = error_reply(sentence, status).body,
    };
}

PageAnswer to_answer(ApiReply reply)
{
    PageAnswer answer { .status = reply.status, .body = std::move(reply.body) };
    // The length is taken from the answer's body, since the reply's has been moved away.
    answer.headers = {
        { "Content-Type", reply.content_type },
        { "Content-Length", std::to_string(answer.body.size()) },
        { "Cache-Control", "no-store" },
    };
    if (reply.content_security_policy)
        answer.headers.emplace_back("Content-Security-Policy", *reply.content_security_policy);
    if (reply.download_name)
        answer.headers.emplace_back("Content-Disposition", "attachment; filename=\"" + *reply.download_name + "\"");

    // A line end in a value would begin a header of its own.
    auto const is_control = [](unsigned char c) { return c < ' ' || c == 0x7f; };
    auto const is_broken = [&](auto const& header) { return std::ranges::any_of(header.second, is_control); };
    // One broken value gives up the whole answer: a download name with a line end in it brings a
    // 500 and not the file.
    if (std::ranges::any_of(answer.headers, is_broken))
        return json_error_response(500, "the answer could not be assembled");
    return answer;
}

PageAnswer serve_interface_request(std::shared_ptr<BookContext> const& context, PageRequest const& request)
{
    if (!context)
        return json_error_response(404, "there is no book in this window");

    auto address = std::string(without_window(request.address, request.window));
    // The address /main leaves nothing behind its label, becomes / here and so brings the page.
    if (!address.starts_with('/'))
        address.insert(address.begin(), '/');
    // Without a question mark, find gives npos, which min turns into the length: the path is then
    // the whole address and the query empty. For /api/state?since=4 it is 10, which leaves
    // /api/state as the path and since=4 as the query.
    auto const question_mark = std::min(address.find('?'), address.size());
    auto const path = address.substr(0, question_mark);

    if (path.starts_with("/api/")) {
        auto const is_post = request.method == "POST";
        // Any method but POST is passed on as a plain question, with an empty body.
        return to_answer(answer_api_request({
            .is_post = is_post,
            .path = path,
            .query = parse_query(std::string_view(address).substr(std::min(question_mark + 1, address.size()))),
            .token = request.token,
            .context = context,
            .body = read_body(is_post ? request.body : ""),
        }));
    }
    if (path == "/assets/editor.js")
        return to_answer(bytes_reply(std::string(carried_file("web/editor.js").value()), "text/javascript; charset=utf-8"));
    if (path == "/" || path == "/index.html")
        return to_answer(book_page(*context));
    return to_answer(error_reply("not found", 404));
}

}
