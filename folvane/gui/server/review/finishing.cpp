// What landing a pass would do, and landing it.
#include "base/text.hpp"
#include "folvane/gui/server/file_changes.hpp"
#include "folvane/gui/server/history.hpp"
#include "folvane/gui/server/review/opened_book.hpp"
#include "folvane/gui/server/review/tally.hpp"

namespace folvane::gui::server {

namespace {

// Names the version recorded before a landing, and the same text is shown in the summary. So the
// author can find that version by what they have read. The pass "copyedit" gives "Before the
// copyedit pass lands".
std::string version_before_landing(std::string const& name) { return "Before the " + name + " pass lands"; }

std::string waiting_chapters(Tally const& tally)
{
    pass::Texts chapters;
    // The counts are left out here, since both callers print the total from tally.waiting
    // themselves.
    for (auto const& [chapter, count] : tally.waiting_in)
        chapters.push_back(chapter);
    return join(chapters, ", ");
}

// Their changes that do not land, since the author has rewritten the places.
Json adrift_to_json(Tally const& tally)
{
    auto adrift = Json::array();
    for (auto const& suggestion : tally.adrift) {
        adrift.push_back({ { "after", suggestion.after }, { "before", suggestion.before }, { "chapter", suggestion.chapter }, { "id", suggestion.id },
            { "mine", suggestion.mine } });
    }
    return adrift;
}

Json plan_to_json(pass::LandingSides const& sides, Tally const& tally, Json by_hand, std::string const& name)
{
    // Works from the sides alone and changes nothing. Conflicts and joined chapters are rebuilt as
    // JSON one by one, while the lists in from_editor, kept and moved go in as they are.
    auto const plan = pass::compare_chapters(sides);
    auto conflicts = Json::array();
    for (auto const& conflict : plan.conflicts) {
        Json json { { "id", conflict.id }, { "must_be_settled", conflict.must_be_settled }, { "title", conflict.title } };
        diff::passages_to_json(json, conflict.passages);
        diff::counts_to_json(json, "mine", conflict.mine);
        diff::counts_to_json(json, "theirs", conflict.theirs);
        conflicts.push_back(std::move(json));
    }
    auto joined = Json::array();
    for (auto const& [chapter, to] : plan.joined)
        joined.push_back({ { "chapter", chapter }, { "to", to } });
    return {
        { "adrift", adrift_to_json(tally) },
        { "by_hand", std::move(by_hand) },
        { "conflicts", conflicts },
        { "from_editor", plan.from_editor },
        { "joined", joined },
        { "kept", plan.kept },
        { "moved", plan.moved },
        { "onto", sides.draft },
        { "pass", name },
    };
}

Json summary_of(pass::Pass const& record, Tally const& tally, std::string const& name)
{
    // Counted over the same queries as the total, so the subtraction below can't fall under zero:
    // five questions with two unanswered give three answered.
    auto const unanswered = unanswered_queries(record);
    return {
        { "adrift", tally.adrift.size() },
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

std::string still_waiting(Tally const& tally, std::string const& elsewhere)
{
    // One waiting change reads "1 change is still waiting in Arrival", and three read "3 changes
    // are". An empty elsewhere leaves out the ending about the line of work.
    return std::to_string(tally.waiting) + (tally.waiting == 1 ? " change is" : " changes are") + " still waiting in " + waiting_chapters(tally)
        + (elsewhere.empty() ? "" : ", on the line of work " + elsewhere);
}

// What an editor saved last would be lost with the pass. It is read when the author comes back to the window, or presses again.
Result<void> check_all_is_read(OpenedBook const& book, std::string const& name, std::string const& draft)
{
    auto const unread = TRY(unread_copies(book, name));
    if (unread.empty())
        return {};
    // A book that stands on no line at all also differs from the draft, and gets this first
    // message.
    if (vcs::current_line(book.repo) != draft)
        return fail(unread.front() + " has not been read yet. It is read in on the line of work that the pass went out from: go to " + draft + " first.");
    return fail(unread.front() + " has been saved again, and not been read yet. Finish the pass once more, and it is read first.");
}

// Only the last step keeps the author from writing. Whatever they wrote until then is recorded, and lands too.
Result<pass::Landed> land_here(BookContext& context, vcs::Repo const& repo, std::string const& name, pass::Choices const& choices)
{
    std::optional<pass::Landed> landed;
    // Goes round again for as long as the files differ from the snapshot when the landing is about
    // to begin. An error on the way ends the loop, and a version recorded by then is not taken
    // back here.
    while (!landed) {
        // The recorded version, the test before landing and the landing itself use this one
        // snapshot. Were they to take different ones, words written in between could be missed.
        auto const files = TRY(vcs::take_snapshot(repo, context.editing));
        TRY(vcs::record_version(repo, version_before_landing(name), files));
        // Opened anew in each round, and after the snapshot, so that the landing is prepared from
        // what the author wrote last and not from an earlier reading.
        auto const project = TRY(open_project(context));
        auto const ready = TRY(pass::prepare_landing(project, repo, name, choices));
        auto const land = [&](FileChanges& changes) -> Result<Json> {
            // When something was written since the snapshot, landed stays empty and no file is
            // changed. The step still ends well, which sends the loop back for a new snapshot.
            if (vcs::is_as_in(repo, files))
                landed = TRY(pass::land(project, repo, ready, files, changes));
            return Json();
        };
        // The version that it records can't be taken back later, so neither may its files be.
        TRY(change_files(context, land, FileChanges::Cut::Stays));
    }
    // The pass has landed by now, so a failure to close it is dropped. Passing it on would report
    // a finished landing as refused.
    static_cast<void>(pass::close_pass(repo, name));
    return *std::move(landed);
}

// With the draft's own book file, design and records. So the book moves there; and back, when it is refused all the same.
Result<pass::Landed> land_on(
    BookContext& context, vcs::Repo const& repo, std::string const& draft, std::string const& name, pass::Choices const& choices)
{
    // Kept before the move, since it is the only way back when the landing is refused.
    auto const line = vcs::current_line(repo);
    if (line == draft)
        return land_here(context, repo, name, choices);
    // What stands on the present line is recorded before the book leaves it. land_here then takes
    // its own snapshot on the draft.
    TRY(record_and_move(context, repo, version_before_landing(name), draft));
    auto landed = land_here(context, repo, name, choices);
    // After a landing the book stays on the draft. A book that stood on no line has none to go
    // back to, so there the refusal is passed on as it is.
    if (landed || !line)
        return landed;
    // The reason for the refusal stays first, and a failed return is only added to its causes. The
    // author needs to know both, since the book then stands on another line than before.
    auto refusal = std::move(landed).error();
    if (auto const moved = move_to_line(context, repo, *line); !moved)
        refusal.causes.push_back("The book stands on " + draft + " now, and could not go back: " + full_text(moved.error()));
    return fail(std::move(refusal));
}

}

// Shows what finish_pass would do, without taking the records lock. Only waiting suggestions make
// a stop here. Unread copies and the author's choices are looked at in finish_pass, which may
// therefore refuse although can_finish is true.
Result<Json> get_review_plan(BookContext& context, std::string_view asked)
{
    auto const book = TRY(open_with_history(context));
    auto const name = which_pass(book.repo, asked);
    auto const sides = TRY(pass::landing_sides(book.project, book.repo, name));
    auto const tally = TRY(tally_of(book.project, book.repo, name));
    auto const record = TRY(pass::load_pass(book.project.root, name));
    pass::Texts stops;
    if (tally.waiting > 0)
        stops.push_back(still_waiting(tally, vcs::current_line(book.repo) == sides.draft ? "" : sides.draft));
    return Json {
        { "can_finish", stops.empty() },
        { "pass", name },
        { "plan", plan_to_json(sides, tally, corrections_by_hand(book, name), name) },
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
    // The two counts are independent: errors takes in old ones too, and new_ones takes in every
    // level. Two old errors and one new warning give errors 2 and new 1.
    std::uint64_t errors = 0, new_ones = 0;
    for (auto const& [finding, is_new] : found) {
        findings.push_back(finding.serialize());
        findings.back()["new"] = is_new;
        if (finding.level == check::Level::Error)
            ++errors;
        if (is_new)
            ++new_ones;
    }
    return Json { { "errors", errors }, { "findings", findings }, { "new", new_ones } };
}

Result<Json> finish_pass(BookContext& context, std::string_view asked, Json const& asked_choices)
{
    // Taken before anything is read and held until the return, so the records that were checked
    // are the ones that land.
    auto const records = TRY(lock_records(context));
    // All that can be refused is looked at before the book moves anywhere.
    auto const book = TRY(open_with_history(context));
    auto const name = which_pass(book.repo, asked);
    auto const choices = TRY(pass::read_choices(asked_choices));
    auto const sides = TRY(pass::landing_sides(book.project, book.repo, name));
    TRY(check_all_is_read(book, name, sides.draft));
    if (auto const tally = TRY(tally_of(book.project, book.repo, name)); tally.waiting > 0)
        return fail(std::to_string(tally.waiting) + " suggestion(s) in " + waiting_chapters(tally) + " have not been answered yet."
            + " Take or leave each one in the margin of the chapter it is about, then finish the pass.");
    TRY(pass::check_choices(sides, choices));

    // The project opened above is not handed on. It was read before any move, and land_here opens
    // it again on the draft.
    auto const landed = TRY(land_on(context, book.repo, sides.draft, name, choices));
    return Json {
        { "files", landed.files },
        { "from", sides.base_id }, // the draft before the pass went out
        { "onto", landed.onto },
        { "short", vcs::short_id(landed.version) },
        { "version", landed.version },
    };
}

}
