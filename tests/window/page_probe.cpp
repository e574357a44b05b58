// Opens one window, runs a script in its page, prints what it answers, and ends as the program does: page_probe SCRIPT
// The page's requests tell what arrived: GET /slow answers after a second, GET /held when the standard input
// ends, all others at once. A command is answered with a thousand texts after as many seconds as it is called.
#include "folvane-app/platform/gtk.hpp"

#include <atomic>
#include <cstdlib>
#include <iostream>
#include <nlohmann/json.hpp>
#include <thread>

using namespace folvane;
using namespace folvane::app;

namespace {

PageAnswer answer_to(PageRequest const& request)
{
    if (request.method == "GET" && request.address == "folvane://app/")
        return { .status = 200, .headers = { { "Content-Type", "text/html; charset=utf-8" } }, .body = "<!doctype html><title>Probe</title><script>fetch('/ready')</script>" };
    if (request.address.ends_with("/slow"))
        std::this_thread::sleep_for(std::chrono::seconds(1));
    if (request.address.ends_with("/held"))
        std::cin.get();
    Json const seen = { { "method", request.method }, { "address", request.address }, { "token", request.token.value_or("") }, { "bytes", request.body.size() } };
    return { .status = 409, .headers = { { "Content-Type", "application/json" }, { "X-Probe", "seen" } }, .body = seen.dump() };
}

void answer_after(int seconds, std::function<void(Result<Json>)> const& reply)
{
    static std::atomic<int> texts = 0;
    std::this_thread::sleep_for(std::chrono::seconds(seconds));
    auto answer = Json::array();
    while (answer.size() < 1000)
        answer.push_back({ { "text", "Text " + std::to_string(++texts) } });
    reply(std::move(answer));
}

}

int main(int argument_count, char** arguments)
{
    std::string const script = argument_count > 1 ? arguments[1] : "";
    auto const platform = gtk_platform(1, arguments);
    auto const status = platform->run({
        .started =
            [&](std::vector<std::string>, Path) {
                std::thread([&] { (void)platform->open_window("main", "Probe", "folvane://app/"); }).detach();
            },
        .request =
            [&](PageRequest request, std::function<void(PageAnswer)> reply) {
                if (request.address.ends_with("/ready")) {
                    platform->run_script("main", script, [&](Result<Json> answer) {
                        std::cout << (answer ? answer->dump() : answer.error().message) << std::endl;
                        platform->close_window("main");
                    });
                }
                std::thread([request = std::move(request), reply] { reply(answer_to(request)); }).detach();
            },
        .command = [](PageCommand command, std::function<void(Result<Json>)> reply) { std::thread([seconds = std::stoi(command.name), reply] { answer_after(seconds, reply); }).detach(); },
        .menu_chosen = [](std::string) {},
        .close_wanted = [](std::string) {},
        .closed = [](std::string) {},
        .ended_from_outside = [] { std::_Exit(EXIT_FAILURE); },
    });
    std::_Exit(status);
}
