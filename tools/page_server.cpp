// Shows a book's page in an ordinary browser, for tests and for looking. It has one book and no window.
//   page_server BOOK [PORT]
// It prints the address, which nobody but this machine can reach. Whoever reads it can change the book.
#include "base/apart.hpp"
#include "base/drawing.hpp"
#include "folvane-app/interface_requests.hpp"
#include "folvane/file_changes.hpp"
#include "folvane/versions/vcs.hpp"

#include <httplib.h>
#include <iostream>
#include <thread>

using namespace folvane;

namespace {

// The change feed holds a request for 20 seconds, so none may wait for another one's thread.
struct ThreadForEach : httplib::TaskQueue {
    using Taken = decltype(std::declval<TaskQueue>().enqueue({})); // newer versions of the library want to know whether it was
    Taken enqueue(std::function<void()> task) override { return std::thread(std::move(task)).detach(), Taken(true); }
    void shutdown() override { }
};

app::PageRequest read_request(httplib::Request const& request)
{
    auto const has_token = request.has_header("X-Folvane-Token");
    return {
        .window = "main",
        .method = request.method,
        .address = request.target,
        .token = has_token ? std::optional(request.get_header_value("X-Folvane-Token")) : std::nullopt,
        .body = request.body,
    };
}

void write_response(app::PageAnswer answer, httplib::Response& response)
{
    std::string content_type;
    for (auto const& [name, value] : answer.headers) {
        if (name == "Content-Type")
            content_type = value;
        else if (name != "Content-Length")
            response.set_header(name, value);
    }
    response.status = answer.status;
    auto const length = answer.body.size();
    if (length == 0)
        return response.set_content("", content_type);
    // Bodies that it gets whole, the library would compress: that takes 1.5 s for each opened page.
    auto const send = [body = std::move(answer.body)](std::size_t offset, std::size_t count, httplib::DataSink& sink) { return sink.write(body.data() + offset, count); };
    response.set_content_provider(length, content_type, send);
}

}

int main(int count, char** arguments)
{
    folvane::apart::start(folvane::drawing::list_usual_faces);
    auto const data_folder = std::filesystem::temp_directory_path() / "folvane-page-server";
    folvane::vcs::remember_answers_in(data_folder / "histories.txt");
    folvane::FileChanges::note_cut_ones_in(data_folder / "changes");
    if (count < 2 || count > 3) {
        std::cerr << "usage: page_server BOOK [PORT]\n";
        return 2;
    }
    auto const context = gui::server::open_book_context(arguments[1]);
    if (!context) {
        std::cerr << full_text(context.error()) << '\n';
        return 1;
    }

    httplib::Server server;
    server.new_task_queue = [] { return new ThreadForEach; }; // the library deletes it
    server.set_tcp_nodelay(true);
    auto const answer = [&](httplib::Request const& request, httplib::Response& response) {
        write_response(app::serve_interface_request(*context, read_request(request)), response);
    };
    server.Get(".*", answer);
    server.Post(".*", answer);

    auto const wanted_port = count > 2 ? std::atoi(arguments[2]) : 0;
    auto const port = wanted_port ? server.bind_to_port("127.0.0.1", wanted_port) ? wanted_port : -1 : server.bind_to_any_port("127.0.0.1");
    if (port < 0) {
        std::cerr << "The port is taken.\n";
        return 1;
    }
    std::cout << "http://127.0.0.1:" << port << "/" << std::endl;
    server.listen_after_bind();
    std::_Exit(0); // a typeset may still be under way, and must not meet destroyed statics
}
