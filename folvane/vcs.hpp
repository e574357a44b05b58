// The history of a book. It is an ordinary git repository in the book folder, whose commits are the versions that the
// author names. A version holds the bytes of all files as they are on disk: git's index, ignore files and line ends play no part.
#pragma once

#include "base/result.hpp"

#include <cstdint>
#include <filesystem>
#include <memory>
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
};

Result<std::optional<Repo>> open_repository(std::filesystem::path const& folder); // none: the book keeps no history
Result<Repo> init_repository(std::filesystem::path const& folder);

// The files of a version, relative to the folder and sorted.
Result<std::vector<std::filesystem::path>> book_files(std::filesystem::path const& folder);
Result<void> walk_book_files(std::filesystem::path const& root, std::filesystem::path const& folder, std::vector<std::filesystem::path>& found);

struct VersionEntry {
    std::string id; // 40 hexadecimal digits
    std::string message; // its first line
    std::optional<std::string> parent = {};
    std::int64_t time = 0; // seconds since 1970
};

// Records the folder as it is. None: nothing changed since the last version.
Result<std::optional<VersionEntry>> record_version(Repo const& repo, std::string_view name);

// Records onto a line of work with exactly these parents, and moves the book to that line.
Result<VersionEntry> record_version_onto(Repo const& repo, std::string_view line, std::string_view message, std::vector<std::string> const& parents);

// Records when the history is the book's own, and never complains: the import that it follows has succeeded.
void record_after_import(std::filesystem::path const& book_folder, std::string_view message);

// ---- What the above is made of ----

enum class Objects { Store,
    Forget }; // only the id is wanted
Result<std::string> build_tree(Repo const& repo, std::filesystem::path const& root, std::vector<std::filesystem::path> const& files, Objects objects);
Result<std::string> write_book_tree(Repo const& repo);

// The reference is "HEAD", or "refs/heads/" and the name of a line.
Result<VersionEntry> commit_tree(Repo const& repo, std::string_view reference, std::string_view message, std::string_view tree, std::vector<std::string> const& parents);
Result<void> point_head_at_line(Repo const& repo, std::string_view line);
VersionEntry version_of_commit(git_commit const* commit);
std::string short_id(std::string_view id);

}

namespace folvane::pass {

std::string line_name(std::string_view pass_name); // the line of work of an editorial pass: "review/copy-edit"

}
