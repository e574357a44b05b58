// Moving the book to another line of work. The author's folder is rewritten while the editor is open and other programs
// may write there too. So only what a version holds is ever replaced, and the folder holds a book after every step.
// A received history may be large and slow: all that comes from it lies ready before anybody has to wait.
#include "folvane/versions/vcs.hpp"

#include "base/files.hpp"
#include "base/folder_lock.hpp"
#include "base/scratch_folder.hpp"
#include "base/text.hpp"
#include "folvane/file_changes.hpp"
#include "folvane/versions/vcs/ignored.hpp"
#include "folvane/versions/vcs/large_files.hpp"
#include "folvane/versions/vcs/place.hpp"
#include "folvane/versions/vcs/store.hpp"

#include <algorithm>
#include <set>

namespace folvane::vcs {

namespace {

std::unexpected<Error> unrecorded_writing(std::string_view line)
{
    return fail("there is writing here that has not been recorded. Save it first, or it would be lost moving to " + std::string(line) + ".");
}

bool is_within(Path const& name, Path const& place) { return std::ranges::mismatch(place, name).in1 == place.end(); }

// A line made with git can hold "review/copy.docx", and would write over what an editor sent.
Result<TreeFiles> book_files_of(git_repository* repository, git_commit const* version)
{
    auto found = TRY(files_of_tree(repository, *git_commit_tree_id(version)));
    std::set<Path> books;
    for (auto const& [name, file] : found)
        if (is_book_file(name))
            books.insert(name.parent_path());
    std::erase_if(found, [&](auto const& file) {
        if (std::ranges::any_of(file.first, [](Path const& part) { return is_nobodys_writing(part.string()); }))
            return true;
        for (auto folder = file.first.parent_path(); !folder.empty(); folder = folder.parent_path())
            if (is_our_folder(folder.filename().string(), books.contains(folder.parent_path())))
                return !is_text(file.first);
        return false;
    });
    return found;
}

Result<std::string> bytes_for_folder(git_repository* repository, VersionFile const& file)
{
    auto const large = large_file_behind(repository, text_for_large_file(repository, file.id));
    return large ? files::read(*large) : bytes_of_file(repository, file.id);
}

// Takes out of both versions what only git can bring, and gives what differs of it. A line made before the book had its filter may
// lack the attributes.
std::vector<Path> take_filtered(Repo const& repo, TreeFiles& standing, TreeFiles& wanted)
{
    auto* repository = repo.repository.get();
    Filtered filtered;
    for (auto const* version : { &standing, &wanted })
        for (auto const& [name, file] : *version)
            if (name.filename() == ".gitattributes")
                filtered.add(bytes_of_file(repository, file.id).value_or(""), name.parent_path());
    auto const is_here = [&](Path const& name, VersionFile const& file) {
        auto const text = text_for_large_file(repository, file.id);
        return text.empty() ? filtered.holds_large(name) : large_file_behind(repository, text).has_value();
    };
    std::vector<Path> left;
    for (auto file = wanted.begin(); file != wanted.end();) {
        auto const& [name, there] = *file;
        auto const here = standing.find(name);
        auto const differs = here == standing.end() || here->second != there;
        auto const is_kept_by_git = filtered.holds(name) || (differs && !text_for_large_file(repository, there.id).empty());
        if (!is_kept_by_git || (is_here(name, there) && (here == standing.end() || is_here(name, here->second)))) {
            ++file;
            continue;
        }
        if (differs)
            left.push_back(name);
        if (here != standing.end())
            standing.erase(here);
        file = wanted.erase(file);
    }
    std::erase_if(standing, [&](auto const& file) { return filtered.holds(file.first) && !is_here(file.first, file.second); });
    return left;
}

bool holds_book(TreeFiles const& version_files, Path const& place)
{
    return std::ranges::any_of(version_files, [&](auto const& file) { return file.first.parent_path() == place && is_book_file(file.first); });
}

// Beside the book there is room for its photographs. The system's temporary folder often lies in memory.
Result<ScratchFolder> folder_for_moving(Repo const& repo)
{
    constexpr std::string_view start = "folvane-moving-";
    constexpr std::uint64_t a_day = 86'400'000'000'000;
    auto const store = TRY(files::canonicalize(repository_folder(repo)));
    auto name = (store / (std::string(start) + "XXXXXX")).string();
    if (!::mkdtemp(name.data()))
        return fail("making a folder for the files of the other line of work: " + std::error_code(errno, std::system_category()).message());
    for (auto const& other : files::read_dir(store).value_or(std::vector<Path> {})) // a program that was killed has left it
        if (other.filename().string().starts_with(start) && !files::is_link(other) && files::stamp(other) + a_day < files::stamp(name))
            ScratchFolder const removed(other);
    return ScratchFolder(name);
}

class Move {
public:
    Move(Repo const& repo, std::string_view line, TreeFiles standing, TreeFiles wanted, ScratchFolder prepared)
        : repo_(repo)
        , folder_(files::canonicalize(repo.folder).value_or(repo.folder))
        , line_(line)
        , standing_(std::move(standing))
        , wanted_(std::move(wanted))
        , prepared_(std::move(prepared))
        , changes_(folder_)
    {
    }

    Result<void> prepare()
    {
        for (auto const& name : differing())
            if (auto const file = wanted_.find(name); file != wanted_.end())
                TRY(files::write(prepared(file->second), TRY(bytes_for_folder(repo_.repository.get(), file->second))));
        return {};
    }

    Result<void> make(BookFiles const& book)
    {
        book_ = &book;
        for (auto const& name : differing())
            if (!standing_.contains(name) && wanted_.contains(name))
                TRY(add(name));
        for (auto const& name : differing())
            if (wanted_.contains(name))
                TRY(replace(name));
        for (auto const& name : differing())
            TRY(remove(name));
        return {};
    }
    void keep() { changes_.keep(); }

    Error take_back(Error failure, std::string_view old_version)
    {
        std::vector<std::string> wrong;
        for (auto const& file : changes_.undo())
            wrong.push_back(file.lexically_relative(folder_).generic_string());
        if (!wrong.empty()) {
            auto const words = "Folvane had to stop halfway to " + line_ + " and could not put back " + join(wrong, ", ") + ". Version "
                + short_id(old_version) + " holds the book as it was. What went wrong";
            return in_context(words, Result<void>(fail(std::move(failure)))).error();
        }
        if (could_not_clear_)
            failure.message += ". Nothing has been changed.";
        return failure;
    }

private:
    Path prepared(VersionFile const& file) const { return prepared_.path() / id_text(file.id); }

    // What is still to be done.
    std::set<Path> differing() const
    {
        std::set<Path> names;
        for (auto const& [name, file] : wanted_)
            if (auto const old = standing_.find(name); old == standing_.end() || old->second != file)
                names.insert(name);
        for (auto const& [name, file] : standing_)
            if (!wanted_.contains(name))
                names.insert(name);
        return names;
    }

    std::vector<Path> standing_within(Path const& place) const
    {
        std::vector<Path> names;
        for (auto file = standing_.lower_bound(place); file != standing_.end() && is_within(file->first, place); ++file)
            names.push_back(file->first);
        return names;
    }

    Result<void> add(Path const& name)
    {
        TRY(make_room(name));
        auto const& file = wanted_.at(name);
        auto const bytes = TRY(files::read(prepared(file)));
        if (files::exists(folder_ / name) || files::is_link(folder_ / name))
            return unrecorded_writing(line_);
        TRY(file.is_link ? changes_.make_link(name, bytes) : changes_.create(name, bytes));
        standing_[name] = file;
        return {};
    }

    // A file may stand where a folder comes, or a folder where the file comes.
    Result<void> make_room(Path const& name)
    {
        for (auto above = name.parent_path(); !above.empty(); above = above.parent_path())
            if (standing_.contains(above) && !wanted_.contains(above))
                TRY(remove(above));
        if (!files::is_dir(folder_ / name))
            return {};
        for (auto const& below : standing_within(name))
            TRY(remove(below));
        return cleared(name, changes_.remove_empty_folders(name));
    }

    Result<void> replace(Path const& name)
    {
        auto const& file = wanted_.at(name);
        if (file.is_link || standing_.at(name).is_link) {
            TRY(remove(name));
            return add(name);
        }
        auto const bytes = TRY(files::read(prepared(file)));
        TRY(check_unchanged(name));
        TRY(changes_.rewrite(name, bytes));
        standing_[name] = file;
        return {};
    }

    Result<void> remove(Path const& name)
    {
        if (files::exists(folder_ / name) || files::is_link(folder_ / name)) {
            TRY(check_unchanged(name));
            TRY(cleared(name, changes_.remove(name)));
        }
        standing_.erase(name);
        return {};
    }

    // The book file has a lock of its own, and other programs have none.
    Result<void> check_unchanged(Path const& name) const
    {
        auto const read = book_->files.find(name);
        return read != book_->files.end() && read->second.stamp == stamp_of(folder_ / name) ? Result<void> {} : unrecorded_writing(line_);
    }

    Result<void> cleared(Path const& name, Result<void> const& removal)
    {
        if (removal)
            return {};
        could_not_clear_ = true;
        auto const& fault = removal.error();
        auto const& reason = fault.causes.empty() ? fault.message : fault.causes.back();
        return fail("could not clear " + name.string() + " before moving to " + line_ + ": " + reason);
    }

    Repo const& repo_;
    Path folder_;
    std::string line_;
    TreeFiles standing_; // what the folder holds, after each step
    TreeFiles const wanted_;
    ScratchFolder prepared_; // the wanted files that differ, by their ids
    BookFiles const* book_ = nullptr;
    FileChanges changes_;
    bool could_not_clear_ = false; // it was stopped by a file or folder that stayed in its way
};

bool is_there(Path const& file) { return files::exists(file) || files::is_link(file); }

// The line holds a file that versions leave out here. It stays as it is, and is then writing that the line doesn't hold yet.
bool is_kept_out(Repo const& repo, Path const& name)
{
    auto const folder = (repo.folder / name).parent_path();
    auto const is_behind_a_link = files::canonicalize(folder) != folder;
    return !is_behind_a_link && is_there(repo.folder / name) && !files::is_dir(repo.folder / name);
}

// The line may be from before such pictures were recorded, and its chapters show them.
void leave_hidden_pictures(TreeFiles& standing, TreeFiles const& wanted)
{
    std::erase_if(standing, [&](auto const& file) { return is_hidden_picture(file.first) && !wanted.contains(file.first); });
}

// While the files change, a note in the repository names the version that they come from. It outlives the program.
Path note_of_move(Path const& store) { return store / "folvane-move"; }

// What the move had brought goes, and what it had taken away comes back. What was written since stays.
Result<void> go_back(Repo const& repo, git_commit const* here, git_commit const* there)
{
    auto* repository = repo.repository.get();
    auto const brought = TRY(book_files_of(repository, there)), recorded = TRY(book_files_of(repository, here));
    std::set<Path> names;
    for (auto const* version : { &brought, &recorded })
        for (auto const& [name, file] : *version)
            if (is_there(repo.folder / name) && !files::is_dir(repo.folder / name))
                names.insert(name);
    auto const book = TRY(read_these(repo, { names.begin(), names.end() }));
    auto const is_there_still = [&](Path const& name, VersionFile const& file) {
        auto const text = text_for_large_file(repository, file.id);
        return text.empty() ? book.files.at(name).file == file : text_for_large_file(repository, repo.folder / name, Objects::Forget) == text;
    };
    TreeFiles standing, wanted;
    for (auto const& [name, file] : brought)
        if (names.contains(name) && is_there_still(name, file))
            standing.emplace(name, file);
    for (auto const& [name, file] : recorded)
        if (standing.contains(name) || !names.contains(name))
            wanted.emplace(name, file);
    leave_hidden_pictures(standing, wanted);
    take_filtered(repo, standing, wanted);

    Move move(repo, "the line that it came from", std::move(standing), std::move(wanted), TRY(folder_for_moving(repo)));
    TRY(move.prepare());
    if (auto const made = move.make(book); !made)
        return fail(move.take_back(made.error(), id_text(*git_commit_id(here))));
    move.keep();
    return update_index(repository, *git_commit_tree_id(here));
}

}

Result<void> undo_cut_move(Repo const& repo, std::mutex& editing)
{
    if (!files::exists(note_of_move(repository_folder(repo))))
        return {};
    auto const history = TRY(FolderLock::take(repository_folder(repo))); // whoever holds it is still moving
    auto const note = files::read(note_of_move(repository_folder(repo)));
    if (!note)
        return {};
    auto const there = find_version(repo.repository.get(), trim(*note)), here = find_version(repo.repository.get(), "HEAD");
    std::lock_guard const lock(editing);
    if (there && here && !git_oid_equal(git_commit_id(there->get()), git_commit_id(here->get()))) // else only the note was left to do
        TRY(in_context("going back to the last version, since a move to another line of work was cut short", go_back(repo, here->get(), there->get())));
    return files::remove_file(note_of_move(repository_folder(repo)));
}

Result<void> undo_cut_move(Path const& book_folder, std::mutex& editing)
{
    auto const place = TRY(find_place(book_folder));
    if (!place || !files::exists(note_of_move(place->store)))
        return {};
    auto const repo = TRY(open_repository(book_folder));
    return repo ? undo_cut_move(*repo, editing) : Result<void> {};
}

Result<std::vector<Path>> switch_line_of_work(Repo const& repo, std::string_view line, Path const& book_folder, std::mutex& editing)
{
    TRY(undo_cut_move(repo, editing));
    if (current_line(repo) == line)
        return std::vector<Path> {};
    TRY(check_nothing_is_unfinished(repo));
    TRY(check_line_is_free(repo, line));
    auto book = TRY(read_book(repo, Objects::Forget));
    if (TRY(has_unrecorded_writing(repo, book)))
        return unrecorded_writing(line);

    auto* repository = repo.repository.get();
    auto const reference = TRY(in_context("there is no line of work called " + std::string(line), find_line(repository, line)));
    auto const there = TRY(find_version(repository, git_reference_name(reference.get())));
    auto wanted = TRY(book_files_of(repository, there.get()));
    if (!holds_book(wanted, place_in_versions(repo, book_folder)))
        return fail(std::string(line) + " holds no book, so Folvane cannot move there.");

    auto const here = TRY(find_version(repository, "HEAD"));
    auto standing = TRY(book_files_of(repository, here.get()));
    // A folder without any files holds no unrecorded writing either, and gets all of them.
    std::erase_if(standing, [&](auto const& file) { return !is_there(repo.folder / file.first); });
    std::erase_if(wanted, [&](auto const& file) { return !standing.contains(file.first) && is_kept_out(repo, file.first); });
    leave_hidden_pictures(standing, wanted);

    auto left = take_filtered(repo, standing, wanted);
    Move move(repo, line, std::move(standing), std::move(wanted), TRY(folder_for_moving(repo)));
    TRY(move.prepare());
    auto const index = TRY(index_of(repository, *git_commit_tree_id(there.get())));

    auto const history = TRY(FolderLock::take(repository_folder(repo)));
    std::unique_lock lock(editing);
    while (!is_as_in(repo, book)) { // somebody wrote meanwhile, or only touched a file
        lock.unlock();
        book = TRY(read_book(repo, Objects::Forget, book));
        if (TRY(has_unrecorded_writing(repo, book)))
            return unrecorded_writing(line);
        lock.lock();
    }
    TRY(files::create(note_of_move(repository_folder(repo)), id_text(*git_commit_id(there.get()))));
    auto const made = [&]() -> Result<void> {
        TRY(move.make(book));
        TRY(write_index(index));
        return point_head_at_line(repo, line);
    }();
    if (made)
        move.keep();
    auto failure = made ? Error {} : move.take_back(made.error(), id_text(*git_commit_id(here.get())));
    lock.unlock();
    static_cast<void>(files::remove_file(note_of_move(repository_folder(repo))));
    if (made)
        return left;
    static_cast<void>(update_index(repository, *git_commit_tree_id(here.get())));
    return fail(std::move(failure));
}

}
