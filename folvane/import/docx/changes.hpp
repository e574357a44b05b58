// Tracked changes: which text stands, and what a paragraph's changes suggest.
#pragma once

#include "folvane/import/docx.hpp"
#include "folvane/import/docx/allowance.hpp"

#include <span>
#include <string>
#include <vector>

namespace folvane::import::docx {

struct ChangeMark { // moved text is a deletion where it was and an insertion where it is
    std::string id, author;
    bool insertion = false;
    bool operator==(ChangeMark const&) const = default;
};

struct TextPiece {
    std::string text;
    std::vector<ChangeMark> changes = {}; // the outermost first: one editor may cut from what another has added
};

bool lets_stand(ChangeMark const& change, DecidedChanges const& decided);
bool lets_stand(std::span<ChangeMark const> changes, DecidedChanges const& decided); // all of them

// No suggestion names the mark at a paragraph's end. Undecided, it fares like the words before it, if they were changed alike.
bool paragraph_mark_stands(ChangeMark const& mark, std::span<TextPiece const> pieces, DecidedChanges const& decided);

std::vector<ChangeSuggestion> suggestions_of(
    std::span<TextPiece const> pieces, std::string const& chapter, DecidedChanges const& decided, Allowance& allowance);
std::vector<ReviewParagraph::Run> review_runs(std::vector<TextPiece> pieces);

}
