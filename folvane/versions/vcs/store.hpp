// The repository as the files of this module share it: versions as commits, their files as objects.
#pragma once

#include "folvane/versions/vcs.hpp"
#include "folvane/versions/vcs/git.hpp"

#include <filesystem>
#include <map>
#include <optional>

namespace folvane::vcs {

using Path = std::filesystem::path;

std::optional<git_oid> current_version(git_repository* repository);
Result<Commit> find_version(git_repository* repository, std::string_view version);

std::string reference_of_line(std::string_view line);
std::optional<std::string> line_of_reference(std::string_view name);
Result<Reference> find_line(git_repository* repository, std::string_view line);

// git lets no two work trees stand on one line, and neither do we.
Result<void> check_line_is_free(Repo const& repo, std::string_view line);
Result<void> stand_on_own_line(Repo const& repo); // before something is recorded: on a new one, if need be

// Gives the logs of references the name that versions get. Somebody whom git does not know can still change lines.
Result<void> name_the_mover(git_repository* repository);

Path index_file(git_repository* repository); // this work tree's own
// No version is made of the index. It goes ahead of the version: git's own tools would record an older one as the author's
// latest work, and take back what the version holds.
Result<Index> index_of(git_repository* repository, git_oid const& tree_id);
Result<void> write_index(Index const& index);
Result<void> update_index(git_repository* repository, git_oid const& tree_id); // both

// A merge, a rebase and the like that git has begun: a version in between would take words of the other machine's away.
Result<void> check_nothing_is_unfinished(Repo const& repo);

struct FilesInBook {
    std::vector<Path> files; // with what the current version holds, though it be kept out by now
    std::vector<Path> too_large; // to be read. A version that holds one goes on holding it
};
Result<FilesInBook> find_files(Repo const& repo);
Result<void> undo_cut_move(Repo const& repo, std::mutex& editing);
bool is_nobodys_writing(std::string const& name); // of a file or a folder
bool is_hidden_picture(Path const& name); // versions hold it where a chapter shows it; those of earlier programs never do
bool is_our_folder(std::string const& name, bool stands_beside_book_file); // for exports and for editors' copies
bool is_text(std::filesystem::path const& file); // a chapter, by its name
bool is_book_file(std::filesystem::path const& file);

// Packed, a file of any size takes next to no room. What can't be read back is not recorded either.
inline constexpr std::uint64_t largest_file = 500'000'000;
inline constexpr std::uint64_t most_bytes_of_words = 100'000'000; // of one chapter; a Word document holds its pictures too

struct VersionFile {
    git_oid id = {};
    bool is_link = false; // then its bytes are the name that it leads to
    bool operator==(VersionFile const& other) const { return git_oid_equal(&id, &other.id) && is_link == other.is_link; }
};

// A file that shows the same was not written to since: every write changes the time, and most put a new file in its place.
struct Stamp {
    std::int64_t seconds = 0, nanoseconds = 0;
    std::uint64_t number = 0, size = 0;
    bool operator==(Stamp const&) const = default;
};
Stamp stamp_of(Path const& file);

struct ReadFile {
    Stamp stamp = {}; // none: git has put it there in another form
    VersionFile file = {};
};
struct BookFiles {
    std::map<Path, ReadFile> files = {};
};
Result<BookFiles> read_book(Repo const& repo, Objects objects, BookFiles const& before = {});
Result<BookFiles> read_these(Repo const& repo, std::vector<Path> const& names); // whether a version would hold them or not
Result<std::string> write_tree(Repo const& repo, BookFiles const& book, Objects objects);
bool is_as_in(Repo const& repo, BookFiles const& book);
Result<bool> has_unrecorded_writing(Repo const& repo, BookFiles const& book);

// All files of a tree; other histories in it are left out. One name that would lead out of a folder, or into git's own,
// refuses the whole.
using TreeFiles = std::map<Path, VersionFile>;
Result<TreeFiles> files_of_tree(git_repository* repository, git_oid const& tree);
Result<std::uint64_t> size_of_file(git_repository* repository, git_oid const& file);
Result<std::string> bytes_of_file(git_repository* repository, git_oid const& file);

// What stands at a place in a version; for the empty place, its whole tree.
Result<std::optional<git_oid>> entry_at(git_commit const* commit, Path const& place);

}
