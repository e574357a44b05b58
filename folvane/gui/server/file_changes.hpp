// How a request changes several files of its window's book.
#pragma once

#include "base/json.hpp"
#include "folvane/file_changes.hpp"

namespace folvane::gui::server {

struct BookContext;

// Runs a change while no other one can touch the chapters. When it refuses, its steps are undone. What it does to the
// book file comes last: that is not a step.
Result<Json> change_files(BookContext& context, std::function<Result<Json>(FileChanges& changes)> const& change);

}
