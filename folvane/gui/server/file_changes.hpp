// How a request changes several files of its window's book.
#pragma once

#include "base/json.hpp"
#include "folvane/file_changes.hpp"

namespace folvane::gui::server {

struct BookContext;

// Runs a change. When it refuses, its steps are undone.
Result<Json> as_a_whole(std::filesystem::path const& book_folder, std::function<Result<Json>(FileChanges& changes)> const& change, FileChanges::Cut cut = FileChanges::Cut::Stays);

// The same, while no other one can touch the chapters. What it does to the book file comes last: that is not a step.
Result<Json> change_files(BookContext& context, std::function<Result<Json>(FileChanges& changes)> const& change, FileChanges::Cut cut = FileChanges::Cut::IsUndone);

}
