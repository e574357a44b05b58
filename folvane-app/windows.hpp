// The windows that hold a book. Opening one makes the book's state, notes the book among the recent ones and gives the
// page's address; a book that is open already comes forward instead.
#pragma once

#include "folvane-app/platform.hpp"
#include "folvane-app/recent.hpp"
#include "folvane/gui/server.hpp"
#include "folvane/project.hpp"

#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

namespace folvane::app {

constexpr std::string_view main_window = "main";

struct OpenedBook {
    std::string url, path, title;
};
Json to_json(OpenedBook const& book);

class BookWindows {
public:
    explicit BookWindows(Platform& platform);

    // One book is opened at a time. These may take a while and wait for the main thread, so they never run on it.
    Result<OpenedBook> open_in_main(Path const& book); // the main window then goes to its address
    Result<OpenedBook> open_or_focus(Path const& book);

    std::shared_ptr<gui::server::BookContext> context_of(std::string const& window) const; // null: no book
    void forget(std::string const& window);
    void update_spelling(); // to the languages that the open books have now
    RecentBooks const& recent() const { return recent_; }

private:
    struct BookWindow {
        std::shared_ptr<gui::server::BookContext> context;
        OpenedBook book;
    };

    Result<OpenedBook> open_in(std::string const& window, Path const& book);
    std::optional<OpenedBook> bring_forward(Path const& book);

    Platform& platform_;
    RecentBooks recent_;
    std::mutex opening_; // held while a book is opened, so that none is opened twice
    mutable std::mutex mutex_; // of windows_
    std::map<std::string, BookWindow> windows_; // by label
};

// The folder of a book from the path of the folder or of its book file.
Path folder_of_book(Path const& path);

// What opens the book at a path: its folder, or the book file itself where the folder alone would mean another.
std::optional<Path> book_at(Path const& path);

Result<project::Project> project_to_edit(Path const& book); // refuses a box set

}
