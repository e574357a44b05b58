/*
 * Climbs from a folder to the nearest git history, works out which real folders that history uses,
 * and decides whether the book may use them. find_place builds a Place, whose `elsewhere` gathers
 * the folders that are not the plain ".git" of the work tree. is_allowed looks for exactly that
 * set in a file of earlier answers, and allow_history_elsewhere adds to it. The path of that file
 * is shared by the whole program, so remember_answers_in has to be called before answers are
 * looked up or added.
 */
#include "folvane/versions/vcs/place.hpp"

#include "base/files.hpp"
#include "base/text.hpp"
#include "folvane/versions/vcs.hpp"
#include "folvane/versions/vcs/store.hpp"

#include <algorithm>
#include <sys/stat.h>

namespace folvane::vcs {

namespace {

// What can't be canonicalized, such as a folder that doesn't exist, is tidied as text alone, so
// there is a path to compare in either case.
Path real(Path const& path) { return files::canonicalize(path).value_or(path.lexically_normal()); }

bool is_store(Path const& store, Path const& common_store)
{
    // A linked work tree has a HEAD of its own but shares objects and refs, hence the two folders.
    return files::exists(store / "HEAD") && files::is_dir(common_store / "objects") && files::is_dir(common_store / "refs");
}

// git also reads the objects of other histories, where a file lists them.
std::vector<Path> other_objects(Path const& common_store)
{
    std::vector<Path> folders;
    auto const objects = common_store / "objects";
    if (auto const list = read_note(objects / "info/alternates"))
        for (auto const line : lines_of(*list))
            if (!trim(line).empty() && !line.starts_with('#'))
                folders.push_back(real(objects / line));
    return folders;
}

std::optional<Place> place_at(Path const& folder)
{
    auto const git = folder / ".git";
    auto store = git;
    if (files::is_file(git)) {
        constexpr std::string_view mark = "gitdir:";
        auto const note = read_note(git);
        if (!note || !note->starts_with(mark))
            return std::nullopt;
        // With "gitdir: ../main/.git/worktrees/b" in /books/b/.git, the store is
        // /books/main/.git/worktrees/b. A commondir of "../.." there then gives /books/main/.git
        // as the common store. An absolute path replaces `folder` when joined.
        store = folder / trim(std::string_view(*note).substr(mark.size()));
    }
    store = real(store);
    auto const shared = read_note(store / "commondir");
    auto const common_store = shared ? real(store / *shared) : store;
    if (!is_store(store, common_store))
        return std::nullopt;

    Place place { folder, store, common_store, other_objects(common_store) };
    // `git` is not resolved while the stores are, so a ".git" that is itself a link counts as
    // elsewhere too. The order matters: the front one is what history_elsewhere reports and
    // allow_history_elsewhere compares.
    if (common_store != git)
        place.elsewhere.push_back(common_store);
    if (store != common_store)
        place.elsewhere.push_back(store);
    std::ranges::copy(place.other_objects, std::back_inserter(place.elsewhere));
    return place;
}

std::optional<dev_t> disk_of(Path const& folder)
{
    struct stat found;
    return ::stat(folder.c_str(), &found) == 0 ? std::optional(found.st_dev) : std::nullopt;
}

std::unexpected<Error> unusable(Path const& store, Path const& file, std::string_view what)
{
    return fail("The history in " + store.string() + " can't be used: " + quoted(file.lexically_relative(store).string()) + " there is "
        + std::string(what) + ". Move that history away, and the book can start one of its own.");
}

// git reads all others whole.
bool may_be_large(Path const& folder) { return folder == "objects/pack" || *folder.begin() == "lfs"; }

// git's own way to what it writes goes through every link.
Result<void> check_plain(Path const& store, Path const& folder, std::vector<Path>& locks)
{
    constexpr std::string_view never_opened[] = { "hooks", "modules", "worktrees", "fsmonitor--daemon.ipc" };
    std::error_code fault;
    std::filesystem::directory_iterator entry(folder, fault);
    for (std::filesystem::directory_iterator const end; !fault && entry != end; entry.increment(fault)) {
        if (folder == store && std::ranges::find(never_opened, entry->path().filename()) != std::end(never_opened))
            continue;
        std::error_code gone; // by now: git's own tools may be tidying up
        // Links are asked about first, because is_directory follows them and the walk would leave
        // the store. An entry that vanished sets `gone` and is not held against the history.
        if (!entry->is_symlink(gone) && entry->is_directory(gone))
            TRY(check_plain(store, entry->path(), locks));
        else if ((entry->is_symlink(gone) || !entry->is_regular_file(gone)) && !gone)
            return unusable(store, entry->path(), "neither a plain file nor a folder");
        else if (!may_be_large(folder.lexically_relative(store)) && files::size(entry->path()).value_or(0) > largest_file)
            return unusable(store, entry->path(), "too large");
        else if (entry->path().extension() == ".lock")
            locks.push_back(entry->path());
    }
    // A folder that was removed during the walk is no failure.
    if (fault && fault != std::errc::no_such_file_or_directory)
        return fail("The history in " + store.string() + " can't be looked through: " + fault.message());
    return {};
}

// ---- What the author said ----

Path& answers_file()
{
    static Path file;
    return file;
}

// A line for each work tree that the author was asked about: the folder and all that its history leads to. Nothing else is
// allowed with it.
std::string answer_for(Place const& place)
{
    // The fields are parted by tabs. If a single folder changes, the line is another one and the
    // earlier answer no longer fits.
    auto line = place.work_tree.string();
    for (auto const& folder : place.elsewhere)
        line += "\t" + folder.string();
    return line;
}

std::string answers() { return files::read(answers_file()).value_or(""); }

}

std::optional<std::string> read_note(Path const& file)
{
    constexpr std::uint64_t most_bytes = 10'000;
    // An unknown size counts as too large, and the size is looked at before anything is read.
    if (!files::is_file(file) || files::size(file).value_or(most_bytes + 1) > most_bytes)
        return std::nullopt;
    auto const text = files::read(file);
    return text ? std::optional(std::string(trim(*text))) : std::nullopt;
}

Result<std::optional<Place>> find_place(Path const& start)
{
    auto const first = TRY(files::canonicalize(start));
    // The climb ends where another disk begins.
    for (auto folder = first; disk_of(folder) == disk_of(first); folder = folder.parent_path()) {
        if (auto place = place_at(folder))
            return place;
        if (is_store(folder, folder))
            return fail("this is a bare repository, which has no files to edit");
        // The parent of "/" is "/" again, so without this the loop would not end.
        if (!folder.has_relative_path())
            break;
    }
    return std::nullopt;
}

Result<std::vector<Path>> check_plain(Place const& place)
{
    std::vector<Path> locks;
    TRY(check_plain(place.store, place.store, locks));
    // The pass over the common store skips its "worktrees", where the store of a linked work tree
    // usually lies; that store has had its own pass above.
    if (place.common_store != place.store)
        TRY(check_plain(place.common_store, place.common_store, locks));
    return locks;
}

bool is_allowed(Place const& place)
{
    auto const given = answers();
    auto const lines = lines_of(given);
    return place.elsewhere.empty() || std::ranges::find(lines, answer_for(place)) != lines.end();
}

void remember_answers_in(Path const& file) { answers_file() = file; }

std::optional<Path> history_elsewhere(Path const& folder)
{
    auto const place = find_place(folder);
    return place && *place && !is_allowed(**place) ? std::optional((*place)->elsewhere.front()) : std::nullopt;
}

Result<void> allow_history_elsewhere(Path const& folder, Path const& history)
{
    auto const place = TRY(find_place(folder));
    // The place is looked up afresh, so a yes counts only if the history still leads to the folder
    // that was named.
    if (!place || place->elsewhere.empty() || place->elsewhere.front() != history)
        return fail("This book keeps no history in " + history.string() + ".");
    auto const answer = answer_for(*place);
    // A line break would split the answer into lines that could pass for other answers.
    if (answer.contains('\n'))
        return fail("Folvane can't remember a name that goes over several lines.");
    if (is_allowed(*place))
        return {};
    TRY(files::create_dir_all(answers_file().parent_path()));
    return in_context("writing " + answers_file().string(), files::write(answers_file(), answers() + answer + "\n"));
}

}
