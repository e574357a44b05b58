// What authors type for a scene break ("⁂", "* * *", "§") and for the source of a quotation ("— an old proverb").
// Markdown and Word manuscripts are judged alike.
#pragma once

#include "folvane/ir.hpp"

#include <optional>
#include <string_view>

namespace folvane::import {

bool is_scene_break(std::string_view text); // up to 20 characters, all of them marks or white space
std::string_view scene_break_style(std::string_view text); // of a scene break: "asterism", "rule" or "ornament"

bool reads_as_attribution(std::string_view text); // dashes, and words behind them

struct AttributedBlocks {
    ir::Blocks blocks;
    std::optional<ir::Inlines> attribution = {};
};
// Parts the blocks of a quotation from their last paragraph, if a dash leads it.
AttributedBlocks take_attribution(ir::Blocks blocks);

}
