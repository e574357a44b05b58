/*
 * Runs the commands that pages ask for, from a table that ties each name to its function and to
 * the windows that may use it. run_command finds the row, checks the window and calls the function
 * with a Call. Those that open something get a path from the page or from a dialog, tell books
 * from manuscripts, and hand a book's folder to the windows, while a manuscript goes back to the
 * page as data. Failures travel up through TRY to run_command, which makes one text of them.
 */
#include "folvane-app/commands.hpp"

#include "base/base64.hpp"
#include "base/files.hpp"
#include "base/text.hpp"
#include "folvane/gui/server/requests.hpp"
#include "folvane/import/about.hpp"
#include "folvane/project.hpp"
#include "folvane/project/details.hpp"
#include "folvane/project/file_names.hpp"
#include "folvane/project/new_book.hpp"

#include <algorithm>
#include <nlohmann/json.hpp>

namespace folvane::app {

namespace {

using gui::server::flag_field;
using gui::server::optional_text_field;
using gui::server::text_field;

// Holds references only, so it must not outlive the run_command that made it.
struct Call {
    Platform& platform;
    BookWindows& windows;
    std::string const& window;
    Json const& arguments;
};

// Gives the chosen file itself. Whoever wants the book's folder passes it through folder_of_book,
// as pick_a_path does.
Result<Path> pick_book_file(Call const& call, std::string title)
{
    return call.platform.choose({ .window = call.window, .title = std::move(title), .filter_name = "Books", .extensions = { "folvane", "toml" } });
}

Result<Path> pick_book_folder(Call const& call, std::string title)
{
    return call.platform.choose({ .window = call.window, .title = std::move(title), .kind = PathQuestion::Kind::Folder });
}

// Stands between a chosen path and the windows: a path without a book fails here, before any
// window is touched.
Result<Path> book_to_open(Path const& chosen)
{
    auto const book = book_at(chosen);
    if (!book)
        return fail(folder_of_book(chosen).string() + " is not a Folvane book — nothing in it says what the book is.");
    return *book;
}

Result<std::string> read_document(Path const& path) { return in_context("reading " + path.filename().string(), files::read(path)); }

// The page gets all four fields in any case: a missing title is replaced by one made from the file
// name, a missing author by null.
Result<Json> document_answer(Path const& path)
{
    auto const name = path.filename().string();
    auto const about = import::about::document_about(name, TRY(read_document(path)));
    return Json {
        { "path", path.string() },
        { "name", name },
        { "title", about.title.value_or(import::about::title_from_file_name(name)) },
        { "author", about.author ? Json(*about.author) : Json(nullptr) },
    };
}

// A manuscript that is chosen among them starts a new book.
Result<Path> pick_book_or_manuscript(Call const& call)
{
    return call.platform.choose({ .window = call.window,
        .title = "Open a book",
        .filter_name = "Books and manuscripts",
        .extensions = { "folvane", "toml", "docx", "md", "markdown", "txt" } });
}

// Goes by the extension, not the content: draft.md is a manuscript, and so is a file without an
// extension. A folder is none, even if it is called notes.md, and is tried as a book instead.
bool is_manuscript(Path const& chosen) { return chosen.extension() != ".folvane" && chosen.extension() != ".toml" && !std::filesystem::is_directory(chosen); }

Result<Json> open_book(Call const& call)
{
    // A path from the page is taken for a book at once; only one from the dialog can turn out to
    // be a manuscript. That opens nothing: its description goes back, with the path that new_book
    // takes as its "document".
    auto path = optional_text_field(call.arguments, "path");
    if (!path) {
        auto const chosen = TRY(pick_book_or_manuscript(call));
        if (is_manuscript(chosen))
            return Json { { "document", TRY(document_answer(chosen)) } };
        path = chosen.string();
    }
    auto const folder = TRY(book_to_open(*path));
    return to_json(TRY(call.windows.open_in_main(folder)));
}

Result<Json> open_in_new_window(Call const& call)
{
    auto path = optional_text_field(call.arguments, "path");
    // An empty path counts as none and brings up the dialog.
    if (!path || path->empty()) {
        auto const chosen = TRY(pick_book_or_manuscript(call));
        if (is_manuscript(chosen)) // the page hands it to its own dialog
            return Json { { "document", { { "name", chosen.filename().string() }, { "data", encode_base64(TRY(read_document(chosen))) } } } };
        path = chosen.string();
    }
    auto const folder = TRY(book_to_open(*path));
    return to_json(TRY(call.windows.open_or_focus(folder)));
}

// Has an answer for every path, so one bad book can't spoil the recent list. Without a usable
// title, /books/road is called road; /books/road/ has no last part and is shown whole.
std::string name_of_book(std::string const& path)
{
    if (auto const project = project::open(path)) {
        auto const details = project::read_metadata(*project);
        if (details && !trim(details->title).empty())
            return details->title;
    }
    auto const name = Path(path).filename().string();
    return name.empty() ? path : name;
}

Result<Json> recent_books(Call const& call)
{
    auto books = Json::array();
    // A book that can't be opened any more stays in the list, under the last part of its path.
    for (auto const& path : call.windows.recent().read())
        books.push_back({ { "name", name_of_book(path) }, { "path", path } });
    return books;
}

Result<Json> choose_document(Call const& call)
{
    return document_answer(TRY(call.platform.choose(
        { .window = call.window, .title = "Start the book from…", .filter_name = "Documents Folvane reads", .extensions = { "docx", "md", "markdown", "txt" } })));
}

// All that can be refused is refused before anything is made.
Result<Json> new_book(Call const& call)
{
    auto const title = gui::server::trimmed_text_field(call.arguments, "title"), author = gui::server::trimmed_text_field(call.arguments, "author");
    if (title.empty())
        return fail("give the book a title");
    std::optional<project::StartingDocument> document;
    if (auto const path = text_field(call.arguments, "document"); !path.empty()) {
        auto bytes = TRY(read_document(path));
        auto const name = Path(path).filename().string();
        auto content = TRY(project::import_source(name, bytes, { .book = { .title = title, .author = author }, .folder = Path(path).parent_path() }));
        // The bytes may be moved now that import_source has used them. They go along with the
        // content so that start_book can keep the manuscript itself.
        document = { name, std::move(bytes), std::move(content) };
    }

    // The folder that is picked is the one around the book: the book gets its own below it, named
    // after the title.
    auto const folder = TRY(pick_book_folder(call, "Where should the book live?")) / project::slug_for_disk(title, "book");
    // Whatever has that name already, file or folder, is left as it is. A second book of the same
    // title needs another place.
    if (files::exists(folder))
        return fail("there is already something at " + folder.string());
    TRY(project::start_book(folder, title, author, std::move(document), project::KeepDocument::Yes));
    return to_json(TRY(call.windows.open_in_main(folder)));
}

Result<Json> pick_a_path(Call const& call)
{
    auto const what = text_field(call.arguments, "what"), asked = text_field(call.arguments, "title");
    auto const title = trim(asked).empty() ? "Choose" : asked;
    if (what == "book")
        return Json(folder_of_book(TRY(pick_book_file(call, title))).string());
    if (what == "folder")
        return Json(TRY(pick_book_folder(call, title)).string());
    if (what == "picture")
        return Json(TRY(call.platform.choose({ .window = call.window, .title = title, .filter_name = "Pictures", .extensions = { "png", "jpg", "jpeg" } })).string());
    return fail("nothing picks a " + what);
}

Result<Json> view_state(Call const& call)
{
    // These names are fields of the page's request and ids of ticks in app_menu alike, so both
    // must keep the same spelling. A missing field counts as off.
    for (auto const* pane : { "comments", "preview", "spelling" })
        call.platform.set_tick(pane, flag_field(call.arguments, pane, false));
    call.windows.update_spelling();
    return Json(nullptr);
}

// WelcomePage goes by the window's label, BookPage by whether the window holds a book. So the main
// window with a book in it may run both kinds, and a further book window only the second. Both
// asks for neither condition.
enum class AllowedTo {
    WelcomePage, // the main window
    BookPage,
    Both
};

// A new command needs a function of this shape and a row here, which also settles who may run it.
constexpr struct {
    std::string_view name;
    AllowedTo allowed;
    Result<Json> (*run)(Call const&);
} commands[] = {
    { "choose_document", AllowedTo::WelcomePage, choose_document },
    { "new_book", AllowedTo::WelcomePage, new_book },
    { "open_book", AllowedTo::WelcomePage, open_book },
    { "open_in_new_window", AllowedTo::BookPage, open_in_new_window },
    { "pick_a_path", AllowedTo::BookPage, pick_a_path },
    { "recent_books", AllowedTo::Both, recent_books },
    { "view_state", AllowedTo::BookPage, view_state },
};

}

Result<Json> run_command(CommandSurroundings const& surroundings, PageCommand const& command)
{
    auto const* known = std::ranges::find(commands, command.name, [](auto const& row) { return row.name; });
    if (known == std::end(commands))
        return fail("There is no command called " + command.name + ".");
    auto const holds_book = surroundings.windows.context_of(command.window) != nullptr;
    // Settled before the function runs, so a refused command opens no dialog and changes nothing.
    auto const is_allowed = known->allowed == AllowedTo::Both || (known->allowed == AllowedTo::WelcomePage ? command.window == main_window : holds_book);
    if (!is_allowed)
        return fail("This window may not run " + command.name + ".");
    auto answer = known->run({ surroundings.platform, surroundings.windows, command.window, command.arguments });
    if (!answer)
        return fail(full_text(answer.error())); // the page shows one text
    return answer;
}

}
