/*
 * Changes files under the book folder and records, after each change that succeeds, a step that
 * takes it back. A failing operation returns at once and leaves the earlier steps in place, so the
 * caller still has to choose between undo(), which runs them from newest to oldest, and keep(),
 * which drops them. Where a note is kept, it hears of a change to a file's words before the disk
 * is touched, so a failure there leaves the file as it was.
 */
#include "folvane/file_changes.hpp"

#include "base/files.hpp"
#include "base/text.hpp"

namespace folvane {

namespace {

using files::Path;

// The target is stored as given and need not exist; a relative one counts from the link's own
// folder. An existing entry at the link's place makes this fail and is not replaced.
Result<void> link_to(Path const& link, Path const& target)
{
    std::error_code fault;
    std::filesystem::create_symlink(target, link, fault);
    if (fault)
        return fail(Error { .message = "writing " + link.string(), .causes = { fault.message() }, .code = fault });
    return {};
}

}

// The note is begun from book_folder_, so that member must be declared before note_ in the class.
FileChanges::FileChanges(Path book_folder, Cut cut)
    : book_folder_(files::canonicalize(book_folder).value_or(book_folder))
    , note_(cut == Cut::IsUndone ? ChangesNote::begin(book_folder_) : std::nullopt)
{
}

// Where the name itself stands, though it be a link.
Result<Path> FileChanges::place_of(Path const& name) const
{
    // Only the parent is resolved, so for a link the last part stays as named, and move() and
    // remove() act on the link and not on its target.
    auto const folder = TRY(files::inside(book_folder_, name.parent_path()));
    if (!files::is_link(folder / name.filename()))
        return files::inside(book_folder_, name);
    return folder / name.filename();
}

Result<void> FileChanges::make_folder(Path const& name)
{
    auto const folder = TRY(files::inside(book_folder_, name));
    if (files::is_dir(folder))
        return {};
    // Each missing level gets its own step. With only "a" there, "a/b/c" records "a/b" and then
    // "a/b/c", so undo meets the inner folder first.
    if (folder != book_folder_)
        TRY(make_folder(folder.parent_path()));
    TRY(in_context("making " + folder.string(), files::create_dir_all(folder)));
    // A folder that holds something by then stays, and that does not stop the undo. The empty path
    // keeps folders out of the lists of files.
    steps_.push_back({ {}, [folder] {
                          std::error_code holds_something;
                          std::filesystem::remove(folder, holds_something);
                          return true;
                      } });
    return {};
}

Result<void> FileChanges::create(Path const& name, std::string_view text, Path const& model)
{
    auto const file = TRY(place_of(name));
    TRY(make_folder(file.parent_path()));
    if (note_)
        TRY(note_->will_write(file, {}, text));
    TRY(in_context("writing " + file.string(), files::create(file, text, model)));
    steps_.push_back({ file, [file] { return files::remove_file(file).has_value(); } });
    return {};
}

Result<void> FileChanges::make_link(Path const& name, Path const& target)
{
    auto const link = TRY(place_of(name));
    TRY(make_folder(link.parent_path()));
    TRY(link_to(link, target));
    steps_.push_back({ link, [link] { return files::remove_file(link).has_value(); } });
    return {};
}

Result<void> FileChanges::rewrite(Path const& name, std::string_view text, std::optional<std::string_view> made_from)
{
    auto const file = TRY(files::inside(book_folder_, name));
    auto const old_text = TRY(in_context("reading " + file.string(), files::read(file)));
    // Compared before anything is noted or written, so a mismatch leaves both file and steps
    // untouched.
    if (made_from && *made_from != old_text)
        return fail("Another program has just written to " + file.lexically_relative(book_folder_).generic_string() + ", so nothing was changed. Try it again.");
    if (text == old_text)
        return {};
    if (note_)
        TRY(note_->will_write(file, old_text, text));
    TRY(in_context("writing " + file.string(), files::write(file, text)));
    steps_.push_back({ file, [file, old_text] { return files::write(file, old_text).has_value(); } });
    return {};
}

Result<void> FileChanges::write(Path const& name, std::string_view text)
{
    auto const file = TRY(files::inside(book_folder_, name));
    return files::exists(file) ? rewrite(file, text) : create(file, text);
}

Result<void> FileChanges::move(Path const& old_name, Path const& new_name)
{
    auto const from = TRY(place_of(old_name));
    auto const to = TRY(place_of(new_name));
    TRY(make_folder(to.parent_path()));
    if (files::is_link(from)) {
        auto const target = TRY(files::inside(book_folder_, from));
        // A relative target has to be counted anew from the new folder: a link to "pics/map.png"
        // moved into "old/notes" gets "../../pics/map.png".
        TRY(link_to(to, target.lexically_relative(to.parent_path())));
        steps_.push_back({ to, [to] { return files::remove_file(to).has_value(); } });
        return remove(from);
    }
    if (note_)
        TRY(note_->will_move(from, to));
    TRY(in_context("moving " + from.string() + " to " + to.string(), files::rename(from, to)));
    // Something new at the old name is not overwritten; the step then fails and undo stops there.
    steps_.push_back({ to, [from, to] { return !files::exists(from) && files::rename(to, from); } });
    return {};
}

Result<void> FileChanges::remove(Path const& name)
{
    auto const file = TRY(place_of(name));
    std::error_code is_no_link;
    // Reading the link doubles as the test for one: an error means that the bytes must be saved
    // instead.
    auto const target = std::filesystem::read_symlink(file, is_no_link);
    std::function<bool()> put_back = [file, target] { return link_to(file, target).has_value(); };
    if (is_no_link) {
        auto bytes = TRY(in_context("reading " + file.string(), files::read(file)));
        if (note_)
            TRY(note_->will_write(file, bytes, {}));
        std::error_code ignored;
        // Bytes and permissions are captured while the file still exists, and the bytes only after
        // the note has used them.
        put_back = [file, bytes = std::move(bytes), permissions = std::filesystem::status(file, ignored).permissions()] {
            std::error_code ignored;
            auto const is_back = files::create(file, bytes).has_value();
            if (is_back)
                std::filesystem::permissions(file, permissions, ignored);
            return is_back;
        };
    }
    TRY(in_context("removing " + file.string(), files::remove_file(file)));
    steps_.push_back({ file, std::move(put_back) });
    return {};
}

Result<void> FileChanges::remove_empty_folders(Path const& name)
{
    auto const folder = TRY(place_of(name));
    auto const entries = TRY(in_context("removing " + folder.string(), files::read_dir(folder)));
    // Inner folders go first, and links to folders are not entered. A file anywhere below makes
    // the removal of its folder fail, though empty folders already removed keep their steps.
    for (auto const& entry : entries)
        if (files::is_dir(entry) && !files::is_link(entry))
            TRY(remove_empty_folders(entry));
    std::error_code fault;
    std::filesystem::remove(folder, fault);
    if (fault)
        return fail(Error { .message = "removing " + folder.string(), .causes = { fault.message() }, .code = fault });
    steps_.push_back({ {}, [folder] { return files::create_dir_all(folder).has_value(); } });
    return {};
}

// For a file that the caller changes afterwards by itself: the step is recorded before the change
// and holds the present bytes, or the fact that there was no file.
Result<Path> FileChanges::remember(Path const& name)
{
    auto const file = TRY(files::inside(book_folder_, name));
    TRY(make_folder(file.parent_path()));
    if (!files::exists(file)) {
        if (note_)
            TRY(note_->will_change(file, {}));
        steps_.push_back({ file, [file] { return !files::exists(file) || files::remove_file(file); } });
        return file;
    }
    auto const bytes = TRY(in_context("reading " + file.string(), files::read(file)));
    if (note_)
        TRY(note_->will_change(file, bytes));
    steps_.push_back({ file, [file, bytes] { return files::read(file) == bytes || files::write(file, bytes); } });
    return file;
}

// Lists what is still a file now, so a removed one drops out. One created and then rewritten
// appears twice.
std::vector<FileChanges::Path> FileChanges::files() const
{
    std::vector<Path> all;
    for (auto const& step : steps_)
        if (files::is_file(step.file))
            all.push_back(step.file);
    return all;
}

void FileChanges::keep()
{
    steps_.clear();
    note_.reset();
}

std::vector<Path> FileChanges::undo()
{
    // Stops at the first step that stays: words that can't go back to where they were must not be taken from where they are.
    while (!steps_.empty() && steps_.back().undo())
        steps_.pop_back();
    // If the newest of three steps is undone and the second fails, the files of the first two are
    // returned, oldest first. The steps are dropped even so, and a second call does nothing.
    std::vector<Path> left;
    for (auto const& step : steps_) {
        if (!step.file.empty())
            left.push_back(step.file);
    }
    keep();
    return left;
}

Error FileChanges::undo_after(Error failure)
{
    std::vector<std::string> names;
    for (auto const& file : undo())
        names.push_back(file.lexically_relative(book_folder_).generic_string());
    if (names.empty())
        return failure;
    auto const words = "Folvane had to stop halfway and could not put everything back. All words are still there, in " + join(names, " and ");
    return in_context(words + ". What went wrong", Result<void>(fail(std::move(failure)))).error();
}

}
