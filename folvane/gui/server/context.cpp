/*
 * Opens a book folder for a window, starts the watcher on it, and gives requests the book as it
 * stands on disk. A load keeps the stamps of the files it depended on; the next request takes
 * stamps anew and reads the book again only when the two lists differ. The book, that list, the
 * pictures and the awaited places are shared under `loaded.mutex`, which the watcher takes too
 * when it asks for the pictures. An edit of the book file drops the loaded book, so that the next
 * request reads it anew.
 */
#include "folvane/gui/server/context.hpp"

#include "base/faults.hpp"
#include "base/files.hpp"
#include "base/left_behind.hpp"
#include "base/percent.hpp"
#include "base/random.hpp"
#include "folvane/design.hpp"
#include "folvane/file_changes.hpp"
#include "folvane/gui/server.hpp"
#include "folvane/gui/server/current_book.hpp"
#include "folvane/project/box_set.hpp"
#include "folvane/project/manuscript_stamps.hpp"
#include "folvane/versions/vcs.hpp"

#include <algorithm>
#include <iostream>
#include <set>

namespace folvane::gui::server {

namespace {

Result<std::vector<project::StampedFile>> files_of(project::Project const& project)
{
    // For a box set the files to look at are those of its members, and they are stamped here one
    // by one, in the order given.
    if (!project::is_box_set(project))
        return project::stamped_manuscript(project);
    std::vector<project::StampedFile> files;
    for (auto const& file : TRY(project::files_of_members(project)))
        files.push_back({ file, files::stamp(file) });
    return files;
}

std::vector<BookInput> inputs_of(project::Project const& project, std::vector<project::StampedFile> const& manuscript, std::vector<std::filesystem::path> const& awaited)
{
    std::vector<BookInput> inputs;
    for (auto const& file : manuscript)
        inputs.push_back({ file.path.string(), file.stamp });
    // Places where a picture was missed count as inputs too, so that one copied in later makes the
    // lists differ. Before the first load there are none.
    auto others = awaited;
    others.push_back(project.book_file);
    others.push_back(project.root / "themes" / (project::theme_name(project) + ".toml")); // it says whether each part counts its chapters anew
    for (auto const& file : others)
        inputs.push_back({ file.string(), files::stamp(file) });
    // The lists are compared entry by entry, so both must stand in the same order; after a load
    // the list is sorted again for the same reason.
    std::ranges::sort(inputs);
    return inputs;
}

// An author may copy a picture in after the words. A chapter names it as seen from its own folder.
std::vector<std::filesystem::path> places_of_missing_pictures(std::vector<project::StampedFile> const& manuscript, ir::Book const& book)
{
    std::vector<std::string> sources;
    for (auto const& section : book.sections)
        ir::collect_picture_sources(section.blocks, sources);
    std::erase_if(sources, [](std::string const& source) { return !ir::names_a_file(source) || source.starts_with('/'); });
    // The sources do not tell which chapter named them, so each is tried from the folder of every
    // manuscript file, as written and decoded. Two chapters in one folder and the source a%20b.png
    // make four inserts, of which the set keeps two.
    std::set<std::filesystem::path> places;
    for (auto const& file : manuscript)
        for (auto const& source : sources)
            for (auto const& name : { source, percent_decoded(source) })
                places.insert(file.path.parent_path() / name);
    return { places.begin(), places.end() };
}

// What the program had half done when it was killed, or the power went, is put in order before anybody reads it.
void mend_after_cut(std::filesystem::path const& folder, std::mutex& editing)
{
    FileChanges::undo_cut_ones(folder);
    // A failure here does not keep the book shut: it is printed, and the opening goes on.
    if (auto const mended = vcs::undo_cut_move(folder, editing); !mended)
        std::cerr << full_text(mended.error()) << '\n'; // whoever records a version hears it, too
    in_background("tidying up", [folder] { remove_unfinished_writes(folder); });
}

}

Result<std::shared_ptr<BookContext>> open_book_context(std::filesystem::path const& book_folder)
{
    auto context = std::make_shared<BookContext>();
    // Opened once only to learn the root, and again after the mending, which may have changed what
    // the first opening read.
    mend_after_cut(TRY(project::open(book_folder)).root, context->editing);
    auto const project = TRY(project::open(book_folder));
    context->folder = project.root;
    context->book_file = project.book_file;
    context->window_token = random_nonce();
    // `loaded` is taken by reference, so the context must outlive this thread. The pictures are
    // copied under the lock, for which the watcher waits while a request loads the book.
    context->watcher = std::jthread([file = project.book_file, log = context->change_log, &loaded = context->loaded](std::stop_token stop) {
        watch_book_folder(stop, file, log, [&] {
            std::lock_guard const lock(loaded.mutex);
            return loaded.pictures;
        });
    });
    // This work gets a copy of the project and shared parts instead of the context, so it may
    // outlast the window.
    in_background("loading a book", [project, kept = context->kept, pending = context->pending] { typeset_on_open(project, kept, pending); });
    return context;
}

void close_book_context(BookContext& context)
{
    // This only asks the watcher to stop; the thread is joined when the context is destroyed.
    context.watcher.request_stop();
    context.change_log->close();
    context.cost_sweep->close();
}

std::filesystem::path const& folder_of(BookContext const& context) { return context.folder; }
std::string const& window_token(BookContext const& context) { return context.window_token; }

Result<project::Project> open_project(BookContext const& context) { return project::open(context.folder, context.book_file); }

Result<BookWithFiles> current_book_with_files(BookContext& context, project::Project const& project)
{
    // Held through the whole load, so that a second request waits and can then use the same book
    // instead of reading it once more.
    std::lock_guard const lock(context.loaded.mutex);
    // The stamps come first: a change made while the book is being read must show the next time.
    auto const manuscript = TRY(files_of(project));
    auto inputs = inputs_of(project, manuscript, context.loaded.awaited);
    if (!context.loaded.book || inputs != context.loaded.inputs) {
        // When reading fails, the old book and its old list both stay, so the next request
        // compares again and retries if the files still differ.
        context.loaded.book = std::make_shared<ir::Book const>(TRY(project::load_readable_book(project)));
        std::erase_if(inputs, [&](BookInput const& input) { return std::ranges::find(context.loaded.awaited, std::filesystem::path(input.path)) != context.loaded.awaited.end(); });
        context.loaded.awaited = places_of_missing_pictures(manuscript, *context.loaded.book);
        // These enter with stamp 0, not a fresh one: the book is read again once files::stamp
        // gives another value for such a place.
        for (auto const& place : context.loaded.awaited)
            inputs.push_back({ place.string() });
        std::ranges::sort(inputs);
        context.loaded.inputs = std::move(inputs);
        context.loaded.pictures = project::picture_files(project.root, *context.loaded.book, project::load_design(project).value_or(theme::defaults()));
    }
    BookWithFiles current { .book = context.loaded.book };
    for (auto const& file : manuscript)
        if (file.is_there)
            current.files.push_back(file.path);
    return current;
}

Result<std::shared_ptr<ir::Book const>> current_book(BookContext& context, project::Project const& project)
{
    return TRY(current_book_with_files(context, project)).book;
}

// Takes `loaded.mutex` itself, so the caller must not hold it. The pictures stay for the watcher
// until the next load, and whoever already has the book keeps it through the shared pointer.
void forget_loaded(BookContext& context)
{
    std::lock_guard const lock(context.loaded.mutex);
    context.loaded.book = nullptr;
    context.loaded.inputs.clear();
}

Result<std::filesystem::path> book_toml_path(BookContext const& context)
{
    // The file that the window was opened with comes first; only when it is gone is the folder
    // searched for one.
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
    // The keys given back include those that the edits took out.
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
