// Where two rows differ: which paragraphs became which, by the words that they share.
#pragma once

#include "folvane/versions/proposals.hpp"

#include <span>

namespace folvane::proposals {

// A "No." is anybody's: it doesn't tell where it has stood.
inline bool tells_its_place(Part const& part) { return part.text.size() >= 20; }

// Neighbours on each side, by their places in the two spans. A paragraph that was split has two on one side.
struct Pairing {
    std::size_t was = 0, was_end = 0, now = 0, now_end = 0;

    Parts was_in(std::span<Part const> parts) const { return { parts.begin() + std::ptrdiff_t(was), parts.begin() + std::ptrdiff_t(was_end) }; }
    Parts now_in(std::span<Part const> parts) const { return { parts.begin() + std::ptrdiff_t(now), parts.begin() + std::ptrdiff_t(now_end) }; }
};

// All of both spans, in the order of both. No two of them share words, so that each can be taken or left by itself.
std::vector<Pairing> pair_by_words(std::span<Part const> was, std::span<Part const> now);

// All pairs of places in two lists whose paragraphs could be one that was reworded. None where there are too many.
std::vector<std::pair<std::size_t, std::size_t>> all_reworded(Parts const& was, Parts const& now);

// Which of the paragraphs that were cut stand elsewhere now, perhaps with other words in them: pairs of places in the two lists.
std::vector<std::pair<std::size_t, std::size_t>> pair_moved(Parts const& cut, Parts const& added);

}
