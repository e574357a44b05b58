#include "base/text.hpp"
#include "folvane/chapter.hpp"
#include "folvane/project/unreadable.hpp"
#include "folvane/versions/pass.hpp"
#include "folvane/versions/suggest/places.hpp"

#include <algorithm>
#include <map>
#include <ranges>

namespace folvane::suggest {

namespace {

using proposals::Step;
using Suggestions = std::vector<Suggestion>;

// Or the title of its chapter. Its neighbours may wait for an answer of their own.
std::string text_before(proposals::Steps const& steps, std::size_t at)
{
    for (auto const chapter = steps[at].chapter; at-- > 0 && steps[at].chapter == chapter;)
        for (auto const& part : steps[at].expected() | std::views::reverse)
            if (!part.text.empty())
                return part.text;
    return "";
}

Suggestion suggestion_of(proposals::Steps const& steps, std::size_t at, written_book::WrittenBook const& sent, Places const& places)
{
    auto const& step = steps[at];
    Suggestion suggestion { .id = step.id, .chapter = sent.name_of(step.chapter), .source = places.source(at), .follows = step.follows, .taken = step.taken };
    suggestion.before = places.words(at, Places::Side::Was);
    suggestion.after = places.words(at, Places::Side::Now);
    if (step.kind == Step::Kind::NewChapter) {
        suggestion.kind = Suggestion::Kind::NewChapter;
        suggestion.after = proposals::text_of(step.now);
    } else if (step.was.empty() && step.now.size() == 1 && step.now[0].kind == proposals::Part::Kind::Title) {
        suggestion.kind = Suggestion::Kind::Split;
    } else if (step.moved_to) {
        suggestion.kind = Suggestion::Kind::Move;
        suggestion.moves_behind = text_before(steps, *step.moved_to);
    }
    if (suggestion.source.empty())
        suggestion.source = sent.book.sections[step.chapter].source.value_or("");
    suggestion.forward = places.forward(at);
    suggestion.backward = places.backward(at);
    if (!suggestion.forward) {
        suggestion.mine = places.own_words(at);
        suggestion.mine_by = places.whose_words(at);
    } else if (auto own = places.words_that_stay(at); !own.empty()) {
        suggestion.mine = std::move(own);
        suggestion.after = proposals::text_of(steps[*step.moved_to].now);
    }
    return suggestion;
}

// Of the passes that are open, or have landed since this one went out.
Result<OtherChanges> changes_of_others(project::Project const& project, vcs::Repo const& repo, pass::Pass const& own)
{
    OtherChanges changes;
    for (auto const& record : TRY(pass::list_passes(project.root))) {
        auto const line = pass::line_name(repo, record.name);
        auto const is_open = vcs::has_line_of_work(repo, line);
        if (pass::slug_of(record.name) == pass::slug_of(own.name) || (!is_open && !(record.landed && record.landed->at > own.sent_at)))
            continue;
        auto const sent = TRY(written_book::at_version(repo, project, is_open ? TRY(pass::version_that_went_out(repo, record)) : record.base));
        auto const copy = TRY(written_book::at_version(repo, project, is_open ? TRY(vcs::resolve_version(repo, line)) : record.head));
        for (auto const& step : TRY(proposals::compare(sent, copy, {}))) {
            if (step.kind == Step::Kind::Change && step.was.size() == 1 && step.now.size() == 1)
                changes.push_back({ record.editor.empty() ? record.name : record.editor, step.was[0], step.now[0] });
        }
    }
    return changes;
}

Result<Suggestions> suggestions_of(project::Project const& project, vcs::Repo const& repo, pass::Pass record, written_book::Shared const& mine)
{
    Suggestions suggestions;
    auto const review = TRY(pass::review_of(project, repo, std::move(record)));
    if (!review)
        return suggestions;
    auto const read_others = [&] { return changes_of_others(project, repo, review->record).value_or(OtherChanges {}); };
    Places const places(review->steps, *review->sent, mine, read_others);
    for (std::size_t at = 0; at < review->steps.size(); ++at) {
        if (review->steps[at].id.empty() || review->steps[at].moved_from)
            continue;
        suggestions.push_back(suggestion_of(review->steps, at, *review->sent, places));
        suggestions.back().pass = pass::slug_of(review->record.name);
        suggestions.back().editor = review->record.editor;
    }
    return suggestions;
}

}

Result<Suggestions> editor_suggestions(project::Project const& project, vcs::Repo const& repo, std::optional<std::string> const& source)
{
    Suggestions suggestions;
    written_book::Shared mine;
    auto const open = TRY(pass::open_passes(repo));
    if (!open.empty())
        mine = TRY(written_book::read(project));
    for (auto const& slug : open) {
        auto record = TRY(pass::load_pass(project.root, slug));
        auto own = TRY(suggestions_of(project, repo, std::move(record), mine));
        std::ranges::move(own, std::back_inserter(suggestions));
    }
    if (source)
        std::erase_if(suggestions, [&](Suggestion const& suggestion) { return suggestion.source != *source; });
    return suggestions;
}

Result<Suggestions> suggestions_on_draft(project::Project const& project, vcs::Repo const& repo, std::string_view name)
{
    auto side = TRY(pass::side_of_author(project, repo, name));
    return suggestions_of(project, repo, std::move(side.record), side.book);
}

Result<Suggestions> find_suggestion(project::Project const& project, vcs::Repo const& repo, std::string_view id)
{
    auto suggestions = TRY(editor_suggestions(project, repo));
    std::erase_if(suggestions, [&](Suggestion const& suggestion) { return suggestion.id != id; });
    if (suggestions.empty())
        return fail("there is no suggestion " + quoted(id) + " open on this book");
    return suggestions;
}

bool are_current(Edits const& edits, std::filesystem::path const& book_folder)
{
    return std::ranges::all_of(edits, [&](Edit const& edit) {
        return !edit.file->text || project::read_chapter_text(book_folder / edit.file->name) == *edit.file->text;
    });
}

Result<void> apply(Edits const& edits, FileChanges& changes)
{
    std::map<std::string, Edits> by_file;
    for (auto const& edit : edits)
        by_file[edit.file->name].push_back(edit);
    for (auto const& [name, own] : by_file) {
        auto const& file = *own.front().file;
        if (!file.text)
            return fail("only text manuscripts can be edited here");
        ir::Blocks blocks;
        for (std::size_t at = 0; at <= file.blocks.size(); ++at) {
            auto stays = at < file.blocks.size();
            for (auto const& edit : own) {
                if (edit.at == at)
                    std::ranges::transform(edit.puts, std::back_inserter(blocks), [](auto const& block) { return *block; });
                stays = stays && std::ranges::find(edit.removes, at) == edit.removes.end();
            }
            if (stays)
                blocks.push_back(file.blocks[at]);
        }
        auto const text = TRY(chapter::chapter_text(*file.text, blocks));
        TRY(changes.rewrite(name, text, *file.text));
    }
    return {};
}

}
