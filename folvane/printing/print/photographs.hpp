// Photographs are finer than a press can show: a camera gives 1,800 dots to the inch, and a book of them would weigh half a
// gigabyte. Here each gets a copy for the size at which it is printed.
#pragma once

#include "base/geometry.hpp"
#include "folvane/printing/book_pictures.hpp"

namespace folvane::print {

// The most room that the design has for each picture, in inches.
std::map<std::filesystem::path, Size> rooms_for_pictures(ir::Book const& book, Design const& design, std::filesystem::path const& book_folder);

// "NAME-as-printed.jpg", if the photograph is finer than `finest` dots to the inch in its room. Only JPEGs are scaled: what
// was saved without loss may be a drawing, and one in inks is a press's own.
Result<book_pictures::Copy> as_fine_as_printed(std::filesystem::path const& picture, std::filesystem::path const& folder, Size room, double finest);

}
