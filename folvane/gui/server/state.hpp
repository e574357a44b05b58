// What the page needs to draw the window around its editor: the book's details, its sections with their words, its
// files, cover and design.
#pragma once

#include "base/json.hpp"
#include "base/result.hpp"

namespace folvane::gui::server {

struct BookContext;
Result<Json> get_state(BookContext& context);

}
