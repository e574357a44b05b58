// What Folvane needs of a desktop: windows that show a page, one menu bar, dialogs. The functions may be called from any
// thread; the callbacks come on the main thread and must return at once.
#pragma once

#include "base/json.hpp"
#include "base/result.hpp"
#include "folvane-app/interface_requests.hpp"

#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <vector>

namespace folvane::app {

using Path = std::filesystem::path;

struct PageCommand {
    std::string window, name;
    Json arguments;
};

struct PathQuestion {
    enum class Kind {
        File,
        Folder
    };
    std::string window; // the dialog belongs to it; empty: to none
    std::string title;
    Kind kind = Kind::File;
    std::string filter_name = {}; // "Books"
    std::vector<std::string> extensions = {}; // in lower case, without the point
};

struct Question {
    std::string title, reason;
    std::string yes, no; // the buttons; Enter and Escape say no
};

// Most menu items are the page's business. What a desktop does by itself has a role.
enum class MenuRole {
    Page,
    Separator,
    CloseWindow,
    Quit,
    Undo,
    Redo,
    Cut,
    Copy,
    Paste,
    SelectAll,
    Minimize,
    Maximize,
    About
};

struct MenuItem {
    MenuRole role = MenuRole::Page;
    std::string id = {}, label = {};
    std::string accelerator = {}; // "CmdOrCtrl+Shift+E"
    bool has_tick = false;
};

struct SubMenu {
    std::string label;
    std::vector<MenuItem> items;
};
using MenuBar = std::vector<SubMenu>;

struct Callbacks {
    std::function<void(std::vector<std::string> arguments, Path working_folder)> started; // again at every later start
    std::function<void(PageRequest, std::function<void(PageAnswer)> answer)> request;
    std::function<void(PageCommand, std::function<void(Result<Json>)> answer)> command;
    std::function<void(std::string id)> menu_chosen; // also "undo", "redo" and "quit"
    std::function<void(std::string window)> close_wanted, closed;
    std::function<void()> ended_from_outside; // by a shutdown or a terminal, where nobody may be there to answer
};

class Platform {
public:
    virtual ~Platform() = default;

    virtual int run(Callbacks callbacks) = 0; // until the last window is gone
    virtual void quit() = 0;

    virtual Result<void> open_window(std::string label, std::string title, std::string address) = 0;
    virtual void set_title(std::string label, std::string title) = 0;
    virtual void go_to(std::string label, std::string address) = 0;
    virtual void close_window(std::string label) = 0; // without asking
    virtual void try_close(std::string label) = 0; // the page may still save and ask
    virtual bool bring_forward(std::string label) = 0; // false: there is no such window
    virtual std::optional<std::string> front_window() = 0;
    virtual std::vector<std::string> windows() = 0;

    // Runs the body of an asynchronous function in the page and waits for its promise.
    virtual void run_script(std::string label, std::string script, std::function<void(Result<Json>)> done) = 0;
    virtual void undo(std::string label) = 0; // the text box's own, for a page that has none
    virtual void redo(std::string label) = 0;

    virtual void set_menu(MenuBar menu) = 0;
    virtual void set_tick(std::string menu_id, bool ticked) = 0;
    virtual void set_spelling(std::vector<std::string> languages) = 0; // "en_GB"

    virtual Result<Path> choose(PathQuestion question) = 0; // blocks its thread, never the main one; "cancelled"
    virtual bool ask(std::string label, Question question) = 0; // blocks its thread

    virtual Result<void> show_in_file_manager(Path path) = 0;
    virtual Path data_folder() = 0;
};

}
