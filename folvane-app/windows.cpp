/*
 * Ties each window's label to the book it shows. Opening first looks for the book among the open
 * windows and brings that one forward if it can; otherwise open_in checks the project, makes its
 * context and enters it under the label, from where context_of hands it out. Two locks share the
 * work: opening_ is held through a whole opening, mutex_ just for each look at the map. Closing a
 * window goes through forget, which also closes the context.
 */
#include "folvane-app/windows.hpp"

#include "base/files.hpp"
#include "base/text.hpp"
#include "folvane-app/build_command.hpp"
#include "folvane/project/details.hpp"

#include <algorithm>
#include <nlohmann/json.hpp>
#include <set>

namespace folvane::app {

namespace {

std::string address_of(std::string_view window) { return "folvane://app/" + std::string(window) + "/"; }

// A book that can't be opened or whose details can't be read counts as English, so one broken book
// doesn't stop the spelling update.
std::string language_of(Path const& book)
{
    auto const project = project::open(book);
    auto const details = project ? project::read_metadata(*project) : fail(project.error());
    return details ? details->language : "en";
}

// A box set has no text of its own, so its refusal says where the text is.
std::string box_set_refusal(project::Project const& project)
{
    auto const books = project::box_set_books(project);
    auto const first = books.empty() ? std::string() : files::canonicalize(books.front().path).value_or(books.front().path).string();
    auto const set = project.root.string();
    return set + " is a box set, so there is nothing here to edit — its text lives in the " + std::to_string(books.size())
        + " book(s) it gathers.\n\nEdit one of them instead:\n    " + typed_command({ first }) + "\n\nThe set itself is built, not written:\n    "
        + typed_command({ "build", set });
}

}

Json to_json(OpenedBook const& book) { return { { "url", book.url }, { "path", book.path }, { "title", book.title } }; }

// A bare file name has no parent path and is given back as it is.
Path folder_of_book(Path const& path) { return files::is_file(path) && path.has_parent_path() ? path.parent_path() : path; }

std::optional<Path> book_at(Path const& path)
{
    auto const folder = folder_of_book(path);
    auto const usual = project::find_book_file(folder);
    if (!usual)
        return std::nullopt;
    // Here folder differs from path only when path is a file. If the folder's usual book file is
    // book.toml, then novel/book.toml gives novel, while novel/second.folvane gives itself, since
    // the folder would lead to the other book.
    auto const is_book_file = folder != path && (path.extension() == ".folvane" || path.filename() == "book.toml");
    return is_book_file && usual->filename() != path.filename() ? path : folder;
}

Result<project::Project> project_to_edit(Path const& book)
{
    auto project = TRY(project::open(book));
    if (project::is_box_set(project))
        return fail(box_set_refusal(project));
    return project;
}

BookWindows::BookWindows(Platform& platform)
    : platform_(platform)
    , recent_(platform.data_folder())
{
}

Result<OpenedBook> BookWindows::open_in_main(Path const& book)
{
    std::lock_guard const lock(opening_);
    // The search is made only while the main window holds no book. With one in it, the new book
    // takes its place.
    if (context_of(std::string(main_window)) == nullptr && bring_forward(book))
        return fail("cancelled"); // its own window is in front now, and the welcome page stays
    auto opened = TRY(open_in(std::string(main_window), book));
    platform_.set_title(std::string(main_window), opened.title);
    return opened;
}

Result<OpenedBook> BookWindows::open_or_focus(Path const& book)
{
    std::lock_guard const lock(opening_);
    if (auto open = bring_forward(book))
        return *std::move(open);

    auto const taken = platform_.windows();
    // Takes the lowest free number from 2 up: with book-2 and book-4 open, the next is book-3.
    int number = 2;
    while (std::ranges::find(taken, "book-" + std::to_string(number)) != taken.end())
        ++number;
    auto const window = "book-" + std::to_string(number);
    auto opened = TRY(open_in(window, book));
    if (auto const shown = platform_.open_window(window, opened.title, opened.url); !shown) {
        // Without this the entry would stay, and later searches would find the book in a window
        // that doesn't exist.
        forget(window);
        return fail("could not open a window for it: " + full_text(shown.error()));
    }
    return opened;
}

std::optional<OpenedBook> BookWindows::bring_forward(Path const& book)
{
    auto const folder = files::canonicalize(folder_of_book(book));
    // One folder may hold several books, so the file name has to match too. A folder stands for
    // its usual book file, which makes novel and novel/book.toml the same book.
    auto const book_file = [](Path const& book) { return (files::is_file(book) ? book : project::find_book_file(book).value_or(book)).filename(); };
    // The match is copied out so that mutex_ is free before the platform is called. That call may
    // wait for the main thread, which must not be stuck in context_of meanwhile.
    std::optional<std::pair<std::string, OpenedBook>> open;
    {
        std::lock_guard const lock(mutex_);
        for (auto const& [window, entry] : windows_) {
            if (folder && gui::server::folder_of(*entry.context) == *folder && book_file(entry.book.path) == book_file(book))
                open = { window, entry.book };
        }
    }
    // An entry whose window can't be brought forward counts as not open, and the caller goes on to
    // open the book.
    if (!open || !platform_.bring_forward(open->first))
        return std::nullopt;
    return open->second;
}

// The entry stands before the window does, or the page's first requests would find no book.
Result<OpenedBook> BookWindows::open_in(std::string const& window, Path const& book)
{
    auto const project = TRY(project_to_edit(book));
    auto const details = project::read_metadata(project);
    OpenedBook opened { address_of(window), book.string(), details ? details->title : "Untitled" };
    auto context = TRY(gui::server::open_book_context(book));

    // Closes the book that the window held before. It comes after the steps that can fail, so a
    // refused book leaves the earlier one in place.
    forget(window);
    {
        std::lock_guard const lock(mutex_);
        windows_[window] = { std::move(context), opened };
    }
    update_spelling();
    recent_.add(opened.path);
    return opened;
}

std::shared_ptr<gui::server::BookContext> BookWindows::context_of(std::string const& window) const
{
    std::lock_guard const lock(mutex_);
    auto const found = windows_.find(window);
    return found == windows_.end() ? nullptr : found->second.context;
}

void BookWindows::forget(std::string const& window)
{
    std::unique_lock lock(mutex_);
    // The entry leaves the map under the lock, but its context is closed after the unlock, so
    // other windows' requests don't wait for that. An unknown label gives an empty node and
    // nothing happens.
    auto entry = windows_.extract(window);
    lock.unlock();
    if (!entry.empty())
        gui::server::close_book_context(*entry.mapped().context);
}

// The web view checks spelling in the languages of all open books.
void BookWindows::update_spelling()
{
    // Only the paths are gathered under the lock, because finding a language opens the project
    // again.
    std::vector<Path> books;
    {
        std::lock_guard const lock(mutex_);
        for (auto const& [window, entry] : windows_)
            books.push_back(entry.book.path);
    }
    // The set names a language once however many books share it, and pt-BR is passed on as pt_BR.
    std::set<std::string> languages;
    for (auto const& book : books)
        languages.insert(replace_all(language_of(book), "-", "_"));
    platform_.set_spelling({ languages.begin(), languages.end() });
}

}
