#include "folvane/gui/server/context.hpp"

#include "base/faults.hpp"
#include "base/files.hpp"
#include "base/random.hpp"
#include "folvane/design.hpp"
#include "folvane/gui/server.hpp"
#include "folvane/project/box_set.hpp"
#include "folvane/project/manuscript.hpp"

#include <algorithm>

namespace folvane::gui::server {

namespace {

Result<std::vector<BookInput>> inputs_of(project::Project const& project)
{
    auto files = TRY(project::is_box_set(project) ? project::files_of_members(project) : project::manuscript_files(project));
    files.push_back(project.book_file);
    files.push_back(project.root / "themes" / (project::theme_name(project) + ".toml")); // it says whether each part counts its chapters anew
    std::vector<BookInput> inputs;
    for (auto const& file : files)
        inputs.push_back({ file.string(), files::stamp(file) });
    std::ranges::sort(inputs);
    return inputs;
}

}

Result<std::shared_ptr<BookContext>> open_book_context(std::filesystem::path const& book_folder)
{
    auto const project = TRY(project::open(book_folder));
    auto context = std::make_shared<BookContext>();
    context->folder = project.root;
    context->book_file = project.book_file;
    context->window_token = random_nonce();
    context->watcher = std::jthread([file = project.book_file, log = context->change_log, &loaded = context->loaded](std::stop_token stop) {
        watch_book_folder(stop, file, log, [&] {
            std::lock_guard const lock(loaded.mutex);
            return loaded.pictures;
        });
    });
    in_background("loading a book", [project, kept = context->kept, pending = context->pending] { typeset_on_open(project, kept, pending); });
    return context;
}

void close_book_context(BookContext& context)
{
    context.watcher.request_stop();
    context.change_log->close();
    context.cost_sweep->close();
}

std::filesystem::path const& folder_of(BookContext const& context) { return context.folder; }
std::string const& window_token(BookContext const& context) { return context.window_token; }

Result<project::Project> open_project(BookContext const& context) { return project::open(context.folder, context.book_file); }

Result<std::shared_ptr<ir::Book const>> current_book(BookContext& context, project::Project const& project)
{
    std::lock_guard const lock(context.loaded.mutex);
    // The stamps come first: a change made while the book is being read must show the next time.
    auto inputs = TRY(inputs_of(project));
    if (!context.loaded.book || inputs != context.loaded.inputs) {
        context.loaded.book = std::make_shared<ir::Book const>(TRY(project::load_book(project)));
        context.loaded.inputs = std::move(inputs);
        context.loaded.pictures = project::picture_files(project.root, *context.loaded.book, project::load_theme(project).value_or(theme::defaults()));
    }
    return context.loaded.book;
}

void forget_loaded(BookContext& context)
{
    std::lock_guard const lock(context.loaded.mutex);
    context.loaded.book = nullptr;
    context.loaded.inputs.clear();
}

Result<std::filesystem::path> book_toml_path(BookContext const& context)
{
    auto file = files::exists(context.book_file) ? context.book_file : project::find_book_file(context.folder);
    if (!file)
        return fail(context.folder.string() + " is not a Folvane book — nothing in it says what the book is");
    TRY(files::inside(context.folder, file->filename()));
    return *file;
}

Result<std::vector<std::string>> edit_book_toml(BookContext& context, std::string_view table, TomlEdits const& edits)
{
    auto const file = TRY(book_toml_path(context));
    TRY(edit_toml_file(file, table, edits));
    forget_loaded(context);
    std::vector<std::string> keys;
    for (auto const& [key, value] : edits)
        keys.push_back(key);
    return keys;
}

Result<void> use_theme(BookContext& context, std::string_view name)
{
    TRY(edit_book_toml(context, "build", { { "theme", TomlValue { std::string(name) } } }));
    return {};
}

}
