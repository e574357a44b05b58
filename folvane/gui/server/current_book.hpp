// The book of the window together with the files that were just looked at for it, so that nobody asks the disk again.
#pragma once

#include "folvane/gui/server/context.hpp"

namespace folvane::gui::server {

struct BookWithFiles {
    std::shared_ptr<ir::Book const> book;
    std::vector<std::filesystem::path> files = {}; // of the manuscript, in reading order; of a set, those of its members
};
Result<BookWithFiles> current_book_with_files(BookContext& context, project::Project const& project);

}
