#include "folvane-app/application.hpp"

#include "base/carried.hpp"
#include "base/faults.hpp"
#include "base/files.hpp"
#include "base/json.hpp"
#include "folvane-app/menu.hpp"
#include "folvane/file_changes.hpp"
#include "folvane/project.hpp"
#include "folvane/versions/vcs.hpp"

#include <future>
#include <iostream>
#include <nlohmann/json.hpp>

namespace folvane::app {

namespace {

constexpr std::chrono::seconds patience { 10 };
constexpr std::string_view welcome_address = "folvane://welcome/";

// Addresses: folvane://app/LABEL/ for the page of a book, folvane://welcome/ for the page of a window without one.
PageAnswer answer_page(std::shared_ptr<gui::server::BookContext> const& context, PageRequest request)
{
    constexpr std::string_view books_address = "folvane://app";
    if (request.address == welcome_address)
        return to_answer(gui::server::add_page_nonce(gui::server::html_reply(std::string(carried_file("web/welcome.html").value()))));
    if (request.address.starts_with(books_address))
        request.address.erase(0, books_address.size());
    return serve_interface_request(context, request);
}

// A page that fails to act says why: it may hold words that are not saved.
std::string menu_call(std::string_view id)
{
    std::string name;
    append_json_string(name, id);
    return "try { return window.folvaneMenu ? await window.folvaneMenu(" + name + ") : null } catch (fault) { return String(fault) }";
}

// What the page answers; nothing when it takes too long.
std::optional<Result<Json>> ask_page(Platform& platform, std::string const& window, std::string_view menu_id)
{
    auto const answer = std::make_shared<std::promise<Result<Json>>>();
    auto answered = answer->get_future();
    platform.run_script(window, menu_call(menu_id), [answer](Result<Json> value) { answer->set_value(std::move(value)); });
    if (answered.wait_for(patience) != std::future_status::ready)
        return std::nullopt;
    return answered.get();
}

}

static std::optional<Path> path_in(std::vector<std::string> const& arguments, Path const& working_folder)
{
    auto const path = std::ranges::find_if_not(arguments, [](std::string const& argument) { return argument.starts_with('-'); });
    return path == arguments.end() ? std::nullopt : std::optional((working_folder / *path).lexically_normal());
}

std::optional<Path> book_from_arguments(std::vector<std::string> const& arguments, Path const& working_folder)
{
    auto const path = path_in(arguments, working_folder);
    return path ? book_at(*path) : std::nullopt;
}

Result<void> check_arguments(std::vector<std::string> const& arguments, Path const& working_folder)
{
    if (auto const path = path_in(arguments, working_folder))
        TRY(project_to_edit(book_at(*path).value_or(folder_of_book(*path))));
    return {};
}

Application::Application(Platform& platform)
    : platform_(platform)
    , windows_(platform)
{
    vcs::remember_answers_in(platform.data_folder() / "histories.txt");
    FileChanges::note_cut_ones_in(platform.data_folder() / "changes");
    gui::server::set_file_manager([&platform](Path const& path) { return platform.show_in_file_manager(path); });
}

int Application::run()
{
    platform_.set_menu(app_menu());
    auto const status = platform_.run({
        .started = [this](std::vector<std::string> arguments, Path folder) { start(arguments, folder); },
        .request = [this](PageRequest request, std::function<void(PageAnswer)> reply) { answer(std::move(request), reply); },
        .command =
            [this](PageCommand command, std::function<void(Result<Json>)> reply) {
                in_background("running " + command.name, [this, command = std::move(command), reply = std::move(reply)] {
                    Result<Json> answer = fail("Folvane hit a bug running " + command.name + ". The details are in the log.");
                    try {
                        answer = run_command({ platform_, windows_ }, command);
                    } catch (...) {
                        log_fault("running " + command.name);
                    }
                    reply(std::move(answer));
                });
            },
        .menu_chosen = [this](std::string id) { choose_from_menu(id); },
        .close_wanted = [this](std::string window) { in_background("closing a window", [this, window] { close(window); }); },
        .closed = [this](std::string window) { windows_.forget(window); },
        .ended_from_outside = [this] { in_background("ending the program", [this] { end_without_asking(); }); },
    });
    wait_for_writes();
    return status;
}

// Every start of the program comes here, later ones from the process that they found running.
void Application::start(std::vector<std::string> const& arguments, Path const& working_folder)
{
    auto const is_first = !main_window_is_made_.exchange(true);
    in_background("opening a book", [this, is_first, book = book_from_arguments(arguments, working_folder)] {
        if (is_first) {
            if (auto const shown = platform_.open_window(std::string(main_window), "Folvane", std::string(welcome_address)); !shown) {
                std::cerr << "failed to start Folvane: " + full_text(shown.error()) + "\n";
                platform_.quit();
                return;
            }
        }
        if (!book) {
            if (auto const front = platform_.front_window(); front && !is_first)
                platform_.bring_forward(*front);
            return;
        }
        // The main window takes the book while it is there and holds none; else the book gets a window of its own.
        auto const main = std::string(main_window);
        auto const windows = platform_.windows();
        if (std::ranges::find(windows, main) == windows.end() || windows_.context_of(main)) {
            (void)windows_.open_or_focus(*book);
            return;
        }
        if (auto const opened = windows_.open_in_main(*book))
            platform_.go_to(main, opened->url);
    });
}

void Application::answer(PageRequest request, std::function<void(PageAnswer)> const& reply)
{
    auto const is_write = request.method == "POST";
    writes_ += is_write;
    auto context = windows_.context_of(request.window);
    in_background("answering the page", [this, is_write, reply, context = std::move(context), request = std::move(request)] {
        reply(answer_page(context, request)); // catches faults itself
        if (is_write)
            --writes_;
    });
}

void Application::choose_from_menu(std::string const& id)
{
    if (id == "quit") {
        in_background("closing all windows", [this] { close_all(); });
        return;
    }
    auto const window = platform_.front_window();
    if (!window)
        return;
    // The editor has a history of its own; a text box leaves undoing to the web view.
    platform_.run_script(*window, menu_call(id), [this, id, window = *window](Result<Json> answer) {
        if (answer && *answer == Json(true))
            return;
        if (id == "undo")
            platform_.undo(window);
        else if (id == "redo")
            platform_.redo(window);
    });
}

// The page saves first and says whether it could. What it can't save, the author decides about.
bool Application::close(std::string const& window)
{
    {
        std::lock_guard const lock(closing_mutex_);
        if (!closing_.insert(window).second)
            return false; // the author is impatient, and has been heard
    }
    auto const answer = ask_page(platform_, window, "close");
    std::optional<std::string> trouble;
    if (!answer)
        trouble = "The page does not answer.";
    else if (*answer && (*answer)->is_string())
        trouble = (*answer)->get<std::string>();

    auto closes = true;
    if (trouble)
        closes = platform_.ask(window, { .title = "Close this book?", .reason = *trouble, .yes = "Close without saving", .no = "Keep it open" });
    {
        std::lock_guard const lock(closing_mutex_);
        closing_.erase(window);
    }
    // The last window takes the program with it, so nothing comes after this.
    if (closes && answer && *answer && !trouble && **answer != Json(true))
        platform_.try_close(window); // it has no such action, but may ask in its own way
    else if (closes)
        platform_.close_window(window);
    return closes;
}

void Application::close_all()
{
    for (auto const& window : platform_.windows()) {
        if (!close(window))
            return;
    }
}

// What a page can't save now, it keeps for the next time.
void Application::end_without_asking()
{
    std::set<std::string> closing;
    for (auto open = platform_.windows(); !open.empty(); open = platform_.windows()) {
        for (auto const& window : open) {
            if (!closing.insert(window).second)
                continue;
            in_background("closing a window", [this, window] {
                ask_page(platform_, window, "close");
                platform_.close_window(window);
            });
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
    platform_.quit(); // there may have been no window yet, and a dialog may be open still
}

void Application::wait_for_writes() const
{
    auto const until = std::chrono::steady_clock::now() + patience;
    while (writes_ > 0 && std::chrono::steady_clock::now() < until)
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
}

}
