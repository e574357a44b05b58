#include "folvane/versions/vcs.hpp"

#include "base/files.hpp"
#include "base/text.hpp"
#include "folvane/versions/vcs/store.hpp"

namespace folvane::vcs {

namespace {

// A line of work may have been fetched from anywhere, and git stores whatever names it is given.
bool may_be_written(std::string_view name)
{
    constexpr std::string_view separators = Path::preferred_separator == '/' ? "/" : "/\\:";
    auto const is_gits_own = equals_ignoring_ascii_case(name, ".git") || equals_ignoring_ascii_case(name, "git~1");
    return !name.empty() && name != "." && name != ".." && name.find_first_of(separators) == name.npos && !is_gits_own;
}

Result<void> add_files(git_repository* repository, git_oid const& tree_id, Path const& folder, TreeFiles& found)
{
    constexpr std::size_t longest_path = 4096; // as the system has it; this also ends a tree that is nested without measure
    auto const tree = TRY(made<Tree>(git_tree_lookup, repository, &tree_id));
    for (std::size_t i = 0; i < git_tree_entrycount(tree.get()); ++i) {
        auto const* entry = git_tree_entry_byindex(tree.get(), i);
        std::string_view const name = git_tree_entry_name(entry);
        if (!may_be_written(name) || folder.native().size() > longest_path)
            return fail("this version holds the name " + quoted(name) + ", which no file of a book may have");
        if (git_tree_entry_type(entry) == GIT_OBJECT_TREE)
            TRY(add_files(repository, *git_tree_entry_id(entry), folder / name, found));
        else
            found.emplace(folder / name, *git_tree_entry_id(entry));
    }
    return {};
}

// The folder itself stays: a scratch folder made anew would be open to everybody.
Result<void> empty_folder(Path const& folder)
{
    auto const entries = TRY(files::read_dir(folder));
    for (auto const& entry : entries) {
        std::error_code fault;
        std::filesystem::remove_all(entry, fault);
        if (fault)
            return fail(Error { .message = fault.message(), .code = fault });
    }
    return {};
}

}

Result<TreeFiles> files_of_tree(git_repository* repository, git_oid const& tree)
{
    TreeFiles found;
    TRY(add_files(repository, tree, {}, found));
    return found;
}

Result<std::string> bytes_of_file(git_repository* repository, git_oid const& file)
{
    auto const blob = TRY(made<Blob>(git_blob_lookup, repository, &file));
    return std::string(static_cast<char const*>(git_blob_rawcontent(blob.get())), git_blob_rawsize(blob.get()));
}

Result<std::optional<git_oid>> entry_at(git_commit const* commit, Path const& place)
{
    auto const tree = TRY(made<Tree>(git_commit_tree, commit));
    if (place.empty())
        return *git_tree_id(tree.get());
    auto const entry = made<TreeEntry>(git_tree_entry_bypath, tree.get(), place.generic_string().c_str());
    return entry ? std::optional(*git_tree_entry_id(entry->get())) : std::nullopt;
}

Result<void> write_version_files(Repo const& repo, std::string_view version, Path const& folder, PartOfVersion const& part)
{
    auto* repository = repo.repository.get();
    auto const commit = TRY(find_version(repository, version));
    auto const tree = TRY(in_context(std::string(version) + " does not name a version of the book", entry_at(commit.get(), part.place)));
    if (!tree)
        return fail(part.place.string() + " was not in the book at " + std::string(version));
    if (files::exists(folder / ".git") || files::is_link(folder / ".git"))
        return fail(folder.string() + " is a book of its own; writing a version over it would replace it");
    auto const version_files = TRY(files_of_tree(repository, *tree));

    TRY(files::create_dir_all(folder));
    TRY(in_context("clearing " + folder.string(), empty_folder(folder)));
    for (auto const& [name, id] : version_files) {
        if (part.is_wanted && !part.is_wanted(name))
            continue;
        auto const bytes = TRY(bytes_of_file(repository, id));
        TRY(files::write_inside(folder, name, bytes));
    }
    return {};
}

}
