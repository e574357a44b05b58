// From columns to frames: dealt out to pages, with the notes that its lines call at their feet, or stacked into a single
// frame of any height.
#pragma once

#include "typst/layout/children.hpp"

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

namespace folvane::typst {

struct TextArea { // the page less its margins
    Size size = {};
    double text_size = 10; // of running text: the room around notes counts in it
    bool right_to_left = false; // then the rule above notes stands on the right
};

struct DealtPage {
    std::shared_ptr<Frame const> frame; // as large as the text area
    std::uint64_t begins_after = 0; // the number of the last element on the pages before it
    std::optional<std::uint64_t> number = {}; // when counter(page).update(…) landed on it
    bool inked = false; // shows something
};

// At least one page, also for children without any height. `begins_after` is that of the first.
std::vector<DealtPage> deal_out(Children const& children, TextArea const& area, std::uint64_t begins_after);

struct StackedFrame {
    std::shared_ptr<Frame const> frame;
    std::vector<PlacedRider> riders = {}; // notes and page numbers: the page has to care for them
};

// Without a height the frame is as high as what it holds, and so is its width when that is infinite.
StackedFrame stacked(Children const& children, double width, std::optional<double> height = {});

Size natural_size(Children const& children); // of the frame that would hold them

}
