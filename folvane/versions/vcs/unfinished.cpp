// What git's own tools have begun in a book and not finished.
#include "folvane/versions/vcs.hpp"
#include "folvane/versions/vcs/place.hpp"
#include "folvane/versions/vcs/store.hpp"

namespace folvane::vcs {

namespace {

// A rebase writes the author's versions anew, and leaves the old ones on no line. Of a Word chapter or a picture that both
// machines have changed, the new ones hold only the other machine's.
Result<void> keep_rebased_versions(Repo const& repo)
{
    for (auto const* note : { "rebase-merge/orig-head", "rebase-apply/orig-head" })
        if (auto const version = read_note(repository_folder(repo) / note))
            if (auto const line = "from-" + short_id(*version); !has_line_of_work(repo, line))
                TRY(create_line_of_work(repo, line, *version));
    return {};
}

}

// Only the way forward is named: giving up takes back what was written and saved since.
Result<void> check_nothing_is_unfinished(Repo const& repo)
{
    auto const unfinished = [](std::string_view what, std::string_view last_command) {
        return fail("git has begun " + std::string(what) + " in this book and not finished it. Where it has left marks like “<<<<<<<” in a chapter, keep the lines "
            + "that you want. Then open a terminal in the book's folder, type “git add -A” there and after it “git " + std::string(last_command) + "”, and try again.");
    };
    switch (git_repository_state(repo.repository.get())) {
    case GIT_REPOSITORY_STATE_MERGE:
        return unfinished("a merge", "commit --no-edit");
    case GIT_REPOSITORY_STATE_REVERT:
    case GIT_REPOSITORY_STATE_REVERT_SEQUENCE:
        return unfinished("to take a version back", "revert --continue");
    case GIT_REPOSITORY_STATE_CHERRYPICK:
    case GIT_REPOSITORY_STATE_CHERRYPICK_SEQUENCE:
        return unfinished("to pick a version", "cherry-pick --continue");
    case GIT_REPOSITORY_STATE_REBASE:
    case GIT_REPOSITORY_STATE_REBASE_INTERACTIVE:
    case GIT_REPOSITORY_STATE_REBASE_MERGE:
    case GIT_REPOSITORY_STATE_APPLY_MAILBOX_OR_REBASE:
        TRY(keep_rebased_versions(repo));
        return unfinished("a rebase", "rebase --continue");
    case GIT_REPOSITORY_STATE_APPLY_MAILBOX:
        return unfinished("to apply a patch", "am --continue");
    default: // a bisection, too: what is recorded in its course gets a line of its own
        return {};
    }
}

}
