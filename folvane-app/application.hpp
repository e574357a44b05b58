// The program: what happens at its start, what it answers to its pages, and how its windows close without losing a word.
// It stands on a platform, which may be a real desktop or the one of the tests.
#pragma once

#include "folvane-app/commands.hpp"
#include "folvane-app/platform.hpp"
#include "folvane-app/windows.hpp"

#include <atomic>
#include <chrono>
#include <mutex>
#include <set>
#include <string>
#include <vector>

namespace folvane::app {

class Application {
public:
    explicit Application(Platform& platform);

    int run(); // until the last window is gone and nothing is being written any more

private:
    void start(std::vector<std::string> const& arguments, Path const& working_folder);
    void answer(PageRequest request, std::function<void(PageAnswer)> const& reply);
    void choose_from_menu(std::string const& id);

    bool close(std::string const& window); // false: it stays open
    void close_all();
    void end_without_asking();
    void wait_for_writes() const;

    Platform& platform_;
    BookWindows windows_;
    std::atomic<int> writes_ = 0; // POST requests at work
    std::atomic<bool> main_window_is_made_ = false;
    std::mutex closing_mutex_; // of closing_
    std::set<std::string> closing_; // windows that are being asked
};

// The book named on a command line: the first argument that is no option. Made absolute, since a later start may come
// from another folder.
std::optional<Path> book_from_arguments(std::vector<std::string> const& arguments, Path const& working_folder);
Result<void> check_arguments(std::vector<std::string> const& arguments, Path const& working_folder); // why the welcome page comes instead

}
