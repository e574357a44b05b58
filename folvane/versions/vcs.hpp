// The history of a book. It is an ordinary git repository in the book folder, whose commits are the versions that the
// author names. A version holds the bytes of all files as they are on disk, but for what the author's own lines in .gitignore
// name: git's index and line ends play no part. Of a file behind a git filter it holds what git has put there. Of a link it
// holds the name that it leads to, so nothing from outside the folder gets into a version.
#pragma once

#include "base/result.hpp"

#include <cstdint>
#include <filesystem>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct git_commit;
struct git_repository;

namespace folvane::vcs {

struct CloseRepository {
    void operator()(git_repository* repository) const;
};

// Opened for one operation; nothing keeps it longer.
struct Repo {
    std::unique_ptr<git_repository, CloseRepository> repository;
    std::filesystem::path folder; // whose files make up a version. It can lie above the folder that was asked for.
    std::filesystem::path book = {}; // the place of the folder that was asked for in every version; empty for the repository's own
};

Result<std::optional<Repo>> open_repository(std::filesystem::path const& folder); // none: the book keeps no history
Result<Repo> init_repository(std::filesystem::path const& folder);
std::filesystem::path repository_folder(Repo const& repo); // ".git": what lies there is in no version

// ---- A history outside the book's folder ----
// Work trees and submodules of the author's own have one. A received book may name any, of some other work of the author's:
// so none is opened before the author said that it may be.
void remember_answers_in(std::filesystem::path const& file); // outside of all books; named once, when the program starts
std::optional<std::filesystem::path> history_elsewhere(std::filesystem::path const& folder); // that nobody was asked about yet
Result<void> allow_history_elsewhere(std::filesystem::path const& folder, std::filesystem::path const& history);

// The files of a version, relative to the folder and sorted. A link to a folder is one of them.
Result<std::vector<std::filesystem::path>> book_files(std::filesystem::path const& folder);
Result<void> walk_book_files(std::filesystem::path const& root, std::filesystem::path const& folder, std::vector<std::filesystem::path>& found);

// Those that no version takes in, though nothing keeps them out: a file can have 500 MB.
Result<std::vector<std::filesystem::path>> files_too_large(Repo const& repo);

struct VersionEntry {
    std::string id; // 40 hexadecimal digits
    std::string message; // its first line
    std::optional<std::string> parent = {};
    std::int64_t time = 0; // seconds since 1970
};

bool knows_the_author(Repo const& repo); // nothing is recorded without a name and an address in git's configuration

// The folder's files at one moment, as a version holds them. Their bytes are stored by then.
struct BookFiles;
using Snapshot = std::shared_ptr<BookFiles const>;

Result<Snapshot> take_snapshot(Repo const& repo, Snapshot const& before = {}); // what is as it was before is not read again
// The lock under which the author's words are written is held only at the end, to read again what was written meanwhile.
Result<Snapshot> take_snapshot(Repo const& repo, std::mutex& editing);
Result<Snapshot> with_files_of_today(Repo const& repo, Snapshot const& snapshot, std::vector<std::filesystem::path> const& names); // in place of its own
Result<Snapshot> with_these(Repo const& repo, Snapshot const& snapshot, std::vector<std::filesystem::path> const& files); // though they be kept out
bool is_as_in(Repo const& repo, Snapshot const& snapshot); // the folder; no file is read
// Whether it has the file with the bytes that stand in the folder; of a folder, any file.
bool holds(Snapshot const& snapshot, std::filesystem::path const& place);

// Records the folder as it is, or was. None: nothing changed since the last version.
Result<std::optional<VersionEntry>> record_version(Repo const& repo, std::string_view name, Snapshot files = {});

// Records onto a line of work with exactly these parents, and moves the book to that line.
Result<VersionEntry> record_version_onto(
    Repo const& repo, std::string_view line, std::string_view message, std::vector<std::string> const& parents, Snapshot files = {});

// Records another folder as the next version of a line, changed or not. The book stays where it is. All of the folder's files are
// recorded: they were in a version before, or somebody has put them there for this one.
Result<VersionEntry> record_folder_onto(Repo const& repo, std::string_view line, std::string_view message, std::filesystem::path const& folder);

// Records when the history is the book's own, and never complains: the import that it follows has succeeded.
void record_after_import(std::filesystem::path const& book_folder, std::string_view message, std::mutex* editing = nullptr);

// ---- Versions ----
// A version is named as git names revisions: by its id or the start of it, by a line of work, a tag, "HEAD".

Result<std::optional<VersionEntry>> head_version(Repo const& repo); // the current one
Result<std::string> resolve_version(Repo const& repo, std::string_view version); // its id
Result<VersionEntry> version_entry(Repo const& repo, std::string_view version);
Result<std::string> shared_version(Repo const& repo, std::string_view one, std::string_view other); // the latest that led to both

// The current version and all that led to it, breadth first. Never fewer than one, if there is one.
Result<std::vector<VersionEntry>> versions(Repo const& repo, std::uint64_t limit);

// The first 60 of them that changed a file, which is named as `place_in_versions` does.
Result<std::vector<VersionEntry>> chapter_versions(Repo const& repo, std::filesystem::path const& place);

struct ChangedFile {
    std::filesystem::path place;
    std::string before, after; // its text; empty where it was not there
};
Result<std::vector<ChangedFile>> files_changed_by(Repo const& repo, std::string_view version, bool (*is_wanted)(std::filesystem::path const& file));

// Where a file or folder stands in every version. Empty for the repository's own folder, and for what lies outside.
std::filesystem::path place_in_versions(Repo const& repo, std::filesystem::path const& path);
// Where the book that stands there now stood in a version: its folder may have been renamed or moved since.
Result<std::filesystem::path> place_of_book_then(Repo const& repo, std::string_view version, std::filesystem::path const& place);

struct PartOfVersion {
    std::optional<std::filesystem::path> book = {}; // only the folder of the book that stands there now
    bool (*is_wanted)(std::filesystem::path const& file) = nullptr; // only these files
};

// Empties the folder or makes it, and writes the version's files into it. All become plain files: a link is followed if it
// leads to something in the version, else it is left out.
Result<void> write_version_files(Repo const& repo, std::string_view version, std::filesystem::path const& folder, PartOfVersion const& part = {});
Result<void> write_tree_files(Repo const& repo, std::string_view tree, std::filesystem::path const& folder, PartOfVersion const& part = {});

// ---- Lines of work ----

Result<std::vector<std::string>> lines_of_work(Repo const& repo); // sorted
std::optional<std::string> current_line(Repo const& repo); // it need not hold a version yet
bool has_line_of_work(Repo const& repo, std::string_view line);

// The line begins at the current version unless another is named. The book stays where it is.
Result<void> create_line_of_work(Repo const& repo, std::string_view line, std::optional<std::string_view> from = {});
Result<void> remove_line_of_work(Repo const& repo, std::string_view line);

Result<bool> has_unrecorded_writing(Repo const& repo); // looking stores nothing

// Makes the folder hold the line's latest version: wholly, or not at all. Files that are the same there are not touched.
// The lock under which the author's words are written is held while files are replaced; all is read before, and what is written
// after that refuses the move. The line must have a book where `book_folder` is.
// Files that git keeps in another form stay as they are: those are given that the line has otherwise.
Result<std::vector<std::filesystem::path>> switch_line_of_work(
    Repo const& repo, std::string_view line, std::filesystem::path const& book_folder, std::mutex& editing);

// When the program or the machine was stopped in the middle of that, the folder goes back to the line that it stands on.
Result<void> undo_cut_move(std::filesystem::path const& book_folder, std::mutex& editing);

// ---- What the above is made of ----

enum class Objects {
    Store,
    Forget
}; // only the id is wanted
Result<std::string> build_tree(Repo const& repo, std::filesystem::path const& root, std::vector<std::filesystem::path> const& files, Objects objects);
Result<std::string> write_book_tree(Repo const& repo, Objects objects = Objects::Store);

// The reference is "HEAD", or "refs/heads/" and the name of a line.
Result<VersionEntry> commit_tree(Repo const& repo, std::string_view reference, std::string_view message, std::string_view tree, std::vector<std::string> const& parents);
Result<void> point_head_at_line(Repo const& repo, std::string_view line);
VersionEntry version_of_commit(git_commit const* commit);
std::string short_id(std::string_view id);

}
