#include "folvane/versions/vcs.hpp"

#include "folvane/versions/vcs/store.hpp"

#include <queue>
#include <set>

namespace folvane::vcs {

namespace {

// git's own walk has other orders than this one.
template <typename Test> Result<std::vector<VersionEntry>> breadth_first(git_repository* repository, std::uint64_t limit, Test is_listed)
{
    std::vector<VersionEntry> listed;
    std::queue<git_oid> waiting;
    std::set<std::string> met;
    if (auto const current = current_version(repository))
        waiting.push(*current);

    for (; !waiting.empty(); waiting.pop()) {
        auto const found = made<Commit>(git_commit_lookup, repository, &waiting.front());
        if (!found && !listed.empty() && git_repository_is_shallow(repository))
            continue; // a clone that was made without the older versions
        auto const commit = found ? found->get() : nullptr;
        if (!commit)
            return fail(found.error());
        if (TRY(is_listed(commit))) {
            listed.push_back(version_of_commit(commit));
            if (listed.size() >= limit)
                break;
        }
        for (unsigned i = 0; i < git_commit_parentcount(commit); ++i)
            if (auto const& parent = *git_commit_parent_id(commit, i); met.insert(id_text(parent)).second)
                waiting.push(parent);
    }
    return listed;
}

Result<bool> changes_file(git_commit const* commit, Path const& place)
{
    auto const after = TRY(entry_at(commit, place));
    auto const parent = made<Commit>(git_commit_parent, commit, 0u);
    auto const before = parent ? entry_at(parent->get(), place).value_or(std::nullopt) : std::nullopt;
    return before && after ? !git_oid_equal(&*before, &*after) : before || after;
}

}

std::optional<git_oid> current_version(git_repository* repository)
{
    git_oid id;
    return git_reference_name_to_id(&id, repository, "HEAD") == 0 ? std::optional(id) : std::nullopt;
}

Result<Commit> find_version(git_repository* repository, std::string_view version)
{
    std::string const name(version);
    if (name.contains('\0')) // git would read what stands before it
        return fail("no such version: " + name);
    auto const found = TRY(in_context("no such version: " + name, made<Object>(git_revparse_single, repository, name.c_str())));
    auto const commit = TRY(in_context(name + " does not name a version of the book", made<Object>(git_object_peel, found.get(), GIT_OBJECT_COMMIT)));
    return made<Commit>(git_commit_lookup, repository, git_object_id(commit.get()));
}

Result<std::optional<VersionEntry>> head_version(Repo const& repo)
{
    auto const current = TRY(versions(repo, 1));
    return current.empty() ? std::nullopt : std::optional(current.front());
}

Result<std::string> resolve_version(Repo const& repo, std::string_view version)
{
    auto const commit = TRY(find_version(repo.repository.get(), version));
    return id_text(*git_commit_id(commit.get()));
}

Result<VersionEntry> version_entry(Repo const& repo, std::string_view version)
{
    auto const commit = TRY(find_version(repo.repository.get(), version));
    return version_of_commit(commit.get());
}

Result<std::vector<VersionEntry>> versions(Repo const& repo, std::uint64_t limit)
{
    return breadth_first(repo.repository.get(), limit, [](git_commit const*) { return Result<bool>(true); });
}

Result<std::vector<VersionEntry>> chapter_versions(Repo const& repo, Path const& place)
{
    constexpr std::uint64_t most_versions = 60;
    return breadth_first(repo.repository.get(), most_versions, [&](git_commit const* commit) { return changes_file(commit, place); });
}

Result<std::vector<ChangedFile>> files_changed_by(Repo const& repo, std::string_view version, bool (*is_wanted)(Path const& file))
{
    auto* repository = repo.repository.get();
    auto const commit = TRY(find_version(repository, version));
    auto const tree = TRY(made<Tree>(git_commit_tree, commit.get()));
    auto const parent = made<Commit>(git_commit_parent, commit.get(), 0u);
    auto const tree_before = parent ? TRY(made<Tree>(git_commit_tree, parent->get())) : Tree {};
    auto const difference = TRY(made<Difference>(git_diff_tree_to_tree, repository, tree_before.get(), tree.get(), nullptr));
    auto const text_of = [&](git_diff_file const& file) { return git_oid_is_zero(&file.id) ? "" : bytes_of_file(repository, file.id).value_or(""); };
    std::vector<ChangedFile> changed;
    for (std::size_t i = 0; i < git_diff_num_deltas(difference.get()); ++i) {
        auto const* delta = git_diff_get_delta(difference.get(), i);
        if (Path const place = delta->new_file.path; is_wanted(place))
            changed.push_back({ place, text_of(delta->old_file), text_of(delta->new_file) });
    }
    return changed;
}

Result<std::string> shared_version(Repo const& repo, std::string_view one, std::string_view other)
{
    auto* repository = repo.repository.get();
    auto const first = TRY(find_version(repository, one));
    auto const second = TRY(find_version(repository, other));
    git_oid shared;
    auto const code = git_merge_base(&shared, repository, git_commit_id(first.get()), git_commit_id(second.get()));
    if (code == GIT_ENOTFOUND)
        return fail("these two versions of the book share no history");
    TRY(checked(code));
    return id_text(shared);
}

}
