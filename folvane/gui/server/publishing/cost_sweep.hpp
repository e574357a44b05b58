// A book set at every trim and type size of two lists, and priced at each. There is no other way to know how long it
// comes out, so this takes seconds: it runs on a thread of its own, and leaves each row in the window's record.
#pragma once

#include "folvane/gui/server/print_slots.hpp"
#include "folvane/printing/press.hpp"

#include <functional>

namespace folvane::gui::server {

struct CostJob {
    std::function<Result<std::uint64_t>(Design const& design)> count_pages;
    Design design;
    std::vector<std::string> trims = {}, sizes = {};
    press::Production production;
    bool colour = false; // priced in colour
};

std::string current_type_size(Design const& design);

// How far the sweep of this key has come. Another key stops the record's sweep and starts the job. An error is given
// once: the next call begins anew.
CostProgress cost_progress(std::shared_ptr<CostSweep> const& record, std::uint64_t key, CostJob job);

}
