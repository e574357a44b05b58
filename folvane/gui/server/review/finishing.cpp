// What landing a pass would do, and landing it.
#include "base/text.hpp"
#include "folvane/gui/server/file_changes.hpp"
#include "folvane/gui/server/history.hpp"
#include "folvane/gui/server/review/opened_book.hpp"
#include "folvane/gui/server/review/tally.hpp"

namespace folvane::gui::server {

namespace {

std::string version_before_landing(std::string const& name) { return "Before the " + name + " pass lands"; }

std::string waiting_chapters(Tally const& tally)
{
    pass::Texts chapters;
    for (auto const& [chapter, count] : tally.waiting_in)
        chapters.push_back(chapter);
    return join(chapters, ", ");
}

Json plan_to_json(pass::LandingSides const& sides, std::string const& name)
{
    auto const plan = pass::compare_chapters(sides);
    auto conflicts = Json::array();
    for (auto const& conflict : plan.conflicts) {
        Json json { { "id", conflict.id }, { "title", conflict.title } };
        diff::passages_to_json(json, conflict.passages);
        diff::counts_to_json(json, "mine", conflict.mine);
        diff::counts_to_json(json, "theirs", conflict.theirs);
        conflicts.push_back(std::move(json));
    }
    return { { "conflicts", conflicts }, { "from_editor", plan.from_editor }, { "kept", plan.kept }, { "onto", sides.draft }, { "pass", name } };
}

Json summary_of(pass::Pass const& record, Tally const& tally, std::string const& name)
{
    auto const unanswered = unanswered_queries(record);
    return {
        { "adrift", tally.adrift },
        { "answered", record.queries.size() - unanswered },
        { "editor", record.editor },
        { "left", record.left },
        { "open", tally.waiting },
        { "questions", record.queries.size() },
        { "taken", record.taken },
        { "unanswered", unanswered },
        { "version", version_before_landing(name) },
    };
}

// A pass lands on its draft with the draft's own book file, design and records.
Result<void> stand_on_draft(BookContext& context, vcs::Repo const& repo, std::string const& name)
{
    auto const draft = TRY(pass::draft_of(repo, name));
    if (vcs::current_line(repo) == draft)
        return {};
    TRY(vcs::record_version(repo, version_before_landing(name)));
    return move_to_line(context, repo, draft);
}

}

Result<Json> get_review_plan(BookContext& context, std::string_view asked)
{
    auto const book = TRY(open_with_history(context));
    auto const name = which_pass(book.repo, asked);
    auto const sides = TRY(pass::landing_sides(book.project, book.repo, name));
    auto const tally = TRY(tally_of(book.project, book.repo, name));
    auto const record = TRY(pass::load_pass(book.project.root, name));
    pass::Texts stops;
    if (tally.waiting > 0)
        stops.push_back(std::to_string(tally.waiting) + (tally.waiting == 1 ? " change is" : " changes are") + " still waiting in "
            + waiting_chapters(tally));
    return Json {
        { "can_finish", stops.empty() },
        { "pass", name },
        { "plan", plan_to_json(sides, name) },
        { "stops", stops },
        { "summary", summary_of(record, tally, name) },
    };
}

Result<Json> check_pass(BookContext& context, std::string_view asked, Json const& asked_choices)
{
    auto const book = TRY(open_with_history(context));
    auto const choices = TRY(pass::read_choices(asked_choices));
    auto const found = TRY(pass::check_landing(book.project, book.repo, which_pass(book.repo, asked), choices));
    auto findings = Json::array();
    std::uint64_t errors = 0, new_ones = 0;
    for (auto const& [finding, is_new] : found) {
        findings.push_back(finding.serialize());
        findings.back()["new"] = is_new;
        errors += finding.level == check::Level::Error;
        new_ones += is_new;
    }
    return Json { { "errors", errors }, { "findings", findings }, { "new", new_ones } };
}

Result<Json> finish_pass(BookContext& context, std::string_view asked, Json const& asked_choices)
{
    return change_files(context, [&](FileChanges& changes) -> Result<Json> {
        auto const repo = TRY(open_history(context));
        auto const name = which_pass(repo, asked);
        auto const choices = TRY(pass::read_choices(asked_choices));
        TRY(stand_on_draft(context, repo, name));

        auto const project = TRY(open_project(context));
        if (auto const tally = TRY(tally_of(project, repo, name)); tally.waiting > 0)
            return fail(std::to_string(tally.waiting) + " suggestion(s) in " + waiting_chapters(tally) + " have not been answered yet."
                + " Take or leave each one in the margin of the chapter it is about, then finish the pass.");
        TRY(vcs::record_version(repo, version_before_landing(name)));
        auto const landed = TRY(pass::land(project, repo, name, choices, changes));
        return Json { { "files", landed.files }, { "onto", landed.onto }, { "short", vcs::short_id(landed.version) } };
    });
}

}
