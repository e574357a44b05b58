// How far the author has come with the suggestions of one pass.
#pragma once

#include "folvane/versions/pass.hpp"
#include "folvane/versions/suggest.hpp"

namespace folvane::gui::server {

struct Tally {
    std::uint64_t answered = 0, waiting = 0;
    std::uint64_t adrift = 0; // open, but the author has rewritten their places
    std::map<std::string, std::uint64_t> waiting_in = {}; // by chapter
};

inline Result<Tally> tally_of(project::Project const& project, vcs::Repo const& repo, std::string_view name)
{
    auto const suggestions = TRY(suggest::editor_suggestions(project, repo));
    auto const slug = pass::slug_of(name);
    Tally tally;
    for (auto const& suggestion : suggestions) {
        if (suggestion.pass != slug)
            continue;
        ++(suggestion.taken ? tally.answered : suggestion.is_anchored() ? tally.waiting
                                                                        : tally.adrift);
        if (suggestion.is_waiting())
            ++tally.waiting_in[suggestion.chapter];
    }
    return tally;
}

}
