// Finishing a pass. What the author took is in the chapters already.
#include "base/text.hpp"
#include "base/time.hpp"
#include "folvane/versions/pass/write_sections.hpp"

#include <algorithm>

namespace folvane::pass {

namespace {

Landing landing_of(LandingSides const& sides, Choices const& choices)
{
    auto plan = compare_chapters(sides);
    Landing landing { .at = utc_time_text(now()), .on = sides.draft, .from_editor = std::move(plan.from_editor), .kept = std::move(plan.kept) };
    for (auto const& conflict : plan.conflicts) {
        auto const choice = choices.find(conflict.id);
        auto const is_theirs = choice != choices.end() && choice->second == Side::Theirs;
        auto& chosen = is_theirs ? landing.chose_theirs : landing.chose_mine;
        auto& settled = is_theirs ? landing.from_editor : landing.kept;
        (conflict.must_be_settled ? chosen : settled).push_back(conflict.title);
    }
    return landing;
}

}

Result<void> check_choices(LandingSides const& sides, Choices const& choices)
{
    Texts open;
    for (auto const& conflict : compare_chapters(sides).conflicts)
        if (conflict.must_be_settled && !choices.contains(conflict.id))
            open.push_back(quoted(conflict.title));
    if (!open.empty())
        return fail("you and your editor both changed " + join(open, ", ") + ". Say which to keep before finishing the pass.");
    return plan_landing(sides, choices).empty() ? fail(std::string(leaves_nothing)) : Result<void> {};
}

Result<ReadyToLand> prepare_landing(project::Project const& project, vcs::Repo const& repo, std::string_view name, Choices const& choices)
{
    auto sides = TRY(landing_sides(project, repo, name));
    TRY(check_choices(sides, choices));
    auto landed = plan_landing(sides, choices);

    auto record = TRY(load_pass(project.root, name));
    record.base = sides.base_id;
    record.head = sides.theirs_id;
    record.held_before.clear();
    record.landed = landing_of(sides, choices);
    auto their_files = TRY(files_that_come(repo, sides, landed));
    return ReadyToLand { std::string(name), std::move(record), std::move(sides), std::move(landed), std::move(their_files) };
}

Result<Landed> land(project::Project const& project, vcs::Repo const& repo, ReadyToLand const& ready, vcs::Snapshot const& files, FileChanges& changes)
{
    auto const& sides = ready.sides;
    auto const changed = TRY(write_sections(project, sides, ready.landed, ready.their_files.path(), changes));
    auto const written = changes.files(); // the author asked for them, whatever .gitignore says of such names
    TRY(save_pass(project.root, ready.record, changes));

    Texts parents { sides.mine_id };
    if (sides.theirs_id != sides.mine_id)
        parents.push_back(sides.theirs_id);
    auto const message = "Finished the " + ready.name + " pass";
    auto const version = TRY(vcs::record_version_onto(repo, sides.draft, message, parents, TRY(vcs::with_these(repo, TRY(vcs::take_snapshot(repo, files)), written))));
    return Landed { sides.draft, version.id, changed };
}

}
