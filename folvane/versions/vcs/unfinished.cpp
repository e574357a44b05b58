// What git's own tools have begun in a book and not finished.
#include "base/files.hpp"
#include "folvane/versions/vcs.hpp"
#include "folvane/versions/vcs/place.hpp"
#include "folvane/versions/vcs/store.hpp"

#include <algorithm>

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

// git leaves no marks in a Word document or a picture that both machines have changed, only one of the two. The other one is put into
// the folder “removed”. Gives the names of both.
Result<std::vector<std::pair<Path, Path>>> keep_unmarked(Repo const& repo)
{
    std::vector<std::pair<Path, Path>> kept;
    auto* repository = repo.repository.get();
    auto const index = made<Index>(git_repository_index, repository);
    auto const conflicts = index ? made<Conflicts>(git_index_conflict_iterator_new, index->get()) : git_fault();
    git_index_entry const *before = nullptr, *ours = nullptr, *theirs = nullptr;
    while (conflicts && git_index_conflict_next(&before, &ours, &theirs, conflicts->get()) == 0) {
        if (!ours || !theirs)
            continue;
        Path const name = ours->path;
        std::string const sides[] = { TRY(bytes_of_file(repository, ours->id)), TRY(bytes_of_file(repository, theirs->id)) };
        if (std::ranges::none_of(sides, [](std::string const& bytes) { return bytes.contains('\0'); })) // a text, whose marks may be gone by now
            continue;
        auto const here = files::read(TRY(files::inside(repo.folder, name))).value_or("");
        for (auto const& bytes : sides) {
            if (bytes == here)
                continue;
            auto const place = repo.book / "removed";
            auto copy = place / name.filename();
            for (int number = 2; files::exists(repo.folder / copy) && files::read(repo.folder / copy) != bytes; ++number)
                copy = place / (name.stem().string() + "-" + std::to_string(number) + name.extension().string());
            TRY(files::write_inside(repo.folder, copy, bytes));
            kept.emplace_back(name, copy);
        }
    }
    return kept;
}

}

// Only the way forward is named: giving up takes back what was written and saved since.
Result<void> check_nothing_is_unfinished(Repo const& repo)
{
    auto const unfinished = [&](std::string_view what, std::string_view last_command) -> Result<void> {
        std::string others;
        for (auto const& [name, copy] : TRY(keep_unmarked(repo)))
            others += "Both sides have changed " + name.string() + ", where git can leave no marks: the other one lies in " + copy.string() + ", so take over from it what you want. ";
        return fail("git has begun " + std::string(what) + " in this book and not finished it. Where it has left marks like “<<<<<<<” in a chapter, keep the lines "
            + "that you want. " + others + "Then open a terminal in the book's folder, type “git add -A” there and after it “git " + std::string(last_command) + "”, and try again.");
    };
    switch (git_repository_state(repo.repository.get())) {
    case GIT_REPOSITORY_STATE_MERGE:
        return unfinished("a merge", "commit --no-edit");
    case GIT_REPOSITORY_STATE_REVERT:
    case GIT_REPOSITORY_STATE_REVERT_SEQUENCE:
        return unfinished("to take a version back", "-c core.editor=true revert --continue");
    case GIT_REPOSITORY_STATE_CHERRYPICK:
    case GIT_REPOSITORY_STATE_CHERRYPICK_SEQUENCE:
        return unfinished("to pick a version", "-c core.editor=true cherry-pick --continue");
    case GIT_REPOSITORY_STATE_REBASE:
    case GIT_REPOSITORY_STATE_REBASE_INTERACTIVE:
    case GIT_REPOSITORY_STATE_REBASE_MERGE:
    case GIT_REPOSITORY_STATE_APPLY_MAILBOX_OR_REBASE:
        TRY(keep_rebased_versions(repo));
        return unfinished("a rebase", "-c core.editor=true rebase --continue");
    case GIT_REPOSITORY_STATE_APPLY_MAILBOX:
        return unfinished("to apply a patch", "am --continue");
    default: // a bisection, too: what is recorded in its course gets a line of its own
        return {};
    }
}

}
