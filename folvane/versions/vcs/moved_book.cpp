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

bool is_unchanged(Path const& file, git_oid const& then)
{
    git_oid id;
    return files::is_file(file) && git_odb_hashfile(&id, file.c_str(), GIT_OBJECT_BLOB) == 0 && git_oid_equal(&id, &then);
}

// How many of the book's own words a folder of the version has, file by file.
std::size_t files_alike(TreeFiles const& version_files, Path const& place, Path const& book)
{
    auto const is_alike = [&](auto const& file) {
        auto const name = file.first.lexically_relative(place.empty() ? "." : place);
        auto const has_words = is_text(name) || is_book_file(name) || name.extension() == ".docx";
        return has_words && *name.begin() != ".." && is_unchanged(book / name, file.second.id);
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
        auto const* entry = git_tree_entry_byindex(tree->get(), i);
        Path const name = git_tree_entry_name(entry);
        if (is_book_file(name) && (place.empty() || is_unchanged(repo.folder / place / name, *git_tree_entry_id(entry))))
            return place;
    }

    auto const all_files = files_of_tree(repo.repository.get(), *git_commit_tree_id(commit.get()));
    if (!all_files) // for the sake of something beside the book
        return place;
    auto const& version_files = *all_files;

    auto then = place;
    auto most_alike = place.empty() ? 0 : files_alike(version_files, place, repo.folder / place); // other books lie below the top
    for (auto const& [name, file] : version_files) {
        if (!is_book_file(name) || name.parent_path() == place)
            continue;
        if (auto const alike = files_alike(version_files, name.parent_path(), repo.folder / place); alike > most_alike) {
            most_alike = alike;
            then = name.parent_path();
        }
    }
    // The books of a series have some pages in common. So the one that still stands there is no other one, and whatever took its name is.
    auto const is_still_there = then != place && is_book_there(repo.folder / then) && files_alike(version_files, then, repo.folder / then) * 2 > most_alike;
    return is_still_there ? place : then;
}

}
