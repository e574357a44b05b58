// A desktop without a screen, for tests: windows are plain records, dialogs answer from a list, and pages are functions.
#pragma once

#include "folvane-app/platform.hpp"

#include <condition_variable>
#include <deque>
#include <map>
#include <mutex>

namespace folvane::app {

class HeadlessPlatform : public Platform {
public:
    struct Window {
        std::string title, address;
    };

    explicit HeadlessPlatform(Path data_folder)
        : data_folder_(std::move(data_folder))
    {
    }

    // What the test does while the program runs.
    PageAnswer request(PageRequest request);
    Result<Json> command(std::string window, std::string name, Json arguments);
    void start_again(std::vector<std::string> arguments, Path working_folder);
    void choose_menu(std::string const& id);
    void press_close(std::string const& window);
    void end_from_outside();
    std::map<std::string, Window> shown() const;
    bool tick(std::string const& menu_id) const;
    std::vector<std::string> spelling() const;
    std::vector<std::string> questions() const; // that were asked

    // What the author and the pages answer. Each is set while the program has nothing to do.
    std::deque<Result<Path>> choices; // of dialogs, in their order
    std::deque<bool> answers; // of questions
    std::function<Result<Json>(std::string window, std::string script)> page = [](auto, auto) { return Json(nullptr); };
    std::vector<std::string> first_arguments;
    Path first_folder = "/";

    int run(Callbacks callbacks) override;
    void quit() override;
    Result<void> open_window(std::string label, std::string title, std::string address) override;
    void set_title(std::string label, std::string title) override;
    void go_to(std::string label, std::string address) override;
    void close_window(std::string label) override;
    void try_close(std::string label) override { close_window(std::move(label)); }
    bool bring_forward(std::string label) override;
    std::optional<std::string> front_window() override;
    std::vector<std::string> windows() override;
    void run_script(std::string label, std::string script, std::function<void(Result<Json>)> done) override;
    void undo(std::string) override { }
    void redo(std::string) override { }
    void set_menu(MenuBar) override { }
    void set_tick(std::string menu_id, bool ticked) override;
    void set_spelling(std::vector<std::string> languages) override;
    Result<Path> choose(PathQuestion question) override;
    bool ask(std::string label, Question question) override;
    Result<void> show_in_file_manager(Path) override { return {}; }
    Path data_folder() override { return data_folder_; }

private:
    Path const data_folder_;
    Callbacks callbacks_;
    mutable std::mutex mutex_; // of everything below, and of the answers above
    std::condition_variable changed_;
    std::map<std::string, Window> windows_;
    std::map<std::string, bool> ticks_;
    std::vector<std::string> spelling_, questions_;
    std::string front_;
    bool ends_ = false;
};

}
