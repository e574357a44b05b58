// Puts requests to the interface server of a book, without a window.
//   ask BOOK GET /api/state
//   ask BOOK POST /api/reveal '{"what":"build"}'
// Without a request it reads one from each line of standard input and keeps the book open for all of them.
#include "base/apart.hpp"
#include "base/drawing.hpp"
#include "folvane/gui/server.hpp"

#include <iostream>
#include <sstream>

using namespace folvane;

namespace {

bool ask(std::shared_ptr<gui::server::BookContext> const& context, std::string const& method, std::string const& address, std::string const& body)
{
    auto const question_mark = std::min(address.find('?'), address.size());
    auto const reply = gui::server::answer_api_request({
        .is_post = method == "POST",
        .path = address.substr(0, question_mark),
        .query = gui::server::parse_query(std::string_view(address).substr(std::min(question_mark + 1, address.size()))),
        .token = gui::server::window_token(*context),
        .context = context,
        .body = gui::server::read_body(body),
    });
    std::cout << reply.body << std::endl;
    std::cerr << reply.status << std::endl;
    return reply.status == 200;
}

}

int main(int count, char** arguments)
{
    folvane::apart::start(folvane::drawing::list_usual_faces);
    if (count < 2 || count == 3 || count > 5) {
        std::cerr << "usage: ask BOOK [GET|POST ADDRESS [BODY]]\n";
        return 2;
    }
    auto const context = gui::server::open_book_context(arguments[1]);
    if (!context) {
        std::cerr << full_text(context.error()) << '\n';
        return 1;
    }

    bool good = true;
    if (count > 3) {
        good = ask(*context, arguments[2], arguments[3], count > 4 ? arguments[4] : "");
    } else {
        for (std::string line; std::getline(std::cin, line);) {
            std::istringstream words(line);
            std::string method, address, body;
            words >> method >> address;
            std::getline(words >> std::ws, body);
            if (!address.empty())
                good = ask(*context, method, address, body) && good;
        }
    }
    gui::server::close_book_context(**context);
    std::_Exit(good ? 0 : 1); // a typeset may still be under way, and must not meet destroyed statics
}
