#include "folvane/import/docx/changes.hpp"

#include "base/text.hpp"

#include <algorithm>
#include <map>

namespace folvane::import::docx {

namespace {

enum class Side {
    Before,
    After
};

struct ChangeGroup { // all that a paragraph has of one change
    ChangeMark mark;
    std::string text = {};
};

std::vector<ChangeGroup> change_groups(std::span<TextPiece const> pieces, DecidedChanges const& decided)
{
    std::vector<ChangeGroup> groups;
    std::map<std::string_view, std::size_t> places;
    for (auto const& piece : pieces) {
        for (auto const& change : piece.changes) {
            auto const lets_it_stand = [&](auto const& other) { return &other == &change || lets_stand(other, decided); };
            auto const [place, is_new] = places.emplace(change.id, groups.size());
            if (is_new)
                groups.push_back({ change });
            if (std::ranges::all_of(piece.changes, lets_it_stand))
                groups[place->second].text += piece.text;
        }
    }
    return groups;
}

std::string side_text(std::span<TextPiece const> pieces, DecidedChanges const& decided, std::vector<std::string> const& change_ids, Side side)
{
    auto const lets_in = [&](ChangeMark const& change) {
        auto const is_asked_about = std::ranges::find(change_ids, change.id) != change_ids.end();
        return is_asked_about ? change.insertion == (side == Side::After) : lets_stand(change, decided);
    };
    std::string text;
    for (auto const& piece : pieces)
        if (std::ranges::all_of(piece.changes, lets_in))
            text += piece.text;
    return collapse_whitespace(text);
}

// Of the first group, and of the second too when the two are a rewrite.
ChangeSuggestion first_suggestion(std::span<ChangeGroup const> groups)
{
    auto const& first = groups.front();
    auto const is_rewrite = !first.mark.insertion && groups.size() > 1 && groups[1].mark.insertion;
    ChangeSuggestion suggestion { .id = first.mark.id, .author = first.mark.author, .adds_text = first.mark.insertion || is_rewrite };
    suggestion.kind = is_rewrite ? "rewrite" : (first.mark.insertion ? "add" : "cut");
    for (auto const& group : groups.first(is_rewrite ? 2 : 1)) {
        suggestion.change_ids.push_back(group.mark.id);
        (group.mark.insertion ? suggestion.added : suggestion.removed) = trim(group.text);
    }
    return suggestion;
}

std::size_t size_of(std::span<TextPiece const> pieces)
{
    std::size_t bytes = 0;
    for (auto const& piece : pieces)
        bytes += piece.text.size() + sizeof(std::string) * piece.changes.size();
    return bytes;
}

}

bool lets_stand(ChangeMark const& change, DecidedChanges const& decided)
{
    auto const is_rejected = decided && decided->contains(change.id) && !decided->at(change.id);
    return change.insertion != is_rejected;
}

bool lets_stand(std::span<ChangeMark const> changes, DecidedChanges const& decided)
{
    return std::ranges::all_of(changes, [&](auto const& change) { return lets_stand(change, decided); });
}

bool paragraph_mark_stands(ChangeMark const& mark, std::span<TextPiece const> pieces, DecidedChanges const& decided)
{
    if (decided && !decided->contains(mark.id) && !pieces.empty())
        for (auto const& change : pieces.back().changes)
            if (change.insertion == mark.insertion)
                return lets_stand(change, decided);
    return lets_stand(mark, decided);
}

std::vector<ChangeSuggestion> suggestions_of(
    std::span<TextPiece const> pieces, std::string const& chapter, DecidedChanges const& decided, Allowance& allowance)
{
    auto const groups = change_groups(pieces, decided);
    auto const price = sizeof(ChangeSuggestion) + chapter.size() + 2 * size_of(pieces);
    std::vector<ChangeSuggestion> suggestions;
    for (std::span rest = groups; !rest.empty() && allowance.spend(price);) {
        auto suggestion = first_suggestion(rest);
        rest = rest.subspan(suggestion.change_ids.size());
        suggestion.chapter = chapter;
        suggestion.before = side_text(pieces, decided, suggestion.change_ids, Side::Before);
        suggestion.after = side_text(pieces, decided, suggestion.change_ids, Side::After);
        if (suggestion.before != suggestion.after)
            suggestions.push_back(std::move(suggestion));
    }
    return suggestions;
}

std::vector<ReviewParagraph::Run> review_runs(std::vector<TextPiece> pieces)
{
    std::vector<ReviewParagraph::Run> runs;
    for (auto& piece : pieces) {
        auto& run = runs.emplace_back(std::move(piece.text));
        if (piece.changes.empty())
            continue;
        auto const deletion = std::ranges::find(piece.changes, false, &ChangeMark::insertion);
        auto& change = deletion == piece.changes.end() ? piece.changes.back() : *deletion;
        run.change = change.insertion ? "ins" : "del";
        run.author = std::move(change.author);
        run.id = std::move(change.id);
    }
    return runs;
}

}
