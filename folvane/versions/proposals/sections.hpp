// Sections within chapters: a subheading, and what stands below it.
#pragma once

#include "folvane/versions/proposals.hpp"

#include <vector>

namespace folvane::proposals {

using Places = std::vector<std::size_t>; // in a row of parts

struct Side {
    Parts parts;
    std::vector<std::uint64_t> keys = {}; // equal for parts that may belong together
    std::vector<std::uint64_t> forms = {}; // equal for those that read the same, also where they are known by their kind alone
    std::vector<std::optional<std::uint64_t>> headings = {}; // the keys that subheadings would have as running text

    Side(Parts of, import::typography::Typography typography);
};

struct MovedSection {
    std::size_t heading; // its place in the copy
    std::optional<std::size_t> behind; // the last words before it there, or the title of its chapter
};

// An editor can put sections in another order. That does not land, as with chapters: else their text would come below the
// headings of others. So the places of the copy are put in the order of the book that went out, chapter by chapter.
std::vector<MovedSection> keep_sections_in_place(Side const& sent, std::vector<Places> const& was, Side const& copy, std::vector<Places>& now);

}
