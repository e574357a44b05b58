// A line that holds nothing but pictures, such as two photographs side by side, is no line of text. Its pictures are set
// as large as the width allows, all equally high, and only icons stay small. Print and ebook ask here which lines those are.
#pragma once

#include "base/geometry.hpp"
#include "folvane/ir.hpp"

namespace folvane::picture_rows {

using Row = std::vector<ir::InlineImage const*>;

// One for each line of the paragraph. None when it holds words or notes, or no picture.
std::vector<Row> rows_of(ir::Inlines const& paragraph);

// Whether a picture is too large for its line, which holds words or not.
using IsTooLarge = std::function<bool(std::string const& source, bool among_words)>;

// Sets such pictures apart: each stands above or below the rest of its line. But a drawn initial begins the word behind it.
void set_apart(ir::Blocks& blocks, IsTooLarge const& is_too_large);

// In points, of one that never grows. Its file may say nothing about its size, or mean a screen of twice the dots.
std::optional<double> icon_height(std::optional<Size> const& size);

// What part of the width each picture takes, from their sizes. One without a size counts as a square.
std::vector<double> shares_of_width(std::span<std::optional<Size> const> sizes);

}
