// What stands in the margin, and the author's answers to it.
#include "base/text.hpp"
#include "folvane/gui/server/file_changes.hpp"
#include "folvane/gui/server/history.hpp"
#include "folvane/gui/server/review/opened_book.hpp"
#include "folvane/versions/suggest.hpp"

#include <algorithm>
#include <set>

namespace folvane::gui::server {

namespace {

Json suggestion_to_json(suggest::Suggestion const& suggestion)
{
    // The answer has three states: yes, no and none yet. Only a plain no gives "left". No answer
    // gives "took" when the words are already in the book, and "open" otherwise, as the state
    // below decides.
    auto const* decided = suggestion.taken == false ? "left" : "took";
    Json json {
        { "after", suggestion.after },
        { "anchored", suggestion.is_anchored() },
        { "before", suggestion.before },
        { "chapter", suggestion.chapter },
        { "editor", suggestion.editor },
        { "follows", suggestion.follows },
        { "id", suggestion.id },
        { "pass", suggestion.pass },
        { "source", suggestion.source },
        { "state", suggestion.taken || suggestion.is_done() ? decided : "open" },
    };
    // The keys from here on are added only where they apply, so a missing one means no.
    if (suggestion.kind == suggest::Suggestion::Kind::Move)
        json["moves_behind"] = suggestion.moves_behind;
    if (suggestion.kind == suggest::Suggestion::Kind::Split)
        json["splits_chapter"] = true;
    if (suggestion.kind == suggest::Suggestion::Kind::NewChapter)
        json["new_chapter"] = true;
    if (!suggestion.mine_by.empty())
        json["mine_by"] = suggestion.mine_by;
    if (suggestion.is_done())
        json["in_book"] = true;
    if (suggestion.is_in_word())
        json["in_word"] = true;
    if (!suggestion.mine.empty())
        json["mine"] = suggestion.mine;
    return json;
}

// A chapter without a title goes by its id.
Result<std::set<std::string>> chapters_in(BookContext& context, project::Project const& project, std::string const& source)
{
    auto const book = TRY(current_book(context, project));
    // One source may hold several chapters, and a set drops names that occur twice. A source that
    // no section comes from gives an empty set, and so no questions.
    std::set<std::string> names;
    for (auto const& section : book->sections) {
        if (section.source == source)
            names.insert(section.title.value_or(section.id));
    }
    return names;
}

Result<Json> questions_of(BookContext& context, project::Project const& project, std::optional<std::string> const& source)
{
    // Without a source the set stays empty and is never asked, and the questions of the whole book
    // are returned.
    auto const chapters = source ? TRY(chapters_in(context, project, *source)) : std::set<std::string> {};
    auto const records = TRY(pass::list_passes(project.root));
    auto questions = Json::array();
    for (auto const& record : records) {
        for (auto const& query : record.queries) {
            if (source && !chapters.contains(query.chapter))
                continue;
            questions.push_back(pass::query_to_json(query));
            questions.back().update(
                { { "editor", record.editor }, { "is_mine", query.is_note() }, { "pass", record.name }, { "settled", query.dismissed } });
        }
    }
    return questions;
}

Json editors_of(Path const& book_folder, vcs::Repo const& repo)
{
    auto editors = Json::array();
    // Meant for display, so failures don't stop it: an unreadable list gives no editors, and a
    // pass whose record can't be loaded is still listed by its name.
    for (auto const& name : pass::open_passes(repo).value_or(pass::Texts {}))
        editors.push_back({ { "editor", pass::load_pass(book_folder, name).value_or(pass::Pass {}).editor }, { "pass", name } });
    return editors;
}

// Only what was taken is taken back: the author may have written the editor's words without ever seeing them.
Result<suggest::Edits> edits_of_answer(std::vector<suggest::Suggestion> const& same, SuggestionChoice choice)
{
    // Leaving and reopening both end here. Without a suggestion that was taken and can be undone
    // there are no edits, and only the recorded answer changes.
    if (choice != SuggestionChoice::Keep) {
        auto const taken = std::ranges::find_if(same, [](auto const& suggestion) { return suggestion.taken == true && suggestion.backward; });
        return taken == same.end() ? suggest::Edits {} : *taken->backward;
    }
    // Taking needs a place in the text. One anchored suggestion among those with the same id is
    // enough, and its edits are the ones used. The list must not be empty, as the refusal below
    // names the source of its first entry.
    auto const placed = std::ranges::find_if(same, &suggest::Suggestion::is_anchored);
    if (placed == same.end())
        return fail("the passage this was about is not in " + same.front().source + " any more; it has been rewritten since the pass went out");
    return *placed->forward;
}

}

Result<Json> get_suggestions(BookContext& context, std::string_view path)
{
    auto const repo = TRY(vcs::open_repository(context.folder));
    // A book without a history has had no passes, so the margin is simply empty. The requests that
    // change something refuse such a book instead.
    if (!repo)
        return Json { { "questions", Json::array() }, { "suggestions", Json::array() } };
    auto const project = TRY(open_project(context));
    auto const name = trim(path);
    auto const source = name.empty() ? std::nullopt : std::optional(std::string(name));

    auto const found = TRY(pass::editor_suggestions(project, *repo, source));
    auto const questions = TRY(questions_of(context, project, source));
    auto suggestions = Json::array();
    std::ranges::transform(found, std::back_inserter(suggestions), suggestion_to_json);
    // Counts what still needs the author: suggestions neither answered nor already in the book,
    // and questions not set aside. Of three suggestions with one taken and one in the book, and
    // two questions with one set aside, 1 + 1 = 2 are open. A question that was answered but not
    // set aside still counts.
    auto const open = std::ranges::count_if(found, [](auto const& suggestion) { return !suggestion.taken && !suggestion.is_done(); })
        + std::count_if(questions.begin(), questions.end(), [](Json const& question) { return question["settled"] != true; });
    return Json { { "editors", editors_of(project.root, *repo) }, { "open", open }, { "questions", questions },
        { "suggestions", std::move(suggestions) } };
}

Result<Json> settle_suggestion(BookContext& context, std::string_view id, SuggestionChoice choice)
{
    if (trim(id).empty())
        return fail("say which suggestion");
    auto const records = TRY(lock_records(context));
    auto const book = TRY(open_with_history(context));
    // Keep gives true, Reopen gives no answer at all, and the remaining choice gives false.
    auto const taken = choice == SuggestionChoice::Reopen ? std::nullopt : std::optional(choice == SuggestionChoice::Keep);
    // Each round looks the suggestion up again, since edits worked out for an older text can't be
    // used once the author has written there.
    for (auto is_settled = false; !is_settled;) {
        auto const same = TRY(pass::find_suggestion(book.project, book.repo, id));
        auto const edits = TRY(edits_of_answer(same, choice));
        FileChanges record_changes(context.folder);
        for (auto const& suggestion : same) {
            // Remembered before the decision is written, while the record is still as it was. Each
            // suggestion is answered in the record of its own pass, as one id may be found in
            // several.
            TRY(record_changes.remember(pass::record_path(book.project.root, suggestion.pass)));
            TRY(pass::record_decisions(book.project, book.repo, suggestion.pass, { suggestion.id }, taken));
        }
        // The test and the edits share one step, so that nothing can be written between them.
        TRY(change_files(context, [&](FileChanges& changes) -> Result<Json> {
            is_settled = suggest::are_current(edits, book.project.root); // else the author went on writing there
            if (is_settled)
                TRY(suggest::apply(edits, changes));
            return Json();
        }));
        // The records are kept only once the edits are in. Otherwise an answer could stand in the
        // record while the book still has the old words.
        if (is_settled)
            record_changes.keep();
    }
    return Json { { "kept", taken ? Json(*taken) : Json() }, { "settled", id } };
}

// Records one answer for many suggestions of a single pass, and unlike settle_suggestion makes no
// edits to the text here. Without a "keep" in the request they count as taken.
Result<Json> decide_suggestions(BookContext& context, Json const& body)
{
    auto const records = TRY(lock_records(context));
    auto const book = TRY(open_with_history(context));
    auto const ids = string_list_field(body, "ids");
    auto const name = which_pass(book.repo, text_field(body, "pass"));
    TRY(pass::record_decisions(book.project, book.repo, name, ids, flag_field(body, "keep", true)));
    // The number of ids that were sent, not of suggestions found.
    return Json { { "settled", ids.size() } };
}

}
