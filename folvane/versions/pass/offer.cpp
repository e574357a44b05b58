// What the author is asked about a copy, and what is left to do by hand.
#include "base/text.hpp"
#include "folvane/versions/pass.hpp"
#include "folvane/versions/pass/nothing_lost.hpp"

#include <algorithm>
#include <ranges>

namespace folvane::pass {

namespace {

using proposals::Step;
using Suggestions = std::vector<suggest::Suggestion>;

// Of the passes that are open, or have landed since this one went out.
Result<suggest::OtherChanges> changes_of_others(project::Project const& project, vcs::Repo const& repo, Pass const& own)
{
    suggest::OtherChanges changes;
    for (auto const& record : TRY(list_passes(project.root))) {
        auto const line = line_name(repo, record.name);
        auto const is_open = vcs::has_line_of_work(repo, line);
        // The pass's own record is skipped by slug, so another spelling of its name is still the
        // same pass. A closed pass counts only if it landed after this one was sent; one that
        // landed at the same moment or earlier is left out.
        if (slug_of(record.name) == slug_of(own.name) || (!is_open && !(record.landed && record.landed->at > own.sent_at)))
            continue;
        // An open pass is compared from the version that went out to the tip of its line. A closed
        // one has no line left, so the record's base and head stand for the two ends.
        auto const sent = TRY(written_book::at_version(repo, project, is_open ? TRY(version_that_went_out(repo, record)) : record.base));
        auto const copy = TRY(written_book::at_version(repo, project, is_open ? TRY(vcs::resolve_version(repo, line)) : record.head));
        for (auto const& step : TRY(proposals::compare(sent, copy, {}))) {
            // Only a change of one paragraph into one paragraph is passed on. Where one paragraph
            // became two, or two became one, there is no single pair of texts to set beside a
            // suggestion.
            if (step.kind == Step::Kind::Change && step.was.size() == 1 && step.now.size() == 1)
                changes.push_back({ record.editor.empty() ? record.name : record.editor, step.was[0], step.now[0] });
        }
    }
    return changes;
}

Result<Suggestions> suggestions_of(project::Project const& project, vcs::Repo const& repo, Pass record, written_book::Shared const& mine)
{
    auto const review = TRY(review_of(project, repo, std::move(record)));
    return review ? offer_of(project, repo, *review, mine).suggestions : Suggestions {};
}

// Behind those of the same chapter.
void add_in_order(std::vector<by_hand::Correction> more, std::vector<by_hand::Correction>& corrections)
{
    for (auto& correction : more) {
        // Going backwards finds the last correction of the chapter, and base() is the place just
        // behind it. With chapters A, A, B a new one for A goes in at index 2, before B; a chapter
        // not there yet goes to the end. The search is made anew each time because the insertion
        // moves the list.
        auto const last = std::ranges::find(corrections | std::views::reverse, correction.chapter, &by_hand::Correction::chapter);
        corrections.insert(last == corrections.rend() ? corrections.end() : last.base(), std::move(correction));
    }
}

}

Offer offer_of(project::Project const& project, vcs::Repo const& repo, Review const& review, written_book::Shared const& mine)
{
    // A failure to read the other passes gives an empty list, so it doesn't stop this pass from
    // making its own offer.
    auto const read_others = [&] { return changes_of_others(project, repo, review.record).value_or(suggest::OtherChanges {}); };
    Offer offer { suggest::suggestions_of(review.steps, *review.sent, mine, read_others) };
    for (auto& suggestion : offer.suggestions) {
        suggestion.pass = slug_of(review.record.name);
        suggestion.editor = review.record.editor;
    }
    auto const has_ended = review.record.landed && !vcs::has_line_of_work(repo, line_name(repo, review.record.name)); // it can go out again
    // This comes after the suggestions are complete, because it weighs them together and may take
    // some out of the offer.
    keep_back_what_loses_words(project, review, has_ended, mine, offer);
    return offer;
}

Result<Suggestions> editor_suggestions(project::Project const& project, vcs::Repo const& repo, std::optional<std::string> const& source)
{
    Suggestions suggestions;
    written_book::Shared mine;
    auto const open = TRY(open_passes(repo));
    // The author's book is read once for all passes. With none open it stays null, and the loop
    // that would use it doesn't run.
    if (!open.empty())
        mine = TRY(written_book::read(project));
    for (auto const& slug : open) {
        auto own = TRY(suggestions_of(project, repo, TRY(load_pass(project.root, slug)), mine));
        std::ranges::move(own, std::back_inserter(suggestions));
    }
    // The filter comes last, since each pass's suggestions have to be weighed as a whole before
    // some are dropped.
    if (source)
        std::erase_if(suggestions, [&](suggest::Suggestion const& suggestion) { return suggestion.source != *source; });
    return suggestions;
}

Result<Suggestions> suggestions_on_draft(project::Project const& project, vcs::Repo const& repo, std::string_view name)
{
    auto side = TRY(side_of_author(project, repo, name));
    return suggestions_of(project, repo, std::move(side.record), side.book);
}

Result<Suggestions> find_suggestion(project::Project const& project, vcs::Repo const& repo, std::string_view id)
{
    auto suggestions = TRY(editor_suggestions(project, repo));
    // Ids are matched over all open passes and doubles are not removed, so more than one
    // suggestion can come back.
    std::erase_if(suggestions, [&](suggest::Suggestion const& suggestion) { return suggestion.id != id; });
    if (suggestions.empty())
        return fail("there is no suggestion " + quoted(id) + " open on this book");
    return suggestions;
}

Result<std::vector<by_hand::Correction>> corrections_by_hand(project::Project const& project, vcs::Repo const& repo, std::string_view name)
{
    // The book in here stays null when the pass has no line. It is then read from the project
    // further down, but only once there is a review to compare it with.
    AuthorsSide side;
    if (vcs::has_line_of_work(repo, line_name(repo, name)))
        side = TRY(side_of_author(project, repo, name));
    else
        side.record = TRY(load_pass(project.root, name));
    auto const review = TRY(review_of(project, repo, std::move(side.record)));
    if (!review)
        return std::vector<by_hand::Correction> {};
    if (!side.book)
        side.book = TRY(written_book::read(project));
    auto corrections = TRY(by_hand::corrections(review->sent, review->copy, { review->record.answered, review->record.decisions }, side.book));
    add_in_order(offer_of(project, repo, *review, side.book).by_hand, corrections);
    return corrections;
}

}
