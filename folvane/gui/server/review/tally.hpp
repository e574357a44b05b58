// How far the author has come with the suggestions of one pass.
#pragma once

#include "folvane/versions/pass.hpp"
#include "folvane/versions/suggest.hpp"

namespace folvane::gui::server {

struct Tally {
    std::uint64_t answered = 0, waiting = 0;
    std::vector<suggest::Suggestion> adrift = {}; // open, but the author has rewritten their places
    std::map<std::string, std::uint64_t> waiting_in = {}; // by chapter
};

// On the draft that the pass lands on.
inline Result<Tally> tally_of(project::Project const& project, vcs::Repo const& repo, std::string_view name)
{
    auto const suggestions = TRY(pass::suggestions_on_draft(project, repo, name));
    Tally tally;
    for (auto const& suggestion : suggestions) {
        if (suggestion.taken || suggestion.is_done())
            ++tally.answered;
        else if (!suggestion.is_anchored())
            tally.adrift.push_back(suggestion);
        else if (suggestion.is_waiting())
            ++tally.waiting_in[suggestion.chapter];
        tally.waiting += suggestion.is_waiting() ? 1 : 0;
    }
    return tally;
}

}
