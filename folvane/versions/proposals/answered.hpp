// The book that went out, as the changes that were taken have left it: the row that the next copy is laid beside.
#pragma once

#include "folvane/versions/proposals.hpp"

#include <set>

namespace folvane::proposals {

struct AnsweredRow {
    struct Cut { // an earlier step that left nothing
        std::size_t step, place; // how many parts stand before it
    };

    Parts parts = {};
    Steps earlier = {}; // what was taken
    std::vector<std::optional<std::size_t>> came_by = {}; // for each part, the earlier step that put it there
    std::vector<Cut> cuts = {};
};

// Gives ids to the proposals of one comparison. Several places can have the same change: "No." is cut here, and later there.
// So the id of an equal paragraph tells which of them it is, and what is added several times has the next id that is free.
class Names {
public:
    Names(written_book::WrittenBook const& sent, Decisions const& decisions)
        : sent_(sent)
        , decisions_(decisions)
    {
    }

    void give(Steps& steps); // to those that have none
    void take_back(Step& step) { ids_.erase(std::exchange(step.id, "")); }

private:
    bool is_half_taken(Step const& step) const;

    written_book::WrittenBook const& sent_;
    Decisions const& decisions_;
    std::set<std::string> ids_;
};

std::vector<std::string> ids_of(written_book::Shared const& sent, std::vector<Answered> const& answered);
AnsweredRow answered_row(written_book::Shared const& sent, std::vector<Answered> const& answered, Names& names);

}
