// From columns to frames: dealt out to pages, with the notes that its lines call at their feet, or stacked into a single
// frame of any height.
#pragma once

#include "typst/layout/children.hpp"

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

namespace folvane::typst {

// The source rounds its gaps to a hundredth of a point, and a page may hold ten of them.
constexpr double page_slack = 0.1;

struct BaselineGrid { // on which facing pages shall end level
    double line = 0; // from baseline to baseline
    std::int64_t last_lines = 0; // the last page of a run shall hold so many
    bool level_notes = false;
};

enum class Hand {
    Right,
    Left
};
constexpr Hand other(Hand hand) { return hand == Hand::Left ? Hand::Right : Hand::Left; }

struct TextArea { // the page less its margins
    Size size = {};
    double text_size = 10; // of running text: the room around notes counts in it
    bool right_to_left = false; // then the rule above notes stands on the right
    std::optional<BaselineGrid> grid = {}; // none: each page ends as it comes

    double full_height() const; // down to the lower edge of the grid's last line
    double below_notes() const { return grid && grid->level_notes ? std::max(0.0, size.height - full_height()) : 0; }
};

struct DealtPage {
    std::shared_ptr<Frame const> frame; // as large as the text area
    std::uint64_t begins_after = 0; // the number of the last element on the pages before it
    std::optional<std::uint64_t> number = {}; // when counter(page).update(…) landed on it
    bool inked = false; // shows something
};

struct RunStart { // what is known of the first page
    std::uint64_t begins_after = 0;
    Hand hand = Hand::Right;
};

// Those that hold a few words though their text goes on. Where type or margins are far too large each word would get one,
// and no memory would hold a book. All runs of a layout count together.
class CrampedPages {
public:
    void add() { ++count_; }
    bool too_many() const { return count_ > most; }

private:
    static constexpr int most = 2'000;
    std::atomic<int> count_ = 0;
};

using SetVariant = std::function<std::shared_ptr<TextLines const>(TextChild const& text, int more_lines)>;

// At least one page, also for children without any height; no more when too many are cramped. Variants of paragraphs are
// asked for only on a grid.
std::vector<DealtPage> deal_out(Children const& children, TextArea const& area, RunStart start, CrampedPages& cramped, SetVariant const& set_variant = {});

struct StackedFrame {
    std::shared_ptr<Frame const> frame;
    std::vector<PlacedRider> riders = {}; // notes and page numbers: the page has to care for them
};

// Without a height the frame is as high as what it holds, and so is its width when that is infinite.
StackedFrame stacked(Children const& children, double width, std::optional<double> height = {});

Size natural_size(Children const& children); // of the frame that would hold them

}
