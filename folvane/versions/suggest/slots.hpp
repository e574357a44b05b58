// One chapter as a row of slots, each with what stood there when it went out and what the editor put there. Whichever
// suggestions the author has taken, the chapter is one of the two for each slot; that is how their places are found.
#pragma once

#include "folvane/versions/suggest.hpp"

#include <cstdint>

namespace folvane::suggest {

struct Item { // a block of a chapter
    std::size_t at; // in its file
    std::string passage; // empty for all but paragraphs with words
    std::uint64_t key; // of the passage; others are known by their kind alone
};
std::vector<Item> items_of(written_book::WrittenBook const& book, std::size_t chapter, import::typography::Typography typography);

struct Slot {
    Item const *was = nullptr, *now = nullptr; // the same where nothing is suggested
    std::optional<std::size_t> follows = {}; // the slot of the last paragraph that both have
    std::optional<bool> taken = {};

    bool is_change() const { return was != now; }
    Item const* expected() const { return taken == true ? now : was; }
};
Result<std::vector<Slot>> slots_of(std::vector<Item> const& was, std::vector<Item> const& now);

struct ChapterIn {
    written_book::Shared book;
    std::size_t chapter;
};

// The slots beside the chapter as the author has it today.
class Places {
public:
    static Result<Places> find(std::vector<Slot> const& slots, ChapterIn was, ChapterIn now, ChapterIn mine);

    std::optional<Splice> forward(std::size_t slot) const;
    std::optional<Splice> backward(std::size_t slot) const;

private:
    struct Version {
        Item const* item;
        ChapterIn const& in;
    };
    std::optional<Splice> splice(std::size_t slot, Version from, Version to) const;
    std::pair<std::size_t, std::size_t> strangers_at(std::size_t slot) const;
    std::size_t place_for(std::size_t slot) const;
    bool is_lost_break(std::size_t slot, std::size_t behind_cut) const;
    bool is_followed(std::size_t slot) const;

    std::span<Slot const> slots_;
    ChapterIn was_, now_, mine_;
    std::vector<Item> items_; // of mine
    std::vector<std::optional<std::size_t>> in_order_, anywhere_; // the item of each slot
};

}
