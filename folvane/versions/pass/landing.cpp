// Finishing a pass. What the author took is in the chapters already.
#include "base/text.hpp"
#include "base/time.hpp"
#include "folvane/versions/pass/write_sections.hpp"

#include <algorithm>

namespace folvane::pass {

namespace {

// With no side, those that are still to be chosen.
Texts chosen_titles(std::vector<Conflict> const& conflicts, Choices const& choices, std::optional<Side> side)
{
    Texts titles;
    for (auto const& conflict : conflicts) {
        auto const choice = choices.find(conflict.id);
        if (choice == choices.end() ? !side : choice->second == side)
            titles.push_back(conflict.title);
    }
    return titles;
}

}

Result<void> check_choices(LandingSides const& sides, Choices const& choices)
{
    auto open = chosen_titles(compare_chapters(sides).conflicts, choices, std::nullopt);
    std::ranges::transform(open, open.begin(), quoted);
    if (!open.empty())
        return fail("you and your editor both changed " + join(open, ", ") + ". Say which to keep before finishing the pass.");
    return plan_landing(sides, choices).empty() ? fail(std::string(leaves_nothing)) : Result<void> {};
}

Result<ReadyToLand> prepare_landing(project::Project const& project, vcs::Repo const& repo, std::string_view name, Choices const& choices)
{
    auto sides = TRY(landing_sides(project, repo, name));
    TRY(check_choices(sides, choices));
    auto const plan = compare_chapters(sides);
    auto landed = plan_landing(sides, choices);

    auto record = TRY(load_pass(project.root, name));
    record.base = sides.base_id;
    record.head = sides.theirs_id;
    record.held_before.clear();
    record.landed = Landing {
        .at = utc_time_text(now()),
        .on = sides.draft,
        .from_editor = plan.from_editor,
        .kept = plan.kept,
        .chose_mine = chosen_titles(plan.conflicts, choices, Side::Mine),
        .chose_theirs = chosen_titles(plan.conflicts, choices, Side::Theirs),
    };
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
