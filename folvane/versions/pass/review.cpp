// A pass between two readings of its copy: what the editor proposes, and what the author has answered.
#include "base/scratch_folder.hpp"
#include "folvane/versions/pass/carried.hpp"

namespace folvane::pass {

namespace {

// A record can be behind the copy: another line of work has its own, which knows nothing of the latest reading.
Result<void> catch_up(
    project::Project const& project, vcs::Repo const& repo, written_book::Shared const& sent, written_book::Shared const& copy, std::string const& tip, Pass& record)
{
    // Stamped with the tip, such a record passes the next check, and its answers stay as they are.
    if (record.answers_to.empty()) // none was given yet, or the record is an older one
        record.answers_to = tip;
    if (record.answers_to == tip)
        return {};
    // The answers were given to the copy as it stood at answers_to, so that reading is fetched
    // again to carry them from it to the present one.
    auto const earlier = TRY(written_book::at_version(repo, project, record.answers_to));
    auto answers = TRY(proposals::carried_over(sent, earlier, copy, { record.answered, record.decisions }));
    // The record changes once both calls have succeeded. Answers and answers_to must move
    // together, or the next call would carry the same answers over again.
    record.answered = std::move(answers.answered);
    record.decisions = std::move(answers.decisions);
    record.answers_to = tip;
    return {};
}

}

// A pass that went out has a draft in its record. If it has neither landed nor been given up, and
// its line is missing here, another machine must have it.
bool is_open_elsewhere(vcs::Repo const& repo, Pass const& record)
{
    return !record.draft.empty() && !record.landed && record.given_up.empty() && !vcs::has_line_of_work(repo, line_name(repo, record.name));
}

// Tries the note made at sending, then the draft named in the record if that line exists here, and
// last the one line that is no pass. The failure texts are for the author to read.
Result<std::string> draft_of(vcs::Repo const& repo, Pass const& record)
{
    auto const line = line_name(repo, record.name);
    if (!vcs::has_line_of_work(repo, line))
        return fail(is_open_elsewhere(repo, record) ? "The editor’s copies of the " + record.name + " pass are not on this machine. Bring the line of work " + line
                    + " here, or finish the pass where it was sent."
                                                    : "there is no pass called " + record.name);
    if (auto const start = note_first_line(repo, record.name))
        return start->line;
    if (vcs::has_line_of_work(repo, record.draft))
        return record.draft;
    auto drafts = TRY(vcs::lines_of_work(repo));
    std::erase_if(drafts, [](std::string const& other) { return other.starts_with("review/"); });
    // With main and review/spring, main is left and taken. With main and ideas there are two
    // candidates, and none is guessed.
    if (drafts.size() != 1)
        return fail("cannot tell which draft the " + record.name + " pass should land on. Merge it yourself:\n"
            + "    git checkout <your branch>\n    git merge " + line);
    return drafts.front();
}

Result<std::string> version_that_went_out(vcs::Repo const& repo, Pass const& record)
{
    if (auto const start = note_first_line(repo, record.name))
        return start->version;
    // It was sent on another machine. Its line begins with that version, and copies follow.
    auto const draft = TRY(draft_of(repo, record));
    auto const first = TRY(first_version(repo, line_name(repo, record.name)));
    // The draft has the version if the newest one they share is that version itself. A failed
    // lookup becomes an empty id and ends in the same refusal.
    if (vcs::shared_version(repo, draft, first.id).value_or("") != first.id)
        return fail("The " + record.name + " pass went out from a version that " + draft + " does not have on this machine. Bring the other machine’s versions here first, or finish the pass there.");
    return first.id;
}

Result<AuthorsSide> side_of_author(project::Project const& project, vcs::Repo const& repo, std::string_view name)
{
    AuthorsSide side;
    side.record = TRY(load_pass(project.root, name));
    side.draft = TRY(draft_of(repo, side.record));
    side.version = TRY(vcs::resolve_version(repo, side.draft));
    // Standing on the draft, the author may have written more than the last version holds, so the
    // files in the folder count. Otherwise the folder shows another line, and both book and record
    // must come from the draft’s version.
    if (vcs::current_line(repo) == side.draft) {
        side.book = TRY(written_book::read(project));
        return side;
    }
    side.book = TRY(written_book::at_version(repo, project, side.version));
    // load_pass reads from a folder, so the version’s records are laid out in one. The first
    // record served to find the draft and is replaced by the one that the draft has.
    auto const records = TRY(scratch_folder("pass", "draft"));
    auto const is_record = [](Path const& file) { return file.extension() == ".toml"; };
    TRY(vcs::write_version_files(repo, side.version, records.path(), { .book = vcs::place_in_versions(repo, project.root), .is_wanted = is_record }));
    side.record = TRY(load_pass(records.path(), name));
    return side;
}

Result<std::optional<Review>> review_of(project::Project const& project, vcs::Repo const& repo, Pass record)
{
    Review review { .record = std::move(record) };
    auto const line = line_name(repo, review.record.name);
    auto const is_open = vcs::has_line_of_work(repo, line);
    // An open pass is read from its line; a closed one from the two ends kept in its record. After
    // give_up the head is empty, so there is nothing to review.
    auto const tip = is_open ? TRY(vcs::resolve_version(repo, line)) : review.record.head;
    auto const start = is_open ? TRY(version_that_went_out(repo, review.record)) : review.record.base;
    if (tip.empty() || start == tip)
        return std::nullopt;
    review.sent = TRY(written_book::at_version(repo, project, start));
    review.copy = TRY(written_book::at_version(repo, project, tip));
    // This changes the review’s own record and saves nothing. record_decisions is what writes the
    // carried answers down.
    if (is_open)
        TRY(catch_up(project, repo, review.sent, review.copy, tip, review.record));
    review.steps = TRY(proposals::compare(review.sent, review.copy, { review.record.answered, review.record.decisions }));
    return review;
}

Result<Pass> record_decisions(
    project::Project const& project, vcs::Repo const& repo, std::string_view name, Texts const& ids, std::optional<bool> taken)
{
    auto record = TRY(load_pass(project.root, name));
    // The old answers are carried to the present copy before new ones join them. Otherwise the new
    // ids would be stored beside an older answers_to, and the next catch_up would take them for
    // ids of that older reading.
    if (vcs::has_line_of_work(repo, line_name(repo, name))) {
        if (auto review = TRY(review_of(project, repo, record)))
            record = std::move(review->record);
    }
    // Without a value in taken, the decision is erased, and the proposal is undecided again. That
    // differs from false, which is stored as a refusal.
    for (auto const& id : ids) {
        if (taken)
            record.decisions[id] = *taken;
        else
            record.decisions.erase(id);
    }
    TRY(save_pass(project.root, record));
    return record;
}

}
