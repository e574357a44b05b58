// Books can share a repository, and an author renames their folders or moves them. Older versions hold them where they were.
#include "folvane/versions/vcs.hpp"

#include "base/files.hpp"
#include "folvane/versions/vcs/store.hpp"

#include <algorithm>

namespace folvane::vcs {

namespace {

bool is_book_there(Path const& folder)
{
    auto const entries = files::read_dir(folder);
    return entries && std::ranges::any_of(*entries, is_book_file);
}

// How many of the book's own words a folder of the version has, file by file.
std::size_t files_alike(TreeFiles const& version_files, Path const& place, Path const& book)
{
    auto const is_alike = [&](auto const& file) {
        auto const name = file.first.lexically_relative(place.empty() ? "." : place);
        if ((!is_text(name) && !is_book_file(name)) || *name.begin() == ".." || !files::is_file(book / name))
            return false;
        git_oid id;
        return git_odb_hashfile(&id, (book / name).c_str(), GIT_OBJECT_BLOB) == 0 && git_oid_equal(&id, &file.second.id);
    };
    return static_cast<std::size_t>(std::ranges::count_if(version_files, is_alike));
}

}

Result<Path> place_of_book_then(Repo const& repo, std::string_view version, Path const& place)
{
    auto const commit = TRY(find_version(repo.repository.get(), version));
    auto const folder = TRY(entry_at(commit.get(), place));
    auto const tree = folder ? made<Tree>(git_tree_lookup, repo.repository.get(), &*folder) : fail("");
    for (std::size_t i = 0; tree && i < git_tree_entrycount(tree->get()); ++i) {
        if (is_book_file(git_tree_entry_name(git_tree_entry_byindex(tree->get(), i))))
            return place;
    }

    auto then = place;
    std::size_t most_alike = 0;
    auto const version_files = TRY(files_of_tree(repo.repository.get(), *git_commit_tree_id(commit.get())));
    for (auto const& [name, file] : version_files) {
        if (!is_book_file(name) || is_book_there(repo.folder / name.parent_path()))
            continue;
        if (auto const alike = files_alike(version_files, name.parent_path(), repo.folder / place); alike > most_alike) {
            most_alike = alike;
            then = name.parent_path();
        }
    }
    return then;
}

}
