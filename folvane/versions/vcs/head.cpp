// The line of work that the folder stands on. git's own tools can leave it on none, and other work trees stand on theirs.
#include "base/files.hpp"
#include "base/text.hpp"
#include "folvane/versions/vcs.hpp"
#include "folvane/versions/vcs/place.hpp"
#include "folvane/versions/vcs/store.hpp"

#include <algorithm>

namespace folvane::vcs {

namespace {

// Peels the references, tags included, to their commits and asks whether one of them is the
// version or descends from it. A fault counts as no, so the caller then starts a line too many
// rather than too few.
bool leads_to(git_repository* repository, git_oid const& version)
{
    auto const references = made<References>(git_reference_iterator_new, repository);
    std::vector<git_oid> ends;
    for (git_reference* next = nullptr; references && git_reference_next(&next, references->get()) == 0;) {
        Reference const reference(next);
        if (auto const end = made<Object>(git_reference_peel, reference.get(), GIT_OBJECT_COMMIT))
            ends.push_back(*git_object_id(end->get()));
    }
    return git_graph_reachable_from_any(repository, &version, ends.data(), ends.size()) == 1;
}

// The version gives only the name. The line begins at HEAD, since create_line_of_work gets no
// starting version here, so HEAD must stand on that version.
Result<std::string> start_line_from(Repo const& repo, git_oid const& version)
{
    auto const first = "from-" + short_id(id_text(version));
    auto name = first;
    for (int number = 2; has_line_of_work(repo, name); ++number)
        name = first + "-" + std::to_string(number);
    TRY(create_line_of_work(repo, name));
    return name;
}

// A work tree that is in the middle of a rebase holds the line that it will go back to.
bool stands_on(Path const& store, std::string const& reference)
{
    constexpr std::string_view notes[] = { "HEAD", "rebase-merge/head-name", "rebase-apply/head-name" };
    return std::ranges::any_of(notes, [&](std::string_view file) {
        // HEAD holds "ref: refs/heads/main" and the rebase notes hold "refs/heads/main", so both
        // forms count. A note that can't be read becomes empty and matches no line.
        auto const text = read_note(store / file).value_or("");
        return text == reference || text == "ref: " + reference;
    });
}

std::optional<Path> other_folder_on(Repo const& repo, std::string_view line)
{
    auto const own = repository_folder(repo).lexically_normal();
    auto const common = Path(git_repository_commondir(repo.repository.get())).lexically_normal();
    // libgit2's folder paths end in a slash: from "/book/.git/" the first step up only drops the
    // slash, and the second reaches "/book". Below, `store / ""` adds that slash, as paths with
    // and without it compare unequal.
    std::vector<std::pair<Path, Path>> others { { common, common.parent_path().parent_path() } };
    for (auto const& store : files::read_dir(common / "worktrees").value_or(std::vector<Path> {}))
        others.emplace_back(store / "", Path(read_note(store / "gitdir").value_or("")).parent_path());
    // A work tree whose folder was deleted can leave its notes behind. Without the look for ".git"
    // it would go on holding its line.
    for (auto const& [store, folder] : others)
        if (store != own && files::exists(folder / ".git") && stands_on(store, reference_of_line(line)))
            return folder;
    return std::nullopt;
}

}

std::optional<std::string> current_line(Repo const& repo)
{
    // HEAD is looked up without being followed, so a line with no version yet is found too. A HEAD
    // that names a version directly, or a reference outside refs/heads/, gives none.
    auto const head = made<Reference>(git_reference_lookup, repo.repository.get(), "HEAD");
    auto const* target = head ? git_reference_symbolic_target(head->get()) : nullptr;
    return target ? line_of_reference(target) : std::nullopt;
}

Result<void> check_line_is_free(Repo const& repo, std::string_view line)
{
    auto const folder = other_folder_on(repo, line);
    return folder ? fail(std::string(line) + " is the line of work in " + folder->string() + ", and each folder needs a line of its own: the versions of one would take back "
               + "what the other has written. Start a new line of work here, or go to another one there.")
                  : Result<void> {};
}

// What would be recorded on no line is soon nowhere, and on the line of another folder it would take back what was written there.
Result<void> stand_on_own_line(Repo const& repo)
{
    auto const current = current_version(repo.repository.get());
    auto const line = current_line(repo);
    if (!current || (line && !other_folder_on(repo, *line)))
        return {};
    return point_head_at_line(repo, TRY(start_line_from(repo, *current)));
}

Result<void> point_head_at_line(Repo const& repo, std::string_view line)
{
    auto* repository = repo.repository.get();
    TRY(name_the_mover(repository));
    // Once HEAD moves away, no reference would lead to such a version any more, so it gets a line
    // first. After stand_on_own_line the new line already leads there, and no second one is
    // started.
    if (auto const current = current_version(repository); current && !current_line(repo) && !leads_to(repository, *current))
        TRY(start_line_from(repo, *current)); // somebody recorded there with git
    auto const target = reference_of_line(line);
    auto const log = "checkout: moving to " + std::string(line);
    // The 1 lets it overwrite the HEAD that exists. The index and the files are left to the
    // caller.
    auto const head = made<Reference>(git_reference_symbolic_create, repository, "HEAD", target.c_str(), 1, log.c_str());
    return head ? Result<void> {} : fail(head.error());
}

}
